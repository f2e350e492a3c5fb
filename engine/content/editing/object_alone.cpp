/*
 * Rebuilds parts of a page's content as a sequence that can be run by itself. ObjectLifter reads
 * the operations once from the start and keeps the settings, the saved settings and the open marks
 * as they stand. For each range it writes a block of q and Q with those settings, opens the marks
 * again, copies the operations and closes the marks. The walk only goes forward, so the ranges
 * must be in ascending order and must not overlap.
 */
#include "engine/content/editing/object_alone.h"

#include <algorithm>
#include <vector>

#include "engine/content/editing/graphics_settings.h"
#include "engine/content/editing/object_edits.h"
#include "engine/content/operators/content_serializer.h"
#include "engine/content/operators/text_state.h"
#include "engine/content/reading/actual_text.h"

namespace tavro {
namespace {

using enum PsrOperator;

bool BeginsMark(PsrOperator op) {
    return op == BeginMarked || op == BeginMarkedProperties;
}

class ObjectLifter {
  public:
    ObjectLifter(const PsrContent& content, const PageText& page, std::span<const DisplayList::OpRange> ranges,
                 int32_t outside)
        : content_(content), page_(page), ranges_(ranges), outside_(outside) {}

    std::string Lift() {
        for (const DisplayList::OpRange& range : ranges_) {
            for (; next_ < range.first; ++next_) Follow(next_);
            Add(range);
        }
        return text_;
    }

  private:
    const PsrOp& OpAt(int32_t op) const { return content_.ops[static_cast<size_t>(op)]; }

    void Follow(int32_t index) {
        const PsrOp& op = OpAt(index);
        if (op.op == Save) {
            saved_.push_back(settings_);
        } else if (op.op == Restore && !saved_.empty()) {
            settings_ = std::move(saved_.back());
            saved_.pop_back();
        } else if (BeginsMark(op.op) && index > outside_) {
            // Marks nest, so when the EMC of a mark at or before outside_ comes, the list is empty
            // and nothing is popped.
            marks_.push_back(index);
        } else if (op.op == EndMarked && !marks_.empty()) {
            marks_.pop_back();
        }
        settings_.Follow(content_, op);
    }

    void Add(const DisplayList::OpRange& range) {
        const PsrOp& first = OpAt(range.first);
        const bool isText = ShowsText(first.op);
        // A copy, since settings_ follows this operation itself in the loop below.
        GraphicsSettings settings = settings_;
        if (isText) settings.Follow(content_, first);  // " sets spaces before it shows its string
        text_ += "q\n" + settings.Text();
        if (isText) {
            const Matrix m = TextMatrixAt(content_, page_, range.first);
            text_ += "BT\n" + SerializeOperation({m.a, m.b, m.c, m.d, m.e, m.f}, TextMatrix) + "\n";
        }
        // For text the marks open behind BT, so they are closed before ET to keep the two nested.
        for (const int32_t mark : marks_) text_ += BeginningOf(mark);
        for (; next_ <= range.last; ++next_) {
            const PsrOp& op = OpAt(next_);
            if (BeginsMark(op.op)) {
                if (next_ > outside_) text_ += BeginningOf(next_);
            } else if (op.op == EndMarked) {
                // Asked before Follow pops the mark, so that the EMC of a mark that was not
                // written is left out.
                if (!marks_.empty()) text_ += "EMC\n";
            } else if (!PlacesText(op.op)) {
                text_.append(content_.Source(op)).append("\n");
            } else if (!ShownItems(op).empty()) {  // ' and " go to their line by themselves
                text_.append(content_.Source(ShownItems(op).front())).append(" Tj\n");
            }
            Follow(next_);
        }
        // What is still open stays in marks_, and the next range begins it anew.
        for (size_t i = 0; i < marks_.size(); ++i) text_ += "EMC\n";
        text_ += isText ? "ET\nQ\n" : "Q\n";
    }

    // What a mark says of all that is in it holds for no part of that.
    std::string BeginningOf(int32_t mark) const {
        const PsrOp& op = OpAt(mark);
        // With one of three painting operations lifted, ActualText would still speak for all
        // three, so it is taken out of the list.
        const bool isList = op.operands.size() > 1 && op.operands[1].Value("ActualText");
        if (!isList || HasAllOf(mark)) return std::string(content_.Source(op)) + "\n";
        return std::string(content_.Source(op.operands[0])) + " " + WithoutActualText(op.operands[1]) + " BDC\n";
    }

    bool HasAllOf(int32_t mark) const {
        int depth = 1;
        for (int32_t i = mark + 1; i < std::ssize(content_.ops) && depth > 0; ++i) {
            const PsrOperator op = OpAt(i).op;
            // One up, one down or unchanged; the mark's own EMC brings it to 0 and ends the
            // search.
            depth += BeginsMark(op) - (op == EndMarked);
            const auto isIn = [i](const DisplayList::OpRange& range) { return i >= range.first && i <= range.last; };
            if (Paints(op) && std::ranges::none_of(ranges_, isIn)) return false;
        }
        return true;
    }

    const PsrContent& content_;
    const PageText& page_;
    const std::span<const DisplayList::OpRange> ranges_;
    const int32_t outside_;
    std::string text_;
    // The first operation not followed yet; the members below hold what is in force just before
    // it.
    int32_t next_ = 0;
    GraphicsSettings settings_;
    std::vector<GraphicsSettings> saved_;
    std::vector<int32_t> marks_;  // the open ones
};

}  // namespace

std::string ObjectAlone(const PsrContent& content, const PageText& page, std::span<const DisplayList::OpRange> ranges,
                        int32_t outside) {
    return ObjectLifter(content, page, ranges, outside).Lift();
}

}  // namespace tavro
