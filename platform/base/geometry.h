#pragma once

// Points, rectangles and colours of everything that is drawn in pixels.

#include <cstdint>

struct POINT {
    int32_t x = 0, y = 0;
};
struct SIZE {
    int32_t cx = 0, cy = 0;
};
struct RECT {
    int32_t left = 0, top = 0, right = 0, bottom = 0;
};

// An empty rectangle has no width or no height; the right and bottom edges lie outside.
void SetRect(RECT* rect, int left, int top, int right, int bottom);
bool IsRectEmpty(const RECT* rect);
bool EqualRect(const RECT* a, const RECT* b);
bool PtInRect(const RECT* rect, POINT point);
void OffsetRect(RECT* rect, int dx, int dy);
void InflateRect(RECT* rect, int dx, int dy);
bool IntersectRect(RECT* result, const RECT* a, const RECT* b);  // false and empty when they do not meet
bool UnionRect(RECT* result, const RECT* a, const RECT* b);      // an empty one does not count
int MulDiv(int number, int numerator, int denominator);          // rounded; -1 when it does not fit

using COLORREF = uint32_t;  // 0x00BBGGRR

constexpr COLORREF RGB(int red, int green, int blue) {
    return static_cast<COLORREF>((red & 0xFF) | (green & 0xFF) << 8 | (blue & 0xFF) << 16);
}
constexpr uint8_t GetRValue(COLORREF colour) {
    return static_cast<uint8_t>(colour);
}
constexpr uint8_t GetGValue(COLORREF colour) {
    return static_cast<uint8_t>(colour >> 8);
}
constexpr uint8_t GetBValue(COLORREF colour) {
    return static_cast<uint8_t>(colour >> 16);
}
