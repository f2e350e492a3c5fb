#pragma once

#include <cstdint>
#include <string>

#include "engine/document/document.h"

namespace tavro {

// The fonts in which a document's new text is drawn. Fonts are named by their index in the records, from 0, or by their
// id, which is one more. Styles are kStyleBold and kStyleItalic together.

// Selects the font for the text that follows, by a family or a standard name: one of the standard 14 fonts when the
// program need not be embedded, else a font of the system, else one inside the engine. The font's id; -1 when there is
// none, which is reported and leaves the current font as it was; 0 when the document is not open.
int32_t SetFont(TTavroPdfDoc& doc, const std::string& name, int style, double size, bool embed);
// The same with a font file: TrueType, OpenType, the first font of a collection, or Type 1. 0 when it can't be used.
int32_t LoadFontFile(TTavroPdfDoc& doc, const std::string& path, double size);

// The index of a font with a program, from the system or inside the engine; -1 when the family is unknown. The current
// font stays.
int32_t AddFontByFamily(TTavroPdfDoc& doc, const std::string& family, int style);

// Whether the font's program has the character. Standard and Type 1 fonts have no such program.
bool FontHasGlyph(const TTavroPdfDoc& doc, int32_t font, char16_t character);
// The font that draws a character in text of this font: itself, a common font, or any font of the system that has the
// character. The font itself when there is none.
int32_t FontCoveringChar(TTavroPdfDoc& doc, char16_t character, int32_t font);

struct DocumentFontDescription {
    std::string baseName, familyName, fullName, filePath;
    uint32_t descriptorFlags = 0;  // as a font descriptor has them
    bool hasProgram = false, embed = false;
};
bool DescribeFont(const TTavroPdfDoc& doc, int32_t font, DocumentFontDescription& description);

}  // namespace tavro
