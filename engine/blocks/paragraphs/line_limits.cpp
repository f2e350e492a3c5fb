/*
 * Narrows the `limit` of lines, the place on the right where their text has to end, according to
 * pictures, side texts, frames and grounds. Limits are lowered through std::min, so what several
 * neighbours ask for adds up to the narrowest. Heights grow downward: `y` is the baseline and `y -
 * size` is about the top of the letters. Lines to the right of a picture are moved to the column's
 * side instead, with the distance kept in `shift`, so `left + shift` is still the place on the
 * sheet.
 */
#include "engine/blocks/paragraphs/line_limits.h"

#include <algorithm>
#include <cmath>

#include "engine/blocks/paragraphs/line_starts.h"

namespace tavro {
namespace {

// What belongs to a picture, as the room around it and its title do, narrows further lines above and below it. Then
// the next word would have fitted only beyond the picture's side.
void EndLinesAround(const PageSheet& sheet, std::vector<SheetLine>& lines, size_t first, size_t count) {
    // The lines from `first` on must have their limit already, as it is handed on from there.
    const double limit = lines[first].limit;
    // Tells whether the first word of the next line would have crossed the limit. With a limit of
    // 300, a line that ends at 260 is narrowed if a word of 50 follows. The last line has no next
    // word to judge by.
    const auto isNarrowed = [&](size_t i, size_t neighbour) {
        if (i + 1 >= lines.size()) return false;
        const SheetLine &line = lines[i], &next = lines[i + 1];
        const SheetWord& word = WordAt(sheet, next, 0);
        return std::abs(line.y - lines[neighbour].y) < kToNextLine * line.size && line.right <= limit &&
               line.right + word.right - word.left + kUsualBlank * line.size > limit;
    };
    // Goes outward one line at a time and stops at the first that isn't narrowed, so the limit
    // never jumps over a line.
    for (size_t i = first; i > 0 && isNarrowed(i - 1, i); --i) lines[i - 1].limit = std::min(lines[i - 1].limit, limit);
    for (size_t i = first + count; i < lines.size() && isNarrowed(i, i - 1); ++i)
        lines[i].limit = std::min(lines[i].limit, limit);
}

}  // namespace

bool EndLinesBeside(const PageSheet& sheet, const Rect& box, std::vector<SheetLine>& lines, const Span& sides,
                    size_t least) {
    std::vector<SheetLine*> left, right;
    for (SheetLine& line : lines) {
        if (line.y < box.y0 || line.y - kLineAscent * line.size > box.y1) continue;
        if (line.right < box.x0 + kTouch) left.push_back(&line);
        if (line.left > box.x1 - kTouch) right.push_back(&line);
    }
    // Up to here nothing is changed, so a caller that gets false still has its lines as they were.
    if (left.size() + right.size() < least) return false;
    // In the margin it takes no room from the text.
    if (box.x1 < sides.left + kTouch || box.x0 > sides.right - kTouch) return true;
    for (SheetLine* line : left) line->limit = std::min(line->limit, box.x0 - kTouch);
    // The pointers lead into `lines`, so the distance from its start is an index. `lines` must not
    // grow while they are held.
    if (!left.empty()) EndLinesAround(sheet, lines, static_cast<size_t>(left.front() - lines.data()), left.size());
    // The entries of a legend stay beside their colours.
    if (std::ranges::all_of(right, [&](const SheetLine* line) { return HasKey(sheet, *line); })) return true;
    double start = HUGE_VAL;
    for (const SheetLine* line : right) start = std::min(start, line->left);
    // All move by the same distance, which keeps their indents. With the side at 50, lines at 200
    // and 210 go to 50 and 60, and their shift grows by 150.
    for (SheetLine* line : right) {
        line->left -= start - sides.left;
        line->shift += start - sides.left;
    }
    return true;
}

bool IsBesideTitle(const Rect& box, const std::vector<SheetLine>& lines, const Span& sides) {
    constexpr double kLeastHeight = 1.5, kWidest = 0.4, kFarthest = 0.3;  // of the line, of the column
    const double width = sides.Width();
    const bool isAtStart = box.x0 < sides.left + kTouch;
    const bool isAtEnd = box.x1 > sides.right - kTouch;
    // A box at neither side is no logo at a side, and one that reaches both leaves no room for a
    // title.
    if (isAtStart == isAtEnd || box.Width() > kWidest * width) return false;
    return std::ranges::any_of(lines, [&](const SheetLine& line) {
        const double gap = isAtStart ? line.left - box.x1 : box.x0 - line.right;
        return line.y < box.y1 && line.y - line.size > box.y0 && box.Height() > kLeastHeight * line.size && gap > 0 &&
               (isAtEnd || gap < kFarthest * width);
    });
}

void EndLinesBesideText(const PageSheet& sheet, const WordIndices& text, std::vector<SheetLine>& lines) {
    constexpr double kUsualGap = 9;
    // `text` has to yield at least one line, since the first and the last are read for its height.
    const std::vector<SheetLine> own = LinesOfWords(sheet, text);
    const double left = SidesAround(own).left, top = own.front().y - own.front().size, bottom = own.back().y;
    for (SheetLine& line : lines) {
        if (line.right > left || line.y < top || line.y - line.size > bottom) continue;
        // A line that already ends within the gap isn't cut: with the text at 100 the limit is 91,
        // but 95 for a line that ends there.
        line.limit = std::min(line.limit, std::max(line.right, left - kUsualGap));
        line.isBesideText = true;
    }
}

void EndLinesInFrames(const PageSheet& sheet, std::vector<SheetLine>& lines) {
    constexpr double kWidestPadding = 6;
    std::vector<const Rect*> sides;
    for (const Rect& rule : sheet.rules) {
        if (!IsLevel(rule)) sides.push_back(&rule);
    }
    for (SheetLine& line : lines) {
        const double middle = MiddleHeightOf(line), left = line.left + line.shift, right = line.right;
        const auto limit = [&](const Rect& frame) {
            // The padding on the left is repeated on the right, up to 6. In a frame from 100 to
            // 300, text at 104 gets the limit 296, and text at 130 gets 294.
            line.limit = std::min(line.limit, frame.x1 - std::clamp(left - frame.x0, 0.0, kWidestPadding));
        };
        Rect frame{-HUGE_VAL, 0, HUGE_VAL, 0};
        for (const Rect* side : sides) {
            if (side->y0 > middle || side->y1 < middle) continue;
            if (side->x1 <= left) frame.x0 = std::max(frame.x0, side->x1);
            if (side->x0 >= right) frame.x1 = std::min(frame.x1, side->x0);
        }
        // The closest upright rules at the height of the line make the frame. One alone isn't
        // enough: the other side is still infinite then.
        if (frame.x0 > -HUGE_VAL && frame.x1 < HUGE_VAL) limit(frame);
        for (const SheetArea& area : sheet.areas) {
            // A colour behind a single line is as long as that.
            if (area.box.Height() < kToNextLine * line.size) continue;
            if (area.box.y0 < middle && area.box.y1 > middle && area.box.x0 <= left && area.box.x1 >= right)
                limit(area.box);
        }
    }
}

}  // namespace tavro
