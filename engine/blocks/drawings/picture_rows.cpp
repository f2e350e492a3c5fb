/*
 * Turns pictures that repeat down a page, with words to their right, into the lines of table
 * cells. RowsOf groups the pictures by their upper edges, and FindPictureRows joins neighbouring
 * rows whose left edges agree into runs. For each row of a run TextsBeside measures the words, and
 * from these measures come the ys between the rows and the xs between pictures and texts. A run is
 * kept whole or dropped: one row whose texts do not fit ends it. The sheet is only read.
 */
#include "engine/blocks/drawings/picture_rows.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <optional>

#include "engine/blocks/sheet/sheet_lines.h"
#include "engine/blocks/sheet/table_rules.h"

namespace tavro {
namespace {

// Pictures side by side, from the left.
using PictureRow = std::vector<Rect>;

// The least y0 has to be searched for, as a row is sorted from the left and its first picture need
// not be the highest.
double TopOf(const PictureRow& row) {
    return std::ranges::min(row, {}, &Rect::y0).y0;
}

std::vector<PictureRow> RowsOf(const PageSheet& sheet) {
    constexpr double kLeastHeight = 28, kWidest = 0.45;  // points, and of the page
    std::vector<TableGrid> grids = FindGrids(sheet);
    std::ranges::move(FindFrames(sheet), std::back_inserter(grids));
    std::vector<Rect> pictures;
    for (const SheetPicture& picture : sheet.pictures) {
        // Touching a grid or frame with a part of its area is enough to rule a picture out.
        const auto isInside = [&](const TableGrid& grid) { return !grid.Box().Intersected(picture.box).IsEmpty(); };
        if (picture.box.Height() > kLeastHeight && picture.box.Width() < kWidest * sheet.width &&
            std::ranges::none_of(grids, isInside))
            pictures.push_back(picture.box);
    }
    std::ranges::sort(pictures, {}, &Rect::y0);
    std::vector<PictureRow> rows;
    for (const Rect& picture : pictures) {
        // Compared with the first picture of the row, which is still the highest here, so that
        // small steps can't add up and draw a staircase of pictures into one row.
        if (rows.empty() || picture.y0 > rows.back()[0].y0 + kAtOnePlace) rows.emplace_back();
        rows.back().push_back(picture);
    }
    for (PictureRow& row : rows) std::ranges::sort(row, {}, &Rect::x0);
    return rows;
}

// Where the texts beside the pictures of a row stand.
struct RowTexts {
    std::vector<double> lefts;
    double right = 0, bottom = 0;
};

// Finds the texts beside the pictures of a row: nothing where one of these has none, or where other text stands around
// them. The last row ends with its texts, and others where the next one begins.
std::optional<RowTexts> TextsBeside(const PageSheet& sheet, const PictureRow& row, double top,
                                    std::optional<double> next) {
    double end = std::ranges::max(row, {}, &Rect::y1).y1;
    std::vector<const SheetWord*> words;
    for (const SheetWord& word : sheet.words) {
        if (word.y > top && word.y < next.value_or(sheet.height) && word.right > row[0].x0) words.push_back(&word);
    }
    std::ranges::sort(words, {}, &SheetWord::y);
    std::vector<double> firsts(row.size()), lasts(row.size());
    // HUGE_VAL marks a picture that has no text yet.
    RowTexts texts{std::vector<double>(row.size(), HUGE_VAL), row.back().x1, end};
    double size = 0;
    for (const SheetWord* word : words) {
        const double above = word->y - kLineAscent * word->size;
        // Only the last row stops here; in others each word down to the next row has to fit, or
        // the row fails.
        if (!next && above > end) break;
        const auto behind = std::ranges::upper_bound(row, word->left, {}, &Rect::x0);
        if (behind == row.begin()) return {};
        const auto place = static_cast<size_t>(behind - row.begin()) - 1;
        // The word belongs to the last picture that begins at or before it. It must start behind
        // that picture's right edge, so a caption below fails the row, and must not run into the
        // next picture.
        if (word->left < row[place].x1 || (behind != row.end() && word->right > behind->x0)) return {};
        if (!std::isfinite(texts.lefts[place])) firsts[place] = above;
        lasts[place] = word->y + kLineDescent * word->size;
        texts.lefts[place] = std::min<double>(texts.lefts[place], word->left);
        texts.right = std::max<double>(texts.right, word->right);
        texts.bottom = std::max(texts.bottom, lasts[place]);
        // Each line moves the end on, so a text may be longer than its picture while its lines
        // follow closely.
        end = std::max(end, above + kToNextLine * word->size);
        size = word->size;
    }
    // A picture from 100 to 160 with text from 120 to 142 gives 20 above and 18 below: at size 10
    // the middles agree, though the tops do not.
    for (size_t i = 0; i < row.size(); ++i) {
        // They begin or have their middle where the pictures do.
        const double above = firsts[i] - row[i].y0, below = row[i].y1 - lasts[i];
        if (!std::isfinite(texts.lefts[i]) || (std::abs(above) > size && std::abs(above - below) > size)) return {};
    }
    return texts;
}

// Rows with different numbers of pictures are never alike; widths and heights may differ.
bool AreAlike(const PictureRow& one, const PictureRow& other) {
    return std::ranges::equal(one, other, AreAtOnePlace, &Rect::x0, &Rect::x0);
}

}  // namespace

std::vector<SheetCells> FindPictureRows(const PageSheet& sheet) {
    constexpr double kAbove = 2;
    std::vector<SheetCells> found;
    if (sheet.pictures.size() < 2) return found;
    const std::vector<PictureRow> rows = RowsOf(sheet);
    for (size_t first = 0, end = 0; first < rows.size(); first = end) {
        for (end = first + 1; end < rows.size() && AreAlike(rows[first], rows[end]); ++end) {
        }
        if (end - first < 2) continue;
        SheetCells cells;
        RowTexts all;
        std::vector<double> rights(rows[first].size());
        for (size_t i = first; i < end; ++i) {
            const double top = TopOf(rows[i]) - kAbove;
            const std::optional<RowTexts> texts = TextsBeside(
                sheet, rows[i], top, i + 1 < end ? std::optional(TopOf(rows[i + 1]) - kAbove) : std::nullopt);
            // Lefts are compared with those of the row before. Leaving early keeps ys shorter than
            // the run, which is how the check below knows of the failure.
            if (!texts || (i > first && !std::ranges::equal(all.lefts, texts->lefts, AreAtOnePlace))) break;
            cells.ys.push_back(top);
            all = {texts->lefts, std::max(all.right, texts->right), texts->bottom};
            for (size_t k = 0; k < rights.size(); ++k) rights[k] = std::max(rights[k], rows[i][k].x1);
        }
        if (cells.ys.size() < end - first) continue;
        cells.ys.push_back(all.bottom + kAbove);
        for (size_t k = 0; k < rights.size(); ++k) {
            cells.xs.push_back(rows[first][k].x0 - 1);
            // The line between picture and text lies halfway: a widest right edge of 150 and text
            // from 170 give 160. With n pictures there are 2n + 1 xs in the end.
            cells.xs.push_back((rights[k] + all.lefts[k]) / 2);
        }
        cells.xs.push_back(all.right + 1);
        found.push_back(std::move(cells));
    }
    return found;
}

}  // namespace tavro
