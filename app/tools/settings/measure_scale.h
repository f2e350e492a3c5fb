#pragma once

#include "app/annotwriters/records/shape.h"

// The sheets of a set of plans have scales of their own: on each page that one counts which was set there last, or else
// that of its last measurement. Where it has none, the scale counts that was used last in the document, and in a
// document without any the page's true size.
namespace rireriredor::tools {

void UseScaleOf(int32_t page);  // for the current style
// Called in the UndoStep that has measured a shape, or given it this scale.
void KeepScaleOf(const Created& shape);
// Called after the user has chosen a scale for what he measures next, wherever that is.
void KeepScaleForNextShape();
void ForgetChosenScale();  // for what he measures next
Created NewMeasurable(
    ToolKind kind, int32_t page);  // a new shape in the current style, in the page's own units and upright in the view

}  // namespace rireriredor::tools
