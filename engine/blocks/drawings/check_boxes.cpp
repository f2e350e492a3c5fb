#include "engine/blocks/drawings/check_boxes.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <string_view>

#include "engine/blocks/drawings/touching_shapes.h"
#include "engine/blocks/sheet/sheet_lines.h"
#include "engine/content/reading/page_ink.h"

namespace tavro {
namespace {

constexpr double kSmallest = 5, kLargest = 16;  // points
constexpr double kFrame = 4;                    // that frames in each other differ by

bool IsSide(double length, double thickness) {
    return length > kSmallest && length < kLargest && thickness < 2;
}

std::vector<Rect> SquaresOf(const std::vector<Rect>& rules) {
    constexpr double kSquare = 0.2;  // of a side
    std::vector<Rect> levels, uprights, squares;
    for (const Rect& rule : rules) {
        if (IsSide(rule.Width(), rule.Height())) levels.push_back(rule);
        if (IsSide(rule.Height(), rule.Width())) uprights.push_back(rule);
    }
    if (levels.size() + uprights.size() > kMostCompared) return {};
    std::ranges::sort(levels, {}, &Rect::y0);
    const auto hasUpright = [&](double x, double top, double bottom) {
        return std::ranges::any_of(uprights, [&](const Rect& side) {
            return AreAtOnePlace(MiddleOf(side).x, x) && AreAtOnePlace(side.y0, top) && AreAtOnePlace(side.y1, bottom);
        });
    };
    for (size_t i = 0; i < levels.size(); ++i) {
        const Rect& top = levels[i];
        for (size_t k = i + 1; k < levels.size() && levels[k].y0 < top.y0 + kLargest; ++k) {
            const Rect square = top.United(levels[k]);
            if (!AreAtOnePlace(levels[k].x0, top.x0) || !AreAtOnePlace(levels[k].x1, top.x1) ||
                std::abs(square.Height() - square.Width()) > kSquare * square.Width())
                continue;
            if (hasUpright(square.x0, square.y0, square.y1) && hasUpright(square.x1, square.y0, square.y1))
                squares.push_back(square);
        }
    }
    return squares;
}

// Frames in each other are one box. A cell may have a box in it, too.
bool AreOneBox(const Rect& one, const Rect& other) {
    const Point middle = MiddleOf(one), next = MiddleOf(other);
    return AreAtOnePlace(middle.x, next.x) && AreAtOnePlace(middle.y, next.y) &&
           std::abs(one.Width() - other.Width()) < kFrame;
}

bool IsTick(std::u16string_view text) {
    constexpr std::u16string_view kTicks = u"xX×✓✔✕✖✗✘";
    return text.size() == 1 && kTicks.find(text[0]) != kTicks.npos;
}

// Whether somebody filled a box in, as with a blue pen. Forms print pale ones.
bool IsFilled(const PageSheet& sheet, const Rect& box) {
    constexpr uint32_t kDark = 0x99;  // on average
    const SheetArea* const area = AreaAt(sheet, MiddleOf(box));
    return area && !area->isSheer && IsWithin(area->box, Around(box, 1)) &&
           (area->color & 0xFF) + (area->color >> 8 & 0xFF) + (area->color >> 16 & 0xFF) < 3 * kDark;
}

// Whether the words around a box say that it is one to tick. `isTicked` tells what stands in it.
bool IsBesideText(const PageSheet& sheet, const Rect& box, bool& isTicked) {
    constexpr double kNear = 2.5;  // of the size of letters
    bool isBeside = false;
    for (uint32_t i = 0; i < sheet.words.size(); ++i) {
        const SheetWord& word = sheet.words[i];
        const Point middle = MiddleOfWord(word);
        if (box.Contains(middle)) {
            if (!IsTick(TextOfWord(sheet, i))) return false;
            isTicked = true;
            continue;
        }
        const double gap = std::max(word.left - box.x1, box.x0 - word.right);
        isBeside |= middle.y > box.y0 && middle.y < box.y1 && gap < kNear * word.size && gap > -kAtOnePlace &&
                    box.Height() < kToNextLine * word.size;
    }
    return isBeside;
}

// Makes fields that are on ticked boxes, whatever the page draws there.
void AddTicks(PageSheet& sheet, const std::vector<Rect>& ticks, std::vector<Rect>& shapes, std::vector<Rect>& squares,
              std::vector<CheckBox>& boxes) {
    if (ticks.size() > kMostCompared) return;
    for (const Rect& field : ticks) {
        const auto isOwn = [&](const Rect& box) {
            return box.Contains(MiddleOf(field)) || field.Contains(MiddleOf(box));
        };
        if (const auto known = std::ranges::find_if(boxes, isOwn, &CheckBox::box); known != boxes.end()) {
            known->isTicked = true;
            continue;
        }
        const auto square = std::ranges::find_if(squares, isOwn);
        const Rect box = square == squares.end() ? field : *square, around = Around(box, 1);
        boxes.push_back({.box = box, .isTicked = true, .isField = true});
        if (!WordsIn(sheet, box).empty()) continue;  // the letters of an answer sheet stand in circles
        const auto isInside = [&](const Rect& one) { return IsWithin(one, around); };
        std::erase_if(shapes, [&](const Rect& one) { return isInside(one) || (IsBoxToTick(one) && isOwn(one)); });
        std::erase_if(sheet.rules, isInside);
        std::erase_if(sheet.areas, [&](const SheetArea& area) { return isInside(area.box); });
        std::erase_if(squares, isOwn);
    }
}

}  // namespace

bool TakeTicks(const Rect& box, const std::vector<Rect>& hollow, std::vector<Rect>& shapes,
               std::vector<Rect>& comments) {
    constexpr double kMiddle = 0.25, kLargest = 3;  // of its sides
    const double side = box.Width();
    const Rect around = Around(box, 1), middle = Around(box, -kMiddle * side);
    // The stroke of a pen ends in the line above. It belongs to the box that it begins in. A flat one crosses out what
    // stands there.
    const auto isInk = [&](const Rect& mark) {
        return Overlap(mark, middle) && std::max(mark.Width(), mark.Height()) < kLargest * side &&
               (IsWithin(mark, around) || middle.Contains(MiddleOf(mark)) ||
                (2 * mark.Height() > mark.Width() && box.Contains({mark.x0 + side / 2, mark.y1 - side / 2})));
    };
    const bool isTicked = std::ranges::count_if(shapes, isInk) + std::ranges::count_if(comments, isInk) >
                          std::ranges::count_if(hollow, isInk);
    const auto isOwn = [&](const Rect& mark) {
        return IsWithin(mark, around) || (isInk(mark) && std::ranges::count(hollow, mark) == 0);
    };
    std::erase_if(shapes, isOwn);
    std::erase_if(comments, isOwn);
    return isTicked;
}

std::vector<CheckBox> TakeCheckBoxes(PageSheet& sheet, const std::vector<Rect>& hollow, std::vector<Rect>& shapes,
                                     std::vector<Rect>& comments, std::vector<Rect>& drawnSquares,
                                     const std::vector<Rect>& ticks) {
    std::vector<Rect> squares = SquaresOf(sheet.rules);
    std::ranges::stable_sort(squares, std::greater(), &Rect::Width);
    std::vector<CheckBox> boxes;
    for (const Rect& square : squares) {
        const auto isOwn = [&](const Rect& other) { return AreOneBox(square, other); };
        const auto touches = [&](const Rect& other) { return Overlap(square, other, 1) && !isOwn(other); };
        // The faces of a solid are drawn several times, too, but their lines go on.
        const auto goesOn = [&](const Rect& rule) {
            return Overlap(square, rule, 1) && !IsWithin(rule, Around(square, kFrame));
        };
        const bool isInDrawing = std::ranges::count_if(squares, isOwn) > 1 && std::ranges::any_of(sheet.rules, goesOn);
        CheckBox found{square};
        if (isInDrawing || std::ranges::any_of(squares, touches) || std::ranges::any_of(boxes, isOwn, &CheckBox::box) ||
            !IsBesideText(sheet, square, found.isTicked))
            continue;
        const Rect around = Around(square, 1);
        const auto isInside = [&](const Rect& one) { return IsWithin(one, around); };
        found.isTicked |= TakeTicks(square, hollow, shapes, comments);
        std::erase_if(sheet.rules, isInside);
        found.isFilled = IsFilled(sheet, square);
        std::erase_if(sheet.areas, [&](const SheetArea& area) { return isInside(area.box); });
        boxes.push_back(found);
    }
    AddTicks(sheet, ticks, shapes, drawnSquares, boxes);
    return boxes;
}

}  // namespace tavro
