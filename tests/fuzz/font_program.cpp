// Takes the bytes for a font program, and for the text of a CMap, and does with them all that the engine does.

#include <algorithm>

#include "engine/fonts/cff/cff_subset.h"
#include "engine/fonts/cmap/cmap.h"
#include "engine/fonts/cmap/to_unicode.h"
#include "engine/fonts/sfnt/font_rewriting.h"
#include "engine/fonts/sfnt/sfnt_writer.h"
#include "engine/fonts/sfnt/truetype_subset.h"
#include "engine/fonts/type1/afm_metrics.h"
#include "engine/fonts/type1/type1_font.h"
#include "platform/base/text_shaping.h"

using namespace tavro;

namespace {

void Draw(const FontProgram& font) {
    constexpr uint32_t kMostGlyphs = 100;
    base::GlyphOutline outline;
    // The cap bounds the time for one input and keeps each glyph below 256, so the casts to a byte
    // lose nothing.
    for (uint32_t glyph = 0; glyph < std::min(font.GlyphCount(), kMostGlyphs); ++glyph) {
        font.GlyphOutline(glyph, outline);
        font.Advance(glyph);
        font.GlyphByName(font.GlyphName(glyph));
        font.GlyphByCode(static_cast<uint8_t>(glyph));
        font.NameOfCode(static_cast<uint8_t>(glyph));
    }
}

void Write(const std::string& data) {
    // Shapes Arabic letters, which need joining forms, and only when parsing has filled the info.
    if (TrueTypeFontInfo info; ParseTrueTypeFont(data, info))
        base::TextShaper(info.fontData).Shape(u"\u0628\u0628\u0644\u0627", true);
    // Fixed numbers, whatever the font holds, so a small font is asked for glyphs it lacks.
    const std::vector<uint16_t> glyphs{1, 2, 5, 16};
    std::vector<uint16_t> map;
    SubsetTrueTypeRenumbered(data, glyphs, map);
    // Each cutter gets the same data whatever its format, so it must also cope with fonts of
    // another kind.
    for (const auto cut : {SubsetTrueType, SubsetCidCff, SubsetCidCff2, SubsetCff}) cut(data, glyphs);
    ReplaceCmapTable(ReplaceNameTable(data, "ABCDEF"));
    FontOfCollection(data, 0);
    Type1Segments segments;
    PfaToSegments(data, segments);
    ParseAfm(data);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
    const std::string data(reinterpret_cast<const char*>(bytes), size);
    if (const auto font = FontProgram::Open(data)) Draw(*font);
    // Runs even when the font didn't open, since these functions take the raw data themselves.
    Write(data);
    if (const auto map = ParseCMap(data)) map->SplitCodes(data.substr(0, 200));
    ParseToUnicodeText(data);
    return 0;
}
