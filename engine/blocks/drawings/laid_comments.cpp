#include "engine/blocks/drawings/laid_comments.h"

#include <algorithm>

#include "engine/blocks/drawings/touching_shapes.h"
#include "engine/blocks/sheet/sheet_places.h"

namespace tavro {

void LayComments(PageSheet& sheet, const std::vector<Rect>& comments) {
    constexpr double kLine = 1;  // around what is drawn
    if (sheet.look != PageSheet::Look::Text) return;
    for (const Rect& comment : comments) {
        const auto isBelow = [&](const SheetPicture& picture) { return IsWithin(comment, picture.box); };
        if (std::ranges::any_of(sheet.pictures, isBelow)) continue;
        // Behind a coloured text or cell nobody would see it.
        const auto hides = [&](const SheetArea& area) {
            return area.color != kWhite && !CoversPage(sheet, area.box) && Overlap(area.box, comment);
        };
        SheetGround& laid = sheet.grounds.emplace_back();
        laid.box = Around(comment, kLine).Intersected({0, 0, sheet.width, sheet.height});
        laid.isComment = true;
        laid.isInFront = std::ranges::any_of(sheet.areas, hides);
    }
}

}  // namespace tavro
