#include "engine/generate/replacement_fonts.h"

#include <algorithm>
#include <cmath>

#include "engine/document/records/font_records.h"
#include "engine/fonts/letter_shapes.h"
#include "engine/generate/document_fonts.h"
#include "engine/generate/font_objects.h"
#include "engine/generate/page_resources.h"
#include "platform/base/byte_order.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr char kPlainFamily[] = "Arial", kSerifFamily[] = "Times New Roman";

// The piece's font has a program, whose codes are CIDs of two bytes.
std::string UseGlyphs(TTavroPdfDoc& doc, const TextPiece& piece) {
    std::string bytes;
    for (const TextPiece::Glyph& glyph : piece.glyphs) base::AppendBigEndian(bytes, glyph.code, 2);
    MarkGlyphsUsed(doc, piece);
    return bytes;
}

// As TeX makes them, of fonts that have serifs mostly. Their glyphs are measured in dots.
bool IsOfBitmaps(const PageFont& font) {
    constexpr double kUsualUnit = 0.002;
    return font.AsType3() && std::abs(font.AsType3()->fontMatrix.a) > kUsualUnit;
}

// Its codes are shown without what moves glyphs from their places.
double ShownWidth(const TextPiece& piece) {
    double width = 0;
    for (const TextPiece::Glyph& glyph : piece.glyphs) width += glyph.width;
    return width;
}

// Of the families, the one most like a font, and its style.
FontFamilyStyle MostAlike(std::span<const std::string> families, const PageFont& like) {
    FontFamilyStyle style = like.Description().substituteStyle;
    const LetterShapes shapes = ShapesOf(like);
    const bool isKnown = std::ranges::count(families, style.family) && style.family != kPlainFamily;
    if (!isKnown || (style.family == kSerifFamily && shapes.hasSerifs)) {
        style.family = shapes.hasSerifs.value_or(IsOfBitmaps(like)) ? kSerifFamily : kPlainFamily;
    }
    style.bold = shapes.isBold.value_or(style.bold);
    return style;
}

// -1 when none of the families is there.
int32_t AddFont(TTavroPdfDoc& doc, std::span<const std::string> families, const FontFamilyStyle& style) {
    const auto add = [&](const std::string& family) { return AddFontByFamily(doc, family, style.bold, style.italic); };
    int32_t font = std::ranges::count(families, style.family) ? add(style.family) : -1;
    for (size_t i = 0; font < 0 && i < families.size(); ++i) font = add(families[i]);
    return font;
}

bool LacksGlyph(const TextPiece& piece) {
    return std::ranges::count(piece.glyphs, 0, &TextPiece::Glyph::code) > 0;
}

}  // namespace

bool EncodeForDocumentFont(TTavroPdfDoc& doc, const RunFont& font, std::u16string_view text, std::string& bytes) {
    std::vector<FontRecord>& records = doc.fonts->fonts;
    const auto record = std::ranges::find(records, font.tableObject, &FontRecord::object);
    if (!font.tableObject || record == records.end() || !record->HasProgram())
        return EncodeTextForFont(font, text, bytes);
    const TrueTypeFontInfo& program = doc.fonts->programs[static_cast<size_t>(record->programIndex)];
    TextPiece piece{.font = static_cast<int32_t>(record - records.begin())};
    for (size_t at = 0, start = 0; at < text.size(); start = at) {
        const uint16_t glyph = program.GlyphForCharacter(base::NextCodePoint(text, at));
        if (glyph == 0) return false;
        piece.glyphs.push_back({program.CidOfGlyph(glyph), 0, std::u16string(text.substr(start, at - start))});
    }
    bytes = UseGlyphs(doc, piece);
    return true;
}

bool EncodeInOtherFont(TTavroPdfDoc& doc, TTavroPdfPage& page, std::span<const std::string> families,
                       const RunFont& font, std::u16string_view text, std::vector<CodePiece>& codes) {
    const FontFamilyStyle style = MostAlike(families, *font.face);
    const int32_t other = AddFont(doc, families, style);
    if (other < 0) return false;
    const std::vector<TextPiece> pieces = CutIntoPieces(doc, text, other);
    if (std::ranges::any_of(pieces, LacksGlyph)) return false;
    const double scale = ScaleToMatch(*font.face, *SubstituteFont::For(style), text[0]);
    for (const TextPiece& piece : pieces) {
        std::string alias = ResourceName(doc, page, "Font", "F", FontObject(doc, piece.font));
        codes.push_back({.bytes = UseGlyphs(doc, piece),
                         .fontAlias = std::move(alias),
                         .scale = scale,
                         .width = ShownWidth(piece) * scale});
    }
    return true;
}

}  // namespace tavro
