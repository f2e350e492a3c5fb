#pragma once

#include <array>

#include "engine/fonts/font_description.h"
#include "engine/fonts/page_font.h"
#include "engine/fonts/to_unicode.h"

namespace tavro {

// Fonts with codes of one byte: Type1, MMType1, TrueType and Type3.
class SimpleFont final : public PageFont {
  public:
    SimpleFont(const ObjectSource& source, const IPtr<IPdfDict>& font);

    void Decode(std::string_view bytes, std::vector<TextCode>& codes) const override;
    bool Outline(const TextCode& code, base::GlyphOutline& outline) const override;
    bool Encode(std::u16string_view text, std::string& bytes) const override;

    const FontDescription& Description() const override { return description_; }
    bool IsComposite() const override { return false; }
    bool HasToUnicode() const override { return !toUnicode_.Empty(); }
    bool IsVertical() const override { return false; }
    double Ascent() const override { return description_.ascent; }
    double Descent() const override { return description_.descent; }
    const std::string& BaseName() const override { return description_.baseName; }
    const Type3* AsType3() const override { return type3_.get(); }

  private:
    struct Encoding;
    void ReadType3(const ObjectSource& source, const IPtr<IPdfDict>& font, const Encoding& encoding);
    void ReadTexts(const Encoding& encoding);
    void ReadGlyphs(const Encoding& encoding);
    void ReadWidths(const ObjectSource& source, const IPtr<IPdfDict>& font);
    bool CanDraw(const TextCode& code) const;

    FontDescription description_;
    std::unique_ptr<Type3> type3_;
    ToUnicodeMap toUnicode_;
    std::array<std::u16string, 256> nameTexts_;  // for codes that toUnicode_ lacks
    std::array<TextCode, 256> codes_;
};

}  // namespace tavro
