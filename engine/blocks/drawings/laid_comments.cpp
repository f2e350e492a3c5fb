#include "engine/blocks/drawings/laid_comments.h"

#include <algorithm>

#include "engine/blocks/drawings/laid_areas.h"
#include "engine/blocks/sheet/sheet_places.h"

namespace tavro {
namespace {

// Whether a stroke goes on with what was drawn before, as in handwriting of which each stroke is a comment. Those on
// both sides of a word mark that, and the ticks of two rows belong to their rows, also where a bar or a ring touches
// both.
bool GoesOn(const PageSheet& sheet, const Rect& drawn, const Rect& stroke) {
    constexpr double kHighest = 40;               // of a line, in points
    constexpr double kShare = 0.5, kBlank = 0.5;  // of the lower one's height, and of the higher one's
    const auto [low, high] = std::minmax({drawn.Height(), stroke.Height()});
    const double shared = std::min(drawn.y1, stroke.y1) - std::max(drawn.y0, stroke.y0);
    const double gap = std::max(drawn.x0, stroke.x0) - std::min(drawn.x1, stroke.x1);
    const auto isBetween = [&](const SheetWord& word) {
        return !drawn.Contains(MiddleOfWord(word)) && !stroke.Contains(MiddleOfWord(word));
    };
    return drawn.United(stroke).Height() < kHighest && shared > kShare * low && gap < kBlank * high &&
           std::ranges::none_of(WordsIn(sheet, drawn.United(stroke)), isBetween);
}

}  // namespace

void LayComments(PageSheet& sheet, const std::vector<Rect>& comments, const std::vector<Rect>& covers,
                 const std::vector<Rect>& strokes) {
    constexpr double kLine = 1;  // around what is drawn
    if (sheet.look != PageSheet::Look::Text) return;
    SheetGround* written = nullptr;  // with the last stroke
    for (const Rect& comment : comments) {
        const auto isBelow = [&](const SheetPicture& picture) { return IsWithin(comment, picture.box); };
        if (std::ranges::any_of(sheet.pictures, isBelow)) continue;
        const Rect box = Around(comment, kLine).Intersected({0, 0, sheet.width, sheet.height});
        const bool isStroke = std::ranges::count(strokes, comment) > 0,
                   isOpaque = std::ranges::count(covers, comment) > 0;
        const bool isInFront = isOpaque || IsOnColor(sheet, comment);
        if (isStroke && written && GoesOn(sheet, written->box, box)) {
            written->box = written->box.United(box);
            written->isInFront |= isInFront;
            written->hasStrokes = true;
            continue;
        }
        sheet.grounds.push_back({.box = box, .isComment = true, .isInFront = isInFront, .isOpaque = isOpaque});
        written = isStroke ? &sheet.grounds.back() : nullptr;
    }
}

}  // namespace tavro
