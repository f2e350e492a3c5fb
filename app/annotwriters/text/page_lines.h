#pragma once

#include <span>
#include <string>
#include <vector>

#include "app/annotwriters/document/annot_page.h"
#include "app/annotwriters/geometry/shape_frames.h"

// The lines of a page's text, that of its text boxes included, in whatever direction they run.
namespace rireriredor::tools {

// Gives boxes around pieces of text the direction of their lines.
std::vector<TextQuad> TextQuadsOfBoxes(const AnnotPage& page, std::span<const PdfRect> boxes);
// Where a text stands in a text box, whatever its case.
std::vector<PdfRect> FindTextInTextShape(const AnnotPage& page, const Created& shape, const std::u16string& text);

}  // namespace rireriredor::tools
