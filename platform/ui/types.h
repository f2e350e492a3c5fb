#pragma once

// The types of the window layer. Text is UTF-16, lengths are physical pixels, LONG has 32 bits.

#include <cstdint>

#include "platform/base/geometry.h"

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
