#pragma once

#include <optional>

#include "platform/ui/gdi.h"
#include "platform/ui/window.h"

namespace rireriredor {

// A child of the main window that a package paints itself: a bar, a pane, a panel. It begins hidden.
class ChildWindow {
  public:
    virtual ~ChildWindow();
    ChildWindow(const ChildWindow&) = delete;
    ChildWindow& operator=(const ChildWindow&) = delete;

    HWND Window() const { return window_; }
    RECT ClientRect() const;
    bool IsShown() const;
    // Shows it there, in client coordinates of the main window, without giving it the focus.
    void Place(const RECT& place, HWND order = HWND_TOP) const;
    void Hide() const;
    void Repaint() const;

  protected:
    explicit ChildWindow(const char16_t* className, DWORD style = 0, UINT classStyle = 0);

    virtual void Paint(HDC dc) = 0;
    // Nothing leaves the message to the default.
    virtual std::optional<LRESULT> OnMessage(UINT, WPARAM, LPARAM) { return std::nullopt; }

    // For a window with items that answer to the pointer, such as buttons or tiles; -1 is none.
    virtual int ItemAt(POINT) const { return -1; }
    virtual void OnClick(int) {}
    int HoveredItem() const { return hovered_; }

    static POINT PointOf(LPARAM lParam) { return {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)}; }

  private:
    static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    void Hover(int item);

    HWND window_ = nullptr;
    int hovered_ = -1;
};

}  // namespace rireriredor
