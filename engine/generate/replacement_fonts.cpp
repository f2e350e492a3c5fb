#include "engine/generate/replacement_fonts.h"

#include <algorithm>

#include "engine/document/records/font_records.h"
#include "engine/fonts/serifs.h"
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

// Its codes are shown without what moves the glyphs of composed text.
double ShownWidth(const TextPiece& piece) {
    double width = 0;
    for (const TextPiece::Glyph& glyph : piece.glyphs) width += glyph.width;
    return piece.composed.empty() ? piece.Width(1) : width;
}

// -1 when none of the families is there.
int32_t MostAlike(TTavroPdfDoc& doc, std::span<const std::string> families, const PageFont& like) {
    const FontFamilyStyle& style = like.Description().substituteStyle;
    const auto add = [&](const std::string& family) { return AddFontByFamily(doc, family, style.bold, style.italic); };
    std::string nearest = style.family;
    if (!std::ranges::count(families, nearest) || nearest == kPlainFamily) {
        nearest = HasSerifs(like) ? kSerifFamily : kPlainFamily;
    }
    int32_t font = std::ranges::count(families, nearest) ? add(nearest) : -1;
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
    TextPiece piece{static_cast<int32_t>(record - records.begin()), {}};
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
    const int32_t other = MostAlike(doc, families, *font.face);
    if (other < 0) return false;
    const std::vector<TextPiece> pieces = CutIntoPieces(doc, text, other);
    if (std::ranges::any_of(pieces, LacksGlyph)) return false;
    for (const TextPiece& piece : pieces) {
        std::string alias = ResourceName(doc, page, "Font", "F", FontObject(doc, piece.font));
        codes.push_back({.bytes = UseGlyphs(doc, piece), .fontAlias = std::move(alias), .width = ShownWidth(piece)});
    }
    return true;
}

}  // namespace tavro
