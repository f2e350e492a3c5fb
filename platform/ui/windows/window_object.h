#pragma once

// What stands behind a window handle. Private to the window layer.

#include <QEvent>
#include <QPointer>
#include <QRegion>
#include <QWidget>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "platform/ui/drawing/drawing_objects.h"
#include "platform/ui/window.h"

class QKeyEvent;
class QMouseEvent;
class QWheelEvent;

namespace desktop {

class Window;

struct CreateRequest {
    DWORD exStyle, style;
    Window* parent;  // or the owner
    int id;
};

struct WindowClass {
    std::u16string name;
    UINT style = 0;
    WNDPROC procedure = DefWindowProcW;
    HBRUSH background = nullptr;
    HCURSOR cursor = nullptr;
    QIcon icon;
    std::unique_ptr<Window> (*make)(const CreateRequest&) = nullptr;
};

// What RunDialog waits for.
struct ModalState {
    bool ended = false;
    INT_PTR result = -1;
};

// A window has a widget, a window procedure and its subclasses. What those leave over comes to Default.
class Window {
  public:
    explicit Window(const CreateRequest& request);
    virtual ~Window();
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;

    virtual LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam);
    virtual QRect Client() const { return widget->rect(); }  // in the widget
    virtual void Invalidate(const QRegion& region, bool erase);
    virtual void PaintNow() {}
    virtual void SetText(const QString& text) { text_ = text; }
    virtual QString Text() const { return text_; }
    virtual void SetFont(HFONT newFont, bool redraw);
    virtual void SetEnabled(bool enable);

    LRESULT Call(size_t level, UINT message, WPARAM wParam, LPARAM lParam);
    bool IsTopLevel() const { return !(style & WS_CHILD); }
    Window* Root();
    QPoint ToScreen(QPoint client) const { return widget->mapToGlobal(client + Client().topLeft()); }
    QPoint FromScreen(QPoint screen) const { return widget->mapFromGlobal(screen) - Client().topLeft(); }
    void SizeChanged();

    HWND handle = nullptr;
    const WindowClass* type = nullptr;
    WNDPROC procedure = nullptr;
    QPointer<QWidget> widget;       // made by the constructor of the derived class
    Window* parent;                 // or the owner
    std::vector<Window*> children;  // and owned windows, in the order of their creation
    DWORD style, exStyle;
    int id;
    LONG_PTR userData = 0;
    HFONT font = nullptr;
    bool enabled = true, visible = false, destroying = false, tracksLeave = false, acceptsFiles = false;
    bool frameless = false;   // all of it is client area
    bool dialogKeys = false;  // Tab, Enter and Esc are the dialog's
    ModalState* modal = nullptr;
    QSize sentSize{-1, -1};
    WPARAM sentState = SIZE_RESTORED;

    struct Subclass {
        SUBCLASSPROC procedure;
        UINT_PTR id;
        DWORD_PTR data;
    };
    std::vector<Subclass> subclasses;     // the newest last
    std::vector<size_t> runningSubclass;  // innermost last: how many are left below

  protected:
    QString text_;
};

Window* Find(HWND handle);          // null when it is gone
Window* WindowOf(QWidget* widget);  // the window that a widget is or belongs to
// Whether the keyboard is in a widget, or will be when the user comes back from a dialog or another program.
bool HasKeyboard(const QWidget* widget);
const std::vector<Window*>& TopLevelWindows();
Qt::WindowFlags FrameFlags(const Window& window);
void BringToFront(QWidget* frame, bool activate = true);
void BringIntoWorkArea(Window* window);  // a top level one, frame and all
LRESULT Send(Window* window, UINT message, WPARAM wParam = 0, LPARAM lParam = 0);
void Register(WindowClass windowClass);  // a ready-made control

// What the program's own code throws goes to the handler of SetFailureHandler, and nothing else ends with it. Qt could
// not go on.
void HandleFailure();
template <class Code>
void Outlive(const Code& code) {
    try {
        code();
    } catch (...) {
        HandleFailure();
    }
}

// A window of one of the program's own classes. It keeps its pixels; Qt only shows them.
class OwnWindow final : public Window {
  public:
    explicit OwnWindow(const CreateRequest& request);
    ~OwnWindow() override;
    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override;
    QRect Client() const override;
    void Invalidate(const QRegion& region, bool erase) override;
    void PaintNow() override;
    void SetText(const QString& text) override;

    std::shared_ptr<PixelBuffer> Pixels();  // of the client's present size
    HDC BeginPainting(PAINTSTRUCT* paint);
    void Show(QPaintEvent* event);
    void LayOutScrollBars();

    QRegion invalid;  // client coordinates
    bool erase = true;
    class ScrollBar* bars[2] = {};  // SB_HORZ, SB_VERT
    int border = 0;

  private:
    void FitPixels();
    std::shared_ptr<PixelBuffer> pixels_;
    bool painting_ = false;
};

}  // namespace desktop
