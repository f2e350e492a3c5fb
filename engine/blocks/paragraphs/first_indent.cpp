#include "engine/blocks/paragraphs/first_indent.h"

#include <algorithm>
#include <cmath>

namespace tavro {

// Full lines there are followed by such as begin at the side. A quotation goes on where it began.
FirstIndent::FirstIndent(const std::vector<SheetLine>& lines, const std::vector<LineStart>& starts, double columnLeft,
                         double columnRight)
    : side_(columnLeft) {
    constexpr size_t kLeastLines = 3, kMuchRarer = 4;
    struct Place {
        double left;
        std::vector<double> wrapped = {}, kept = {};  // how much room is behind these lines
    };
    std::vector<Place> places;
    for (size_t i = 0; i + 1 < lines.size(); ++i) {
        const SheetLine &line = lines[i], &next = lines[i + 1];
        const double indent = line.left - columnLeft, room = columnRight - line.right;
        if (indent < kLeastIndent * line.size || indent > kFarthestIndent * line.size || room > starts[i + 1].need)
            continue;
        auto place = std::ranges::find_if(places, [&](const Place& one) { return IsEvenWith(one.left, line.left); });
        if (place == places.end()) place = places.insert(place, {line.left});
        if (IsEvenWith(next.left, columnLeft)) place->wrapped.push_back(room);
        if (IsEvenWith(next.left, line.left)) place->kept.push_back(room);
    }
    for (const Place& place : places) {
        if (place.wrapped.size() < kLeastLines) continue;
        // What has more room is a paragraph of one line.
        const double most = std::ranges::max(place.wrapped) + kEvenPlace;
        const auto kept = std::ranges::count_if(place.kept, [&](double room) { return room < most; });
        if (kMuchRarer * static_cast<size_t>(kept) > place.wrapped.size()) continue;
        isThere_ = true;
        left_ = place.left;
        return;
    }
}

bool FirstIndent::Has(const SheetLine& line) const {
    return isThere_ && IsEvenWith(line.left, left_);
}
bool FirstIndent::IsSide(const SheetLine& line) const {
    return isThere_ && IsEvenWith(line.left, side_);
}

}  // namespace tavro
