#pragma once

#include <array>
#include <bitset>

#include "engine/fonts/cmap/to_unicode.h"
#include "engine/fonts/encoding/simple_encoding.h"
#include "engine/fonts/page_font.h"

namespace tavro {

// Fonts with codes of one byte: Type1, MMType1, TrueType and Type3.
class SimpleFont final : public PageFont {
  public:
    SimpleFont(const ObjectSource& source, const IPtr<IPdfDict>& font);

    void Decode(std::string_view bytes, std::vector<TextCode>& codes) const override;
    bool Outline(const TextCode& code, base::GlyphOutline& outline) const override;
    bool Encode(std::u16string_view text, std::string& bytes) const override;

    bool IsComposite() const override { return false; }
    bool HasToUnicode() const override { return !toUnicode_.Empty(); }
    bool IsTextGuessed(uint32_t code) const override { return HasToUnicode() && toUnicode_.Text(code).empty(); }
    bool IsVertical() const override { return false; }
    const Type3* AsType3() const override { return type3_.get(); }

  private:
    void ReadType3(const ObjectSource& source, const IPtr<IPdfDict>& font, const SimpleEncoding& encoding);
    void ReadTexts(const SimpleEncoding& encoding);
    void ReadShownTexts(const SimpleEncoding& encoding);
    void LoadSimpleFontWidths(const ObjectSource& source, const IPtr<IPdfDict>& font, const SimpleEncoding& encoding);
    double OwnWidth(uint8_t code, const std::string& name) const;
    bool CanDraw(const TextCode& code) const;

    std::unique_ptr<Type3> type3_;
    ToUnicodeMap toUnicode_;
    std::array<std::u16string, 256> nameTexts_;  // for codes that toUnicode_ lacks
    std::bitset<256> isNamed_;                   // by the file, not by the font program's own encoding alone
    // Guessed for a code that /ToUnicode leaves out, so mostly an unused one; or its glyph is not the one that is
    // named.
    std::bitset<256> isTextDoubtful_;
    std::vector<std::u16string> shownTexts_;  // by code: what a substitute draws
    std::array<TextCode, 256> codes_;
};

}  // namespace tavro
