/*
 * Cuts the lines of a column into paragraphs in one pass and fills a PlacedParagraph for each.
 * ParagraphsOf builds one ColumnLines that the helpers share, asks Ends at each further line
 * whether the paragraph so far is over, and hands the finished range to Make. Ends goes from signs
 * that settle the matter alone, such as rows of cells or sums, to weighing the end of one line
 * against the start of the next. The watcher is the one state kept between calls; it sees the
 * weighed lines but doesn't change where paragraphs end.
 */
#include "engine/blocks/paragraphs/paragraphs.h"

#include <algorithm>
#include <utility>

#include "engine/blocks/paragraphs/column_lines.h"
#include "engine/blocks/paragraphs/contents_entries.h"
#include "engine/blocks/paragraphs/line_starts.h"
#include "engine/blocks/paragraphs/paragraph_steps.h"
#include "engine/content/reading/amounts.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// A formula with its number stands further in than its neighbour.
bool IsFormulaAlone(const PageSheet& sheet, const SheetLine& line, const SheetLine& neighbour) {
    constexpr size_t kShortestWord = 3;
    const auto isFormula = [&](uint32_t word) {
        const SheetPicture* const picture = PictureOf(sheet, sheet.words[word]);
        return picture && picture->formula;
    };
    // A short word such as "if" or a number such as (12) may stand beside the formula. The length
    // is tested before text[0], which an empty word doesn't have.
    const auto isText = [&](uint32_t word) {
        const std::u16string_view text = TextOfWord(sheet, word);
        return !isFormula(word) && text.size() >= kShortestWord && base::IsLetter(text[0]);
    };
    return line.left > neighbour.left + line.size && std::ranges::any_of(line.words, isFormula) &&
           std::ranges::none_of(line.words, isText);
}

// Rows have parts that begin at one place, or three far apart, as the addresses in a letter's foot.
bool AreRowsOfCells(const PageSheet& sheet, const SheetLine& before, const SheetLine& line) {
    if (!before.tabs.empty() && !line.tabs.empty() &&
        AreAtOnePlace(WordAt(sheet, before, before.tabs[0]).left, WordAt(sheet, line, line.tabs[0]).left))
        return true;
    if (HasTypedGap(sheet, before) && HasTypedGap(sheet, line)) return true;
    const auto isRow = [&](const SheetLine& one) {
        const auto isWide = [&](size_t tab) { return GapBefore(sheet, one, tab) > kMuchRoom * one.size; };
        // Two wide gaps make three parts; a single one proves nothing here.
        return std::ranges::count_if(one.tabs, isWide) > 1;
    };
    return isRow(before) && isRow(line);
}

// Whether a text and a line below it begin with numbers that count on, as years and lots do, or both with a time or a
// date.
bool AreEntries(const PageSheet& sheet, const SheetLine& first, const SheetLine& line) {
    constexpr int64_t kFarthest = 10;
    struct Start {
        int64_t value = 0;     // of its first digits
        std::u16string signs;  // between them
        bool isNumber = false;
    };
    const auto startOf = [&](const SheetLine& one) {
        constexpr size_t kLongest = 10;
        const std::u16string_view text = FirstWord(sheet, one);
        Start start;
        // Both ends have to be digits, so the "1." of a list is no start. The limit on the length
        // also keeps the value from overflowing.
        start.isNumber = one.words.size() > 1 && text.size() <= kLongest && base::IsDigit(text.front()) &&
                         base::IsDigit(text.back());
        if (!start.isNumber) return start;
        for (const char16_t unit : text) {
            if (!base::IsDigit(unit))
                start.signs += unit;
            else if (start.signs.empty())
                start.value = 10 * start.value + unit - u'0';
        }
        return start;
    };
    const Start own = startOf(first), next = startOf(line);
    if (!own.isNumber || !next.isNumber || own.signs != next.signs) return false;
    // Plain numbers have to rise by one to ten: 1998 goes on to 1999 or 2008, not to 2009. With
    // signs between the digits the values aren't compared, so two equal times count as well.
    return own.signs.empty() ? next.value > own.value && next.value <= own.value + kFarthest
                             : own.signs == u":" || own.signs == u".." || own.signs == u"//";
}

// An amount with cents ends its line, but one number without them may take two lines of a narrow cell.
bool IsSum(const PageSheet& sheet, const SheetLine& line) {
    return IsAmount(TextOfLine(sheet, line)) &&
           std::ranges::any_of(line.words, [&](uint32_t word) { return HasCents(TextOfWord(sheet, word)); });
}

// Whether two lines are parts of different paragraphs by their tags, if both have one.
std::optional<bool> AreTaggedApart(const PageSheet& sheet, const SheetLine& before, const SheetLine& line) {
    // Compares the words that meet at the break. A 0 means no tag, and then the answer stays open
    // instead of being false.
    const int32_t last = BlockOf(sheet, before.words.back()), next = BlockOf(sheet, line.words[0]);
    return last && next ? std::optional(last != next) : std::nullopt;
}

std::function<void(const WeighedLine&)> watcher;

// Whether the paragraph that begins with the line `first` has ended before this one.
bool Ends(const ColumnLines& column, size_t first, size_t i) {
    const SheetLine &line = column.lines[i], &before = column.lines[i - 1];
    const std::optional<bool> areTaggedApart = AreTaggedApart(column.sheet, before, line);
    // Different tags end a paragraph at once, unless somebody watches: then the line goes on to be
    // weighed and shown, and the tags still win at a later return.
    if (column.WordAt(line, 0).isInitial || line.y < before.y || (areTaggedApart.value_or(false) && !watcher))
        return true;
    // Compared with the first line, not with the one before, so an entry may wrap: 1998, a second
    // line of its text, then 1999 ends it.
    if (AreEntries(column.sheet, column.lines[first], line)) return true;
    if (IsFormulaAlone(column.sheet, line, before) || IsFormulaAlone(column.sheet, before, line)) return true;
    if (AreRowsOfCells(column.sheet, before, line) || (IsSum(column.sheet, before) && IsSum(column.sheet, line)))
        return true;
    if (IsTypedRule(column.sheet, before) || IsTypedRule(column.sheet, line)) return true;
    // An answer from EndsEntry is final, except that different tags turn a no into an end.
    if (const std::optional<bool> endsEntry = EndsEntry(column, i)) return areTaggedApart.value_or(false) || *endsEntry;
    LineEnd end = EndOfLine(column, i - 1);
    if (column.entries.Has(i - 1) && column.entries.Has(i)) {
        if (column.entries.BeginsAt(i)) return true;
        // Both lines belong to entries and none begins here, so a full stop or an address below
        // must not split this one.
        end.isSentenceEnd = end.isAboveAddress = false;
    }
    LinePlace place = PlaceOfLine(column, first, i);
    const bool endsParagraph = areTaggedApart.value_or(false) || EndsParagraph(end, column.starts[i], place);
    if (watcher) {
        // Cleared only after EndsParagraph has used it: the watcher gets the answer of the tags
        // separately, and the signs must not contain it.
        place.isTaggedAsOne = false;
        watcher({TextOfLine(column.sheet, before), SignsOfEnd(end, column.starts[i], place), areTaggedApart});
    }
    return endsParagraph;
}

PlacedParagraph Make(const ColumnLines& column, size_t first, size_t end) {
    PlacedParagraph made;
    ParagraphBlock& block = made.block;
    const SheetLine &line = column.lines[first], &last = column.lines[end - 1];
    made.top = line.y;
    made.bottom = last.y;
    made.lines = end - first;
    for (size_t i = first; i < end; ++i)
        made.words.insert(made.words.end(), column.lines[i].words.begin(), column.lines[i].words.end());
    made.size = line.size;
    made.end = EndOfLine(column, end - 1);
    made.start = column.starts[first];
    // The last word of a line gives its tag, so a mark in front that is tagged apart doesn't
    // decide.
    made.firstTag = BlockOf(column.sheet, line.words.back());
    made.lastTag = BlockOf(column.sheet, last.words.back());
    if (const ContentTag* tag = TagOf(column.sheet, line.words.back())) {
        block.tagHeading = tag->heading;
        block.tagLevel = tag->listLevel;
    }
    block.readsLeft = column.sheet.isMirrored;
    SetPitch(column, first, end, made);
    SetLayout(column, first, end, made);
    // The mark is kept here because WriteText leaves it out of the text.
    if (column.marks[first].isThere) {
        block.kind = ParagraphBlock::Kind::Item;
        block.mark = FirstWord(column.sheet, line);
    }
    WriteText(column, first, end, block);
    return made;
}

}  // namespace

std::vector<PlacedParagraph> ParagraphsOf(const PageSheet& sheet, const std::vector<SheetLine>& lines,
                                          const Span& sides, bool isCell) {
    const ColumnLines column(sheet, lines, sides, isCell);
    std::vector<PlacedParagraph> paragraphs;
    for (size_t first = 0, end = 0; first < lines.size(); first = end) {
        for (end = first + 1; end < lines.size() && !Ends(column, first, end); ++end) {
        }
        paragraphs.push_back(Make(column, first, end));
    }
    return paragraphs;
}

// Replaces the watcher set before; an empty function ends the watching.
void WatchWeighedLines(std::function<void(const WeighedLine&)> newWatcher) {
    watcher = std::move(newWatcher);
}

}  // namespace tavro
