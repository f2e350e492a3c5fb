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

    std::optional<std::string> Lift() {
        for (const DisplayList::OpRange& range : ranges_) {
            for (; next_ < range.first; ++next_) Follow(next_);
            if (state_.clipsToText) return {};
            Add(range);
        }
        return text_;
    }

  private:
    struct State {
        GraphicsSettings settings;
        bool clipsToText = false;
        int32_t renderMode = 0;
    };

    const PsrOp& OpAt(int32_t op) const { return content_.ops[static_cast<size_t>(op)]; }

    void Follow(int32_t index) {
        constexpr int32_t kFirstClippingMode = 4;
        const PsrOp& op = OpAt(index);
        if (op.op == Save) {
            saved_.push_back(state_);
        } else if (op.op == Restore && !saved_.empty()) {
            state_ = std::move(saved_.back());
            saved_.pop_back();
        } else if (BeginsMark(op.op) && index > outside_) {
            marks_.push_back(index);
        } else if (op.op == EndMarked && !marks_.empty()) {
            marks_.pop_back();
        } else if (IsPartOfPath(op)) {
            FollowPath(index);
        }
        if (op.op == TextRenderMode) state_.renderMode = static_cast<int32_t>(OperandNumberOr(op, 0, 0));
        if (ShowsText(op.op)) state_.clipsToText |= state_.renderMode >= kFirstClippingMode;
        state_.settings.Follow(content_, op);
    }

    void FollowPath(int32_t index) {
        const PsrOperator op = OpAt(index).op;
        if (pathStart_ < 0) pathStart_ = index;
        clips_ |= op == Clip || op == ClipEvenOdd;
        if (op < Stroke || op > EndPath) return;
        if (clips_) {
            std::string path;
            for (int32_t i = pathStart_; i < index; ++i) {
                if (IsPartOfPath(OpAt(i))) path.append(content_.Source(OpAt(i))).append("\n");
            }
            state_.settings.AddClip(path + "n");
        }
        pathStart_ = -1;
        clips_ = false;
    }

    void Add(const DisplayList::OpRange& range) {
        const PsrOp& first = OpAt(range.first);
        const bool isText = ShowsText(first.op);
        GraphicsSettings settings = state_.settings;
        if (isText) settings.Follow(content_, first);  // " sets spaces before it shows its string
        text_ += "q\n" + settings.Text();
        if (isText) {
            const Matrix m = TextMatrixAt(content_, page_, range.first);
            text_ += "BT\n" + SerializeOperation({m.a, m.b, m.c, m.d, m.e, m.f}, TextMatrix) + "\n";
        }
        for (const int32_t mark : marks_) text_ += BeginningOf(mark);
        for (; next_ <= range.last; ++next_) {
            const PsrOp& op = OpAt(next_);
            if (BeginsMark(op.op)) {
                if (next_ > outside_) text_ += BeginningOf(next_);
            } else if (op.op == EndMarked) {
                if (!marks_.empty()) text_ += "EMC\n";
            } else if (!PlacesText(op.op)) {
                text_.append(content_.Source(op)).append("\n");
            } else if (!ShownItems(op).empty()) {  // ' and " go to their line by themselves
                text_.append(content_.Source(ShownItems(op).front())).append(" Tj\n");
            }
            Follow(next_);
        }
        for (size_t i = 0; i < marks_.size(); ++i) text_ += "EMC\n";
        text_ += isText ? "ET\nQ\n" : "Q\n";
    }

    // What a mark says of all that is in it holds for no part of that.
    std::string BeginningOf(int32_t mark) const {
        const PsrOp& op = OpAt(mark);
        const bool isList = op.operands.size() > 1 && op.operands[1].Value("ActualText");
        if (!isList || HasAllOf(mark)) return std::string(content_.Source(op)) + "\n";
        return std::string(content_.Source(op.operands[0])) + " " + WithoutActualText(op.operands[1]) + " BDC\n";
    }

    bool HasAllOf(int32_t mark) const {
        int depth = 1;
        for (int32_t i = mark + 1; i < std::ssize(content_.ops) && depth > 0; ++i) {
            const PsrOperator op = OpAt(i).op;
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
    int32_t next_ = 0;
    State state_;
    std::vector<State> saved_;
    std::vector<int32_t> marks_;  // the open ones
    int32_t pathStart_ = -1;
    bool clips_ = false;
};

}  // namespace

std::optional<std::string> ObjectAlone(const PsrContent& content, const PageText& page,
                                       std::span<const DisplayList::OpRange> ranges, int32_t outside) {
    return ObjectLifter(content, page, ranges, outside).Lift();
}

}  // namespace tavro
