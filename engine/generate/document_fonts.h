#pragma once

#include <cstdint>
#include <string>

#include "engine/document/document.h"
#include "platform/base/system_fonts.h"

namespace tavro {

struct TrueTypeFontInfo;

// The fonts in which a document's new text is drawn. Fonts are named by their index in the records, from 0, or by their
// id, which is one more. Styles are kStyleBold and kStyleItalic together.

// Selects the font for the text that follows, by a family or a standard name: one of the standard 14 fonts when the
// program need not be embedded, else a font of the system, else one inside the engine. The font's id; -1 when there is
// none, which is reported and leaves the current font as it was; 0 when the document is not open.
int32_t SetFont(TTavroPdfDoc& doc, const std::string& name, int style, double size, bool embed);
// Selects the font of a file: TrueType, OpenType, the first font of a collection, or Type 1. 0 when it can't be used.
int32_t LoadFontFile(TTavroPdfDoc& doc, const std::string& path, double size);

// A .pfb or .pfa file, always as a new font. Nothing is reported.
int32_t AddType1Font(TTavroPdfDoc& doc, const std::string& path, double size);

// Selects a family for text that runs from the top down. Its id; 0 when there is no program for it.
int32_t SetVerticalFont(TTavroPdfDoc& doc, const std::string& family, int style, double size);
// Selects a font whose codes are those of a predefined CMap; 0 for any other CMap. The family need not be there: a
// reader then takes its own font for the character collection.
int32_t SetCMapFont(TTavroPdfDoc& doc, const std::string& family, const std::string& cmapName, double size, bool embed);

int32_t FindFontRecord(const TTavroPdfDoc& doc, std::string_view fontName);  // -1: none
void SetFontRecordSize(TTavroPdfDoc& doc, int32_t font, double size);        // unless the size is 0 or less
// FindSystemFontFile, asked once for each family and style.
const base::FontFile& FindFontFileCached(TTavroPdfDoc& doc, const std::string& family, int style);

// What follows adds fonts as they are needed, gives their index, and leaves the current font as it is.

int32_t AddStandardFont(TTavroPdfDoc& doc, const std::string& name);  // one of the 14, by its exact name
// A font with a program, from the system or inside the engine; -1 when the family is unknown.
int32_t AddFontByFamily(TTavroPdfDoc& doc, const std::string& family, bool bold, bool italic);
// The font for letters that the standard fonts lack.
int32_t EnsureDefaultFallbackFont(TTavroPdfDoc& doc);
// A face of a family; -1 when it isn't there or lacks the character.
int32_t TryFallbackFamily(TTavroPdfDoc& doc, const std::string& family, char32_t character, int style = 0);
// The font that draws a character in text of the current font: that font, the usual one for the script, the default
// fallback font, or any font of the system that has the character, all as bold and as slanted as the current font. The
// current font when there is none.
int32_t FallbackFontForScript(TTavroPdfDoc& doc, char32_t character);
// The font that draws a character in text of any font, as FallbackFontForScript finds it.
int32_t FontCoveringChar(TTavroPdfDoc& doc, char32_t character, int32_t font);

// How a face that its family lacks is made of another one when text is drawn: by a thin line around the glyphs, and by
// leaning them.
struct MadeUpStyle {
    bool bold = false, italic = false;
    MadeUpStyle() = default;
    explicit MadeUpStyle(const std::string& fontName);

    static constexpr double kLean = 0.2126, kBoldWidth = 1 / 30.0;  // parts of the size
};

bool IsVerticalFont(const TTavroPdfDoc& doc, int32_t font);
// Whether the font's program has the character. Standard and Type 1 fonts have no such program.
bool FontHasGlyph(const TTavroPdfDoc& doc, int32_t font, char32_t character);

// The /Flags of a font descriptor; the program may be null.
uint32_t DescriptorFlags(const std::string& name, const TrueTypeFontInfo* program);

struct DocumentFontDescription {
    std::string baseName, familyName, fullName, filePath;
    uint32_t descriptorFlags = 0;  // as a font descriptor has them
    bool hasProgram = false, embed = false;
};
bool ClassifyFontName(const TTavroPdfDoc& doc, int32_t id, DocumentFontDescription& description);

}  // namespace tavro
