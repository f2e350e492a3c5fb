#pragma once

#include <memory>
#include <string>

#include "engine/cos/object_source.h"
#include "engine/fonts/font_program.h"
#include "engine/fonts/system/substitute_font.h"

namespace tavro {

constexpr uint32_t kNoGlyph = UINT32_MAX;

// Fonts of signs have encodings of their own, and glyph names that say little.
enum class SignFont : uint8_t { None, Symbol, Dingbats, Wingdings };

// What /Font dictionaries of every kind have in common, read from the one that carries the /FontDescriptor: the font's
// own, or that of a descendant.
struct FontDescription {
    std::string baseName;                        // without a subset tag
    std::shared_ptr<const FontProgram> program;  // the embedded one, when it is of use
    size_t programBytes = 0;
    std::shared_ptr<const SubstituteFont> substitute;  // in its place
    FontFamilyStyle substituteStyle;
    SignFont signs = SignFont::None;
    bool symbolic = false;
    double ascent = 0, descent = 0, missingWidth = 0;  // parts of the font size

    FontDescription() = default;
    // `ordering` names the character collection of a composite font.
    FontDescription(const ObjectSource& source, const IPtr<IPdfDict>& font, std::string_view ordering = {});

  private:
    void ReadHeights(const ObjectSource& source, const IPtr<IPdfDict>& font, const IPtr<IPdfDict>& descriptor);
};

// Where a name belongs, some writers put a string, and the other way round.
std::string NameOrString(const IPtr<IPdfObj>& object);

}  // namespace tavro
