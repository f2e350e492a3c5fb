/*
 * Learns from all pages of a document how its text is written and gives them one shared result.
 * FindTextHabits looks at blanks at line ends, at short words that hardly ever end a sentence, at
 * the pitch of lines and at the share of fonts that aren't fixed in width. The helpers count over
 * all pages before they judge, since their thresholds are ratios of totals. The sheets get the
 * result last, when it is complete.
 */
#include "engine/blocks/paragraphs/text_habits.h"

#include <algorithm>
#include <memory>
#include <string_view>
#include <unordered_map>

#include "engine/blocks/sheet/sheet_lines.h"
#include "engine/fonts/font_family.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// Some programs draw the blank at which they have wrapped a line, where there is room for it.
void FindBlanksAtEnds(const std::vector<PageSheet>& sheets, TextHabits& habits) {
    constexpr size_t kLeast = 5, kFewest = 4;  // one of so many
    struct Tally {
        size_t with = 0, without = 0;
        void Add(bool hasBlank) { ++(hasBlank ? with : without); }
    };
    Tally wrapped, ended;
    for (const PageSheet& sheet : sheets) {
        for (size_t i = 1; i < sheet.words.size(); ++i) {
            const SheetWord &before = sheet.words[i - 1], &word = sheet.words[i];
            // Only a word right behind a line break in the page's text counts. Start 0 is ruled
            // out first, as start - 1 is read after it.
            if (word.start == 0 || word.start < before.end || sheet.text[word.start - 1] != u'\n') continue;
            const char16_t last = sheet.text[before.end - 1], next = sheet.text[word.start];
            if (base::IsLowerCase(next) && base::IsLetter(last)) wrapped.Add(before.endsWithBlank);
            if (!base::IsLowerCase(next) && last == u'.') ended.Add(before.endsWithBlank);
        }
    }
    // Full lines have no room for one, and some people type one behind their last sentence.
    habits.areEndedWithoutBlank = wrapped.with >= kLeast && 2 * wrapped.with >= wrapped.without &&
                                  kFewest * ended.without >= ended.with && ended.without > 1;
    // Stricter than the habit above: 2 sentences ended without a blank against 8 with one are
    // enough for that, but this one needs 2 against 1.
    habits.areWrappedWithBlank = habits.areEndedWithoutBlank && ended.without >= 2 * ended.with;
}

// A word without the signs behind it, if it is short and has small letters alone.
std::u16string_view PlainWord(std::u16string_view text) {
    constexpr std::u16string_view kBehind = u".:;!?,\"')]\u201D\u2019\u00BB";
    constexpr size_t kLongest = 5;
    // "etc.)," becomes "etc", while "Mr." is refused for its capital. For signs alone the search
    // gives npos, and npos + 1 is 0, so nothing is left.
    text = text.substr(0, text.find_last_not_of(kBehind) + 1);
    return text.size() <= kLongest && std::ranges::all_of(text, base::IsLowerCase) ? text : std::u16string_view();
}

void FindWordsWithinSentences(const std::vector<PageSheet>& sheets, TextHabits& habits) {
    constexpr std::u16string_view kStops = u".:;!?";
    struct Tally {
        size_t within = 0, atEnd = 0;
    };
    std::unordered_map<std::u16string_view, Tally> tallies;
    // Counts long and capitalised words too, as it has to tell how often words in general end a
    // sentence.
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
    // A word that stands within sentences so often would have ended one by now if it could. Abbreviations may.
    constexpr size_t kTimesRarer = 4;
    for (const auto& [word, tally] : tallies) {
        // Products avoid fractions. With 100 ends to 1000 words within, a word seen 80 times
        // within should have ended 8 sentences: with 2 ends it is taken, with 3 it isn't. One seen
        // 9 times is too rare to judge.
        const size_t expected = tally.within * all.atEnd;
        if (expected >= all.within && kTimesRarer * tally.atEnd * all.within <= expected)
            habits.wordsWithinSentences.emplace(word);
    }
}

}  // namespace

std::shared_ptr<const TextHabits> FindTextHabits(std::vector<PageSheet>& sheets) {
    const auto habits = std::make_shared<TextHabits>();
    FindBlanksAtEnds(sheets, *habits);
    FindWordsWithinSentences(sheets, *habits);
    // Long documents are sampled: 900 pages give a step of 3, fewer than 600 are all read.
    const size_t step = std::max<size_t>(sheets.size() / 300, 1);
    for (size_t i = 0; i < sheets.size(); i += step) habits->pitches.Add(sheets[i].lines);
    habits->pitches.Finish();
    constexpr double kLeastOthers = 0.05;
    const auto isOther = [](const BlockLook& look) { return !IsFixedWidth(look.font); };
    habits->haveOtherFonts = ShareOfText(sheets, isOther) > kLeastOthers;
    for (PageSheet& sheet : sheets) sheet.habits = habits;
    return habits;
}

// Weighs words by their length, so a few long ones can outweigh many short ones. Without any text
// the share is 0, which avoids a division by zero.
double ShareOfText(const std::vector<PageSheet>& sheets, bool (*isOfKind)(const BlockLook&)) {
    double letters = 0, all = 0;
    for (const PageSheet& sheet : sheets) {
        for (uint32_t i = 0; i < sheet.words.size(); ++i) {
            const double own = sheet.words[i].end - sheet.words[i].start;
            all += own;
            if (isOfKind(LookOfWord(sheet, i))) letters += own;
        }
    }
    return all > 0 ? letters / all : 0;
}

}  // namespace tavro
