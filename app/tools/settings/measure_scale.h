#pragma once

#include <optional>

#include "app/annotwriters/records/shape.h"

// The sheets of a set of plans have scales of their own: a page is measured as its last measurement was. Where it has
// none, the scale counts that was used last in the document, and in a document without any the page's true size.
namespace rireriredor::tools {

void UseScaleOf(int32_t page);  // for the current style
void KeepScaleOf(const Created& shape);
// Called after the user has chosen a scale for what is selected, or else for what he measures next, wherever that is.
void KeepScaleChosenFor(const std::optional<Created>& selected);
void ForgetChosenScale();  // for what he measures next
Created NewMeasurable(
    ToolKind kind, int32_t page);  // a new shape in the current style, in the page's own units and upright in the view

}  // namespace rireriredor::tools
