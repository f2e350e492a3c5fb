#pragma once

#include <algorithm>
#include <string_view>
#include <type_traits>

namespace base {

// A text without blanks and control characters at both ends.
constexpr std::string_view TrimString(std::string_view text) {
    while (!text.empty() && static_cast<unsigned char>(text.front()) <= ' ') text.remove_prefix(1);
    while (!text.empty() && static_cast<unsigned char>(text.back()) <= ' ') text.remove_suffix(1);
    return text;
}

// The text before the first of the separators, or all of it. It is taken off `text` together with that separator.
template <class Char>
constexpr std::basic_string_view<Char> TakeUpTo(std::basic_string_view<Char>& text,
                                                std::type_identity_t<std::basic_string_view<Char>> separators) {
    const std::basic_string_view<Char> field = text.substr(0, text.find_first_of(separators));
    text.remove_prefix(std::min(field.size() + 1, text.size()));
    return field;
}

}  // namespace base
