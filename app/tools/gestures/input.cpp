/*
 * Decides which part of the tools gets a mouse or key event, and returns whether it was used. A
 * press on the pages first closes what is open, such as the stamp gallery, a note and the text
 * editor, and may then go to a form field or the next text. Other mouse input goes through OnPage,
 * which asks the double click, the selection, the chosen tool and the page images in that order.
 * Keys follow their own order, with Escape before all else.
 */
#include "app/tools/gestures/input.h"

#include <algorithm>
#include <utility>

#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/geometry/shape_frames.h"
#include "app/shell/package.h"
#include "app/shell/services/comments.h"
#include "app/shell/services/forms.h"
#include "app/shell/services/pages.h"
#include "app/shell/window/mouse.h"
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

// Marked text counts only if it has a note text, so a double click on a plain highlight is left to
// others.
bool HasNote(const Created& shape) {
    return shape.kind == ToolKind::Note || shape.shape == ShapeType::CaretShape ||
           (shape.shape == ShapeType::MarkupShape && !shape.text.empty());
}

// Opens the shape that lies on top at a point, not what lies near or below it.
bool OpenShapeAt(int x, int y) {
    const std::optional<Created> shape = PressedShape({x, y}).shape;
    ToolsLog("OpenShapeAt (%d,%d) kind=%d", x, y, shape ? static_cast<int>(shape->kind) : -1);
    if (!shape) return false;
    if (shape->type == tavro::kTypeFileAttachment) {
        OpenAttachment(shape->Handle());
    } else if (IsTextKind(shape->kind)) {
        EditTextShape(*shape);
    } else if (HasNote(*shape)) {
        comments::ShowNote(shape->NoteHandle());
    } else {
        return false;
    }
    return true;
}

// A double click that no package takes is delivered again as a press.
bool OnDoubleClick(int x, int y) {
    // While corners are collected the double click is declined, so that it comes again as a press
    // and AddVertex can end the outline with it.
    if (!IsInDocumentArea(x, y) || Controller().gesture.collectingVertices) return false;
    if (OpenShapeAt(x, y)) return true;
    const ToolKind kind = Controller().toolKind;
    // Reported as used, or the second press would place another one on top.
    return IsStampKind(kind) ||
           (GestureOf(kind) == Gesture::Click && !IsTextKind(kind));  // the first press has placed it
}

bool OnEscape() {
    // One press of Escape ends one thing only, from the innermost outwards: gallery or shape drag,
    // typing, gesture, signature, selected shape, tool, and last the selected image.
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
    // Shapes under the pointer come before the chosen tool, but not during a gesture: the next
    // corner of an outline may well lie on another shape.
    if (!tools.gesture.IsUnderWay() && SelDown(mouse)) return true;
    if (IsToolActive()) return OnGestureMouse(mouse);
    if (!IsHandMode()) return OnImageMouse(mouse);
    // In hand mode the image selection is dropped and the event stays unused.
    ClearImageSelection();
    return false;
}

}  // namespace

bool OnToolMouse(const MouseInput& mouse) {
    const auto [x, y] = mouse.at;
    if (!HasDocument() || mouse.action == MouseAction::Wheel || pages::IsEditingObjects()) return false;
    if (mouse.action != MouseAction::Press || !IsInDocumentArea(x, y)) return OnPage(mouse);
    CloseStampGallery();
    comments::CommitNotePopup();
    // Looked up before the editor closes, so that it goes by the page as it was when the user
    // pressed.
    auto nextText = NextTextAt(x, y);
    CloseEditor(true);
    if (forms::StaysInField()) return true;
    if (!IsToolActive() && features::IsToolActive()) {  // the box of a signature or a snapshot may begin on a shape
        ClearShapeSelection();
        return false;
    }
    if (!nextText) return OnPage(mouse);
    // A form field at the point comes before the text. Only if there is none does the press wait
    // to become a click on the text, or else a drag of the page.
    if (forms::PressFieldAt(mouse.at)) return true;
    WhenClicked(std::move(nextText));
    BeginPageDrag(x, y);
    return true;
}

bool OnToolKey(const KeyPress& press) {
    const ToolController& tools = Controller();
    const auto [key, control, shift] = press;
    if (key == kKeyEscape) return OnEscape();
    if (control && RestyleTyping(key)) return true;
    // Returns in either case, so with a tool chosen, or no image to copy, the key is left to
    // others.
    if (control && (key == 'C' || key == kKeyInsert)) return !IsToolActive() && CopySelectedImage();
    // While the editor is open, Delete belongs to the typing and must not remove the shape.
    if (key == kKeyDelete && !control && tools.selected && !IsEditorOpen()) {
        const int32_t page = tools.selected->page;
        const tavro::Rect place = ActivePage(page).toUser.Apply(ShapeBounds(*tools.selected));
        IsInView(page, place) ? DeleteSelection() : BringIntoView(page, place);  // nothing goes that cannot be seen
        return true;
    }
    // A drawn signature comes before vertices. If neither is under way, Enter stays unused.
    if (key == kKeyEnter && FinishSignature()) {
        EndOfUse();
        return true;
    }
    return key == kKeyEnter && FinishVertices();
}

void OnToolCaptureLost() {
    CancelShapeDrag();
    // Without the mouse the release of a drag may never come, so the drag is given up. Collected
    // corners stay, as they need no held button.
    if (Controller().gesture.dragging) ResetGesture();
}

}  // namespace rireriredor::tools
