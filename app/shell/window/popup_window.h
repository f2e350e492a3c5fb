#pragma once

#include <functional>

#include "app/chrome/hover_tip.h"
#include "app/shell/window/input.h"

namespace rireriredor {

class Painter;

// A palette over the main window that a package paints itself. It leaves the keyboard where it is and holds the mouse:
// a press anywhere else closes it, and so does turning to another program.
class PopupWindow {
  public:
    virtual ~PopupWindow();
    PopupWindow(const PopupWindow&) = delete;
    PopupWindow& operator=(const PopupWindow&) = delete;

    bool IsOpen() const { return window_ != nullptr; }
    void Close();
    WindowHandle* Window() const { return window_; }  // null while it is closed

  protected:
    explicit PopupWindow(const char16_t* title) : title_(title) {}

    // Opens the window with its top left corner at a point of the main window's client area; moved, and made lower, to
    // fit the screen.
    void Open(POINT at, SIZE size);
    RECT ClientRect() const;
    void Repaint(const RECT& part) const;
    void Repaint() const { Repaint(ClientRect()); }
    void ShowTip(const RECT& rect, const std::u16string& text) const { tip_.Set(rect, text); }  // no text: no tip

    virtual void Paint(const Painter& painter) = 0;
    virtual void OnMouse(const MouseInput& mouse) = 0;  // also moves from beyond the window
    virtual void OnClosed() {}

  private:
    static intptr_t Procedure(WindowHandle* window, uint32_t message, uintptr_t wParam, intptr_t lParam);
    static intptr_t MainProcedure(WindowHandle* window, uint32_t message, uintptr_t wParam, intptr_t lParam, uintptr_t,
                                  uintptr_t data);
    static intptr_t KeyProcedure(WindowHandle* window, uint32_t message, uintptr_t wParam, intptr_t lParam, uintptr_t,
                                 uintptr_t data);
    bool OnMessage(uint32_t message, uintptr_t wParam, intptr_t lParam);

    const char16_t* title_;
    WindowHandle* window_ = nullptr;
    WindowHandle* keyboard_ = nullptr;  // who had it when the palette came
    HoverTip tip_;
};

}  // namespace rireriredor
