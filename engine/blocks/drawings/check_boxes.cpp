#include "engine/blocks/drawings/check_boxes.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <set>
#include <string_view>
#include <tuple>
#include <utility>

#include "engine/blocks/drawings/touching_shapes.h"
#include "engine/blocks/sheet/sheet_lines.h"
#include "engine/blocks/sheet/sheet_places.h"
#include "engine/content/reading/characters.h"

namespace tavro {
namespace {

constexpr double kSmallest = 5, kLargest = 16;  // points
constexpr double kFrame = 4;                    // that frames in each other differ by
constexpr double kNear = 2.5, kAside = 0.3;     // of the size of letters: a text from its box

bool IsSide(double length, double thickness) {
    return length > kSmallest && length < kLargest && thickness < 2;
}

std::vector<Rect> SquaresOf(const std::vector<Rect>& rules) {
    std::vector<Rect> levels, uprights, squares;
    for (const Rect& rule : rules) {
        if (IsSide(rule.Width(), rule.Height())) levels.push_back(rule);
        if (IsSide(rule.Height(), rule.Width())) uprights.push_back(rule);
    }
    if (levels.size() + uprights.size() > kMostCompared) return {};
    std::ranges::sort(levels, {}, &Rect::y0);
    for (size_t i = 0; i < levels.size(); ++i) {
        const Rect& top = levels[i];
        for (size_t k = i + 1; k < levels.size() && levels[k].y0 < top.y0 + kLargest; ++k) {
            const Rect square = top.United(levels[k]);
            const auto hasUpright = [&](double x) {
                return std::ranges::any_of(uprights, [&](const Rect& side) {
                    return AreAtOnePlace(MiddleOf(side).x, x) && AreInOneRow(side, square);
                });
            };
            if (AreInOneColumn(levels[k], top) && IsBoxToTick(square) && hasUpright(square.x0) && hasUpright(square.x1))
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

// The colour that is in a box; null for none.
const SheetArea* FillingOf(const PageSheet& sheet, const Rect& box) {
    const SheetArea* const area = AreaAt(sheet, MiddleOf(box));
    return area && !area->isSheer && area->color != kWhite && IsWithin(area->box, Around(box, 1)) ? area : nullptr;
}

// Whether somebody filled it in, as with a blue pen. Forms print pale ones.
bool IsInk(const SheetArea* filling) {
    constexpr uint32_t kDark = 0x99;  // on average
    return filling && LightOf(filling->color) < 3 * kDark;
}

// Takes out of the squares what is a picture: the keys of a legend, which have several colours, and icons, which are
// flat and have something in them.
void TakeKeysAndIcons(const PageSheet& sheet, const std::vector<Rect>& hollow, const std::vector<Rect>& shapes,
                      std::vector<Rect>& squares) {
    constexpr double kFlat = 0.8;
    if (squares.size() + shapes.size() + sheet.areas.size() > kMostCompared) return;
    std::set<uint32_t> inks;
    for (const Rect& square : squares) {
        if (const SheetArea* const filling = FillingOf(sheet, square); IsInk(filling)) inks.insert(filling->color);
    }
    std::erase_if(squares, [&](const Rect& square) {
        const auto isInside = [&](const Rect& one) {
            return square.Contains(MiddleOf(one)) && !AreOneBox(square, one) && std::ranges::count(hollow, one) == 0;
        };
        return (inks.size() > 1 && FillingOf(sheet, square)) ||
               (square.Height() < kFlat * square.Width() && std::ranges::any_of(shapes, isInside));
    });
}

// Whether an empty square has no text near it, nor one at its height that is far away, as the parts of a drawing.
bool IsOffLine(const PageSheet& sheet, const Rect& square) {
    double nearest = HUGE_VAL;
    bool isOff = true;
    for (const SheetWord& word : sheet.words) {
        const Point middle = MiddleOfWord(word);
        if (square.Contains(middle)) return false;
        const double gap = std::max(word.left - square.x1, square.x0 - word.right);
        if (middle.y < square.y0 || middle.y > square.y1 || gap >= nearest) continue;
        nearest = gap;
        isOff = gap > kNear * word.size && std::abs(MiddleHeightOf(word) - MiddleOf(square).y) > kAside * word.size;
    }
    return isOff;
}

// Whether the words on its line say that a box is one to tick, and whether it is ticked by one. Filled ones have their
// text near them: the corner of a code is none.
bool IsBesideText(const PageSheet& sheet, CheckBox& one, bool mayBeFar) {
    const Rect& box = one.box;
    bool isBeside = false;
    for (const SheetWord& word : sheet.words) {
        const Point middle = MiddleOfWord(word);
        if (box.Contains(middle) || BoxOfWord(word).Contains(MiddleOf(box))) {
            if (!IsTick(TextOfWord(sheet, word))) return false;
            one.isTicked = true;
            continue;
        }
        const double gap = std::max(word.left - box.x1, box.x0 - word.right);
        isBeside |= middle.y > box.y0 && middle.y < box.y1 &&
                    ((mayBeFar && !one.isFilled) || gap < kNear * word.size) && gap > -kAtOnePlace &&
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
        if (HasWords(sheet, box)) continue;  // the letters of an answer sheet stand in circles
        const auto isInside = [&](const Rect& one) { return IsWithin(one, around); };
        std::erase_if(shapes, [&](const Rect& one) { return isInside(one) || (IsBoxToTick(one) && isOwn(one)); });
        std::erase_if(sheet.rules, isInside);
        std::erase_if(sheet.areas, [&](const SheetArea& area) { return isInside(area.box); });
        std::erase_if(squares, isOwn);
    }
}

// Whether boxes have their texts on the left. Those that end a line, up to the next gap from `first` on, stand behind
// them.
bool HaveTextsOnLeft(const PageSheet& sheet, const std::vector<Rect>& boxes, const Rect& first) {
    constexpr double kGap = 1.5;  // of the box
    const double middle = MiddleOf(first).y;
    std::vector<std::tuple<double, double, bool>> parts;
    bool readsLeft = false;
    for (const Rect& box : boxes) {
        if (box.y0 < middle && box.y1 > middle) parts.emplace_back(box.x0, box.x1, true);
    }
    for (const SheetWord& word : sheet.words) {
        if (std::abs(MiddleHeightOf(word) - middle) >= word.size / 2) continue;
        parts.emplace_back(word.left, word.right, false);
        readsLeft |= word.end > word.start && IsRightToLeft(sheet.text[word.start]);
    }
    if (readsLeft) {
        for (auto& [left, right, isBox] : parts) left = -std::exchange(right, -left);
    }
    std::ranges::sort(parts);
    bool endsWithBox = true;
    double end = readsLeft ? -first.x0 : first.x1;
    for (const auto& [left, right, isBox] : parts) {
        if (left > end + kGap * first.Height()) break;
        if ((left + right) / 2 < end) continue;  // in front, a typed tick, or the field on a box
        end = right;
        endsWithBox = isBox;
    }
    return endsWithBox != readsLeft;
}

// The word next to a box on its line, and how far away that is. Those behind an upright line are far. Between two that
// are about as near, it is the one on the side where the line has the texts of its boxes.
std::pair<size_t, double> FindWordBeside(const PageSheet& sheet, const CheckBox& one, bool isOnLeft) {
    constexpr double kFar = 1000;     // points
    constexpr double kAsNear = 0.25;  // of the size of letters
    const double middle = MiddleOf(one.box).y;
    std::pair<size_t, double> found(sheet.words.size(), HUGE_VAL);
    double nearest = HUGE_VAL;
    for (size_t i = 0; i < sheet.words.size(); ++i) {
        const SheetWord& word = sheet.words[i];
        if (IsTypedTick(one, word) || std::abs(MiddleHeightOf(word) - middle) > word.size / 2) continue;
        const double left = std::min<double>(word.right, one.box.x1), right = std::max<double>(word.left, one.box.x0);
        const auto parts = [&](const Rect& rule) {
            return !IsLevel(rule) && rule.y0 < middle && rule.y1 > middle && rule.x0 > left && rule.x1 < right;
        };
        const double more = (word.right < MiddleOf(one.box).x) == isOnLeft ? 0 : kAsNear * word.size;
        double gap = right - left;
        if (gap + more < nearest && std::ranges::any_of(sheet.rules, parts)) gap += kFar;
        if (gap + more >= nearest) continue;
        nearest = gap + more;
        found = {i, gap};
    }
    return found;
}

// Makes a box a sign of the text next to it. Fields that are on stand by themselves where there is none.
void AddCheckBox(const CheckBox& one, const std::vector<Rect>& boxes, PageSheet& sheet,
                 std::vector<PageTextItem>& items) {
    constexpr double kInFront = 2.5, kBehind = 1;  // of the size of letters
    const std::u16string sign(1, one.isTicked ? kTickedBox : kEmptyBox);
    const auto [next, gap] = FindWordBeside(sheet, one, HaveTextsOnLeft(sheet, boxes, one.box));
    const bool hasNext = next < sheet.words.size();
    const bool isBehind = hasNext && sheet.words[next].right < MiddleOf(one.box).x;
    if (!hasNext || gap > (isBehind ? kBehind : kInFront) * sheet.words[next].size) {
        if (!one.isField) return;
        items.push_back({.left = one.box.x0,
                         .right = one.box.x1,
                         .y = hasNext ? items[next].y : -one.box.y1,
                         .height = hasNext ? items[next].height : one.box.Height(),
                         .text = sign,
                         .order = static_cast<int32_t>(items.size()),
                         .middle = hasNext ? items[next].middle : Point()});
        return;
    }
    for (size_t i = 0; i < sheet.words.size(); ++i) {
        if (IsTypedTick(one, sheet.words[i])) items[i].height = sheet.words[i].size = 0;
    }
    const std::u16string_view own = TextOfWord(sheet, sheet.words[next]);
    std::u16string& text = items[next].text;
    if (isBehind != IsRightToLeft(own[0])) {
        text += u' ' + sign;
    } else {
        text.insert(text.find(own), sign + u' ');
    }
    if (isBehind) sheet.words[next].right = static_cast<float>(one.box.x1);
}

}  // namespace

bool IsInFrontOf(const Rect& box, const SheetWord& word) {
    const double gap = word.left - box.x1;
    return std::abs(MiddleHeightOf(word) - MiddleOf(box).y) < kAside * word.size && gap > 0 && gap < kNear * word.size;
}

bool IsTypedTick(const CheckBox& one, const SheetWord& word) {
    return !one.isField && one.box.Contains(MiddleOfWord(word));
}

bool TakeTicks(const Rect& box, const std::vector<Rect>& hollow, std::vector<Rect>& shapes,
               std::vector<Rect>& comments) {
    constexpr double kMiddle = 0.25, kLargest = 3;  // of its sides
    const double side = box.Width();
    const Rect around = Around(box, 1), middle = Around(box, -kMiddle * side);
    // The stroke of a pen ends in the line above. It belongs to the box that it begins in, and a large cross to that of
    // its middle. A flat one crosses out what stands there.
    const auto isInk = [&](const Rect& mark) {
        return Overlap(mark, middle) && std::max(mark.Width(), mark.Height()) < kLargest * side &&
               (IsWithin(mark, around) || middle.Contains(MiddleOf(mark)) ||
                (2 * mark.Height() > mark.Width() &&
                 (box.Contains(MiddleOf(mark)) || box.Contains({mark.x0 + side / 2, mark.y1 - side / 2}))));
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

void TickLetters(PageSheet& sheet, const std::vector<Rect>& hollow, std::vector<Rect>& shapes,
                 std::vector<Rect>& comments) {
    constexpr std::u16string_view kBoxes = u"\u2610\u25A1\u25FB\u274F\u2750\u2751\u2752";
    if (shapes.size() > kMostCompared) return;
    for (const SheetWord& word : sheet.words) {
        char16_t& sign = sheet.text[word.start];
        if (word.end == word.start + 1 && kBoxes.find(sign) != kBoxes.npos &&
            TakeTicks(BoxOfWord(word), hollow, shapes, comments))
            sign = kTickedBox;
    }
}

std::vector<CheckBox> TakeCheckBoxes(PageSheet& sheet, const std::vector<Rect>& hollow, std::vector<Rect>& shapes,
                                     std::vector<Rect>& comments, std::vector<Rect>& drawnSquares,
                                     const std::vector<Rect>& ticks) {
    std::vector<Rect> squares = SquaresOf(sheet.rules);
    std::ranges::copy_if(drawnSquares, std::back_inserter(squares), [&](const Rect& drawn) {
        return squares.size() + drawnSquares.size() < kMostCompared &&
               std::ranges::none_of(squares, [&](const Rect& square) { return AreOneBox(square, drawn); });
    });
    // A pen's high tick reaches into the box above. Of frames in each other the outer one comes first, too.
    std::ranges::stable_sort(squares, std::greater(), &Rect::y1);
    TakeKeysAndIcons(sheet, hollow, shapes, squares);
    // The columns of a form have their boxes on the lines of their texts.
    const bool mayBeFar = std::ranges::none_of(squares, [&](const Rect& one) { return IsOffLine(sheet, one); });
    std::vector<CheckBox> boxes;
    for (const Rect& square : squares) {
        const auto isOwn = [&](const Rect& other) { return AreOneBox(square, other); };
        const auto touches = [&](const Rect& other) { return Overlap(square, other, 1) && !isOwn(other); };
        // Frames may touch, one below the other, if each has its text behind it. Lines alone are those of cells.
        const auto isBehind = [&](const SheetWord& word) { return IsInFrontOf(square, word); };
        const bool isListed = std::ranges::any_of(drawnSquares, isOwn) && std::ranges::any_of(sheet.words, isBehind);
        // The faces of a solid are drawn several times, too, but their lines go on. Those of a cell pass by.
        const auto goesOn = [&](const Rect& rule) {
            const bool passes = std::max(square.x0 - rule.x0, square.y0 - rule.y0) > kFrame &&
                                std::max(rule.x1 - square.x1, rule.y1 - square.y1) > kFrame;
            return Overlap(square, rule, 1) && !passes && !IsWithinOneOf(squares, rule, kFrame);
        };
        const bool isInDrawing = std::ranges::count_if(squares, isOwn) > 1 && std::ranges::any_of(sheet.rules, goesOn);
        CheckBox found{.box = square, .isFilled = IsInk(FillingOf(sheet, square))};
        if (isInDrawing || (!isListed && std::ranges::any_of(squares, touches)) ||
            std::ranges::any_of(boxes, isOwn, &CheckBox::box) || !IsBesideText(sheet, found, mayBeFar))
            continue;
        const Rect around = Around(square, 1);
        const auto isInside = [&](const Rect& one) { return IsWithin(one, around); };
        found.isTicked |= TakeTicks(square, hollow, shapes, comments);
        std::erase_if(sheet.rules, isInside);
        std::erase_if(sheet.areas, [&](const SheetArea& area) { return isInside(area.box); });
        boxes.push_back(found);
    }
    AddTicks(sheet, ticks, shapes, drawnSquares, boxes);
    return boxes;
}

void AddCheckBoxes(PageTextItems& items, PageSheet sheet, const PageInk& ink, const std::vector<Rect>& ticks) {
    constexpr double kFarthest = 1e12;  // fields may have any place
    const Matrix toSheet = items.turn * Matrix{1, 0, 0, -1, 0, 0};
    const auto placed = [&](std::vector<Rect> boxes) {
        for (Rect& box : boxes) box = toSheet.Apply(box);
        return boxes;
    };
    const std::vector<Rect> hollow = placed(ink.hollow), fields = placed(ticks);
    std::vector<Rect> shapes = placed(ink.shapes), comments = placed(ink.drawings), squares = placed(ink.squares);
    std::vector<CheckBox> boxes = TakeCheckBoxes(sheet, hollow, shapes, comments, squares, fields);
    TickLetters(sheet, hollow, shapes, comments);
    for (uint32_t i = 0; i < sheet.words.size(); ++i) items.words[i].text = TextOfWord(sheet, i);
    // The colours of a legend look like filled ones. Those that lines lead to are parts of a drawing.
    const bool mayBeLegend = std::ranges::any_of(boxes, &CheckBox::isFilled);
    for (CheckBox& one : boxes)
        one.isField = std::ranges::any_of(fields, [&](const Rect& field) { return Overlap(one.box, field); });
    std::erase_if(boxes, [&](const CheckBox& one) {
        const Rect& box = one.box;
        const bool isPlaced = std::abs(box.x0) + std::abs(box.x1) + std::abs(box.y0) + std::abs(box.y1) < kFarthest;
        const auto touches = [&](const Rect& rule) {
            const bool runsPast = (rule.x0 < box.x0 && rule.x1 > box.x1) || (rule.y0 < box.y0 && rule.y1 > box.y1);
            return Overlap(box, rule, 1) && !runsPast;  // as those of a table do
        };
        return !isPlaced || (!one.isField && (mayBeLegend || std::ranges::any_of(sheet.rules, touches)));
    });
    std::ranges::sort(boxes, {}, [](const CheckBox& one) { return one.box.x0; });
    std::vector<Rect> all = placed(ink.fields);  // also those that are off
    std::erase_if(all, [](const Rect& field) { return !IsBoxToTick(field); });
    for (const CheckBox& one : boxes) all.push_back(one.box);
    for (const CheckBox& one : boxes) AddCheckBox(one, all, sheet, items.words);
    std::erase_if(items.words, [](const PageTextItem& word) { return word.height <= 0; });
}

}  // namespace tavro
