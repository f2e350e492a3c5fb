/*
 * Turns Arabic text into glyphs in their joined forms by the substitution rules of the font.
 * FormsOf works out from the joining classes which form feature each UTF-16 unit needs, and
 * UnshapedRun gives the plain glyphs with their text. ApplyArabicShaping brings the two together,
 * glyph by glyph, and then runs the features in stages, each working on the run that the one
 * before left. The order of the stages matters, because later rules are written for the glyphs
 * that earlier ones produce.
 */
#include "engine/fonts/sfnt/arabic_shaping.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <optional>
#include <utility>

#include "platform/base/byte_order.h"
#include "platform/base/text.h"

namespace tavro {

namespace {

using base::FourCharacterTag;

enum class Joining : char { None = 'U', Right = 'R', Dual = 'D', Causing = 'C', Transparent = 'T' };

struct UnitRange {
    char16_t first, last;
};

// Of the Unicode character database. A right-joining letter joins only the one before it.
constexpr struct {
    UnitRange units;
    // Rows have to stay in rising order without overlap, because JoiningOf searches by halves. A
    // unit in no row joins nothing.
    Joining joining;
} kJoining[] = {
    {{0x0610, 0x061A}, Joining::Transparent}, {{0x061C, 0x061C}, Joining::Transparent},
    {{0x0620, 0x0620}, Joining::Dual},        {{0x0622, 0x0625}, Joining::Right},
    {{0x0626, 0x0626}, Joining::Dual},        {{0x0627, 0x0627}, Joining::Right},
    {{0x0628, 0x0628}, Joining::Dual},        {{0x0629, 0x0629}, Joining::Right},
    {{0x062A, 0x062E}, Joining::Dual},        {{0x062F, 0x0632}, Joining::Right},
    {{0x0633, 0x063F}, Joining::Dual},        {{0x0640, 0x0640}, Joining::Causing},
    {{0x0641, 0x0647}, Joining::Dual},        {{0x0648, 0x0648}, Joining::Right},
    {{0x0649, 0x064A}, Joining::Dual},        {{0x064B, 0x065F}, Joining::Transparent},
    {{0x066E, 0x066F}, Joining::Dual},        {{0x0670, 0x0670}, Joining::Transparent},
    {{0x0671, 0x0673}, Joining::Right},       {{0x0675, 0x0677}, Joining::Right},
    {{0x0678, 0x0687}, Joining::Dual},        {{0x0688, 0x0699}, Joining::Right},
    {{0x069A, 0x06BF}, Joining::Dual},        {{0x06C0, 0x06C0}, Joining::Right},
    {{0x06C1, 0x06C2}, Joining::Dual},        {{0x06C3, 0x06CB}, Joining::Right},
    {{0x06CC, 0x06CC}, Joining::Dual},        {{0x06CD, 0x06CD}, Joining::Right},
    {{0x06CE, 0x06CE}, Joining::Dual},        {{0x06CF, 0x06CF}, Joining::Right},
    {{0x06D0, 0x06D1}, Joining::Dual},        {{0x06D2, 0x06D3}, Joining::Right},
    {{0x06D5, 0x06D5}, Joining::Right},       {{0x06D6, 0x06DC}, Joining::Transparent},
    {{0x06DF, 0x06E4}, Joining::Transparent}, {{0x06E7, 0x06E8}, Joining::Transparent},
    {{0x06EA, 0x06ED}, Joining::Transparent}, {{0x06EE, 0x06EF}, Joining::Right},
    {{0x06FA, 0x06FC}, Joining::Dual},        {{0x06FF, 0x06FF}, Joining::Dual},
    {{0x0750, 0x0758}, Joining::Dual},        {{0x0759, 0x075B}, Joining::Right},
    {{0x075C, 0x076A}, Joining::Dual},        {{0x076B, 0x076C}, Joining::Right},
    {{0x076D, 0x0770}, Joining::Dual},        {{0x0771, 0x0771}, Joining::Right},
    {{0x0772, 0x0772}, Joining::Dual},        {{0x0773, 0x0774}, Joining::Right},
    {{0x0775, 0x0777}, Joining::Dual},        {{0x0778, 0x0779}, Joining::Right},
    {{0x077A, 0x077F}, Joining::Dual},        {{0x0870, 0x0882}, Joining::Right},
    {{0x0883, 0x0885}, Joining::Causing},     {{0x0886, 0x0886}, Joining::Dual},
    {{0x0889, 0x088D}, Joining::Dual},        {{0x088E, 0x088E}, Joining::Right},
    {{0x0898, 0x089F}, Joining::Transparent}, {{0x08A0, 0x08A9}, Joining::Dual},
    {{0x08AA, 0x08AC}, Joining::Right},       {{0x08AE, 0x08AE}, Joining::Right},
    {{0x08AF, 0x08B0}, Joining::Dual},        {{0x08B1, 0x08B2}, Joining::Right},
    {{0x08B3, 0x08B8}, Joining::Dual},        {{0x08B9, 0x08B9}, Joining::Right},
    {{0x08BA, 0x08C8}, Joining::Dual},        {{0x08CA, 0x08E1}, Joining::Transparent},
    {{0x08E3, 0x08FF}, Joining::Transparent}, {{0x200D, 0x200D}, Joining::Causing},
};

// The last two blocks hold letters already in a fixed form. They count as Arabic here but have no
// row in kJoining, so FormsOf lets them join nothing.
constexpr UnitRange kArabicBlocks[] = {
    {0x0600, 0x06FF}, {0x0750, 0x077F}, {0x0870, 0x08FF}, {0xFB50, 0xFDFF}, {0xFE70, 0xFEFF}};

constexpr char16_t kShadda = 0x0651;
bool IsVowelSign(char16_t unit) {
    return unit >= 0x064B && unit <= 0x0650;
}

Joining JoiningOf(char16_t unit) {
    // This finds the first row that does not end before the unit, which may still lie in the gap
    // ahead of it: 0x0621 arrives at the row from 0x0622 and gives None.
    const auto row = std::lower_bound(std::begin(kJoining), std::end(kJoining), unit,
                                      [](const auto& r, char16_t u) { return r.units.last < u; });
    return row != std::end(kJoining) && row->units.first <= unit ? row->joining : Joining::None;
}

// The feature that gives each letter its form. Marks do not come between letters.
std::vector<uint32_t> FormsOf(std::u16string_view text) {
    // The first index says whether the letter joins the one before it, the second whether it joins
    // the one behind.
    constexpr uint32_t kForms[2][2] = {{FourCharacterTag("isol"), FourCharacterTag("init")},
                                       {FourCharacterTag("fina"), FourCharacterTag("medi")}};
    std::vector<std::array<bool, 2>> joins(text.size());  // the one before, the one behind
    std::optional<size_t> previous;
    for (size_t i = 0; i < text.size(); ++i) {
        const Joining joining = JoiningOf(text[i]);
        // A mark leaves the previous letter as it was, so letters on both sides of it still join.
        if (joining == Joining::Transparent) continue;
        const Joining before = previous ? JoiningOf(text[*previous]) : Joining::None;
        // The letter before has to reach forward, and this one merely has to join at all. For
        // 0x0628 0x0627 0x0628 the first pair joins, but 0x0627 is right-joining and does not
        // reach the third: the forms are init, fina, isol.
        if ((before == Joining::Dual || before == Joining::Causing) && joining != Joining::None) {
            joins[*previous][1] = joins[i][0] = true;
        }
        previous = i;
    }
    std::vector<uint32_t> forms(text.size());
    for (size_t i = 0; i < text.size(); ++i) {
        // Marks keep form 0, which is none of the four features.
        if (JoiningOf(text[i]) != Joining::Transparent) forms[i] = kForms[joins[i][0]][joins[i][1]];
    }
    return forms;
}

}  // namespace

bool IsArabicCodePoint(char16_t unit) {
    return std::any_of(std::begin(kArabicBlocks), std::end(kArabicBlocks),
                       [unit](const UnitRange& block) { return block.first <= unit && unit <= block.last; });
}

GlyphRun UnshapedRun(const TrueTypeFontInfo& font, std::u16string_view text) {
    GlyphRun run;
    for (size_t end = 0; end < text.size();) {
        const size_t start = end;
        const uint16_t glyph = font.GlyphForCharacter(base::NextCodePoint(text, end));
        // The text of a glyph is as long as the character took, so a surrogate pair gives one
        // glyph with two units. ApplyArabicShaping counts on these lengths to find its place in
        // the text.
        run.push_back({glyph, 0, std::u16string(text.substr(start, end - start))});
    }
    return run;
}

GlyphRun ApplyArabicShaping(const TrueTypeFontInfo& font, std::u16string_view text) {
    const GlyphSubstitution rules(SfntTables(font.fontData), FourCharacterTag("arab"));
    const std::vector<uint32_t> forms = FormsOf(text);
    GlyphRun run = UnshapedRun(font, text);
    for (size_t i = 0, unit = 0; i < run.size(); ++i) {
        // Glyphs and units drift apart after a surrogate pair, so the index of the first unit is
        // carried along and looks up the form.
        const size_t own = std::exchange(unit, unit + run[i].text.size());
        run[i].form = forms[own];
        // The usual order of the text has it behind the vowel sign, but fonts join it to the letter.
        if (i > 0 && text[own] == kShadda && IsVowelSign(text[own - 1])) std::swap(run[i - 1], run[i]);
    }

    // Composition and language variants come first, since they may replace the very glyphs that
    // the form rules look for.
    bool changed = rules.Apply({FourCharacterTag("ccmp"), FourCharacterTag("locl")}, run);
    for (uint32_t form :
         {FourCharacterTag("isol"), FourCharacterTag("fina"), FourCharacterTag("medi"), FourCharacterTag("init")}) {
        // The compound assignment runs the rules even when an earlier stage has already changed
        // something; a short-circuiting "or" would skip them.
        changed |= rules.ApplyForm(form, run);
    }
    // Ligatures and contextual rules are looked up by the joined glyphs, so they have to follow
    // the forms.
    changed |= rules.Apply({FourCharacterTag("rlig")}, run);
    changed |= rules.Apply({FourCharacterTag("rclt"), FourCharacterTag("calt")}, run);
    changed |= rules.Apply({FourCharacterTag("liga"), FourCharacterTag("clig"), FourCharacterTag("mset")}, run);
    // An empty run tells the caller that no rule applied, even if a shadda has been moved above.
    return changed ? run : GlyphRun();
}

}  // namespace tavro
