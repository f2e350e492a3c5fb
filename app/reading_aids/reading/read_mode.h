#pragma once

#include "app/shell/window/child_window.h"

namespace rireriredor::reading_aids {

// Full screen with a small bar of page and zoom controls. The mode is on while the bar is shown.
class ReadBar final : public ChildWindow {
  public:
    ReadBar() : ChildWindow(u"TavroViewReadBar") {}

    void EnterReadMode();
    bool LeaveReadMode();  // whether it was on
    void FollowWindow();   // the mode ends with full screen

  private:
    void PlaceReadBar() const;
    int ItemAt(POINT point) const override;
    void OnClick(int item) override;
    void Paint(HDC dc) override;
};

}  // namespace rireriredor::reading_aids
