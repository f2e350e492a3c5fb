#pragma once

#include <string_view>

namespace tavro {

// Whether a word has a stop, with quotes and brackets behind it or not.
inline bool EndsSentence(std::u16string_view word) {
    constexpr std::u16string_view kBehind = u"\"')]\u201D\u2019\u00BB", kStops = u".:;!?\u3002\uFF01\uFF1F\uFF1A\uFF1B";
    while (!word.empty() && kBehind.find(word.back()) != kBehind.npos) word.remove_suffix(1);
    return !word.empty() && kStops.find(word.back()) != kStops.npos;
}

}  // namespace tavro
