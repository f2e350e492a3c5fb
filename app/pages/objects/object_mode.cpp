/*
 * Runs the mode in which objects of a page are picked, dragged, nudged, deleted or opened for
 * editing. The whole state sits in `mode`, which is empty while the mode is off. Mouse and key
 * handlers turn pixels into a way in the page's user space, and MoveSelection or DropOnOtherPage
 * hands it to an edit command. An edit makes the list of objects out of date, so OnObjectsEdited
 * loads a new one and looks up the selection in it. Pointers to objects hold only as long as their
 * list, and a waiting way of the arrow keys has to be finished before the selection changes.
 */
#include "app/pages/objects/object_mode.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <memory>
#include <optional>
#include <utility>

#include "app/pages/common/page_edits.h"
#include "app/pages/objects/object_dialog.h"
#include "app/pages/objects/object_edits.h"
#include "app/shell/navigation/page_ids.h"
#include "app/shell/settings/preferences.h"
#include "engine/api/geometry.h"
#include "engine/api/pages.h"

namespace rireriredor::pages {
namespace {

// Reached on either axis, this turns a press into a drag: 3 pixels right and 3 down are still a
// click, 4 right and 0 down are not.
constexpr int kDragDistance = 4;  // pixels
constexpr double kStep = 1, kLongStep = 10;
constexpr COLORREF kHoverColour = RGB(140, 168, 200), kSelectionColour = RGB(46, 98, 166);

struct Press {
    tavro::Point onPage;  // holds when the view scrolls meanwhile
    POINT start, current;
    bool isDragging = false;
};

// Lives from the start of the mode to its end. The kind and the tab are fixed, while the
// document's serial is renewed when the tab gets another document.
struct ObjectEditState {
    explicit ObjectEditState(int32_t shownKind) : kind(shownKind) {}

    const int32_t kind;
    const uint64_t tab = TabSerial();
    uint64_t document = DocumentSerial();
    // Replaced as a whole, not refilled, so a PickedObject that shares an older list keeps a valid
    // one.
    std::shared_ptr<PageObjectList> list = std::make_shared<PageObjectList>();
    tavro::Handle page = nullptr;                             // whose objects these are, wherever it moves
    // Both point into `list->objects` and have to be cleared or looked up again whenever `list` is
    // replaced.
    const PageObject *selection = nullptr, *hover = nullptr;  // in the list
    std::optional<MarksOfObject> marks;                       // of the selection, from its first move on
    std::optional<Press> press;

    // Arrow keys move the selection in one step for undo. Where a page takes long to write, a held key moves only the
    // frame, and the object when it rests.
    uint64_t keysSeries = 0;
    // Kept in the user space of the page, summed up by Nudge and set back to zero by
    // FinishObjectMove.
    tavro::Point wayOfKeys;  // that the object has not gone yet
    bool isSlow = false;
    Timer keysRest;
};

// An edit can change or end this while it runs, so code that goes on after one tests it again.
std::optional<ObjectEditState> mode;

// The press is emptied before the mouse is let go, so OnObjectsCaptureLost finds none if it is
// called from there.
void EndPress() {
    if (std::exchange(mode->press, {})) LetMouseGo();
}

// `before`: the same page, edited since.
void LoadObjectsForPage(int32_t page, const PageObjectList* before = nullptr) {
    // The press and both pointers belong to the old list and go before it is replaced. A caller
    // that wants to keep the selection has to look it up afterwards.
    EndPress();
    mode->selection = mode->hover = nullptr;
    mode->page = tavro::GetPageHandle(ActiveDocument(), page);
    const auto list = std::make_shared<PageObjectList>();
    LoadPageObjects(ActiveDocument(), *list, page, static_cast<uint32_t>(mode->kind), before);
    mode->list = list;
}

const PageObject* FindObjectAt(const PageObjectList& list, const PagePoint& point) {
    constexpr int kReach = 4;  // pixels
    // The reach is divided by the zoom because the list is in page units: 4 pixels at zoom 2 are 2
    // units. The result points into the given list.
    return PageObjectAt(list, {point.x, point.y}, HitReach(kReach) / double{ViewZoom()});
}

std::optional<PagePoint> PointAt(int x, int y) {
    return IsInDocumentArea(x, y) ? PagePointAt(x, y) : std::nullopt;
}

// A point on another page takes the mode to that page, which drops the selection and makes earlier
// pointers into the list invalid.
const PageObject* HitTestObject(const PagePoint& point) {
    if (point.page != mode->list->page) LoadObjectsForPage(point.page);
    return FindObjectAt(*mode->list, point);
}

// Null deselects. A new series number keeps the arrow key moves of one selection from joining
// those of the last in one undo step. Numbers start at 1, as 0 is what a move by mouse passes.
void Select(const PageObject* object) {
    static uint64_t lastSeries = 0;
    mode->selection = object;
    mode->marks.reset();
    mode->keysSeries = ++lastSeries;
}

// Needs a selection. The object is copied and the list shared, so the result outlives a reload.
PickedObject Selection() {
    return {mode->list, *mode->selection};
}

void MoveSelection(tavro::Point way, uint64_t series = 0) {
    const PickedObject selection = Selection();
    // What it comes to lie on keeps its own marks.
    if (!mode->marks) mode->marks = MarksOn(selection);
    // A copy, because the edit below leads to OnObjectsEdited, which clears `mode->marks`.
    // Afterwards the rules are shifted by the same way and stored again, so the next step moves
    // the same marks and does not collect those the object has come to lie on.
    MarksOfObject marks = *mode->marks;
    const tavro::Matrix shift = tavro::Matrix::Translate(way.x, way.y);
    // The edit may have ended the mode or lost the selection even where it succeeded, and then
    // there is nothing to keep marks for.
    if (!TransformObjectCommand(u"Move object", selection, shift, marks, series) || !mode || !mode->selection) return;
    for (tavro::Rect& rule : marks.rules) rule = shift.Apply(rule);
    mode->marks = marks;
}

// Moves the selection in the direction that the key has on the screen, however page and view are rotated.
void Nudge(tavro::Point onScreen, double step) {
    const std::optional<PageMapping> mapping = ClientMapping(mode->list->page);
    if (!mapping) return;
    // Only the direction is taken from the mapping; dividing by the length removes the zoom. At
    // zoom 2 without rotation, the right arrow gives (0.5, 0) with length 0.5, so a step of 1
    // still adds 1 unit.
    const tavro::Point way = mapping->UserToView().Inverted().ApplyVector(onScreen);
    const double length = std::hypot(way.x, way.y);
    mode->wayOfKeys.x += step * way.x / length;
    mode->wayOfKeys.y += step * way.y / length;
    if (!mode->isSlow) return FinishObjectMove();
    constexpr uint32_t kRest = 150;  // milliseconds; a held key comes more often
    mode->keysRest.Start(kRest, FinishObjectMove);
    InvalidateDocumentArea();
}

// A waiting move is carried out first, and as that can lose the selection, it is tested only
// afterwards.
void DeleteSelection() {
    FinishObjectMove();
    if (mode->selection && DeletePageObject(Selection())) mode->selection = nullptr;
}

// Begins to edit text of a form, a comment or a field. Returns whether there is some.
bool EditTextOfForm(const PagePoint& place) {
    const tavro::Point point{place.x, place.y};
    if (!IsEditKindChecked(kTextObjects) || !HasTextAt(*mode->list, point)) return false;
    // A list of its own, since FindTextOfForm describes a state that the document is not in yet.
    // `text` points into it, so both go to the dialog together.
    const auto unfolded = std::make_shared<PageObjectList>();
    const PageObject* text = FindTextOfForm(place.page, point, *unfolded) ? FindObjectAt(*unfolded, place) : nullptr;
    if (text) {
        EditObjectDialog({unfolded, *text}, point, true);
    } else {
        Warn(
            u"This text cannot be edited here. It belongs to a comment, to a field, or to something that the page "
            u"shows in one piece. Edit Object moves or deletes such a piece.",
            u"Edit Text");
    }
    // Also after the warning, so that the double click counts as handled.
    return true;
}

bool OnDoubleClick(int x, int y) {
    FinishObjectMove();
    const std::optional<PagePoint> point = PointAt(x, y);
    if (const PageObject* hit = point ? HitTestObject(*point) : nullptr) Select(hit);
    // Without a hit, a selection that is still there is the one edited. Text of a form is sought
    // only when there is none.
    if (!mode->selection) return point && EditTextOfForm(*point);
    EndPress();
    InvalidateDocumentArea();
    EditObjectDialog(Selection(), point ? tavro::Point{point->x, point->y} : tavro::Point());
    return true;
}

bool OnPress(int x, int y) {
    const std::optional<PagePoint> point = PointAt(x, y);
    if (!point) return false;
    FocusPages();  // for the arrow keys
    FinishObjectMove();
    features::DropSelection();  // or the next key would be for a comment
    // Has to come after FinishObjectMove, whose edit can replace the list that the hit points
    // into. A press on an empty place of a page deselects.
    Select(HitTestObject(*point));
    if (mode->selection) {
        HoldMouse();
        mode->press = Press{{point->x, point->y}, {x, y}, {x, y}};
    }
    InvalidateDocumentArea();
    return true;
}

void OnDrag(int x, int y) {
    Press& press = *mode->press;
    press.current = {x, y};
    // Once set it stays set, so an object dragged back to its start does not turn into a click
    // again.
    press.isDragging |= std::max(std::abs(x - press.start.x), std::abs(y - press.start.y)) >= kDragDistance;
    if (press.isDragging) InvalidateDocumentArea();
    ShowCursor(Cursor::ObjectEdit);
}

void OnHover(int x, int y) {
    const std::optional<PagePoint> point = PointAt(x, y);
    // Hovering does not load the objects of another page, as that would drop the selection.
    const PageObject* hover = point && point->page == mode->list->page ? FindObjectAt(*mode->list, *point) : nullptr;
    if (std::exchange(mode->hover, hover) != hover) InvalidateDocumentArea();
}

// The place on another page to which the selection was dragged.
std::optional<PagePoint> PlaceOnOtherPage() {
    // Nothing while the press is still a click, and nothing beside the pages or over the
    // selection's own page.
    const std::optional<Press>& press = mode->press;
    const std::optional<PagePoint> place =
        press && press->isDragging && mode->selection ? PointAt(press->current.x, press->current.y) : std::nullopt;
    return place && place->page != mode->list->page ? place : std::nullopt;
}

// How far the selection was dragged, in the user space of its page. Beside the pages it does not leave that.
tavro::Point DraggedWay(const PageMapping& mapping, bool leavesPage = false) {
    const std::optional<Press>& press = mode->press;
    if (!press || !press->isDragging) return {};
    // The mouse is mapped with the present view and compared with the pressed point on the page,
    // so scrolling during the drag counts as part of the way.
    const tavro::Point now =
        mapping.ToUser(tavro::Point{static_cast<double>(press->current.x), static_cast<double>(press->current.y)});
    const std::optional<RECT> sheet = PageRectInClient(mode->list->page);
    const tavro::Point way{now.x - press->onPage.x, now.y - press->onPage.y};
    if (!sheet || !mode->selection || leavesPage) return way;
    const tavro::Rect page = mapping.ToUser(*sheet), box = BoxOf(*mode->selection);
    // On a page from 0 to 600, a box from 100 to 200 can go from -100 to 400, so a drag by 500
    // becomes 400. Including 0 in the range means that an object already sticking out is not
    // pushed in, and it keeps the lower bound from passing the upper one, which clamp requires.
    return {std::clamp(way.x, std::min(0.0, page.x0 - box.x0), std::max(0.0, page.x1 - box.x1)),
            std::clamp(way.y, std::min(0.0, page.y0 - box.y0), std::max(0.0, page.y1 - box.y1))};
}

// Drops the selection on another page. It looks there as it did, however the pages are turned, and lies on that page as
// a whole.
bool DropOnOtherPage(const PagePoint& place) {
    const tavro::PageGeometry page = GeometryOf(ActiveDocument(), place.page);
    // From user space to the page as shown, and from there to the other page's user space. The
    // shift that follows puts the point that was pressed under the mouse.
    tavro::Matrix way = GeometryOf(ActiveDocument(), mode->list->page).UserToShown() * page.ShownToUser();
    const tavro::Point from = way.Apply(mode->press->onPage);
    way = way * tavro::Matrix::Translate(place.x - from.x, place.y - from.y);
    const tavro::Rect room = page.VisibleBox(), box = way.Apply(BoxOf(*mode->selection));
    const auto into = [](double low, double high, double least, double most) {
        // The smallest shift that brings a span into the room. For 550 to 650 in 0 to 600 the
        // bounds are -550 and -50, which gives -50. A span larger than the room swaps the bounds,
        // hence min and max: -50 to 700 gives -100 and 50, so it stays at 0.
        return std::clamp(0.0, std::min(least - low, most - high), std::max(least - low, most - high));
    };
    way =
        way * tavro::Matrix::Translate(into(box.x0, box.x1, room.x0, room.x1), into(box.y0, box.y1, room.y0, room.y1));
    // Copied because the edit and the reload replace the list that the selection points into.
    const PageObject object = *mode->selection;
    if (!MoveObjectToPage(Selection(), place.page, way)) return false;
    LoadObjectsForPage(place.page);
    const tavro::Rect now = way.Apply(BoxOf(object));
    // The moved object is recognised by its place: the distances of two opposite corners from
    // where the box should now be are added, and the smallest sum wins.
    const auto distance = [&](const PageObject& other) {
        const tavro::Rect there = BoxOf(other);
        return std::hypot(there.x0 - now.x0, there.y0 - now.y0) + std::hypot(there.x1 - now.x1, there.y1 - now.y1);
    };
    const std::vector<PageObject>& objects = mode->list->objects;
    if (!objects.empty()) Select(&*std::ranges::min_element(objects, {}, distance));
    return true;
}

void OnRelease(int x, int y) {
    mode->press->current = {x, y};
    // If the drop fails, the release goes on as a move on the selection's own page, where
    // DraggedWay holds it within the sheet.
    if (const std::optional<PagePoint> place = PlaceOnOtherPage(); place && DropOnOtherPage(*place)) {
        EndPress();
        InvalidateDocumentArea();
        return;
    }
    const std::optional<PageMapping> mapping = ClientMapping(mode->list->page);
    // Read before EndPress, which clears the press that it is computed from.
    const tavro::Point way = mapping ? DraggedWay(*mapping) : tavro::Point();
    EndPress();
    InvalidateDocumentArea();
    constexpr double kNoWay = 0.001;
    // A plain click has no way and so makes no edit.
    if (mode->selection && std::hypot(way.x, way.y) > kNoWay) MoveSelection(way);
}

}  // namespace

void ToggleObjectEditMode(int32_t kind) {
    // Read before the mode ends. Choosing the same kind again switches the mode off, another kind
    // switches over to that one.
    const bool wasOn = IsEditKindChecked(kind);
    EndObjectEditMode();
    if (wasOn) return;
    features::DeselectAll();
    mode.emplace(kind);
    LoadObjectsForPage(CurrentPage());
    InvalidateWindow();
}

void EndObjectEditMode() {
    if (!mode) return;
    FinishObjectMove();
    EndPress();
    mode.reset();
    InvalidateWindow();
}

bool HasUnfinishedObjectMove() {
    return mode && (mode->wayOfKeys.x || mode->wayOfKeys.y);
}

// Called by the timer, and directly before whatever depends on where the selection is. Without a
// waiting way it only stops the timer.
void FinishObjectMove() {
    if (mode) mode->keysRest.Stop();
    if (!HasUnfinishedObjectMove()) return;
    // Emptied before the edit, so that a call or a repaint during it does not count the way twice.
    // It is given up if the selection or the document is gone.
    const tavro::Point way = std::exchange(mode->wayOfKeys, {});
    if (!mode->selection || mode->document != DocumentSerial()) return;
    constexpr std::chrono::milliseconds kLong(30);  // how often a held key comes
    const auto start = std::chrono::steady_clock::now();
    MoveSelection(way, mode->keysSeries);
    // Measured anew with each move, so one quick edit brings back immediate moves.
    if (mode) mode->isSlow = std::chrono::steady_clock::now() - start > kLong;
}

// Remembers the selection by page id and by values, not by pointers, so the returned function can
// find it after the list or the mode has been replaced.
std::function<void()> HoldObject() {
    if (!mode) return nullptr;
    const PageObject selected = mode->selection ? *mode->selection : PageObject{};
    const std::u16string text = mode->selection ? ObjectText(*mode->list, selected) : u"";
    return [kind = mode->kind, id = IdOfPage(mode->list->page), hasSelection = mode->selection != nullptr, selected,
            text] {
        if (!mode) mode.emplace(kind);
        const int32_t page = PageWithId(id);
        // A selection made meanwhile, another kind or a page that is gone wins over the remembered
        // object.
        if (mode->kind != kind || mode->selection || !hasSelection || !page) return;
        LoadObjectsForPage(page);
        // Kind, exact box and text all have to match; if the object has changed in one of them,
        // nothing is selected.
        const auto again = std::ranges::find_if(mode->list->objects, [&](const PageObject& object) {
            return object.kind == selected.kind && BoxOf(object) == BoxOf(selected) &&
                   ObjectText(*mode->list, object) == text;
        });
        if (again != mode->list->objects.end()) Select(&*again);
        InvalidateWindow();
    };
}

void DropObjectSelection() {
    if (!mode) return;
    FinishObjectMove();
    EndPress();
    mode->selection = nullptr;
    InvalidateDocumentArea();
}

bool IsObjectEditModeOn() {
    // The mode outlasts moments without a document, so both are tested.
    return mode && HasDocument();
}

bool IsEditKindChecked(int32_t kind) {
    return mode && mode->kind == kind;
}

void OnObjectsDocChanged() {
    if (!mode || mode->document == DocumentSerial()) return;
    // A save leaves the tab without a document for a moment, and then with another one.
    mode->keysRest.Stop();
    EndPress();
    // Dropped and not carried out, since it was meant for an object of the former document. This
    // also leaves EndObjectEditMode below nothing to move.
    mode->wayOfKeys = {};
    mode->selection = mode->hover = nullptr;
    mode->list = std::make_shared<PageObjectList>();
    mode->document = DocumentSerial();
    if (!HasDocument()) return;
    if (mode->tab != TabSerial()) return EndObjectEditMode();
    LoadObjectsForPage(CurrentPage());
}

void OnObjectsEdited(const EditedPages& edited) {
    if (!mode || !edited.Has(mode->list->page)) return;
    // Keeps the old list alive through the reload, as `selected` points into it.
    const std::shared_ptr<const PageObjectList> before = mode->list;
    // The number now belongs to another page, so the selection can't be followed there.
    if (tavro::GetPageHandle(ActiveDocument(), before->page) != mode->page) return LoadObjectsForPage(CurrentPage());
    const PageObject* selected = mode->selection;
    mode->marks.reset();  // an undo may have moved them; MoveSelection knows where its own step has put them
    LoadObjectsForPage(before->page, before.get());
    // Set directly and not through Select, which would begin a new series and split a held arrow
    // key into several undo steps.
    if (selected) mode->selection = FollowPageObject(*mode->list, *selected);
}

bool OnObjectsKey(const KeyPress& press) {
    const auto [key, control, shift] = press;
    if (!mode || control) return false;
    if (key == kKeyEscape) return EndObjectEditMode(), true;
    if (!mode->selection) return false;
    // Nothing changes that cannot be seen. Arrows scroll then.
    if (const tavro::Rect box = BoxOf(*mode->selection); !IsInView(mode->list->page, box)) {
        // The first Delete only brings the selection into view; the next one deletes it.
        if (key == kKeyDelete) BringIntoView(mode->list->page, box);
        return key == kKeyDelete;
    }
    if (IsDigitKey(key)) return true;  // who types over a chosen text means that, and no page
    if (key == kKeyDelete) return DeleteSelection(), true;
    // Each is -1, 0 or 1, with down positive as on the screen.
    const int across = (key == kKeyRight) - (key == kKeyLeft), down = (key == kKeyDown) - (key == kKeyUp);
    if (!across && !down) return false;
    Nudge({static_cast<double>(across), static_cast<double>(down)}, shift ? kLongStep : kStep);
    return true;
}

bool OnObjectsMouse(const MouseInput& mouse) {
    if (!mode) return false;
    const auto [x, y] = mouse.at;
    switch (mouse.action) {
        case MouseAction::DoubleClick:
            return OnDoubleClick(x, y);
        case MouseAction::Press:
            return OnPress(x, y);
        case MouseAction::Move:
            mode->press ? OnDrag(x, y) : OnHover(x, y);
            // Asked again after the handler. A mere hover is not claimed, so others can still use
            // the move.
            return mode->press.has_value();
        case MouseAction::Release:
            if (!mode->press) return false;
            OnRelease(x, y);
            return true;
        default:
            return false;
    }
}

std::optional<Cursor> ObjectsCursor(POINT at) {
    if (!mode || !IsInDocumentArea(at.x, at.y)) return std::nullopt;
    return mode->press || mode->hover ? Cursor::ObjectEdit : Cursor::Arrow;
}

void OnObjectsCaptureLost() {
    // The mouse is already gone and need not be released. The drag is given up without an edit,
    // and the selection stays.
    if (mode && std::exchange(mode->press, {})) InvalidateDocumentArea();
}

void PaintObjectFrames(const Painter& painter) {
    const std::optional<PageMapping> mapping = mode ? ClientMapping(mode->list->page) : std::nullopt;
    if (!mapping) return;
    const Clipping clipping(painter, DocumentArea());
    if (mode->hover && mode->hover != mode->selection && !(mode->press && mode->press->isDragging)) {
        painter.Outline(mapping->ToView(BoxOf(*mode->hover)), kHoverColour);
    }
    if (mode->selection) {
        // Over another page the frame follows the mouse freely, otherwise it stops at the sheet's
        // edge as the object will. The waiting way of the keys is added, as the object itself has
        // not moved yet.
        const tavro::Point way = DraggedWay(*mapping, PlaceOnOtherPage().has_value()), ofKeys = mode->wayOfKeys;
        const tavro::Rect box =
            tavro::Matrix::Translate(way.x + ofKeys.x, way.y + ofKeys.y).Apply(BoxOf(*mode->selection));
        RECT frame = mapping->ToView(box);
        InflateRect(&frame, 1, 1);
        painter.Outline(frame, kSelectionColour, 2);
    }
}

}  // namespace rireriredor::pages
