#pragma once

#include <cstdint>

#include "engine/api/geometry.h"
#include "engine/api/handles.h"

// Annotations apart from their pages: hidden in the pictures, or shown while they are dragged.
namespace tavro {

// Leaves all annotations that carry a remark out of the pictures, or no longer; fields and links stay. Nothing of that
// is saved.
int32_t pdfHideComments(Handle document, int32_t hidden);
// Whether pdfHideComments hides anything on the page; on any page for 0.
int32_t pdfHasHiddenComments(Handle document, int32_t page);
// Whether the page has comments that are seen, and that their own flags keep from the paper.
int32_t pdfHasCommentsOffPaper(Handle document, int32_t page);

// Leaves an annotation out of the pictures of its page, or no longer. Nothing of that is saved or printed.
int32_t pdfLiftAnnot(Handle document, int32_t annotation, int32_t lifted);
// Draws an annotation over opaque pixels as it would be drawn over its page: blue, green, red and one more byte each,
// rows from the top without padding. 0 when there is nothing to see.
int32_t pdfDrawAnnot(Handle document, int32_t annotation, const Matrix& userToPixels, void* pixels, int32_t width,
                     int32_t height);

}  // namespace tavro
