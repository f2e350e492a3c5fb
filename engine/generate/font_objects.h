#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "engine/document/document.h"
#include "engine/document/objects.h"

namespace tavro {

// The object number of a font's dictionary, from the font's index in the records. It is made when it is first asked for
// and brings the whole program, so that text can be drawn and read at once.
int32_t FontObject(TTavroPdfDoc& doc, int32_t font);
// Text has been drawn with these codes of a CMap font, whose objects know only the codes that are in use.
void MarkGlyphsUsed(TTavroPdfDoc& doc, int32_t font, std::string_view codes);
// For a saved file: of each program what the text needs, and what its glyphs mean.
void SubsetFonts(const TTavroPdfDoc& doc, ObjectChanges& changes);

// The dictionary of an embedded font that stands in for a standard one; null when there is no program for that.
// `addObject` makes an object of its own out of a value and gives the reference.
IPtr<IPdfDict> TrueTypeSubstitute(const std::string& standardName, int32_t compression,
                                  const std::function<IPtr<IPdfObj>(const IPtr<IPdfObj>&)>& addObject);

}  // namespace tavro
