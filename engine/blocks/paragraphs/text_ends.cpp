#include "engine/blocks/paragraphs/text_ends.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace tavro {
namespace {

// Where the text of a line begins: an indented first line counts to those below it.
double SideOf(const std::vector<SheetLine>& lines, const std::vector<LineStart>& starts, size_t i) {
    if (i + 1 == lines.size()) return starts[i].left;
    const double indent = starts[i].left - lines[i + 1].left;
    return indent > 0 && indent < kMostIndent * lines[i].size ? lines[i + 1].left : starts[i].left;
}

// Where most of the lines end, and how many do. A few may reach further, such as one with a long address.
std::pair<double, size_t> CommonestEnd(const std::vector<SheetLine>& lines, const std::vector<size_t>& indices) {
    std::pair<double, size_t> most{0, 0};
    for (const size_t i : indices) {
        const double right = lines[i].right;
        const auto same = static_cast<size_t>(std::ranges::count_if(
            indices, [&](size_t k) { return lines[k].right <= right && right - lines[k].right < kEvenPlace; }));
        if (same > most.second || (same == most.second && right > most.first)) most = {right, same};
    }
    return most;
}

TextEnd EndAmong(const std::vector<SheetLine>& lines, const std::vector<LineStart>& starts,
                 const std::vector<size_t>& alike) {
    constexpr double kLeftFree = 1.5;  // of the size of letters, by programs that look at the lines below, too
    constexpr double kShortest = 12, kShortestOfIdeographs = 18;
    constexpr size_t kLeastPairs = 4, kLeastWords = 3;
    TextEnd found;
    std::vector<size_t> longOnes;
    for (const size_t i : alike) {
        found.farthest = std::max(found.farthest, lines[i].right);
        // Ideographs are equally wide, and so are short lines of them.
        const double shortest = starts[i].isIdeograph ? kShortestOfIdeographs : kShortest;
        if (lines[i].Width() > shortest * lines[i].size) longOnes.push_back(i);
    }
    const auto [end, same] = CommonestEnd(lines, longOnes);
    constexpr size_t kFew = 6;  // one of so many
    const auto beyond = static_cast<size_t>(
        std::ranges::count_if(alike, [&, side = end](size_t i) { return lines[i].right > side + kEvenPlace; }));
    found.isEven = same > 2 && 2 * same >= alike.size() && kFew * beyond <= alike.size();
    if (found.isEven) found.farthest = end;
    size_t pairs = 0, full = 0, words = 0, small = 0;
    for (const size_t i : alike) {
        const double free = found.farthest - lines[i].right;
        words += lines[i].words.size();
        if (i + 1 == lines.size()) continue;
        ++pairs;
        // Lines of ideographs may end behind any of them.
        const double size = lines[i + 1].size;
        full += free < (starts[i + 1].isIdeograph ? size : starts[i + 1].need + kLeftFree * size);
        small += starts[i + 1].isSmallLetter;
    }
    // Hardly a line has room for the next word: they are as long as they can be. Those of programs are short.
    const bool areFull = pairs >= kLeastPairs && 5 * full >= 4 * pairs && words >= kLeastWords * alike.size();
    constexpr double kNarrow = 25;  // in a wide column they are the ends of paragraphs
    const SheetLine& own = lines[alike[0]];
    found.areShort = pairs >= kLeastPairs && 5 * full < 2 * pairs && found.farthest - own.left < kNarrow * own.size;
    const bool arePair = same > 1 && 3 * same >= alike.size() && beyond == 0;
    // Those of poems begin with capitals.
    const bool goOn = 3 * small > pairs;
    // Lines of a program are as long as whoever wrote it likes.
    const bool isOfProgram = starts[alike[0]].isOfProgram;
    found.isEven &= !isOfProgram;
    found.right = found.isEven || (!isOfProgram && goOn && (areFull || arePair)) ? found.farthest : HUGE_VAL;
    return found;
}

// Long lines end somewhere between the longest one and the first word that had no room, wherever they begin. That
// place among these lines, or infinity.
double CommonEnd(const std::vector<SheetLine>& lines, const std::vector<LineStart>& starts, size_t first, size_t end) {
    constexpr size_t kLeastPairs = 2, kLeastWords = 6, kLeastInAll = 22;
    constexpr double kHair = 0.5;
    double farthest = 0, fitted = HUGE_VAL;
    size_t pairs = 0, words = 0;
    for (size_t i = first; i < end; ++i) {
        if (lines[i].words.size() < kLeastWords || !lines[i].tabs.empty()) continue;
        farthest = std::max(farthest, lines[i].right);
        if (i + 1 == lines.size() || !starts[i + 1].isSmallLetter) continue;
        ++pairs;
        words += lines[i].words.size();
        fitted = std::min(fitted, lines[i].right + starts[i + 1].need);
    }
    return pairs >= kLeastPairs && words >= kLeastInAll && farthest < fitted + kHair ? std::max(fitted, farthest)
                                                                                     : HUGE_VAL;
}

}  // namespace

TextEnds::TextEnds(const std::vector<SheetLine>& lines, const std::vector<LineStart>& starts, double columnRight,
                   const FirstIndent& firstIndent) {
    constexpr size_t kMost = 8, kFarthest = 20;  // lines above and below
    constexpr double kWidestGap = 3;             // between them, of the size of letters
    std::vector<double> sides;
    for (size_t i = 0; i < lines.size(); ++i)
        sides.push_back(firstIndent.Has(lines[i]) ? firstIndent.Side() : SideOf(lines, starts, i));
    for (size_t i = 0; i < lines.size(); ++i) {
        // Those beside a picture have less room than the others.
        const auto roomOf = [&](size_t line) { return std::min(lines[line].limit, columnRight); };
        const auto isAlike = [&](size_t other) {
            return AreAtOnePlace(sides[other], sides[i]) && AreAsLarge(lines[other].size, lines[i].size) &&
                   AreAtOnePlace(roomOf(other), roomOf(i));
        };
        const auto isNear = [&](size_t k) { return lines[k].y - lines[k - 1].y < kWidestGap * lines[i].size; };
        std::vector<size_t> alike{i};
        for (size_t k = i, most = kMost; k > 0 && i - k < kFarthest && most > 0 && isNear(k);) {
            if (isAlike(--k)) alike.push_back(k), --most;
        }
        for (size_t k = i + 1, most = kMost; k < lines.size() && k - i < kFarthest && most > 0 && isNear(k); ++k) {
            if (isAlike(k)) alike.push_back(k), --most;
        }
        const double common =
            CommonEnd(lines, starts, i > kFarthest ? i - kFarthest : 0, std::min(i + kFarthest + 1, lines.size()));
        TextEnd found = EndAmong(lines, starts, alike);
        found.right = std::min({found.right, columnRight, lines[i].limit, std::max(common, lines[i].right)});
        ends_.push_back(found);
    }
}

}  // namespace tavro
