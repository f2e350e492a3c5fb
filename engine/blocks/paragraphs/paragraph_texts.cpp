#include "engine/blocks/paragraphs/paragraph_steps.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/blocks/paragraphs/contents_entries.h"
#include "engine/content/reading/characters.h"

namespace tavro {
namespace {

using Align = ParagraphBlock::Align;
// The tab stop for the number at the end of a line. What reached out of the column by a hair would go over into the
// next line.
double StopAtEnd(const ColumnLines& column, const SheetLine& line) {
    const bool isAtEnd = AreAtOnePlace(column.sides.right, line.right);
    return (isAtEnd ? std::min(line.right, column.sides.right) : line.right) - column.sides.left;
}

void AddTabStops(const ColumnLines& column, const SheetLine& line, ParagraphBlock& block, const PieceWriter& writer) {
    for (const size_t tab : line.tabs) {
        if (writer.KeepsBlanks(line, tab)) continue;
        const SheetWord& word = column.WordAt(line, tab);
        // A long title that fills its line only begins there.
        const bool isRight = tab == line.tabs.back() && 2 * (line.right - word.left) < column.sides.Width() &&
                             (AreAtOnePlace(column.sides.right, line.right) || EndsAsContents(column, line));
        const double position = isRight ? StopAtEnd(column, line) : word.left - line.shift - column.sides.left;
        const auto isThere = [&](const TabStop& stop) { return AreAtOnePlace(stop.position, position); };
        const bool hasLine = !LinesToWriteOn(column, line, tab - 1).empty();
        if (std::ranges::none_of(block.tabs, isThere)) block.tabs.push_back({position, isRight, false, hasLine});
    }
}

void AddLinesToWriteOn(const ColumnLines& column, const SheetLine& line, ParagraphBlock& block, PieceWriter& writer) {
    const auto addTab = [&](double place, bool hasLine) {
        writer.AddText(u'\t');
        block.tabs.push_back({.position = place - line.shift - column.sides.left, .hasLine = hasLine});
    };
    double end = line.right + kBesideLabel * line.size;
    for (const Span& drawn : LinesToWriteOn(column, line, line.words.size() - 1)) {
        if (drawn.left > end) addTab(drawn.left, false);
        addTab(drawn.right, true);
        end = drawn.right;
    }
}

bool IsLineToWriteOn(std::u16string_view word) {
    constexpr size_t kLeast = 5;
    return word.size() >= kLeast && word.find_first_not_of(u'_') == word.npos;
}

// Dots may be there to write on, too. An ellipsis has three, and a comma or bracket may stand behind them.
bool AreDotsToWriteOn(std::u16string_view word) {
    constexpr ptrdiff_t kLeast = 5;
    if (!IsDot(word.back())) word.remove_suffix(1);
    return std::ranges::all_of(word, IsDot) && std::ssize(word) + 2 * std::ranges::count(word, u'\u2026') >= kLeast;
}

bool HasLineToWriteOn(const ColumnLines& column, const SheetLine& line) {
    return std::ranges::any_of(line.words,
                               [&](uint32_t word) { return IsLineToWriteOn(TextOfWord(column.sheet, word)); });
}

bool HasRoomToWriteOn(const ColumnLines& column, std::span<const uint32_t> words) {
    return std::ranges::any_of(words, [&](uint32_t word) {
        const std::u16string_view text = TextOfWord(column.sheet, word);
        return IsLineToWriteOn(text) || AreDotsToWriteOn(text);
    });
}

// Within running text the lines to write on move with the words around them, and tab stops would hold them back. Only
// in a line that stands alone do they keep their places.
bool IsToFillIn(const ColumnLines& column, const SheetLine& line, const ParagraphBlock& block, bool isLast,
                bool hasAnswers) {
    return block.align == Align::Start && isLast && block.pieces.empty() &&
           (HasLineToWriteOn(column, line) || hasAnswers);
}

// The words of a line as they stand on the paper, whenever they were written. A line to write on counts where it ends:
// behind the answers on it. What follows it may begin a little earlier. Dots count in their middle, as sums are typed
// at their end; the only ones, at the end of a line, lead to their answer.
std::vector<size_t> WordsAsTheyStand(const ColumnLines& column, const SheetLine& line) {
    std::vector<std::pair<double, size_t>> words;  // by the places where their texts begin
    bool isLine = true;
    for (size_t i = 0; i < line.words.size(); ++i) {
        const SheetWord& word = column.WordAt(line, i);
        const std::u16string_view text = TextOfWord(column.sheet, line.words[i]);
        const double end = word.right - kWordGap * word.size;
        const auto isBehind = [&](uint32_t other) { return column.sheet.words[other].left > end; };
        const bool areDots = AreDotsToWriteOn(text) && (std::ranges::any_of(line.words, isBehind) ||
                                                        HasRoomToWriteOn(column, std::span(line.words).first(i)));
        const bool wasLine = std::exchange(isLine, areDots || IsLineToWriteOn(text));
        const bool isNext = !wasLine && !isLine && line.words[i] == line.words[i - 1] + 1;
        const bool isNear = i > 0 && GapBefore(column.sheet, line, i) < word.size;
        const bool goesOn = isNext && isNear && (word.blanks == 1 || word.start == column.WordAt(line, i - 1).end);
        const double place = !isLine ? word.left : IsDot(text.back()) ? (word.left + word.right) / 2 : end;
        words.emplace_back(goesOn ? words.back().first : place, i);
    }
    if (!column.sheet.isMirrored) std::ranges::sort(words);
    std::vector<size_t> order;
    for (const auto& [place, word] : words) order.push_back(word);
    return order;
}

// "Name: ______ Town: ______" keeps its lines as long as they were, whatever the letters of another font are.
void AddLineToFillIn(const ColumnLines& column, const SheetLine& line, ParagraphBlock& block, PieceWriter& writer) {
    const auto addTab = [&](double end, bool hasLine, bool hasDots = false) {
        writer.AddText(u'\t');
        block.tabs.push_back(
            {.position = end - line.shift - column.sides.left, .hasDots = hasDots, .hasLine = hasLine});
    };
    const std::vector<size_t> order = WordsAsTheyStand(column, line);
    const bool isAsWritten = std::ranges::is_sorted(order);  // nothing was typed on a line
    double reach = -HUGE_VAL;                                // of what is written
    size_t before = SIZE_MAX;
    bool isOnDots = false;
    for (const size_t i : order) {
        const SheetWord& word = column.WordAt(line, i);
        const bool isNext = i == before + 1;
        const auto leadsThere = [&](size_t tab) {
            const double place = column.WordAt(line, tab).left;
            return tab == i || (!isAsWritten && place > reach && place < word.left);
        };
        const auto tab = std::ranges::find_if(line.tabs, leadsThere);
        const bool isAtTab = tab != line.tabs.end() && (isAsWritten || word.left > reach);
        const bool isBehindBlank =
            !std::exchange(isOnDots, false) && before != SIZE_MAX && (word.followsBlank || !isNext) && !isAtTab;
        if (block.pieces.empty()) block.pieces.push_back({u"", LookOfWord(column.sheet, line.words[i])});
        if (isAtTab) {
            for (const Span& drawn : LinesToWriteOn(column, line, *tab - 1)) addTab(drawn.right, true);
            addTab(column.WordAt(line, *tab).left, false);
        }
        const std::u16string_view text = TextOfWord(column.sheet, line.words[i]);
        const bool areDots = !isAsWritten && AreDotsToWriteOn(text);
        if (!areDots && !IsLineToWriteOn(text)) {
            writer.AddWord(line.words[i], isBehindBlank);
        } else if (isAsWritten || word.right > reach) {
            if (isBehindBlank && isNext) writer.AddText(u' ');
            if (!isNext) block.pieces.push_back({u"", LookOfWord(column.sheet, line.words[i])});  // not the answer's
            const auto next = std::next(std::ranges::find(order, i));  // a sum may stand at the end of dots
            const double end = areDots && next != order.end() ? column.WordAt(line, *next).left : HUGE_VAL;
            isOnDots = end < word.right;  // Reflow shows other dots as a line
            addTab(std::min({end, static_cast<double>(word.right), column.sides.right}), !isOnDots, areDots);
        } else {
            // Nothing leads to this stop, but a text that has some is no heading.
            block.tabs.push_back({.position = word.left - line.shift - column.sides.left, .hasLine = true});
        }
        if (areDots && !IsDot(text.back())) writer.AddText(text.back());  // a comma
        reach = std::max<double>(reach, word.right);
        before = i;
    }
    AddLinesToWriteOn(column, line, block, writer);
}

// Whether something was typed on a line to write on, or on dots.
bool HasAnswers(const ColumnLines& column, const SheetLine& line) {
    const auto runsToLeft = [&](uint32_t word) {
        return std::ranges::any_of(TextOfWord(column.sheet, word), IsRightToLeft);
    };
    return HasRoomToWriteOn(column, line.words) && std::ranges::none_of(line.words, runsToLeft) &&
           !std::ranges::is_sorted(WordsAsTheyStand(column, line));
}

SheetLine WithAnswersInPlace(const ColumnLines& column, const SheetLine& line) {
    SheetLine text = line;
    text.words.clear();
    text.tabs.clear();
    for (const size_t i : WordsAsTheyStand(column, line)) {
        if (std::ranges::count(line.tabs, i)) text.tabs.push_back(text.words.size());
        text.words.push_back(line.words[i]);
    }
    return text;
}

// Answers are each written as if a line ended before and behind it.
void AddWithAnswers(const SheetLine& line, PieceWriter& writer) {
    SheetLine part;
    part.size = line.size;
    for (size_t i = 0; i < line.words.size(); ++i) {
        if (i > 0 && line.words[i] != line.words[i - 1] + 1) {
            writer.AddLine(part);
            part.words.clear();
            part.tabs.clear();
        }
        if (std::ranges::count(line.tabs, i)) part.tabs.push_back(part.words.size());
        part.words.push_back(line.words[i]);
    }
    writer.AddLine(part);
}

// Rows of dots lead to a number at the end of the line.
void AddLine(const ColumnLines& column, const SheetLine& written, ParagraphBlock& block, PieceWriter& writer,
             bool isLast) {
    // As long as it was, whatever the letters of another font are.
    if (block.align != Align::Center && block.align != Align::End && IsToWriteOn(column.sheet, written)) {
        const bool isDrawn = FirstWord(column.sheet, written)[0] == u'_';
        block.pieces.push_back({u"\t", LookOfWord(column.sheet, written.words[0])});
        block.tabs.push_back(
            {.position = StopAtEnd(column, written) - written.shift, .hasDots = !isDrawn, .hasLine = isDrawn});
        return;
    }
    const bool hasAnswers = HasAnswers(column, written);
    const SheetLine line = hasAnswers ? WithAnswersInPlace(column, written) : written;
    const Leader leader = LeaderOf(column.sheet, line);
    // Behind other dots, which wait for answers, or where the text goes on, it is a sentence.
    const bool isSentence =
        leader.IsEmpty() ||
        (hasAnswers && (!isLast || HasRoomToWriteOn(column, std::span(line.words).first(leader.first))));
    // Where its tab stops stand before the dots, they lead to a price.
    const bool isEntry = !isSentence && (line.tabs.empty() || line.tabs.back() < leader.first);
    if (IsToFillIn(column, written, block, isLast, hasAnswers && !isEntry))
        return AddLineToFillIn(column, written, block, writer);
    const auto add = [&](const SheetLine& text) { hasAnswers ? AddWithAnswers(text, writer) : writer.AddLine(text); };
    if (isSentence) {
        if (hasAnswers || (block.align == Align::Justify && !isLast && !line.tabs.empty())) {
            // Few words that fill the line, or answers; but the text of a paragraph that hangs begins at a tab stop.
            SheetLine text = line;
            std::erase_if(text.tabs, [&](size_t tab) {
                return block.indent >= 0 || std::abs(column.WordAt(line, tab).left - line.shift - column.sides.left -
                                                     block.start) > kAtOnePlace;
            });
            return add(text);
        }
        AddTabStops(column, line, block, writer);
        add(line);
        AddLinesToWriteOn(column, line, block, writer);
        std::ranges::sort(block.tabs, {}, &TabStop::position);
        return;
    }
    SheetLine text = line, number = line;
    text.words.resize(leader.first);
    number.words.erase(number.words.begin(), number.words.begin() + static_cast<ptrdiff_t>(leader.end));
    std::erase_if(text.tabs, [&](size_t tab) { return tab >= leader.first; });
    number.tabs.clear();
    for (const size_t tab : text.tabs) {
        const double position = column.WordAt(line, tab).left - line.shift - column.sides.left;
        const auto isThere = [&](const TabStop& stop) { return AreAtOnePlace(stop.position, position); };
        if (std::ranges::none_of(block.tabs, isThere)) block.tabs.push_back({position});
    }
    if (!text.words.empty()) add(text);
    writer.AddText(u'\t');
    for (size_t i = 0; i < number.words.size(); ++i) writer.AddWord(number.words[i], i > 0);
    if (block.tabs.empty() || !block.tabs.back().hasDots) block.tabs.push_back({StopAtEnd(column, line), true, true});
}

SheetLine WithoutMark(const SheetLine& line) {
    SheetLine text = line;
    text.words.erase(text.words.begin());
    std::erase(text.tabs, 1u);
    for (size_t& tab : text.tabs) --tab;
    return text;
}

}  // namespace

void WriteText(const ColumnLines& column, size_t first, size_t end, ParagraphBlock& block) {
    PieceWriter writer(column.sheet, block.pieces);
    if (end == first + 1) writer.KeepBlanks();
    const SheetLine& line = column.lines[first];
    const bool isItem = column.marks[first].isThere;
    // Justified text may go on behind the last line of a column, which is full then.
    const auto isLast = [&](size_t i) {
        const TextEnd& text = column.ends.Of(i);
        const bool mayGoOn = block.align == ParagraphBlock::Align::Justify && end == column.lines.size() &&
                             text.isEven && IsEvenWith(column.lines[i].right, text.farthest);
        return i + 1 == end && !mayGoOn;
    };
    AddLine(column, isItem ? WithoutMark(line) : line, block, writer, isLast(first));
    for (size_t i = first + 1; i < end; ++i) {
        if (const char16_t sign = column.BreakBehind(i - 1)) writer.AddText(sign);
        AddLine(column, column.lines[i], block, writer, isLast(i));
    }
}

}  // namespace tavro
