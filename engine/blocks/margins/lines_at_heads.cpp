/*
 * Looks for a drawn line just below or above text at height `y`: the sheet's own rules near it
 * come first, and lines in `running` stand in only when none is found.
 */
#include "engine/blocks/margins/lines_at_heads.h"

#include <algorithm>

#include "engine/blocks/sheet/table_rules.h"

namespace tavro {
namespace {

// A long level line between two heights. Of a frame around a head the lower side counts.
const Rect* FindLine(const PageSheet& sheet, double from, double to) {
    constexpr double kLeast = 0.3;  // of the paper's width
    const auto line = std::ranges::find_if(sheet.rules, [&](const Rect& rule) {
        // Touching the range is enough, so a thick rule may reach out of it.
        return IsLevelLine(rule) && rule.Width() > kLeast * sheet.width && rule.y1 > from && rule.y0 < to;
    });
    return line == sheet.rules.end() ? nullptr : &*line;
}

}  // namespace

std::optional<DrawnLine> FindLineBelow(const PageSheet& sheet, const std::vector<Rect>& running, double y,
                                       double size) {
    const Rect* line = FindLine(sheet, y, y + 1.5 * size);
    for (const Rect& other : running) {
        // Heights grow downwards, so this is the upper half; the first that fits wins, not the
        // nearest.
        if (!line && other.y0 > y && other.y0 < sheet.height / 2) line = &other;
    }
    // The gap starts 0.2 of the size below `y`, under the letters: for y 50, size 10 and a line at
    // 60 it is 8.
    return line ? std::optional(LineAt(sheet, *line, line->y0 - y - 0.2 * size)) : std::nullopt;
}

std::optional<DrawnLine> FindLineAbove(const PageSheet& sheet, const std::vector<Rect>& running, double y,
                                       double size) {
    const Rect* line = FindLine(sheet, y - 2 * size, y - 0.5 * size);
    for (const Rect& other : running) {
        if (!line && other.y0 > sheet.height / 2 && other.y1 < y) line = &other;
    }
    // Here it starts at the letters' tops, 0.8 of the size above `y`: for y 800, size 10 and a
    // line ending at 785 it is 7.
    return line ? std::optional(LineAt(sheet, *line, y - 0.8 * size - line->y1)) : std::nullopt;
}

}  // namespace tavro
