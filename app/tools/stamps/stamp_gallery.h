#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "app/annotwriters/stamps/stamp_catalogue.h"
#include "app/annotwriters/stamps/stamp_picture.h"
#include "app/chrome/hover_tip.h"
#include "app/tools/stamps/custom_stamps.h"
#include "platform/ui/window.h"

namespace rireriredor::tools {

// The palette from which a stamp is picked. It leaves the keyboard to its owner and holds the mouse, so that a click
// anywhere else closes it.
class StampGallery {
  public:
    // An index of the catalogue, or -1 and one of the user's own. The gallery is closed by then.
    using PickCallback = std::function<void(int32_t index, const CustomStamp* custom)>;

    struct Cell {
        RECT rect;  // when it is not scrolled
        StampSpec spec;
        std::u16string label;
        std::unique_ptr<StampPicture> picture;  // once it was painted
    };

    // Shows the gallery with its top left corner at a point of the screen, as far as there is room.
    void Show(HWND owner, POINT at, int dpi, std::vector<CustomStamp> customStamps, PickCallback onPick);
    void Close();
    bool IsOpen() const { return window_ != nullptr; }
    HWND Window() const { return window_; }
    const std::vector<Cell>& Cells() const { return cells_; }  // the catalogue, then the user's own

  private:
    struct Section {
        RECT rect;
        const char16_t* title;
    };

    static LRESULT StampGalleryWndProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    static LRESULT OwnerProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam, UINT_PTR, DWORD_PTR data);
    bool OnMessage(UINT message, WPARAM wParam, LPARAM lParam);

    int Px(int length) const;
    void Build();
    void AddSection(StampGroup group, std::span<Cell> cells);
    RECT PlaceAt(POINT at) const;
    RECT Shown(RECT rect, int margin = 0) const;
    void Paint(HDC dc);
    int HitTest(POINT point) const;
    void InvalidateCell(int cell) const;
    void Hover(int cell);
    void ScrollBy(int pixels);
    void Tick();
    void Pick(int cell);

    HWND window_ = nullptr, owner_ = nullptr;
    HoverTip tip_;
    int dpi_ = 96, hover_ = -1, scrollY_ = 0;
    SIZE size_;  // of all of it; the window may be lower
    std::vector<Cell> cells_;
    std::vector<Section> sections_;
    std::vector<CustomStamp> customStamps_;
    PickCallback onPick_;
};

}  // namespace rireriredor::tools
