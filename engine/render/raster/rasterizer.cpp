/*
 * Adds the edges of an outline to a grid of signed areas and turns their running sums into
 * coverage. Begin picks the edges that reach the rows of the box; Line directs them downwards,
 * LineAcrossBorder cuts them to the box, and LineInside splits them by row for CellRow to share
 * out among pixels. Begin relies on cells and bits being 0, so a Finish or FinishInto must come
 * between two shapes.
 */
#include "engine/render/raster/rasterizer.h"

namespace tavro {

namespace {

// The cells of one row.
struct CellRow {
    int32_t* cells;
    uint64_t* touched;

    // A piece of an edge within one pixel: its height, and the sum of the x of its ends.
    void Add(int column, int32_t dy, int32_t xSum) const {
        // Both cells together receive dy * 512, which for a full row is 256 * 512 = 2^17, the sum
        // of a covered pixel. An upright edge through the middle of a pixel has xSum = 256 and
        // puts half into each cell: this pixel is half covered, those to the right fully.
        cells[column] += dy * (512 - xSum);
        cells[column + 1] += dy * xSum;
        touched[column >> 6] |= uint64_t{1} << (column & 63);
    }

    // A piece within the row: its height is shared out among the columns that it crosses. `rise` is its height for each
    // step in x, times 65536.
    void AddPiece(int32_t xa, int32_t xb, int32_t dy, int64_t rise) const {
        // From x = 128 to 640 with dy = 128, `rise` is 16384. The heights reached at the column
        // borders are 32 and 96, so three columns get 32, 64 and 32. The last takes whatever
        // remains, so rounding never loses height.
        const int32_t left = std::min(xa, xb), right = std::max(xa, xb);
        const int last = right >> 8;
        int32_t done = 0, from = left & 255;
        for (int column = left >> 8; column < last; ++column) {
            // The rounding of a steep edge's x can make a piece wider than its height allows.
            const int64_t exact = (rise * ((column + 1) * 256 - left)) >> 16;
            const auto reached = static_cast<int32_t>(std::clamp<int64_t>(exact, std::min(dy, 0), std::max(dy, 0)));
            Add(column, reached - done, from + 256);
            done = reached;
            from = 0;
        }
        Add(last, dy - done, from + (right & 255));
    }
};

}  // namespace

void Rasterizer::Begin(const IntRect& box, const Outline& outline, std::span<const Outline::Chain> chains,
                       const IntRect& frame) {
    box_ = box;
    stride_ = static_cast<size_t>(box.Width()) + 2;  // edges on the right border reach two cells further
    words_ = stride_ / 64 + 1;
    const auto rows = static_cast<size_t>(box.Height());
    // The memory only grows, and new cells start at 0. A different stride does no harm while all
    // cells are 0.
    if (stride_ * rows > cells_.size()) cells_.resize(stride_ * rows);
    if (words_ * rows > touched_.size()) touched_.resize(words_ * rows);

    const Fixed left = (box.x0 - frame.x0) * 256, top = (box.y0 - frame.y0) * 256, bottom = top + box.Height() * 256;
    for (const Outline::Chain& chain : chains) {
        if (chain.bottom <= top || chain.top >= bottom) continue;
        for (uint32_t i = chain.first; i < chain.last; ++i) {
            const Outline::Vertex from = outline.vertices[i], to = outline.vertices[i + 1];
            // Level edges enclose no area of their own, and without them Line and the divisions by
            // dy never meet a height of 0.
            if (std::max(from.y, to.y) <= top || std::min(from.y, to.y) >= bottom || from.y == to.y) continue;
            Line(from.x - left, from.y - top, to.x - left, to.y - top);
        }
    }
}

void Rasterizer::FinishInto(uint8_t* rows, size_t stride) {
    const int width = box_.Width();
    const auto height = static_cast<size_t>(box_.Height());
    for (size_t y = 0; y < height; ++y, rows += stride) {
        const int32_t* cells = cells_.data() + y * stride_;
        int32_t sum = 0;
        for (int x = 0; x < width; ++x) rows[x] = static_cast<uint8_t>(Coverage(sum += cells[x], FillRule::NonZero));
    }
    // The bits are not read here but must go as well, along with the two extra cells of each row.
    std::fill_n(cells_.begin(), stride_ * height, 0);
    std::fill_n(touched_.begin(), words_ * height, 0);
}

void Rasterizer::Line(Fixed x0, Fixed y0, Fixed x1, Fixed y1) {
    // The direction is kept in `sign`, since the winding would be lost when the ends are swapped.
    const int32_t sign = y0 < y1 ? 1 : -1;
    if (y0 > y1) {
        std::swap(x0, x1);
        std::swap(y0, y1);
    }
    const bool isInside =
        y0 >= 0 && y1 <= box_.Height() * 256 && std::min(x0, x1) >= 0 && std::max(x0, x1) <= box_.Width() * 256;
    isInside ? LineInside(x0, y0, x1, y1, sign) : LineAcrossBorder(x0, y0, x1, y1, sign);
}

void Rasterizer::LineAcrossBorder(Fixed x0, Fixed y0, Fixed x1, Fixed y1, int32_t sign) {
    const Fixed right = box_.Width() * 256, bottom = box_.Height() * 256;
    if (x0 >= right && x1 >= right) return;

    const int64_t dx = int64_t{x1} - x0, dy = int64_t{y1} - y0;
    // The start is captured by value, so both cuts are reckoned from the original edge even after
    // x0 and y0 change. 64 bits keep the product from overflowing.
    const auto xAt = [&, x = x0, y = y0](Fixed at) { return static_cast<Fixed>(x + dx * (at - y) / dy); };
    if (y0 < 0 || y1 > bottom) {
        const Fixed xa = y0 < 0 ? xAt(0) : x0, xb = y1 > bottom ? xAt(bottom) : x1;
        x0 = xa, x1 = xb;
        y0 = std::max(y0, 0), y1 = std::min(y1, bottom);
    }
    // What lies left of the box still fills its rows, as an edge along the border; what lies right of it does nothing.
    if (x0 <= 0 && x1 <= 0) return LineInside(0, y0, 0, y1, sign);
    if (x0 >= right && x1 >= right) return;
    if (x0 >= 0 && x1 >= 0 && x0 <= right && x1 <= right) return LineInside(x0, y0, x1, y1, sign);
    const auto yAt = [&, x = x0, y = y0, ddx = int64_t{x1} - x0, ddy = int64_t{y1} - y0](Fixed at) {
        // Clamping keeps rounding from moving a cut outside the edge's own heights.
        return std::clamp(static_cast<Fixed>(y + ddy * (at - x) / ddx), y0, y1);
    };
    const bool crossesLeft = (x0 < 0) != (x1 < 0), crossesRight = (x0 > right) != (x1 > right);
    const Fixed yLeft = crossesLeft ? yAt(0) : 0, yRight = crossesRight ? yAt(right) : 0;
    // From (-256, 0) to (256, 512) the left border is met at y = 256: the upper half runs down the
    // border, and the rest goes from (0, 256) to (256, 512).
    if (x0 < 0) {
        LineInside(0, y0, 0, yLeft, sign);
        x0 = 0, y0 = yLeft;
    } else if (x0 > right) {
        x0 = right, y0 = yRight;
    }
    if (x1 < 0) {
        LineInside(0, yLeft, 0, y1, sign);
        x1 = 0, y1 = yLeft;
    } else if (x1 > right) {
        x1 = right, y1 = yRight;
    }
    LineInside(x0, y0, x1, y1, sign);
}

void Rasterizer::LineInside(Fixed x0, Fixed y0, Fixed x1, Fixed y1, int32_t sign) {
    // Cutting can leave pieces without height, which might otherwise start below the last row.
    if (y0 >= y1) return;
    const size_t stride = stride_, words = words_, firstRow = static_cast<size_t>(y0 >> 8);
    CellRow row{cells_.data() + firstRow * stride, touched_.data() + firstRow * words};
    const double dx = x1 - x0, dy = y1 - y0;
    const auto slope = static_cast<int64_t>(dx * 65536 / dy);
    // An upright edge stays in one column, so its `rise` is never needed and the division by 0 is
    // avoided.
    const int64_t rise = x0 == x1 ? 0 : sign * static_cast<int64_t>(dy * 65536 / std::abs(dx));
    Fixed x = x0, y = y0;
    for (Fixed yNext = (y0 | 255) + 1; yNext < y1; yNext += 256, row.cells += stride, row.touched += words) {
        // Each x is reckoned from the start of the edge, so rounding errors do not add up from row
        // to row.
        const Fixed xNext = x0 + static_cast<Fixed>((slope * (yNext - y0)) >> 16);
        row.AddPiece(x, xNext, sign * (yNext - y), rise);
        x = xNext, y = yNext;
    }
    // The last piece ends at x1 itself. From y = 100 to 600 the pieces are 156, 256 and 88 high.
    row.AddPiece(x, x1, sign * (y1 - y), rise);
}

}  // namespace tavro
