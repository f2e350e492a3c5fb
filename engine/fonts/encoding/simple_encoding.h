#pragma once

#include <array>
#include <bitset>
#include <string>

#include "engine/fonts/encoding/glyph_encodings.h"
#include "engine/fonts/font_description.h"

namespace tavro {

// The glyph names of a font with codes of one byte: its /Encoding, or what its program or its kind implies.
class SimpleEncoding {
  public:
    // The description must outlive the encoding.
    SimpleEncoding(const ObjectSource& source, const IPtr<IPdfDict>& font, const FontDescription& description);

    const std::array<std::string, 256>& Names() const { return names_; }
    bool IsGiven() const { return isGiven_; }  // by the dictionary
    bool IsGiven(uint8_t code) const { return givenCodes_[code]; }
    std::u16string Text(uint8_t code) const;  // that the name stands for; empty when it says nothing

    // The glyph of the embedded program for each code, or kNoGlyph. `texts` are the last resort.
    std::array<uint32_t, 256> Glyphs(const std::array<std::u16string_view, 256>& texts) const;

  private:
    void Use(NamedEncoding encoding);
    void UseDefault(const std::string& subtype);
    void ReadDifferences(const ObjectSource& source, const IPtr<IPdfArray>& differences);
    int32_t TrueTypeGlyph(const SfntFont& font, uint8_t code, std::u16string_view text) const;

    const FontDescription& description_;
    std::array<std::string, 256> names_;
    bool isGiven_ = false;
    std::bitset<256> givenCodes_;
};

}  // namespace tavro
