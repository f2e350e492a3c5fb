/*
 * Finds runs of equally large lines that begin at just two places, taken from a pair of
 * neighbouring lines, and records for each line of a run whether it begins an entry.
 */
#include "engine/blocks/paragraphs/hanging_entries.h"

#include <algorithm>
#include <cmath>

#include "engine/blocks/paragraphs/first_indent.h"

namespace tavro {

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
            // A line at the outer place below a full one there is running text, so the run stops
            // before it.
            if (end > first && isAt(end, out) && isAt(end - 1, out) && isFull(end - 1)) break;
            // Counts only full outer lines with an inner one below; short entries of one line
            // prove nothing.
            entries += isFull(end) && isAt(end, out) && end + 1 < lines.size() && isAt(end + 1, in);
        }
        if (entries < kLeastEntries) {
            // Puts the end back, so that the search resumes at the very next line instead of
            // skipping the rejected run.
            end = first;
            continue;
        }
        for (size_t i = first; i < end; ++i) places_[i] = isAt(i, out) ? Place::First : Place::Other;
    }
}

}  // namespace tavro
