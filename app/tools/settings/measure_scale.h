#pragma once

#include "app/annotwriters/records/shape.h"

// The scale at which one measures belongs to the document: plans differ. It is that of the last measurement or setting
// there, and the page's true size in a document without any.
namespace rireriredor::tools {

void UseScaleOfDocument();                           // for the current style, when a measuring tool is chosen
void KeepScaleForDocument();                         // after the current style got another one
Created NewMeasurable(ToolKind kind, int32_t page);  // a new shape in the current style, in the page's own units

}  // namespace rireriredor::tools
