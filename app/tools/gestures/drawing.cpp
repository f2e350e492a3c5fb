/*
 * Turns mouse input into shapes, placed marks, marked text and erased strokes, according to the
 * gesture of the chosen tool. The handlers share the one GestureState of the controller: a press
 * fills it, moves extend it, and a release or FinishVertices copies what it needs, resets the
 * state and only then creates something. A drag ends with the button, while a row of vertices goes
 * on from click to click until a double click, a right click or a call from outside finishes it.
 * Points are kept in page units, so distances are multiplied by the zoom before they are compared
 * with pixels.
 */
#include "app/tools/gestures/drawing.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/geometry/shape_frames.h"
#include "app/rendering/page_text.h"
#include "app/shell/package.h"
#include "app/shell/services/pages.h"
#include "app/shell/window/mouse.h"
#include "app/tools/controller/controller.h"
#include "app/tools/controller/page_view.h"
#include "app/tools/controller/trace.h"
#include "app/tools/editing/shape_edits.h"
#include "app/tools/format/panel_window.h"
#include "app/tools/gestures/eraser.h"
#include "app/tools/gestures/placements.h"
#include "app/tools/gestures/text_shapes.h"
#include "app/tools/settings/measure_scale.h"
#include "app/tools/signatures/drawn_signature.h"
#include "app/tools/stamps/stamp_tool.h"
#include "engine/api/annotation_codes.h"
#include "platform/base/median.h"

namespace rireriredor::tools {
namespace {

constexpr double kClickPixels = 3, kSampleDistance = 0.5, kSmallestStampScale = 0.05;
constexpr int kSameSpotPixels = 4;

// The larger of the two offsets, so a tolerance is a square and not a circle: offsets of 3 and 4
// give 4, not 5.
double AxisDistance(PdfPt a, PdfPt b) {
    return std::max(std::abs(a.x - b.x), std::abs(a.y - b.y));
}

void BeginDrag(int32_t page, PdfPt point) {
    GestureState& gesture = Controller().gesture;
    // Everything of an earlier gesture goes first. The press is also the first stroke point, so
    // OnMove can rely on strokePoints not being empty.
    gesture = {};
    gesture.dragging = true;
    gesture.SetPage(page);
    gesture.dragStart = gesture.dragCurrent = point;
    gesture.strokePoints = {point};
    HoldMouse();
    InvalidateDocumentArea();
}

void AddVertex(int32_t page, PdfPt point, POINT click) {
    GestureState& gesture = Controller().gesture;
    const uint32_t tick = InputMilliseconds();
    // A second click within 4 pixels on both axes and twice the double click time ends the
    // outline. It adds no corner of its own, since the function returns once FinishVertices has
    // taken the points.
    const bool isSecondClick = gesture.collectingVertices &&
                               std::abs(click.x - gesture.lastClick.x) <= kSameSpotPixels &&
                               std::abs(click.y - gesture.lastClick.y) <= kSameSpotPixels &&
                               tick - gesture.lastClickTick <= 2 * DoubleClickMilliseconds();
    if (isSecondClick && FinishVertices()) return;
    if (!gesture.collectingVertices) {
        gesture.SetPage(page);
        InvalidateWindow();  // for the Undo button
    }
    gesture.collectingVertices = true;
    // All corners are in the coordinates of the page where the outline began, so a click on
    // another page adds none. It is still remembered as the last click, and a second one there
    // ends the outline.
    if (page == gesture.page) gesture.strokePoints.push_back(gesture.dragCurrent = point);
    gesture.lastClickTick = tick;
    gesture.lastClick = click;
    InvalidateDocumentArea();
}

// The panel shows the scale of the page to which the user comes.
void MeasureAsOn(int32_t page) {
    UseScaleOf(page);
    RefreshFormatPanel();
}

void OnClick(ToolKind kind, int32_t page, PdfPt point) {
    switch (kind) {
        case ToolKind::Note:
            return PlaceNote(page, point);
        case ToolKind::FileAttachment:
            return PlaceAttachment(page, point);
        case ToolKind::FsCheck:
        case ToolKind::FsCross:
        case ToolKind::FsDot:
            return PlaceFsMark(kind, page, point);
        case ToolKind::FsSignSaved:
            return PlaceSavedSignature(page, point);
        default:
            return BeginTextAt(kind, page, point);
    }
}

void OnPress(int x, int y) {
    const ToolKind kind = Controller().toolKind;
    const std::optional<PageView> view = ViewAtPoint(x, y);
    ToolsLog("OnPress (%d,%d) page=%d kind=%d gesture=%d sel=%d", x, y, view ? view->page : 0, static_cast<int>(kind),
             static_cast<int>(GestureOf(kind)), Controller().selected.has_value());
    if (!view) return;
    const PdfPt point = view->ToPage(x, y);
    // Not during a gesture: a corner clicked on another page must not change the scale of an
    // outline that is half drawn.
    if (IsMeasureKind(kind) && !Controller().gesture.IsUnderWay()) MeasureAsOn(view->page);
    if (GestureOf(kind) == Gesture::Click) return OnClick(kind, view->page, point);
    if (GestureOf(kind) == Gesture::Vertices) {
        // A cloud may also be dragged open, so its release has to arrive even from outside the
        // window. OnRelease lets the mouse go again.
        if (kind == ToolKind::Cloud) HoldMouse();
        return AddVertex(view->page, point, {x, y});
    }
    if (MarksText(kind)) {
        // Kept as the start of the stroke, which MarkSelection needs if no text was found under
        // it.
        Controller().gesture.lastClick = {x, y};
        return BeginTextDrag(x, y);
    }
    // Comes before the two calls below, as it resets the gesture. The eraser then already takes
    // what lies under the press.
    BeginDrag(view->page, point);
    if (kind == ToolKind::Eraser) BeginErasing(view->page, point);
    if (kind == ToolKind::FsSignDraw) HoldSignature();
}

void OnMove(int x, int y) {
    const ToolKind kind = Controller().toolKind;
    GestureState& gesture = Controller().gesture;
    const std::optional<PageView> view = ViewOfPage(gesture.page);
    if (!view) return;
    // The previous position is kept for the eraser, which works along the whole stretch between
    // two moves and would otherwise skip strokes in a quick one.
    const PdfPt point = view->OnPage(x, y), last = std::exchange(gesture.dragCurrent, point);
    if (kind == ToolKind::Eraser) return EraseAlong(last, point);
    // Points no more than half a unit from the last kept one are dropped: after (10, 10), a move
    // to (10.4, 10.5) adds nothing, one to (10.4, 10.6) does.
    if (GestureOf(kind) == Gesture::Freehand && AxisDistance(point, gesture.strokePoints.back()) > kSampleDistance)
        gesture.strokePoints.push_back(point);
    InvalidateDocumentArea();
}

void CreateMeasurable(const Created& shape) {
    // The step lives to the end of the function, so the shape and the scale kept for it both fall
    // within it. The scale is kept only if the shape was created.
    const UndoStep step(ToolKindName(shape.kind));
    if (CreateShape(ToolKindName(shape.kind), shape)) KeepScaleOf(shape);
}

void FinishDrag(ToolKind kind, int32_t page, PdfPt start, PdfPt end) {
    const PdfRect box = NormalizedBox(start, end);
    // Text boxes and callouts leave before EndOfUse, which follows here only on a shape that is
    // complete.
    if (kind == ToolKind::Textbox) return BeginTextbox(page, box);
    if (kind == ToolKind::Callout) return BeginCallout(page, start, end);
    const Created shape = ShapeFromDrag(kind, page, start, end);
    CreateMeasurable(shape);
    EndOfUse();
}

// A stroke over a scan leaves nothing, though the eye sees words there.
void SayWhatMarksScans(ToolKind kind, POINT from, POINT to) {
    const std::optional<PageView> view = ViewAtPoint(from.x, from.y);
    const bool isStroke = std::max(std::abs(to.x - from.x), std::abs(to.y - from.y)) > kSameSpotPixels;
    if (!view || !isStroke || !pages::IsPageUnread(view->page)) return;
    Inform(
        u"This page is a picture, without text that can be marked.\n\nArea Highlight marks a part of it. Or have "
        u"Recognize Text find its words first.",
        ToolKindName(kind));
}

// The shorter side of the box, so that a line running up the page is measured like a level one:
// 200 by 12 and 12 by 200 both give 12.
double HeightOf(const SelectionRect& line) {
    return std::min(line.Box().Width(), line.Box().Height());
}

// The height of the lines that most of the page's text has.
double UsualHeight(int32_t page) {
    std::vector<base::WeightedValue> heights;
    // Each height weighs as much as its line is long. Three lines of height 8 and length 20 weigh
    // 60 together, and a single one of height 12 and length 300 outweighs them, so the median is
    // 12.
    for (const SelectionRect& line : PageLineBoxes(ActiveDocument(), page))
        heights.push_back({HeightOf(line), std::max(line.Box().Width(), line.Box().Height())});
    return base::MedianOf(std::move(heights));
}

// A small number, or one of the signs that stand for one.
bool BeginsWithFootnoteMark(const SelectionRect& line) {
    constexpr size_t kMostDigits = 3;
    const float middle = (line.minY + line.maxY) / 2;
    const std::u16string text =
        TextBetween(ActiveDocument(), {line.page, line.minX, middle}, {line.page, line.maxX, middle});
    // Counts the leading digits. If the text has nothing else, the search finds no end, and the
    // length of the text is taken instead.
    const size_t digits = std::min(text.find_first_not_of(u"0123456789\u00B9\u00B2\u00B3\u2070\u2074\u2075\u2076\u2077"
                                                          u"\u2078\u2079"),
                                   text.size());
    // "12 See" has two leading digits and passes, "1998 was" has four and does not. Without a
    // digit the very first character has to be one of the signs, so empty text fails.
    return digits ? digits <= kMostDigits : text.find_first_of(u"*\u2020\u2021\u00A7") == 0;
}

// Who corrects a sentence that goes on in the next column, or on the next page, doesn't mean the footnotes in between.
std::vector<SelectionRect> WithoutFootnotes(std::vector<SelectionRect> lines) {
    constexpr double kSmaller = 0.92;  // than the text around
    for (size_t next = 1; next < lines.size(); ++next) {
        const SelectionRect &last = lines[next - 1], &line = lines[next];
        // Only a jump is of interest: to another page, or up to a line that lies wholly above the
        // last one, as at the top of the next column.
        if (line.page == last.page && line.minY < last.maxY) continue;
        const double least = kSmaller * UsualHeight(last.page);
        // From the jump back over the small lines at the end of the column. With a usual height of
        // 12 the limit is 11.04, so lines of 9 are passed and one of 12 stops the walk. Small
        // lines at the end of the whole selection stay, as no jump follows them.
        size_t first = next;
        while (first > 0 && lines[first - 1].page == last.page && HeightOf(lines[first - 1]) < least) --first;
        // Small print that doesn't begin with a mark is kept, as it may belong to the sentence.
        if (first == next || !BeginsWithFootnoteMark(lines[first])) continue;
        lines.erase(lines.begin() + static_cast<ptrdiff_t>(first), lines.begin() + static_cast<ptrdiff_t>(next));
        // The line after the jump has moved to this index. The loop goes on by comparing it with
        // its successor.
        next = first;
    }
    return lines;
}

// Whether a line stands alone at the upper or lower edge of its page's text.
bool IsAtEdge(const SelectionRect& line) {
    constexpr double kApart = 0.8;   // of its height
    constexpr size_t kFewLines = 4;  // as on slides, where all stand apart
    const double height = line.maxY - line.minY;
    bool isAbove = true, isBelow = true;
    if (PageLineBoxes(ActiveDocument(), line.page).size() <= kFewLines) return false;
    for (const SelectionRect& other : PageLineBoxes(ActiveDocument(), line.page)) {
        // Lines at the same height don't count against it, nor does the line itself, which is
        // among those listed.
        const bool isBeside = other.minY < line.maxY && other.maxY > line.minY;
        // The gap has to exceed 0.8 of the line's height: for a line from 700 to 710, all lines
        // below it must end under 692.
        isAbove &= isBeside || other.maxY < line.minY - kApart * height;
        isBelow &= isBeside || other.minY > line.maxY + kApart * height;
    }
    // A line in the middle is neither, and a page with a single row of text would make it both.
    // Neither case is an edge.
    return isAbove != isBelow;
}

// Nor the heads and feet, which stand at the same height on a page nearby: left and right pages may have their own.
std::vector<SelectionRect> WithoutHeads(std::vector<SelectionRect> lines) {
    // A selection whose first and last line are on one page is left whole.
    if (lines.empty() || lines.front().page == lines.back().page) return lines;
    const auto isHead = [](const SelectionRect& line) {
        constexpr double kSame = 1;  // points
        if (!IsAtEdge(line)) return false;
        // Two pages each way, so that a head used only on left or only on right pages still finds
        // its like.
        for (const int32_t step : {-2, -1, 1, 2}) {
            const int32_t page = line.page + step;
            if (page < 1 || page > PageCount()) continue;
            for (const SelectionRect& other : PageLineBoxes(ActiveDocument(), page)) {
                if (std::abs(other.minY - line.minY) < kSame && std::abs(other.maxY - line.maxY) < kSame &&
                    IsAtEdge(other))
                    return true;
            }
        }
        return false;
    };
    std::vector<SelectionRect> rest = lines;
    std::erase_if(rest, isHead);
    // If all the lines look like heads, they are kept, so that the stroke still marks something.
    return rest.empty() ? lines : rest;
}

// Marks what a stroke went over: it is selected meanwhile, line by line and from page to page.
void MarkSelection(ToolKind kind, POINT end) {
    std::vector<SelectionRect> lines = SelectionTextRects();
    // Heads and feet go first: a foot of usual height below the footnotes would stop the walk back
    // in WithoutFootnotes at once.
    if (kind == ToolKind::ReplaceText) lines = WithoutFootnotes(WithoutHeads(std::move(lines)));
    // The lines were copied out above, since the selection is only a means here and goes even when
    // nothing gets marked.
    ClearSelection();
    if (lines.empty()) return SayWhatMarksScans(kind, Controller().gesture.lastClick, end);
    if (MarkLines(kind, lines) && kind != ToolKind::ReplaceText) EndOfUse();
}

// A cloud is clicked corner by corner, or dragged open around what it is about.
bool DragCloudOpen(int x, int y) {
    GestureState& gesture = Controller().gesture;
    // Only the release after the first corner can open a cloud. Later ones belong to clicks that
    // add corners.
    const std::optional<PageView> view = gesture.strokePoints.size() == 1 ? ViewOfPage(gesture.page) : std::nullopt;
    if (!view || !gesture.collectingVertices) return false;
    const PdfRect box = NormalizedBox(gesture.strokePoints.front(), view->ToPage(x, y));
    // The shorter side counts, in pixels: at a zoom of 2, a box 1.5 units high is 3 pixels and
    // still a click. The first corner then stays, and the cloud goes on corner by corner.
    if (std::min(box.Width(), box.Height()) * view->Zoom() <= kClickPixels) return false;
    const std::array<PdfPt, 4> corners = CornersOf(box);
    gesture.strokePoints.assign(corners.begin(), corners.end());
    return FinishVertices();
}

bool OnRelease(int x, int y) {
    const ToolController& tools = Controller();
    const ToolKind kind = tools.toolKind;
    ToolsLog("OnRelease (%d,%d) down=%d kind=%d", x, y, tools.gesture.dragging, static_cast<int>(kind));
    if (kind == ToolKind::Cloud) {
        LetMouseGo();
        if (DragCloudOpen(x, y)) return true;
    }
    if (MarksText(kind)) {
        MarkSelection(kind, {x, y});
        return true;
    }
    if (!tools.gesture.dragging) return IsInDocumentArea(x, y);
    // A copy, because the reset clears the state to which the controller refers, and the points
    // are still needed below.
    const GestureState gesture = tools.gesture;
    ResetGesture();
    const std::optional<PageView> view = ViewOfPage(gesture.page);
    if (!view) return true;
    const PdfPt start = gesture.dragStart, end = view->OnPage(x, y);
    // The tiny surplus keeps a distance of exactly 3 pixels a click when the conversion to page
    // units and back rounds it up.
    const bool moved = AxisDistance(start, end) * view->Zoom() > kClickPixels + 1e-6;
    // Asked before the distance, so a press without movement also reaches FinishInk. The eraser
    // has done its work during the moves.
    if (GestureOf(kind) == Gesture::Freehand) {
        ToolsLog("OnRelease freehand kind=%d points=%zu", static_cast<int>(kind), gesture.strokePoints.size());
        if (kind != ToolKind::Eraser) FinishInk(kind, gesture.page, gesture.strokePoints);
    } else if (IsStampKind(kind)) {
        // The view may be rotated. The end is turned back about the start, the box is measured
        // upright, and the result is turned again to its place on the page.
        const tavro::Matrix turn = RotationAbout(start, ViewRotation());
        PlaceStamp(gesture.page, moved ? turn.Apply(StampBoxFromDrag(tools.stamp, start, turn.Inverted().Apply(end)))
                                       : StampBoxAt(gesture.page, tools.stamp, start));
    } else if (moved) {
        FinishDrag(kind, gesture.page, start, end);
    }
    return true;
}

}  // namespace

bool OnGestureMouse(const MouseInput& mouse) {
    const auto [x, y] = mouse.at;
    switch (mouse.action) {
        case MouseAction::Move:
            // With no gesture under way, a move only brings up the scale of the page below the
            // pointer and is reported as unused.
            if (!Controller().gesture.IsUnderWay()) {
                const std::optional<PageView> view =
                    IsMeasureKind(Controller().toolKind) ? ViewAtPoint(x, y) : std::nullopt;
                if (view) MeasureAsOn(view->page);
                return false;
            }
            if (Controller().gesture.dragging && !mouse.pressed) {  // it came up where nobody heard of it
                ResetGesture();
                return false;
            }
            OnMove(x, y);
            return Controller().gesture.dragging || IsInDocumentArea(x, y);
        case MouseAction::Press:
            if (!IsInDocumentArea(x, y)) return false;
            OnPress(x, y);
            return true;
        case MouseAction::Release:
            return OnRelease(x, y);
        default:
            return mouse.action == MouseAction::RightClick && FinishVertices();
    }
}

bool FinishVertices() {
    const ToolController& tools = Controller();
    if (!tools.gesture.collectingVertices) return false;
    Created shape = NewMeasurable(tools.toolKind, tools.gesture.page);
    shape.points = tools.gesture.strokePoints;
    ResetGesture();
    // A polygon needs three points and any other kind two. With fewer nothing is created, but the
    // gesture is over all the same and the tool's use ends.
    if (shape.points.size() >= (shape.type == tavro::kTypePolygon ? 3 : 2)) {
        CreateMeasurable(shape);
    }
    EndOfUse();
    return true;
}

void TakeBackLastCorner() {
    GestureState& gesture = Controller().gesture;
    if (!gesture.collectingVertices || gesture.strokePoints.size() < 2) return ResetGesture();
    gesture.strokePoints.pop_back();
    gesture.lastClickTick = 0;  // a click there again is no double click
    InvalidateDocumentArea();
}

bool IsOutlineClosed() {
    constexpr size_t kFewest = 4;  // a triangle and its end
    const GestureState& gesture = Controller().gesture;
    const std::vector<PdfPt>& points = gesture.strokePoints;
    // A polyline may return to its start without being finished, so it never counts as closed.
    const bool isOutline = gesture.collectingVertices && Controller().toolKind != ToolKind::PolyLine;
    if (!isOutline || points.size() < kFewest) return false;
    const std::optional<PageView> view = ViewOfPage(gesture.page);
    // At a zoom of 2, ends that are 2 units apart make 4 pixels and count as closed; 2.5 units
    // make 5 and don't.
    return view && AxisDistance(points.front(), points.back()) * view->Zoom() <= kSameSpotPixels;
}

void KeepClosedOutline() {
    if (IsOutlineClosed()) FinishVertices();
}

Created ShapeFromDrag(ToolKind kind, int32_t page, PdfPt start, PdfPt end) {
    Created shape = NewMeasurable(kind, page);
    const PdfRect box = NormalizedBox(start, end);
    if (shape.type == tavro::kTypeLine) {
        // A line keeps the order of its points, so its start stays where the press was. The box
        // used for the other shapes loses the direction of the drag.
        shape.points = {start, end};
    } else if (shape.shape == ShapeType::MarkupShape) {
        SetMarkupLines(shape, std::array<TextQuad, 1>{QuadOfBox(box)});
    } else {
        shape.rects = {box};
        RebuildFsMark(shape);
    }
    return shape;
}

PdfRect StampBoxFromDrag(const StampSpec& stamp, PdfPt start, PdfPt current) {
    if (stamp.width <= 0 || stamp.height <= 0) return {};
    const double dx = current.x - start.x, dy = current.y - start.y;
    // The larger ratio wins, so the box reaches the pointer on both axes. A stamp of 100 by 50
    // dragged by 50 and -50 has the ratios 0.5 and 1, and becomes 100 by 50. Very small drags stop
    // at a twentieth of its size.
    const double scale = std::max({kSmallestStampScale, std::abs(dx) / stamp.width, std::abs(dy) / stamp.height});
    // The signs choose the side of the start to which it grows. With no movement on an axis it
    // goes to the right, or down, where y decreases.
    return NormalizedBox(start, {start.x + scale * (dx < 0 ? -stamp.width : stamp.width),
                                 start.y + scale * (dy > 0 ? stamp.height : -stamp.height)});
}

}  // namespace rireriredor::tools
