/*
 * Finds fractions set within a line of text, starting from the drawn lines that may be their bars.
 * FractionFinder sorts the words by baseline once, so that WordsNear can search by height for each
 * bar. Fill collects the words above and below, adds their marks, and then checks that both parts
 * fit the bar and that the bar stands in a line. A bar that fails a check is dropped with what was
 * gathered for it.
 */
#include "engine/blocks/formulas/fractions_in_lines.h"

#include <algorithm>
#include <cmath>

#include "engine/blocks/sheet/sheet_places.h"

namespace tavro {
namespace {

// Where signs stand that are centred on the height of a line's letters: minus, plus and the bars of fractions.
constexpr double kAxis = 0.3;

class FractionFinder {
  public:
    explicit FractionFinder(const PageSheet& sheet) : sheet_(sheet) {
        for (uint32_t i = 0; i < sheet.words.size(); ++i) byHeight_.push_back(i);
        std::ranges::sort(byHeight_, {}, [&](uint32_t i) { return sheet.words[i].y; });
    }

    std::vector<Fraction> Find() const {
        std::vector<Fraction> fractions;
        for (const Rect& bar : sheet_.rules) {
            if (!MayBeBar(bar)) continue;
            Fraction fraction{.box = bar, .bar = bar};
            if (Fill(fraction)) fractions.push_back(std::move(fraction));
        }
        return fractions;
    }

  private:
    // The words whose baselines are no further from a height than that.
    template <typename Test>
    WordIndices WordsNear(double y, double reach, Test test) const {
        const auto first = std::ranges::lower_bound(byHeight_, y - reach, {},
                                                    [&](uint32_t i) { return static_cast<double>(sheet_.words[i].y); });
        WordIndices found;
        for (auto i = first; i != byHeight_.end() && sheet_.words[*i].y < y + reach; ++i) {
            if (test(sheet_.words[*i])) found.push_back(*i);
        }
        std::ranges::sort(found);
        return found;
    }

    bool Fill(Fraction& fraction) const {
        constexpr double kReach = 40;
        const Rect& bar = fraction.bar;
        const double y = MiddleOf(bar).y;
        const auto overlaps = [&](const SheetWord& word) {
            return word.right > bar.x0 + kAtOnePlace && word.left < bar.x1 - kAtOnePlace;
        };
        // Distances go by each word's own size. At size 10 a baseline above the bar is 0.2 to 9
        // away, one below it 5.5 to 14.5, since those letters rise from their baseline towards the
        // bar.
        fraction.above = WordsNear(y, kReach, [&](const SheetWord& word) {
            const double up = (y - word.y) / word.size;
            return overlaps(word) && up > 0.02 && up < 0.9;
        });
        fraction.below = WordsNear(y, kReach, [&](const SheetWord& word) {
            const double down = (word.y - y) / word.size;
            return overlaps(word) && down > 0.55 && down < 1.45;
        });
        // AddMarks reads the first word of each part, so neither may be empty.
        if (fraction.above.empty() || fraction.below.empty()) return false;
        // Marks come before the measuring, because they count for the width and the middle of
        // their part.
        AddMarks(fraction.above, bar);
        AddMarks(fraction.below, bar);
        double widest = 0, size = 0;
        for (const WordIndices* side : {&fraction.above, &fraction.below}) {
            Span sides = kNowhere;
            for (const uint32_t i : *side) {
                const SheetWord& word = sheet_.words[i];
                sides = sides.United({word.left, word.right});
                size = std::max<double>(size, word.size);
                fraction.box = fraction.box.United(BoxOfWord(word));
            }
            if (sides.left < bar.x0 - kAtOnePlace || sides.right > bar.x1 + kAtOnePlace) return false;
            // The sums of the ends differ by twice the distance of the middles, so that may be
            // half a size at most. With a bar from 10 to 30 and words from 12 to 20 the difference
            // is 8, which passes at size 10.
            if (std::abs(sides.left + sides.right - bar.x0 - bar.x1) > size) return false;  // both are centred
            widest = std::max(widest, sides.Width());
        }
        // The bar may be at most one size longer than the wider part: at size 10 a bar of 30 needs
        // a part of 20.
        return widest >= bar.Width() - size && StandsInLine(bar, size);
    }

    // Exponents and indices may be further from the bar.
    void AddMarks(WordIndices& part, const Rect& bar) const {
        constexpr double kFarthest = 0.8;
        const SheetWord base = sheet_.words[part[0]];
        for (const uint32_t i : WordsNear(base.y, kFarthest * base.size, [&](const SheetWord& word) {
                 return word.size < kSizeOfMarks * base.size && word.left > bar.x0 && word.right < bar.x1 + kTouch;
             })) {
            // The search also finds words that the part already has.
            if (std::ranges::count(part, i) == 0) part.push_back(i);
        }
        // Marks were added at the end; this puts them behind the letters they follow.
        std::ranges::sort(part, {}, [&](uint32_t i) { return sheet_.words[i].left; });
    }

    // Whether something of the line that a fraction stands in is beside its bar. Underlined words have nothing there.
    bool StandsInLine(const Rect& bar, double size) const {
        constexpr double kNearest = 1.2, kOff = 0.2;  // of the size of letters
        const double y = MiddleOf(bar).y;
        // The bar is above the line's baseline by `kAxis` of the size, so at size 10 the search is
        // centred 3 below it. A gap down to -1 lets a neighbour touch the bar, while words over or
        // under it overlap more and don't count.
        return !WordsNear(y + kAxis * size, size, [&](const SheetWord& word) {
                    const double gap = std::max(bar.x0 - word.right, word.left - bar.x1);
                    return std::abs(MiddleHeightOf(word) - y) < kOff * word.size && gap > -1 &&
                           gap < kNearest * word.size;
                }).empty();
    }

    const PageSheet& sheet_;
    WordIndices byHeight_;
};

}  // namespace

std::vector<Fraction> FindFractions(const PageSheet& sheet) {
    // Without drawn lines there can be no bars, and the words needn't be sorted.
    if (sheet.rules.empty() || IsOfLines(sheet)) return {};
    return FractionFinder(sheet).Find();
}

}  // namespace tavro
