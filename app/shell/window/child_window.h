#pragma once

#include <functional>
#include <optional>
#include <string>

#include "app/chrome/cursors.h"
#include "app/shell/window/input.h"

struct WindowHandle;

namespace rireriredor {

class Painter;

// A child of the main window that a package paints itself: a bar, a pane, a panel. It begins hidden.
class ChildWindow {
  public:
    enum class Order { Top, Bottom, AsItIs };

    virtual ~ChildWindow();
    ChildWindow(const ChildWindow&) = delete;
    ChildWindow& operator=(const ChildWindow&) = delete;

    WindowHandle* Window() const { return window_; }  // for the shell and its controls
    RECT ClientRect() const;
    RECT Frame() const;  // in client coordinates of the main window
    bool IsShown() const;
    // Shows the window at a place, in client coordinates of the main window, without giving it the focus.
    void Place(const RECT& place, Order order = Order::Top) const;
    void Hide() const;
    void Repaint() const;
    void PaintNow() const;  // what is still to be repainted
    void TakeFocus() const;

  protected:
    struct Traits {
        bool scrollBar = false;     // at the right, see SetScroll
        bool lowerBar = false;      // at the lower edge, see SetScrollAcross
        bool doubleClicks = false;  // otherwise the second click is a press
        bool shadow = false;
        bool palette = false;  // serves what is being typed elsewhere, see HasUserMovedOn
    };
    struct Scroll {
        int content = 0;  // all that there is to see; in pixels, as the others
        int position = 0;
        int line = 1;             // a step of the arrows
        int page = 0;             // how much is seen at once; 0: the height or width of the window
        bool staysShown = false;  // also when there is nothing to scroll
    };

    explicit ChildWindow(const char16_t* className) : ChildWindow(className, Traits()) {}
    ChildWindow(const char16_t* className, const Traits& traits);

    // Wraps work that is not done when the window is gone by then.
    std::function<void()> IfAlive(std::function<void()> work) const;

    void SetScroll(const Scroll& scroll);
    void SetScrollAcross(const Scroll& scroll);
    // Called in a press: moves and the release come here also from beyond the window, until the button is up or
    // OnMouseLost.
    void HoldMouse() const;

    virtual void Paint(const Painter& painter) = 0;
    virtual void OnPainted() {}  // for what only painting finds out
    virtual void OnResize() {}
    virtual void OnShow() {}  // it was hidden
    virtual void OnFocus() {}
    virtual void OnScroll(int /*position*/) {}  // within what there is
    virtual void OnScrollAcross(int /*position*/) {}
    virtual void OnMouseLost() {}
    virtual std::optional<Cursor> CursorAt(POINT) { return std::nullopt; }
    // False leaves it to the main window: a key, a turn of the wheel or a double click. The window may be gone after a
    // call that answers true.
    virtual bool OnMouse(const MouseInput&) { return false; }
    virtual bool OnKey(const KeyPress&) { return false; }

    // The item at a point, for a window with items that answer to the pointer, such as buttons or tiles; -1 is none.
    // They hear of moves and presses that OnMouse has left.
    virtual int ItemAt(POINT) const { return -1; }
    virtual void OnClick(int) {}
    int HoveredItem() const { return hovered_; }

    // The row that the arrow keys have reached, for screen readers.
    struct SpokenRow {
        int id = 0;
        std::u16string name;
        RECT rect = {};
    };
    virtual std::optional<SpokenRow> FocusedRow() { return std::nullopt; }

  private:
    static intptr_t Procedure(WindowHandle* window, uint32_t message, uintptr_t wParam, intptr_t lParam);
    std::optional<intptr_t> OnEvent(uint32_t message, uintptr_t wParam, intptr_t lParam);
    bool OnMouseInput(const MouseInput& mouse);
    void TellFocusedRow();
    void Hover(int item);
    void SetBar(int bar, const Scroll& scroll, int length) const;

    WindowHandle* window_ = nullptr;
    int hovered_ = -1, scrollLine_ = 1, scrollLineAcross_ = 1;
};

// Whether the keyboard has gone to the pages or a panel, and not just for a while to a palette, a box beside the pages,
// the ribbon, a dialog or another program.
bool HasUserMovedOn();

}  // namespace rireriredor
