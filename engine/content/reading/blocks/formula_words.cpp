#include "engine/content/reading/blocks/formula_words.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>

#include "engine/content/reading/blocks/formula_clusters.h"
#include "engine/content/reading/blocks/sheet_lines.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr size_t kMostLetters = 600;

Point MiddleOf(const Rect& box) {
    return {(box.x0 + box.x1) / 2, (box.y0 + box.y1) / 2};
}

}  // namespace

// Some programs draw each formula in a clip of its own, and so say where it begins and ends.
std::vector<FormulaWords::Units> FormulaWords::ClippedTexts() const {
    constexpr double kHighest = 0.4;  // of the page
    const auto before = [](const Rect* one, const Rect* other) {
        return std::tie(one->y0, one->x0, one->y1, one->x1) < std::tie(other->y0, other->x0, other->y1, other->x1);
    };
    std::map<const Rect*, Units, decltype(before)> byClip(before);
    for (const SheetWord& word : sheet_.words) {
        for (uint32_t unit = word.start; unit < word.end && unit < flow_.places.size(); ++unit) {
            const int32_t run = flow_.places[unit].run;
            const Rect* const clip = run < 0 ? nullptr : page_.Run(run).clip;
            if (clip && clip->Height() < kHighest * page_.visibleBox.Height()) byClip[clip].push_back(unit);
        }
    }
    std::vector<Units> texts;
    for (auto& [clip, units] : byClip) texts.push_back(std::move(units));
    return texts;
}

bool FormulaWords::IsOfFormula(uint32_t word) const {
    constexpr std::u16string_view kNames[] = {u"sin", u"cos", u"tan", u"log", u"ln",
                                              u"exp", u"lim", u"max", u"min", u"det"};
    const std::u16string_view text = TextOfWord(sheet_, word);
    if (fonts_[word] != FormulaFont::None || std::ranges::count(kNames, text) > 0) return true;
    if (text.find_first_of(u",.;:") != text.npos) return false;
    const auto isSign = [&](char16_t unit) { return !base::IsLetter(unit); };
    return std::ranges::all_of(text, isSign) ||
           (text.size() == 1 && sheet_.looks[looks_[sheet_.words[word].start]].isItalic);
}

// As it is drawn, before marks were put on the lines that they belong to. Large signs hang anywhere.
Rect FormulaWords::BoxOfWord(uint32_t index) const {
    constexpr double kAscent = 0.7, kDescent = 0.2;
    const SheetWord& word = sheet_.words[index];
    Rect box{word.left, word.y - kAscent * word.size, word.right, word.y + kDescent * word.size};
    if (word.end > flow_.places.size() || flow_.places[word.start].run < 0) return box;
    const TextPlace& place = flow_.places[word.start];
    const TextRun& run = page_.Run(place.run);
    const double y = toSheet_.Apply(run.At(0, 0)).y;
    box.y0 = y - kAscent * run.size;
    box.y1 = y + kDescent * run.size;
    if (fonts_[index] != FormulaFont::None && word.end == word.start + 1)
        box = InkOf(run, run.GlyphOfUnit(static_cast<size_t>(place.unit)));
    return box;
}

std::vector<FormulaWords::Units> FormulaWords::ClustersOf(const std::vector<Fraction>& fractions) const {
    const auto hasFont = [](FormulaFont font) { return font != FormulaFont::None; };
    if (fractions.empty() && std::ranges::none_of(fonts_, hasFont)) return {};
    std::vector<FormulaWord> words;
    for (uint32_t i = 0; i < sheet_.words.size(); ++i) {
        const SheetWord& word = sheet_.words[i];
        const int32_t run = word.end > flow_.places.size() ? -1 : flow_.places[word.start].run;
        words.push_back({BoxOfWord(i), run < 0 ? word.size : page_.Run(run).size, TextOfWord(sheet_, i),
                         hasFont(fonts_[i]), IsOfFormula(i)});
    }
    std::vector<Units> found;
    for (const WordIndices& cluster : FindFormulaClusters(words, sheet_.rules, fractions)) {
        Units& units = found.emplace_back();
        for (const uint32_t i : cluster) {
            const uint32_t end = std::min(sheet_.words[i].end, static_cast<uint32_t>(flow_.places.size()));
            for (uint32_t unit = sheet_.words[i].start; unit < end; ++unit) units.push_back(unit);
        }
    }
    return found;
}

Rect FormulaWords::InkOf(const TextRun& run, size_t glyph) const {
    constexpr double kAscent = 0.7, kDescent = 0.2;
    const TextGlyph& place = run.glyphs[glyph];
    Rect ink{place.start, -kDescent * run.fontSize, place.end, kAscent * run.fontSize};
    std::vector<TextCode> codes;
    run.font->face->Decode(run.raw.substr(place.byte, run.ByteEnd(glyph) - place.byte), codes);
    base::GlyphOutline outline;
    if (codes.size() == 1 && run.font->face->Outline(codes[0], outline) && !outline.points.empty()) {
        Rect box{HUGE_VAL, HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
        for (size_t i = 0; i + 1 < outline.points.size(); i += 2) {
            const double x = outline.points[i], y = outline.points[i + 1];
            box = box.United({x, y, x, y});
        }
        ink = {place.start + box.x0 * run.fontSize, box.y0 * run.fontSize, place.start + box.x1 * run.fontSize,
               box.y1 * run.fontSize};
    }
    return toSheet_.Apply(run.toPage.Apply(ink));
}

// False for one that isn't written along the lines.
bool FormulaWords::AddLetter(uint32_t unit, std::vector<FormulaLetter>& letters) const {
    const TextPlace& place = flow_.places[unit];
    if (place.run < 0) return true;
    const TextRun& run = page_.Run(place.run);
    const Point along = toSheet_.ApplyVector({run.toPage.a, run.toPage.b});
    if (along.x <= 0 || std::abs(along.y) > 0.01 * along.x) return false;
    const size_t glyph = run.GlyphOfUnit(static_cast<size_t>(place.unit));
    const char16_t sign = sheet_.text[unit];
    if (glyph >= run.glyphs.size() || sign == kNoLetter) return false;
    // Several characters may be drawn as one.
    if (!letters.empty() && letters.back().place + letters.back().text.size() == unit &&
        flow_.places[unit - 1].run == place.run &&
        run.GlyphOfUnit(static_cast<size_t>(flow_.places[unit - 1].unit)) == glyph) {
        letters.back().text += sign;
        return true;
    }
    const BlockLook& look = sheet_.looks[looks_[unit]];
    letters.push_back({.ink = InkOf(run, glyph),
                       .y = toSheet_.Apply(run.At(0, 0)).y,
                       .size = run.size,
                       .text = std::u16string(1, sign),
                       .look = {look.color, look.isBold, look.isItalic},
                       .isBeforeBlank = static_cast<size_t>(place.unit) + 1 < run.text.size() &&
                                        run.text[static_cast<size_t>(place.unit) + 1] == u' ',
                       .place = unit});
    return true;
}

std::optional<std::vector<FoundFormula>> FormulaWords::Explain(const Units& units, const Rect& limits,
                                                               const std::vector<Rect>& shapes) const {
    constexpr double kReach = 0.5;  // of the size of letters: lines may stand above and below them
    if (units.empty() || units.size() > kMostLetters) return {};
    std::vector<FormulaLetter> letters;
    for (const uint32_t unit : units) {
        if (!AddLetter(unit, letters)) return {};
    }
    if (letters.empty()) return {};
    Rect box = letters[0].ink;
    for (const FormulaLetter& letter : letters) box = box.United(letter.ink);
    const double reach = kReach * letters[0].size;
    const Rect around = Rect{box.x0 - reach, box.y0 - reach, box.x1 + reach, box.y1 + reach}.Intersected(limits);
    std::vector<Rect> rules;
    for (const Rect& rule : sheet_.rules) {
        const bool isLevel = rule.Width() > rule.Height();
        if (!isLevel && box.Contains(MiddleOf(rule))) return {};
        if (isLevel && around.Contains(MiddleOf(rule)) && rule.x0 > around.x0 && rule.x1 < around.x1)
            rules.push_back(rule);
    }
    if (std::ranges::any_of(shapes, [&](const Rect& shape) { return box.Contains(MiddleOf(shape)); })) return {};
    return FindFormulaTrees(letters, rules);
}

std::vector<FoundFormula> FormulaWords::Find(const std::vector<Fraction>& fractions, std::vector<Rect>& known,
                                             const std::vector<Rect>& shapes) const {
    std::vector<FoundFormula> formulas;
    if (sheet_.isMirrored) return formulas;
    std::vector<bool> areTaken(flow_.places.size()), areUnexplained(flow_.places.size());
    const Rect page{0, 0, sheet_.width, sheet_.height};
    const auto add = [&](const Units& units, const Rect* clip) {
        const Rect limits = clip ? toSheet_.Apply(*clip) : page;
        std::optional<std::vector<FoundFormula>> found = Explain(units, limits, shapes);
        for (const uint32_t unit : units) (found ? areTaken : areUnexplained)[unit] = true;
        if (!found) return;
        const bool isAlone = found->size() == 1;
        std::erase_if(*found, [](const FoundFormula& formula) { return formula.isPlain; });
        for (FoundFormula& formula : *found) {
            // The letters of each line have room above and below them, which is seen where a clip shows it.
            constexpr double kRoom = 0.15;
            formula.box.y0 -= kRoom * formula.size;
            formula.box.y1 += kRoom * formula.size;
            if (clip && isAlone) {
                formula.box.y0 = std::min(formula.box.y0, limits.y0);
                formula.box.y1 = std::max(formula.box.y1, limits.y1);
            }
            formulas.push_back(std::move(formula));
        }
    };
    for (const Units& units : ClippedTexts()) add(units, page_.Run(flow_.places[units[0]].run).clip);
    areUnexplained.assign(areUnexplained.size(), false);
    for (const Units& units : ClustersOf(fractions)) {
        if (std::ranges::none_of(units, [&](uint32_t unit) { return areTaken[unit]; })) add(units, nullptr);
    }
    // One that is known is explained as a whole or stays as it is.
    std::erase_if(known, [&](const Rect& box) {
        const auto isInside = [&](const FoundFormula& formula) { return !box.Intersected(formula.box).IsEmpty(); };
        for (const SheetWord& word : sheet_.words) {
            if (word.end > areUnexplained.size() || !areUnexplained[word.start] || !box.Contains(MiddleOfWord(word)))
                continue;
            std::erase_if(formulas, isInside);
            return false;
        }
        return std::ranges::any_of(formulas, isInside);
    });
    return formulas;
}

}  // namespace tavro
