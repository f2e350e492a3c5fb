/*
 * Lets windows use Qt scroll bars through the system's own calls. SetScrollInfo hands range, page
 * and position to ScrollBar::Set, which turns them into Qt's terms, and what the user does on the
 * bar goes out through report as an SB_ code. ScrollBar keeps its own position_, so a step or a
 * click moves the thumb for good only once the window has answered with a new position. BarOf
 * finds the bar, be it a "SCROLLBAR" control or a window's own.
 */
#include "platform/ui/controls/scroll_bar.h"

#include <QWheelEvent>
#include <algorithm>

#include "platform/ui/windows/window_object.h"

namespace desktop {

ScrollBar::ScrollBar(Qt::Orientation orientation, QWidget* parent) : QScrollBar(orientation, parent) {
    setFocusPolicy(Qt::NoFocus);
    setContextMenuPolicy(Qt::NoContextMenu);
    connect(this, &QAbstractSlider::actionTriggered, [this](int action) {
        static constexpr std::pair<int, int> kCodes[] = {
            {SliderSingleStepAdd, SB_LINEDOWN}, {SliderSingleStepSub, SB_LINEUP}, {SliderPageStepAdd, SB_PAGEDOWN},
            {SliderPageStepSub, SB_PAGEUP},     {SliderToMinimum, SB_TOP},        {SliderToMaximum, SB_BOTTOM},
            {SliderMove, SB_THUMBTRACK}};
        for (auto [known, code] : kCodes) {
            if (known != action) continue;
            // Qt has moved the slider position by now, but not yet the value. From 10 with a page
            // of 5, SB_PAGEDOWN is reported with 15 while the thumb is put back to 10. A dragged
            // thumb stays under the pointer.
            track_ = sliderPosition();
            dragged_ = code == SB_THUMBTRACK;
            if (!dragged_) setSliderPosition(position_);
            if (report) report(code, track_);
        }
    });
}

// What fMask does not name keeps its last value. The last position leaves a full page in view: 0
// to 99 with a page of 10 ends at 90. A page larger than the range leaves nothing to scroll, which
// disables the bar.
int ScrollBar::Set(const SCROLLINFO& info) {
    if (info.fMask & SIF_RANGE) {
        minimum_ = info.nMin;
        maximum_ = std::max(info.nMin, info.nMax);
    }
    if (info.fMask & SIF_PAGE) page_ = info.nPage;
    if (info.fMask & SIF_POS) position_ = info.nPos;
    // In 64 bits, as a range from INT_MIN to INT_MAX holds more values than an int can count.
    const int64_t page = std::min<int64_t>(page_, int64_t{maximum_} - minimum_ + 1);
    const int last = static_cast<int>(std::max<int64_t>(minimum_, maximum_ - std::max<int64_t>(page - 1, 0)));
    position_ = std::clamp(position_, minimum_, last);
    const QSignalBlocker quiet(this);
    setRange(minimum_, last);
    setPageStep(std::max(1, static_cast<int>(page)));
    setValue(position_);
    setEnabled(last > minimum_);
    return position_;
}

// The range goes back as it was given, 0 to 99 and not the shortened 0 to 90 that Qt has.
void ScrollBar::Get(SCROLLINFO& info) const {
    if (info.fMask & SIF_RANGE) {
        info.nMin = minimum_;
        info.nMax = maximum_;
    }
    if (info.fMask & SIF_PAGE) info.nPage = page_;
    if (info.fMask & SIF_POS) info.nPos = position_;
    if (info.fMask & SIF_TRACKPOS) info.nTrackPos = dragged_ ? track_ : position_;
}

void ScrollBar::mouseReleaseEvent(QMouseEvent* event) {
    QScrollBar::mouseReleaseEvent(event);
    if (!report) return;
    // dragged_ is still set here, so a window that asks for SIF_TRACKPOS meanwhile gets the
    // thumb's place.
    if (dragged_) report(SB_THUMBPOSITION, track_);
    dragged_ = false;
    const QSignalBlocker quiet(this);
    setValue(position_);
    report(SB_ENDSCROLL, 0);
}

namespace {

class ScrollBarControl final : public Window {
  public:
    explicit ScrollBarControl(const CreateRequest& request) : Window(request) {
        const bool vertical = request.style & SBS_VERT;
        bar_ = new ScrollBar(vertical ? Qt::Vertical : Qt::Horizontal, request.parent->widget);
        widget = bar_;
        bar_->report = [this, vertical](int code, int position) {
            // Just 16 bits of the position fit: 70000 arrives as 4464.
            Send(parent, vertical ? WM_VSCROLL : WM_HSCROLL, MAKEWPARAM(code, position),
                 reinterpret_cast<LPARAM>(handle));
        };
    }
    ScrollBar* Bar() const { return bar_; }
    void SetEnabled(bool enable) override { bar_->setEnabled(enable); }

  private:
    ScrollBar* bar_;
};

ScrollBar* BarOf(HWND handle, int which) {
    Window* window = Find(handle);
    if (which == SB_CTL) {
        auto* control = dynamic_cast<ScrollBarControl*>(window);
        return control ? control->Bar() : nullptr;
    }
    auto* own = dynamic_cast<OwnWindow*>(window);
    return own && (which == SB_HORZ || which == SB_VERT) ? own->bars[which] : nullptr;
}

// A window's own bar goes away while there is nothing to scroll, unless it asks to keep it.
void ShowWhileNeeded(HWND handle, int which, ScrollBar* bar, bool keep) {
    if (which == SB_CTL) return;
    const bool show = keep || bar->isEnabled();
    // isVisible would also be false while the parent is not shown yet.
    if (show == !bar->isHidden()) return;
    bar->setVisible(show);
    auto* own = static_cast<OwnWindow*>(Find(handle));
    own->LayOutScrollBars();
    own->SizeChanged();
}

}  // namespace

void RegisterScrollBar() {
    WindowClass type;
    type.name = u"SCROLLBAR";
    type.make = [](const CreateRequest& request) -> std::unique_ptr<Window> {
        return std::make_unique<ScrollBarControl>(request);
    };
    Register(std::move(type));
}

}  // namespace desktop

using namespace desktop;

int SetScrollInfo(HWND window, int which, const SCROLLINFO* info, BOOL) {
    ScrollBar* bar = BarOf(window, which);
    if (!bar) return 0;
    const int position = bar->Set(*info);
    // A position alone cannot change whether there is something to scroll.
    if (info->fMask & (SIF_RANGE | SIF_PAGE)) ShowWhileNeeded(window, which, bar, info->fMask & SIF_DISABLENOSCROLL);
    return position;
}

BOOL GetScrollInfo(HWND window, int which, SCROLLINFO* info) {
    ScrollBar* bar = BarOf(window, which);
    if (bar) bar->Get(*info);
    return bar != nullptr;
}
