#pragma once

#include <array>
#include <cstdint>
#include <string>

namespace tavro {

// The texts of the bitmap fonts that TeX embeds. Each glyph is named "a" and its code, and which of TeX's text
// encodings a font has shows in the codes that it uses.
class TexEncoding {
  public:
    explicit TexEncoding(const std::array<std::string, 256>& names);
    // Empty where that is the character which Windows has at the code, and for every other font.
    std::u16string Text(uint8_t code) const;

  private:
    enum class Kind : uint8_t { None, OT1, T1 } kind_ = Kind::None;
};

}  // namespace tavro
