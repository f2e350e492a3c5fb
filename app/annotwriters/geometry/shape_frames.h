#pragma once

#include <array>
#include <optional>

#include "app/annotwriters/geometry/shape_outline.h"
#include "app/annotwriters/records/shape.h"

// Where a shape is and where it can be taken hold of, and changing that in its record.
namespace rireriredor::tools {

// A shape's bounds and handles, and the parts of a drawn outline. A text box's rotation is not applied.
ShapeOutline ShapeOutlineOf(const Created& shape);
PdfRect ShapeBounds(const Created& shape);  // around its boxes, or without one around its points
bool IsMovableShape(const Created& shape);
bool IsResizableShape(const Created& shape);
bool LiesOnText(const Created& shape);  // a mark that means nothing elsewhere

// The boxes of what a click places: a note and an attachment hang from the point, a caret stands on it.
PdfRect NoteBox(PdfPt point, double scale = 1);
PdfRect AttachmentBox(PdfPt point, int32_t icon, double scale = 1);
PdfRect CaretBox(PdfPt point, int turns = 0);

// A piece of text, as it reads: top left, top right, bottom left, bottom right.
using TextQuad = std::array<PdfPt, 4>;
TextQuad QuadOfBox(const PdfRect& box);
void SetMarkupLines(Created& shape, std::span<const TextQuad> lines);
int TurnsOfText(const Created& markup);          // in quarters anticlockwise, where its last line ends
PdfRect CaretBehindText(const Created& markup);  // of a replaced text

// The corners of a text box, with its rotation applied.
std::array<PdfPt, 4> TextBoxCorners(const Created& shape);
PdfPt RotationHandlePoint(const Created& shape, double zoom);
PdfPt ToShapeFrame(const Created& shape, PdfPt point);  // where the point is when the box is turned back

PdfRect SeenBounds(const Created& shape);               // of a text, its box as it is turned
bool HasMovableTip(const Created& shape);               // a callout, whose box and tip are moved one by one
void MoveOnPage(Created& shape, double dx, double dy);  // what a callout points at stays
void KeepOnPage(Created& shape, const PdfRect& page);   // moves it, when a part of it lies beyond the edge
void OffsetShape(Created& shape, double dx, double dy);
// Takes every point and box from its place in `from` to the same place in `to`.
void StretchShape(Created& shape, const PdfRect& from, const PdfRect& to);
// The translation that turns one shape into the other; nothing when their geometry differs in more than that.
std::optional<PdfPt> OffsetBetween(const Created& before, const Created& after);
// Makes the points of a checkmark, a cross or a rounded rectangle from its box.
void RebuildFsMark(Created& shape);

}  // namespace rireriredor::tools
