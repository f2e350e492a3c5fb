#pragma once

// What all ready-made controls share. Private to the window layer.
//
// A control is a class derived from Control in a file of its own, which makes a Qt widget, handles its messages in
// Default and reports through Command and Notify; Register...() in controls.cpp's list makes it known.

#include <QObject>

#include "platform/ui/controls.h"
#include "platform/ui/windows/window_object.h"

namespace desktop {

class Control : public QObject, public Window {
  public:
    explicit Control(const CreateRequest& request) : Window(request) {}
    using Window::children;
    using Window::parent;
    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override;
    void SetFont(HFONT newFont, bool redraw) override;

  protected:
    // Takes the widget on. Its input, and that of `inner`, the part of it that gets the mouse, becomes messages first.
    void Adopt(QWidget* made, QWidget* inner = nullptr);
    bool eventFilter(QObject* object, QEvent* event) override;

    void Command(int code);
    LRESULT Notify(NMHDR& header, UINT code);
    LRESULT Notify(UINT code);
    // The parent is asked with this message for the colours before each paint; 0: they are the control's own.
    virtual UINT ColourMessage() const { return WM_CTLCOLORSTATIC; }
    // Which keys the control needs in a dialog.
    virtual LRESULT DialogCode(int) const { return 0; }
    virtual void FocusChanged(bool) {}

  private:
    bool Input(QObject* object, QEvent* event);
    void PassOn();
    void TakeColours();

    QEvent* event_ = nullptr;  // being sent as a message
    QObject* receiver_ = nullptr;
    bool keyLeftOver_ = false;
    std::pair<COLORREF, COLORREF> colours_ = kOwnColours;  // text, background
    static constexpr std::pair<COLORREF, COLORREF> kOwnColours = {UINT32_MAX, UINT32_MAX};
};

template <typename T>
void RegisterControl(const char16_t* name) {
    WindowClass type;
    type.name = name;
    type.make = [](const CreateRequest& request) -> std::unique_ptr<Window> { return std::make_unique<T>(request); };
    Register(std::move(type));
}

// Whether a key message is the repeat of a Space that is being held. It presses once.
constexpr bool IsHeldSpace(UINT message, WPARAM key, LPARAM detail) {
    return message == WM_KEYDOWN && key == VK_SPACE && (detail & 0x40000000);
}

// The event that a control gave back to its widget; what that ignores must not go on to the parent.
extern QEvent* passedOn;

}  // namespace desktop
