#include "engine/generate/text_pieces.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <span>
#include <unordered_map>

#include "engine/content/reading/characters.h"
#include "engine/cos/number_format.h"
#include "engine/document/records/font_records.h"
#include "engine/fonts/cmap/to_unicode.h"
#include "engine/fonts/encoding/glyph_encodings.h"
#include "engine/fonts/encoding/glyph_names.h"
#include "engine/fonts/sfnt/arabic_shaping.h"
#include "engine/fonts/system/standard_fonts.h"
#include "engine/generate/document_fonts.h"
#include "platform/base/byte_order.h"
#include "platform/base/text.h"
#include "platform/base/text_shaping.h"

namespace tavro {
namespace {

enum class Direction { Neutral, LeftToRight, RightToLeft };

bool IsDigit(char16_t c) {
    return (c >= '0' && c <= '9') || (c >= 0x660 && c < 0x66A) || (c >= 0x6F0 && c < 0x6FA);
}

Direction DirectionOf(char16_t c) {
    if (IsDigit(c) || c == 0x200E) return Direction::LeftToRight;
    if (c == 0x200F) return Direction::RightToLeft;
    if ((c >= 0x590 && c < 0x900) || (c >= 0xFB1D && c < 0xFE00) || (c >= 0xFE70 && c < 0xFEFF)) {
        return Direction::RightToLeft;
    }
    const bool isSign = c < '0' || (c > '9' && c < 'A') || (c > 'Z' && c < 'a') || (c > 'z' && c < 0xC0);
    return isSign || (c >= 0x2000 && c < 0x2070) ? Direction::Neutral : Direction::LeftToRight;
}

// A bracket opens to the other side in text from right to left.
char16_t Mirrored(char16_t c) {
    constexpr std::u16string_view kPairs = u"()[]{}<>\u00AB\u00BB";
    const size_t place = kPairs.find(c);
    return place == kPairs.npos ? c : kPairs[place ^ 1];
}

struct DirectedRun {
    std::u16string text;
    bool rightToLeft;
};

// Signs and blanks go with the text around them, or between two directions with that of the line, which is the one of
// its first letter.
std::vector<DirectedRun> RunsInOrder(std::u16string_view text) {
    const bool lineRightToLeft = RunsRightToLeft(text);
    std::vector<DirectedRun> runs;
    size_t start = 0;
    while (start < text.size()) {
        const auto isNeutral = [&](size_t i) { return DirectionOf(text[i]) == Direction::Neutral; };
        size_t lead = start;
        while (lead < text.size() && isNeutral(lead)) ++lead;
        const bool rightToLeft =
            lead < text.size() ? DirectionOf(text[lead]) == Direction::RightToLeft : lineRightToLeft;
        size_t end = lead, next = lead;
        while (next < text.size() &&
               (isNeutral(next) || (DirectionOf(text[next]) == Direction::RightToLeft) == rightToLeft)) {
            if (!isNeutral(next++)) end = next;
        }
        if (rightToLeft == lineRightToLeft) end = next;
        runs.push_back({std::u16string(text.substr(start, end - start)), rightToLeft});
        std::u16string& run = runs.back().text;
        if (rightToLeft) std::transform(run.begin(), run.end(), run.begin(), Mirrored);
        start = end;
    }
    if (lineRightToLeft) std::reverse(runs.begin(), runs.end());
    return runs;
}

// Characters that steer joining, direction or the shape of the one before them, and show nothing themselves.
bool IsFormatCharacter(char32_t c) {
    return (c >= 0x200B && c <= 0x200F) || (c >= 0x202A && c <= 0x202E) || c == 0x2060 ||
           (c >= 0xFE00 && c <= 0xFE0F) || c == 0xFEFF;
}

using CodeByChar = std::unordered_map<char32_t, uint8_t>;

template <class Names>
CodeByChar CodesOf(const Names& names) {
    CodeByChar codes;
    for (size_t code = 0; code < 256; ++code) {
        const uint32_t character = GlyphNameToUnicode(names[code]);
        const uint32_t dingbat = character ? character : DingbatToUnicode(names[code]);
        if (dingbat) codes.try_emplace(dingbat, static_cast<uint8_t>(code));
    }
    return codes;
}

// How a font with codes of one byte takes its text.
struct ByteFont {
    CodeByChar codes;
    std::array<double, 256> advances{};
};

ByteFont Type1ByteFont(const Type1FontInfo& info) {
    ByteFont result{CodesOf(info.encoding), {}};
    for (size_t i = 0; i < 256; ++i) result.advances[i] = std::max(info.widths[i], 0) / 1000.0;
    return result;
}

const ByteFont& StandardByteFont(StandardFace face) {
    static const auto all = [] {
        std::array<ByteFont, static_cast<size_t>(StandardFace::ZapfDingbats) + 1> fonts;
        for (size_t i = 0; i < fonts.size(); ++i) {
            const auto each = static_cast<StandardFace>(i);
            const NamedEncoding encoding = each == StandardFace::Symbol         ? NamedEncoding::Symbol
                                           : each == StandardFace::ZapfDingbats ? NamedEncoding::ZapfDingbats
                                                                                : NamedEncoding::WinAnsi;
            fonts[i].codes = CodesOf(NamesOfEncoding(encoding));
            for (size_t code = 0; code < 256; ++code) {
                fonts[i].advances[code] = StandardFontWidth(each, static_cast<uint8_t>(code)) / 1000.0;
            }
        }
        return fonts;
    }();
    return all[static_cast<size_t>(face)];
}

std::vector<TextPiece::Glyph> ByteGlyphs(const ByteFont& font, std::u16string_view text) {
    std::vector<TextPiece::Glyph> glyphs;
    for (size_t end = 0; end < text.size();) {
        const size_t start = end;
        const char32_t character = base::NextCodePoint(text, end);
        if (IsFormatCharacter(character)) continue;
        const auto code = font.codes.find(character);
        const uint8_t byte = code == font.codes.end() ? uint8_t{'?'} : code->second;
        glyphs.push_back({byte, font.advances[byte], std::u16string(text.substr(start, end - start))});
    }
    return glyphs;
}

// Gives each glyph the character that it stands for by itself, and the first of the others what is left.
void ShareText(const TrueTypeFontInfo& program, std::u16string_view text, std::span<RunGlyph> glyphs) {
    std::u16string left;
    for (size_t start = 0, end = 0; end < text.size(); start = end) {
        const uint16_t plain = program.GlyphForCharacter(base::NextCodePoint(text, end));
        const auto own = std::ranges::find_if(
            glyphs, [&](const RunGlyph& each) { return each.glyph == plain && each.text.empty(); });
        (own == glyphs.end() ? left : own->text) += text.substr(start, end - start);
    }
    const auto first = std::ranges::find_if(glyphs, [](const RunGlyph& each) { return each.text.empty(); });
    (first == glyphs.end() ? glyphs.front() : *first).text += left;
}

std::vector<TextPiece::Glyph> ComposedGlyphs(const TrueTypeFontInfo& program, std::u16string_view text) {
    const std::vector<base::ComposedGlyph> composed = base::ComposeText(program.fontData, text);
    GlyphRun run;
    for (const base::ComposedGlyph& each : composed) run.push_back({each.glyph, 0, {}});
    for (size_t first = 0, next = 0; first < composed.size(); first = next) {
        while (next < composed.size() && composed[next].start == composed[first].start) ++next;
        const size_t start = composed[first].start, end = next < composed.size() ? composed[next].start : text.size();
        ShareText(program, text.substr(start, end - start), std::span(run).subspan(first, next - first));
    }
    std::vector<TextPiece::Glyph> glyphs;
    const double em = program.unitsPerEm;
    for (size_t i = 0; i < composed.size(); ++i) {
        if (composed[i].glyph == 0) run[i].text = u"\uFFFD";
        const base::ComposedGlyph& each = composed[i];
        glyphs.push_back({program.CidOfGlyph(each.glyph),
                          each.advance / em,
                          std::move(run[i].text),
                          {},
                          each.x / em,
                          each.y / em,
                          program.AdvanceForGlyph(each.glyph) / em});
    }
    return glyphs;
}

std::vector<TextPiece::Glyph> PlainGlyphs(const TrueTypeFontInfo& program, std::u16string_view text, bool vertical) {
    GlyphRun run;
    if (std::any_of(text.begin(), text.end(), IsArabicCodePoint)) run = ApplyArabicShaping(program, text);
    if (run.empty()) run = UnshapedRun(program, text);
    std::vector<TextPiece::Glyph> glyphs;
    for (RunGlyph& each : run) {
        if (each.text.size() == 1 && IsFormatCharacter(each.text[0])) continue;
        // One glyph stands for all that the font lacks, and must not be read as the first of them.
        if (each.glyph == 0) each.text = u"\uFFFD";
        const double units = vertical ? program.AdvanceOrEm(each.glyph) : program.AdvanceForGlyph(each.glyph);
        const double advance = units / program.unitsPerEm;
        glyphs.push_back({program.CidOfGlyph(each.glyph), advance, std::move(each.text), {}, 0, 0, advance});
    }
    return glyphs;
}

TextPiece ProgramPiece(int32_t font, const TrueTypeFontInfo& program, std::u16string_view text, bool vertical) {
    TextPiece piece{font, {}};
    for (std::u16string_view rest = text; !rest.empty();) {
        const size_t composed = vertical ? 0 : base::ComposedPart(rest);
        size_t end = composed;
        while (!composed && end < rest.size() && (vertical || !base::ComposedPart(rest.substr(end))))
            base::NextCodePoint(rest, end);
        const std::u16string_view part = rest.substr(0, end);
        std::ranges::move(composed ? ComposedGlyphs(program, part) : PlainGlyphs(program, part, vertical),
                          std::back_inserter(piece.glyphs));
        if (composed) piece.composed = text;
        rest.remove_prefix(end);
    }
    return piece;
}

// A standard font with other glyphs at some codes.
ByteFont RenamedByteFont(const FontRecord& record) {
    const ByteFont& usual = StandardByteFont(ClassifyStandardFont(record.fontName));
    ByteFont font = usual;
    std::erase_if(font.codes, [&](const auto& code) { return record.glyphNames.contains(code.second); });
    for (const auto& [code, name] : record.glyphNames) {
        const char32_t character = GlyphNameToUnicode(name);
        font.codes[character] = code;
        if (usual.codes.contains(character)) font.advances[code] = usual.advances[usual.codes.at(character)];
    }
    return font;
}

// Empty when the CMap has no code for the character.
const std::string& CMapCodeOf(CMapFontRecord& font, char32_t character) {
    const auto [known, isNew] = font.knownCodes.try_emplace(character);
    std::string& bytes = known->second;
    if (!isNew) return bytes;
    std::u16string text;
    base::AppendCodePoint(text, character);
    if (font.codesAreUtf16) {
        const uint32_t code = text.size() == 1 ? text[0] : uint32_t{text[0]} << 16 | text[1];
        if (font.cmap->CodeToCid(code) >= 0) base::AppendBigEndian(bytes, code, 2 * static_cast<unsigned>(text.size()));
    } else if (const auto texts = LoadToUnicodeCMap(font.cmap->ordering)) {
        for (const uint32_t cid : texts->CodesOf(text)) {
            if (font.cmap->AppendCodeOf(cid, bytes)) break;
        }
    }
    return bytes;
}

std::vector<TextPiece::Glyph> CMapGlyphs(FontRecords& fonts, CMapFontRecord& font, std::u16string_view text) {
    const TrueTypeFontInfo* program =
        font.programIndex < 0 ? nullptr : &fonts.programs[static_cast<size_t>(font.programIndex)];
    std::vector<TextPiece::Glyph> glyphs;
    for (size_t start = 0, end = 0; end < text.size(); start = end) {
        const char32_t character = base::NextCodePoint(text, end);
        const std::string& code = CMapCodeOf(font, character);
        const uint16_t glyph =
            program && !font.cmap->IsVertical() ? program->GlyphForCharacter(character) : uint16_t{0};
        const double advance = glyph ? static_cast<double>(program->AdvanceForGlyph(glyph)) / program->unitsPerEm : 1;
        if (!code.empty()) glyphs.push_back({0, advance, std::u16string(text.substr(start, end - start)), code});
    }
    return glyphs;
}

class Cutter {
  public:
    explicit Cutter(TTavroPdfDoc& doc) : doc_(doc) {}

    void Add(const DirectedRun& run, int32_t font) {
        std::vector<TextPiece> pieces;
        for (size_t start = 0; start < run.text.size();) {
            size_t end = start;
            const int32_t chosen = FontFor(base::NextCodePoint(run.text, end), font);
            for (size_t next = end; next < run.text.size(); end = next) {
                const char32_t character = base::NextCodePoint(run.text, next);
                if (!IsFormatCharacter(character) && FontFor(character, font) != chosen) break;
            }
            TextPiece piece = PieceOf(chosen, std::u16string_view(run.text).substr(start, end - start));
            if (run.rightToLeft) std::reverse(piece.glyphs.begin(), piece.glyphs.end());
            pieces.push_back(std::move(piece));
            start = end;
        }
        if (run.rightToLeft) std::reverse(pieces.begin(), pieces.end());
        std::move(pieces.begin(), pieces.end(), std::back_inserter(result));
    }

    std::vector<TextPiece> result;

  private:
    const FontRecord& Record(int32_t font) const { return doc_.fonts->fonts[static_cast<size_t>(font)]; }

    const ByteFont& Bytes(int32_t font) {
        const FontRecord& record = Record(font);
        if (record.IsStandard() && record.glyphNames.empty())
            return StandardByteFont(ClassifyStandardFont(record.fontName));
        const auto [known, isNew] = byteFonts_.try_emplace(font);
        if (isNew) {
            known->second = record.IsStandard()
                                ? RenamedByteFont(record)
                                : Type1ByteFont(doc_.fonts->type1Fonts[static_cast<size_t>(record.type1Index)]);
        }
        return known->second;
    }

    CMapFontRecord* CMapOf(int32_t font) {
        const int32_t index = Record(font).cmapIndex;
        return index < 0 ? nullptr : &doc_.fonts->cmapFonts[static_cast<size_t>(index)];
    }

    int32_t FontFor(char32_t character, int32_t font) {
        // Another font would not write downwards.
        if (IsFormatCharacter(character) || IsVerticalFont(doc_, font)) return font;
        if (CMapFontRecord* codes = CMapOf(font)) {
            if (!CMapCodeOf(*codes, character).empty()) return font;
        } else if (!Record(font).HasProgram() && Bytes(font).codes.count(character)) {
            return font;
        }
        return FontCoveringChar(doc_, character, font);
    }

    TextPiece PieceOf(int32_t font, std::u16string_view text) {
        const FontRecord& record = Record(font);
        if (CMapFontRecord* codes = CMapOf(font)) return {font, CMapGlyphs(*doc_.fonts, *codes, text)};
        if (!record.HasProgram()) return {font, ByteGlyphs(Bytes(font), text)};
        const TrueTypeFontInfo& program = doc_.fonts->programs[static_cast<size_t>(record.programIndex)];
        return ProgramPiece(font, program, text, record.vertical);
    }

    TTavroPdfDoc& doc_;
    std::unordered_map<int32_t, ByteFont> byteFonts_;
};

}  // namespace

bool HasRightToLeft(std::u16string_view text) {
    return std::ranges::any_of(text, [](char16_t c) { return DirectionOf(c) == Direction::RightToLeft; });
}

bool RunsRightToLeft(std::u16string_view text) {
    const auto first =
        std::ranges::find_if(text, [](char16_t c) { return DirectionOf(c) != Direction::Neutral && !IsDigit(c); });
    return first != text.end() && DirectionOf(*first) == Direction::RightToLeft;
}

std::u16string InVisualOrder(std::u16string_view line) {
    std::u16string visual;
    for (DirectedRun& run : RunsInOrder(line)) {
        if (run.rightToLeft) std::ranges::reverse(run.text);
        visual += run.text;
    }
    return visual;
}

double TextPiece::Width(double size) const {
    return size * std::accumulate(glyphs.begin(), glyphs.end(), 0.0,
                                  [](double sum, const Glyph& glyph) { return sum + glyph.advance; });
}

std::vector<TextPiece> CutIntoPieces(TTavroPdfDoc& doc, std::u16string_view text, int32_t font) {
    std::u16string line = Composed(text);
    std::replace_if(
        line.begin(), line.end(), [](char16_t c) { return c < ' '; }, u' ');
    Cutter cutter(doc);
    for (const DirectedRun& run : RunsInOrder(line)) cutter.Add(run, font);
    return std::move(cutter.result);
}

bool NeedsFontRules(std::u16string_view text) {
    if (HasRightToLeft(text)) return true;
    for (size_t at = 0; at < text.size();) {
        const bool isComposed = base::ComposedPart(text.substr(at)) > 0;
        const char32_t character = base::NextCodePoint(text, at);
        if (isComposed) return base::FindSystemFontFor(character, {}, false, false).has_value();
    }
    return false;
}

std::string ShowComposed(const TextPiece& piece, double size, double wordSpacing) {
    constexpr double kNothing = 5e-5;
    std::string text = "/Span <</ActualText <FEFF";
    for (const char16_t unit : piece.composed) AppendHex(text, unit, 4);
    text += ">>> BDC\n[<";
    double at = 0, place = 0, up = 0;  // where the next glyph would be drawn, and where it belongs
    const auto moveTo = [&](double wanted) {
        if (std::abs(wanted - at) > kNothing) text += "> " + FormatRealDecimals(1000 * (at - wanted), 2) + " <";
        at = wanted;
    };
    for (const TextPiece::Glyph& glyph : piece.glyphs) {
        if (glyph.y != up) text += ">] TJ " + FormatRealDecimals(glyph.y * size, 3) + " Ts [<";
        up = glyph.y;
        moveTo(place + glyph.x);
        AppendHex(text, glyph.code, 4);
        at += glyph.width;
        place += glyph.advance + (glyph.text == u" " ? wordSpacing / size : 0);
    }
    moveTo(place);
    text += ">] TJ\n";
    if (up != 0) text += "0 Ts\n";
    return text + "EMC\n";
}

double WidthOf(const std::vector<TextPiece>& pieces, double size) {
    return std::accumulate(pieces.begin(), pieces.end(), 0.0,
                           [&](double sum, const TextPiece& piece) { return sum + piece.Width(size); });
}

}  // namespace tavro
