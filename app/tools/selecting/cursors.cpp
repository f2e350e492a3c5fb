#include "app/tools/selecting/cursors.h"

#include <algorithm>

#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/geometry/shape_frames.h"
#include "app/chrome/cursors.h"
#include "app/shell/package.h"
#include "app/tools/controller/controller.h"
#include "app/tools/selecting/hit_test.h"

namespace rireriredor::tools {
namespace {

using enum ToolKind;

HCURSOR ToolCursor(ToolKind kind) {
    static constexpr struct {
        ToolKind kinds[4];
        int cursor, fallback;
    } kCursors[] = {{{Typewriter, AddText, FsText, FsSignType}, kTypewriterCursor, IDC_IBEAM},
                    {{Textbox, Callout}, kTextboxCursor, IDC_IBEAM},
                    {{Highlight, AreaHighlight}, kHighlightCursor, IDC_IBEAM},
                    {{Underline}, kUnderlineCursor, IDC_IBEAM},
                    {{Strikeout}, kStrikeoutCursor, IDC_IBEAM},
                    {{Squiggly}, kSquigglyCursor, IDC_IBEAM},
                    {{ReplaceText}, kReplaceTextCursor, IDC_IBEAM},
                    {{InsertText}, kInsertTextCursor, IDC_IBEAM},
                    {{Note}, kNoteCursor, IDC_CROSS},
                    {{FileAttachment}, kAttachmentCursor, IDC_CROSS},
                    {{ToolKind::Rectangle, Oval, Arc}, kFrameCursor, IDC_CROSS},
                    {{Pencil, FsSignDraw}, kPencilCursor, IDC_CROSS},
                    {{Eraser}, kEraserCursor, IDC_CROSS}};
    if (kind == SelectAnnot) return LoadCursorW(nullptr, IDC_ARROW);
    for (const auto& row : kCursors) {
        if (std::ranges::count(row.kinds, kind)) return LoadAppCursorOr(row.cursor, row.fallback);
    }
    return LoadAppCursorOr(kCrosshairCursor, IDC_CROSS);
}

// Where a handle lies from the centre of its shape, as if the shape were a square.
PdfPt DirectionOf(const Created& shape, int handle) {
    constexpr PdfPt kEdges[] = {{-1, 0}, {1, 0}, {0, 1}, {0, -1}};
    if (IsTextKind(shape.kind) && handle >= LeftEdge) return kEdges[handle - LeftEdge];
    const ShapeOutline frame = ShapeOutlineOf(shape);
    return StretchMatrix(frame.bounds, {-1, -1, 1, 1}).Apply(frame.handles[static_cast<size_t>(handle)]);
}

HCURSOR ResizeCursor(const Created& shape, int handle) {
    constexpr struct {
        int cursor, fallback;
    } kCursors[] = {{kSizeWestEastCursor, IDC_SIZEWE},
                    {kSizeNorthEastCursor, IDC_SIZENESW},
                    {kSizeNorthSouthCursor, IDC_SIZENS},
                    {kSizeNorthWestCursor, IDC_SIZENWSE}};
    const PdfPt direction = DirectionOf(shape, handle);
    const double rotation = (IsTextKind(shape.kind) ? shape.style.rotation : 0) - ViewRotation();
    const auto& [cursor, fallback] = kCursors[ResizeCursorIndex(direction.x, direction.y, rotation)];
    return LoadAppCursorOr(cursor, fallback);
}

HCURSOR CursorOver(const Created& shape, int handle) {
    if (handle == RotateHandle) return LoadAppCursorOr(kRotateCursor, IDC_HAND);
    if (handle >= 0) return ResizeCursor(shape, handle);
    const bool isHeld = IsSelected(shape) || (Controller().toolKind == SelectAnnot && IsInMultiSelection(shape));
    return isHeld ? LoadAppCursorOr(kMoveCursor, IDC_SIZEALL) : LoadCursorW(nullptr, IDC_ARROW);
}

}  // namespace

bool OnSetCursor(int x, int y) {
    const ToolController& tools = Controller();
    const bool looksForShapes = tools.toolKind == None || tools.toolKind == SelectAnnot || tools.selected;
    const ShapeHit hit = looksForShapes ? HitShapes(x, y) : ShapeHit{};
    if (!hit.shape && !IsToolActive()) return false;
    SetCursor(hit.shape ? CursorOver(*hit.shape, hit.handle) : ToolCursor(tools.toolKind));
    return true;
}

}  // namespace rireriredor::tools
