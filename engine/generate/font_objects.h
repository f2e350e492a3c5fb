#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "engine/document/document.h"
#include "engine/document/objects.h"
#include "engine/generate/text_pieces.h"

namespace tavro {

// The object number of a font's dictionary, from the font's index in the records. It is made when it is first asked for
// and brings the whole program, so that text can be drawn and read at once.
int32_t FontObject(TTavroPdfDoc& doc, int32_t font);
// The piece has been drawn: its glyphs belong into the saved font, and read as their text from now on.
void MarkGlyphsUsed(TTavroPdfDoc& doc, const TextPiece& piece);
// Cuts the programs for a saved file down to what the text needs, and says what their glyphs mean.
void SubsetFonts(const TTavroPdfDoc& doc, ObjectChanges& changes);

// One of the standard 14 fonts without a program, in the encoding that the stand-ins are cut for.
bool IsPlainStandardFont(const ObjectSource& from, const IPtr<IPdfDict>& font);
// The dictionary of an embedded font that stands in for a standard one; null when there is no program for that.
// `addObject` makes an object of its own out of a value and gives the reference.
IPtr<IPdfDict> TrueTypeSubstitute(const std::string& standardName, int32_t compression,
                                  const std::function<IPtr<IPdfObj>(const IPtr<IPdfObj>&)>& addObject);

}  // namespace tavro
