#include "engine/blocks/drawings/inline_pictures.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "engine/blocks/sheet/sheet_lines.h"
#include "engine/blocks/sheet/sheet_places.h"
#include "engine/blocks/sheet/table_rules.h"

namespace tavro {
namespace {

// All that stands beside a formula may be its number, at the end of the line, or a full stop. The number of all words
// if there is none.
size_t FindNumber(const PageSheet& sheet, const Rect& box) {
    constexpr size_t kLongest = 8;
    constexpr double kHighest = 4;  // of the size of letters
    constexpr std::u16string_view kStops = u".,;";
    const auto isNumber = [&](std::u16string_view text) {
        return text.size() <= kLongest && text.front() == u'(' && text.back() == u')';
    };
    const size_t none = sheet.words.size();
    size_t found = none;
    for (size_t i = 0; i < none; ++i) {
        const SheetWord& word = sheet.words[i];
        if (MiddleHeightOf(word) < box.y0 || MiddleHeightOf(word) > box.y1) continue;
        const std::u16string_view text = TextOfWord(sheet, static_cast<uint32_t>(i));
        const bool isStop = text.size() == 1 && kStops.find(text[0]) != kStops.npos;
        if (found != none || word.left < box.x1 || box.Height() > kHighest * word.size || !(isStop || isNumber(text)))
            return none;
        found = i;
    }
    return found;
}

// The one line that runs past the picture. Beside a text of several lines it stands for itself, as a high one does that
// the line only begins or ends at.
std::optional<InlinePicture> InLine(const PageSheet& sheet, const Rect& box) {
    constexpr double kHighest = 2.5, kHighestWithin = 4, kNear = 1.5;  // of the size of letters
    // An icon may be higher than its line, and reach into those above and below. What explains it may begin at a tab.
    constexpr double kIcon = 1.6, kBehindIcon = 4;
    bool hasBefore = false, hasBehind = false;
    size_t nearest = FindNumber(sheet, box);
    const bool isNumbered = nearest < sheet.words.size();
    double distance = HUGE_VAL;
    std::vector<const SheetWord*> lines;
    for (size_t i = 0; i < sheet.words.size() && !isNumbered; ++i) {
        const SheetWord& word = sheet.words[i];
        const double middle = MiddleHeightOf(word), gap = std::max(box.x0 - word.right, word.left - box.x1);
        const double near = word.left > box.x1 && box.Height() < kIcon * word.size ? kBehindIcon : kNear;
        if (middle < box.y0 || middle > box.y1 || gap > near * word.size || box.Height() > kHighestWithin * word.size)
            continue;
        if (std::ranges::none_of(lines, [&](const SheetWord* other) { return AreOnOneLine(word, *other); }))
            lines.push_back(&word);
        (word.right <= MiddleOf(box).x ? hasBefore : hasBehind) = true;
        constexpr double kAlong = 0.01;  // of those on one line the next one
        const double own = std::abs(middle - MiddleOf(box).y) + kAlong * std::max(gap, 0.0);
        if (own < distance) {
            distance = own;
            nearest = i;
        }
    }
    if (nearest == sheet.words.size()) return {};
    const SheetWord& word = sheet.words[nearest];
    if (box.Height() > kHighest * word.size && !isNumbered && !(hasBefore && hasBehind)) return {};
    if (lines.size() > 1 && box.Height() > kIcon * word.size) return {};
    return InlinePicture{.word = word.right <= MiddleOf(box).x ? nearest + 1 : nearest,
                         .like = nearest,
                         .y = word.y,
                         .size = word.size,
                         .right = box.x1};
}

// Whether text in a frame runs beside a picture. It does so in a word processor, too, but for the cells of a table.
bool HasTextBeside(const PageSheet& sheet, const Rect& frame, const Rect& box) {
    constexpr std::ptrdiff_t kLeastWords = 3;
    return std::ranges::count_if(sheet.words, [&](const SheetWord& word) {
               const double middle = MiddleHeightOf(word);
               return middle > box.y0 && middle < box.y1 && frame.Contains({word.left, middle}) &&
                      (word.right < box.x0 || word.left > box.x1);
           }) >= kLeastWords;
}

constexpr double kWithin = 0.7;  // so much of a picture's width at least is in its cell

std::vector<Rect>::const_iterator CellAround(const std::vector<Rect>& cells, const Rect& box) {
    return std::ranges::find_if(cells, [&](const Rect& one) {
        return box.x0 > one.x0 - kAtOnePlace && one.x1 - box.x0 > kWithin * box.Width() &&
               box.y0 > one.y0 - kAtOnePlace && box.y1 < one.y1 + kAtOnePlace;
    });
}

// Rows hold several cells, which nothing but their texts may tell.
std::optional<InlinePicture> InCell(const PageSheet& sheet, const std::vector<Rect>& cells, const Rect& box,
                                    bool areRows = false) {
    constexpr double kUsualSize = 10;
    const auto cell = CellAround(cells, box);
    if (cell == cells.end()) return {};
    InlinePicture found{.word = sheet.words.size(), .like = sheet.words.size()};
    found.size = std::min(kUsualSize, box.Height());
    found.y = std::min(box.y1, cell->y1);
    found.right = std::min(box.x1, std::max(cell->x1, box.x0 + kWithin * box.Width()));
    for (size_t i = 0; i < sheet.words.size(); ++i) {
        const SheetWord& word = sheet.words[i];
        if (!cell->Contains(MiddleOfWord(word))) continue;
        const bool isBefore = areRows ? word.right <= MiddleOf(box).x : word.y < found.y;
        found.word = isBefore ? i + 1 : std::min(found.word, i);
        if (found.like == sheet.words.size()) found.like = i;
    }
    return found;
}

// Boxes for letters stand in a row: where one is part of a line, so is the next one.
void AddRows(const std::vector<Rect>& pictures, std::vector<InlinePicture>& found) {
    constexpr double kNear = 1.5;  // of its height
    std::vector<size_t> others;
    for (size_t i = 0; i < pictures.size(); ++i) {
        if (std::ranges::count(found, i, &InlinePicture::picture) == 0) others.push_back(i);
    }
    std::ranges::sort(others, {}, [&](size_t i) { return pictures[i].x0; });
    for (const size_t i : others) {
        const Rect& box = pictures[i];
        const auto before = std::ranges::find_if(found, [&](const InlinePicture& one) {
            const Rect& other = pictures[one.picture];
            return AreInOneRow(other, box) && box.x0 > other.x0 && AreAtOnePlace(other.Width(), box.Width()) &&
                   box.x0 - other.x1 < kNear * box.Height();
        });
        if (before == found.end()) continue;
        InlinePicture next = *before;
        next.picture = i;
        next.right = box.x1;
        found.push_back(next);
    }
}

struct CellPicture {
    InlinePicture place;
    Rect box, cell;
};

// Pictures that stand beside each other in a cell are one line, whichever of them is the highest. Those that texts
// stand beside are parts of a drawing, and each keeps its place.
void PutInLine(const PageSheet& sheet, std::vector<CellPicture>& pictures) {
    constexpr double kShare = 0.5;  // of the lower one's height
    std::ranges::sort(pictures, {}, [](const CellPicture& one) { return one.box.x0; });
    for (auto next = pictures.begin(); next != pictures.end(); ++next) {
        for (auto one = pictures.begin(); one != next; ++one) {
            const double top = std::max(one->box.y0, next->box.y0), bottom = std::max(one->box.y1, next->box.y1);
            const double shared = std::min(one->box.y1, next->box.y1) - top;
            // One of them may have a frame of its own.
            const Rect& cell = one->cell.Width() > next->cell.Width() ? one->cell : next->cell;
            if (!cell.Contains(MiddleOf(one->box)) || !cell.Contains(MiddleOf(next->box)) ||
                one->place.word != next->place.word || one->box.x1 > next->box.x0 ||
                shared < kShare * std::min(one->box.Height(), next->box.Height()))
                continue;
            if (!HasWords(sheet, {cell.x0, top, cell.x1, bottom}))
                one->place.y = next->place.y = std::max(one->place.y, next->place.y);
        }
    }
}

std::vector<Rect> CellsOf(const PageSheet& sheet) {
    std::vector<Rect> cells;
    for (const TableGrid& grid : FindGrids(sheet)) {
        for (const TableGrid::Cell& cell : grid.Cells()) cells.push_back(grid.BoxOf(cell));
    }
    return cells;
}

}  // namespace

std::vector<InlinePicture> FindInlinePictures(const PageSheet& sheet, const std::vector<Rect>& pictures) {
    std::vector<InlinePicture> found;
    std::vector<CellPicture> inCells;
    if (pictures.empty() || sheet.look != PageSheet::Look::Text) return found;
    const std::vector<Rect> cells = CellsOf(sheet);
    const std::vector<TableGrid> frames = FindFrames(sheet);
    std::vector<Rect> rows;
    for (const TableGrid& frame : frames) {
        for (size_t row = 1; row < frame.ys.size() && frame.ys.size() > 2; ++row)
            rows.push_back({frame.xs.front(), frame.ys[row - 1], frame.xs.back(), frame.ys[row]});
    }
    for (size_t i = 0; i < pictures.size(); ++i) {
        const Rect& box = pictures[i];
        std::optional<InlinePicture> one = InLine(sheet, box);
        if (!one) {
            std::vector<Rect> around;
            for (const TableGrid& frame : frames) {
                if (!HasTextBeside(sheet, frame.Box(), box)) around.push_back(frame.Box());
            }
            around.insert(around.end(), cells.begin(), cells.end());
            one = InCell(sheet, around, box);
            if (one) {
                one->picture = i;
                inCells.push_back({*one, box, *CellAround(around, box)});
                continue;
            }
            one = InCell(sheet, rows, box, true);
        }
        if (!one) continue;
        one->picture = i;
        found.push_back(*one);
    }
    PutInLine(sheet, inCells);
    for (const CellPicture& one : inCells) found.push_back(one.place);
    AddRows(pictures, found);
    std::ranges::stable_sort(found, {}, &InlinePicture::word);
    return found;
}

}  // namespace tavro
