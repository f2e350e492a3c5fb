#pragma once

#include <memory>
#include <string>

#include "engine/cos/object_source.h"
#include "engine/fonts/font_program.h"
#include "engine/fonts/substitute_font.h"

namespace tavro {

constexpr uint32_t kNoGlyph = UINT32_MAX;

// What /Font dictionaries of every kind have in common, read from the one that carries the /FontDescriptor: the font's
// own, or that of a descendant.
struct FontDescription {
    std::string baseName;                              // without a subset tag
    std::shared_ptr<const FontProgram> program;        // the embedded one, when it is of use
    std::shared_ptr<const SubstituteFont> substitute;  // in its place
    FontFamilyStyle substituteStyle;
    bool symbolic = false;
    double ascent = 0, descent = 0, missingWidth = 0;  // parts of the font size

    FontDescription() = default;
    FontDescription(const ObjectSource& source, const IPtr<IPdfDict>& font);
};

}  // namespace tavro
