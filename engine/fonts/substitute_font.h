#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/fonts/font_program.h"

namespace tavro {

struct FontFamilyStyle {
    std::string family;
    bool bold = false, italic = false;
    friend auto operator<=>(const FontFamilyStyle&, const FontFamilyStyle&) = default;
};

// The family that stands in for a font of this name, without a subset tag. False when nothing in the name is known: the
// family is then the name itself.
bool SubstituteFontFamily(std::string_view name, FontFamilyStyle& result);

// Draws text by its characters, for fonts that a file does not bring along: from the programs inside the engine, then
// from the fonts of the system. Characters that the family lacks come from another font.
class SubstituteFont {
  public:
    // Shared by all that ask for the same style; never null.
    static std::shared_ptr<const SubstituteFont> For(const FontFamilyStyle& style);
    // Off: the system's fonts come first. For styles that nobody has asked for yet.
    static void UseBuiltinPrograms(bool on);

    bool Has(char32_t character) const;        // in the family itself
    double Advance(char32_t character) const;  // parts of the em; 0 when the family lacks it
    double Ascent() const { return ascent_; }
    double Descent() const { return descent_; }
    // Pressed together or widened to `width`, where that is known and does not spoil the letter. False when no font has
    // the character.
    bool Outline(char32_t character, double width, base::GlyphOutline& outline) const;

  private:
    struct Face {
        std::shared_ptr<const FontProgram> program;  // one of the two
        std::shared_ptr<const base::FontFace> system;

        uint32_t Glyph(char32_t character) const;
        double Advance(uint32_t glyph) const;
        bool Outline(uint32_t glyph, base::GlyphOutline& outline) const;
    };

    explicit SubstituteFont(FontFamilyStyle style);
    const Face* FallbackFor(char32_t character) const;

    FontFamilyStyle style_;
    Face face_;
    double ascent_ = 0.9, descent_ = -0.2;

    mutable std::mutex lock_;
    mutable std::vector<std::unique_ptr<Face>> fallbacks_;
    mutable std::unordered_map<char32_t, const Face*> faceOfCharacter_;
};

}  // namespace tavro
