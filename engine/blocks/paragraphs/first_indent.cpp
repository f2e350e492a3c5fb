/*
 * Learns from all lines of a column where its paragraphs or entries begin. FirstIndent groups
 * full, indented lines by their left side and takes the first group after which text mostly goes
 * back to the side of the column. HangingEntries looks for the opposite: runs of lines at two
 * places, of which the outer one begins an entry. Both do their work in the constructor, and the
 * other methods just look up the result.
 */
#include "engine/blocks/paragraphs/first_indent.h"

#include <algorithm>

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
        // A line with more room than the next one needs wasn't wrapped, so it can't tell where
        // wrapped text goes on.
        if (indent < kLeastIndent * line.size || indent > kFarthestIndent * line.size || room > starts[i + 1].need)
            continue;
        const auto isThere = [&](const Place& one) { return IsEvenWith(one.left, line.left); };
        Place& place = AlikeOrNew(places, isThere, {line.left});
        if (IsEvenWith(next.left, columnLeft)) place.wrapped.push_back(room);
        if (IsEvenWith(next.left, line.left)) place.kept.push_back(room);
    }
    for (const Place& place : places) {
        if (place.wrapped.size() < kLeastLines) continue;
        // What has more room is a paragraph of one line.
        const double most = std::ranges::max(place.wrapped) + kEvenPlace;
        const auto kept = std::ranges::count_if(place.kept, [&](double room) { return room < most; });
        // 8 wrapped lines allow 2 kept ones, as 4 * 2 isn't above 8, but 3 wrapped lines allow
        // none.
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
    // This is false for every line when no indent was found, even for one that begins at the side.
    return isThere_ && IsEvenWith(line.left, side_);
}

HangingEntries::HangingEntries(const std::vector<SheetLine>& lines, const std::vector<LineStart>& starts,
                               double columnRight)
    : places_(lines.size()) {
    constexpr size_t kLeastEntries = 3;
    const auto isFull = [&](size_t i) {
        return i + 1 < lines.size() && columnRight - lines[i].right < starts[i + 1].need;
    };
    for (size_t first = 0, end = 0; first < lines.size(); first = std::max(end, first + 1)) {
        end = first;
        if (first + 1 == lines.size()) break;
        const double out = lines[first].left, in = lines[first + 1].left, indent = (in - out) / lines[first].size;
        if (indent < kLeastIndent || indent > kFarthestIndent) continue;
        const auto isAt = [&](size_t i, double left) { return IsEvenWith(lines[i].left, left); };
        // Below a full line another one that begins there belongs to the same paragraph: those of a text do.
        size_t entries = 0;
        for (end = first; end < lines.size() && AreAsLarge(lines[end].size, lines[first].size); ++end) {
            if (!isAt(end, out) && !isAt(end, in)) break;
            if (end > first && isAt(end, out) && isAt(end - 1, out) && isFull(end - 1)) break;
            // An entry of a single line doesn't count: it must fill its line and go on at the
            // inner place.
            entries += isFull(end) && isAt(end, out) && end + 1 < lines.size() && isAt(end + 1, in);
        }
        if (entries < kLeastEntries) {
            // Setting end back makes the loop try again from the next line, while an accepted run
            // is skipped as a whole.
            end = first;
            continue;
        }
        // Lines outside an accepted run keep Elsewhere, the zero value that places_ starts with.
        for (size_t i = first; i < end; ++i) places_[i] = isAt(i, out) ? Place::First : Place::Other;
    }
}

}  // namespace tavro
