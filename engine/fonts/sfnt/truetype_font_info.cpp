/*
 * Reads a font file once into a TrueTypeFontInfo, from which text can then be measured without
 * parsing anything again. ParseTrueTypeFont checks the tables it cannot do without, then lets the
 * Read functions fill in metrics, advances, kerning, names and codes, and finally moves the file's
 * bytes into the record. Measuring goes from code to glyph through codeToGlyph and from glyph to
 * advance through advanceWidths. The count of glyphs must be read before advances and codes, which
 * depend on it.
 */
#include "engine/fonts/sfnt/truetype_font_info.h"

#include <algorithm>
#include <cmath>

#include "engine/fonts/cff/cff_font.h"
#include "engine/fonts/encoding/glyph_encodings.h"
#include "engine/fonts/encoding/glyph_names.h"
#include "engine/fonts/sfnt/sfnt_font.h"

namespace tavro {

namespace {

constexpr uint32_t kOpenTypeCff = base::FourCharacterTag("OTTO");
constexpr double kUsualCapHeight = 0.716;  // of the ascender

uint16_t Last(const std::vector<uint16_t>& list, size_t index) {
    // An index past the end gives the last entry, and an empty list gives 0, as after Clear().
    return list.empty() ? uint16_t{0} : list[std::min(index, list.size() - 1)];
}

// Advances of hmtx or vmtx: glyphs past the long metrics repeat the last one.
std::vector<uint16_t> ReadAdvances(std::string_view table, uint32_t longMetrics, uint32_t glyphs) {
    std::vector<uint16_t> advances(glyphs);
    for (uint32_t i = 0; i < glyphs && longMetrics > 0; ++i) {
        // Each long metric is four bytes with the advance in front. With three of them, glyph 7
        // reads at byte 8, the same as glyph 2. Without long metrics all advances stay 0.
        advances[i] = base::BigEndianReader(table, uint64_t{4} * std::min(i, longMetrics - 1)).U16();
    }
    return advances;
}

void ReadMetrics(const SfntTables& tables, TrueTypeFontInfo& info) {
    base::BigEndianReader head = tables.Reader("head", 18);
    info.unitsPerEm = head.U16();
    if (info.unitsPerEm == 0) info.unitsPerEm = 1000;
    head.Seek(44);
    info.macStyle = head.U16();

    base::BigEndianReader hhea = tables.Reader("hhea", 4);
    info.ascender = hhea.S16();
    info.descender = hhea.S16();
    info.lineGap = hhea.S16();
    info.advanceWidthMax = hhea.U16();
    hhea.Seek(34);
    info.numberOfHMetrics = hhea.U16();
    info.numGlyphs = tables.Reader("maxp", 4).U16();

    // An estimate for fonts that do not state the height: an ascender of 1000 gives 716. The OS/2
    // table replaces it below if it is of version 2 or later and long enough.
    info.capHeight = static_cast<int16_t>(std::nearbyint(info.ascender * kUsualCapHeight));
    const std::string_view os2 = tables.Table("OS/2");
    // 74 bytes reach to the end of the typographic line gap, the last field read here that every
    // version has.
    if (os2.size() >= 74) {
        info.hasOs2 = info.hasPanose = true;
        info.panoseFamilyType = static_cast<uint8_t>(os2[32]);
        info.panoseSerifStyle = static_cast<uint8_t>(os2[33]);
        info.panoseProportion = static_cast<uint8_t>(os2[35]);
        base::BigEndianReader reader(os2, 62);
        info.fsSelection = reader.U16();
        reader.Seek(68);
        info.typoAscender = reader.S16();
        info.typoDescender = reader.S16();
        info.typoLineGap = reader.S16();
        if (base::BigEndianReader(os2).U16() >= 2 && os2.size() >= 90) {
            info.capHeight = base::BigEndianReader(os2, 88).S16();
        }
    }

    base::BigEndianReader post = tables.Reader("post", 4);
    if (post.Left() >= 12) {
        // The angle is a fixed-point number with 16 bits of fraction: 0xFFF38000 is -12.5 degrees.
        info.italicAngle = post.S32() / 65536.0;
        info.underlinePosition = post.S16();
        info.underlineThickness = post.S16();
        info.isFixedPitch = post.U32() != 0;
    }
}

// The first subtable with horizontal pairs.
void ReadKerning(const SfntTables& tables, std::vector<KernPair>& pairs) {
    base::BigEndianReader kern = tables.Reader("kern");
    if (kern.U16() != 0) return;
    for (uint32_t left = kern.U16(); left > 0 && !kern.Short(); --left) {
        const uint64_t start = kern.Position();
        kern.Skip(2);
        const uint32_t length = kern.U16(), coverage = kern.U16();
        // A length of zero would lead back to the start of the same subtable.
        if (length == 0) return;
        // The high byte is the format, where 0 is a plain list of pairs. Of the low bits, the
        // first means horizontal and the second minimum values instead of kerning, so the two
        // together must be 1.
        if (coverage >> 8 == 0 && (coverage & 3) == 1) {
            const uint32_t count = kern.U16();
            kern.Skip(6);
            for (uint32_t i = 0; i < count; ++i) {
                // Braces evaluate their parts from left to right, so the three reads follow the
                // order in the file; the arguments of an ordinary function call would not promise
                // that.
                const KernPair pair{kern.U16(), kern.U16(), kern.S16()};
                // A pair that is cut short is dropped, while the complete ones before it stay.
                if (kern.Short()) return;
                pairs.push_back(pair);
            }
            return;
        }
        kern.Seek(start + length);
    }
}

void ReadNames(const SfntTables& tables, TrueTypeFontInfo& info) {
    constexpr uint16_t kWindows = 3, kUnicode = 1, kEnglish = 0x0409, kFamily = 1, kFull = 4, kPostScript = 6;
    base::BigEndianReader reader = tables.Reader("name", 2);
    const uint32_t count = reader.U16(), strings = reader.U16();
    for (uint32_t i = 0; i < count && !reader.Short(); ++i) {
        const uint16_t platform = reader.U16(), encoding = reader.U16(), language = reader.U16(), id = reader.U16();
        const uint32_t length = reader.U16(), offset = reader.U16();
        if (platform != kWindows || encoding != kUnicode || language != kEnglish) continue;
        if (id != kFamily && id != kFull && id != kPostScript) continue;
        // A string's offset counts from the string storage, whose own offset counts from the start
        // of the table.
        base::BigEndianReader text = tables.Reader("name", uint64_t{strings} + offset);
        // A record whose text runs out of the table is passed over before anything is cleared, so
        // a name found earlier survives.
        if (text.Left() < length) continue;
        std::u16string& name = id == kFamily ? info.familyName : id == kFull ? info.fullName : info.postScriptName;
        name.clear();
        // The length is in bytes and the text in UTF-16 units of two bytes. If a name is listed
        // twice, the later record wins.
        for (uint32_t k = 0; k < length / 2; ++k) name += static_cast<char16_t>(text.U16());
    }
    if (info.postScriptName.empty()) {
        info.postScriptName = info.familyName;
        // PostScript names have no spaces, so a family called "Some Font" gives "SomeFont". The
        // line after this block covers the opposite case; if both names are missing, both stay
        // empty.
        std::erase(info.postScriptName, u' ');
    }
    if (info.familyName.empty()) info.familyName = info.postScriptName;
}

void AddCodes(const CmapSubtable& cmap, TrueTypeFontInfo& info) {
    const bool isMac = cmap.Platform() == 1;
    cmap.ForEach([&](uint32_t code, uint32_t glyph) {
        // Mac codes are bytes of Mac Roman and go through the name of the character to Unicode:
        // 0x8A is adieresis, which is U+00E4.
        if (isMac && code < 256) code = GlyphNameToUnicode(NamesOfEncoding(NamedEncoding::MacRoman)[code]);
        // 0xFFFF is no character, and it commonly closes the segments of a format 4 subtable.
        // Glyphs beyond the font's count are left out.
        if (code == 0xFFFF || glyph >= info.numGlyphs) return;
        (code < 0xFFFF ? info.codeToGlyph[code] : info.supplementaryGlyphs[code]) = static_cast<uint16_t>(glyph);
    });
}

void ReadCodes(const SfntFont& font, TrueTypeFontInfo& info) {
    const CmapSubtable *best = font.BestCmap(), *symbol = font.Cmap(3, 0);
    if (!best) return;
    // With 65,536 entries, any 16-bit code is a valid index. A font without a cmap subtable leaves
    // the list empty, which GlyphForCode answers with 0.
    info.codeToGlyph.assign(65536, 0);
    AddCodes(*best, info);
    // Font editors give a symbol font a subtable of the Unicode platform too, with the same private codes.
    info.isSymbolFont = symbol && !font.Cmap(3, 1) && !font.Cmap(3, 10);
    // Runs after the best subtable, so the symbol subtable prevails where both name a code.
    if (info.isSymbolFont && symbol != best) AddCodes(*symbol, info);
}

// `Unit` makes a code of a byte or a UTF-16 unit.
template <class Unit, class Text>
double Measure(const TrueTypeFontInfo& info, Text text, double size) {
    if (!info.valid || info.unitsPerEm == 0) return 0;
    double sum = 0;
    // The cast matters for bytes: where char is signed, 0xE9 would otherwise widen to 0xFFE9.
    // Codes without a glyph count with the advance of glyph 0.
    for (const auto unit : text) sum += info.AdvanceForGlyph(info.GlyphForCode(static_cast<Unit>(unit)));
    // Advances that add up to 1500 units of 1000 at size 12 measure 18.
    return sum / info.unitsPerEm * size;
}

}  // namespace

uint16_t TrueTypeFontInfo::GlyphForCharacter(char32_t character) const {
    if (character > 0xFFFF) {
        const auto found = supplementaryGlyphs.find(character);
        return found == supplementaryGlyphs.end() ? uint16_t{0} : found->second;
    }
    const auto code = static_cast<uint16_t>(character);
    // In a symbol font 0x41 is looked up as 0xF041 first, and as itself if that has no glyph.
    const uint16_t symbol = isSymbolFont && code < 256 ? GlyphForCode(0xF000 | code) : uint16_t{0};
    return symbol ? symbol : GlyphForCode(code);
}

uint16_t TrueTypeFontInfo::AdvanceForGlyph(uint16_t glyph) const {
    return Last(advanceWidths, glyph);
}

uint16_t TrueTypeFontInfo::AdvanceOrEm(uint16_t glyph) const {
    if (hasVerticalMetrics) return Last(verticalAdvances, glyph);
    // Without vertical metrics every glyph advances by one em.
    return unitsPerEm ? unitsPerEm : uint16_t{1000};
}

void TrueTypeFontInfo::Clear() {
    valid = false;
    std::string().swap(fontData);
    // Swapping with an empty vector gives the memory back, where clear() would keep the capacity.
    for (auto* list : {&advanceWidths, &verticalAdvances, &codeToGlyph, &gidToCid}) std::vector<uint16_t>().swap(*list);
    supplementaryGlyphs.clear();
}

bool ParseTrueTypeFont(std::string data, TrueTypeFontInfo& info) {
    // Starts from an empty record, and `valid` is set only at the very end. After a failure some
    // metrics may be filled in, but the record stays invalid.
    info = TrueTypeFontInfo();
    // The font holds views of `data`, which therefore must not be changed or moved while the font
    // is in use.
    const SfntFont font(data);
    const SfntTables& tables = font.Tables();
    constexpr struct {
        const char* tag;
        size_t leastSize;
    } kNeeded[] = {{"head", 20}, {"hhea", 36}, {"maxp", 6}, {"hmtx", 0}, {"cmap", 4}};
    // A table that was cut off is refused even if the rest would be long enough. For hmtx only
    // presence is asked here, as the size it needs depends on hhea and is checked below.
    for (const auto& table : kNeeded) {
        if (!tables.IsWhole(table.tag) || tables.Table(table.tag).size() < table.leastSize) return false;
    }
    if (tables.Version() != kOpenTypeCff && !tables.IsTrueType()) return false;
    ReadMetrics(tables, info);
    const std::string_view hmtx = tables.Table("hmtx");
    // All long metrics that hhea promises must be there, four bytes each.
    if (info.numGlyphs == 0 || hmtx.size() / 4 < info.numberOfHMetrics) return false;
    info.advanceWidths = ReadAdvances(hmtx, info.numberOfHMetrics, info.numGlyphs);

    const uint32_t longVertical = tables.Reader("vhea", 34).U16();
    // Vertical metrics are optional: if they are missing or too short, the font is still accepted
    // and AdvanceOrEm falls back to the em.
    if (const std::string_view vmtx = tables.Table("vmtx"); longVertical > 0 && vmtx.size() / 4 >= longVertical) {
        info.verticalAdvances = ReadAdvances(vmtx, longVertical, info.numGlyphs);
        info.hasVerticalMetrics = true;
    }
    ReadKerning(tables, info.kernPairs);
    ReadNames(tables, info);
    ReadCodes(font, info);
    info.isCff = tables.Version() == kOpenTypeCff || font.AsCff();
    if (const std::string_view cff = tables.Table("CFF "); info.isCff && !cff.empty()) {
        // The distance from the start of the file, so it still holds once the bytes have moved to
        // fontData, which a pointer might not.
        info.cffOffset = static_cast<uint32_t>(cff.data() - data.data());
        info.cffLength = static_cast<uint32_t>(cff.size());
    }
    if (const CffFont* cff = font.AsCff(); cff && cff->IsCidKeyed()) {
        // One entry for each glyph in order, so that CidOfGlyph can use the glyph as the index.
        for (uint32_t glyph = 0; glyph < cff->GlyphCount(); ++glyph) info.gidToCid.push_back(cff->CharsetId(glyph));
    }
    // Comes after all reading, because the move may leave the views in `font` and `tables`
    // pointing at nothing.
    info.fontData = std::move(data);
    info.valid = true;
    return true;
}

double MeasureTextWidth(const TrueTypeFontInfo& info, std::string_view text, double size) {
    return Measure<uint8_t>(info, text, size);
}

double MeasureTextWidthW(const TrueTypeFontInfo& info, std::u16string_view text, double size) {
    return Measure<uint16_t>(info, text, size);
}

}  // namespace tavro
