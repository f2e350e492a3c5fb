/*
 * Chooses the class for a font dictionary, works out how far a composite font's width is from its
 * program's advance, and writes a debug line about fonts in use. The trace is off unless an
 * environment variable is set, and a set shared by the process keeps it from repeating lines.
 */
#include "engine/fonts/page_font.h"

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <set>

#include "engine/fonts/composite_font.h"
#include "engine/fonts/sfnt/font_rewriting.h"
#include "engine/fonts/sfnt/sfnt_font.h"
#include "engine/fonts/simple_font.h"

namespace tavro {

std::shared_ptr<const PageFont> PageFont::Load(const ObjectSource& source, const IPtr<IPdfDict>& font) {
    // Descendant fonts are enough to make a font composite, even when its subtype says otherwise.
    const bool isComposite =
        source.NameKey(font, "Subtype") == "Type0" || source.ResolveKeyArray(font, "DescendantFonts");
    if (isComposite) return std::make_shared<const CompositeFont>(source, font);
    return std::make_shared<const SimpleFont>(source, font);
}

// A width of exactly 1 em is what PDF assumes when a composite font tells none. With an advance of
// 0.6 the excess is 0.4; it is negative for glyphs wider than the em.
double PageFont::UntoldExcess(const TextCode& code) const {
    constexpr double kNone = 0.01, kUntold = 1;
    const FontProgram* const program = description_.program.get();
    if (!IsComposite() || IsVertical() || !program || code.width != kUntold) return 0;
    const double excess = code.width - program->Advance(code.glyph);
    return std::abs(excess) < kNone ? 0 : excess;
}

namespace {

// True once per key for the life of the process; the lock lets several threads trace.
bool IsFirstTrace(std::string key) {
    static std::mutex lock;
    static std::set<std::string> traced;
    const std::lock_guard guard(lock);
    return traced.insert(std::move(key)).second;
}

}  // namespace

void TraceFont(const IPtr<IPdfDict>& fonts, std::string_view alias, const PageFont& font) {
    if (!std::getenv("TAVRO_DBG_FONTS")) return;
    int index = -1;
    for (uint32_t i = 0; fonts && i < fonts->Count() && index < 0; ++i) {
        if (fonts->KeyAt(i) == alias) index = static_cast<int>(i);
    }
    const FontDescription& description = font.Description();
    const SfntFont* sfnt = description.program      ? description.program->AsSfnt()
                           : description.substitute ? description.substitute->Builtin()
                                                    : nullptr;
    const bool hasGlyf = sfnt && SfntHasGlyf(sfnt->Tables());
    // Past this point an embedded program has an sfnt, which the family name below relies on.
    // Returning before IsFirstTrace leaves the key unused.
    if (font.AsType3() || (description.program && !hasGlyf)) return;
    // Fonts that aren't found in the dictionary share one key, so they give a single line
    // together.
    if (!IsFirstTrace(std::string(index < 0 ? "<none>" : alias) + "|" + std::to_string(index))) return;

    constexpr char kLine[] =
        "[font] alias=%s idx=%d fam=%s simpleTT=%d embTT=%d t1=%d t3=%d cjk=%d ttf=%zu glyf=%d widths=%zu soft=%d\n";
    if (index < 0) {
        std::fprintf(stderr, kLine, "-", -1, "-", -1, -1, -1, -1, -1, size_t{0}, -1, size_t{0}, 0);
        return;
    }
    const bool isEmbedded = description.program != nullptr;
    const bool isCjk = !isEmbedded && !description.substituteStyle.language.empty();
    std::string faceName = isEmbedded ? SfntFamilyName(sfnt->Tables().File()) : std::string();
    if (faceName.empty()) faceName = description.substituteStyle.family;
    std::fprintf(stderr, kLine, std::string(alias).c_str(), index, faceName.c_str(),
                 isEmbedded ? !font.IsComposite() : !isCjk, isEmbedded, 0, 0, isCjk,
                 sfnt ? sfnt->Tables().File().size() : size_t{0}, hasGlyf, font.WidthCount(),
                 hasGlyf && SubstituteFont::UsesBuiltinPrograms());
}

}  // namespace tavro
