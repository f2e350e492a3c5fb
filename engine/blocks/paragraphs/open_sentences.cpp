/*
 * Judges by the last word of a line and by its brackets whether its sentence goes on.
 */
#include "engine/blocks/paragraphs/open_sentences.h"

#include <string_view>

namespace tavro {
bool IsSentenceOpen(const PageSheet& sheet, const SheetLine& line) {
    constexpr std::u16string_view kDashes = u"-\u2013\u2014/", kOpening = u"([", kClosing = u")]";
    const std::u16string_view last = TextOfWord(sheet, line.words.back());
    if (sheet.habits->wordsWithinSentences.contains(last) || (last.size() == 1 && kDashes.find(last[0]) != last.npos))
        return true;
    // A closing bracket without an opening one is ignored, so "a) see (b" is still open. Round and
    // square ones count alike.
    size_t open = 0;
    for (const uint32_t word : line.words) {
        for (const char16_t unit : TextOfWord(sheet, word)) {
            if (kOpening.find(unit) != kOpening.npos) ++open;
            if (kClosing.find(unit) != kClosing.npos && open > 0) --open;
        }
    }
    return open > 0;
}

}  // namespace tavro
