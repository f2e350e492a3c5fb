#pragma once

#include <cstdint>

#include "engine/api/handles.h"

// The fonts of new text.
namespace tavro {

constexpr uint32_t kFontItalic = 1, kFontBold = 2, kFontUnderline = 4;
constexpr uint32_t kFontWeightShift = 20;  // 400 and 700 stand here; kFontBold then says nothing

// Selects a font for the text that follows. With `embed` its program goes into the file, else one of the standard fonts
// will do. Its id, from 1; -1 when there is no such font, which is reported; 0 when no document is open.
int32_t SetFont(Handle document, const char16_t* name, uint32_t style, double size, int32_t embed);

struct TPdfFontInfo {
    uint32_t structSize;  // 432, set by the caller
    uint32_t flags;       // as a font descriptor has them
    const char* baseName;
    const char* familyName;
    const char* fullName;
    const char* filePath;  // null for a font that came from no file
    int32_t type;          // 1 TrueType or OpenType, 3 any other
    int32_t isEmbedded;    // 0 or 1
    uint8_t reserved[384];
};
static_assert(sizeof(TPdfFontInfo) == 432);
int32_t pdfFontCount(Handle document);
int32_t pdfGetFontInfo(Handle document, int32_t font, TPdfFontInfo* info);  // by its id, from 1

// Whether text in fonts that a file does not bring along is drawn with the programs inside the engine, as it is unless
// this says otherwise, or with those of the system. For the whole engine; set it before anything is drawn.
int32_t pdfSetUseBuiltinFonts(int32_t on);

}  // namespace tavro
