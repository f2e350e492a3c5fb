/*
 * Pairs the operations of two states of a page's content, so that an index into the old one leads
 * to its counterpart in the new one. Operations with equal source are matched from both ends
 * first, which leaves a stretch in the middle where something changed. In that stretch only
 * painting operations are paired, each kind by itself and in order. Where their numbers differ,
 * what they show decides, and what finds no partner stays -1.
 */
#include "engine/content/editing/followed_operations.h"

#include <algorithm>
#include <string>

#include "engine/content/operators/text_state.h"

namespace tavro {
namespace {

enum class Paints { Nothing, Text, Path, Other };
Paints WhatPaints(const PsrOp& op) {
    using enum PsrOperator;
    if (ShowsText(op.op)) {
        // What is left of a deleted text only moves on.
        const auto isShown = [](const PsrOperand& item) { return !item.Text().empty(); };
        return std::ranges::any_of(ShownItems(op), isShown) ? Paints::Text : Paints::Nothing;
    }
    // Relies on the order of the enumerators; EndPath is left out because it ends a path without
    // painting it.
    if (op.op >= Stroke && op.op < EndPath) return Paints::Path;
    return op.op >= Shading && op.op <= InlineImage ? Paints::Other : Paints::Nothing;
}

// What stays the same of an operation that only moves.
std::string WhatIsShown(const PsrContent& content, int32_t index) {
    const PsrOp& op = content.ops[static_cast<size_t>(index)];
    // The strings of a text are joined, so one that is merely split in other places still counts
    // as the same.
    if (!ShowsText(op.op)) return std::string(content.Source(op));
    std::string shown;
    for (const PsrOperand& item : ShownItems(op)) shown += item.Text();
    return shown;
}

std::vector<int32_t> PaintingOps(const PsrContent& content, size_t from, size_t to, Paints kind) {
    std::vector<int32_t> ops;
    for (size_t i = from; i < to; ++i) {
        if (WhatPaints(content.ops[i]) == kind) ops.push_back(static_cast<int32_t>(i));
    }
    return ops;
}

}  // namespace

std::vector<int32_t> FollowOperations(const PsrContent& before, const PsrContent& now) {
    std::vector<int32_t> followed(before.ops.size(), -1);
    const size_t count = before.ops.size(), countNow = now.ops.size(), least = std::min(count, countNow);
    const auto isSame = [&](size_t one, size_t other) {
        return before.Source(before.ops[one]) == now.Source(now.ops[other]);
    };
    size_t start = 0, end = 0;
    for (; start < least && isSame(start, start); ++start) followed[start] = static_cast<int32_t>(start);
    // The bound keeps the matched ends from overlapping: when three equal operations become two,
    // `start` takes both, nothing remains for `end`, and the third old one stays -1.
    for (; end < least - start && isSame(count - 1 - end, countNow - 1 - end); ++end) {
        followed[count - 1 - end] = static_cast<int32_t>(countNow - 1 - end);
    }
    for (const Paints kind : {Paints::Text, Paints::Path, Paints::Other}) {
        std::vector<int32_t> old = PaintingOps(before, start, count - end, kind),
                             present = PaintingOps(now, start, countNow - end, kind);
        // Equal numbers are paired without a comparison, so a text whose letters changed is still
        // followed.
        if (old.size() != present.size()) {
            const auto isShownAlike = [&](int32_t one, int32_t other) {
                return WhatIsShown(before, one) == WhatIsShown(now, other);
            };
            const auto pair = [&](int32_t one, int32_t other) { followed[static_cast<size_t>(one)] = other; };
            // Texts A, B, C that became A, C: C is paired here, A in the loop from the front, and
            // B is left without a partner.
            while (!old.empty() && !present.empty() && isShownAlike(old.back(), present.back())) {
                pair(old.back(), present.back());
                old.pop_back();
                present.pop_back();
            }
            size_t same = 0;
            for (; same < std::min(old.size(), present.size()) && isShownAlike(old[same], present[same]); ++same) {
                pair(old[same], present[same]);
            }
            old.erase(old.begin(), old.begin() + static_cast<ptrdiff_t>(same));
            present.erase(present.begin(), present.begin() + static_cast<ptrdiff_t>(same));
            // One that was cut to take letters of another font begins where it did.
            if (old.size() != 1 || present.empty()) continue;
            present.resize(1);
        }
        for (size_t i = 0; i < old.size(); ++i) followed[static_cast<size_t>(old[i])] = present[i];
    }
    return followed;
}

}  // namespace tavro
