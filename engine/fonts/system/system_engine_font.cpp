#include "engine/fonts/system/system_engine_font.h"

#include "engine/fonts/encoding/glyph_encodings.h"
#include "engine/fonts/encoding/glyph_names.h"
#include "engine/fonts/sfnt/font_rewriting.h"
#include "engine/fonts/sfnt/sfnt_font.h"

namespace tavro {
namespace {

// A name of its own keeps the program apart from an installed font of its family. Face names have 31 characters.
std::string WithOwnName(std::string_view program) {
    constexpr size_t kLongestFamily = 31 - 7;
    const std::string family = SfntFamilyName(program);
    const bool canTag = !family.empty() && family.size() <= kLongestFamily && family.find('+') == family.npos;
    return canTag ? ReplaceNameTable(program, MakeNameTag(program)) : std::string(program);
}

int32_t OrNone(uint32_t glyph) {
    return glyph ? static_cast<int32_t>(glyph) : -1;
}

}  // namespace

std::shared_ptr<const SystemEngineFont> SystemEngineFont::Open(std::string_view data) {
    constexpr size_t kShortestProgram = 12;
    if (data.size() < kShortestProgram) return nullptr;
    const auto font = std::make_shared<SystemEngineFont>();
    const SfntFont sfnt(data);
    // What is damaged beyond use here is no better there.
    if (SfntHasGlyf(sfnt.Tables()) && !sfnt.IsValid()) return nullptr;
    const bool isSfnt = sfnt.Tables().Has("head");
    font->symbolic_ = isSfnt && !SelectMsCmapSubtable(data);
    font->face_ = base::FontFace::FromMemory(isSfnt ? ReplaceCmapTable(WithOwnName(data)) : std::string(data));
    return font->face_ ? font : nullptr;
}

bool SystemEngineFont::GlyphOutline(uint32_t glyph, base::GlyphOutline& outline) const {
    if (!face_->Outline(glyph, outline)) return false;
    for (double& value : outline.points) value /= face_->UnitsPerEm();
    return true;
}

int32_t SystemEngineFont::GlyphByName(std::string_view name) const {
    if (const uint32_t glyph = face_->GlyphForName(std::string(name))) return OrNone(glyph);
    const uint32_t character = symbolic_ ? 0 : GlyphNameToUnicode(name);
    return character ? OrNone(face_->GlyphForCharacter(character)) : -1;
}

int32_t SystemEngineFont::GlyphByCode(uint8_t code) const {
    if (symbolic_) return OrNone(face_->GlyphForCharacter(kPrivateUseCodes + code));
    return GlyphByName(NamesOfEncoding(NamedEncoding::WinAnsi)[code]);
}

// The routines that place strokes are several times as long as those that only fit letters to pixels.
bool MayNeedInstructions(const FontProgram& program) {
    constexpr size_t kLongRoutines = 16 << 10;
    return program.AsSfnt() && program.AsSfnt()->Tables().Table("fpgm").size() >= kLongRoutines;
}

}  // namespace tavro
