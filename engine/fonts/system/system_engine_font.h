#pragma once

#include <memory>

#include "engine/fonts/font_program.h"

namespace tavro {

// An embedded program in the hands of the system's font engine: one in a format that has no reader here, or one whose
// glyphs are put together by their instructions, as those of some older Chinese fonts are from strokes.
class SystemEngineFont final : public FontProgram {
  public:
    static std::shared_ptr<const SystemEngineFont> Open(std::string_view data);  // null when it is refused

    bool NeedsInstructions() const { return face_->NeedsInstructions(); }

    uint32_t GlyphCount() const override { return face_->GlyphCount(); }
    bool GlyphOutline(uint32_t glyph, base::GlyphOutline& outline) const override;
    double Advance(uint32_t glyph) const override { return face_->Advance(glyph) / face_->UnitsPerEm(); }
    int32_t GlyphByName(std::string_view name) const override;
    std::string_view GlyphName(uint32_t) const override { return {}; }
    int32_t GlyphByCode(uint8_t code) const override;
    std::string_view NameOfCode(uint8_t) const override { return {}; }

  private:
    std::shared_ptr<const base::FontFace> face_;
    bool symbolic_ = false;  // its codes stand in the private area
};

// A quick look that spares most programs the question to the system.
bool MayNeedInstructions(const FontProgram& program);

}  // namespace tavro
