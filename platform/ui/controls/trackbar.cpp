// "msctls_trackbar32".

#include <QSlider>

#include "platform/ui/controls/control.h"

namespace desktop {
namespace {

// Turns the movements of a QSlider into the WM_HSCROLL or WM_VSCROLL messages that the parent of a
// trackbar expects. The slider emits actionTriggered before valueChanged, so action_ already tells
// what caused the new value when the scroll code is chosen. TBM_ messages go the other way,
// through Default, and change the slider with its signals blocked, so the parent hears of the
// user's changes and not of its own.
class TrackbarControl final : public Control {
  public:
    explicit TrackbarControl(const CreateRequest& request)
        : Control(request),
          slider_(new QSlider(request.style & TBS_VERT ? Qt::Vertical : Qt::Horizontal, request.parent->widget)) {
        slider_->setRange(0, 100);
        slider_->setPageStep(20);
        Adopt(slider_);
        connect(slider_, &QSlider::actionTriggered, this, [this](int action) { action_ = action; });
        connect(slider_, &QSlider::valueChanged, this, [this](int position) {
            static constexpr std::pair<int, int> kCodes[] = {
                {QSlider::SliderSingleStepAdd, SB_LINEDOWN}, {QSlider::SliderSingleStepSub, SB_LINEUP},
                {QSlider::SliderPageStepAdd, SB_PAGEDOWN},   {QSlider::SliderPageStepSub, SB_PAGEUP},
                {QSlider::SliderToMinimum, SB_TOP},          {QSlider::SliderToMaximum, SB_BOTTOM}};
            int code = SB_THUMBTRACK;
            // An action outside the table, such as a drag, leaves SB_THUMBTRACK. A page step from
            // 40 to 60 gives SB_PAGEDOWN with 60.
            for (auto [known, scroll] : kCodes) code = known == action_ ? scroll : code;
            Report(code, position);
            // During a drag the end is held back until sliderReleased sends it, after the final
            // position.
            if (!slider_->isSliderDown()) Report(SB_ENDSCROLL, 0);
        });
        connect(slider_, &QSlider::sliderReleased, this, [this] {
            Report(SB_THUMBPOSITION, slider_->value());
            Report(SB_ENDSCROLL, 0);
        });
    }

    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override {
        const QSignalBlocker quiet(slider_);
        const int value = static_cast<int>(lParam);
        switch (message) {
            case TBM_GETPOS:
                return slider_->value();
            case TBM_SETPOS:
                slider_->setValue(value);
                return 0;
            case TBM_SETRANGE:
                // The words are signed: an lParam of 0x000AFFF6 sets the range from -10 to 10.
                slider_->setRange(static_cast<int16_t>(LOWORD(lParam)), static_cast<int16_t>(HIWORD(lParam)));
                return 0;
            case TBM_SETRANGEMIN:
                slider_->setMinimum(value);
                return 0;
            case TBM_SETRANGEMAX:
                slider_->setMaximum(value);
                return 0;
            case TBM_SETPAGESIZE:
                slider_->setPageStep(value);
                return 0;
            case TBM_SETLINESIZE:
                slider_->setSingleStep(value);
                return 0;
        }
        // Messages handled further on may be the user's input, whose signals must get through to
        // Report.
        slider_->blockSignals(false);
        return Control::Default(message, wParam, lParam);
    }

  private:
    // The code goes in the low word and the position in the high one, so just 16 bits of the
    // position fit; TBM_GETPOS gives the whole value.
    void Report(int code, int position) {
        if (!destroying) {
            Send(parent, style & TBS_VERT ? WM_VSCROLL : WM_HSCROLL, MAKEWPARAM(code, position),
                 reinterpret_cast<LPARAM>(handle));
        }
    }

    QSlider* slider_;
    int action_ = QSlider::SliderNoAction;
};

}  // namespace

void RegisterTrackbar() {
    RegisterControl<TrackbarControl>(u"msctls_trackbar32");
}

}  // namespace desktop
