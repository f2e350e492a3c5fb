#pragma once

#include "app/annotwriters/document/annot_page.h"
#include "engine/api/annotations.h"

// What writing, reading and changing a shape leave to the stamps: all that concerns its StampSpec.
namespace rireriredor::tools {

// Makes the stamp annotation on the open page, in the shape's box. Returns its handle, or 0 with nothing left behind.
int32_t WriteStampShape(const AnnotPage& page, const Created& shape);
// Fills `stamp` and `text` of a stamp that the tools have placed.
void ReadStampShape(const AnnotPage& page, const tavro::TAnnotationInfo& info, Created& shape);
// Gives the annotation the look of a changed `stamp` or `text`.
bool RedrawStampShape(const AnnotPage& page, const Created& shape);

}  // namespace rireriredor::tools
