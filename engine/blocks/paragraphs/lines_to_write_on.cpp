/*
 * Finds a rule drawn at the baseline within a gap of a line, and tells where it ends. Each rule
 * that begins at a fitting place is first joined with those that continue it, then checked for
 * length and for the sides of a cell. The first that passes is taken.
 */
#include "engine/blocks/paragraphs/lines_to_write_on.h"

#include <algorithm>
#include <cmath>

#include "engine/blocks/sheet/sheet_places.h"

namespace tavro {

double LineToWriteOn(const ColumnLines& column, const SheetLine& line, double from, double to) {
    constexpr double kLeast = 12, kHighest = -0.1, kLowest = 0.35;  // the last of the size of letters
    if (to - from < kLeast || IsOfLines(column.sheet)) return 0;
    const auto isCorner = [&](const Rect& rule) {
        return std::ranges::any_of(column.sheet.rules, [&](const Rect& other) {
            return other.Height() > other.Width() && other.y0 < rule.y1 + 1 && other.y1 > rule.y0 - 1 &&
                   (AreAtOnePlace(other.x0, rule.x0) || AreAtOnePlace(other.x1, rule.x1));
        });
    };
    // Below blanks and tabs it is drawn in pieces.
    const auto wholeOf = [&](Rect rule) {
        // The rules may come in any order, so they are gone through again until none adds to the
        // length: 100 to 150, 150 to 180 and 180 to 240 become 100 to 240. It ends because `x1`
        // only grows.
        for (bool isWhole = false; !isWhole;) {
            isWhole = true;
            for (const Rect& next : column.sheet.rules) {
                if (next.Height() > 2 || !AreAtOnePlace(next.y0, rule.y0) || next.x0 > rule.x1 + kAtOnePlace ||
                    next.x0 < rule.x0 || next.x1 <= rule.x1)
                    continue;
                rule.x1 = next.x1;
                isWhole = false;
            }
        }
        return rule;
    };
    for (const Rect& piece : column.sheet.rules) {
        const double below = (piece.y0 + piece.y1) / 2 - line.y;
        // At size 10 the middle of the rule lies from 1 above the baseline to 3.5 below it.
        if (piece.Height() > 2 || below < kHighest * line.size || below > kLowest * line.size ||
            piece.x0 < line.left + line.size || piece.x0 > from + 2 * line.size)
            continue;
        const Rect rule = wholeOf(piece);
        if (rule.Width() >= kLeast && rule.x1 >= from + kLeast &&
            rule.x1 <= std::min(to, column.sides.right + line.shift) + kTouch && !isCorner(rule))
            return std::min(rule.x1, column.sides.right + line.shift);
    }
    return 0;
}

}  // namespace tavro
