#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace base {

struct FontFile {
    std::string path;
    int faceIndex = 0;
    std::string family;
    bool bold = false, italic = false;
};

// The font that the desktop would take for a family; it always finds some. `exact`: only that family itself.
std::optional<FontFile> FindSystemFont(std::string_view family, bool bold, bool italic, bool exact = false);
// A font that has the character, near the wanted family.
std::optional<FontFile> FindSystemFontFor(char32_t character, std::string_view family, bool bold, bool italic);
std::vector<FontFile> ListSystemFonts();

// Outlines in font units, y up. Every contour is closed.
enum class OutlineVerb : uint8_t { Move, Line, Quad, Cubic };
struct GlyphOutline {
    std::vector<OutlineVerb> verbs;
    std::vector<double> points;  // x, y: 1 point for Move and Line, 2 for Quad, 3 for Cubic
};

// One face of a font program of the system or in memory. Any number of threads at once.
class FontFace {
  public:
    static std::shared_ptr<FontFace> Open(const FontFile& file);
    static std::shared_ptr<FontFace> FromMemory(std::string data, int faceIndex = 0);
    ~FontFace();

    uint32_t GlyphForCharacter(char32_t character) const;  // 0: none
    double Advance(uint32_t glyph) const;                  // font units
    bool Outline(uint32_t glyph, GlyphOutline& outline) const;
    double UnitsPerEm() const;
    double Ascent() const;
    double Descent() const;  // negative below the line
    double AverageWidth() const;

  private:
    FontFace();
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace base
