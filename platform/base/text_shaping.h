#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

namespace base {

// The beginning of a text that is of one script, with the blanks, digits and signs around its letters.
struct ScriptPart {
    size_t length = 0;
    bool isShaped = false;     // its letters join, carry marks or change their shapes and places by rules of the font
    bool isReordered = false;  // they stand in another order than they are read, or may do
};
ScriptPart FirstScriptPart(std::u16string_view text);

struct ShapedGlyph {
    uint16_t glyph = 0;
    size_t start = 0;                  // of its text; several glyphs may show one text together
    double advance = 0, x = 0, y = 0;  // in font units; it is drawn so far from its place
};

// Applies the rules that stand in a TrueType or OpenType file, which has to outlive it.
class TextShaper {
  public:
    explicit TextShaper(std::string_view font);
    ~TextShaper();
    TextShaper(TextShaper&&) noexcept;

    // The glyphs of text of one script and one direction, from left to right. Brackets are mirrored where it runs from
    // right to left.
    std::vector<ShapedGlyph> Shape(std::u16string_view text, bool rightToLeft) const;
    // A glyph that shows nothing and takes no room; 0 when the font has none.
    uint16_t InvisibleGlyph() const;

  private:
    struct Font;
    std::unique_ptr<Font> font_;
};

}  // namespace base
