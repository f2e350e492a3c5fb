#pragma once

#include <deque>
#include <functional>
#include <string>
#include <vector>

#include "app/shell/window/controls.h"

namespace rireriredor::readaloud {

// The bar that floats over the bottom of the pages: buttons, sliders, a line of status and a cross.
class ReadAloudBar final : public ChildWindow {
  public:
    struct Button {
        std::function<const char*()> icon;
        std::function<bool()> enabled;
        std::function<void()> click;
    };
    struct SliderContent {
        const char* icon;
        Slider::Range range;
        std::function<int()> value;
        std::function<void(int)> set;
    };
    struct Content {
        std::vector<Button> buttons;
        std::vector<SliderContent> sliders;
        std::function<std::u16string()> status;
        std::function<void()> close;
    };

    explicit ReadAloudBar(Content content);

    // In a narrow view the status gives way first, then the sliders; it stays hidden while not even buttons have room.
    void Show(bool shown) const;
    void Update() const;  // what it shows has changed

  private:
    int CloseButton() const { return static_cast<int>(content_.buttons.size()); }
    RECT ButtonRect(int button) const;
    bool IsEnabled(int button) const;
    int ItemAt(POINT point) const override;
    void OnClick(int button) override;
    void Paint(const Painter& painter) override;

    const Content content_;
    std::deque<Slider> trackbars_;
};

}  // namespace rireriredor::readaloud
