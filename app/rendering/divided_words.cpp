#include "app/rendering/divided_words.h"

#include <algorithm>

#include "platform/base/text.h"

namespace rireriredor {
namespace {

constexpr std::u16string_view kHyphens = u"-\u00AD\u2010", kBlanks = u" \t\r\u00A0", kSpaces = u" \t\r\n\u00A0";
constexpr size_t kNowhere = std::u16string_view::npos;

// Where the word goes on that the hyphen at `at` divides; kNowhere when it divides none.
size_t NextPart(std::u16string_view text, size_t at) {
    if (at == 0 || kHyphens.find(text[at]) == kNowhere || !base::IsLowerCase(text[at - 1])) return kNowhere;
    const size_t end = text.find_first_not_of(kBlanks, at + 1);
    if (end == kNowhere || text[end] != u'\n') return kNowhere;
    const size_t next = text.find_first_not_of(kBlanks, end + 1);
    return next != kNowhere && base::IsLowerCase(text[next]) ? next : kNowhere;
}

}  // namespace

std::u16string JoinDividedWords(std::u16string_view text) {
    std::u16string joined;
    for (size_t at = 0; at < text.size();) {
        const size_t next = NextPart(text, at);
        if (next == kNowhere) {
            joined += text[at++];
            continue;
        }
        // The line ends behind the whole word.
        const size_t end = std::min(text.find_first_of(kSpaces, next), text.size());
        joined.append(text.substr(next, end - next)).append(u"\n");
        at = std::min(end + 1, text.size());
    }
    return joined;
}

}  // namespace rireriredor
