#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/fonts/font_program.h"
#include "engine/fonts/type1/type1_charstring.h"

namespace tavro {

constexpr uint16_t kType1EexecKey = 55665;
constexpr uint16_t kType1CharstringKey = 4330;

// Undoes the encryption of Type 1 fonts and drops the random bytes in front.
std::string Type1Decrypt(std::string_view cipher, uint16_t key, size_t drop);

// Brings a .pfb or .pfa file into the form in which PDF files hold it: clear text, binary encrypted part, trailer.
struct Type1Segments {
    std::string program;
    uint32_t length1 = 0, length2 = 0, length3 = 0;
};
// Takes a file apart. When it fails, the program holds what was read up to there.
bool PfbToSegments(std::string_view file, Type1Segments& segments);
bool PfaToSegments(std::string_view file, Type1Segments& segments);

std::string DecodeType1Hex(std::string_view text);  // whatever is no digit is passed over

// A Type 1 program in any of its shapes: as a PDF file holds it, in PFB segments, or with its encrypted part in
// hexadecimal. The lengths that PDF files give for its parts are often wrong and are not needed.
class Type1Font final : public FontProgram {
  public:
    explicit Type1Font(std::string_view data);

    bool IsValid() const { return !glyphs_.empty(); }
    const std::string& FontName() const { return fontName_; }

    uint32_t GlyphCount() const override { return static_cast<uint32_t>(glyphs_.size()); }
    bool GlyphOutline(uint32_t glyph, base::GlyphOutline& outline) const override;
    double Advance(uint32_t glyph) const override;
    int32_t GlyphByName(std::string_view name) const override;
    std::string_view GlyphName(uint32_t glyph) const override {
        return glyph < glyphs_.size() ? glyphs_[glyph].name : "";
    }
    int32_t GlyphByCode(uint8_t code) const override { return GlyphByName(encoding_[code]); }
    std::string_view NameOfCode(uint8_t code) const override { return encoding_[code]; }

  private:
    struct Glyph {
        std::string_view name, charstring;  // encrypted still
    };
    bool ReadPrivateText(std::string text);
    void ParseType1Subrs();
    void ParseType1CharStrings();
    std::string Decrypted(std::string_view charstring) const;
    CharstringGlyph Type1GlyphOutline(uint32_t glyph, Point origin, base::GlyphOutline& outline) const;

    std::string fontName_;
    Matrix matrix_{0.001, 0, 0, 0.001, 0, 0};
    std::vector<double> weightVector_;
    std::array<std::string, 256> encoding_;
    std::string privateText_;
    int lenIV_ = 4;
    std::vector<Glyph> glyphs_;
    std::unordered_map<std::string_view, uint32_t> glyphsByName_;
    std::vector<std::string> subrs_;
};

}  // namespace tavro
