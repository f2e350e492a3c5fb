#include "engine/blocks/sheet/lined_forms.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <optional>
#include <span>

#include "engine/blocks/sheet/sheet_lines.h"
#include "engine/blocks/sheet/table_rules.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr double kCaption = 0.9;  // of the size of labels: what is smaller below a line tells what to write there

// Lines to write on beside each other, from the left.
using LineRow = std::vector<Rect>;

std::vector<LineRow> RowsOfLines(const PageSheet& sheet) {
    constexpr double kShortest = 36;
    constexpr size_t kMost = 200;  // on a page of music or of graph paper there are more
    std::vector<LineRow> rows;
    const std::vector<Rect> lines = FindLevelLines(sheet);
    if (lines.size() > kMost) return rows;
    for (const Rect& line : lines) {
        const auto isCorner = [&](const Rect& other) {
            return !IsLevel(other) && !Around(line, 1).Intersected(Around(other, 1)).IsEmpty();
        };
        const auto isInPicture = [&](const SheetPicture& one) { return !line.Intersected(one.box).IsEmpty(); };
        if (line.Width() < kShortest || std::ranges::any_of(sheet.rules, isCorner) ||
            std::ranges::any_of(sheet.pictures, isInPicture))
            continue;
        if (rows.empty() || line.y0 - rows.back()[0].y0 > kAtOnePlace) rows.emplace_back();
        const auto isDrawnTwice = [&](const Rect& other) { return other.x1 > line.x0 && other.x0 < line.x1; };
        if (std::ranges::none_of(rows.back(), isDrawnTwice)) rows.back().push_back(line);
    }
    for (LineRow& row : rows) std::ranges::sort(row, {}, &Rect::x0);
    return rows;
}

bool AreAlike(const LineRow& one, const LineRow& other) {
    return std::ranges::equal(one, other, AreAtOnePlace, &Rect::x0, &Rect::x0) &&
           std::ranges::equal(one, other, AreAtOnePlace, &Rect::x1, &Rect::x1);
}

double HeightOf(const LineRow& row) {
    return MiddleOf(row[0]).y;
}

// Whether something is drawn between two rows, as the sides of frames are.
bool AreParted(const PageSheet& sheet, const LineRow& above, const LineRow& lines) {
    const Rect between{lines.front().x0, HeightOf(above) + kTouch, lines.back().x1, HeightOf(lines) - kTouch};
    return std::ranges::any_of(sheet.rules, [&](const Rect& rule) { return !rule.Intersected(between).IsEmpty(); });
}

// The texts above some lines, up to the lines before.
std::span<const SheetLine> TextsAbove(const PageSheet& sheet, const LineRow& lines, double above) {
    const auto isBelow = [](double y) { return [y](const SheetLine& text) { return MiddleHeightOf(text) > y; }; };
    const auto first = std::ranges::find_if(sheet.lines, isBelow(above));
    return {first, std::find_if(first, sheet.lines.end(), isBelow(HeightOf(lines)))};
}

// Nothing tells where the first row begins but its label, and how high the next row is.
std::span<const SheetLine> TextsOfFirst(const PageSheet& sheet, const LineRow& lines, double above) {
    constexpr double kNextLine = 1.3;  // of the size of letters
    std::span<const SheetLine> texts = TextsAbove(sheet, lines, 0);
    size_t first = texts.size();
    const auto goesOn = [&](const SheetLine& text, const SheetLine& next) {
        return next.y - text.y < kNextLine * next.size &&
               (text.y - kLineAscent * text.size > above || base::IsLowerCase(FirstWord(sheet, next)[0]));
    };
    while (first > 0 && (first == texts.size() || goesOn(texts[first - 1], texts[first]))) --first;
    return texts.subspan(first);
}

// What stands in a row of a form.
struct FormRow {
    double top = 0, left = HUGE_VAL, right = 0;  // of the cells, as far as texts reach beyond the lines
    size_t words = 0;                            // of its label
    bool isSmall = false;                        // which may begin with a small letter
    ptrdiff_t filled = 0;                        // lines on which something is written
};

// Where a word stands: on one of some lines, in front of it, or behind the last one.
struct PlaceAtLines {
    size_t line;
    bool isOnLine = false;
};
std::optional<PlaceAtLines> PlaceOf(const SheetWord& word, const LineRow& lines) {
    for (size_t i = 0; i < lines.size(); ++i) {
        if (word.left >= lines[i].x1) continue;
        const bool isOnLine = word.left > lines[i].x0 - kTouch;
        if (word.right > (isOnLine ? lines[i].x1 : lines[i].x0) + kTouch) return {};  // it runs over the edge of a cell
        return PlaceAtLines{i, isOnLine};
    }
    return PlaceAtLines{lines.size()};
}

// Reads a row, if it is one: each of its texts stands beside a line or on it, the first one as a label.
std::optional<FormRow> ReadRow(const PageSheet& sheet, const LineRow& lines, std::span<const SheetLine> texts,
                               std::optional<double> above) {
    constexpr double kFoot = 0.3, kGap = 3, kNextLine = 1.8;  // of the size of letters
    if (texts.empty()) return {};
    const double size = texts.back().size, bottom = HeightOf(lines);
    FormRow row{.top = above.value_or(texts[0].y - kLineAscent * texts[0].size)};
    const SheetLine* label = nullptr;
    std::vector<bool> areFilled(lines.size());
    for (const SheetLine& text : texts) {
        if (text.y - kLineAscent * text.size < row.top - 1 || text.y > bottom) return {};
        double before = text.left;
        for (const uint32_t i : text.words) {
            const SheetWord& word = sheet.words[i];
            const std::optional<PlaceAtLines> place = PlaceOf(word, lines);
            if (!place) return {};
            const bool isLabel = place->line == 0 && !place->isOnLine, isBehind = place->line == lines.size();
            if (isBehind) before = std::max(before, lines.back().x1);
            if ((isLabel || isBehind) && word.left - before > kGap * size) return {};  // it is of another text
            before = word.right;
            if (isBehind) row.right = std::max(row.right, before);
            // High above the line, and not beside the label, there are small captions of the one before.
            if (place->isOnLine && (label == &text || 2 * text.y > row.top + bottom || text.size > kCaption * size))
                areFilled[place->line] = true;
            if (!isLabel) continue;
            if (!label) row.isSmall = base::IsLowerCase(TextOfWord(sheet, i)[0]);
            if (label && text.y - label->y > kNextLine * text.size) return {};  // a heading stands above it
            ++row.words;
            row.left = std::min<double>(row.left, word.left);
            label = &text;
        }
    }
    // A line at the foot of its label stands on its line of text.
    if (!label || bottom - label->y < kFoot * size) return {};
    row.filled = std::ranges::count(areFilled, true);
    return row;
}

// Whether lines stand below others of the same form.
bool GoOnBelow(const PageSheet& sheet, const LineRow& lines, const LineRow& above) {
    constexpr double kHighest = 72;  // points
    return AreAlike(above, lines) && !AreParted(sheet, above, lines) && HeightOf(lines) - HeightOf(above) <= kHighest;
}

// Small texts on lines are captions of those before. The edge between them and the label below them, or 0.
double EdgeBelowCaptions(const PageSheet& sheet, const LineRow& lines, std::span<const SheetLine> texts) {
    const auto isOnLines = [&](const SheetLine& text) {
        return std::ranges::all_of(text.words, [&](uint32_t i) {
            const std::optional<PlaceAtLines> place = PlaceOf(sheet.words[i], lines);
            return place && place->isOnLine;
        });
    };
    const auto label = std::ranges::find_if_not(texts, isOnLines);
    if (label == texts.begin() || label == texts.end()) return 0;
    const SheetLine& caption = *std::prev(label);
    const double foot = caption.y + kLineDescent * caption.size, head = label->y - kLineAscent * label->size;
    return caption.size < kCaption * label->size && foot < head ? (foot + head) / 2 : 0;
}

// Whether most labels are lines of a text, beside which there are lines for notes.
bool AreRunningText(const std::vector<FormRow>& rows) {
    constexpr size_t kLongest = 2;  // words that may begin with a small letter, as in lists to learn
    return AreMostly(rows, [](const FormRow& row) { return row.isSmall && row.words > kLongest; });
}

// The cells above some lines, if all of these are of a form. Headings and sentences between its rows part it.
std::vector<SheetCells> ReadForm(const PageSheet& sheet, std::span<const LineRow> lines) {
    constexpr size_t kFewest = 3;
    if (lines.size() < 2) return {};
    const double height = HeightOf(lines[1]) - HeightOf(lines[0]);
    std::vector<SheetCells> parts;
    std::vector<FormRow> rows;
    bool isOpen = false;
    for (const LineRow& own : lines) {
        std::optional<FormRow> row;
        if (!parts.empty()) {
            std::vector<double>& ys = parts.back().ys;
            const std::span<const SheetLine> texts = TextsAbove(sheet, own, ys.back());
            if (texts.empty()) {  // the label above has several lines to write on
                ys.push_back(HeightOf(own));
                isOpen = true;
                continue;
            }
            row = ReadRow(sheet, own, texts, ys.back());
            if (const double edge = row ? EdgeBelowCaptions(sheet, own, texts) : 0; edge > 0) ys.push_back(edge);
            // What is open above all others may be but a title.
            isOpen |= row && row->filled < std::ssize(own);
        }
        if (!row) {
            row = ReadRow(sheet, own, TextsOfFirst(sheet, own, HeightOf(own) - height), {});
            if (!row) return {};
            parts.emplace_back().ys = {row->top};
        }
        parts.back().ys.push_back(HeightOf(own));
        rows.push_back(*row);
    }
    // Where all cells are filled their texts tell the table, or the lines stand between the parts of a text.
    if (!isOpen || 3 * rows.size() < lines.size() || AreRunningText(rows)) return {};
    const auto isEmpty = [](const FormRow& row) { return row.filled == 0; };
    if (rows.size() < kFewest && (rows.size() < lines.size() || !std::ranges::all_of(rows, isEmpty))) return {};
    constexpr double kBeside = 2;  // points that texts stay from the sides
    std::vector<double> xs{std::ranges::min(rows, {}, &FormRow::left).left - kBeside};
    for (const Rect& line : lines[0]) {
        xs.push_back(line.x0);
        xs.push_back(line.x1);
    }
    if (const double right = std::ranges::max(rows, {}, &FormRow::right).right; right > 0)
        xs.push_back(right + kBeside);
    for (SheetCells& part : parts) part.xs = xs;
    return parts;
}

}  // namespace

std::vector<SheetCells> FindLinedForms(const PageSheet& sheet) {
    std::vector<SheetCells> forms;
    const std::vector<LineRow> rows = RowsOfLines(sheet);
    for (size_t first = 0, end = 0; first < rows.size(); first = end) {
        for (end = first + 1; end < rows.size() && GoOnBelow(sheet, rows[end], rows[end - 1]);) ++end;
        std::ranges::move(ReadForm(sheet, std::span(rows).subspan(first, end - first)), std::back_inserter(forms));
    }
    return forms;
}

}  // namespace tavro
