#include "engine/blocks/paragraphs/open_sentences.h"

#include <algorithm>
#include <string_view>
#include <unordered_map>

#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr std::u16string_view kStops = u".:;!?";

// Without the signs behind it, if it is short and has small letters alone.
std::u16string_view PlainWord(std::u16string_view text) {
    constexpr std::u16string_view kBehind = u".:;!?,\"')]\u201D\u2019\u00BB";
    constexpr size_t kLongest = 5;
    text = text.substr(0, text.find_last_not_of(kBehind) + 1);
    return text.size() <= kLongest && std::ranges::all_of(text, base::IsLowerCase) ? text : std::u16string_view();
}

struct Tally {
    size_t within = 0, atEnd = 0;
};

}  // namespace

void FindWordsWithinSentences(std::vector<PageSheet>& sheets) {
    std::unordered_map<std::u16string_view, Tally> tallies;
    Tally all;
    for (const PageSheet& sheet : sheets) {
        for (uint32_t i = 0; i < sheet.words.size(); ++i) {
            const std::u16string_view text = TextOfWord(sheet, i), word = PlainWord(text);
            const bool isAtEnd = !text.empty() && kStops.find(text.back()) != kStops.npos;
            const bool isWithin = !isAtEnd && i + 1 < sheet.words.size() && sheet.words[i + 1].followsBlank;
            all.atEnd += isAtEnd;
            all.within += isWithin;
            if (word.empty() || (!isAtEnd && !isWithin)) continue;
            ++(isAtEnd ? tallies[word].atEnd : tallies[word].within);
        }
    }
    // As often as it stands there, it would have ended a sentence by now if it could. Abbreviations may.
    constexpr size_t kTimesRarer = 4;
    const auto isWithinAlways = [&](const Tally& tally) {
        const size_t expected = tally.within * all.atEnd;
        return expected >= all.within && kTimesRarer * tally.atEnd * all.within <= expected;
    };
    for (PageSheet& sheet : sheets) {
        for (uint32_t i = 0; i < sheet.words.size(); ++i) {
            const auto tally = tallies.find(TextOfWord(sheet, i));
            sheet.words[i].isWithinSentence = tally != tallies.end() && isWithinAlways(tally->second);
        }
    }
}

bool IsSentenceOpen(const PageSheet& sheet, const SheetLine& line) {
    constexpr std::u16string_view kDashes = u"-\u2013\u2014/", kOpening = u"([", kClosing = u")]";
    const std::u16string_view last = TextOfWord(sheet, line.words.back());
    if (sheet.words[line.words.back()].isWithinSentence || (last.size() == 1 && kDashes.find(last[0]) != last.npos))
        return true;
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
