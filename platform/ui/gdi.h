#pragma once

// Drawing into windows and memory bitmaps. A window's context draws into the window's own pixels, which stay.

#include "platform/ui/types.h"

namespace base {
class VectorPath;
struct VectorPen;
}  // namespace base

// ---- Device contexts

HDC GetDC(HWND window);  // null: of the screen, for measuring only
int ReleaseDC(HWND window, HDC dc);
HDC CreateCompatibleDC(HDC dc);
BOOL DeleteDC(HDC dc);
int SaveDC(HDC dc);
BOOL RestoreDC(HDC dc, int saved);  // -1: the last one

constexpr int HORZSIZE = 4, VERTSIZE = 6, HORZRES = 8, VERTRES = 10, BITSPIXEL = 12, LOGPIXELSX = 88, LOGPIXELSY = 90,
              PHYSICALWIDTH = 110, PHYSICALHEIGHT = 111, PHYSICALOFFSETX = 112, PHYSICALOFFSETY = 113;
int GetDeviceCaps(HDC dc, int index);

BOOL SetViewportOrgEx(HDC dc, int x, int y, POINT* before);
constexpr int NULLREGION = 1, SIMPLEREGION = 2, COMPLEXREGION = 3;
int IntersectClipRect(HDC dc, int left, int top, int right, int bottom);
int GetClipBox(HDC dc, RECT* rect);
BOOL RectVisible(HDC dc, const RECT* rect);

// ---- Objects

// An object can be deleted while it is selected; the context keeps what it draws with. Stock objects are never deleted.
HGDIOBJ SelectObject(HDC dc, HGDIOBJ object);  // the one before, of the same kind
BOOL DeleteObject(HGDIOBJ object);
constexpr int WHITE_BRUSH = 0, LTGRAY_BRUSH = 1, GRAY_BRUSH = 2, BLACK_BRUSH = 4, NULL_BRUSH = 5, HOLLOW_BRUSH = 5,
              WHITE_PEN = 6, BLACK_PEN = 7, NULL_PEN = 8, DEFAULT_GUI_FONT = 17, DC_BRUSH = 18, DC_PEN = 19;
HGDIOBJ GetStockObject(int index);
HBRUSH CreateSolidBrush(COLORREF colour);
constexpr int COLOR_WINDOW = 5, COLOR_WINDOWTEXT = 8, COLOR_HIGHLIGHT = 13, COLOR_HIGHLIGHTTEXT = 14,
              COLOR_BTNFACE = 15, COLOR_GRAYTEXT = 17, COLOR_BTNTEXT = 18;
COLORREF GetSysColor(int index);
HBRUSH GetSysColorBrush(int index);  // never to be deleted
constexpr int PS_SOLID = 0, PS_DASH = 1, PS_DOT = 2, PS_DASHDOT = 3, PS_NULL = 5;
HPEN CreatePen(int style, int width, COLORREF colour);
COLORREF SetDCBrushColor(HDC dc, COLORREF colour);
COLORREF SetDCPenColor(HDC dc, COLORREF colour);

// ---- Shapes

BOOL MoveToEx(HDC dc, int x, int y, POINT* before);
BOOL LineTo(HDC dc, int x, int y);  // without its last point
int FillRect(HDC dc, const RECT* rect, HBRUSH brush);
BOOL InvertRect(HDC dc, const RECT* rect);
BOOL DrawFocusRect(HDC dc, const RECT* rect);
BOOL Rectangle(HDC dc, int left, int top, int right, int bottom);
void FillPath(HDC dc, const base::VectorPath& path, COLORREF colour, double opacity = 1);  // even-odd, smooth
void StrokePath(HDC dc, const base::VectorPath& path, const base::VectorPen& pen);

// ---- Text

constexpr int FW_NORMAL = 400, FW_SEMIBOLD = 600, FW_BOLD = 700;
constexpr DWORD DEFAULT_CHARSET = 1, OUT_DEFAULT_PRECIS = 0, CLIP_DEFAULT_PRECIS = 0, CLEARTYPE_QUALITY = 5,
                DEFAULT_PITCH = 0, FIXED_PITCH = 1, FF_MODERN = 0x30;
// A negative height is that of the characters, a positive one that of a line. The escapement turns the text, in tenths
// of degrees. "Segoe UI" is the desktop's interface font, "Consolas" its monospace font.
HFONT CreateFontW(int height, int width, int escapement, int orientation, int weight, DWORD italic, DWORD underline,
                  DWORD strikeOut, DWORD charSet, DWORD outPrecision, DWORD clipPrecision, DWORD quality,
                  DWORD pitchAndFamily, LPCWSTR face);

BOOL GetTextExtentPoint32W(HDC dc, LPCWSTR text, int length, SIZE* size);

constexpr int TRANSPARENT = 1, OPAQUE = 2;
int SetBkMode(HDC dc, int mode);
COLORREF SetBkColor(HDC dc, COLORREF colour);
COLORREF SetTextColor(HDC dc, COLORREF colour);

constexpr UINT DT_TOP = 0, DT_LEFT = 0, DT_CENTER = 0x0001, DT_RIGHT = 0x0002, DT_VCENTER = 0x0004, DT_BOTTOM = 0x0008,
               DT_WORDBREAK = 0x0010, DT_SINGLELINE = 0x0020, DT_EXPANDTABS = 0x0040, DT_NOCLIP = 0x0100,
               DT_CALCRECT = 0x0400, DT_NOPREFIX = 0x0800, DT_EDITCONTROL = 0x2000, DT_PATH_ELLIPSIS = 0x4000,
               DT_END_ELLIPSIS = 0x8000, DT_WORD_ELLIPSIS = 0x40000;
// Returns the height of the text. Without DT_NOPREFIX an "&" underlines the character behind it. DT_PATH_ELLIPSIS
// shortens before the last separator, so that the file name stays readable as long as it fits.
int DrawTextW(HDC dc, LPCWSTR text, int length, RECT* rect, UINT format);
BOOL TextOutW(HDC dc, int x, int y, LPCWSTR text, int length);  // its upper left corner there

// ---- Bitmaps

struct BITMAPINFOHEADER {
    DWORD biSize = sizeof(BITMAPINFOHEADER);
    LONG biWidth = 0, biHeight = 0;  // a negative height: the first row is the top one
    WORD biPlanes = 1, biBitCount = 32;
    DWORD biCompression = 0, biSizeImage = 0;
    LONG biXPelsPerMeter = 0, biYPelsPerMeter = 0;
    DWORD biClrUsed = 0, biClrImportant = 0;
};
struct RGBQUAD {
    BYTE rgbBlue, rgbGreen, rgbRed, rgbReserved;
};
struct BITMAPINFO {
    BITMAPINFOHEADER bmiHeader;
    RGBQUAD bmiColors[1] = {};
};
constexpr DWORD BI_RGB = 0;
constexpr UINT DIB_RGB_COLORS = 0;

HBITMAP CreateCompatibleBitmap(HDC dc, int width, int height);
// 32 bits, top-down only (null otherwise). `bits` gets the pixels, BGRA, first row on top.
HBITMAP CreateDIBSection(HDC dc, const BITMAPINFO* info, UINT usage, void** bits, void* section, DWORD offset);

constexpr DWORD SRCCOPY = 0x00CC0020;
BOOL BitBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY, DWORD operation);
// Pixels of 24 (BGR, rows padded to 4 bytes) or 32 bits, top-down or bottom-up. `startScan` is 0 and `lines` the
// height.
int SetDIBitsToDevice(HDC dc, int x, int y, DWORD width, DWORD height, int sourceX, int sourceY, UINT startScan,
                      UINT lines, const void* bits, const BITMAPINFO* info, UINT usage);
int StretchDIBits(HDC dc, int x, int y, int width, int height, int sourceX, int sourceY, int sourceWidth,
                  int sourceHeight, const void* bits, const BITMAPINFO* info, UINT usage, DWORD operation);
struct BLENDFUNCTION {
    BYTE BlendOp = 0, BlendFlags = 0, SourceConstantAlpha = 255, AlphaFormat = 0;
};
constexpr BYTE AC_SRC_OVER = 0, AC_SRC_ALPHA = 1;
BOOL AlphaBlend(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY, int sourceWidth,
                int sourceHeight, BLENDFUNCTION blend);
