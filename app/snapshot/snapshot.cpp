/*
 * Lets the user drag a band over the main view or a split's pane and copies its pixels. isOn and
 * drag hold the state: a press starts the drag, moves stretch it, and the release cancels the tool
 * before the pixels are read. Every way out goes through CancelSnapshot, and a drag belongs to the
 * view where it began.
 */
#include "app/snapshot/snapshot.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "app/shell/navigation/view_pixels.h"
#include "app/shell/package.h"
#include "app/shell/services/split_view.h"

namespace rireriredor::snapshot {
namespace {

constexpr int kLeastSide = 2;  // pixels

struct Drag {
    // In the window's coordinates; end may lie above or left of start.
    POINT start, end;

    RECT Band() const {
        return {std::min(start.x, end.x), std::min(start.y, end.y), std::max(start.x, end.x), std::max(start.y, end.y)};
    }
};

bool isOn = false;
std::optional<Drag> drag;

// The pane of a split in which the drag has begun; null for the main view.
split_view::Pane* DraggedPane() {
    return IsInDocumentArea(drag->start.x, drag->start.y) ? nullptr : split_view::PaneAt(drag->start);
}

void FinishDrag() {
    // Band and pane are taken first, because CancelSnapshot forgets the drag.
    const RECT band = drag->Band();
    split_view::Pane* const pane = DraggedPane();
    CancelSnapshot();
    // From x 10 to 12 is 2 pixels and counts as no selection; 13 is enough.
    if (band.right - band.left <= kLeastSide || band.bottom - band.top <= kLeastSide) return;
    const std::optional<PixelImage> image = pane ? pane->Pixels(band) : ViewPixels(band);
    if (image && CopyPixelsToClipboard(*image)) {
        Inform(u"The selected area has been copied to the clipboard.\n\nFor a sharper picture, zoom in first.",
               u"SnapShot");
    } else {
        Warn(u"The selected area could not be copied.", u"SnapShot");
    }
}

}  // namespace

void ToggleSnapshot() {
    if (isOn) return CancelSnapshot();
    features::DeselectAll();  // another tool would take the mouse first
    // Comes after DeselectAll, which may itself reach CancelSnapshot.
    GoOnWithSnapshot();
}

void GoOnWithSnapshot() {
    isOn = true;
    ShowCursor(Cursor::Cross);
    InvalidateWindow();
}

bool IsSnapshotOn() {
    return isOn;
}

void CancelSnapshot() {
    // isOn falls and the drag is cleared before the mouse is let go, so a report of lost capture
    // in between finds nothing left to cancel.
    if (!std::exchange(isOn, false)) return;
    if (drag) {
        split_view::Pane* const pane = DraggedPane();
        drag.reset();
        LetMouseGo();
        if (pane) pane->RepaintPages();
    }
    InvalidateWindow();
}

bool OnSnapshotMouse(const MouseInput& mouse) {
    if (!isOn) return false;
    if (mouse.action == MouseAction::RightClick) {
        CancelSnapshot();
    } else if (mouse.action == MouseAction::Press &&
               (IsInDocumentArea(mouse.at.x, mouse.at.y) || split_view::PaneAt(mouse.at))) {
        HoldMouse();
        drag = Drag{mouse.at, mouse.at};
        ShowCursor(Cursor::Cross);
    } else if (mouse.action == MouseAction::Move && drag) {
        drag->end = mouse.at;
        if (const split_view::Pane* pane = DraggedPane()) {
            pane->RepaintPages();
        } else {
            InvalidateDocumentArea();
        }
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
    if (drag && !DraggedPane()) painter.InvertedDots(drag->Band());
}

void PaintSnapshotOverPane(const Painter& painter, POINT corner) {
    if (!drag || !DraggedPane()) return;
    RECT band = drag->Band();
    // From the window to the pane: with a corner at x 400, a band that starts at 450 is drawn at
    // 50.
    OffsetRect(&band, -corner.x, -corner.y);
    painter.InvertedDots(band);
}

}  // namespace rireriredor::snapshot
