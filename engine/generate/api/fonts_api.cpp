/*
 * Selects fonts for a document and reports on those it has. Selecting translates the caller's
 * packed style into the engine's bold and italic bits and keeps underlining in the drawing state.
 * Descriptions are handed out as raw pointers into strings that the document holds, so each new
 * description replaces the texts of the one before.
 */
#include "engine/api/fonts.h"

#include "engine/data/builtin_fonts.h"
#include "engine/document/api/api_frame.h"
#include "engine/document/records/drawing_state.h"
#include "engine/document/records/font_records.h"
#include "engine/document/records/handed_out.h"
#include "engine/fonts/system/substitute_font.h"
#include "engine/generate/document_fonts.h"
#include "platform/base/text.h"

namespace tavro {

int32_t SetFont(Handle document, const char16_t* name, uint32_t style, double size, int32_t embed) {
    constexpr uint32_t kSemiBold = 600;
    const uint32_t weight = style >> kFontWeightShift;
    // From 0x400000 on, the high bits hold a weight that alone decides, and the bold flag is
    // ignored: weight 700 is bold, 400 is not. Below that only the flag counts.
    const bool isBold = style < 0x400000 ? (style & kFontBold) != 0 : weight >= kSemiBold;
    const int bits = (isBold ? kStyleBold : 0) | (style & kFontItalic ? kStyleItalic : 0);
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        const int32_t font = SetFont(doc, base::EncodeUtf8(WideArgument(name)), bits, size, embed != 0);
        // Underlining is no part of the font, so it is stored apart, and every call sets it anew,
        // off as well as on.
        doc.drawing->underline = (style & kFontUnderline) != 0;
        return font;
    });
}

int32_t pdfFontCount(Handle document) {
    return ReadDocument(document,
                        [](const TTavroPdfDoc& doc) { return static_cast<int32_t>(doc.fonts->fonts.size()); });
}

int32_t pdfGetFontInfo(Handle document, int32_t font, TPdfFontInfo* info) {
    // The caller has to fill in structSize first. Any other size means a different layout, and
    // nothing is written then.
    if (!info || info->structSize != sizeof(TPdfFontInfo)) return 0;
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        *info = {};
        // Clearing the structure wiped its size too, so it is put back and the structure can be
        // used for the next call.
        info->structSize = sizeof(TPdfFontInfo);
        DocumentFontDescription description;
        if (!ClassifyFontName(doc, font, description)) return false;
        HandedOut& out = *doc.handedOut;
        // The description ends with this lambda, so its texts are copied into the document before
        // pointers to them are given out.
        out.fontBaseName = description.baseName;
        out.fontFamilyName = description.familyName;
        out.fontFullName = description.fullName;
        out.fontFilePath = description.filePath;
        info->flags = description.descriptorFlags;
        info->baseName = out.fontBaseName.c_str();
        info->familyName = out.fontFamilyName.c_str();
        info->fullName = out.fontFullName.c_str();
        // An empty path leaves the pointer null, whereas the three names always point to a text,
        // even an empty one.
        if (!out.fontFilePath.empty()) info->filePath = out.fontFilePath.c_str();
        info->type = description.hasProgram ? 1 : 3;
        info->isEmbedded = description.embed;
        return true;
    });
}

int32_t pdfSetUseBuiltinFonts(int32_t on) {
    SubstituteFont::UseBuiltinPrograms(on != 0);
    return -1;
}

}  // namespace tavro
