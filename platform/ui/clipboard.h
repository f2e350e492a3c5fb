#pragma once

// The desktop's clipboard. What was put there can still be pasted after the call, and after the program where a
// clipboard manager runs.

#include <cstddef>

#include "platform/ui/types.h"

constexpr UINT CF_DIB = 8, CF_UNICODETEXT = 13;
constexpr UINT CF_HTML = 0xC001;  // can only be set: a whole document in UTF-8, beside the same as text
// Formats that can only be read: the files that were copied, as an HDROP that stays the clipboard's, and the picture as
// a PNG file, which keeps its transparency. Other programs get a CF_DIB as a PNG file too.
constexpr UINT CF_HDROP = 15, CF_PNG = 0xC000;

BOOL OpenClipboard(HWND owner);
BOOL EmptyClipboard();
// CF_UNICODETEXT ends with a zero; CF_DIB is a BITMAPINFOHEADER with its pixels. The memory belongs to the clipboard
// then.
HGLOBAL SetClipboardData(UINT format, HGLOBAL data);
HGLOBAL GetClipboardData(UINT format);  // valid until CloseClipboard; null when there is none
BOOL IsClipboardFormatAvailable(UINT format);
BOOL CloseClipboard();
DWORD GetClipboardSequenceNumber();  // another one whenever somebody has copied something since the last call

constexpr UINT GMEM_MOVEABLE = 0x0002, GMEM_ZEROINIT = 0x0040;
HGLOBAL GlobalAlloc(UINT flags, size_t size);
void* GlobalLock(HGLOBAL memory);
BOOL GlobalUnlock(HGLOBAL memory);
size_t GlobalSize(HGLOBAL memory);
HGLOBAL GlobalFree(HGLOBAL memory);
