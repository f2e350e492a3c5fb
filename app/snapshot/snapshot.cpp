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

}  // namespace

void ToggleSnapshot() {
    if (isOn) return CancelSnapshot();
    features::DeselectAll();  // another tool would take the mouse first
    isOn = true;
    ShowCursor(Cursor::Cross);
    InvalidateWindow();
}

bool IsSnapshotOn() {
    return isOn;
}

void CancelSnapshot() {
    if (!std::exchange(isOn, false)) return;
    if (std::exchange(drag, std::nullopt)) LetMouseGo();
    InvalidateWindow();
}

bool OnSnapshotMouse(const MouseInput& mouse) {
    if (!isOn) return false;
    if (mouse.action == MouseAction::RightClick) {
        CancelSnapshot();
    } else if (mouse.action == MouseAction::Press && IsInDocumentArea(mouse.at.x, mouse.at.y)) {
        HoldMouse();
        drag = Drag{mouse.at, mouse.at};
        ShowCursor(Cursor::Cross);
    } else if (mouse.action == MouseAction::Move && drag) {
        drag->end = mouse.at;
        InvalidateDocumentArea();
    } else if (mouse.action == MouseAction::Release && drag) {
        drag->end = mouse.at;
        FinishDrag();
    } else {
        return false;
    }
    return true;
}

std::optional<Cursor> SnapshotCursor(POINT) {
    return isOn ? std::optional(Cursor::Cross) : std::nullopt;
}

void OnSnapshotCaptureLost() {
    if (drag) CancelSnapshot();
}

void PaintSnapshotBand(const Painter& painter) {
    if (!drag) return;
    painter.InvertedDots(drag->Band());
}

}  // namespace rireriredor::snapshot
