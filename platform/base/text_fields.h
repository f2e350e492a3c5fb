#pragma once

#include <algorithm>
#include <string_view>

namespace base {

// Without blanks and control characters at both ends.
constexpr std::string_view TrimString(std::string_view text) {
    while (!text.empty() && static_cast<unsigned char>(text.front()) <= ' ') text.remove_prefix(1);
    while (!text.empty() && static_cast<unsigned char>(text.back()) <= ' ') text.remove_suffix(1);
    return text;
}

// The text before the first of the separators, or all of it. It is taken off `text` together with that separator.
constexpr std::string_view TakeUpTo(std::string_view& text, std::string_view separators) {
    const std::string_view field = text.substr(0, text.find_first_of(separators));
    text.remove_prefix(std::min(field.size() + 1, text.size()));
    return field;
}

}  // namespace base
