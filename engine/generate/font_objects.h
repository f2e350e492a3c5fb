#pragma once

#include <cstdint>

#include "engine/document/document.h"
#include "engine/document/objects.h"

namespace tavro {

// The object number of a font's dictionary, from the font's index in the records. It is made when it is first asked for
// and brings the whole program, so that text can be drawn and read at once.
int32_t FontObject(TTavroPdfDoc& doc, int32_t font);
// For a saved file: of each program what the text needs, and what its glyphs mean.
void SubsetFonts(const TTavroPdfDoc& doc, ObjectChanges& changes);

}  // namespace tavro
