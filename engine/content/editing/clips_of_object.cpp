/*
 * Adjusts the rectangles that clip an object so that it stays visible at its new place. One walk
 * over the operations in front of the object finds the clips still in force there, each with its
 * matrix. Each is compared in page space with the object's box, and one that has to differ is
 * turned back into its own coordinates. The content itself stays as it is: the caller gets
 * replacements for single operations.
 */
#include "engine/content/editing/clips_of_object.h"

#include <algorithm>
#include <cmath>

#include "engine/content/editing/object_edits.h"
#include "engine/content/operators/text_state.h"

namespace tavro {
namespace {

using enum PsrOperator;

struct RectangularClip {
    int32_t op;  // of its rectangle
    // Saves open when the clip was set; the Restore that closes this level ends the clip.
    size_t depth;
    Matrix toPage;
};

std::vector<RectangularClip> ClipsAt(const PsrContent& content, int32_t op) {
    std::vector<RectangularClip> clips;
    TextStateTracker tracker;
    size_t depth = 0;
    const auto is = [&](int32_t i, PsrOperator which) { return content.ops[static_cast<size_t>(i)].op == which; };
    for (int32_t i = 0; i < op; ++i) {
        tracker.Follow(content.ops[static_cast<size_t>(i)]);
        if (is(i, Save)) ++depth;
        if (is(i, Restore) && depth > 0) {
            std::erase_if(clips, [&](const RectangularClip& clip) { return clip.depth == depth; });
            --depth;
        }
        // The rectangle has to be the whole path, or replacing it would leave other parts of the
        // clip behind.
        const bool clipsToRectangle = (is(i, Clip) || is(i, ClipEvenOdd)) && i > 0 && is(i - 1, Rectangle) &&
                                      (i == 1 || !IsPartOfPath(content.ops[static_cast<size_t>(i - 2)]));
        if (clipsToRectangle) clips.push_back({i - 1, depth, tracker.state.ctm});
    }
    return clips;
}

// Whether nothing else is painted up to the end of the state that a clip belongs to.
bool IsOnlyFor(const PsrContent& content, const RectangularClip& clip, std::span<const int32_t> ops) {
    size_t depth = clip.depth;
    for (auto i = static_cast<size_t>(clip.op); i < content.ops.size(); ++i) {
        const PsrOperator op = content.ops[i].op;
        if (op == Restore && depth == clip.depth) break;
        depth += (op == Save) - (op == Restore);
        if (Paints(op) && !std::ranges::count(ops, static_cast<int32_t>(i))) return false;
    }
    return true;
}

}  // namespace

std::vector<ContentChange> MoveClipsOfObject(const PsrContent& content, std::span<const int32_t> ops, const Rect& box,
                                             const Matrix& matrix) {
    constexpr double kTolerance = 1;  // points
    const Rect moved = matrix.Apply(box);
    std::vector<ContentChange> changes;
    if (ops.empty() || !std::isfinite(moved.x0 + moved.y0 + moved.x1 + moved.y1)) return changes;
    for (const RectangularClip& clip : ClipsAt(content, ops.front())) {
        const PsrOp& op = content.ops[static_cast<size_t>(clip.op)];
        const Matrix& m = clip.toPage;
        const bool isUpright = (m.b == 0 && m.c == 0) || (m.a == 0 && m.d == 0);
        // Under a slanted matrix, page bounds would be larger than what the rectangle shows.
        if (!isUpright || !m.IsInvertible()) continue;
        const auto number = [&](int i) { return OperandNumberOr(op, i, 0); };
        const Rect seen = m.Apply(Rect{number(0), number(1), number(0) + number(2), number(1) + number(3)});
        const Rect inner{box.x0 + kTolerance, box.y0 + kTolerance, box.x1 - kTolerance, box.y1 - kTolerance};
        const bool showedAll = seen.x0 <= inner.x0 && seen.y0 <= inner.y0 && seen.x1 >= inner.x1 && seen.y1 >= inner.y1;
        // A clip from 90 to 210 shows all of a box from 100 to 200. Moved by 50, the box ends at
        // 250, so the clip becomes 90 to 250.
        const Rect wanted = showedAll ? seen.United(moved) : IsOnlyFor(content, clip, ops) ? matrix.Apply(seen) : seen;
        if (wanted == seen) continue;
        const Rect own = m.Inverted().Apply(wanted);
        changes.push_back(
            {op.start, op.end, SerializeOperation({own.x0, own.y0, own.Width(), own.Height()}, Rectangle)});
    }
    return changes;
}

}  // namespace tavro
