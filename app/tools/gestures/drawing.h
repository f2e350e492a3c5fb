#pragma once

#include "app/annotwriters/records/shape.h"
#include "app/shell/window/input.h"

// The gesture of the chosen tool: a click, a drag, one vertex after the other, or a stroke of the hand.
namespace rireriredor::tools {

bool OnGestureMouse(const MouseInput& mouse);  // whether it used it
bool FinishVertices();                         // whether any were being collected
void TakeBackLastCorner();                     // or all of the gesture, when it has no other

// Whether the last of the vertices lies on the first. The outline then looks finished, and lines may still go on.
bool IsOutlineClosed();
void KeepClosedOutline();  // before it would go with its tool

// The shape of a tool that is drawn by one drag.
Created ShapeFromDrag(ToolKind kind, int32_t page, PdfPt start, PdfPt end);
// A stamp keeps its proportions and grows from the press towards the pointer.
// Both points and the box as the view shows them: turned about `start`, so that the stamp is upright.
PdfRect StampBoxFromDrag(const StampSpec& stamp, PdfPt start, PdfPt current);

}  // namespace rireriredor::tools
