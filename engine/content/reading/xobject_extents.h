#pragma once

#include <map>
#include <optional>
#include <vector>

#include "engine/content/reading/text_interpreter.h"

namespace tavro {

// By the index of a Do among the page's own operations: the box around what it paints, in the user space at that
// operation. All zero when it paints nothing.
using XObjectExtents = std::map<int32_t, Rect>;

// Measures the XObjects of a page while it is read. A form's /BBox alone would not do: many are as large as the page,
// however little they hold.
class XObjectMeasurer final : public ContentObserver {
  public:
    const XObjectExtents& Extents() const { return extents_; }

    void Operation(const PsrOp& op, const TextGState& state, const Matrix& tm, std::span<const TextRun> runs) override;
    void Image(const Matrix& ctm, bool isOpaque) override;
    void BeginForm(const Matrix& matrix, const std::optional<Rect>& bbox) override;
    void EndForm() override;

  private:
    void FollowPath(const PsrOp& op);
    void Mark(const Rect& box);

    XObjectExtents extents_;
    int32_t opIndex_ = -1;

    // Boxes are in the user space at the page's Do.
    Matrix fromPage_, ctm_;
    std::optional<Rect> marks_, path_;
    bool pathClips_ = false;
    std::vector<std::vector<Rect>> clips_;  // for each open form: those that q has saved, then the current one
};

}  // namespace tavro
