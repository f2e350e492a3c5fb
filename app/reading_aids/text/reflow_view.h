#pragma once

#include "app/reading_aids/text/plain_text.h"
#include "app/shell/window/child_window.h"

namespace rireriredor::reading_aids {

// The text of the current page, wrapped to the width of the document area in a font that grows with the zoom.
class ReflowView final : public ChildWindow {
  public:
    ReflowView() : ChildWindow(u"TavroViewReflow", WS_VSCROLL) {}

    void Reload();      // the page may read differently
    void FollowView();  // to another page or zoom

  private:
    void LayoutReflow();
    int LineStep(const ReflowLine& line) const { return lineHeight_ + (line.endsParagraph ? lineHeight_ / 2 : 0); }
    int LastScroll() const;
    void ScrollReflowTo(int position);
    void ScrollOrTurn(int delta);
    void TurnReflowPage(int32_t delta);
    bool OnKey(WPARAM key);
    void OnScrollBar(int code);
    void Paint(HDC dc) override;
    std::optional<LRESULT> OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

    int32_t page_ = 0;
    HFONT font_ = nullptr;
    std::u16string text_;
    std::vector<ReflowLine> lines_;
    int scroll_ = 0, lineHeight_ = 0, totalHeight_ = 0;
};

}  // namespace rireriredor::reading_aids
