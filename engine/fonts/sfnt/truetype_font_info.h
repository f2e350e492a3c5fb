#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace tavro {

struct KernPair {
    uint16_t left = 0, right = 0;  // glyphs
    int16_t value = 0;
};

// What setting new text in a TrueType or OpenType font needs. A plain record: read once, then only looked up.
// Lengths are in font units.
struct TrueTypeFontInfo {
    bool valid = false;
    uint16_t unitsPerEm = 0;
    int16_t ascender = 0, descender = 0, lineGap = 0;
    int16_t capHeight = 0;
    int16_t typoAscender = 0, typoDescender = 0, typoLineGap = 0;
    bool hasOs2 = false;
    uint16_t numGlyphs = 0, numberOfHMetrics = 0, advanceWidthMax = 0;
    double italicAngle = 0;
    bool isFixedPitch = false;
    int16_t underlinePosition = 0, underlineThickness = 0;
    uint16_t macStyle = 0, fsSelection = 0;
    uint8_t panoseFamilyType = 0, panoseSerifStyle = 0, panoseProportion = 0;
    bool hasPanose = false;
    std::vector<uint16_t> advanceWidths;     // by glyph
    std::vector<uint16_t> verticalAdvances;  // by glyph; empty without vertical metrics
    bool hasVerticalMetrics = false;
    std::vector<uint16_t> codeToGlyph;                           // empty, or 65,536 entries
    std::unordered_map<char32_t, uint16_t> supplementaryGlyphs;  // of the characters beyond those
    std::vector<uint16_t> gidToCid;                              // of a CID-keyed CFF program; empty for any other
    std::string fontData;                                        // the whole file, also of a collection
    std::u16string familyName, fullName, postScriptName;
    std::u16string sourceKey;   // set by who loads the font, to find it again
    bool isSymbolFont = false;  // codes stand at U+F000 and up
    bool isCff = false;
    uint32_t cffOffset = 0, cffLength = 0;  // in fontData
    std::vector<KernPair> kernPairs;

    uint16_t GlyphForCode(uint16_t code) const { return codeToGlyph.empty() ? uint16_t{0} : codeToGlyph[code]; }
    // The glyph of any character; in a symbol font the first 256 stand for its own codes.
    uint16_t GlyphForCharacter(char32_t character) const;
    // The number by which a composite font reaches a glyph.
    uint16_t CidOfGlyph(uint16_t glyph) const { return glyph < gidToCid.size() ? gidToCid[glyph] : glyph; }
    uint16_t AdvanceForGlyph(uint16_t glyph) const;
    uint16_t AdvanceOrEm(uint16_t glyph) const;  // vertical
    void Clear();                                // lets the large parts go; names and metrics stay
};

// The first font of a file. False for one that cannot be used to set text.
bool ParseTrueTypeFont(std::string data, TrueTypeFontInfo& info);

// The width of a text at a font size, without kerning. Bytes are codes below 256.
double MeasureTextWidth(const TrueTypeFontInfo& info, std::string_view text, double size);
double MeasureTextWidthW(const TrueTypeFontInfo& info, std::u16string_view text, double size);

}  // namespace tavro
