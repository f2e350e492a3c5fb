#include "engine/blocks/pages/column_gutters.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "engine/blocks/sheet/sheet_places.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// An entry of an index or a menu, or what else stands on a line of a side.
struct SideRow {
    double y = 0, middle = 0, size = 0;  // of its letters
    char16_t initial = 0;
    bool endsWithNumber = false;
};

struct Side {
    size_t lines = 0, words = 0, weight = 0, small = 0;  // lines that begin with a small letter
    double left = HUGE_VAL, right = -HUGE_VAL, top = HUGE_VAL;
    std::vector<std::pair<double, size_t>> texts;  // their widths and weights
    std::vector<double> lefts, middles, tops;
    std::vector<SideRow> rows;

    void Add(const Strip& strip) {
        top = std::min(top, strip.box.y0);
        left = std::min(left, strip.box.x0);
        right = std::max(right, strip.box.x1);
        if (!strip.IsText()) return;
        ++lines;
        words += strip.end - strip.first;
        weight += strip.weight;
        small += strip.beginsSmall;
        texts.emplace_back(strip.box.Width(), strip.weight);
        lefts.push_back(strip.box.x0);
        middles.push_back(MiddleOf(strip.box).x);
        tops.push_back(strip.box.y0);
        const double y = strip.box.y1;
        if (rows.empty() || y - rows.back().y > strip.size / 2)
            rows.push_back({y, MiddleOf(strip.box).y, strip.size, strip.initial, false});
        rows.back().endsWithNumber = strip.endsWithNumber;
    }
    // Lines of a text fill their column; cells of a table mostly don't.
    bool IsText() const {
        constexpr size_t kLeastLines = 3, kLeastLetters = 14;
        const auto [filled, filledWeight] = Filled(0.6 * (right - left));
        if (lines >= kLeastLines && weight >= kLeastLetters * lines && 2 * filled > lines) return true;
        // Small tables, formulas and labels may stand among the lines of a text.
        constexpr size_t kLeastLongLines = 5, kLongLine = 25;
        const auto isLong = [&](size_t count, size_t letters) {
            // Those of narrow columns are short, but sentences go on in them.
            const bool isRunning = 3 * small > lines && count >= 2 * kLeastLongLines;
            const size_t least = isRunning ? kLeastLetters : kLongLine;
            return count >= kLeastLongLines && letters >= least * count && 5 * letters > 3 * weight;
        };
        if (isLong(filled, filledWeight)) return true;
        // The side may have columns of its own.
        if (texts.size() < 2 * kLeastLongLines) return false;
        std::vector<std::pair<double, size_t>> longest = texts;
        const auto fifth = longest.begin() + static_cast<ptrdiff_t>(longest.size() / 5);
        std::ranges::nth_element(longest, fifth, std::greater());
        const auto [alike, alikeWeight] = Filled(0.7 * fifth->first);
        return isLong(alike, alikeWeight);
    }
    // Whether lines are a column: they may be short, as long as most begin at one place, or at those of its own
    // columns.
    bool IsColumn() const { return AreAtFewPlaces(lefts, kAtOnePlace); }
    // Whether they have their middles there instead.
    bool IsCentered() const { return AreAtFewPlaces(middles, kSameMiddle) && !IsColumn(); }
    // Where these begin. The last line of what stands above both sides may be short, and has its middle elsewhere.
    double TopOfCentered() const {
        for (size_t i = 0; i < middles.size(); ++i) {
            if (HasMany(middles, middles[i], kSameMiddle)) return i == 0 ? top : tops[i];
        }
        return top;
    }
    bool AreAtFewPlaces(const std::vector<double>& places, double apart) const {
        constexpr size_t kLeastLines = 3;
        const auto isSide = [&](double x) { return HasMany(places, x, apart); };
        return lines >= kLeastLines && 2 * static_cast<size_t>(std::ranges::count_if(places, isSide)) > lines;
    }
    bool HasMany(const std::vector<double>& places, double x, double apart) const {
        constexpr size_t kMostColumns = 4;
        return kMostColumns * CountAt(places, x, apart) > lines;
    }
    // Whether sentences go on from line to line, and fill most of them. Hardly any cells do.
    bool IsRunningOn() const {
        constexpr double kFull = 0.75;
        return 6 * small > lines && words > 2 * lines && 2 * Filled(kFull * (right - left)).first > lines;
    }
    // Whether these are the last lines of a text that began in columns before.
    bool IsRest() const { return lines > 0 && 2 * small >= lines && !IsColumn(); }
    std::pair<size_t, size_t> Filled(double width) const {
        size_t count = 0, letters = 0;
        for (const auto& [own, weightOfOne] : texts) {
            if (own <= width) continue;
            ++count;
            letters += weightOfOne;
        }
        return {count, letters};
    }

    // Words with numbers behind them, as in an index or a menu. These may stand on the next line.
    bool HasEntries() const {
        constexpr size_t kLeastRows = 5;
        size_t entries = 0;
        for (size_t i = 0; i < rows.size(); ++i) {
            const bool hasNumber = rows[i].endsWithNumber || (i + 1 < rows.size() && rows[i + 1].endsWithNumber);
            entries += hasNumber && base::IsLetter(rows[i].initial);
        }
        return rows.size() >= kLeastRows && 3 * entries >= 2 * rows.size();
    }
    bool IsSorted() const {
        constexpr size_t kLeastRows = 8;
        return rows.size() >= kLeastRows && std::ranges::is_sorted(rows, {}, &SideRow::initial) &&
               rows.front().initial != rows.back().initial;
    }
};

// Whether a list goes on from the foot of the left side to the top of the right one. In a table the columns differ.
bool AreList(const Side& left, const Side& right) {
    return (left.HasEntries() && right.HasEntries()) ||
           (left.IsSorted() && right.IsSorted() && left.rows.back().initial <= right.rows.front().initial);
}

// Whether one side has the short cells of a table's rows, and the other their long texts: then each line of the first
// one stands beside one of the second, which goes on where the first has none.
bool AreCellsBesideTexts(const Side& cells, const Side& texts) {
    constexpr double kSameLine = 1.5, kFull = 0.85, kLeastPitch = 0.8;
    constexpr size_t kLeastRows = 3;
    if (cells.rows.size() <= kLeastRows) return false;
    // Beside running text, lines that are nearer to each other than they are high belong to two columns.
    const double least = cells.IsRunningOn() ? kLeastPitch : 0;
    size_t beside = 0, open = 0;
    double before = -HUGE_VAL;
    auto text = texts.rows.begin();
    for (const SideRow& row : cells.rows) {
        size_t between = 0;
        for (; text != texts.rows.end() && text->y < row.y - kSameLine; ++text)
            between += std::min(text->y - before, row.y - text->y) > least * row.size;
        before = row.y;
        beside += text != texts.rows.end() && text->y < row.y + kSameLine;
        open += between > 1 || (between == 1 && text != texts.rows.end());
        if (text != texts.rows.end() && text->y < row.y + kSameLine) ++text;
    }
    // Cells of one line may all be as long.
    const bool isSparse =
        2 * open >= cells.rows.size() ||
        (4 * open >= cells.rows.size() && 3 * cells.Filled(kFull * (cells.right - cells.left)).first < cells.lines);
    return 4 * beside >= 3 * cells.rows.size() && open >= kLeastRows && isSparse;
}

// For the words that begin a part of a line whether they stand on the right side.
using Drawn = std::vector<std::pair<uint32_t, bool>>;

// How often a page is written on from the left side to the right one.
size_t CountTurns(Drawn& drawn) {
    std::ranges::sort(drawn);
    size_t turns = 0;
    for (size_t i = 1; i < drawn.size(); ++i) turns += !drawn[i - 1].second && drawn[i].second;
    return turns;
}

// Whether the sides are written in turns, row by row, as names with their explanations are: a column is written to its
// end before the next one.
bool AreWrittenInTurns(const Side& left, const Side& right, Drawn& drawn) {
    constexpr size_t kLeastRows = 3, kMostLines = 8;  // of a row, on the side that has fewer
    const size_t rows = std::min(left.rows.size(), right.rows.size());
    if (rows < kLeastRows || left.IsRunningOn()) return false;
    const size_t turns = CountTurns(drawn);
    return turns > 1 && kMostLines * turns > rows;
}

// Whether both sides have short lines of several words, with room between verses, and are written one after the other.
bool AreVerses(const Side& left, const Side& right, Drawn& drawn) {
    constexpr size_t kLeastLines = 8;
    constexpr double kFarther = 1.4;  // than lines are from each other
    const auto haveRoomBetween = [](const std::vector<SideRow>& rows) {
        std::vector<double> pitches;
        for (size_t i = 1; i < rows.size(); ++i) pitches.push_back(rows[i].y - rows[i - 1].y);
        const auto [least, most] = std::ranges::minmax(pitches);
        return most > kFarther * least;
    };
    const auto areVerses = [&](const Side& side) {
        return side.lines >= kLeastLines && side.rows.size() == side.lines && side.words >= 3 * side.lines &&
               side.IsColumn() && std::ranges::none_of(side.rows, &SideRow::endsWithNumber) &&
               haveRoomBetween(side.rows);
    };
    return areVerses(left) && areVerses(right) && CountTurns(drawn) < 2;
}

// Whether the rows of one side stand anywhere beside those of the other one. Cells have a line or their middle at the
// height of others: then most are as far from the next line, by no more than `farthest`, or in the middle between two.
bool HaveOwnHeights(const Side& left, const Side& right, double farthest = HUGE_VAL) {
    constexpr size_t kLeast = 5;
    constexpr double kSame = 0.5;
    const Side &fewer = left.rows.size() < right.rows.size() ? left : right, &more = &fewer == &left ? right : left;
    std::vector<double> distances;
    size_t all = 0, areCells = 0;
    for (const SideRow& row : fewer.rows) {
        const auto next = std::ranges::lower_bound(more.rows, row.y, {}, &SideRow::y);
        if (next == more.rows.begin() || next == more.rows.end()) continue;
        const double above = row.y - std::prev(next)->y, below = next->y - row.y;
        ++all;
        if (std::min(above, below) < kSame || std::abs(above - below) < kSame)
            ++areCells;
        else if (std::min(above, below) < farthest)
            distances.push_back(std::min(above, below));
    }
    return all >= kLeast && 2 * (areCells + MostAtOnePlace(distances, kSame)) <= all;
}

// Whether running text stands beside a list, or other short lines, which aren't written row by row.
bool IsTextBesideColumn(const Side& left, const Side& right, Drawn& drawn) {
    constexpr size_t kMostTurns = 2;
    return ((left.IsText() && right.IsColumn()) || (right.IsText() && left.IsColumn())) &&
           HaveOwnHeights(left, right) && CountTurns(drawn) <= kMostTurns;
}

// Where verses, or the cells of a table, have their middles: there is more room between them than between their lines.
std::vector<double> MiddlesOfParts(const std::vector<SideRow>& rows) {
    constexpr double kFarther = 1.2;
    double pitch = HUGE_VAL;
    for (size_t i = 1; i < rows.size(); ++i) pitch = std::min(pitch, rows[i].middle - rows[i - 1].middle);
    std::vector<double> middles;
    for (size_t from = 0, to = 1; from < rows.size(); from = to++) {
        while (to < rows.size() && rows[to].middle - rows[to - 1].middle < kFarther * pitch) ++to;
        middles.push_back((rows[from].middle + rows[to - 1].middle) / 2);
    }
    return middles;
}

// Whether cells stand beside each other that have their middles at one height, however many lines there are in each.
bool AreCellsAroundMiddles(const Side& left, const Side& right) {
    constexpr double kSame = 1;
    const std::vector<double> cells = MiddlesOfParts(left.rows), others = MiddlesOfParts(right.rows);
    const auto beside = std::ranges::count_if(cells, [&](double y) { return CountAt(others, y, kSame) > 0; });
    return 2 * static_cast<size_t>(beside) > std::min(cells.size(), others.size());
}

// Whether centred lines stand beside others, as two songs or the panels of a menu do. They are written one after the
// other, and may all be as far apart.
bool AreCenteredBeside(const Side& left, const Side& right, Drawn& drawn) {
    constexpr size_t kMostTurns = 2;
    return HaveOwnHeights(left, right, kTouch) && CountTurns(drawn) <= kMostTurns && left.IsCentered() &&
           right.IsCentered() && !AreCellsAroundMiddles(left, right);
}

// Columns stand side by side: what ends before the other one begins, or has a gap where that stands, is no neighbour of
// it, as the address in a letter.
bool AreBeside(const Side& left, const Side& right) {
    const auto hasRowBeside = [](const Side& one, const Side& other) {
        return std::ranges::any_of(one.rows, [&](const SideRow& row) {
            return row.y > other.rows.front().y - kCloseAbove && row.y < other.rows.back().y + kCloseAbove;
        });
    };
    return !left.rows.empty() && !right.rows.empty() && hasRowBeside(left, right) && hasRowBeside(right, left);
}

// Where the first lines end that are written across x, one after the other, as the rows of a table are; 0 without some.
double BottomOfRows(const std::vector<const Strip*>& byTop, double x) {
    constexpr size_t kLeast = 2;
    size_t rows = 0;
    double bottom = 0;
    for (const Strip* strip : byTop) {
        if (!strip->IsText() || strip->box.x1 <= x) continue;
        const bool goesOn = std::ranges::any_of(byTop, [&](const Strip* before) {
            return before->IsText() && before->end == strip->first &&
                   std::abs(before->box.y1 - strip->box.y1) < kSameEdge;
        });
        if (!goesOn) break;
        rows += strip->box.y1 > bottom + kSameEdge;
        bottom = std::max(bottom, strip->box.y1);
    }
    return rows >= kLeast ? bottom : 0;
}

}  // namespace

Split SplitAt(const Strips& byTop, double x, bool isKnown, const Rect* gap, bool areCentered) {
    Split best;
    Side left, right;
    Drawn drawn;
    double bottom = -HUGE_VAL, aboveLast = -HUGE_VAL;  // the second one without the lowest strip
    const Strip* last = nullptr;
    std::vector<const Strip*> strips;
    const auto add = [&](const Strip& strip) {
        aboveLast = bottom;
        last = &strip;
        (strip.box.x1 <= x ? left : right).Add(strip);
        if (strip.IsText()) drawn.emplace_back(strip.first, strip.box.x1 > x);
        bottom = std::max(bottom, strip.box.y1);
    };
    const auto clear = [&] {
        left = right = {};
        drawn.clear();
        bottom = aboveLast = -HUGE_VAL;
        last = nullptr;
    };
    const auto judge = [&](const Strip* next, double above) {
        // A heading of the text that runs below both
        constexpr double kLarger = 1.1;
        constexpr size_t kLeastRows = 8, kMostTurns = 2;
        if (next && next->IsText() && last && last->size > kLarger * next->size && last->box.y0 > aboveLast)
            bottom = aboveLast;
        const bool areTables = gap && std::max(left.top, right.top) <= gap->y0 && bottom >= gap->y1;
        const size_t textWeight = AreBeside(left, right) ? std::min(left.weight, right.weight) : 0;
        const size_t weight = std::max<size_t>(textWeight, areTables ? 1 : 0);
        if (weight <= best.weight || (areCentered && !AreCenteredBeside(left, right, drawn))) {
            clear();
            return false;
        }
        const bool areRows = AreCellsBesideTexts(left, right) || AreCellsBesideTexts(right, left);
        const bool areInTurns = AreWrittenInTurns(left, right, drawn);
        const bool areTexts = !areRows && !areInTurns && left.IsText() && right.IsText();
        const bool areShort =
            areTables || (!areInTurns && AreList(left, right)) || AreVerses(left, right, drawn) ||
            IsTextBesideColumn(left, right, drawn) ||
            (isKnown && !areRows && (left.IsText() || left.IsColumn()) && (right.IsText() || right.IsColumn())) ||
            // A column may be full of formulas. Rows of a table are written in turns.
            (isKnown && (left.IsText() || right.IsText()) &&
             std::min(left.rows.size(), right.rows.size()) >= kLeastRows && CountTurns(drawn) <= kMostTurns) ||
            (isKnown && left.IsRest() && right.IsRest());
        const bool isFound = areCentered || areTexts || areShort;
        // The last line of what stands above both may be short. Each panel of a menu begins by itself.
        const double top =
            areCentered ? std::min(left.TopOfCentered(), right.TopOfCentered()) : std::max(left.top, right.top);
        if (isFound) best = {x, top - above, bottom, right.left - left.right, weight, !areTexts};
        clear();
        return isFound;
    };
    // The columns may begin close below the rows of a table.
    const auto end = [&](const Strip* next) {
        const std::vector<const Strip*> all = std::exchange(strips, {});
        if (const double rows = BottomOfRows(all, x); rows > 0) {
            const auto addFrom = [&](double top) {
                clear();
                for (const Strip* strip : all) {
                    if (strip->box.y1 > top) add(*strip);
                }
            };
            addFrom(rows + kSameEdge);
            if (judge(next, 0)) return;
            addFrom(-HUGE_VAL);
        }
        judge(next, kCloseAbove);
    };
    // The text in the cells of a table stands below that of its column, and its lines farther out.
    constexpr double kHair = 2, kWidestPadding = 6;
    for (const Strip& strip : byTop) {
        if (strip.box.x0 < x - (strip.IsText() ? kHair : kWidestPadding) && strip.box.x1 > x) {
            end(&strip);
            continue;
        }
        strips.push_back(&strip);
        add(strip);
    }
    end(nullptr);
    return best;
}

}  // namespace tavro
