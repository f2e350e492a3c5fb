/*
 * Lets the user drag a box for a signature, or click a signature field that waits, and hands the
 * result to SignDocumentCommand. The mode, the waiting fields and the current drag are module
 * state. A press starts the drag, moves extend it, and its release leads to FinishPlacement;
 * Escape, a right click or a change of the document ends the mode. PaintPlacements shows this
 * state, and the pending signatures outside the mode too.
 */
#include "app/protect/signing/placement_mode.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "app/protect/pending_protection.h"
#include "app/protect/signing/placed_fields.h"
#include "app/protect/signing/sign_command.h"
#include "app/shell/package.h"
#include "engine/api/fields.h"

namespace rireriredor::protect {
namespace {

constexpr COLORREF kViolet = 0x00ED3A7C, kHatchColour = 0x00FDB5C4, kBandColour = 0x00FEE9ED, kHintColour = 0x007A1F3B;

struct Drag {
    POINT start, end;

    // Puts the corners in order whichever way the user drags: from (50, 80) to (20, 100) gives
    // left 20, top 80, right 50, bottom 100.
    RECT Box() const {
        return {std::min(start.x, end.x), std::min(start.y, end.y), std::max(start.x, end.x), std::max(start.y, end.y)};
    }
};

bool isPlacing = false;
std::vector<int32_t> waitingFields;  // since placing began
std::optional<Drag> drag;
DocumentWatch shownDocument;

std::optional<Drag> EndDrag() {
    // The drag is cleared before the mouse is let go, so a capture-lost call that this sets off
    // finds none and does nothing.
    const std::optional<Drag> ended = std::exchange(drag, std::nullopt);
    if (ended) LetMouseGo();
    InvalidateDocumentArea();
    return ended;
}

// Nothing when the field's page has no mapping to the view or its box is empty; such fields are
// neither hit nor painted.
std::optional<RECT> FieldRect(int32_t field) {
    tavro::TFieldInfo info;
    tavro::pdfGetFieldInfo(ActiveDocument(), field, &info);  // its page may have moved
    if (!info.kids.empty())
        tavro::pdfGetFieldInfoByHandle(info.kids.front(), &info);  // its box is an object of its own
    const std::optional<PageMapping> mapping = ClientMapping(info.page);
    return mapping && !info.rect.IsEmpty() ? std::optional(mapping->ToView(info.rect)) : std::nullopt;
}

// The field that was clicked, or over which the box was drawn: it is the one that was meant.
int32_t WaitingFieldAt(const RECT& box) {
    const auto middle = [](const RECT& rect) {
        return POINT{(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
    };
    for (const int32_t field : waitingFields) {
        const std::optional<RECT> rect = FieldRect(field);
        // A click has a box without area, which contains no point, so the first test finds it. The
        // second finds a small field inside a large drag.
        if (rect && (PtInRect(&*rect, middle(box)) || PtInRect(&box, middle(*rect)))) return field;
    }
    return 0;
}

void FinishPlacement(const Drag& ended) {
    constexpr int kLeastWidth = 12, kLeastHeight = 8;
    RECT box = ended.Box();
    if (const int32_t field = WaitingFieldAt(box)) {
        // The mode ends before the signing dialog opens, so it takes no more mouse input or keys
        // meanwhile.
        CancelPlacement();
        return SignDocumentCommand(std::nullopt, field);
    }
    const std::optional<PagePoint> start = PagePointAt(ended.start.x, ended.start.y);
    // A box under 12 by 8 pixels, or a start beside the pages, leaves the mode on for another try.
    if (box.right - box.left < kLeastWidth || box.bottom - box.top < kLeastHeight || !start) return;
    const std::optional<RECT> page = PageRectInClient(start->page);
    const std::optional<PageMapping> mapping = ClientMapping(start->page);
    CancelPlacement();
    // The box is cut to the page on which the drag began, even if it ends over another.
    if (!page || !mapping || !IntersectRect(&box, &box, &*page)) return;
    SignDocumentCommand(
        SignaturePlacement{.page = start->page, .box = mapping->ToUser(box), .viewRotation = ViewRotation()});
}

void Hatch(const Painter& painter, const RECT& box) {
    const Clipping clipping(painter, box);
    const int height = box.bottom - box.top;
    // The lines slant to the left by the height of the box, so the starts run on past its right
    // edge by that much; otherwise the lower right corner would stay blank. The clipping cuts what
    // sticks out.
    for (int x = box.left; x < box.right + height; x += Scaled(8)) {
        painter.Line({x, box.top}, {x - height, box.bottom}, kHatchColour);
    }
}

Font LabelFont() {
    return ChromeFont(12, WindowDpi());
}

void PaintField(const Painter& painter, int32_t field, const std::u16string& label) {
    const std::optional<RECT> box = FieldRect(field);
    if (!box) return;
    painter.Outline(*box, kViolet, 1, LineKind::Dashed);
    const Clipping clipping(painter, *box);
    const int top = box->top + Scaled(2);
    painter.Text(label, {box->left + Scaled(3), top, box->right, top + LineHeight(LabelFont())}, LabelFont(), kViolet);
}

void PaintHint(const Painter& painter) {
    RECT band = DocumentArea();
    band.bottom = band.top + Scaled(22);
    painter.Fill(band, kBandColour);
    // Moved only after the fill, so the text is indented while the colour spans the whole width.
    band.left += Scaled(8);
    const std::u16string orClick = waitingFields.empty() ? u"" : u", or click a signature field";
    painter.Text(u"Place Signature: drag a rectangle where the signature should appear" + orClick +
                     u".  Esc or right-click cancels.",
                 band, LabelFont(), kHintColour);
}

}  // namespace

bool IsPlacing() {
    return isPlacing;
}

void TogglePlacement() {
    if (isPlacing) return CancelPlacement();
    // An active tool would get the mouse first.
    features::DeselectAll();
    GoOnPlacing();
}

void GoOnPlacing() {
    isPlacing = true;
    // Read anew each time, as fields may have been signed, added or renumbered since.
    waitingFields = WaitingFields();
    InvalidateDocumentArea();
}

void CancelPlacement() {
    // EndDrag is called even without a drag, because it also repaints the area and so removes the
    // hint.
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
    // A drag that has begun goes on outside the document area; otherwise input there is left to
    // others.
    if (!isPlacing || !(drag || IsInDocumentArea(x, y))) return false;
    if (drag && (action == MouseAction::Move || action == MouseAction::Release)) {
        drag->end = {x, y};
        // EndDrag runs before FinishPlacement, which gets its result, so the mouse is free when a
        // dialog opens.
        action == MouseAction::Release ? FinishPlacement(*EndDrag()) : InvalidateDocumentArea();
    } else if (action == MouseAction::Press) {
        HoldMouse();
        drag = Drag{{x, y}, {x, y}};
    } else if (action == MouseAction::RightClick) {
        CancelPlacement();
    } else {
        // A move without a drag is taken, so that nothing else reacts to it; other actions are
        // passed on.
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
    // The waiting field numbers and the drag belong to the document that was shown before.
    if (shownDocument.Changed()) CancelPlacement();
}

void PaintPlacements(const Painter& painter) {
    const std::vector<SignatureSettings> signatures = ActiveProtection().signatures;
    if (signatures.empty() && !isPlacing) return;
    const Clipping clipping(painter, DocumentArea());
    for (const SignatureSettings& signature : signatures) {
        // Invisible signatures have field 0 and no box to paint.
        if (signature.field) PaintField(painter, signature.field, u"Signature (on Save)");
    }
    if (isPlacing) {
        for (const int32_t field : waitingFields) {
            // A field that already has a pending signature got its label above and would be
            // labelled twice.
            if (!std::ranges::count(signatures, field, &SignatureSettings::field))
                PaintField(painter, field, u"Signature field");
        }
        PaintHint(painter);
    }
    if (!drag) return;
    Hatch(painter, drag->Box());
    painter.Outline(drag->Box(), kViolet, 1, LineKind::Dotted);
}

}  // namespace rireriredor::protect
