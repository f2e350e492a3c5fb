#include "engine/fonts/system/substitute_font.h"

#include <algorithm>
#include <atomic>
#include <map>

#include "engine/data/builtin_fonts.h"
#include "engine/fonts/encoding/glyph_names.h"
#include "engine/fonts/sfnt/sfnt_font.h"
#include "engine/fonts/system/standard_fonts.h"
#include "platform/base/text.h"

namespace tavro {

namespace {

std::atomic<bool> useBuiltinPrograms = true;

// The first row with a part that occurs in the name gives the family.
constexpr struct {
    // Unused places stay empty; ContainsIgnoreCase passes over them.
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
};

// A letter that would be drawn wider than this keeps its shape: "i" of a typewriter face, drawn from another font.
constexpr double kWidestStretch = 1.25;
// The shift to the right for each unit of height: a point 0.7 above the baseline moves by 0.149,
// and one on the baseline stays.
constexpr double kLean = 0.2126;

// Spaces and other characters for which a missing glyph is no reason to search the system's fonts.
bool IsInvisible(char32_t c) {
    return c <= 0x20 || (c >= 0x7F && c <= 0xA0) || c == 0xAD || (c >= 0x2000 && c <= 0x200F) ||
           (c >= 0xFFFD && c <= 0xFFFF);
}

char32_t CharacterOfCode(NamedEncoding encoding, uint8_t code) {
    const std::string_view name = NamesOfEncoding(encoding)[code];
    return encoding == NamedEncoding::ZapfDingbats ? DingbatToUnicode(name) : GlyphNameToUnicode(name);
}

// WinAnsi also serves as the answer "not a font of signs", which the constructor relies on.
NamedEncoding EncodingOfFamily(std::string_view family) {
    if (family == "ZapfDingbats") return NamedEncoding::ZapfDingbats;
    return family == "Symbol" ? NamedEncoding::Symbol : NamedEncoding::WinAnsi;
}

// The private area holds the codes of fonts of signs, and small capitals and old figures at the places of plain ones.
char32_t CharacterMeant(std::string_view family, char32_t character) {
    const auto code = static_cast<uint8_t>(character);
    const bool isSmallLetter = (code >= 'a' && code <= 'z') || code >= 0xE0;
    // Small capitals become plain capitals: U+F761 has the low byte 0x61 and gives 0x41, "A". Old
    // figures keep their low byte, so U+F730 gives "0".
    if (character >= 0xF721 && character <= 0xF7FE) return isSmallLetter ? code - 0x20u : code;
    // What remains of the private area is a code in the font's own encoding: U+F06D in Symbol is
    // code 0x6D there.
    if (character < 0xF020 || character > 0xF0FF) return character;
    return family == "Wingdings" ? WingdingToUnicode(code) : CharacterOfCode(EncodingOfFamily(family), code);
}

}  // namespace

// Sets the family, bold and italic; the language in the result stays as the caller left it.
bool SubstituteFontFamily(std::string_view name, FontFamilyStyle& result) {
    result.bold = ContainsIgnoreCase(name, {"bold"});
    result.italic = ContainsIgnoreCase(name, {"italic", "oblique"});
    for (const auto& row : kFamilies) {
        if (std::ranges::any_of(row.parts, [&](auto part) { return ContainsIgnoreCase(name, {part}); })) {
            result.family = row.family;
            return true;
        }
    }
    result.family = name;
    return false;
}

uint32_t SubstituteFont::Face::Glyph(char32_t character) const {
    // A built-in program has to be an sfnt font, since the result of AsSfnt is used directly.
    if (program) return SfntCmapLookup(*program->AsSfnt(), character);
    return system ? system->GlyphForCharacter(character) : 0;
}

double SubstituteFont::Face::Advance(uint32_t glyph) const {
    if (program) return program->Advance(glyph);
    return system ? system->Advance(glyph) / system->UnitsPerEm() : 0;
}

bool SubstituteFont::Face::Outline(uint32_t glyph, base::GlyphOutline& outline) const {
    if (program) return program->GlyphOutline(glyph, outline);
    if (!system || !system->Outline(glyph, outline, madeBold)) return false;
    std::vector<double>& points = outline.points;
    for (double& value : points) value /= system->UnitsPerEm();
    // Points are pairs of x and y, so each x moves by a share of the y behind it. The advance does
    // not change.
    for (size_t i = 0; madeItalic && i < points.size(); i += 2) points[i] += kLean * points[i + 1];
    return true;
}

std::shared_ptr<const SubstituteFont> SubstituteFont::For(const FontFamilyStyle& style) {
    static std::mutex lock;
    static std::map<std::pair<FontFamilyStyle, bool>, std::shared_ptr<const SubstituteFont>> fonts;
    // Read once, so that the key and the constructor agree even if another thread turns the
    // switch. As part of the key it also keeps fonts built in one order from being returned for
    // the other.
    const bool builtinFirst = useBuiltinPrograms;
    std::lock_guard guard(lock);
    std::shared_ptr<const SubstituteFont>& font = fonts[{style, builtinFirst}];
    if (!font) font.reset(new SubstituteFont(style, builtinFirst));
    return font;
}

void SubstituteFont::UseBuiltinPrograms(bool on) {
    useBuiltinPrograms = on;
}

bool SubstituteFont::UsesBuiltinPrograms() {
    return useBuiltinPrograms;
}

SubstituteFont::SubstituteFont(FontFamilyStyle style, bool builtinFirst) : style_(std::move(style)) {
    const int bits = (style_.bold ? kStyleBold : 0) | (style_.italic ? kStyleItalic : 0);
    std::string_view builtin = builtinFirst ? LoadBuiltinFont(style_.family, bits) : std::string_view();
    if (builtin.empty()) {
        face_ = SystemFace(base::FindSystemFont(style_.family, style_.bold, style_.italic, false, style_.language));
        // Only a reserve: it is opened below if no system face could be opened.
        builtin = LoadBuiltinFont("Arial", bits);
    }
    if (!face_.system) {
        face_.program = FontProgram::OpenInPlace(builtin);
    } else if (const NamedEncoding own = EncodingOfFamily(style_.family); own != NamedEncoding::WinAnsi) {
        ReadSigns(own);
    }
}

SubstituteFont::Face SubstituteFont::SystemFace(const std::optional<base::FontFile>& file) const {
    if (!file) return {};
    // Bold and slant are imitated only where the style asks for them and the file found does not
    // have them. The face can still be null here, so callers test it or look up a glyph, which is
    // then 0.
    return {nullptr, base::FontFace::Open(*file), style_.bold && !file->bold, style_.italic && !file->italic};
}

// Reads the signs of Symbol and the like. These fonts give out their codes as characters, so that a Greek "mu" would be
// the sign at the code of the Latin one. Only their glyph names can be trusted.
void SubstituteFont::ReadSigns(NamedEncoding encoding) {
    for (size_t code = 0; code < 256; ++code) {
        const std::string name(NamesOfEncoding(encoding)[code]);
        const uint32_t glyph = name.empty() ? 0 : face_.system->GlyphForName(name);
        if (glyph) signs_.emplace(CharacterOfCode(encoding, static_cast<uint8_t>(code)), glyph);
    }
    // With fewer hits the font is taken for a text font. The emptied map makes Find look up
    // characters in the usual way.
    constexpr size_t kFewestSigns = 150;  // a text font has some of the names too
    if (signs_.size() < kFewestSigns) signs_.clear();
}

SubstituteFont::FoundGlyph SubstituteFont::Find(char32_t character) const {
    const char32_t meant = CharacterMeant(style_.family, character);
    // Once signs are known, the lookup by character is not used for this face, as it would take
    // codes for characters.
    if (const auto sign = signs_.find(meant); sign != signs_.end()) return {&face_, sign->second};
    // Wingdings itself, where it is installed, has its signs in the private area.
    uint32_t glyph = style_.family == "Wingdings" ? face_.Glyph(character) : 0;
    // A meaning of 0 stands for no character and is not looked up.
    if (glyph == 0 && meant && signs_.empty()) glyph = face_.Glyph(meant);
    return glyph ? FoundGlyph{&face_, glyph} : FindElsewhere(meant);
}

SubstituteFont::FoundGlyph SubstituteFont::FindElsewhere(char32_t character) const {
    // In the private area every font has something else.
    if (IsInvisible(character) || (character >= 0xE000 && character <= 0xF8FF)) return {};
    std::lock_guard guard(lock_);
    // The empty entry goes in before the search, so a failure is remembered too and the system is
    // not asked again.
    const auto [known, isNew] = foundElsewhere_.try_emplace(character);
    if (!isNew) return known->second;
    // Fonts opened for earlier characters are tried before the system is searched. The answers
    // point into this container, so its elements must not move when it grows.
    for (const Face& face : fallbacks_) {
        if (const uint32_t glyph = face.Glyph(character)) return known->second = {&face, glyph};
    }
    // A font of signs is no useful model for a text letter, so a serif face is sought instead.
    const std::string_view near = signs_.empty() ? std::string_view(style_.family) : "serif";
    Face face = SystemFace(base::FindSystemFontFor(character, near, style_.bold, style_.italic, style_.language));
    if (const uint32_t glyph = face.Glyph(character))
        known->second = {&fallbacks_.emplace_back(std::move(face)), glyph};
    return known->second;
}

// Counts glyphs from other fonts too, so the result agrees with what Outline draws.
double SubstituteFont::Advance(char32_t character) const {
    const FoundGlyph found = Find(character);
    return found.face ? found.face->Advance(found.glyph) : 0;
}

bool SubstituteFont::Outline(std::u16string_view text, double width, base::GlyphOutline& outline) const {
    constexpr size_t kLongestLigature = 8;
    outline.verbs.clear();
    outline.points.clear();
    text = text.substr(0, kLongestLigature);
    bool isFound = false;
    double advance = 0;
    base::GlyphOutline part;
    for (size_t position = 0; position < text.size();) {
        // NextCodePoint moves the position on, so a character that cannot be drawn is skipped
        // without stalling the loop.
        const FoundGlyph found = Find(base::NextCodePoint(text, position));
        if (!found.face || !found.face->Outline(found.glyph, part)) continue;
        // Sets each glyph behind the ones before it: after an "f" with an advance of 0.278, the
        // "i" starts at 0.278.
        for (size_t i = 0; i < part.points.size(); i += 2) part.points[i] += advance;
        outline.verbs.insert(outline.verbs.end(), part.verbs.begin(), part.verbs.end());
        outline.points.insert(outline.points.end(), part.points.begin(), part.points.end());
        advance += found.face->Advance(found.glyph);
        isFound = true;
    }
    // The whole ligature is fitted, not each letter: an advance of 0.5 and a width of 0.55 give
    // 1.1, which is applied. A width of 1 would give 2, and the shape stays.
    const double stretch = advance > 0 && width > 0 ? width / advance : 1;
    if (stretch <= kWidestStretch) {
        for (size_t i = 0; i < outline.points.size(); i += 2) outline.points[i] *= stretch;
    }
    return isFound;
}

}  // namespace tavro
