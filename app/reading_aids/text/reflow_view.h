#pragma once

#include "app/chrome/painter.h"
#include "app/reading_aids/text/plain_text.h"
#include "app/shell/window/child_window.h"
#include "app/shell/window/wheel.h"

namespace rireriredor::reading_aids {

// The text of the current page, wrapped to the width of the document area in a font that grows with the zoom.
class ReflowView final : public ChildWindow {
  public:
    ReflowView() : ChildWindow(u"TavroViewReflow", {.scrollBar = true}) {}

    void Reload();      // the page may read differently
    void FollowView();  // to another page or zoom

  private:
    void LayoutReflow();
    int LineStep(const ReflowLine& line) const { return lineHeight_ + (line.endsParagraph ? lineHeight_ / 2 : 0); }
    int LastScroll() const;
    void ScrollReflowTo(int position);
    bool ScrollWithinPage(int delta);  // false at its end
    void TurnReflowPage(int32_t delta);
    bool OnKey(const KeyPress& press) override;
    bool OnMouse(const MouseInput& mouse) override;
    void OnResize() override { LayoutReflow(); }
    void OnScroll(int position) override { ScrollReflowTo(position); }
    void Paint(const Painter& painter) override;

    int32_t page_ = 0;
    Font font_;
    std::vector<std::u16string> paragraphs_;
    std::vector<ReflowLine> lines_;
    int scroll_ = 0, lineHeight_ = 0, totalHeight_ = 0;
    Wheel wheel_;
};

}  // namespace rireriredor::reading_aids
