#pragma once

#include <memory>

#include "app/chrome/host.h"
#include "app/chrome/icon_cache.h"
#include "platform/ui/window.h"

namespace rireriredor {

// Page box and page buttons at the left; layouts, zoom slider and zoom box at the right.
class StatusBar {
  public:
    StatusBar();
    ~StatusBar();

    void Init(HWND main, ui::Host* host, IconCache* icons);
    void SetDpi(int dpi);

    void SetVisible(bool visible);  // the user's choice
    bool IsVisible() const;
    void SetSuppressed(bool suppressed);  // full screen
    int Height() const;                   // 0 when it isn't shown
    void SetRect(const RECT& client);
    void Paint(HDC dc, const RECT& band);

    HWND PageBox() const;
    HWND ZoomBox() const;
    void FocusPageBox();
    void OnTimer();  // takes the texts from the host
    bool OnCommand(int id, int notification);
    bool OnHScroll(HWND control, int code, int position);
    bool OnMouseMove(int x, int y);
    bool OnLButtonDown(int x, int y);
    bool OnLButtonUp(int x, int y);
    void OnMouseLeave();

  private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace rireriredor
