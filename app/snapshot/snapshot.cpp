#include "app/snapshot/snapshot.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "app/shell/navigation/view_pixels.h"
#include "app/shell/package.h"

namespace rireriredor::snapshot {
namespace {

constexpr int kLeastSide = 2;  // pixels

struct Drag {
    POINT start, end;

    RECT Band() const {
        return {std::min(start.x, end.x), std::min(start.y, end.y), std::max(start.x, end.x), std::max(start.y, end.y)};
    }
};

bool isOn = false;
std::optional<Drag> drag;

void FinishDrag() {
    const RECT band = drag->Band();
    CancelSnapshot();
    if (band.right - band.left <= kLeastSide || band.bottom - band.top <= kLeastSide) return;
    if (const std::optional<PixelImage> image = ViewPixels(band); image && CopyPixelsToClipboard(*image)) {
        Inform(u"The selected area has been copied to the clipboard.", u"SnapShot");
    } else {
        Warn(u"The selected area could not be copied.", u"SnapShot");
    }
}

void ShowCross() {
    SetCursor(LoadCursorW(nullptr, IDC_CROSS));
}

}  // namespace

void ToggleSnapshot() {
    if (isOn) return CancelSnapshot();
    features::DeselectAll();  // another tool would take the mouse first
    isOn = true;
    ShowCross();
    InvalidateWindow();
}

bool IsSnapshotOn() {
    return isOn;
}

void CancelSnapshot() {
    if (!std::exchange(isOn, false)) return;
    if (std::exchange(drag, std::nullopt) && GetCapture() == MainWindow()) ReleaseCapture();
    InvalidateWindow();
}

bool OnSnapshotMouse(UINT message, int x, int y, WPARAM) {
    if (!isOn) return false;
    if (message == WM_RBUTTONUP) {
        CancelSnapshot();
    } else if (message == WM_LBUTTONDOWN && IsInDocumentArea(x, y)) {
        SetCapture(MainWindow());
        drag = Drag{{x, y}, {x, y}};
        ShowCross();
    } else if (message == WM_MOUSEMOVE && drag) {
        drag->end = {x, y};
        InvalidateDocumentArea();
    } else if (message == WM_LBUTTONUP && drag) {
        drag->end = {x, y};
        FinishDrag();
    } else {
        return false;
    }
    return true;
}

bool OnSnapshotCursor(int, int) {
    if (isOn) ShowCross();
    return isOn;
}

void OnSnapshotCaptureLost() {
    if (drag) CancelSnapshot();
}

void PaintSnapshotBand(HDC dc) {
    if (!drag) return;
    const RECT band = drag->Band();
    DrawFocusRect(dc, &band);  // dots that invert what lies below
}

}  // namespace rireriredor::snapshot
