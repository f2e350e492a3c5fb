/*
 * Takes footnotes off the end of a column's lines and ties them to their marks in the text.
 * TakeFootnotes accepts as marks what is raised somewhere on the page or still waits from the page
 * before, and cuts the lines from the first note on. LinkFootnotes then looks for the raised piece
 * of each note and stores a pointer to it. MarksWithoutNote comes after that, as it skips pieces
 * that have a footnote and returns the marks that are left.
 */
#include "engine/blocks/pages/footnotes.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <set>
#include <utility>

#include "engine/content/reading/characters.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr std::u16string_view kSigns = u"*\u2217\u2020\u2021\u00A7\u00B6\u2016";

// Commas go at the end alone: "1, " becomes "1", which can then equal the mark of a note.
std::u16string_view Trimmed(std::u16string_view text) {
    while (!text.empty() && IsBlank(text.front())) text.remove_prefix(1);
    while (!text.empty() && (IsBlank(text.back()) || text.back() == u',')) text.remove_suffix(1);
    return text;
}

// How many characters of a kind a text begins with.
size_t CountAtStart(std::u16string_view text, const auto& is) {
    return static_cast<size_t>(std::ranges::find_if_not(text, is) - text.begin());
}
bool IsSign(char16_t unit) {
    return kSigns.find(unit) != kSigns.npos;
}

// The digits or signs with which a text begins.
std::u16string_view MarkAt(std::u16string_view text) {
    // A text can't begin with both kinds, so at least one count is 0 and the larger one is the
    // length of the mark.
    const size_t end = std::max(CountAtStart(text, base::IsDigit), CountAtStart(text, IsSign));
    // "1.3" is the number of a heading.
    const bool goesOn =
        end > 0 && end + 1 < text.size() && (text[end] == u'.' || text[end] == u',') && base::IsDigit(text[end + 1]);
    constexpr size_t kLongest = 4;
    // The result points into the caller's text, which has to outlive it.
    return end > kLongest || goesOn ? std::u16string_view() : text.substr(0, end);
}

// The parts of a text that are marks or stand between them, as in "1,2"; nothing where it says anything else.
std::vector<std::u16string_view> MarksIn(std::u16string_view text) {
    std::vector<std::u16string_view> parts;
    while (!text.empty()) {
        const auto isBetween = [](char16_t unit) { return unit == u',' || IsBlank(unit); };
        // "1,2" gives "1", "," and "2". At most one of the three counts isn't 0; if none is, the
        // text holds something else and is dropped as a whole.
        const size_t size =
            std::max({CountAtStart(text, isBetween), CountAtStart(text, base::IsDigit), CountAtStart(text, IsSign)});
        if (size == 0) return {};
        parts.push_back(text.substr(0, size));
        text.remove_prefix(size);
    }
    return parts;
}

std::set<std::u16string, std::less<>> RaisedTexts(const PageSheet& sheet) {
    std::set<std::u16string, std::less<>> texts;
    for (uint32_t i = 0; i < sheet.words.size(); ++i) {
        if (!LookOfWord(sheet, i).isRaised) continue;
        for (const std::u16string_view part : MarksIn(TextOfWord(sheet, i))) {
            if (const std::u16string_view mark = MarkAt(part); !mark.empty()) texts.emplace(mark);
        }
    }
    return texts;
}

// "1,2" into a piece for each mark, and what stands around it into others.
void PartMarks(std::vector<BlockPiece>& pieces, const std::vector<FoundNote>& notes) {
    for (size_t i = 0; i < pieces.size(); ++i) {
        if (!pieces[i].look.isRaised || pieces[i].footnote) continue;
        // A copy, because the parts point into it while the pieces are moved and overwritten
        // below.
        const std::u16string text = pieces[i].text;
        const std::vector<std::u16string_view> parts = MarksIn(text);
        const auto isOfNote = [&](std::u16string_view part) {
            return MarkAt(part).empty() || std::ranges::count(notes, part, &FoundNote::mark) > 0;
        };
        // A single unknown mark leaves the piece whole; separators pass, as MarkAt finds nothing
        // in them.
        if (parts.size() < 2 || !std::ranges::all_of(parts, isOfNote)) continue;
        // The copies keep the look of the piece. For "1,2" at index 4 two are inserted, the loop
        // fills 4 to 6 and ends at 7, and the step back lets the outer loop go on at 7.
        pieces.insert(pieces.begin() + static_cast<ptrdiff_t>(i), parts.size() - 1, pieces[i]);
        for (const std::u16string_view part : parts) pieces[i++].text = part;
        --i;
    }
}

// "38 m²", "x²" and "10²", and what stands behind a raised minus
bool IsExponent(const std::vector<BlockPiece>& pieces, size_t i) {
    if (i == 0) return false;
    std::u16string_view before = pieces[i - 1].text;
    if (pieces[i - 1].look.isRaised && !before.empty() && MarksIn(before).empty()) return true;
    // The last word decides: "38 m" leaves "m", a single letter, and "12 km" leaves a unit. A text
    // that ends with a blank leaves an empty word, so what follows is no exponent.
    const size_t word = before.find_last_of(u" \t\n\u00A0(/\u00B7");
    if (word != before.npos) before.remove_prefix(word + 1);
    constexpr std::u16string_view kUnits[] = {u"mm", u"cm", u"dm", u"km", u"ft", u"in", u"yd", u"mi", u"\u00B5m"};
    return (before.size() == 1 && base::IsLetterOrDigit(before[0])) || std::ranges::count(kUnits, before) > 0 ||
           (!before.empty() && std::ranges::all_of(before, base::IsDigit));
}

// The number with which a line begins, or 0.
int NumberOf(const PageSheet& sheet, const SheetLine& line) {
    // Signs give 0. MarkAt allows four digits at most, so this can't overflow.
    int number = 0;
    for (const char16_t digit : MarkAt(FirstWord(sheet, line)))
        number = base::IsDigit(digit) ? 10 * number + (digit - u'0') : 0;
    return number;
}

// The size that a tenth of the page's words have at least: its notes may be most of it.
double SizeOfText(const PageSheet& sheet) {
    std::vector<float> sizes;
    for (const SheetWord& word : sheet.words) sizes.push_back(word.size);
    // Counted from the largest: among 200 words it is the one at index 20. The page must have
    // words, or there is nothing to read here.
    const auto tenth = sizes.begin() + std::ssize(sizes) / 10;
    std::ranges::nth_element(sizes, tenth, std::greater());
    return *tenth;
}

void RemoveMark(std::vector<BlockPiece>& pieces, size_t length) {
    while (!pieces.empty()) {
        std::u16string& text = pieces[0].text;
        const size_t part = std::min(length, text.size());
        text.erase(0, part);
        length -= part;
        if (length == 0) {
            // Where only blanks are left the whole text goes, the piece is erased, and the next
            // one loses its leading blanks too.
            text.erase(0, std::min(text.find_first_not_of(u" \t\u00A0"), text.size()));
            if (!text.empty()) return;
        }
        pieces.erase(pieces.begin());
    }
}

}  // namespace

std::vector<FoundNote> TakeFootnotes(const PageSheet& sheet, std::vector<SheetLine>& lines, const Span& column,
                                     double bodySize, const std::vector<std::u16string>& waiting) {
    constexpr double kSmaller = 0.93;
    std::set<std::u16string, std::less<>> marks = RaisedTexts(sheet);
    marks.insert(waiting.begin(), waiting.end());
    if (lines.size() < 2 || marks.empty()) return {};
    // On a page set in small type throughout, the size of the document's text would make every
    // line look like a note.
    bodySize = std::min(bodySize, SizeOfText(sheet));
    // A short line parts them from the text: the last one of the page.
    double rule = -1;
    for (const Rect& one : sheet.rules) {
        const bool isShort = one.Width() > one.Height() && one.Width() < 0.6 * column.Width();
        if (isShort && std::abs(one.x0 - column.left) < 4 && one.y0 > lines[0].y) rule = std::max(rule, one.y0);
    }
    // Without such a rule no line lies below it, and size alone decides: for letters of 10, lines
    // below 9.3 are small.
    if (rule < 0) rule = HUGE_VAL;
    size_t first = lines.size();
    while (first > 1 && (lines[first - 1].size < kSmaller * bodySize || lines[first - 1].y > rule)) --first;
    const auto markOf = [&](const SheetLine& line) {
        const std::u16string_view mark = MarkAt(FirstWord(sheet, line));
        const bool isOfContents = !LeaderOf(sheet, line).IsEmpty();
        return marks.contains(mark) && !isOfContents ? mark : std::u16string_view();
    };
    // What is small above them is something else.
    const bool goesOn = first < lines.size() && rule < lines[first].y && (first == 0 || rule > lines[first - 1].y);
    // Small lines without a mark are skipped from here on, unless the rule stands directly above
    // them: then the first may go on from a note of the page before. The start is kept for the
    // list test below.
    const size_t firstSmall = first;
    while (!goesOn && first < lines.size() && markOf(lines[first]).empty()) ++first;
    if (first == lines.size()) return {};
    // The addresses of authors stand above the text, as no footnotes do.
    constexpr std::ptrdiff_t kMostBelow = 30;  // words
    const auto isBelow = [&](const SheetWord& word) {
        return word.y > lines.back().y && word.left < column.right && word.right > column.left &&
               word.size > kSmaller * bodySize;
    };
    if (std::ranges::count_if(sheet.words, isBelow) > kMostBelow) return {};
    // Below the first item of a list stands the second one, whatever exponent says the same.
    const int before = NumberOf(sheet, lines[first]) - 1;
    // If the first note is "2", a skipped line that begins with "1" shows a list. A mark of 1 or a
    // sign makes `before` 0 or less and turns this off.
    for (size_t i = firstSmall; i < first; ++i) {
        if (before > 0 && NumberOf(sheet, lines[i]) == before) return {};
    }

    std::vector<FoundNote> notes;
    for (size_t i = first; i < lines.size(); ++i) {
        const std::u16string_view mark = markOf(lines[i]);
        // A mark that already has its note begins no second one; its line is added to the last
        // note.
        const bool isNew = !mark.empty() && std::ranges::count(notes, mark, &FoundNote::mark) == 0;
        if (isNew || notes.empty()) notes.push_back({std::u16string(mark), {}, lines[i].y - lines[i].size});
        PieceWriter(sheet, notes.back().pieces).AddLine(lines[i]);
        // The mark is kept in the note itself, and its text shouldn't repeat it.
        if (isNew) RemoveMark(notes.back().pieces, mark.size());
    }
    // Cut at the very end, so that the returns above leave the caller's lines as they were.
    lines.resize(first);
    return notes;
}

std::vector<std::u16string> MarksWithoutNote(const std::vector<BlockPiece>& pieces) {
    std::vector<std::u16string> marks;
    for (const BlockPiece& piece : pieces) {
        const std::u16string_view text = Trimmed(piece.text);
        // The whole text has to be a mark: "1," counts as "1", while "2nd" is none.
        if (piece.look.isRaised && !piece.footnote && !text.empty() && MarkAt(text).size() == text.size())
            marks.emplace_back(text);
    }
    return marks;
}

void LinkFootnotes(const std::vector<std::vector<BlockPiece>*>& texts, std::vector<FoundNote>& notes) {
    struct Mark {
        BlockPiece* piece;
        std::u16string_view text;
        bool isExponent;
    };
    std::vector<Mark> marks;
    for (std::vector<BlockPiece>* pieces : texts) {
        // Parting inserts pieces and may move them in memory, so it comes before their addresses
        // are taken. The vectors mustn't grow afterwards either, as the notes keep these pointers.
        PartMarks(*pieces, notes);
        for (size_t i = 0; i < pieces->size(); ++i) {
            BlockPiece& piece = (*pieces)[i];
            if (piece.look.isRaised && !piece.footnote)
                marks.push_back({&piece, Trimmed(piece.text), IsExponent(*pieces, i)});
        }
    }
    size_t next = 0;  // behind the mark of the note before
    for (FoundNote& note : notes) {
        if (note.mark.empty() || note.reference) continue;
        const auto find = [&](size_t from, bool mayBeExponent) {
            return std::find_if(marks.begin() + static_cast<ptrdiff_t>(from), marks.end(), [&](const Mark& mark) {
                return mark.piece && mark.text == note.mark && (mayBeExponent || !mark.isExponent);
            });
        };
        // Tries the marks behind the last one found, then those from the start, and only then both
        // again with exponents. So a note "2" passes over "x²" and takes the "2" behind a word,
        // even if that comes later.
        auto mark = marks.end();
        for (const auto& [from, mayBeExponent] :
             {std::pair{next, false}, {size_t{0}, false}, {next, true}, {size_t{0}, true}}) {
            if (mark == marks.end()) mark = find(from, mayBeExponent);
        }
        if (mark == marks.end()) continue;
        // A null piece marks it as used, so no other note gets it.
        note.reference = std::exchange(mark->piece, nullptr);
        next = static_cast<size_t>(mark - marks.begin()) + 1;
        // "1. See there"
        const std::u16string_view text = note.pieces.empty() ? std::u16string_view() : note.pieces[0].text;
        // Taking off the one character also removes the blank behind it, so "See there" remains.
        if (text.starts_with(u". ") || text.starts_with(u") ")) RemoveMark(note.pieces, 1);
    }
}

}  // namespace tavro
