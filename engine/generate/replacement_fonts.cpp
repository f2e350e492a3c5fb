#include "engine/generate/replacement_fonts.h"

#include <algorithm>
#include <cmath>

#include "engine/document/records/font_records.h"
#include "engine/fonts/font_family.h"
#include "engine/fonts/letter_shapes.h"
#include "engine/generate/document_fonts.h"
#include "engine/generate/font_objects.h"
#include "engine/generate/page_resources.h"
#include "platform/base/byte_order.h"
#include "platform/base/system_fonts.h"
#include "platform/base/text.h"
#include "platform/base/text_direction.h"
#include "platform/base/text_shaping.h"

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

// What shows a piece in its font, which is `scale` times as large as that of the text around. Lengths are given in
// parts of that text's size, `em` of which its own letters are high.
void AppendCodes(TTavroPdfDoc& doc, const TextPiece& piece, const std::string& alias, double scale, double em,
                 std::vector<CodePiece>& codes) {
    constexpr double kNothing = 5e-5;
    const size_t first = codes.size();
    double at = 0, place = 0;  // where the next glyph would be drawn, and where it belongs
    const auto moveTo = [&](double wanted) {
        if (std::abs(wanted - at) < kNothing) return;
        if (codes.size() == first) codes.push_back({.fontAlias = alias, .scale = scale});
        codes.back().number += 1000 * (at - wanted) * scale * em;
        at = wanted;
    };
    for (const TextPiece::Glyph& glyph : piece.glyphs) {
        moveTo(place + glyph.x);
        const double rise = glyph.y * scale;
        if (codes.size() == first || codes.back().number != 0 || codes.back().rise != rise)
            codes.push_back({.fontAlias = alias, .scale = scale, .rise = rise});
        base::AppendBigEndian(codes.back().bytes, glyph.code, 2);
        codes.back().width += glyph.width * scale;
        at += glyph.width;
        place += glyph.advance;
    }
    moveTo(place);
    if (!piece.composed.empty()) {
        codes[first].actualText = piece.composed;
        codes.back().endsActualText = true;
    }
    MarkGlyphsUsed(doc, piece);
}

// The family that is most like a font, and its style.
FontFamilyStyle MostAlike(std::span<const std::string> families, const PageFont& like) {
    FontFamilyStyle style = like.Description().substituteStyle;
    const PageFont::LetterLook& letters = like.LookOfLetters();
    const bool isKnown = std::ranges::count(families, style.family) && style.family != kPlainFamily;
    if (!isKnown || (style.family == kSerifFamily && letters.hasSerifs)) {
        style.family = letters.hasSerifs.value_or(false) ? kSerifFamily : kPlainFamily;
    }
    // The stems of typewriter letters are thin, also of bold ones.
    if (!letters.isFixedPitch || !style.bold) style.bold = letters.isBold.value_or(style.bold);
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

bool HasAll(TTavroPdfDoc& doc, int32_t font, std::u16string_view word) {
    for (size_t at = 0; at < word.size();) {
        const char32_t character = base::NextCodePoint(word, at);
        const bool isJoinerOrMark = character >= 0x200C && character <= 0x200F;
        if (!isJoinerOrMark && !FontHasGlyph(doc, font, character)) return false;
    }
    return true;
}

// The font's own family, if it is there and has all of a word; else -1.
int32_t FontOfSameFamily(TTavroPdfDoc& doc, const PageFont& like, std::u16string_view word) {
    const FontFamilyLook look = FamilyOfFont(like);
    const std::string family = base::EncodeUtf8(look.family);
    if (!base::FindSystemFont(family, look.isBold, look.isItalic, true)) return -1;
    const int32_t font = AddFontByFamily(doc, family, look.isBold, look.isItalic);
    return font >= 0 && HasAll(doc, font, word) ? font : -1;
}

// A font that has any of the letters of a word, and all others; -1 when there is none.
int32_t FontForWhole(TTavroPdfDoc& doc, std::u16string_view word, int32_t usual) {
    for (size_t at = 0; at < word.size();) {
        const int32_t font = FontCoveringChar(doc, base::NextCodePoint(word, at), usual);
        if (HasAll(doc, font, word)) return font;
    }
    return -1;
}

bool IsReordered(std::u16string_view word) {
    return base::FirstScriptPart(word).isReordered;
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
    // Letters that join or change places come as whole words.
    const bool isReordered = IsReordered(text), isWhole = isReordered || base::MayRunRightToLeft(text);
    const int32_t own = isWhole ? FontOfSameFamily(doc, *font.face, text) : -1;
    int32_t other = own >= 0 ? own : AddFont(doc, families, style);
    if (isReordered && own < 0 && other >= 0) other = FontForWhole(doc, text, other);
    if (other < 0) return false;
    const std::vector<TextPiece> pieces = CutIntoPieces(doc, text, other);
    if (std::ranges::any_of(pieces, LacksGlyph)) return false;
    const double scale = isReordered || own >= 0 ? 1 : ScaleToMatch(*font.face, *SubstituteFont::For(style), text[0]);
    for (const TextPiece& piece : pieces) {
        const std::string alias = ResourceName(doc, page, "Font", "F", FontObject(doc, piece.font));
        AppendCodes(doc, piece, alias, scale, font.em, codes);
    }
    return true;
}

}  // namespace tavro
