/*
 * Computes with rectangles whose right and bottom edges lie just outside them, and scales whole
 * numbers with rounding. IntersectRect and UnionRect leave emptiness to IsRectEmpty, and write an
 * empty result as all zeros.
 */
#include "platform/base/geometry.h"

#include <algorithm>
#include <cstdlib>

void SetRect(RECT* rect, int left, int top, int right, int bottom) {
    *rect = {left, top, right, bottom};
}

bool IsRectEmpty(const RECT* rect) {
    return rect->left >= rect->right || rect->top >= rect->bottom;
}

bool EqualRect(const RECT* a, const RECT* b) {
    return a->left == b->left && a->top == b->top && a->right == b->right && a->bottom == b->bottom;
}

bool PtInRect(const RECT* rect, POINT point) {
    return point.x >= rect->left && point.x < rect->right && point.y >= rect->top && point.y < rect->bottom;
}

void OffsetRect(RECT* rect, int dx, int dy) {
    *rect = {rect->left + dx, rect->top + dy, rect->right + dx, rect->bottom + dy};
}

// Negative amounts shrink, and may let the edges cross: {0, 0, 4, 4} by -3 becomes {3, 3, 1, 1},
// which counts as empty.
void InflateRect(RECT* rect, int dx, int dy) {
    *rect = {rect->left - dx, rect->top - dy, rect->right + dx, rect->bottom + dy};
}

bool IntersectRect(RECT* result, const RECT* a, const RECT* b) {
    const RECT both{std::max(a->left, b->left), std::max(a->top, b->top), std::min(a->right, b->right),
                    std::min(a->bottom, b->bottom)};
    // Rectangles that only touch do not meet: with one ending at x = 10 and the other beginning
    // there, left equals right.
    const bool meet = !IsRectEmpty(&both);
    *result = meet ? both : RECT{};
    return meet;
}

bool UnionRect(RECT* result, const RECT* a, const RECT* b) {
    // An empty rectangle adds nothing, wherever its edges lie.
    if (IsRectEmpty(a) || IsRectEmpty(b)) {
        *result = IsRectEmpty(a) ? (IsRectEmpty(b) ? RECT{} : *b) : *a;
    } else {
        *result = {std::min(a->left, b->left), std::min(a->top, b->top), std::max(a->right, b->right),
                   std::max(a->bottom, b->bottom)};
    }
    return !IsRectEmpty(result);
}

int MulDiv(int number, int numerator, int denominator) {
    if (denominator == 0) return -1;
    // Half the divisor, added away from zero, rounds halves outwards: 5 * 1 / 2 gives 3, and -5
    // gives -3. 64 bits hold any product of two ints.
    const int64_t product = int64_t{number} * numerator, half = std::abs(int64_t{denominator}) / 2;
    const int64_t result = ((product < 0) ? product - half : product + half) / denominator;
    // -1 stands for a result out of range, but can also be a true quotient.
    return result < INT32_MIN || result > INT32_MAX ? -1 : static_cast<int>(result);
}
