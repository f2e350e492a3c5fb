#pragma once

#include "engine/content/operators/optional_content.h"
#include "engine/document/document.h"

namespace tavro {

// Puts the content of the form XObject that shows text at a point into the page's own, so that the text can be edited.
// Other places that show the form keep it. False when no form has text there, and where the page would look different
// or lose its tags. Text of annotations is none of the page.
bool UnfoldFormAt(TTavroPdfDoc& doc, TTavroPdfPage& page, const OptionalContent& layers, Point point);

}  // namespace tavro
