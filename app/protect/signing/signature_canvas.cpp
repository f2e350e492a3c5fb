#include "app/protect/signing/signature_canvas.h"

#include <algorithm>

#include "app/shell/package.h"
#include "platform/ui/gdi.h"
#include "platform/ui/window.h"

namespace rireriredor::protect {

std::optional<LRESULT> SignatureCanvas::OnMessage(HWND window, UINT message, LPARAM lParam) {
    switch (message) {
        case WM_PAINT:
            Paint(window);
            return 0;
        case WM_ERASEBKGND:
            return TRUE;
        case WM_SETCURSOR:
            SetCursor(LoadCursorW(nullptr, IDC_CROSS));
            return TRUE;
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK:
            SetCapture(window);
            isDrawing_ = true;
            strokes.emplace_back();
            [[fallthrough]];
        case WM_MOUSEMOVE:
            if (isDrawing_ && !strokes.empty()) AddPoint(window, lParam);
            return 0;
        case WM_LBUTTONUP:
            if (isDrawing_) ReleaseCapture();
            [[fallthrough]];
        case WM_CAPTURECHANGED:
            isDrawing_ = false;
            return 0;
        default:
            return std::nullopt;
    }
}

// What is drawn beside the canvas stays at its edge, as it has to stay inside the signature's box.
void SignatureCanvas::AddPoint(HWND window, LPARAM position) {
    RECT client;
    GetClientRect(window, &client);
    const auto share = [](int place, int size) {
        return std::clamp(static_cast<double>(place) / std::max(size, 1), 0.0, 1.0);
    };
    strokes.back().push_back(
        {share(GET_X_LPARAM(position), client.right), share(GET_Y_LPARAM(position), client.bottom)});
    InvalidateRect(window, nullptr, FALSE);
}

void SignatureCanvas::Paint(HWND window) const {
    constexpr COLORREF kInk = 0x3C1414, kHint = 0x969696;
    PAINTSTRUCT paint;
    const HDC dc = BeginPaint(window, &paint);
    RECT client;
    GetClientRect(window, &client);
    FillRect(dc, &client, static_cast<HBRUSH>(GetStockObject(WHITE_BRUSH)));
    FrameRect(dc, &client, static_cast<HBRUSH>(GetStockObject(GRAY_BRUSH)));
    const HPEN pen = CreatePen(PS_SOLID, Scaled(2), kInk);
    SelectObject(dc, pen);
    for (const Stroke& stroke : strokes) {
        std::vector<POINT> points;
        for (const auto& [x, y] : stroke) {
            points.push_back(
                {static_cast<LONG>(std::lround(x * client.right)), static_cast<LONG>(std::lround(y * client.bottom))});
        }
        Polyline(dc, points.data(), static_cast<int>(points.size()));
    }
    DeleteObject(pen);
    if (strokes.empty()) {
        SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
        SetBkMode(dc, TRANSPARENT);
        SetTextColor(dc, kHint);
        DrawTextW(dc, u"draw your signature here", -1, &client, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
    }
    EndPaint(window, &paint);
}

}  // namespace rireriredor::protect
