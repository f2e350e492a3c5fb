#pragma once

#include <string>
#include <vector>

#include "app/annotwriters/document/annot_page.h"
#include "app/annotwriters/geometry/shape_frames.h"

namespace rireriredor::tools {

// Where a text stands in a text box, whatever its case.
std::vector<PdfRect> FindTextInTextShape(const AnnotPage& page, const Created& shape, const std::u16string& text);

}  // namespace rireriredor::tools
