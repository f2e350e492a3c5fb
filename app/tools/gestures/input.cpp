#include "app/tools/gestures/input.h"

#include <algorithm>
#include <utility>

#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/geometry/shape_frames.h"
#include "app/shell/package.h"
#include "app/shell/services/comments.h"
#include "app/shell/services/forms.h"
#include "app/shell/services/pages.h"
#include "app/tools/attachments/open_attachment.h"
#include "app/tools/controller/controller.h"
#include "app/tools/controller/page_view.h"
#include "app/tools/controller/trace.h"
#include "app/tools/editing/shape_edits.h"
#include "app/tools/gestures/drawing.h"
#include "app/tools/gestures/text_shapes.h"
#include "app/tools/images/page_images.h"
#include "app/tools/selecting/hit_test.h"
#include "app/tools/selecting/select_tool.h"
#include "app/tools/signatures/drawn_signature.h"
#include "app/tools/stamps/stamp_tool.h"

namespace rireriredor::tools {
namespace {

bool HasNoteAt(const Created& shape, PdfPt point, double zoom) {
    if (shape.kind == ToolKind::Note) return shape.Box().Contains(point);
    if (shape.shape == ShapeType::CaretShape) {
        const double reach = 8 / std::max(zoom, 0.05) + 4, x = CentreOf(shape.Box()).x, y = shape.Box().y0;
        return PdfRect{x - reach, y - reach, x + reach, y + 2 * reach}.Contains(point);
    }
    // Behind a line may stand the caret of a replaced text.
    const auto isOnLine = [&](const PdfRect& r) {
        return PdfRect{r.x0 - 2, r.y0 - 2, r.x1 + 8, r.y1 + 2}.Contains(point);
    };
    return shape.shape == ShapeType::MarkupShape && !shape.text.empty() && std::ranges::any_of(shape.rects, isOnLine);
}

bool OpenNoteAt(int x, int y) {
    const std::optional<PageView> view = ViewAtPoint(x, y);
    if (!view) return false;
    const std::vector<Created>& shapes = ShapesOnPage(view->page);
    const std::optional<Created>& selected = Controller().selected;
    const auto hit = std::ranges::find_if(
        shapes, [&](const Created& shape) { return HasNoteAt(shape, view->ToPage(x, y), view->Zoom()); });
    const int32_t handle = hit != shapes.end()                            ? hit->NoteHandle()
                           : selected && selected->kind == ToolKind::Note ? selected->Handle()
                                                                          : -1;
    ToolsLog("OpenNoteAt (%d,%d) page=%d handle=%d", x, y, view->page, handle);
    if (handle > 0) comments::ShowNote(handle);
    return handle > 0;
}

bool EditTextAt(int x, int y) {
    const auto isText = [](const std::optional<Created>& shape) { return shape && IsTextKind(shape->kind); };
    const ShapeHit hit = HitShapes(x, y);
    const std::optional<Created> target = isText(hit.shape) ? hit.shape : Controller().selected;
    ToolsLog("dblclick (%d,%d) target=%d byHit=%d", x, y, isText(target), isText(hit.shape));
    if (isText(target)) EditTextShape(*target);
    return isText(target);
}

// A double click that no package takes is delivered again as a press.
bool OnDoubleClick(int x, int y) {
    if (!IsInDocumentArea(x, y) || Controller().gesture.collectingVertices) return false;
    if (OpenAttachmentAt(x, y) || OpenNoteAt(x, y) || EditTextAt(x, y)) return true;
    const ToolKind kind = Controller().toolKind;
    return IsStampKind(kind) ||
           (GestureOf(kind) == Gesture::Click && !IsTextKind(kind));  // the first press has placed it
}

bool OnEscape() {
    if (CloseStampGallery() || CancelShapeDrag()) return true;
    if (IsEditorOpen()) {
        GiveUpTyping();
    } else if (Controller().gesture.IsUnderWay()) {
        ResetGesture();
    } else if (FinishSignature()) {
        EndTool();
    } else if (Controller().selected) {
        ClearShapeSelection();
    } else if (IsToolActive()) {
        EndTool();
    } else {
        return ClearImageSelection();
    }
    return true;
}

bool OnPage(const MouseInput& mouse) {
    const ToolController& tools = Controller();
    const auto [x, y] = mouse.at;
    if (mouse.action == MouseAction::DoubleClick) return OnDoubleClick(x, y);
    if (tools.toolKind == ToolKind::SelectAnnot) return SelAnnotUp(mouse);
    if (mouse.action == MouseAction::RightClick && !IsToolActive() && ShowMenuOfShapeAt(x, y)) return true;
    if (!tools.gesture.IsUnderWay() && SelDown(mouse)) return true;
    if (IsToolActive()) return OnGestureMouse(mouse);
    if (!IsHandMode()) return OnImageMouse(mouse);
    ClearImageSelection();
    return false;
}

// The box of a text that has just been made reaches beyond its letters. Who clicks there doesn't mean it.
bool IsOnLastShape(int x, int y) {
    constexpr double kReach = 4;
    const std::optional<PageView> view = ViewAtPoint(x, y);
    if (!view || ShapesOnPage(view->page).empty() || forms::FieldAt({x, y})) return false;
    return Grown(ShapeBounds(ShapesOnPage(view->page).back()), kReach).Contains(view->ToPage(x, y));
}

}  // namespace

bool OnToolMouse(const MouseInput& mouse) {
    const auto [x, y] = mouse.at;
    if (!HasDocument() || mouse.action == MouseAction::Wheel || pages::IsEditingObjects()) return false;
    if (mouse.action != MouseAction::Press || !IsInDocumentArea(x, y)) return OnPage(mouse);
    CloseStampGallery();
    comments::CommitNotePopup();
    auto nextText = NextTextAt(x, y);
    CloseEditor(true);
    if (IsTyping() && !CommitTyping()) return true;  // a field that refuses its value keeps the keyboard
    if (!nextText) return OnPage(mouse);
    if (IsToolActive()) return OnGestureMouse(mouse);
    if (!IsOnLastShape(x, y)) return OfferText(std::move(nextText)), false;
    AfterClick([nextText] { OfferText(nextText); });
    return true;
}

bool OnToolKey(const KeyPress& press) {
    const ToolController& tools = Controller();
    const auto [key, control, shift] = press;
    if (key == kKeyEscape) return OnEscape();
    if (control && RestyleTyping(key)) return true;
    if (control && (key == 'C' || key == kKeyInsert)) return !IsToolActive() && CopySelectedImage();
    if (key == kKeyDelete && !control && tools.selected && !IsEditorOpen()) {
        const int32_t page = tools.selected->page;
        const tavro::Rect place = ActivePage(page).toUser.Apply(ShapeBounds(*tools.selected));
        IsInView(page, place) ? DeleteSelection() : BringIntoView(page, place);  // nothing goes that cannot be seen
        return true;
    }
    if (key == kKeyEnter && FinishSignature()) {
        EndOfUse();
        return true;
    }
    return key == kKeyEnter && FinishVertices();
}

void OnToolCaptureLost() {
    CancelShapeDrag();
    if (Controller().gesture.dragging) ResetGesture();
}

}  // namespace rireriredor::tools
