/*
 * Finds which words of a sheet make up formulas by merging them into clusters with a union-find. A
 * flag at the root of a cluster says that something in it shows a formula. Bars, large operators,
 * accents and high brackets come first, since they set these flags and widen the places by which
 * neighbours on a line are then compared. At last, words inside the box of a formula are drawn in
 * until nothing changes. Clusters without the flag are left out, however many words they have.
 */
#include "engine/blocks/formulas/formula_clusters.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <string>

#include "engine/blocks/formulas/formula_signs.h"
#include "engine/blocks/sheet/sheet_places.h"
#include "platform/base/median.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// Some of these, such as the hyphen and the slash, are as common in plain text, so JoinNeighbours
// takes them there only with a fitting part on both sides.
constexpr std::u16string_view kJoints = u"=<>+-*/\u2212\u00B1\u00D7\u00B7\u2264\u2265\u2260\u2248\u2261\u2192\u2208";

// Lengths are parts of the size of letters, where nothing else is said.
class ClusterFinder {
  public:
    // Each word starts as a cluster of its own that is no formula, with its own box as its place.
    // The words are kept by reference and must outlive the finder.
    explicit ClusterFinder(const std::vector<FormulaWord>& words)
        : words_(words), parents_(words.size()), areFormulas_(words.size()) {
        std::iota(parents_.begin(), parents_.end(), 0u);
        std::vector<base::WeightedValue> sizes;
        for (const FormulaWord& word : words) {
            places_.push_back(word.box);
            // Weighted by length, so that many short marks don't outweigh a few long words of the
            // usual size.
            sizes.push_back({word.size, static_cast<double>(word.text.size())});
        }
        usual_ = base::MedianOf(std::move(sizes));
    }

    std::vector<WordIndices> Find(const std::vector<Rect>& rules, const std::vector<Fraction>& fractions) {
        for (const Rect& rule : rules) {
            // Compared exactly: a fraction vouches for a rule only when its bar has the very same
            // coordinates.
            const bool isKnown = std::ranges::any_of(fractions, [&](const Fraction& one) { return one.bar == rule; });
            JoinAtBar(rule, isKnown);
        }
        for (uint32_t i = 0; i < words_.size(); ++i) {
            JoinLimits(i);
            JoinAccent(i);
        }
        // Must come before JoinNeighbours, which reads the flags set here to tell text from
        // formulas.
        JoinInBrackets();
        JoinNeighbours();
        // This ends, as each pass that reports a change has merged at least two clusters.
        while (JoinWhatIsAmong()) {
        }
        // Clusters come in the order of their root words, which need not be their order on the
        // sheet. The words within each are in ascending order.
        std::map<uint32_t, WordIndices> clusters;
        for (uint32_t i = 0; i < words_.size(); ++i) {
            if (IsFormula(i)) clusters[ClusterOf(i)].push_back(i);
        }
        std::vector<WordIndices> found;
        for (auto& [cluster, words] : clusters) found.push_back(std::move(words));
        return found;
    }

  private:
    // Parts of a formula may lie over each other, and are no further apart than that.
    static constexpr double kOver = 0.3, kReach = 0.7;

    // Halves the path on its way up, so that later lookups are short. It writes to the parents and
    // therefore isn't const.
    uint32_t ClusterOf(uint32_t word) {
        while (parents_[word] != word) word = parents_[word] = parents_[parents_[word]];
        return word;
    }
    bool IsFormula(uint32_t word) { return areFormulas_[ClusterOf(word)]; }
    // The flag is carried over to the new root, and that of the old root is out of date from here
    // on, so flags are to be read through IsFormula. Joining two unmarked clusters doesn't make
    // them a formula.
    void Join(uint32_t one, uint32_t other) {
        one = ClusterOf(one);
        other = ClusterOf(other);
        parents_[other] = one;
        areFormulas_[one] = areFormulas_[one] || areFormulas_[other];
    }
    // Unlike Join, this marks the cluster as a formula, even if it is given a single word.
    void JoinAll(const WordIndices& words) {
        if (words.empty()) return;
        for (const uint32_t word : words) Join(words[0], word);
        areFormulas_[ClusterOf(words[0])] = true;
    }

    template <typename Test>
    WordIndices WordsWhere(Test test) const {
        WordIndices words;
        for (uint32_t i = 0; i < words_.size(); ++i) {
            if (test(words_[i])) words.push_back(i);
        }
        return words;
    }

    // Bars of fractions and roots, and lines above letters.
    void JoinAtBar(const Rect& bar, bool isFraction) {
        if (!MayBeBar(bar)) return;
        const double y = MiddleOf(bar).y;
        const auto isWithin = [&](const FormulaWord& word) {
            const double x = MiddleOf(word.box).x;
            return x > bar.x0 - kTouch && x < bar.x1 + kTouch;
        };
        // A root sign ends where the bar begins and is about as high at its top. For a size of 10,
        // both may be off by less than 3. Words must not be empty here, as the last letter is
        // read.
        const WordIndices roots = WordsWhere([&](const FormulaWord& word) {
            return word.text.back() == kRoot && std::abs(word.box.x1 - bar.x0) < kOver * word.size &&
                   std::abs(word.box.y0 - y) < kOver * word.size;
        });
        if (!roots.empty()) {
            const double bottom = words_[roots[0]].box.y1;
            // The sign tells how far down the root reaches: a word is inside if it starts above
            // the bottom of the sign and not far above the bar.
            WordIndices inside = WordsWhere([&](const FormulaWord& word) {
                return isWithin(word) && word.box.y1 > y && word.box.y0 < bottom && word.box.y0 > y - kOver * word.size;
            });
            inside.push_back(roots[0]);
            return JoinAll(inside);
        }
        // For a size of 10 and a bar at y 100, the bottom of such a word lies between 93 and 103.
        const WordIndices above = WordsWhere([&](const FormulaWord& word) {
            const double gap = y - word.box.y1;
            return isWithin(word) && gap > -kOver * word.size && gap < kReach * word.size;
        });
        WordIndices all = WordsWhere([&](const FormulaWord& word) {
            const double gap = word.box.y0 - y;
            return isWithin(word) && gap > -kOver * word.size && gap < kReach * word.size;
        });
        // A line with nothing below it, such as one that underlines text, joins nothing.
        if (all.empty()) return;
        const auto hasFont = [&](uint32_t i) { return words_[i].hasFont; };
        Rect whole = words_[all[0]].box;
        for (const uint32_t i : all) whole = whole.United(words_[i].box);
        // With nothing above, it may be a line over letters. It must be as long as these and all
        // of them need a font of formulas, or else a rule above a line of text would make that a
        // formula.
        if (above.empty()) {
            const bool isAsLong = std::abs(whole.Width() - bar.Width()) < kOver * words_[all[0]].size;
            if (isAsLong && std::ranges::all_of(all, hasFont)) JoinAll(all);
            return;
        }
        all.insert(all.end(), above.begin(), above.end());
        // A bar that isn't known as that of a fraction needs at least one word in a font of
        // formulas, since rules between rows of text look the same.
        if (!isFraction && std::ranges::none_of(all, hasFont)) return;
        JoinAll(all);
        // Without this, a sign beside the bar might share no height with either the upper or the
        // lower part, and would not be found as a neighbour.
        SetPlace(all, bar);
    }

    // Gives words one place: what stands beside one of them stands beside all.
    void SetPlace(const WordIndices& words, Rect whole) {
        // The whole is complete before it is given to any word. It starts from the places, not the
        // boxes, so what an earlier bar has widened stays so.
        for (const uint32_t i : words) whole = whole.United(places_[i]);
        for (const uint32_t i : words) places_[i] = whole;
    }

    // The limits of sums and the like, and what stands below "lim", belong to these.
    void JoinLimits(uint32_t i) {
        constexpr double kBeside = 0.5;
        const FormulaWord& sign = words_[i];
        const bool isOperator = sign.hasFont && IsAmong(kOperators, sign.text[0]);
        if (!isOperator && std::ranges::count(kNamesWithLimits, sign.text) == 0) return;
        WordIndices limits = WordsWhere([&](const FormulaWord& word) {
            // Negative where both share some height. With a sign from 100 to 120, a word from 123
            // to 130 has a gap of 3, and one from 102 to 108 has -8, which passes only as a limit
            // behind an operator.
            const double gap = std::max(word.box.y0 - sign.box.y1, sign.box.y0 - word.box.y1);
            const bool isBehind = isOperator && gap < 0 && word.box.x0 > MiddleOf(sign.box).x;
            return word.size < kSizeOfMarks * std::max(sign.size, usual_) && (gap > -kOver * word.size || isBehind) &&
                   gap < kReach * word.size && word.box.x0 < sign.box.x1 + kBeside * word.size &&
                   word.box.x1 > sign.box.x0 - kBeside * word.size;
        });
        // An operator is a formula even on its own, while a name such as "lim" without limits
        // stays text.
        if (!isOperator && limits.empty()) return;
        // They may have further lines.
        for (size_t k = 0; k < limits.size(); ++k) {
            // Refers to the words and not to the list of limits, which may grow and move below.
            // Words found here are searched in turn, and as each is added once, the loop ends.
            const FormulaWord& limit = words_[limits[k]];
            const WordIndices next = WordsWhere([&](const FormulaWord& word) {
                // Further lines are looked for only beneath limits that start lower than the top
                // of the sign, so one above it doesn't lead down into the formula.
                return word.size < kSizeOfMarks * usual_ && word.box.x0 < limit.box.x1 && word.box.x1 > limit.box.x0 &&
                       std::abs(word.box.y0 - limit.box.y1) < kOver * word.size && limit.box.y0 > sign.box.y0;
            });
            for (const uint32_t word : next) {
                if (std::ranges::count(limits, word) == 0) limits.push_back(word);
            }
        }
        limits.push_back(i);
        JoinAll(limits);
        SetPlace(limits, sign.box);
    }

    // Joins an accent with several letters below it. That of a single one is a part of it.
    void JoinAccent(uint32_t i) {
        const FormulaWord& accent = words_[i];
        if (!accent.hasFont || accent.text.size() != 1 || !IsAmong(kFormulaAccents, accent.text[0])) return;
        WordIndices below = WordsWhere([&](const FormulaWord& word) {
            // The gap may be negative, as the box of an accent can reach into the letters below.
            // Their middles must still be lower than it.
            const double x = MiddleOf(word.box).x, gap = word.box.y0 - accent.box.y1;
            return x > accent.box.x0 && x < accent.box.x1 && std::abs(gap) < kReach * word.size &&
                   MiddleOf(word.box).y > accent.box.y1;
        });
        if (below.empty()) return;
        below.push_back(i);
        JoinAll(below);
    }

    struct Bracket {
        char16_t sign;
        Rect box;
        WordIndices words;  // some are built of several signs
        double size;
    };
    std::vector<Bracket> HighBrackets() const {
        constexpr double kHigh = 1.3;
        std::vector<Bracket> brackets;
        for (uint32_t i = 0; i < words_.size(); ++i) {
            const FormulaWord& word = words_[i];
            if (word.text.size() != 1) continue;
            // Pieces of a built bracket are replaced by the whole one. A blank leaves open which
            // it is, until a further piece tells.
            const char16_t whole = WholeBracketOf(word.text[0]), sign = whole ? whole : word.text[0];
            if (sign != u' ' && !IsBracket(sign)) continue;
            const double near = kOver * word.size;
            // Only pieces are added to a bracket found before; a complete one starts its own. They
            // must be in one column and touch or nearly so.
            const auto upper = std::ranges::find_if(brackets, [&](const Bracket& other) {
                return whole && std::abs(MiddleOf(other.box).x - MiddleOf(word.box).x) < near &&
                       word.box.y0 < other.box.y1 + near && word.box.y1 > other.box.y0 - near;
            });
            if (upper == brackets.end()) {
                brackets.push_back({sign, word.box, {i}, word.size});
                continue;
            }
            upper->box = upper->box.United(word.box);
            upper->words.push_back(i);
            if (upper->sign == u' ') upper->sign = sign;
        }
        // Checked only now, as a single piece may be too low by itself. With a size of 10, a
        // bracket must be at least 13 high.
        std::erase_if(brackets, [](const Bracket& one) { return one.box.Height() < kHigh * one.size; });
        return brackets;
    }

    // Joins what stands behind a high bracket: up to the closing one, or as far as it goes on without wide gaps.
    void JoinInBrackets() {
        constexpr double kWidestColumn = 2.5;
        const std::vector<Bracket> brackets = HighBrackets();
        for (const Bracket& bracket : brackets) {
            if (!MayOpen(bracket.sign)) continue;
            const Rect& box = bracket.box;
            double end = HUGE_VAL;
            for (const Bracket& other : brackets) {
                // Asking for the same top and bottom keeps lower brackets inside from closing this
                // one. Of those that fit, the nearest is taken; without any, only a wide gap ends
                // the search.
                const bool isAsHigh = std::abs(other.box.y0 - box.y0) < kOver * bracket.size &&
                                      std::abs(other.box.y1 - box.y1) < kOver * bracket.size;
                if (isAsHigh && other.box.x0 > box.x1 && MayClose(other.sign)) end = std::min(end, other.box.x1);
            }
            WordIndices behind = WordsWhere([&](const FormulaWord& word) {
                const Point middle = MiddleOf(word.box);
                return middle.y > box.y0 && middle.y < box.y1 && word.box.x0 >= box.x0;
            });
            std::ranges::sort(behind, {}, [&](uint32_t i) { return words_[i].box.x0; });
            WordIndices inside;
            for (double reach = box.x1; const uint32_t i : behind) {
                const Rect& own = words_[i].box;
                // With a size of 10 and a reach of 20, a word from 40 to 60 is taken and moves the
                // reach to 60. One that starts at 90 is then 30 away, more than 25, and ends it.
                if (own.x0 > end || own.x0 - reach > kWidestColumn * bracket.size) break;
                reach = std::max(reach, own.x1);
                inside.push_back(i);
            }
            // The pieces of the bracket are among those found, so a bracket with nothing behind it
            // makes no formula.
            if (inside.size() > bracket.words.size()) JoinAll(inside);
        }
    }

    // Pairs on one line, with the gap between them.
    template <typename Take>
    void ForNeighbours(double widest, Take take) const {
        constexpr double kLeastShared = 0.15;  // of the lower one's height
        WordIndices order(words_.size());
        std::iota(order.begin(), order.end(), 0u);
        std::ranges::sort(order, {}, [&](uint32_t i) { return places_[i].y0; });
        for (size_t a = 0; a < order.size(); ++a) {
            const Rect& one = places_[order[a]];
            // Sorted by their tops, all places after the first one that starts below this one do
            // so too, so the search can stop there.
            for (size_t b = a + 1; b < order.size() && places_[order[b]].y0 < one.y1; ++b) {
                const Rect& other = places_[order[b]];
                const double size = std::max(words_[order[a]].size, words_[order[b]].size);
                // Negative where they overlap. From 10 to 30 and from 36 to 50 with a size of 12,
                // it is 6 / 12 = 0.5: near enough on a line of signs, but too far in a text.
                const double gap = std::max(one.x0 - other.x1, other.x0 - one.x1) / size;
                const double shared = std::min(one.y1, other.y1) - std::max(one.y0, other.y0);
                if (gap < widest && shared > kLeastShared * std::min(one.Height(), other.Height()))
                    take(order[a], order[b], gap);
            }
        }
    }

    // The signs of a line without words may stand far apart.
    void JoinNeighbours() {
        constexpr double kWidestInText = 0.45, kWidest = 1.2, kFarthest = 4;
        const auto isText = [&](uint32_t i) {
            const FormulaWord& word = words_[i];
            return !word.isSign && !IsFormula(i) && word.text.size() > 1 && base::IsLetter(word.text[0]);
        };
        // These flags are settled before anything is joined below, so the result doesn't hang on
        // the order in which pairs are met.
        std::vector<bool> areInText(words_.size()), areJoints, belong;
        ForNeighbours(kFarthest, [&](uint32_t i, uint32_t k, double) {
            if (isText(i)) areInText[k] = true;
            if (isText(k)) areInText[i] = true;
        });
        for (uint32_t i = 0; i < words_.size(); ++i) {
            const std::u16string_view text = words_[i].text;
            const bool isFormula = IsFormula(i), isAlone = text.size() == 1 && !areInText[i];
            areJoints.push_back(areInText[i] && !isFormula && text.find_first_not_of(kJoints) == text.npos);
            // A single letter beside words may be a word itself, so in a text it has to be a sign
            // or in a formula already.
            belong.push_back(words_[i].isSign || isFormula || isAlone);
        }
        // In a text a sign belongs to a formula when what stands on its other side does so, too.
        std::vector<std::pair<int64_t, int64_t>> beside(words_.size(), {-1, -1});
        ForNeighbours(kWidest, [&](uint32_t i, uint32_t k, double gap) {
            if (!belong[i] || !belong[k] || gap > (areInText[i] || areInText[k] ? kWidestInText : kWidest)) return;
            const auto set = [&](uint32_t joint, uint32_t other) {
                (places_[other].x0 < places_[joint].x0 ? beside[joint].first : beside[joint].second) = other;
            };
            if (areJoints[i]) set(i, k);
            if (areJoints[k]) set(k, i);
            // Joints are only noted above and wait for both sides; other pairs are joined at once.
            if (!areJoints[i] && !areJoints[k]) Join(i, k);
        });
        for (uint32_t i = 0; i < words_.size(); ++i) {
            const auto [before, behind] = beside[i];
            // An equals sign between a formula and a plain word has one side unset and stays with
            // the text.
            if (before < 0 || behind < 0) continue;
            Join(i, static_cast<uint32_t>(before));
            Join(i, static_cast<uint32_t>(behind));
        }
    }

    // Joins all words that stand among those of a formula: nothing else does.
    bool JoinWhatIsAmong() {
        std::map<uint32_t, Rect> formulas;
        // Uses the boxes of the words, not their places, as they are at the start of the pass.
        // What a grown formula newly covers is found in the next one.
        for (uint32_t i = 0; i < words_.size(); ++i) {
            if (!IsFormula(i)) continue;
            Rect& place = formulas.try_emplace(ClusterOf(i), words_[i].box).first->second;
            place = place.United(words_[i].box);
        }
        bool hasJoined = false;
        for (uint32_t i = 0; i < words_.size(); ++i) {
            for (const auto& [cluster, place] : formulas) {
                // An earlier join in this pass may have put the cluster under another root, so it
                // is looked up again.
                if (ClusterOf(i) == ClusterOf(cluster) || !place.Contains(MiddleOf(words_[i].box))) continue;
                // Brings in the whole cluster of the word, even parts of it that lie outside the
                // box.
                Join(cluster, i);
                hasJoined = true;
            }
        }
        return hasJoined;
    }

    const std::vector<FormulaWord>& words_;
    std::vector<Rect> places_;  // of the words; the parts of a fraction have that of all of it
    std::vector<uint32_t> parents_;
    // Valid at the root of a cluster only.
    std::vector<bool> areFormulas_;  // more than a line of text
    double usual_ = 0;
};

}  // namespace

std::vector<WordIndices> FindFormulaClusters(const std::vector<FormulaWord>& words, const std::vector<Rect>& rules,
                                             const std::vector<Fraction>& fractions) {
    // Each rule and each word may be compared with all words, so the time grows with the product.
    // Beyond the limit, no formulas are found at all.
    if (std::max(words.size(), rules.size()) > kMostCompared) return {};
    return ClusterFinder(words).Find(rules, fractions);
}

}  // namespace tavro
