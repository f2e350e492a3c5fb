#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "app/annotwriters/stamps/stamp_catalogue.h"
#include "app/annotwriters/stamps/stamp_picture.h"
#include "app/shell/window/popup_window.h"
#include "app/shell/window/timers.h"
#include "app/shell/window/wheel.h"
#include "app/tools/stamps/custom_stamps.h"

namespace rireriredor::tools {

// The palette from which a stamp is picked.
class StampGallery final : public PopupWindow {
  public:
    // An index of the catalogue, or -1 and one of the user's own. The gallery is closed by then.
    using PickCallback = std::function<void(int32_t index, const CustomStamp* custom)>;

    struct Cell {
        RECT rect;  // when it is not scrolled
        StampSpec spec;
        std::u16string label;
        std::unique_ptr<StampPicture> picture;  // once it was painted
    };

    StampGallery() : PopupWindow(u"Stamps") {}
    // Shows the gallery with its top left corner at a point of the main window, as far as there is room.
    void Show(POINT at, std::vector<CustomStamp> customStamps, PickCallback onPick);
    const std::vector<Cell>& Cells() const { return cells_; }  // the catalogue, then the user's own

  private:
    struct Section {
        RECT rect;
        const char16_t* title;
    };

    void Paint(const Painter& painter) override;
    void OnMouse(const MouseInput& mouse) override;
    void OnClosed() override;

    void Build();
    void AddSection(StampGroup group, std::span<Cell> cells);
    RECT Shown(RECT rect, int margin = 0) const;
    int HitTest(POINT point) const;
    void RepaintCell(int cell) const;
    void Hover(int cell);
    void ScrollBy(int pixels);
    void RefreshClocks();
    void Pick(int cell);

    int hover_ = -1, scrollY_ = 0;
    Wheel wheel_;
    SIZE size_;  // of all of it; the window may be lower
    std::vector<Cell> cells_;
    std::vector<Section> sections_;
    std::vector<CustomStamp> customStamps_;
    PickCallback onPick_;
    Timer clock_;
};

}  // namespace rireriredor::tools
