/*
 * Finds formulas in a sheet's draft and rewrites its words so that a formula becomes one word with
 * a tree of parts behind it. Letters are first grouped, by the clips they are drawn in and then by
 * clusters around fractions and formula fonts. A group is explained as a whole together with the
 * level lines near it, or left as the text it was. What is found then cuts up the old words, and
 * text, looks and pictures of the new ones are added at the end of the sheet's lists. The words
 * and their formula fonts are two lists with the same indices, so they have to change together.
 */
#include "engine/blocks/reader/formula_words.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <tuple>
#include <utility>

#include "engine/blocks/formulas/formula_builder.h"
#include "engine/blocks/formulas/formula_clusters.h"
#include "engine/blocks/sheet/sheet_lines.h"
#include "engine/blocks/sheet/sheet_places.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// Explain turns away a longer group before it looks at its letters, and the group stays text.
constexpr size_t kMostLetters = 600;
constexpr double kAscent = 0.7, kDescent = 0.2;  // how far capital letters reach, of their size

// The letters must stand in a row: "max" is a word by this, "ab1cd" is not.
bool HasWord(std::u16string_view text) {
    constexpr ptrdiff_t kLeast = 3;  // letters
    return std::search_n(text.begin(), text.end(), kLeast, true,
                         [](char16_t unit, bool) { return base::IsLetter(unit); }) != text.end();
}

// Whether a row of a formula is nothing but text with lines above or below it. Where words are all that a text box has,
// so is the line between them: it belongs to a title.
bool IsLinedText(const FormulaRow& row, bool isAlone) {
    // A row without parts passes as well. Parts with lines are followed down into their own rows,
    // so one part of another kind at any depth makes the whole row a formula.
    return std::ranges::all_of(row, [&](const FormulaPart& part) {
        using enum FormulaPart::Kind;
        // A fraction counts as underlined text only if it is the sole part of its row and has a
        // word in it. So "Total" over "Sum" in a clip of its own is a title, while "a" over "b"
        // stays a formula.
        const bool isLined = part.kind == LineAbove || part.kind == LineBelow ||
                             (part.kind == Fraction && isAlone && row.size() == 1 && HasWord(TextOfFormula(row)));
        return part.kind == Text || (isLined && std::ranges::all_of(part.rows, [&](const FormulaRow& one) {
                                         return IsLinedText(one, isAlone);
                                     }));
    });
}

class FormulaReader : DraftReader {
  public:
    explicit FormulaReader(SheetDraft& draft) : DraftReader(draft) {}

    // Formulas are found while the words are still as they were, then letters are given to them,
    // then the word list is built anew. Without formulas the words stay untouched, but braced
    // parts are still told.
    FormulaWords Read(const std::vector<Fraction>& fractions, const std::vector<Rect>& shapes) {
        const std::vector<FoundFormula> found = Find(fractions, shapes);
        if (found.empty()) return {{}, BracedParts()};
        // One entry for each unit of the flow's text, null where no formula has it. The entries
        // point into the list of found formulas, which must not change from here on.
        std::vector<const FoundFormula*> owners(flow_.text.size());
        // The first formula to claim a letter keeps it. A later one that shares even one letter is
        // dropped as a whole, and its rules stay on the sheet.
        for (const FoundFormula& formula : found) {
            // No letter is in two of them.
            if (std::ranges::any_of(formula.places, [&](uint32_t unit) { return owners[unit] != nullptr; })) continue;
            for (const uint32_t unit : formula.places) owners[unit] = &formula;
            // The lines are now parts of the formula, so they must not stay on the sheet as lines
            // of their own.
            std::erase_if(sheet_.rules, [&](const Rect& rule) { return std::ranges::count(formula.rules, rule) > 0; });
        }
        std::vector<SheetWord> words;
        std::vector<FormulaFont> fonts;
        // Keeps both lists in step: a word added without its font would shift the fonts of those
        // after it.
        const auto add = [&](const SheetWord& word, FormulaFont font) {
            words.push_back(word);
            fonts.push_back(font);
        };
        for (size_t i = 0; i < sheet_.words.size(); ++i) {
            const SheetWord& word = sheet_.words[i];
            // Such a word has text beyond that of the flow, so no formula can own its letters and
            // there is no entry to look up.
            if (word.end > owners.size()) {
                add(word, formulaFonts_[i]);
                continue;
            }
            // Cuts the word wherever the owner changes. If it has units 10 to 15 and a formula
            // owns 12 and 13, the pieces are 10 to 11, 12 to 13 and 14 to 15.
            for (uint32_t start = word.start, end = start; start < word.end; start = end) {
                const FoundFormula* const owner = owners[start];
                while (end < word.end && owners[end] == owner) ++end;
                if (!owner) {
                    add(PartOf(word, start, end), formulaFonts_[i]);
                } else if (start <= std::ranges::min(owner->places) && end > std::ranges::min(owner->places)) {
                    // The formula's word takes the place of the piece with its lowest unit. Its
                    // other pieces are left out, because their letters are in the formula's text
                    // already. The places aren't sorted, so the lowest has to be searched for.
                    add(WordOf(*owner, PartOf(word, start, end)), FormulaFont::Signs);
                }
            }
        }
        // Only now may the old words go, since the loop above holds references to them.
        sheet_.words = std::move(words);
        formulaFonts_ = std::move(fonts);
        // Needs the new words and the formulas both, so it has to come before the formulas are
        // moved out. Braces that became part of a formula have the font Signs by now, so the
        // search for braced parts no longer starts from them.
        SetBlanks();
        return {std::move(formulas_), BracedParts()};
    }

  private:
    using Units = std::vector<uint32_t>;  // of the sheet's text

    // Some programs draw each formula in a clip of its own, and so say where it begins and ends.
    std::vector<Units> ClippedTexts() const {
        // On a page 800 high, a clip of 320 or more is taken for a part of the page and not for a
        // formula's own.
        constexpr double kHighest = 0.4;  // of the page
        // Compares what the clips are and not where they are stored, so runs with equal clips come
        // into one group.
        const auto before = [](const Rect* one, const Rect* other) {
            return std::tie(one->y0, one->x0, one->y1, one->x1) < std::tie(other->y0, other->x0, other->y1, other->x1);
        };
        std::map<const Rect*, Units, decltype(before)> byClip(before);
        for (const SheetWord& word : sheet_.words) {
            for (uint32_t unit = word.start; unit < word.end && unit < flow_.places.size(); ++unit) {
                const int32_t run = flow_.places[unit].run;
                const Rect* const clip = run < 0 ? nullptr : page_.Run(run).clip;
                // Only units with a run and a clip get into a group, and no group is empty. Find
                // relies on this when it asks the first unit for the clip.
                if (clip && clip->Height() < kHighest * page_.visibleBox.Height()) byClip[clip].push_back(unit);
            }
        }
        std::vector<Units> texts;
        for (auto& [clip, units] : byClip) texts.push_back(std::move(units));
        return texts;
    }

    // The order of the tests matters: a raised "2." is of a formula by its look before its point
    // can speak against it. Otherwise "12", "+" and an italic "x" are, while "3.5" and an upright
    // "a" are not.
    bool IsOfFormula(uint32_t word) const {
        constexpr std::u16string_view kNames[] = {u"sin", u"cos", u"tan", u"log", u"ln",
                                                  u"exp", u"lim", u"max", u"min", u"det"};
        const std::u16string_view text = TextOfWord(sheet_, word);
        const BlockLook& look = LookAt(sheet_.words[word].start);
        if (formulaFonts_[word] != FormulaFont::None || std::ranges::count(kNames, text) > 0) return true;
        if (look.isRaised || look.isLowered) return true;
        if (text.find_first_of(u",.;:") != text.npos) return false;
        constexpr char16_t kLettersOfMathematics = 0xD835;  // the first half of them
        const auto isSign = [&](char16_t unit) { return !base::IsLetter(unit); };
        // An empty text passes the first test, so its first unit is never read. In UTF-16 a letter
        // of mathematics takes two units, of which the first is compared here.
        return std::ranges::all_of(text, isSign) || text[0] == kLettersOfMathematics ||
               (text.size() == 1 && look.isItalic);
    }

    // Tells real formulas from underlined cells. A word belongs to the units if its first unit
    // does. Digits and signs are not enough unless they are in a formula font, as sums in cells
    // have them too.
    bool HasLetterOfFormula(const Units& units) const {
        for (uint32_t i = 0; i < sheet_.words.size(); ++i) {
            if (std::ranges::count(units, sheet_.words[i].start) == 0) continue;
            if (formulaFonts_[i] != FormulaFont::None ||
                (IsOfFormula(i) && std::ranges::any_of(TextOfWord(sheet_, i), base::IsLetter)))
                return true;
        }
        return false;
    }

    // A word as it is drawn, before marks were put on the lines that they belong to. Large signs hang anywhere.
    Rect BoxOfWord(uint32_t index) const {
        const SheetWord& word = sheet_.words[index];
        Rect box{word.left, word.y - kAscent * word.size, word.right, word.y + kDescent * word.size};
        // Without a place in the flow there is no run to ask, and the word's own line has to do.
        // With size 10 and a line at 100 the box goes from 93 to 102.
        if (word.end > flow_.places.size() || flow_.places[word.start].run < 0) return box;
        const TextPlace& place = flow_.places[word.start];
        const TextRun& run = page_.Run(place.run);
        const double y = toSheet_.Apply(run.At(0, 0)).y;
        box.y0 = y - kAscent * finder_.SizeOf(run);
        box.y1 = y + kDescent * finder_.SizeOf(run);
        // Capital letters say little about how far a sign of a formula font reaches, so a single
        // one is measured by its ink. Longer words keep the estimate.
        if (formulaFonts_[index] == FormulaFont::None || word.end > word.start + 1) return box;
        return InkOf(word.start);
    }

    std::vector<Units> ClustersOf(const std::vector<Fraction>& fractions) const {
        const auto hasFont = [](FormulaFont font) { return font != FormulaFont::None; };
        // Without fractions and formula fonts nothing hints at a formula, which spares most of the
        // work on plain text.
        if (fractions.empty() && std::ranges::none_of(formulaFonts_, hasFont)) return {};
        std::vector<FormulaWord> words;
        // Has the same indices as the list of words above, which lead from a cluster back to
        // units.
        std::vector<std::pair<uint32_t, uint32_t>> places;  // of their units
        for (uint32_t i = 0; i < sheet_.words.size(); ++i) {
            const SheetWord& word = sheet_.words[i];
            const std::u16string_view text = TextOfWord(sheet_, i);
            if (text.empty()) continue;
            const int32_t run = word.end > flow_.places.size() ? -1 : flow_.places[word.start].run;
            if (run < 0 || formulaFonts_[i] != FormulaFont::LargeSigns || text.size() == 1) {
                words.push_back({BoxOfWord(i), run < 0 ? word.size : finder_.SizeOf(page_.Run(run)), text,
                                 hasFont(formulaFonts_[i]), IsOfFormula(i)});
                // A word without a run gets an empty range: it helps to form clusters but gives no
                // units to them.
                places.emplace_back(word.start, run < 0 ? word.start : word.end);
                continue;
            }
            // A large sign may touch a letter that is only a part of what it embraces.
            for (uint32_t unit = word.start; unit < word.end; ++unit) {
                const TextPlace& place = flow_.places[unit];
                if (place.run < 0) continue;
                const TextRun& own = page_.Run(place.run);
                words.push_back({InkOf(unit), finder_.SizeOf(own), text.substr(unit - word.start, 1), true, true});
                places.emplace_back(unit, unit + 1);
            }
        }
        std::vector<Units> found;
        for (const WordIndices& cluster : FindFormulaClusters(words, sheet_.rules, fractions)) {
            Units& units = found.emplace_back();
            for (const uint32_t i : cluster) {
                for (uint32_t unit = places[i].first; unit < places[i].second; ++unit) units.push_back(unit);
            }
        }
        return found;
    }

    // What a letter covers: as much as others where the font doesn't tell, or tells nonsense.
    Rect InkOf(uint32_t unit) const {
        // The outline is used only if the unit's glyph has exactly one code and points to measure.
        // In other cases the box spans the unit's width in the run and the usual height of
        // capitals.
        const TextPlace& place = flow_.places[unit];
        if (place.run < 0) return {};
        const TextRun& run = page_.Run(place.run);
        const CharExtent extent = CharOffsetInRun(run, static_cast<size_t>(place.unit));
        const auto placed = [&](const Rect& ink) { return toSheet_.Apply(run.toPage.Apply(ink)); };
        const Rect usual = placed({extent.start, -kDescent * run.fontSize, extent.end, kAscent * run.fontSize});
        const size_t glyph = run.GlyphOfUnit(static_cast<size_t>(place.unit));
        if (glyph >= run.glyphs.size() || run.glyphs[glyph].byte >= run.raw.size()) return usual;
        std::vector<TextCode> codes;
        const size_t start = run.glyphs[glyph].byte;
        run.font->face->Decode(run.raw.substr(start, run.ByteEnd(glyph) - start), codes);
        base::GlyphOutline outline;
        if (codes.size() != 1 || !run.font->face->Outline(codes[0], outline) || outline.points.empty()) return usual;
        // Begins inside out, so that the first point sets all four sides.
        Rect box{HUGE_VAL, HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
        for (size_t i = 0; i + 1 < outline.points.size(); i += 2) {
            const double x = outline.points[i], y = outline.points[i + 1];
            box = box.United({x, y, x, y});
        }
        const double size = run.fontSize, left = run.glyphs[glyph].start;
        const Rect ink = placed({left + box.x0 * size, box.y0 * size, left + box.x1 * size, box.y1 * size});
        // One sum tests four numbers: if one of them is infinite or not a number, so is the sum.
        return std::isfinite(ink.x0 + ink.y0 + ink.x1 + ink.y1) ? ink : usual;
    }

    // False for one that isn't written along the lines.
    bool AddLetter(uint32_t unit, std::vector<FormulaLetter>& letters) const {
        // A unit without a run adds no letter and is no reason to give up the group.
        const TextPlace& place = flow_.places[unit];
        if (place.run < 0) return true;
        const TextRun& run = page_.Run(place.run);
        const Point along = toSheet_.ApplyVector({run.toPage.a, run.toPage.b});
        // Lines may lean by a hundredth: a direction of (10, 0.05) passes, (10, 0.2) does not.
        // Text that runs to the left or straight up or down fails at the first test.
        if (along.x <= 0 || std::abs(along.y) > 0.01 * along.x) return false;
        const size_t glyph = run.GlyphOfUnit(static_cast<size_t>(place.unit));
        const char16_t sign = sheet_.text[unit];
        if (glyph >= run.glyphs.size() || sign == kNoLetter) return false;
        // Several characters may be drawn as one.
        if (!letters.empty() && letters.back().place + letters.back().text.size() == unit &&
            flow_.places[unit - 1].run == place.run &&
            run.GlyphOfUnit(static_cast<size_t>(flow_.places[unit - 1].unit)) == glyph) {
            // Where one glyph shows "fi", the "i" joins the letter of the "f", which keeps the
            // place of its first unit. This works only if the units come one right after the
            // other.
            letters.back().text += sign;
            return true;
        }
        const BlockLook& look = LookAt(unit);
        letters.push_back({.ink = InkOf(unit),
                           .y = toSheet_.Apply(run.At(0, 0)).y,
                           .size = finder_.SizeOf(run),
                           .text = std::u16string(1, sign),
                           .look = {look.color, look.isBold, look.isItalic},
                           .isBeforeBlank = static_cast<size_t>(place.unit) + 1 < run.text.size() &&
                                            run.text[static_cast<size_t>(place.unit) + 1] == u' ',
                           .place = unit});
        return true;
    }

    // No value means that the group can't be read as formulas, so Find leaves its letters free for
    // another try. One letter, line or shape that doesn't fit is enough for that.
    std::optional<std::vector<FoundFormula>> Explain(const Units& units, const Rect& limits,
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
        // With letters of size 10, lines up to 5 away from the ink are looked at, but not beyond
        // the clip or page.
        const Rect around = Around(box, kReach * letters[0].size).Intersected(limits);
        std::vector<Rect> rules;
        for (const Rect& rule : sheet_.rules) {
            // What reaches out of the clip isn't drawn in it, as the lines of a cell are.
            if (!IsWithin(rule, limits)) continue;
            const bool isLevel = rule.Width() > rule.Height();
            // A line that is not wider than high and has its middle among the letters speaks
            // against the whole group.
            if (!isLevel && box.Contains(MiddleOf(rule))) return {};
            // Both ends must be near the letters too, so a long line across the page isn't taken
            // for a fraction's.
            if (isLevel && around.Contains(MiddleOf(rule)) && rule.x0 >= around.x0 && rule.x1 <= around.x1)
                rules.push_back(rule);
        }
        if (std::ranges::any_of(shapes, [&](const Rect& shape) { return box.Contains(MiddleOf(shape)); })) return {};
        std::optional<std::vector<FoundFormula>> found = FindFormulaTrees(letters, rules);
        if (!found) return found;
        // The trees know a letter by its first unit. The other units of those drawn as one are
        // added here, or Read would leave the "i" of "fi" behind as a word. They go to the end,
        // which is why places aren't sorted.
        for (const FormulaLetter& letter : letters) {
            if (letter.text.size() < 2) continue;
            for (FoundFormula& formula : *found) {
                if (std::ranges::count(formula.places, letter.place) == 0) continue;
                for (uint32_t i = 1; i < letter.text.size(); ++i) formula.places.push_back(letter.place + i);
            }
        }
        return found;
    }

    std::vector<FoundFormula> Find(const std::vector<Fraction>& fractions, const std::vector<Rect>& shapes) const {
        std::vector<FoundFormula> formulas;
        if (sheet_.isMirrored) return formulas;
        std::vector<bool> areTaken(flow_.places.size());
        const Rect page{0, 0, sheet_.width, sheet_.height};
        const auto add = [&](const Units& units, const Rect* clip) {
            const Rect limits = clip ? toSheet_.Apply(*clip) : page;
            std::optional<std::vector<FoundFormula>> found = Explain(units, limits, shapes);
            if (!found) return;
            // The whole group is taken, even the letters that end up in no formula, so that a
            // cluster doesn't explain them a second time.
            for (const uint32_t unit : units) areTaken[unit] = true;
            const bool isAlone = found->size() == 1;
            for (FoundFormula& formula : *found) {
                // Words may be underlined in a clip of their own, as spreadsheets print cells.
                if (formula.isPlain || (IsLinedText(formula.row, clip && isAlone) && !HasLetterOfFormula(units)))
                    continue;
                // The letters of each line have room above and below them, which is seen where a clip shows it.
                constexpr double kRoom = 0.15;
                // Size 10 gives 1.5 more above and below.
                formula.box.y0 -= kRoom * formula.size;
                formula.box.y1 += kRoom * formula.size;
                // Where the clip has just one formula, the box grows to the clip's full height but
                // is never made smaller by it.
                if (clip && isAlone) {
                    formula.box.y0 = std::min(formula.box.y0, limits.y0);
                    formula.box.y1 = std::max(formula.box.y1, limits.y1);
                }
                formulas.push_back(std::move(formula));
            }
        };
        // Clips go first, as they show the bounds of a formula better than distances do. A cluster
        // that shares even one unit with an explained group is skipped.
        for (const Units& units : ClippedTexts()) add(units, page_.Run(flow_.places[units[0]].run).clip);
        for (const Units& units : ClustersOf(fractions)) {
            if (std::ranges::none_of(units, [&](uint32_t unit) { return areTaken[unit]; })) add(units, nullptr);
        }
        return formulas;
    }

    // What isn't set here, such as the mark, stays that of the piece of text the formula replaces.
    SheetWord WordOf(const FoundFormula& formula, const SheetWord& first) {
        SheetWord word = first;
        word.left = static_cast<float>(formula.box.x0);
        word.right = static_cast<float>(formula.box.x1);
        word.y = static_cast<float>(formula.y);
        word.size = static_cast<float>(formula.size);
        // Font, color and link come from the first letter. Bold, italic and raised are left out,
        // since the letters in the tree have looks of their own.
        const BlockLook letters = LookAt(first.start);
        const uint32_t look = finder_.Index({.font = letters.font,
                                             .size = RoundedSize(word.size),
                                             .color = letters.color,
                                             .highlight = letters.highlight,
                                             .link = letters.link,
                                             .linkedPage = letters.linkedPage,
                                             .linkedPoint = letters.linkedPoint});
        // The text is added at the end, so the positions that other words have in it still hold.
        // The old letters stay in the text, but no word points to them.
        word.start = static_cast<uint32_t>(sheet_.text.size());
        sheet_.text += TextOfFormula(formula.row);
        word.end = static_cast<uint32_t>(sheet_.text.size());
        // Gives the look to the new units only, provided that there were as many looks as units
        // before.
        looks_.resize(sheet_.text.size(), look);
        formulas_[word.start] = {.box = formula.box,
                                 .mark = word.mark,
                                 .isWord = true,
                                 .formula = std::make_shared<const FormulaRow>(formula.row)};
        return word;
    }

    // What a formula leaves of a word that it begins or ends in.
    SheetWord PartOf(const SheetWord& word, uint32_t start, uint32_t end) const {
        // Only a side that was really cut is measured anew, by the ink of the letter next to the
        // cut. The piece must have at least one unit.
        SheetWord part = word;
        if (start > word.start && flow_.places[start].run >= 0) part.left = static_cast<float>(InkOf(start).x0);
        if (end < word.end && flow_.places[end - 1].run >= 0) part.right = static_cast<float>(InkOf(end - 1).x1);
        part.start = start;
        part.end = end;
        return part;
    }

    // Formulas have only those blanks around them that are drawn or seen.
    void SetBlanks() {
        std::vector<SheetWord>& words = sheet_.words;
        for (size_t i = 1; i < words.size(); ++i) {
            // Pairs of plain words keep the blanks they had.
            if (!formulas_.contains(words[i].start) && !formulas_.contains(words[i - 1].start)) continue;
            // Must be read before the count is cleared in the next line.
            const bool isDrawn = words[i].blanks > 0;
            words[i].blanks = 0;
            words[i].followsBlank = AreOnOneLine(words[i], words[i - 1]) &&
                                    (isDrawn || words[i].left - words[i - 1].right > kWordGap * words[i].size);
        }
    }

    // TeX's font of large signs has the parts of level braces where others have "|{z}", and no character stands for
    // them.
    std::vector<Rect> BracedParts() const {
        constexpr double kReach = 1.6;  // of the size of letters, above and below
        std::vector<Rect> parts;
        for (uint32_t i = 0; i < sheet_.words.size(); ++i) {
            const SheetWord& brace = sheet_.words[i];
            if (formulaFonts_[i] != FormulaFont::LargeSigns || TextOfWord(sheet_, i).find(u'z') == std::u16string::npos)
                continue;
            Rect part = BoxOfWord(i);
            for (uint32_t k = 0; k < sheet_.words.size(); ++k) {
                // Joins the pieces of the brace, which are words of the same font at the same
                // height.
                if (formulaFonts_[k] == FormulaFont::LargeSigns && IsEvenWith(sheet_.words[k].y, brace.y))
                    part = part.United(BoxOfWord(k));
            }
            // Fixed before the loop, so that what is added to the part can't draw in more and more
            // words. With size 10 and a line at 100 it reaches from 84 to 116.
            const Rect around{part.x0, brace.y - kReach * brace.size, part.x1, brace.y + kReach * brace.size};
            for (uint32_t k = 0; k < sheet_.words.size(); ++k) {
                if (around.Contains(MiddleOf(BoxOfWord(k)))) part = part.United(BoxOfWord(k));
            }
            parts.push_back(part);
        }
        return parts;
    }

    std::map<uint32_t, SheetPicture> formulas_;  // as FormulaWords has them
};

}  // namespace

// Changes the draft in place. A reader is good for one call, because its formulas are moved into
// the result.
FormulaWords ReadFormulas(SheetDraft& draft, const std::vector<Fraction>& fractions, const std::vector<Rect>& shapes) {
    return FormulaReader(draft).Read(fractions, shapes);
}

}  // namespace tavro
