/*
 * Shows a small box with the program's name, its version and a Close button, and returns once the
 * box has been ended. ShowAboutBox registers the window class on its first call, centres a window
 * on the owner and hands it an AboutBox that lives on its own stack. The window procedure finds
 * that object through the window's user data, paints from it and ends the dialog on a click, a key
 * or WM_CLOSE.
 */
#include "app/chrome/about_box.h"

#include <utility>

#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "platform/ui/dialogs.h"
#include "platform/ui/window.h"

namespace rireriredor {
namespace {

constexpr int kWidth = 400, kHeight = 230, kCorner = 6;  // at 96 dpi

struct AboutBox {
    int dpi = 96;
    bool near = false;

    // Worked out anew at each use, so that painting and hit testing agree at whatever scale is
    // set. At 96 dpi right is 380 and bottom 212, which gives {292, 182, 380, 212}.
    RECT Button() const {
        const int right = ScaleToDpi(kWidth - 20, dpi), bottom = ScaleToDpi(kHeight - 18, dpi);
        return {right - ScaleToDpi(88, dpi), bottom - ScaleToDpi(30, dpi), right, bottom};
    }

    void Paint(HDC dc) const {
        const ChromeColours& colours = CurrentChromeColours();
        const Painter painter(dc, dpi);
        const auto line = [&](const char16_t* text, int top, int size, int weight, COLORREF colour) {
            painter.Text(text, {painter.Px(104), painter.Px(top), painter.Px(kWidth - 16), painter.Px(top + size + 10)},
                         ChromeFont(size, dpi, weight), colour);
        };
        painter.Fill({0, 0, painter.Px(kWidth), painter.Px(kHeight)}, colours.window);
        const RECT sheet{painter.Px(28), painter.Px(32), painter.Px(80), painter.Px(96)};
        painter.Rounded(sheet, 8, colours.accent);
        // The bars begin at 50, 62 and 74; the last one ends at 58 instead of 69 and so is
        // shorter.
        for (int row = 0; row < 3; ++row) {
            const int top = painter.Px(50 + 12 * row);
            painter.Rounded({painter.Px(39), top, painter.Px(row == 2 ? 58 : 69), top + painter.Px(4)}, 2,
                            RGB(255, 255, 255));
        }
        line(u"RirerIredor", 28, 22, kSemibold, colours.text);
        line(u"Version " TR_VERSION, 62, 13, kRegular, colours.secondaryText);
        line(u"A reader and editor for PDF documents", 104, 12, kRegular, colours.text);
        const RECT button = Button();
        painter.Rounded(button, kCorner, near ? colours.accentHover : colours.accent);
        painter.Text(u"Close", button, ChromeFont(12, dpi, kSemibold), colours.onAccent, TextAlign::Centre);
    }

    static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        if (message == WM_NCCREATE) {
            SetWindowLongPtrW(window, GWLP_USERDATA,
                              reinterpret_cast<LONG_PTR>(reinterpret_cast<CREATESTRUCTW*>(lParam)->lpCreateParams));
        }
        // Messages that arrive before WM_NCCREATE find null here. The empty rectangle below then
        // contains no point.
        auto* box = reinterpret_cast<AboutBox*>(GetWindowLongPtrW(window, GWLP_USERDATA));
        const RECT button = box ? box->Button() : RECT{};
        // lParam holds a position for mouse messages only, so the result is read in the two mouse
        // cases and nowhere else.
        const bool on = PtInRect(&button, {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)});
        switch (message) {
            case WM_PAINT: {
                PAINTSTRUCT paint;
                box->Paint(BeginPaint(window, &paint));
                EndPaint(window, &paint);
                return 0;
            }
            case WM_MOUSEMOVE:
                // Repaints only when the pointer crosses the edge of the button, not at each move.
                if (std::exchange(box->near, on) != on) InvalidateRect(window, &button, FALSE);
                return 0;
            case WM_LBUTTONUP:
                if (on) EndDialog(window, IDOK);
                return 0;
            case WM_KEYDOWN:
                if (wParam == VK_ESCAPE || wParam == VK_RETURN || wParam == VK_SPACE) EndDialog(window, IDOK);
                return 0;
            case WM_CLOSE:
                EndDialog(window, IDCANCEL);
                return 0;
        }
        return DefWindowProcW(window, message, wParam, lParam);
    }
};

}  // namespace

void ShowAboutBox(HWND owner) {
    static const ATOM known = [] {
        WNDCLASSEXW type;
        type.lpfnWndProc = AboutBox::Procedure;
        type.hCursor = LoadCursorW(nullptr, IDC_ARROW);
        type.lpszClassName = u"RirerIredorAbout";
        return RegisterClassExW(&type);
    }();
    // The registration is tried once per run; after a failure each call ends here and shows
    // nothing.
    if (!known) return;
    AboutBox box;
    box.dpi = static_cast<int>(GetDpiForWindow(owner));
    constexpr DWORD kStyle = WS_POPUP | WS_CAPTION | WS_SYSMENU;
    RECT frame{0, 0, ScaleToDpi(kWidth, box.dpi), ScaleToDpi(kHeight, box.dpi)}, around;
    // Turns the wanted client area into the outer frame. Left and top may become negative, hence
    // the differences below.
    AdjustWindowRectEx(&frame, kStyle, FALSE, 0);
    GetWindowRect(owner, &around);
    const int width = frame.right - frame.left, height = frame.bottom - frame.top;
    const HWND window =
        CreateWindowExW(0, u"RirerIredorAbout", u"About RirerIredor", kStyle, (around.left + around.right - width) / 2,
                        (around.top + around.bottom - height) / 2, width, height, owner, nullptr, nullptr, &box);
    // Key messages go to the window with the focus, and Escape, Return and Space are handled
    // there.
    SetFocus(window);
    // The window holds the address of `box`, so this function must not return while the window
    // still uses it.
    RunDialog(window);
}

}  // namespace rireriredor
