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

// `language`, such as "ja" or "zh-tw", chooses among fonts that draw the same characters in different ways.

// The font that the desktop would take for a family; it always finds some. `exact`: only that family itself, in
// a TrueType or OpenType file.
std::optional<FontFile> FindSystemFont(std::string_view family, bool bold, bool italic, bool exact = false,
                                       std::string_view language = {});
// A font that has the character, near the wanted family; in a TrueType or OpenType file where there is one.
std::optional<FontFile> FindSystemFontFor(char32_t character, std::string_view family, bool bold, bool italic,
                                          std::string_view language = {});
std::vector<FontFile> ListSystemFonts();
// The families that new text in a document can have, in the order of their names: TrueType and OpenType fonts with
// outlines that a PDF file can hold.
std::vector<std::string> ListTextFamilies();
// The TrueType and OpenType fonts that have the character, in no order.
std::vector<FontFile> ListSystemFontsWith(char32_t character);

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
    uint32_t GlyphForName(const std::string& name) const;  // 0: none
    double Advance(uint32_t glyph) const;                  // font units
    // `heavier` makes a bold letter of a plain one.
    bool Outline(uint32_t glyph, GlyphOutline& outline, bool heavier = false) const;
    uint32_t GlyphCount() const;
    // Whether the glyphs get their shapes only from their TrueType instructions, which Outline then runs.
    bool NeedsInstructions() const;
    double UnitsPerEm() const;
    double Ascent() const;
    double Descent() const;      // negative below the line
    double LineHeight() const;   // from one baseline to the next
    std::string Panose() const;  // what its letters look like: "020B0604020202020204"; empty when it doesn't say

  private:
    FontFace();
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace base
