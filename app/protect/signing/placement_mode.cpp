#include "app/protect/signing/placement_mode.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "app/protect/pending_protection.h"
#include "app/protect/signing/placed_fields.h"
#include "app/protect/signing/sign_command.h"
#include "app/shell/package.h"
#include "app/shell/services/pages.h"
#include "platform/ui/gdi.h"

namespace rireriredor::protect {
namespace {

constexpr COLORREF kViolet = 0x00ED3A7C, kHatchColour = 0x00FDB5C4, kBandColour = 0x00FEE9ED, kHintColour = 0x007A1F3B;

struct Drag {
    POINT start, end;

    RECT Box() const {
        return {std::min(start.x, end.x), std::min(start.y, end.y), std::max(start.x, end.x), std::max(start.y, end.y)};
    }
};

bool isPlacing = false;
std::optional<Drag> drag;
DocumentWatch shownDocument;

std::optional<Drag> EndDrag() {
    const std::optional<Drag> ended = std::exchange(drag, std::nullopt);
    if (ended) LetMouseGo();
    InvalidateDocumentArea();
    return ended;
}

void FinishPlacement(const Drag& ended) {
    constexpr int kLeastWidth = 12, kLeastHeight = 8;
    RECT box = ended.Box();
    const std::optional<PagePoint> start = PagePointAt(ended.start.x, ended.start.y);
    if (box.right - box.left < kLeastWidth || box.bottom - box.top < kLeastHeight || !start) return;
    const std::optional<RECT> page = PageRectInClient(start->page);
    const std::optional<PageMapping> mapping = ClientMapping(start->page);
    CancelPlacement();
    if (!page || !mapping || !IntersectRect(&box, &box, &*page)) return;
    SignDocumentCommand(SignaturePlacement{.page = start->page, .box = mapping->ToUser(box)});
}

void Frame(HDC dc, const RECT& box, int penStyle) {
    const HPEN pen = CreatePen(penStyle, 1, kViolet);
    SelectObject(dc, pen);
    SelectObject(dc, GetStockObject(HOLLOW_BRUSH));
    Rectangle(dc, box.left, box.top, box.right, box.bottom);
    DeleteObject(pen);
}

// Leaves the context clipped to the box.
void Hatch(HDC dc, const RECT& box) {
    IntersectClipRect(dc, box.left, box.top, box.right, box.bottom);
    SelectObject(dc, GetStockObject(DC_PEN));
    SetDCPenColor(dc, kHatchColour);
    const int height = box.bottom - box.top;
    for (int x = box.left; x < box.right + height; x += Scaled(8)) {
        MoveToEx(dc, x, box.top, nullptr);
        LineTo(dc, x - height, box.bottom);
    }
}

void Label(HDC dc, const char16_t* text, RECT box, COLORREF colour, UINT alignment) {
    SetTextColor(dc, colour);
    DrawTextW(dc, text, -1, &box, alignment | DT_SINGLELINE | DT_END_ELLIPSIS | DT_NOPREFIX);
}

void PaintField(HDC dc, int32_t field) {
    tavro::TFieldInfo info;
    tavro::pdfGetFieldInfo(ActiveDocument(), field, &info);  // its page may have moved
    const std::optional<PageMapping> mapping = ClientMapping(info.page);
    if (!mapping) return;
    const RECT box = mapping->ToView(info.rect);
    Frame(dc, box, PS_DASH);
    Label(dc, ActiveProtection().signature ? u"Signature (on Save)" : u"Signature field",
          {box.left + Scaled(3), box.top + Scaled(2), box.right, box.bottom}, kViolet, DT_TOP);
}

void PaintHint(HDC dc) {
    RECT band = DocumentArea();
    band.bottom = band.top + Scaled(22);
    const HBRUSH brush = CreateSolidBrush(kBandColour);
    FillRect(dc, &band, brush);
    DeleteObject(brush);
    band.left += Scaled(8);
    Label(dc, u"Place Signature: drag a rectangle where the signature should appear.  Esc or right-click cancels.",
          band, kHintColour, DT_VCENTER);
}

}  // namespace

bool IsPlacing() {
    return isPlacing;
}

void TogglePlacement() {
    if (isPlacing) return CancelPlacement();
    // An active tool would get the mouse first.
    features::DeselectAll();
    pages::LeaveObjectEditMode();
    isPlacing = true;
    InvalidateDocumentArea();
}

void CancelPlacement() {
    if (std::exchange(isPlacing, false)) EndDrag();
}

bool OnPlacementKey(const KeyPress& press) {
    if (!isPlacing || press.key != kKeyEscape) return false;
    CancelPlacement();
    return true;
}

bool OnPlacementMouse(const MouseInput& mouse) {
    const auto [x, y] = mouse.at;
    const MouseAction action = mouse.action;
    if (!isPlacing || !(drag || IsInDocumentArea(x, y))) return false;
    if (drag && (action == MouseAction::Move || action == MouseAction::Release)) {
        drag->end = {x, y};
        action == MouseAction::Release ? FinishPlacement(*EndDrag()) : InvalidateDocumentArea();
    } else if (action == MouseAction::Press) {
        HoldMouse();
        drag = Drag{{x, y}, {x, y}};
    } else if (action == MouseAction::RightClick) {
        CancelPlacement();
    } else {
        return action == MouseAction::Move;
    }
    return true;
}

std::optional<Cursor> PlacementCursor(POINT at) {
    return isPlacing && IsInDocumentArea(at.x, at.y) ? std::optional(Cursor::Cross) : std::nullopt;
}

void OnPlacementCaptureLost() {
    if (drag) EndDrag();
}

void OnPlacementDocChanged() {
    if (shownDocument.Changed()) CancelPlacement();
}

void PaintPlacements(const Painter& painter) {
    const HDC dc = painter.Dc();
    const std::vector<PlacedField> fields = ActivePlacements();
    if (fields.empty() && !isPlacing) return;
    const int saved = SaveDC(dc);
    const RECT area = DocumentArea();
    IntersectClipRect(dc, area.left, area.top, area.right, area.bottom);
    SetBkMode(dc, TRANSPARENT);
    SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
    for (const PlacedField& placed : fields) PaintField(dc, placed.field);
    if (isPlacing) PaintHint(dc);
    if (drag) {
        Hatch(dc, drag->Box());
        Frame(dc, drag->Box(), PS_DOT);
    }
    RestoreDC(dc, saved);
}

}  // namespace rireriredor::protect
