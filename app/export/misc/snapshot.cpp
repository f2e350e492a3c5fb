/*
 * Lets the user drag a rectangle over the view and puts that part on the clipboard as a bitmap.
 * ToggleSnapshot switches the tool on; mouse messages then start, stretch and finish a drag, and
 * FinishDrag copies what it covers and reports the outcome. The state is isOn and drag, and drag
 * is set only while isOn is true. CancelSnapshot clears both, and every way out goes through it.
 */
#include "app/export/misc/snapshot.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <utility>

#include "app/shell/package.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/dialogs.h"

namespace rireriredor::misc {
namespace {

constexpr int kLeastSide = 2;  // pixels
constexpr size_t kPixelBytes = 3;

struct Drag {
    POINT start, end;

    // The corners are sorted, so that a drag up and to the left works, too: from (50, 80) to (10,
    // 20) gives left 10, top 20, right 50 and bottom 80.
    RECT Band() const {
        return {std::min(start.x, end.x), std::min(start.y, end.y), std::max(start.x, end.x), std::max(start.y, end.y)};
    }
};

bool isOn = false;
std::optional<Drag> drag;

// Its rows run from the bottom, each filled up to a multiple of four bytes.
HGLOBAL PackedBitmapOf(const ComposedFrame& frame, const RECT& part) {
    BITMAPINFOHEADER header{.biWidth = part.right - part.left, .biHeight = part.bottom - part.top, .biBitCount = 24};
    // With 5 pixels a row uses 15 bytes and takes (15 + 3) / 4 * 4 = 16; the spare byte stays zero
    // because of GMEM_ZEROINIT.
    const size_t used = kPixelBytes * static_cast<size_t>(header.biWidth), rowSize = (used + 3) / 4 * 4;
    header.biSizeImage = static_cast<DWORD>(rowSize * static_cast<size_t>(header.biHeight));
    const HGLOBAL memory = GlobalAlloc(GMEM_MOVEABLE | GMEM_ZEROINIT, sizeof header + header.biSizeImage);
    if (!memory) return nullptr;
    auto* target = static_cast<uint8_t*>(GlobalLock(memory));
    std::memcpy(target, &header, sizeof header);
    target += sizeof header;
    for (ptrdiff_t y = part.bottom - 1; y >= part.top; --y, target += rowSize) {
        std::memcpy(target, frame.pixels + y * frame.stride + kPixelBytes * static_cast<size_t>(part.left), used);
    }
    GlobalUnlock(memory);
    return memory;
}

bool PutOnClipboard(HGLOBAL bitmap) {
    bool taken = false;
    if (bitmap && OpenClipboard(MainWindow())) {
        EmptyClipboard();
        taken = SetClipboardData(CF_DIB, bitmap) != nullptr;
        CloseClipboard();
    }
    // Once SetClipboardData succeeds, the system owns the memory, so it is freed here only when it
    // was not taken.
    if (bitmap && !taken) GlobalFree(bitmap);
    return taken;
}

bool CopyViewRectToClipboard(RECT band) {
    SettleRender();  // so that no page is still a placeholder
    ComposedFrame frame;
    if (!HasDocument() || !View().Compose(ScrollY(), ViewZoom(), ViewRotation(), &frame) || !frame.pixels) return false;
    const RECT area = DocumentArea();
    const RECT shown{0, 0, std::min(frame.width, area.right - area.left),
                     std::min(frame.height, area.bottom - area.top)};
    RECT part;
    // The band is in window coordinates, while the frame begins at the corner of the document
    // area: with that area at x = 100, a band from 90 to 150 becomes -10 to 50 and is cut to 0 to
    // 50.
    OffsetRect(&band, -area.left, -area.top);
    IntersectRect(&part, &band, &shown);
    if (part.right - part.left < kLeastSide || part.bottom - part.top < kLeastSide) return false;
    return PutOnClipboard(PackedBitmapOf(frame, part));
}

void FinishDrag() {
    // Taken first, as CancelSnapshot empties drag.
    const RECT band = drag->Band();
    CancelSnapshot();
    if (band.right - band.left <= kLeastSide || band.bottom - band.top <= kLeastSide) return;
    if (CopyViewRectToClipboard(band)) {
        MessageBoxW(MainWindow(), u"The selected area has been copied to the clipboard.", u"SnapShot",
                    MB_ICONINFORMATION);
    } else {
        MessageBoxW(MainWindow(), u"The selected area could not be copied.", u"SnapShot", MB_ICONWARNING);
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
    // Both variables are cleared before ReleaseCapture, which makes Windows send
    // WM_CAPTURECHANGED: should that lead to OnSnapshotCaptureLost, it finds no drag and does
    // nothing.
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

// Drawing the same rectangle twice removes it, so the area has to be painted anew before each
// call.
void PaintSnapshotBand(HDC dc) {
    if (!drag) return;
    const RECT band = drag->Band();
    DrawFocusRect(dc, &band);  // dots that invert what lies below
}

}  // namespace rireriredor::misc
