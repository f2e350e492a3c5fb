#pragma once

#include <cstdint>

#include "engine/api/annotations.h"
#include "engine/document/document.h"
#include "engine/document/records/annotation_records.h"

namespace tavro {

// An annotation with all that belongs to it, for any document. Null for a widget or a pop-up.
AnnotCopy CopyAnnot(TTavroPdfDoc& doc, AnnotRecord& annot);
// Puts a copied annotation on a page, and gives its handle. One that is moved keeps its name.
int32_t PasteAnnot(TTavroPdfDoc& doc, const CopiedAnnot& copy, TTavroPdfPage& page, Point corner, bool isMoved);

}  // namespace tavro
