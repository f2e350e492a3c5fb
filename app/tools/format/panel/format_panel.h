#pragma once

#include <functional>
#include <optional>

#include "app/annotwriters/records/format_change.h"
#include "app/chrome/hover_tip.h"
#include "app/shell/window/child_window.h"
#include "app/shell/window/wheel.h"
#include "app/tools/format/panel/pane.h"

namespace rireriredor::tools {

// The panel at the right of the pages. It shows a FormatPanelState and reports what the user changes in it; of tools,
// shapes and documents it knows nothing. It leaves the keyboard where it is.
class FormatPanel final : public ChildWindow {
  public:
    static constexpr int kWidth = 330;  // at 96 dpi

    FormatPanel();

    // The value is that of the control. The state is a copy, so the receiver may set a new one.
    std::function<void(FormatChange change, int32_t value, const FormatPanelState& state)> onChange;

    void SetDpi(int dpi);
    void SetState(const FormatPanelState& state);
    const FormatPanelState& State() const { return state_; }
    const PaneView& View() const { return view_; }  // as it was painted last

  private:
    void Paint(const Painter& painter) override;
    void OnPainted() override { UpdateScrollBar(); }  // only now is the height of the content known
    void OnShow() override { pressedSinceShown_ = false; }
    void OnScroll(int position) override { ScrollTo(position); }
    void OnMouseLost() override;
    bool OnMouse(const MouseInput& mouse) override;
    int ItemAt(POINT point) const override;

    void Press(POINT point, bool isDoubleClick);
    void Report(FormatChange change, int32_t value, FormatPanelState state);
    void MoveSlider(int x);
    void ShowTipAt(POINT point) const;
    void ScrollTo(int y);
    void UpdateScrollBar();

    FormatPanelState state_;
    PaneView view_;
    HoverTip tip_;
    Wheel wheel_;
    bool draggingOpacity_ = false, pressedSinceShown_ = false;
};

}  // namespace rireriredor::tools
