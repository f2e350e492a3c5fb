/*
 * Picks the cursor for a point by hit testing: a handle or shape under the pointer decides first,
 * then the chosen tool, and with neither the result is empty. A sizing handle is reduced to its
 * direction from the centre of the shape, which is combined with the rotation of text box and view
 * to select one of four double arrows.
 */
#include "app/tools/selecting/cursors.h"

#include <algorithm>

#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/geometry/shape_frames.h"
#include "app/chrome/cursors.h"
#include "app/shell/package.h"
#include "app/tools/controller/controller.h"
#include "app/tools/controller/page_view.h"
#include "app/tools/selecting/hit_test.h"

namespace rireriredor::tools {
namespace {

using enum ToolKind;

Cursor ToolCursor(ToolKind kind) {
    static constexpr struct {
        ToolKind kinds[4];
        Cursor cursor;
    } kCursors[] = {{{Typewriter, AddText, FsText, FsSignType}, Cursor::Typewriter},
                    {{Textbox, Callout}, Cursor::Textbox},
                    {{Highlight, AreaHighlight}, Cursor::Highlight},
                    {{Underline}, Cursor::Underline},
                    {{Strikeout}, Cursor::Strikeout},
                    {{Squiggly}, Cursor::Squiggly},
                    {{ReplaceText}, Cursor::ReplaceText},
                    {{InsertText}, Cursor::InsertText},
                    {{Note}, Cursor::Note},
                    {{FileAttachment}, Cursor::Attachment},
                    {{ToolKind::Rectangle, Oval, Arc}, Cursor::Frame},
                    {{Pencil, FsSignDraw}, Cursor::Pencil},
                    {{Eraser}, Cursor::Eraser}};
    if (kind == SelectAnnot) return Cursor::Arrow;
    for (const auto& row : kCursors) {
        if (std::ranges::count(row.kinds, kind)) return row.cursor;
    }
    // A tool without a row of its own gets the crosshair.
    return Cursor::Crosshair;
}

// Where a handle lies from the centre of its shape, as if the shape were a square.
PdfPt DirectionOf(const Created& shape, int handle) {
    constexpr PdfPt kEdges[] = {{-1, 0}, {1, 0}, {0, 1}, {0, -1}};
    // The table follows the edge codes from LeftEdge on, with y pointing up. Corners of a text box
    // go on to the frame's handles below.
    if (IsTextKind(shape.kind) && handle >= LeftEdge) return kEdges[handle - LeftEdge];
    const ShapeOutline frame = ShapeOutlineOf(shape);
    // Mapping the bounds to -1..1 keeps corners diagonal: the top right corner of a 200 by 20 box
    // gives (1, 1), where its true direction would look almost level.
    return StretchMatrix(frame.bounds, {-1, -1, 1, 1}).Apply(frame.handles[static_cast<size_t>(handle)]);
}

Cursor ResizeCursor(const Created& shape, int handle) {
    constexpr Cursor kCursors[] = {Cursor::SizeWestEast, Cursor::SizeNorthEast, Cursor::SizeNorthSouth,
                                   Cursor::SizeNorthWest};
    const PdfPt direction = DirectionOf(shape, handle);
    // The pointer is seen on the screen, so the view's rotation counts as well as the text box's
    // own; other kinds count as unturned.
    const double rotation = (IsTextKind(shape.kind) ? shape.style.rotation : 0) - ViewRotation();
    return kCursors[ResizeCursorIndex(direction.x, direction.y, rotation)];
}

Cursor CursorOver(const Created& shape, int handle) {
    // The special codes are sorted out before the test for zero and above, which stands for
    // corners, edges and frame handles.
    if (handle == RotateHandle) return Cursor::Rotate;
    if (handle == TipHandle) return Cursor::Move;
    if (handle >= 0) return ResizeCursor(shape, handle);
    const bool isHeld = IsSelected(shape) || (Controller().toolKind == SelectAnnot && IsInMultiSelection(shape));
    return isHeld && !shape.locked ? Cursor::Move : Cursor::Arrow;
}

}  // namespace

std::optional<Cursor> CursorAt(POINT at) {
    // The qualified call asks another namespace: when a tool is active only there, the choice is
    // not made here.
    if (!IsToolActive() && features::IsToolActive()) return std::nullopt;
    const ToolController& tools = Controller();
    // While drawing, view stays empty, so only handles of the selected shape can replace the
    // tool's cursor.
    const bool isDrawing = tools.toolKind != None && tools.toolKind != SelectAnnot;
    // A mere move of the pointer is no reason to wait for a page's annotations.
    const std::optional<PageView> view = isDrawing ? std::nullopt : ViewAtPoint(at.x, at.y);
    const bool looksForShapes = view && AreShapesAtHand(view->page);
    const ShapeHit hit = looksForShapes ? HitShapes(at.x, at.y) : HitSelectedHandle(at.x, at.y);
    if (!hit.shape && !IsToolActive()) return std::nullopt;
    return hit.shape ? CursorOver(*hit.shape, hit.handle) : ToolCursor(tools.toolKind);
}

}  // namespace rireriredor::tools
