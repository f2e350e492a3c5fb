/*
 * Clips the edges of a shape to a box and adds their signed heights to the cells that they cross.
 * LineFixed does the clipping, LineInside splits what remains by row, and RowPiece splits a
 * sloping piece by column. Begin has to come before the edges and Finish after them, since Finish
 * also clears the cells for the next shape.
 */
#include "engine/render/rasterizer.h"

namespace tavro {

void Rasterizer::Begin(const IntRect& box) {
    box_ = box;
    stride_ = static_cast<size_t>(box.Width()) + 2;  // edges on the right border reach two cells further
    words_ = stride_ / 64 + 1;
    const size_t cells = stride_ * static_cast<size_t>(box.Height());
    const size_t words = words_ * static_cast<size_t>(box.Height());
    // Nothing is cleared here: new cells start as 0 and Finish has reset the used ones, so the
    // stride may change between shapes.
    if (cells > cells_.size()) cells_.resize(std::max(cells, cells_.size() * 2));
    if (words > touched_.size()) touched_.resize(std::max(words, touched_.size() * 2));
}

void Rasterizer::LineFixed(Fixed x0, Fixed y0, Fixed x1, Fixed y1) {
    if (y0 == y1) return;
    int32_t sign = 1;
    if (y0 > y1) {
        std::swap(x0, x1);
        std::swap(y0, y1);
        sign = -1;
    }
    const Fixed right = box_.Width() * 256, bottom = box_.Height() * 256;
    if (y1 <= 0 || y0 >= bottom || (x0 >= right && x1 >= right)) return;

    const int64_t dx = int64_t{x1} - x0, dy = int64_t{y1} - y0;
    const auto xAt = [&, x = x0, y = y0](Fixed at) { return static_cast<Fixed>(x + dx * (at - y) / dy); };
    if (y0 < 0 || y1 > bottom) {
        const Fixed xa = y0 < 0 ? xAt(0) : x0, xb = y1 > bottom ? xAt(bottom) : x1;
        x0 = xa, x1 = xb;
        y0 = std::max(y0, 0), y1 = std::min(y1, bottom);
    }
    // What lies left of the box still fills its rows, as an edge along the border; what lies right of it does nothing.
    if (x0 <= 0 && x1 <= 0) return LineInside(0, y0, 0, y1, sign);
    if (x0 >= 0 && x1 >= 0 && x0 <= right && x1 <= right) return LineInside(x0, y0, x1, y1, sign);
    const auto yAt = [&, x = x0, y = y0, ddx = int64_t{x1} - x0, ddy = int64_t{y1} - y0](Fixed at) {
        // Rounding must not carry the crossing past the ends of the edge.
        return std::clamp(static_cast<Fixed>(y + ddy * (at - x) / ddx), y0, y1);
    };
    const bool crossesLeft = (x0 < 0) != (x1 < 0), crossesRight = (x0 > right) != (x1 > right);
    // With `right` 2560, an edge from (-256, 0) to (2816, 3072) has yLeft 256 and yRight 2816: the
    // left border takes 0 to 256, the inside 256 to 2816. If both ends are now right of the box,
    // yRight 0 leaves no height to draw.
    const Fixed yLeft = crossesLeft ? yAt(0) : 0, yRight = crossesRight ? yAt(right) : 0;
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
    if (y0 >= y1) return;
    int row = y0 >> 8;
    // An edge that ends at 512 stops in row 1, as row 2 may lie below the box.
    const int lastRow = (y1 - 1) >> 8;
    if (x0 == x1) {
        const int column = x0 >> 8;
        const int32_t xSum = 2 * (x0 & 255);
        for (; row <= lastRow; ++row) {
            const int32_t dy = std::min(y1, (row + 1) * 256) - std::max(y0, row * 256);
            Add(row, column, sign * dy, xSum);
        }
        return;
    }
    const int64_t slope = (int64_t{x1 - x0} * 65536) / (y1 - y0);
    Fixed x = x0, y = y0;
    for (; row < lastRow; ++row) {
        const Fixed yNext = (row + 1) * 256;
        // Reckoned from the start of the edge each time, so that rounding errors do not add up.
        const Fixed xNext = x0 + static_cast<Fixed>((slope * (yNext - y0)) >> 16);
        RowPiece(row, x, xNext, sign * (yNext - y));
        x = xNext, y = yNext;
    }
    RowPiece(row, x, x1, sign * (y1 - y));
}

// An edge within one row: its height is shared out among the columns that it crosses.
void Rasterizer::RowPiece(int row, Fixed xa, Fixed xb, int32_t dy) {
    if (xa > xb) std::swap(xa, xb);
    const int first = xa >> 8, last = xb >> 8;
    if (first == last) return Add(row, first, dy, (xa & 255) + (xb & 255));
    // From 128 to 640 with dy 256, the step is 32768 and the three columns get 64, 128 and 64.
    const int64_t step = (int64_t{dy} * 65536) / (xb - xa);
    int32_t done = 0;
    int32_t from = xa & 255;
    for (int column = first; column < last; ++column) {
        const auto reached = static_cast<int32_t>((step * ((column + 1) * 256 - xa)) >> 16);
        Add(row, column, reached - done, from + 256);
        done = reached;
        from = 0;
    }
    // The last column takes the remainder, so that the shares add up to dy exactly and no error
    // runs on along the row.
    Add(row, last, dy - done, xb & 255);
}

}  // namespace tavro
