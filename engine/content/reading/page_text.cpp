/*
 * Copies the characters and glyphs of runs into the page's memory, and works out where a unit
 * stands, what sign it means and whether its text is guessed.
 */
#include "engine/content/reading/page_text.h"

#include "engine/content/reading/characters.h"
#include "engine/fonts/font_family.h"

namespace tavro {

namespace {

// The copy goes with the memory, without destructors, so T must need none.
template <class T>
std::span<const T> Keep(std::pmr::memory_resource& memory, std::span<const T> values) {
    if (values.empty()) return {};
    auto* kept = static_cast<T*>(memory.allocate(values.size_bytes(), alignof(T)));
    std::uninitialized_copy(values.begin(), values.end(), kept);
    return {kept, values.size()};
}

}  // namespace

CharExtent CharOffsetInRun(const TextRun& run, size_t unit) {
    const size_t index = run.GlyphOfUnit(unit);
    const TextGlyph& glyph = run.glyphs[index];
    // Glyphs without characters belong to the one before them.
    const size_t unitEnd = run.UnitEnd(index);
    // With glyphs at units 0, 1 and 1, unit 0 has unitEnd 1, GlyphOfUnit(1) is 2 and last is 1:
    // the empty glyph's width counts too.
    const size_t last = (unitEnd < run.text.size() ? run.GlyphOfUnit(unitEnd) : run.glyphs.size()) - 1;
    const size_t count = unitEnd - glyph.unit;
    // Right to left, the first of two units gets place 1, the further half.
    const size_t place = IsRightToLeft(run.text[unit]) ? count - 1 - (unit - glyph.unit) : unit - glyph.unit;
    const double width = (run.glyphs[last].end - glyph.start) / static_cast<double>(count);
    const double start = glyph.start + width * static_cast<double>(place);
    return {start, start + width};
}

char16_t MeaningOfSign(const TextRun& run, char16_t unit) {
    constexpr char16_t kFilledBox = 0x25A0, kEmptyBox = 0x2610;
    const char16_t meant = MeaningOfSign(run.font->face->Description(), unit);
    return meant == kFilledBox && run.isHollow ? kEmptyBox : meant;
}

bool IsTextGuessed(const TextRun& run, size_t unit) {
    // The lookup below takes one byte as the whole code, which composite fonts need not keep to.
    if (run.font->face->IsComposite()) return false;
    const size_t byte = run.glyphs[run.GlyphOfUnit(unit)].byte;
    return run.font->face->IsTextGuessed(static_cast<uint8_t>(run.raw[byte]));
}

void PageText::Store(TextRun& run, std::u16string_view text, std::span<const TextGlyph> glyphs) {
    run.text = {Keep<char16_t>(memory, text).data(), text.size()};
    run.glyphs = Keep(memory, glyphs);
    // Stays set even if the run is stored again with other text.
    hasRightToLeft = hasRightToLeft || std::ranges::any_of(text, IsRightToLeft);
}

}  // namespace tavro
