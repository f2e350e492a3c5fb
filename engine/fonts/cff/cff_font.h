#pragma once

#include <array>
#include <cstdint>
#include <mutex>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/fonts/cff/cff_index.h"
#include "engine/fonts/charstring_pen.h"
#include "engine/fonts/font_program.h"

namespace tavro {

// What a Private DICT and its Font DICT say about their glyphs.
struct CffFdRecord {
    CffIndex localSubrs;
    double defaultWidthX = 0, nominalWidthX = 0;
    Matrix matrix{0.001, 0, 0, 0.001, 0, 0};  // glyph space to the em
};

// A bare CFF program, read in place: name-keyed fonts have glyph names and an encoding, CID-keyed ones CIDs.
class CffFont final : public FontProgram {
  public:
    // The data must outlive the font. The units count for a program that has no matrix.
    explicit CffFont(std::string_view data, uint32_t unitsPerEm = 1000);

    bool IsValid() const { return charStrings_.Size() > 0; }
    bool IsCidKeyed() const { return isCidKeyed_; }
    int32_t CidToGlyph(uint32_t cid) const;  // -1 for a name-keyed font too

    // The parts of the font, for writing some of them.
    const CffIndex& CharStrings() const { return charStrings_; }
    const CffIndex& GlobalSubrs() const { return globalSubrs_; }
    const std::vector<CffFdRecord>& FontDicts() const { return fdRecords_; }  // a single one for a name-keyed font
    uint32_t FontDictOf(uint32_t glyph) const;
    uint16_t CharsetId(uint32_t glyph) const { return LoadedCharset().ids[glyph]; }  // string number, or CID

    uint32_t GlyphCount() const override { return charStrings_.Size(); }
    bool GlyphOutline(uint32_t glyph, base::GlyphOutline& outline) const override;
    double Advance(uint32_t glyph) const override;
    int32_t GlyphByName(std::string_view name) const override;
    std::string_view GlyphName(uint32_t glyph) const override;
    int32_t GlyphByCode(uint8_t code) const override;
    std::string_view NameOfCode(uint8_t code) const override;
    const CffFont* AsCff() const override { return this; }

  private:
    // The charset and what follows from it, made on first use.
    struct Charset {
        std::vector<uint16_t> ids;  // by glyph: string number, or CID
        std::vector<int32_t> cidToGid;
        std::unordered_map<std::string_view, int32_t> glyphsByName;
        std::array<int32_t, 256> glyphsByCode;
    };
    const Charset& LoadedCharset() const;
    void ReadCharset(Charset& charset) const;
    void ParseCffEncoding(Charset& charset) const;
    std::string_view StringOf(uint32_t sid) const;

    bool ParseCffFont(uint64_t headerSize, uint32_t unitsPerEm);
    CffFdRecord ReadPrivate(const CffDict& dict) const;
    CharstringGlyph DrawGlyph(uint32_t glyph, Point origin, base::GlyphOutline& outline) const;

    std::string_view data_;
    CffIndex strings_, globalSubrs_, charStrings_;
    uint64_t charsetPosition_ = 0, encodingPosition_ = 0, fdSelectPosition_ = 0;
    bool isCidKeyed_ = false;
    std::vector<CffFdRecord> fdRecords_;

    mutable std::once_flag charsetOnce_;
    mutable Charset charset_;
};

}  // namespace tavro
