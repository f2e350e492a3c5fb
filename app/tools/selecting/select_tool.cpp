/*
 * Turns presses, moves and releases of the mouse into selecting, moving, resizing and turning of
 * shapes. A press on a shape puts a ShapeDrag into the one variable drag, with copies of the
 * shapes as they were; each move works out their new state from those copies and only previews it;
 * the release takes the drag out, selects the pressed shape and applies what is shown. The Select
 * Annotation tool passes its input through the same handlers first, and a press they do not use
 * begins a marquee, which is kept in the controller's gesture and not in drag. The context menus
 * at the end act on the selection that these handlers leave behind.
 */
#include "app/tools/selecting/select_tool.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "app/annotwriters/document/field_below.h"
#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/geometry/shape_frames.h"
#include "app/shell/dialogs/popup_menu.h"
#include "app/shell/package.h"
#include "app/shell/services/comments.h"
#include "app/shell/services/forms.h"
#include "app/shell/settings/preferences.h"
#include "app/shell/window/mouse.h"
#include "app/tools/clipboard/cut_paste.h"
#include "app/tools/controller/controller.h"
#include "app/tools/controller/page_view.h"
#include "app/tools/controller/trace.h"
#include "app/tools/editing/preview.h"
#include "app/tools/editing/shape_edits.h"
#include "app/tools/editing/text_boxes.h"
#include "app/tools/format/panel_window.h"
#include "app/tools/selecting/drag_shape.h"
#include "app/tools/selecting/hit_test.h"
#include "app/tools/settings/tool_settings.h"

namespace rireriredor::tools {
namespace {

constexpr int kDeadZonePixels = 2;
// In page units. Both sides of a marquee must be longer than this, so that a click that slips a
// little selects nothing.
constexpr double kSmallestMarquee = 2;

// Shapes that are dragged, from the press on one to the release.
struct ShapeDrag {
    std::vector<Created> shapes;  // as they were at the press; the pressed one comes first
    int handle;
    // In client pixels, to measure the dead zone and to hand the press on to a page drag.
    POINT pressed;
    // The same press in the space of the page of the first shape. It is fixed at the press, so the
    // way of a drag stays right when the view scrolls or zooms meanwhile.
    PdfPt anchor;
    bool onlyClicks = false;  // the shape is selected at the release; a drag is not meant for it
    bool moved = false;
    // Looked up again at each move past the dead zone, since the view of a page can change; empty
    // while the page has no view.
    std::optional<PageView> home = {};  // their page
    // Stays empty for a drag by a handle, and over the shapes' own page.
    std::optional<PageView> over = {};  // another one, when the pointer takes them there
    POINT now = {};
};
// Empty when nothing is dragged. Whoever ends a drag takes it out first, so that whatever is
// called afterwards already finds none.
std::optional<ShapeDrag> drag;

// Shapes are copies, so they are compared by handle and not by content. When nothing was erased
// the shape was not selected yet, and it is added at the end.
void ToggleInSelection(const Created& shape) {
    std::vector<Created> shapes = SelectedShapes();
    if (!std::erase_if(shapes, [&](const Created& each) { return each.Handle() == shape.Handle(); }))
        shapes.push_back(shape);
    SelectShapes(std::move(shapes));
}

// Needs a hit with a shape. When its page has no view nothing is armed, though OnButtonDown still
// counts the press as used.
void ArmDrag(const ShapeHit& hit, int x, int y) {
    const Created& shape = *hit.shape;
    const std::optional<PageView> view = ViewOfPage(shape.page);
    if (!view) return;
    ShapeDrag armed{{shape}, hit.handle, {x, y}, view->ToPage(x, y)};
    // A drag that begins on a mark on text is meant for the page below it.
    armed.onlyClicks = LiesOnText(shape) && !IsToolActive();
    if (!armed.onlyClicks) HoldShape(shape);
    // A drag by a handle changes the pressed shape alone. One by the body takes the
    // multi-selection along, behind the pressed shape, which must stay at the front: its page is
    // the home of the drag and the release selects it.
    if (hit.handle == BodyHandle) {
        for (const Created& member : Controller().multiSelection) {
            if (!IsSelected(member)) armed.shapes.push_back(member);
        }
    }
    HoldMouse();
    drag = std::move(armed);
}

// Whether a press on this shape is meant for the form field under it. With a tool active no field
// is looked up, so the shape gets the press. The reach is divided by the zoom because the test is
// in page space: 4 pixels at a zoom of 2 are 2 points.
bool FillsFieldInstead(const Created& shape, POINT at) {
    constexpr int kReach = 4;
    const std::optional<tavro::Rect> field = IsToolActive() ? std::nullopt : forms::FieldAt(at);
    const std::optional<PagePoint> press = field ? PagePointAt(at.x, at.y) : std::nullopt;
    return press && IsMeantForField(ActiveDocument(), shape.Handle(), {press->x, press->y}, *field,
                                    HitReach(kReach) / double{ViewZoom()});
}

// Select Annotation is an active tool as well, but it selects shapes and so does not count as
// drawing.
bool IsDrawing() {
    return IsToolActive() && Controller().toolKind != ToolKind::SelectAnnot;
}

bool OnButtonDown(const MouseInput& mouse) {
    const auto [x, y] = mouse.at;
    if (!IsInDocumentArea(x, y)) return false;
    const ToolController& tools = Controller();
    // A drawing tool draws wherever it is set down, but for the handles of what it has just drawn.
    const ShapeHit hit = IsDrawing() ? HitSelectedHandle(x, y) : PressedShape(mouse.at);
    ToolsLog("SelDown (%d,%d) hit=%d handle=%d sel=%d", x, y, hit.shape.has_value(), hit.handle,
             tools.selected.has_value());
    if (!hit.shape) {
        // The format panel goes with the selection, and the pages move under the pointer. While annotations are being
        // selected, nobody else hears of the press.
        const bool fillsField = (tools.selected || IsToolActive()) && !IsDrawing() && forms::PressFieldAt(mouse.at);
        // The field had to be asked before this, because the condition above reads tools.selected,
        // which is the live selection. The false that is returned when no field took the press
        // lets SelAnnotUp begin its marquee.
        ClearShapeSelection();
        return fillsField;
    }
    FocusPages();
    ClearSelection();
    // Shift or Control toggles only on the page of the selection: with a shape selected on page 2,
    // such a press on page 3 arms a drag instead. Resize handles, from 0 on, go to ArmDrag as
    // well, because during a resize Shift asks for snapping.
    if (hit.handle < 0 && (mouse.shift || mouse.control) && tools.selected && tools.selected->page == hit.shape->page) {
        ToggleInSelection(*hit.shape);
    } else {
        ArmDrag(hit, x, y);
    }
    return true;
}

// The page is dragged from where the button went down, so the pixels of the dead zone are not
// lost, and the current move is then played again for it. The drag must be gone by then, or this
// move could be taken for the shapes once more.
void DragPageInstead(const MouseInput& mouse) {
    const POINT from = std::exchange(drag, std::nullopt)->pressed;
    ClearShapeSelection();
    BeginPageDrag(from.x, from.y);
    OnMouseMove(mouse);
}

// Where the pointer has taken the shapes, on their own page. Beside the pages they stop at its edge; what lay beyond
// that may stay there.
PdfPt TargetOf(const ShapeDrag& now) {
    // The home page must be set here; both callers test it first.
    const PdfRect page = ActivePage(now.home->page).bounds;
    const PdfPt to = now.home->ToPage(now.now.x, now.now.y);
    // Over another page the point is not limited, so that the preview can follow the pointer out
    // of its own page.
    if (now.over) return to;
    // With a handle the point itself stays on the page: on one from 0 to 600 wide, an x of 650
    // becomes 600.
    if (now.handle != BodyHandle) return {std::clamp(to.x, page.x0, page.x1), std::clamp(to.y, page.y0, page.y1)};
    PdfRect all = SeenBounds(now.shapes.front());
    for (const Created& shape : now.shapes) all = all.United(SeenBounds(shape));
    // Limits the way along one axis. Shapes from 100 to 200 on a page from 0 to 600 may go from
    // -100 to 400. Shapes from -30 to 50 already lie over the edge: the lower limit is min(0, 30)
    // = 0, so they may stay but go no further out. As 0 is always within the limits, the lower one
    // never exceeds the upper one, which std::clamp requires.
    const auto kept = [](double way, double low, double high, double least, double most) {
        return std::clamp(way, std::min(0.0, least - low), std::max(0.0, most - high));
    };
    return {now.anchor.x + kept(to.x - now.anchor.x, all.x0, all.x1, page.x0, page.x1),
            now.anchor.y + kept(to.y - now.anchor.y, all.y0, all.y1, page.y0, page.y1)};
}

// What is moved together stays together: a callout, which leaves its tip where that points, and what it points at.
std::optional<Created> Dragged(const ShapeDrag& by, Created shape, PdfPt to, bool snap) {
    if (by.handle != BodyHandle || by.shapes.size() < 2) return DragShapeTo(shape, by.handle, by.anchor, to, snap);
    // For a shape that cannot be moved nothing comes back, and the callers leave it out while the
    // rest of the group goes on.
    if (!IsMovableShape(shape)) return std::nullopt;
    OffsetShape(shape, to.x - by.anchor.x, to.y - by.anchor.y);
    return shape;
}

void FollowPointer(const MouseInput& mouse) {
    const auto [x, y] = mouse.at;
    // The longer of the two distances counts: a move by (1, 1) is still a click, one by (2, 0) is
    // a drag. Once set, moved stays set, so the shapes can be brought back to within the dead
    // zone.
    if (std::max(std::abs(x - drag->pressed.x), std::abs(y - drag->pressed.y)) >= kDeadZonePixels) drag->moved = true;
    if (!drag->moved) return;
    if (drag->onlyClicks) return DragPageInstead(mouse);
    const int32_t page = drag->shapes.front().page;
    drag->now = {x, y};
    // Only a whole shape can change its page, so a drag by a handle does not look for another one.
    drag->over = drag->handle == BodyHandle ? ViewAtPoint(x, y) : std::nullopt;
    if (drag->over && drag->over->page == page) drag->over.reset();
    drag->home = ViewOfPage(page);
    // The loop works on a copy, so it does not depend on drag staying set during the calls below.
    const ShapeDrag now = *drag;
    if (!now.home) return;
    const PdfPt to = TargetOf(now);
    // Each preview starts from the shape as it was at the press, not from the last preview. Thus
    // nothing adds up over many moves, and letting go of Shift undoes the snapping.
    for (const Created& shape : now.shapes) {
        if (shape.locked) continue;
        std::optional<Created> dragged = Dragged(now, shape, to, mouse.shift);
        if (dragged && now.handle != BodyHandle && now.handle != TipHandle) KeepTextWhole(*dragged, shape);
        if (dragged) PreviewEdit(shape, *dragged);
    }
    if (now.handle == RotateHandle) RefreshFormatPanel();
}

// The rotate and tip handles must be asked for first, or a text box would get its resize label for
// them. A picture reads as moved whichever of its other handles is dragged.
const char16_t* LabelOf(const Created& shape, int handle) {
    if (handle == RotateHandle) return u"Rotate text box";
    if (handle == TipHandle) return u"Move";
    if (IsTextKind(shape.kind)) return handle == BodyHandle ? u"Move text box" : u"Resize text box";
    return handle == BodyHandle || shape.shape == ShapeType::PictureShape ? u"Move" : u"Resize";
}

// Drops shapes on another page: they lie there, wholly.
bool DropOnOtherPage(const ShapeDrag& done) {
    const PageView& view = *done.over;
    // The way leads from the anchor on the old page to the pointer on the new one, each in the
    // space of its own page: from (100, 100) to (300, 50) it is (200, -50).
    const PdfPt at = view.ToPage(done.now.x, done.now.y), way{at.x - done.anchor.x, at.y - done.anchor.y};
    PdfRect all = SeenBounds(done.shapes.front());
    for (const Created& shape : done.shapes) all = all.United(SeenBounds(shape));
    // The offset passed on holds both the way and the push back onto the page. A box from 90 to
    // 190 that goes 200 to the right would end at 390; on a page 350 wide it is pushed to 250 to
    // 350, and the offset is 250 - 90 = 160.
    const PdfRect kept = PushedInto(tavro::Matrix::Translate(way.x, way.y).Apply(all), ActivePage(view.page).bounds);
    EndPreview();
    return MoveToPage(done.shapes, view.page, {kept.x0 - all.x0, kept.y0 - all.y0});
}

void ApplyDrag(ShapeDrag done) {
    if (done.over && DropOnOtherPage(done)) return;
    // The failed drop has ended the preview, so it is made again here. With over emptied first,
    // TargetOf now keeps the shapes at the edge of their own page.
    if (std::exchange(done.over, {}) && done.home) {  // they cannot go there
        const PdfPt to = TargetOf(done);
        for (const Created& shape : done.shapes) {
            if (const auto dragged = Dragged(done, shape, to, false)) PreviewEdit(shape, *dragged);
        }
    }
    std::vector<Created> results;
    // The results are taken from what is shown, so the last preview must still stand at this
    // point.
    for (const Created& shape : done.shapes) results.push_back(AsShown(shape));
    // Example: a box stored at 30 in a view turned by 90 gives 30 - 90 + 360 = 300. The 360 is
    // added because std::fmod keeps the sign of a negative value.
    if (done.handle == RotateHandle) {
        // The next text box gets the angle as it is seen, to which the view's rotation is added again.
        CurrentToolStyle().rotation = std::fmod(results.front().style.rotation - ViewRotation() + 360, 360);
        SaveToolSettings();
    }
    // One edit scope, so that the page is drawn once for all the shapes.
    const UndoStep step(results.size() > 1 ? u"Move" : LabelOf(results.front(), done.handle));
    // Declared after the undo step and therefore destroyed before it, so the edits are closed
    // while the step is still open. A single shape needs no scope.
    std::optional<EditScope> scope;
    if (results.size() > 1) scope.emplace(u"Move", results.front().page).KeepClean();
    // Each edit replaces the whole record by its result. Locked shapes travel in the list of a
    // group, but they are passed over here as in the preview.
    for (const Created& result : results)
        if (!result.locked) ApplyEdit(result, LabelOf(result, done.handle), [&](Created& shape) { shape = result; });
}

bool OnButtonUp() {
    const std::optional<Created>& selected = Controller().selected;
    ToolsLog("SelUp sel=%d dragHandle=%d moved=%d shape=%d", selected.has_value(), drag ? drag->handle : NoHandle,
             drag && drag->moved, selected ? static_cast<int>(selected->shape) : -1);
    // Without a drag the release is not used here, and the caller learns that from the false.
    std::optional<ShapeDrag> done = std::exchange(drag, std::nullopt);
    if (!done) return false;
    LetMouseGo();
    // This is where a mark on text gets selected, as it was not held at the press.
    SelectShape(done->shapes.front());
    comments::FollowSelection(done->shapes.front().NoteHandle());
    // A mere click ends here, without an edit or an undo step.
    if (!done->moved) return true;
    // Kept apart because ApplyDrag is given the drag itself.
    const std::vector<Created> before = done->shapes;
    ApplyDrag(std::move(*done));
    TellOfLinesLost(before);
    return true;
}

// The marquee belongs to the page of the press. Later points are converted with that page's view
// even when the pointer has left it.
void BeginMarquee(int32_t page, PdfPt point) {
    GestureState& gesture = Controller().gesture;
    gesture.marquee = gesture.dragging = true;
    gesture.SetPage(page);
    gesture.dragStart = gesture.dragCurrent = point;
    HoldMouse();
}

void MoveMarquee(int x, int y) {
    GestureState& gesture = Controller().gesture;
    if (const std::optional<PageView> view = ViewOfPage(gesture.page)) gesture.dragCurrent = view->ToPage(x, y);
    InvalidateDocumentArea();
}

void EndMarquee() {
    // A copy, since the reset on the next line acts on the live gesture.
    const GestureState gesture = Controller().gesture;
    ResetGesture();
    const PdfRect marquee = NormalizedBox(gesture.dragStart, gesture.dragCurrent);
    // A marquee of 50 by 1 catches nothing. The press before it has already cleared the selection.
    if (marquee.Width() <= kSmallestMarquee || marquee.Height() <= kSmallestMarquee) return;
    std::vector<Created> caught;
    for (const Created& shape : ShapesOnPage(gesture.page)) {
        // Touching is enough: a shape need not lie wholly inside the marquee.
        if (Overlap(marquee, ShapeOutlineOf(shape).bounds)) caught.push_back(shape);
    }
    // Others are given the size of the first.
    std::ranges::stable_partition(caught, IsResizableShape);
    // The partition is stable, so the page's order is kept among the resizable shapes and among
    // the others.
    SelectShapes(std::move(caught));
}

void ShowMenuOfSelection(POINT at) {
    const ToolController& tools = Controller();
    if (!tools.selected) return;
    const bool isOnlyOne = tools.multiSelection.size() < 2;
    // The number is copied into the menu's callbacks, so they do not refer to a selection that may
    // have changed.
    const int32_t handle = tools.selected->NoteHandle();
    PopupMenu menu;
    if (isOnlyOne) menu.Add(u"Open Popup Note", [handle] { comments::ShowNote(handle); });
    // The last argument is false just for a single locked shape.
    menu.Add(isOnlyOne ? u"Delete\tDel" : u"Delete selected objects", DeleteSelection,
             !isOnlyOne || !tools.selected->locked);
    if (ShapeUsesFormatPanel(*tools.selected)) menu.Add(u"Properties...", ShowProperties);
    if (isOnlyOne) menu.Line().Add(u"Show in Comments Panel", [handle] { comments::ShowInPanel(handle); });
    menu.Show(MainWindow(), at);
}

}  // namespace

ShapeHit PressedShape(POINT at) {
    const ShapeHit hit = HitShapes(at.x, at.y);
    // Only a hit on the body gives way to a field; a handle keeps the press even above one.
    return hit.shape && hit.handle == BodyHandle && FillsFieldInstead(*hit.shape, at) ? ShapeHit{} : hit;
}

bool SelDown(const MouseInput& mouse) {
    if (mouse.action == MouseAction::Press) return OnButtonDown(mouse);
    if (mouse.action == MouseAction::Release) {
        if (drag && drag->moved) DragPressedPlace(mouse.at);
        return OnButtonUp();
    }
    if (mouse.action != MouseAction::Move || !drag) return false;
    // The drag ends with what was previewed last, as the place of this move is not followed.
    if (!mouse.pressed) return OnButtonUp();  // it came up where nobody heard of it
    FollowPointer(mouse);
    return true;
}

bool SelAnnotUp(const MouseInput& mouse) {
    const GestureState& gesture = Controller().gesture;
    const auto [x, y] = mouse.at;
    const bool isRelease = mouse.action == MouseAction::Release;
    if (mouse.action == MouseAction::RightClick) return ShowMenuOfShapeAt(x, y);
    if (mouse.action == MouseAction::Press) {
        // A marquee begins only where SelDown has left the press unused and a page lies under the
        // pointer.
        const std::optional<PageView> view = SelDown(mouse) ? std::nullopt : ViewAtPoint(x, y);
        if (view) BeginMarquee(view->page, view->ToPage(x, y));
        // The tool claims every press in the document area, also one that hit neither shape nor
        // page.
        return IsInDocumentArea(x, y);
    }
    if (isRelease) {
        ToolsLog("SelAnnotUp marquee=%d down=%d dragHandle=%d", gesture.marquee, gesture.dragging,
                 drag ? drag->handle : NoHandle);
    }
    if (!gesture.marquee || (mouse.action != MouseAction::Move && !isRelease)) return SelDown(mouse);
    // Comes before the end, so that the corner lies where the button was released.
    MoveMarquee(x, y);
    if (isRelease) EndMarquee();
    return true;
}

bool ShowMenuOfShapeAt(int x, int y) {
    const ShapeHit hit = IsInDocumentArea(x, y) && !drag ? HitShapes(x, y) : ShapeHit{};
    if (!hit.shape) return false;
    // A shape of the multi-selection leaves the group selected, so the menu acts on all of it;
    // another shape replaces the selection.
    if (!IsInMultiSelection(*hit.shape)) SelectShape(*hit.shape);
    comments::FollowSelection(hit.shape->NoteHandle());
    ShowMenuOfSelection({x, y});
    return true;
}

bool ShowMenuOfSelected() {
    const std::optional<Created>& selected = Controller().selected;
    const std::optional<PageMapping> mapping = selected ? ClientMapping(selected->page) : std::nullopt;
    if (!mapping) return false;
    // The menu opens below the middle of the outline: for one from 100 to 300 across, at 200.
    const RECT box = mapping->ToView(ShapeOutlineOf(*selected).bounds);
    ShowMenuOfSelection({(box.left + box.right) / 2, box.bottom});
    return true;
}

// The shapes themselves are not changed before the release, so ending the preview is enough to
// bring them back.
bool CancelShapeDrag() {
    if (!std::exchange(drag, std::nullopt)) return false;
    LetMouseGo();
    EndPreview();
    return true;
}

std::function<void()> HoldDrag() {
    // The result is then empty and must be tested before it is called.
    if (!drag) return nullptr;
    // Takes the drag by value, so it can be resumed after the variable has been emptied. It does
    // nothing if another drag has begun or the document is no longer the same.
    return [held = *drag, document = DocumentSerial()] {
        if (drag || document != DocumentSerial()) return;
        HoldMouse();
        drag = held;
    };
}

}  // namespace rireriredor::tools
