#include "engine/blocks/heads/texts_beside.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <optional>

#include "engine/blocks/sheet/table_rules.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// Finds the notes on one side of a page. Places count from the other side, so that notes stand behind the text.
class NoteFinder {
  public:
    NoteFinder(const PageSheet& sheet, const std::vector<SheetLine>& lines, bool isAtEnd)
        : sheet_(sheet), lines_(lines), isAtEnd_(isAtEnd) {}

    // Returns whether there are any notes.
    bool Find(std::vector<bool>& areNotes) const {
        for (const double edge : Edges()) {
            const std::optional<double> textEnd = EndOfTextBefore(edge);
            if (!textEnd) continue;
            if (AreCellsFrom(edge)) return false;
            // A long one may reach over the edge of the others, close to the text.
            const auto isNote = [&](const SheetWord& word) {
                return IsBehind(word, edge) || Start(word) > *textEnd + kAtOnePlace;
            };
            for (const SheetLine& line : lines_) {
                for (const uint32_t i : line.words) areNotes[i] = areNotes[i] || isNote(sheet_.words[i]);
            }
            return true;
        }
        return false;
    }

  private:
    static constexpr double kLeastGap = 0.8;  // of the size of letters
    static constexpr size_t kLeastShare = 3;  // how much more the text says than its notes

    double Start(const SheetWord& word) const { return isAtEnd_ ? word.left : sheet_.width - word.right; }
    double End(const SheetWord& word) const { return isAtEnd_ ? word.right : sheet_.width - word.left; }
    bool IsBehind(const SheetWord& word, double edge) const { return Start(word) > edge - kAtOnePlace; }

    // Where lines of notes may begin, from the text on.
    std::vector<double> Edges() const {
        constexpr double kNearest = 0.55;  // of the page's width
        std::vector<double> starts;
        for (const SheetLine& line : lines_) {
            const size_t count = line.words.size();
            for (size_t i = 0; i < count; ++i) {
                const SheetWord& word = sheet_.words[line.words[isAtEnd_ ? i : count - 1 - i]];
                if (Start(word) < kNearest * sheet_.width) continue;
                const bool isFirst = i == 0;
                if (isFirst ||
                    Start(word) - End(sheet_.words[line.words[isAtEnd_ ? i - 1 : count - i]]) > kLeastGap * word.size)
                    starts.push_back(Start(word));
            }
        }
        std::ranges::sort(starts);
        std::vector<double> edges;
        for (size_t i = 1; i < starts.size(); ++i) {
            const bool isKnown = !edges.empty() && AreAtOnePlace(starts[i - 1], edges.back());
            if (AreAtOnePlace(starts[i], starts[i - 1]) && !isKnown) edges.push_back(starts[i - 1]);
        }
        return edges;
    }

    // Whether what stands there has gaps, as a name and a date beside the long text of their row.
    bool AreCellsFrom(double edge) const {
        constexpr double kWide = 1.2;  // of the size of letters
        constexpr size_t kFew = 4;     // one of so many
        size_t notes = 0, torn = 0;
        for (const SheetLine& line : lines_) {
            const SheetWord* before = nullptr;
            bool isTorn = false;
            for (const uint32_t i : line.words) {
                const SheetWord& word = sheet_.words[i];
                if (!IsBehind(word, edge)) continue;
                isTorn |= before && word.left - before->right > kWide * word.size;
                before = &word;
            }
            notes += before != nullptr;
            torn += isTorn;
        }
        return kFew * torn > notes;
    }

    struct TextLine {
        double y, end, size;
    };

    // "12", "(3)", "a)", and the "iv" of an endnote
    static bool IsNumber(std::u16string_view word) {
        constexpr std::u16string_view kRoman = u"ivxlcIVXLC";
        const auto isLetter = [](char16_t unit) { return base::IsLetterOrDigit(unit) && unit > u'9'; };
        return std::ranges::none_of(word, isLetter) || IsLabel(word) ||
               std::ranges::all_of(word, [&](char16_t unit) { return kRoman.find(unit) != kRoman.npos; });
    }

    // Where the text ends, if there are notes from this edge on. They are narrow, and stand beside paragraphs that go
    // on. What stands beside a beginning is a date or a price.
    std::optional<double> EndOfTextBefore(double edge) const {
        constexpr double kWidest = 0.32;  // of the page's width
        constexpr double kWide = 1.2;     // of the size of letters: between the cells of a table
        constexpr double kWider = 1.5;    // than the blanks of a justified line
        constexpr size_t kLeastLines = 2;
        std::vector<TextLine> text;
        std::vector<double> notes;
        size_t textLetters = 0, letters = 0, aligned = 0, numbers = 0, torn = 0, across = 0, close = 0;
        double textStart = HUGE_VAL, textEnd = 0, end = 0;
        for (const SheetLine& line : lines_) {
            double lineEnd = -HUGE_VAL, noteStart = HUGE_VAL;
            double widest = 0;  // blank of the text
            bool isNumber = true, isTorn = false;
            const SheetWord* before = nullptr;
            for (const uint32_t i : line.words) {
                const SheetWord& word = sheet_.words[i];
                const size_t length = word.end - word.start;
                if (IsBehind(word, edge)) {
                    noteStart = std::min(noteStart, Start(word));
                    end = std::max(end, End(word));
                    letters += length;
                    isNumber &= IsNumber(TextOfWord(sheet_, i));
                } else {
                    if (before) widest = std::max<double>(widest, word.left - before->right);
                    isTorn |= widest > kWide * word.size;
                    before = &word;
                    lineEnd = std::max(lineEnd, End(word));
                    textStart = std::min(textStart, Start(word));
                    textLetters += length;
                }
            }
            if (noteStart < HUGE_VAL) {
                if (lineEnd > edge - kLeastGap * line.size) return {};
                notes.push_back(line.y);
                aligned += noteStart < edge + kAtOnePlace;
                numbers += isNumber;
                torn += isTorn;
                close += noteStart - lineEnd < kWider * widest;
            }
            if (lineEnd > 0) {
                text.push_back({line.y, lineEnd, line.size});
                if (lineEnd < edge)
                    textEnd = std::max(textEnd, lineEnd);
                else
                    ++across;
            }
        }
        if (notes.size() < kLeastLines || 2 * aligned < notes.size() || 2 * numbers > notes.size() ||
            4 * torn > notes.size() || end - edge > kWidest * sheet_.width || kLeastShare * letters > textLetters)
            return {};
        // What ends the lines of a text belongs to them, however wide the blanks before it are.
        if (kLeastShare * across > text.size() || 4 * close > notes.size()) return {};
        const double full = textEnd - 0.12 * (textEnd - textStart);
        const auto isBesideText = [&](double y) {
            const auto next =
                std::ranges::find_if(text, [&](const TextLine& line) { return line.y > y - kOnOneLine * line.size; });
            if (next == text.begin() || next == text.end()) return false;
            const TextLine& before = *std::prev(next);
            constexpr double kFarthest = 1.7;  // of the size of letters
            return next->y - before.y < kFarthest * next->size && before.end > full;
        };
        if (3 * static_cast<size_t>(std::ranges::count_if(notes, isBesideText)) < 2 * notes.size()) return {};
        return textEnd;
    }

    const PageSheet& sheet_;
    const std::vector<SheetLine>& lines_;
    const bool isAtEnd_;
};

// Signs that show where to fold or to cut, or stand in a text that runs along the edge.
void FindSignsAtEdges(const PageSheet& sheet, std::vector<bool>& areNotes) {
    constexpr double kEdge = 0.03, kApart = 1.5;  // of the page's width, and of the size of letters
    constexpr size_t kMost = 3;
    // The halves of rare ideographs, too
    const auto isLetter = [](char16_t unit) { return base::IsLetterOrDigit(unit) || (unit & 0xF800) == 0xD800; };
    WordIndices signs;
    for (uint32_t i = 0; i < sheet.words.size(); ++i) {
        const SheetWord& word = sheet.words[i];
        const bool isAtEdge = word.right < kEdge * sheet.width || word.left > (1 - kEdge) * sheet.width;
        if (!isAtEdge || std::ranges::any_of(TextOfWord(sheet, i), isLetter)) continue;
        const bool isAlone = std::ranges::none_of(sheet.words, [&](const SheetWord& other) {
            const double gap = std::max(other.left - word.right, word.left - other.right);
            return &other != &word && std::abs(other.y - word.y) < word.size && gap < kApart * word.size;
        });
        if (isAlone) signs.push_back(i);
    }
    if (signs.size() > kMost) return;
    for (const uint32_t i : signs) areNotes[i] = true;
}

void FindNotes(const PageSheet& sheet, std::vector<bool>& areNotes) {
    constexpr size_t kLeastWords = 60;
    if (sheet.words.size() < kLeastWords || sheet.words.size() > kMostCompared) return;
    // What stands between the lines of a table is none, such as the numbers of its rows.
    const std::vector<bool> areInTables = FindWordsInGrids(sheet);
    if (static_cast<size_t>(std::ranges::count(areInTables, false)) < kLeastWords) return;
    const std::vector<SheetLine> lines = LinesWithout(sheet, areInTables);
    if (!NoteFinder(sheet, lines, true).Find(areNotes)) NoteFinder(sheet, lines, false).Find(areNotes);
}

}  // namespace

void TakeMarginNotes(PageSheet& sheet) {
    if (sheet.look != PageSheet::Look::Text) return;
    std::vector<bool> areNotes(sheet.words.size());
    FindSignsAtEdges(sheet, areNotes);
    FindNotes(sheet, areNotes);
    for (uint32_t i = 0; i < areNotes.size(); ++i) {
        if (areNotes[i]) sheet.notes.push_back(i);
    }
    if (!sheet.notes.empty()) sheet.lines = LinesWithout(sheet, areNotes);
}

std::vector<PlacedParagraph> MarginNotesOf(const PageSheet& sheet, const WordIndices& words) {
    if (words.empty()) return {};
    const std::vector<SheetLine> lines = LinesOfWords(sheet, words);
    const Span column = SidesAround(lines);
    // Each note stands beside its own text.
    constexpr double kApart = 1.6;  // of the size of letters
    std::vector<PlacedParagraph> notes;
    for (size_t first = 0, end = 0; first < lines.size(); first = end) {
        for (end = first + 1; end < lines.size() && lines[end].y - lines[end - 1].y < kApart * lines[end].size;) ++end;
        const std::vector<SheetLine> own(lines.begin() + static_cast<ptrdiff_t>(first),
                                         lines.begin() + static_cast<ptrdiff_t>(end));
        std::ranges::move(ParagraphsOf(sheet, own, column), std::back_inserter(notes));
    }
    const bool isAtEnd = MostAtOnePlace(lines, &SheetLine::right) > MostAtOnePlace(lines, &SheetLine::left);
    for (PlacedParagraph& note : notes) {
        note.block.margin = MarginPlace{column.left, column.Width(), 0, isAtEnd};
        if (!isAtEnd) continue;
        note.block.align = ParagraphBlock::Align::End;
        note.block.start = note.block.end = note.block.indent = 0;
    }
    return notes;
}

}  // namespace tavro
