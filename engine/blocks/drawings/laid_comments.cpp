#include "engine/blocks/drawings/laid_comments.h"

#include <algorithm>

#include "engine/blocks/drawings/laid_areas.h"
#include "engine/blocks/sheet/sheet_places.h"

namespace tavro {

void LayComments(PageSheet& sheet, const std::vector<Rect>& comments, const std::vector<Rect>& covers) {
    constexpr double kLine = 1;  // around what is drawn
    if (sheet.look != PageSheet::Look::Text) return;
    for (const Rect& comment : comments) {
        const auto isBelow = [&](const SheetPicture& picture) { return IsWithin(comment, picture.box); };
        if (std::ranges::any_of(sheet.pictures, isBelow)) continue;
        SheetGround& laid = sheet.grounds.emplace_back();
        laid.box = Around(comment, kLine).Intersected({0, 0, sheet.width, sheet.height});
        laid.isComment = true;
        laid.isOpaque = std::ranges::count(covers, comment) > 0;
        laid.isInFront = laid.isOpaque || IsOnColor(sheet, comment);
    }
}

}  // namespace tavro
