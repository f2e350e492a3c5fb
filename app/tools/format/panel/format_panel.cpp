/*
 * Turns the mouse into changes of a FormatPanelState and reports them through onChange. Painting
 * comes first: it leaves in view_ the rectangles of the controls, the slider's track and the
 * height of the content, and the mouse, the tips and the scroll bar work from these. A press
 * either toggles a section, starts a drag of the opacity slider, or lets UseControl alter a copy
 * of the state. A drag reports previews and closes with one final change.
 */
#include "app/tools/format/panel/format_panel.h"

#include <algorithm>
#include <utility>

#include "app/shell/dialogs/in_place_editor.h"
#include "app/tools/format/panel/panel_choices.h"

namespace rireriredor::tools {

FormatPanel::FormatPanel()
    : ChildWindow(u"RirerIredorFormatPanel", {.scrollBar = true, .doubleClicks = true, .palette = true}) {
    tip_.Create(Window());
    UpdateScrollBar();
}

void FormatPanel::SetDpi(int dpi) {
    if (std::exchange(view_.dpi, dpi) != dpi) Repaint();
}

// The exchange yields the old state, which is compared with the new one just stored, so setting an
// equal state costs no painting.
void FormatPanel::SetState(const FormatPanelState& state) {
    if (std::exchange(state_, state) != state_) Repaint();
}

void FormatPanel::Paint(const Painter& painter) {
    PaintPropertiesPanel(painter, ClientRect(), state_, HoveredItem(), view_);
}

// Gives the place in view_.hits, or -1. Painting counts controls in the same way, which is how the
// hovered one is recognised there. Where rectangles overlap, the one painted first wins.
int FormatPanel::ItemAt(POINT point) const {
    const auto hit =
        std::ranges::find_if(view_.hits, [&](const PanelHit& each) { return PtInRect(&each.rect, point); });
    return hit == view_.hits.end() ? -1 : static_cast<int>(hit - view_.hits.begin());
}

bool FormatPanel::OnMouse(const MouseInput& mouse) {
    constexpr int kWheelStep = 40;
    switch (mouse.action) {
        case MouseAction::Wheel:
            ScrollTo(view_.scrollY + wheel_.Pixels(mouse.wheel, ScaleToDpi(kWheelStep, view_.dpi)));
            return true;
        case MouseAction::Move:
            if (draggingOpacity_) {
                MoveSlider(mouse.at.x);
            } else {
                ShowTipAt(mouse.at);
            }
            return draggingOpacity_;
        case MouseAction::DoubleClick:
            if (!pressedSinceShown_) return false;  // its first click was on a shape, and brought the panel here
            [[fallthrough]];
        case MouseAction::Press:
            pressedSinceShown_ = true;
            Press(mouse.at, mouse.action == MouseAction::DoubleClick);
            return true;
        default:
            return true;
    }
}

void FormatPanel::Press(POINT point, bool isDoubleClick) {
    PaintNow();  // what is hit is known from painting
    const int index = ItemAt(point);
    if (index < 0) return;
    // A copy, because painting again writes to view_.hits while the hit is still in use.
    const PanelHit hit = view_.hits[static_cast<size_t>(index)];
    if (hit.control == PanelControl::SectionHeader) {
        view_.sectionClosed[static_cast<size_t>(hit.value)] ^= true;
        return Repaint();
    }
    if (hit.control == PanelControl::OpacitySlider) {
        // The mouse is held so that the drag goes on outside the panel; it ends in OnMouseLost.
        HoldMouse();
        draggingOpacity_ = true;
        return MoveSlider(point.x);
    }
    FormatPanelState changed = state_;
    const POINT below{Frame().left + hit.rect.left, Frame().top + hit.rect.bottom};
    // Stays empty when the control brought no change, and the altered copy is then dropped.
    std::optional<FormatChange> change;
    InPlaceEditor::AskAboutText([&] { change = UseControl(hit, below, isDoubleClick, changed); });
    if (change) Report(*change, hit.value, std::move(changed));
}

void FormatPanel::Report(FormatChange change, int32_t value, FormatPanelState state) {
    // The state is stored before the report, so a receiver that asks for State() finds the new
    // one.
    SetState(state);
    if (onChange) onChange(change, value, state);
}

void FormatPanel::MoveSlider(int x) {
    const RECT& track = view_.opacityTrack;
    if (track.right <= track.left) return;
    FormatPanelState changed = state_;
    // On a track from 100 to 300, x = 150 gives 50 * 100 / 200 = 25 percent. Positions beyond the
    // ends are held at 0 and 100, and the test above keeps an empty track from being divided by.
    changed.opacity = std::clamp(MulDiv(x - track.left, 100, track.right - track.left), 0, 100);
    if (changed.opacity != state_.opacity) Report(FormatChange::OpacityPreview, changed.opacity, changed);
}

void FormatPanel::OnMouseLost() {
    // The exchange clears the flag before reporting, so a drag is concluded only once.
    if (std::exchange(draggingOpacity_, false)) Report(FormatChange::Opacity, state_.opacity, state_);
}

void FormatPanel::ShowTipAt(POINT point) const {
    const int index = ItemAt(point);
    if (index == HoveredItem()) return;
    if (index < 0) return tip_.Clear();
    const PanelHit& hit = view_.hits[static_cast<size_t>(index)];
    tip_.Set(hit.rect, TooltipOf(hit));
}

void FormatPanel::ScrollTo(int y) {
    // Content of 900 in a window of 600 scrolls from 0 to 300; content that fits stays at 0.
    y = std::clamp(y, 0, std::max(view_.contentHeight - ClientRect().bottom, 0));
    if (std::exchange(view_.scrollY, y) == y) return;
    // The tip belongs to a control that has now moved.
    tip_.Clear();
    Repaint();
}

void FormatPanel::UpdateScrollBar() {
    ScrollTo(view_.scrollY);  // the content may have become shorter
    const int width = ClientRect().right;
    SetScroll({.content = view_.contentHeight, .position = view_.scrollY, .line = ScaleToDpi(20, view_.dpi)});
    if (ClientRect().right != width) Repaint();  // the bar has come or gone
}

}  // namespace rireriredor::tools
