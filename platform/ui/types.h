#pragma once

// The types of the window layer. Text is UTF-16, lengths are physical pixels, LONG has 32 bits.

#include <cstdint>

using BOOL = int;
using BYTE = uint8_t;
using WORD = uint16_t;
using DWORD = uint32_t;
using UINT = uint32_t;
using INT = int32_t;
using LONG = int32_t;
using ULONG = uint32_t;
using ULONGLONG = uint64_t;
using UINT_PTR = uintptr_t;
using INT_PTR = intptr_t;
using LONG_PTR = intptr_t;
using DWORD_PTR = uintptr_t;
using WPARAM = uintptr_t;
using LPARAM = intptr_t;
using LRESULT = intptr_t;
using ATOM = uint16_t;
using COLORREF = uint32_t;  // 0x00BBGGRR

using WCHAR = char16_t;
using LPWSTR = char16_t*;
using LPCWSTR = const char16_t*;

constexpr BOOL TRUE = 1;
constexpr BOOL FALSE = 0;

// Handles are names, not addresses: one whose object is gone is harmless to pass on.
using HWND = struct WindowHandle*;
using HMENU = struct MenuHandle*;
using HINSTANCE = struct ModuleHandle*;  // one program, one module: always null
// The drawing objects convert to HGDIOBJ by themselves.
using HGDIOBJ = void*;
using HDC = struct DeviceContext*;
using HBITMAP = struct BitmapObject*;
using HBRUSH = struct BrushObject*;
using HPEN = struct PenObject*;
using HFONT = struct FontObject*;
using HRGN = struct RegionObject*;  // always null: nothing makes a region
using HICON = struct IconObject*;
using HCURSOR = HICON;
using HGLOBAL = void*;

struct POINT {
    LONG x = 0, y = 0;
};
struct SIZE {
    LONG cx = 0, cy = 0;
};
struct RECT {
    LONG left = 0, top = 0, right = 0, bottom = 0;
};

template <typename T>
constexpr WORD LOWORD(T value) {
    return static_cast<WORD>(static_cast<uint64_t>(value) & 0xFFFF);
}
template <typename T>
constexpr WORD HIWORD(T value) {
    return static_cast<WORD>(static_cast<uint64_t>(value) >> 16 & 0xFFFF);
}
constexpr LONG MakeLong(int low, int high) {
    return static_cast<LONG>(static_cast<uint32_t>(high) << 16 | (static_cast<uint32_t>(low) & 0xFFFF));
}
constexpr LPARAM MAKELPARAM(int low, int high) {
    return MakeLong(low, high);
}
constexpr WPARAM MAKEWPARAM(int low, int high) {
    return static_cast<uint32_t>(MakeLong(low, high));
}
// The signed coordinates of a mouse message.
constexpr int GET_X_LPARAM(LPARAM value) {
    return static_cast<int16_t>(LOWORD(value));
}
constexpr int GET_Y_LPARAM(LPARAM value) {
    return static_cast<int16_t>(HIWORD(value));
}
constexpr int GET_WHEEL_DELTA_WPARAM(WPARAM value) {
    return static_cast<int16_t>(HIWORD(value));
}

constexpr COLORREF RGB(int red, int green, int blue) {
    return static_cast<COLORREF>((red & 0xFF) | (green & 0xFF) << 8 | (blue & 0xFF) << 16);
}
constexpr BYTE GetRValue(COLORREF colour) {
    return static_cast<BYTE>(colour);
}
constexpr BYTE GetGValue(COLORREF colour) {
    return static_cast<BYTE>(colour >> 8);
}
constexpr BYTE GetBValue(COLORREF colour) {
    return static_cast<BYTE>(colour >> 16);
}

// Rectangles. An empty one has no width or no height; the right and bottom edges lie outside.
BOOL SetRect(RECT* rect, int left, int top, int right, int bottom);
BOOL IsRectEmpty(const RECT* rect);
BOOL EqualRect(const RECT* a, const RECT* b);
BOOL PtInRect(const RECT* rect, POINT point);
BOOL OffsetRect(RECT* rect, int dx, int dy);
BOOL InflateRect(RECT* rect, int dx, int dy);
BOOL IntersectRect(RECT* result, const RECT* a, const RECT* b);  // FALSE and empty when they do not meet
BOOL UnionRect(RECT* result, const RECT* a, const RECT* b);      // an empty one does not count
int MulDiv(int number, int numerator, int denominator);          // rounded; -1 when it does not fit
