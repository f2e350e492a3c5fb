#include "engine/blocks/drawings/laid_areas.h"

#include <algorithm>
#include <cstddef>
#include <iterator>

#include "engine/blocks/drawings/touching_shapes.h"
#include "engine/blocks/sheet/sheet_places.h"

namespace tavro {
namespace {

// Cells beside each other may each have a colour of their own: what is in one row and touches is one area.
std::vector<SheetArea> ColouredRows(const PageSheet& sheet) {
    std::vector<SheetArea> rows;
    for (const SheetArea& area : sheet.areas) {
        if (area.color == kWhite || CoversPage(sheet, area.box)) continue;
        const auto goesOn = [&](const SheetArea& row) {
            return row.color == area.color && AreInOneRow(row.box, area.box) && Overlap(row.box, area.box, kTouch);
        };
        Rect& row = AlikeOrNew(rows, goesOn, area).box;
        row = row.United(area.box);
    }
    return rows;
}

// The grounds of words are none, and neither is what goes on above or below them in their colour, as the empty lines of
// a text do. Bars below a heading have other sides. The bar of a plan may have a name on it, and so may the band of a
// letterhead.
std::vector<Rect> AreasBehindNoText(const PageSheet& sheet) {
    std::vector<SheetArea> areas = ColouredRows(sheet), grounds;
    const auto take = [&](const auto& isGround) {
        const auto taken = std::ranges::partition(areas, [&](const SheetArea& area) { return !isGround(area); });
        grounds.insert(grounds.end(), taken.begin(), taken.end());
        areas.erase(taken.begin(), taken.end());
    };
    const auto isAlone = [&](const SheetArea& area) {
        return std::ranges::count_if(sheet.areas, [&](const SheetArea& other) {
                   return other.color != kWhite && Overlap(other.box, area.box, kTouch);
               }) == 1;
    };
    take([&](const SheetArea& area) {
        return HasWords(sheet, area.box) && !IsBand(sheet, area.box) &&
               !(isAlone(area) && HasOtherTextBeside(sheet, area.box));
    });
    for (size_t i = 0; i < grounds.size(); ++i) {
        take([ground = grounds[i]](const SheetArea& area) {
            return area.color == ground.color && AreInOneColumn(area.box, ground.box) &&
                   Overlap(area.box, ground.box, kTouch);
        });
    }
    std::vector<Rect> boxes;
    for (const SheetArea& area : areas) boxes.push_back(area.box);
    return boxes;
}

// Bars and dots with round corners are pictures. In a row with words they would part that from the next one.
std::vector<Rect> FindRoundBars(const PageSheet& sheet) {
    constexpr double kHighest = 2;  // of the size of letters
    std::vector<Rect> bars;
    for (const SheetPicture& picture : sheet.pictures) {
        const Rect& box = picture.box;
        const auto isBeside = [&](const SheetWord& word) {
            const double y = MiddleHeightOf(word);
            return y > box.y0 && y < box.y1 && box.Height() < kHighest * word.size;
        };
        const bool isBar = !picture.isPhoto && !picture.isBox && !picture.isWord && picture.words.empty();
        if (isBar && std::ranges::any_of(sheet.words, isBeside)) bars.push_back(box);
    }
    return bars;
}

}  // namespace

void LayAreas(PageSheet& sheet, const std::vector<Rect>& codes) {
    constexpr size_t kMostPictures = 300;  // the page is drawn for each
    if (sheet.look != PageSheet::Look::Text || sheet.areas.size() > kMostCompared) return;
    std::vector<Rect> boxes = AreasBehindNoText(sheet), laid = FindRoundBars(sheet);
    boxes.insert(boxes.end(), codes.begin(), codes.end());
    // What touches is one picture, unless words stand between.
    for (const DrawnGroup& group : GroupsOf(sheet, {}, boxes)) {
        if (!HasWords(sheet, group.box)) laid.push_back(group.box);
    }
    for (const Rect& box : boxes) {
        const auto isShown = [&](const Rect& one) { return IsWithin(box, one); };
        if (std::ranges::none_of(laid, isShown)) laid.push_back(box);
    }
    if (laid.size() > kMostPictures) return;
    // Whatever else has a ground lies above them.
    std::vector<SheetGround> grounds;
    for (const Rect& box : laid) {
        SheetGround& ground = grounds.emplace_back();
        ground.box = box;
        ground.isArea = true;
        ground.isInFront = !HasWords(sheet, box) && IsOnColor(sheet, box);
    }
    sheet.grounds.insert(sheet.grounds.begin(), grounds.begin(), grounds.end());
}

bool IsOnColor(const PageSheet& sheet, const Rect& box) {
    return std::ranges::any_of(sheet.areas, [&](const SheetArea& area) {
        return area.color != kWhite && !CoversPage(sheet, area.box) && !IsWithin(area.box, box) &&
               Overlap(area.box, box);
    });
}

}  // namespace tavro
