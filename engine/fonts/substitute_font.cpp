#include "engine/fonts/substitute_font.h"

#include <algorithm>
#include <atomic>
#include <map>

#include "engine/data/builtin_fonts.h"
#include "engine/fonts/sfnt_font.h"
#include "platform/base/numbers.h"

namespace tavro {

namespace {

// Read only while a style is being built. For keeps the finished font, so a later change does not
// touch it.
std::atomic<bool> useBuiltinPrograms = true;

// The first row with a part that occurs in the name gives the family.
constexpr struct {
    // Unused places stay empty and must be skipped in the search, because an empty part occurs in
    // every name. The order of rows matters: "DejaVu Sans Mono" has both "mono" and "sans" and
    // becomes Courier New, whose row comes first.
    std::string_view parts[5];
    std::string_view family;
} kFamilies[] = {
    {{"palatino", "book antiqua"}, "Palatino Linotype"},
    {{"georgia"}, "Georgia"},
    {{"cambria"}, "Cambria"},
    {{"times", "roman", "serif", "minion", "garamond"}, "Times New Roman"},
    {{"courier", "consol", "mono"}, "Courier New"},
    {{"verdana"}, "Verdana"},
    {{"tahoma"}, "Tahoma"},
    {{"calibri"}, "Calibri"},
    {{"arial", "helvetica", "sans"}, "Arial"},
    {{"symbol"}, "Symbol"},
    {{"dingbats"}, "ZapfDingbats"},
};

// A letter that would be drawn wider than this keeps its shape: "i" of a typewriter face, drawn from another font.
constexpr double kWidestStretch = 1.25;

// Spaces and other characters for which a missing glyph is no reason to search the system's fonts.
bool IsInvisible(char32_t c) {
    return c <= 0x20 || (c >= 0x7F && c <= 0xA0) || c == 0xAD || (c >= 0x2000 && c <= 0x200F);
}

}  // namespace

bool SubstituteFontFamily(std::string_view name, FontFamilyStyle& result) {
    const std::string lower = base::ToLowerAscii(name);
    const auto has = [&](std::string_view part) { return lower.find(part) != lower.npos; };
    result.bold = has("bold");
    result.italic = has("italic") || has("oblique");
    for (const auto& row : kFamilies) {
        if (std::any_of(std::begin(row.parts), std::end(row.parts),
                        [&](auto part) { return !part.empty() && has(part); })) {
            result.family = row.family;
            return true;
        }
    }
    result.family = name;
    return false;
}

// Glyph 0 means that the character is missing. A program that is not an sfnt font answers 0 for
// every character, which sends the caller on to the fallbacks.
uint32_t SubstituteFont::Face::Glyph(char32_t character) const {
    if (program) return program->AsSfnt() ? program->AsSfnt()->CmapLookup(character) : 0;
    return system ? system->GlyphForCharacter(character) : 0;
}

double SubstituteFont::Face::Advance(uint32_t glyph) const {
    if (program) return program->Advance(glyph);
    return system ? system->Advance(glyph) / system->UnitsPerEm() : 0;
}

bool SubstituteFont::Face::Outline(uint32_t glyph, base::GlyphOutline& outline) const {
    if (program) return program->Outline(glyph, outline);
    // Emptied first, so that without a system face the caller does not keep the previous glyph.
    outline.verbs.clear();
    outline.points.clear();
    if (!system || !system->Outline(glyph, outline)) return false;
    for (double& value : outline.points) value /= system->UnitsPerEm();
    return true;
}

// The lock also covers the building, so two threads that ask for a new style get the same object.
// The map holds a reference of its own, which keeps each font alive after its users are gone.
std::shared_ptr<const SubstituteFont> SubstituteFont::For(const FontFamilyStyle& style) {
    static std::mutex lock;
    static std::map<FontFamilyStyle, std::shared_ptr<const SubstituteFont>> fonts;
    std::lock_guard guard(lock);
    std::shared_ptr<const SubstituteFont>& font = fonts[style];
    if (!font) font.reset(new SubstituteFont(style));
    return font;
}

void SubstituteFont::UseBuiltinPrograms(bool on) {
    useBuiltinPrograms = on;
}

SubstituteFont::SubstituteFont(FontFamilyStyle style) : style_(std::move(style)) {
    const int bits = (style_.bold ? kStyleBold : 0) | (style_.italic ? kStyleItalic : 0);
    std::string_view builtin;
    if (useBuiltinPrograms) builtin = LoadBuiltinFont(style_.family, bits);
    // With the switch off this is always reached, and the family's own built-in program is not
    // tried again: after the system comes built-in Arial.
    if (builtin.empty()) {
        if (const auto file = base::FindSystemFont(style_.family, style_.bold, style_.italic)) {
            face_.system = base::FontFace::Open(*file);
        }
        if (!face_.system) builtin = LoadBuiltinFont("Arial", bits);
    }
    if (face_.system) {
        ascent_ = face_.system->Ascent() / face_.system->UnitsPerEm();
        descent_ = face_.system->Descent() / face_.system->UnitsPerEm();
        return;
    }
    face_.program = FontProgram::OpenInPlace(builtin);
    if (const SfntFont* font = face_.program ? face_.program->AsSfnt() : nullptr) {
        // The ascender comes before the descender in this table, so the two reads must keep their
        // order. Without an sfnt font the defaults of the class remain.
        base::BigEndianReader hhea = font->Tables().Reader("hhea", 4);
        ascent_ = hhea.S16() / static_cast<double>(font->UnitsPerEm());
        descent_ = hhea.S16() / static_cast<double>(font->UnitsPerEm());
    }
}

bool SubstituteFont::Has(char32_t character) const {
    return face_.Glyph(character) != 0;
}

double SubstituteFont::Advance(char32_t character) const {
    const uint32_t glyph = face_.Glyph(character);
    return glyph ? face_.Advance(glyph) : 0;
}

// Remembers each answer, null included, so the system is searched at most once for a character.
// The lock is held throughout because these const calls change the shared lists.
const SubstituteFont::Face* SubstituteFont::FallbackFor(char32_t character) const {
    std::lock_guard guard(lock_);
    if (const auto known = faceOfCharacter_.find(character); known != faceOfCharacter_.end()) return known->second;
    const Face* found = nullptr;
    for (const auto& face : fallbacks_) {
        if (!found && face->Glyph(character)) found = face.get();
    }
    if (!found && !IsInvisible(character)) {
        const auto file = base::FindSystemFontFor(character, style_.family, style_.bold, style_.italic);
        if (auto system = file ? base::FontFace::Open(*file) : nullptr) {
            // Each face has its own allocation, so pointers in faceOfCharacter_ survive the growth
            // of the vector.
            fallbacks_.push_back(std::make_unique<Face>(Face{nullptr, std::move(system)}));
            if (fallbacks_.back()->Glyph(character)) found = fallbacks_.back().get();
        }
    }
    return faceOfCharacter_[character] = found;
}

bool SubstituteFont::Outline(char32_t character, double width, base::GlyphOutline& outline) const {
    const Face* face = face_.Glyph(character) ? &face_ : FallbackFor(character);
    const uint32_t glyph = face ? face->Glyph(character) : 0;
    if (glyph == 0 || !face->Outline(glyph, outline)) return false;
    const double advance = face->Advance(glyph);
    // An advance of 0.6 and a width of 0.5 give 0.83, and the letter is narrowed. An advance of
    // 0.278 and a width of 0.6 give 2.16, which is over the limit, so the letter stays as it is.
    const double stretch = advance > 0 && width > 0 ? width / advance : 1;
    if (stretch <= kWidestStretch) {
        for (size_t i = 0; i < outline.points.size(); i += 2) outline.points[i] *= stretch;
    }
    return true;
}

}  // namespace tavro
