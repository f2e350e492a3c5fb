#pragma once

// Windows, their messages, input, timers and the message loop.
//
// What a caller can rely on:
// - All of it belongs to the user-interface thread; only PostMessageW and GetTickCount can be called from any thread.
// - CreateWindowExW sends WM_NCCREATE, WM_CREATE and WM_SIZE before it returns. DestroyWindow sends WM_DESTROY to the
//   window and then to its children, and WM_NCDESTROY when the children are gone. Every change of the client size sends
//   WM_SIZE, also to a hidden window.
// - Input and paint are sent straight to the window procedure. Posted messages come before WM_PAINT and WM_TIMER, and
// go
//   on arriving while a dialog, a menu or a message box is open.
// - A window keeps its pixels: only what was invalidated is painted again. Invalid rectangles are united into one
// WM_PAINT.

#include "platform/ui/types.h"

// ---- Classes

using WNDPROC = LRESULT (*)(HWND, UINT, WPARAM, LPARAM);

struct WNDCLASSEXW {
    UINT cbSize = sizeof(WNDCLASSEXW);
    UINT style = 0;
    WNDPROC lpfnWndProc = nullptr;
    int cbClsExtra = 0, cbWndExtra = 0;
    HINSTANCE hInstance = nullptr;
    HICON hIcon = nullptr;
    HCURSOR hCursor = nullptr;
    HBRUSH hbrBackground = nullptr;  // null: the window paints all of itself. GetSysColorBrush follows the colours
    LPCWSTR lpszMenuName = nullptr;
    LPCWSTR lpszClassName = nullptr;
    HICON hIconSm = nullptr;
};
constexpr UINT CS_VREDRAW = 0x0001, CS_HREDRAW = 0x0002, CS_DBLCLKS = 0x0008, CS_SAVEBITS = 0x0800,
               CS_DROPSHADOW = 0x00020000;

ATOM RegisterClassExW(const WNDCLASSEXW* windowClass);  // 0 when the name is taken

// ---- Styles

constexpr DWORD WS_OVERLAPPED = 0, WS_POPUP = 0x80000000, WS_CHILD = 0x40000000, WS_MINIMIZE = 0x20000000,
                WS_VISIBLE = 0x10000000, WS_DISABLED = 0x08000000, WS_CLIPSIBLINGS = 0x04000000,
                WS_CLIPCHILDREN = 0x02000000, WS_MAXIMIZE = 0x01000000, WS_BORDER = 0x00800000,
                WS_DLGFRAME = 0x00400000, WS_CAPTION = WS_BORDER | WS_DLGFRAME, WS_VSCROLL = 0x00200000,
                WS_HSCROLL = 0x00100000, WS_SYSMENU = 0x00080000, WS_THICKFRAME = 0x00040000, WS_GROUP = 0x00020000,
                WS_TABSTOP = 0x00010000, WS_MINIMIZEBOX = 0x00020000, WS_MAXIMIZEBOX = 0x00010000,
                WS_OVERLAPPEDWINDOW = WS_CAPTION | WS_SYSMENU | WS_THICKFRAME | WS_MINIMIZEBOX | WS_MAXIMIZEBOX;
constexpr DWORD WS_EX_DLGMODALFRAME = 0x0001, WS_EX_TOPMOST = 0x0008, WS_EX_ACCEPTFILES = 0x0010,
                WS_EX_TOOLWINDOW = 0x0080, WS_EX_CLIENTEDGE = 0x0200, WS_EX_NOACTIVATE = 0x08000000;

// ---- Windows

constexpr int CW_USEDEFAULT = INT32_MIN;

struct CREATESTRUCTW {
    void* lpCreateParams;
    HINSTANCE hInstance;
    HMENU hMenu;
    HWND hwndParent;
    int cy, cx, y, x;
    LONG style;
    LPCWSTR lpszName, lpszClass;
    DWORD dwExStyle;
};

// A child is placed in its parent's client area and has its id in `menu` (MenuId). A window without WS_CHILD is owned
// by `parent` and stays above it.
HWND CreateWindowExW(DWORD exStyle, LPCWSTR className, LPCWSTR text, DWORD style, int x, int y, int width, int height,
                     HWND parent, HMENU menu, HINSTANCE instance, void* parameter);
inline HMENU MenuId(int id) {
    return reinterpret_cast<HMENU>(static_cast<INT_PTR>(id));
}
BOOL DestroyWindow(HWND window);
BOOL IsWindow(HWND window);

constexpr int SW_HIDE = 0, SW_SHOWNORMAL = 1, SW_SHOWMINIMIZED = 2, SW_SHOWMAXIMIZED = 3, SW_MAXIMIZE = 3,
              SW_SHOWNOACTIVATE = 4, SW_SHOW = 5, SW_MINIMIZE = 6, SW_SHOWNA = 8, SW_RESTORE = 9, SW_SHOWDEFAULT = 10;
BOOL ShowWindow(HWND window, int command);  // whether it was visible
BOOL IsWindowVisible(HWND window);          // with all its parents
BOOL IsZoomed(HWND window);
BOOL IsIconic(HWND window);
BOOL EnableWindow(HWND window,
                  BOOL enable);  // whether it was disabled. A disabled window and its children get no input
BOOL IsWindowEnabled(HWND window);

constexpr UINT SWP_NOSIZE = 0x0001, SWP_NOMOVE = 0x0002, SWP_NOZORDER = 0x0004, SWP_NOREDRAW = 0x0008,
               SWP_NOACTIVATE = 0x0010, SWP_FRAMECHANGED = 0x0020, SWP_SHOWWINDOW = 0x0040, SWP_HIDEWINDOW = 0x0080,
               SWP_NOOWNERZORDER = 0x0200;
inline const HWND HWND_TOP = nullptr;
inline const HWND HWND_BOTTOM = reinterpret_cast<HWND>(INT_PTR{1});
inline const HWND HWND_TOPMOST = reinterpret_cast<HWND>(INT_PTR{-1});
inline const HWND HWND_NOTOPMOST = reinterpret_cast<HWND>(INT_PTR{-2});
BOOL SetWindowPos(HWND window, HWND after, int x, int y, int width, int height, UINT flags);
BOOL MoveWindow(HWND window, int x, int y, int width, int height, BOOL repaint);

BOOL GetClientRect(HWND window, RECT* rect);
BOOL GetWindowRect(HWND window, RECT* rect);  // screen coordinates
BOOL ClientToScreen(HWND window, POINT* point);
BOOL ScreenToClient(HWND window, POINT* point);
int MapWindowPoints(HWND from, HWND to, POINT* points, UINT count);  // null is the screen
int MapWindowPoints(HWND from, HWND to, RECT* rect);
BOOL AdjustWindowRectEx(RECT* rect, DWORD style, BOOL menu, DWORD exStyle);

struct WINDOWPLACEMENT {
    UINT length = sizeof(WINDOWPLACEMENT);
    UINT flags = 0;
    UINT showCmd = 0;
    POINT ptMinPosition, ptMaxPosition;
    RECT rcNormalPosition;
};
BOOL GetWindowPlacement(HWND window, WINDOWPLACEMENT* placement);
BOOL SetWindowPlacement(HWND window, const WINDOWPLACEMENT* placement);

HWND GetParent(HWND window);  // the owner of a window that is no child
constexpr UINT GA_PARENT = 1, GA_ROOT = 2;
HWND GetAncestor(HWND window, UINT which);
BOOL IsChild(HWND parent, HWND window);
HWND WindowFromPoint(POINT screenPoint);  // of this program

BOOL SetWindowTextW(HWND window, LPCWSTR text);
int GetWindowTextLengthW(HWND window);
int GetWindowTextW(HWND window, LPWSTR buffer, int size);

constexpr int GWLP_WNDPROC = -4, GWLP_ID = -12, GWL_STYLE = -16, GWL_EXSTYLE = -20, GWLP_USERDATA = -21;
LONG_PTR GetWindowLongPtrW(HWND window, int index);
LONG_PTR SetWindowLongPtrW(HWND window, int index, LONG_PTR value);

// The newest subclass comes first. They are called up to WM_NCDESTROY and go with the window.
using SUBCLASSPROC = LRESULT (*)(HWND, UINT, WPARAM, LPARAM, UINT_PTR id, DWORD_PTR data);
BOOL SetWindowSubclass(HWND window, SUBCLASSPROC procedure, UINT_PTR id, DWORD_PTR data);
BOOL RemoveWindowSubclass(HWND window, SUBCLASSPROC procedure, UINT_PTR id);
LRESULT DefSubclassProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
LRESULT DefWindowProcW(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

// ---- Screen

using HMONITOR = struct MonitorHandle*;
struct MONITORINFO {
    DWORD cbSize = sizeof(MONITORINFO);
    RECT rcMonitor, rcWork;
    DWORD dwFlags = 0;
};
constexpr DWORD MONITOR_DEFAULTTONULL = 0, MONITOR_DEFAULTTOPRIMARY = 1, MONITOR_DEFAULTTONEAREST = 2;
HMONITOR MonitorFromWindow(HWND window, DWORD otherwise);
HMONITOR MonitorFromRect(const RECT* rect, DWORD otherwise);
void FitIntoWorkArea(RECT* rect);  // of the monitor that shows most of it
HMONITOR MonitorFromPoint(POINT point, DWORD otherwise);
BOOL GetMonitorInfoW(HMONITOR monitor, MONITORINFO* info);

constexpr int SM_CXSCREEN = 0, SM_CYSCREEN = 1, SM_CXVSCROLL = 2, SM_CYHSCROLL = 3, SM_CYCAPTION = 4, SM_CXBORDER = 5,
              SM_CYBORDER = 6, SM_CXCURSOR = 13, SM_CYCURSOR = 14, SM_CXSIZEFRAME = 32, SM_CYSIZEFRAME = 33,
              SM_CXDOUBLECLK = 36, SM_CYDOUBLECLK = 37, SM_CXSMICON = 49, SM_CYSMICON = 50, SM_CXDRAG = 68,
              SM_CYDRAG = 69, SM_CXPADDEDBORDER = 92;
int GetSystemMetrics(int index);
UINT GetDpiForWindow(HWND window);  // null: of the first screen
constexpr UINT SPI_GETWORKAREA = 0x0030, SPI_GETWHEELSCROLLLINES = 0x0068;
constexpr UINT WHEEL_PAGESCROLL = UINT32_MAX;
BOOL SystemParametersInfoW(UINT action, UINT parameter, void* value, UINT flags);

// ---- Painting

struct PAINTSTRUCT {
    HDC hdc = nullptr;
    BOOL fErase = FALSE;
    RECT rcPaint;
};
HDC BeginPaint(HWND window, PAINTSTRUCT* paint);  // clipped to what is invalid; WM_ERASEBKGND is sent here
BOOL EndPaint(HWND window, const PAINTSTRUCT* paint);
BOOL InvalidateRect(HWND window, const RECT* rect, BOOL erase);  // null: all of it
BOOL UpdateWindow(HWND window);                                  // paints at once what is invalid
constexpr UINT RDW_INVALIDATE = 0x0001, RDW_ERASE = 0x0004, RDW_ALLCHILDREN = 0x0080, RDW_UPDATENOW = 0x0100,
               RDW_FRAME = 0x0400;
BOOL RedrawWindow(HWND window, const RECT* rect, HRGN region, UINT flags);

// ---- Input

HWND SetFocus(HWND window);  // null: nowhere. The window that had it
HWND GetFocus();
HWND GetActiveWindow();
HWND GetForegroundWindow();  // null while another program is in front
BOOL SetForegroundWindow(HWND window);
HWND SetCapture(HWND window);  // all mouse messages go to it until ReleaseCapture
BOOL ReleaseCapture();
HWND GetCapture();
struct TRACKMOUSEEVENT {
    DWORD cbSize = sizeof(TRACKMOUSEEVENT);
    DWORD dwFlags = 0;
    HWND hwndTrack = nullptr;
    DWORD dwHoverTime = 0;
};
constexpr DWORD TME_LEAVE = 0x0002, TME_NONCLIENT = 0x0010;
BOOL TrackMouseEvent(TRACKMOUSEEVENT* track);  // one WM_MOUSELEAVE. WM_NCMOUSELEAVE comes without asking
BOOL GetCursorPos(POINT* point);
struct LASTINPUTINFO {
    UINT cbSize = sizeof(LASTINPUTINFO);
    DWORD dwTime = 0;
};
BOOL GetLastInputInfo(LASTINPUTINFO* info);  // input to this program
int16_t GetKeyState(int key);                // negative while it is down

constexpr int VK_LBUTTON = 0x01, VK_RBUTTON = 0x02, VK_MBUTTON = 0x04, VK_BACK = 0x08, VK_TAB = 0x09, VK_RETURN = 0x0D,
              VK_SHIFT = 0x10, VK_CONTROL = 0x11, VK_MENU = 0x12, VK_PAUSE = 0x13, VK_CAPITAL = 0x14, VK_ESCAPE = 0x1B,
              VK_SPACE = 0x20, VK_PRIOR = 0x21, VK_NEXT = 0x22, VK_END = 0x23, VK_HOME = 0x24, VK_LEFT = 0x25,
              VK_UP = 0x26, VK_RIGHT = 0x27, VK_DOWN = 0x28, VK_INSERT = 0x2D, VK_DELETE = 0x2E, VK_APPS = 0x5D,
              VK_NUMPAD0 = 0x60, VK_MULTIPLY = 0x6A, VK_ADD = 0x6B, VK_SUBTRACT = 0x6D, VK_DECIMAL = 0x6E,
              VK_DIVIDE = 0x6F, VK_F1 = 0x70, VK_F4 = 0x73, VK_F11 = 0x7A, VK_F24 = 0x87, VK_OEM_1 = 0xBA,
              VK_OEM_PLUS = 0xBB, VK_OEM_COMMA = 0xBC, VK_OEM_MINUS = 0xBD, VK_OEM_PERIOD = 0xBE, VK_OEM_2 = 0xBF,
              VK_OEM_3 = 0xC0, VK_OEM_4 = 0xDB, VK_OEM_5 = 0xDC, VK_OEM_6 = 0xDD,
              VK_OEM_7 = 0xDE;  // digits and A to Z are their characters

constexpr int IDC_ARROW = 32512, IDC_IBEAM = 32513, IDC_WAIT = 32514, IDC_CROSS = 32515, IDC_SIZENWSE = 32642,
              IDC_SIZENESW = 32643, IDC_SIZEWE = 32644, IDC_SIZENS = 32645, IDC_SIZEALL = 32646, IDC_NO = 32648,
              IDC_HAND = 32649;
HCURSOR LoadCursorW(HINSTANCE instance, int systemCursor);  // never to be destroyed
HCURSOR SetCursor(HCURSOR cursor);                          // the one before; null hides it
struct ICONINFO {
    BOOL fIcon = TRUE;  // FALSE: a cursor with a hot spot
    DWORD xHotspot = 0, yHotspot = 0;
    HBITMAP hbmMask = nullptr;   // not used: the colours have their own transparency
    HBITMAP hbmColor = nullptr;  // 32 bits, premultiplied
};
HICON CreateIconIndirect(const ICONINFO* info);

// ---- Messages

struct MSG {
    HWND hwnd = nullptr;
    UINT message = 0;
    WPARAM wParam = 0;
    LPARAM lParam = 0;
    DWORD time = 0;
    POINT pt;
};
LRESULT SendMessageW(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
BOOL PostMessageW(HWND window, UINT message, WPARAM wParam, LPARAM lParam);  // from any thread
void PostQuitMessage(int exitCode);
int GetMessageW(MSG* message, HWND window, UINT first, UINT last);  // 0 after PostQuitMessage. Waits; no filters
constexpr UINT PM_NOREMOVE = 0, PM_REMOVE = 1;
BOOL PeekMessageW(MSG* message, HWND window, UINT first, UINT last,
                  UINT remove);             // handles waiting input and paint too
BOOL TranslateMessage(const MSG* message);  // WM_CHAR follows WM_KEYDOWN anyhow
LRESULT DispatchMessageW(const MSG* message);

using TIMERPROC = void (*)(HWND, UINT, UINT_PTR, DWORD);
UINT_PTR SetTimer(HWND window, UINT_PTR id, UINT milliseconds, TIMERPROC procedure);
BOOL KillTimer(HWND window, UINT_PTR id);
DWORD GetTickCount();

constexpr UINT WM_NULL = 0x0000, WM_CREATE = 0x0001, WM_DESTROY = 0x0002, WM_MOVE = 0x0003, WM_SIZE = 0x0005,
               WM_ACTIVATE = 0x0006, WM_SETFOCUS = 0x0007, WM_KILLFOCUS = 0x0008, WM_ENABLE = 0x000A,
               WM_SETREDRAW = 0x000B, WM_SETTEXT = 0x000C, WM_GETTEXT = 0x000D, WM_GETTEXTLENGTH = 0x000E,
               WM_PAINT = 0x000F, WM_CLOSE = 0x0010, WM_QUERYENDSESSION = 0x0011, WM_QUIT = 0x0012,
               WM_ERASEBKGND = 0x0014, WM_SHOWWINDOW = 0x0018, WM_SETCURSOR = 0x0020, WM_MOUSEACTIVATE = 0x0021,
               WM_GETMINMAXINFO = 0x0024, WM_SETFONT = 0x0030, WM_GETFONT = 0x0031, WM_NOTIFY = 0x004E,
               WM_NCCREATE = 0x0081, WM_NCDESTROY = 0x0082, WM_NCCALCSIZE = 0x0083, WM_NCHITTEST = 0x0084,
               WM_NCACTIVATE = 0x0086, WM_GETDLGCODE = 0x0087, WM_NCMOUSEMOVE = 0x00A0, WM_NCLBUTTONDOWN = 0x00A1,
               WM_NCLBUTTONUP = 0x00A2, WM_NCLBUTTONDBLCLK = 0x00A3, WM_KEYDOWN = 0x0100, WM_KEYUP = 0x0101,
               WM_CHAR = 0x0102, WM_SYSKEYDOWN = 0x0104, WM_SYSKEYUP = 0x0105, WM_INITDIALOG = 0x0110,
               WM_COMMAND = 0x0111, WM_SYSCOMMAND = 0x0112, WM_TIMER = 0x0113, WM_HSCROLL = 0x0114, WM_VSCROLL = 0x0115,
               WM_CTLCOLOREDIT = 0x0133, WM_CTLCOLORLISTBOX = 0x0134, WM_CTLCOLORBTN = 0x0135, WM_CTLCOLORDLG = 0x0136,
               WM_CTLCOLORSTATIC = 0x0138, WM_MOUSEMOVE = 0x0200, WM_LBUTTONDOWN = 0x0201, WM_LBUTTONUP = 0x0202,
               WM_LBUTTONDBLCLK = 0x0203, WM_RBUTTONDOWN = 0x0204, WM_RBUTTONUP = 0x0205, WM_RBUTTONDBLCLK = 0x0206,
               WM_MBUTTONDOWN = 0x0207, WM_MBUTTONUP = 0x0208, WM_MBUTTONDBLCLK = 0x0209, WM_MOUSEWHEEL = 0x020A,
               WM_MOUSEHWHEEL = 0x020E, WM_CAPTURECHANGED = 0x0215, WM_DROPFILES = 0x0233, WM_NCMOUSELEAVE = 0x02A2,
               WM_MOUSELEAVE = 0x02A3, WM_DPICHANGED = 0x02E0, WM_USER = 0x0400, WM_APP = 0x8000;

constexpr WPARAM SIZE_RESTORED = 0, SIZE_MINIMIZED = 1, SIZE_MAXIMIZED = 2;  // WM_SIZE
constexpr WPARAM WA_INACTIVE = 0, WA_ACTIVE = 1;                             // WM_ACTIVATE
constexpr LRESULT MA_ACTIVATE = 1, MA_NOACTIVATE = 3;  // WM_MOUSEACTIVATE, never sent: clicks move no focus
constexpr WPARAM MK_LBUTTON = 0x0001, MK_RBUTTON = 0x0002, MK_SHIFT = 0x0004, MK_CONTROL = 0x0008, MK_MBUTTON = 0x0010;
constexpr int WHEEL_DELTA = 120;
constexpr WPARAM SC_SIZE = 0xF000, SC_MOVE = 0xF010, SC_MINIMIZE = 0xF020, SC_MAXIMIZE = 0xF030, SC_CLOSE = 0xF060,
                 SC_RESTORE = 0xF120;  // WM_SYSCOMMAND
constexpr LRESULT DLGC_WANTARROWS = 0x0001, DLGC_WANTTAB = 0x0002, DLGC_WANTALLKEYS = 0x0004,
                  DLGC_WANTCHARS = 0x0080;  // WM_GETDLGCODE

// A window whose WM_NCCALCSIZE (with wParam TRUE) answers 0 has no frame of the desktop: all of it is client area, also
// when it is maximised. WM_NCHITTEST then tells which parts move, size and close it; the default procedure does that.
constexpr LRESULT HTNOWHERE = 0, HTCLIENT = 1, HTCAPTION = 2, HTMINBUTTON = 8, HTMAXBUTTON = 9, HTLEFT = 10,
                  HTRIGHT = 11, HTTOP = 12, HTTOPLEFT = 13, HTTOPRIGHT = 14, HTBOTTOM = 15, HTBOTTOMLEFT = 16,
                  HTBOTTOMRIGHT = 17, HTCLOSE = 20;
struct NCCALCSIZE_PARAMS {
    RECT rgrc[3];
};
struct MINMAXINFO {
    POINT ptReserved, ptMaxSize, ptMaxPosition, ptMinTrackSize, ptMaxTrackSize;
};
