#pragma once

#include <deque>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>

#include "engine/fonts/encoding/glyph_encodings.h"
#include "engine/fonts/font_program.h"

namespace tavro {

struct FontFamilyStyle {
    std::string family;
    bool bold = false, italic = false;
    std::string language;  // "ja", "zh-tw": whose forms of the ideographs; mostly empty
    friend auto operator<=>(const FontFamilyStyle&, const FontFamilyStyle&) = default;
};

// The family that stands in for a font of this name, without a subset tag. False when nothing in the name is known: the
// family is then the name itself.
bool SubstituteFontFamily(std::string_view name, FontFamilyStyle& result);

// Draws text by its characters, for fonts that a file does not bring along: from the programs inside the engine, then
// from the fonts of the system. Characters that the family lacks come from another font.
class SubstituteFont {
  public:
    // The font is shared by all that ask for the same style; never null.
    static std::shared_ptr<const SubstituteFont> For(const FontFamilyStyle& style);
    // Off: the system's fonts come first.
    static void UseBuiltinPrograms(bool on);
    static bool UsesBuiltinPrograms();

    // Characters from U+F020 to U+F0FF stand for the codes of Symbol and Wingdings.
    double Advance(char32_t character) const;  // parts of the em; 0 when no font has the character
    const SfntFont* Builtin() const { return face_.program ? face_.program->AsSfnt() : nullptr; }
    // The characters of one glyph, mostly a single one. Pressed together or widened to `width`, where that is known and
    // does not spoil the letter. False when no font has any of them.
    bool Outline(std::u16string_view text, double width, base::GlyphOutline& outline) const;

  private:
    struct Face {
        std::shared_ptr<const FontProgram> program;  // one of the two
        std::shared_ptr<const base::FontFace> system;
        bool madeBold = false, madeItalic = false;  // the system has only a plainer face

        uint32_t Glyph(char32_t character) const;
        double Advance(uint32_t glyph) const;
        bool Outline(uint32_t glyph, base::GlyphOutline& outline) const;
    };
    struct FoundGlyph {
        const Face* face = nullptr;  // null when there is none
        uint32_t glyph = 0;
    };

    SubstituteFont(FontFamilyStyle style, bool builtinFirst);
    Face SystemFace(const std::optional<base::FontFile>& file) const;
    void ReadSigns(NamedEncoding encoding);
    FoundGlyph Find(char32_t character) const;
    FoundGlyph FindElsewhere(char32_t character) const;

    FontFamilyStyle style_;
    Face face_;
    std::unordered_map<char32_t, uint32_t> signs_;  // glyphs of a font of signs, where it has their names

    mutable std::mutex lock_;
    mutable std::deque<Face> fallbacks_;
    mutable std::unordered_map<char32_t, FoundGlyph> foundElsewhere_;
};

}  // namespace tavro
