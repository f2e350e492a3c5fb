#pragma once

#include <cstdint>

#include "engine/document/document.h"

namespace tavro {

// The object number of a font's dictionary, from the font's index in the records. It is made when it is first asked for
// and brings the whole program, so that text can be drawn and read at once.
int32_t FontObject(TTavroPdfDoc& doc, int32_t font);
// For a document that is about to be written: leaves of each program what the text needs, and says what its glyphs
// mean. Text can be drawn afterwards as before.
void SubsetFonts(TTavroPdfDoc& doc);

}  // namespace tavro
