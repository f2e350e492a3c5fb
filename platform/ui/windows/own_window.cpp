// Windows of the program's own classes: painting into their own pixels, and Qt's events as messages.

#include <QApplication>
#include <QDragEnterEvent>
#include <QMimeData>
#include <QMouseEvent>
#include <QPaintEvent>
#include <QWindowStateChangeEvent>
#include <algorithm>
#include <cstring>

#include "platform/ui/controls/control.h"
#include "platform/ui/controls/scroll_bar.h"
#include "platform/ui/controls/tooltips.h"
#include "platform/ui/desktop/drop_files.h"
#include "platform/ui/program.h"
#include "platform/ui/windows/input.h"
#include "platform/ui/windows/window_object.h"

namespace desktop {
namespace {

// Turns Qt's events into messages for its OwnWindow. What the window has dealt with returns true
// and goes no further; a `break` lets QWidget do its part as well.
class ClientWidget final : public QWidget {
  public:
    explicit ClientWidget(OwnWindow* window, QWidget* parent) : QWidget(parent), window_(window) {
        // Show covers the whole region of a paint event, with pixels or with the face colour, so
        // Qt need not clear it first.
        setAttribute(Qt::WA_OpaquePaintEvent);
        setAttribute(Qt::WA_NoSystemBackground);
        // Without this Qt reports moves only while a button is down.
        setMouseTracking(true);
        setFocusPolicy(Qt::NoFocus);  // SetFocus alone gives it the focus
        setAcceptDrops(true);
    }

    void Forget() { window_ = nullptr; }  // it goes first

  protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override { window_->Show(event); }
    // A child widget hands Tab up to its parent through this function, and false ends Qt's own
    // search for the next field here.
    bool focusNextPrevChild(bool) override { return false; }

  private:
    void Activation(bool active);

    OwnWindow* window_;
};

bool ClientWidget::event(QEvent* event) {
    // Before the window has its handle, and once it is being destroyed, no message is sent for an
    // event.
    if (!window_ || window_->destroying || !window_->handle) return QWidget::event(event);
    if (event == passedOn) {  // a key that one of its controls had no use for
        event->accept();
        return true;
    }
    switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseMove:
            SendMouse(window_, static_cast<QMouseEvent&>(*event));
            event->accept();
            return true;
        case QEvent::Wheel:
            SendWheel(window_, static_cast<QWheelEvent&>(*event));
            event->accept();
            return true;
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
            // The dialog's keys come first, and the window gets what DialogKey leaves. Accepted
            // either way, or Qt would offer the key to the parent widget too.
            if (!DialogKey(window_, static_cast<QKeyEvent&>(*event))) SendKey(window_, static_cast<QKeyEvent&>(*event));
            event->accept();
            return true;
        case QEvent::Leave:
            // Leaving a child may only mean that the pointer went on to its neighbour.
            if (window_->IsTopLevel()) PointerIsOver(nullptr);
            return true;
        case QEvent::FocusIn:
            Send(window_, WM_SETFOCUS);
            return true;
        case QEvent::FocusOut:
            Send(window_, WM_KILLFOCUS);
            return true;
        case QEvent::Resize:
            // The bars are in their new places before the window hears of its size.
            window_->LayOutScrollBars();
            window_->SizeChanged();
            return true;
        case QEvent::Move:
            Send(window_, WM_MOVE, 0, MAKELPARAM(x(), y()));
            return true;
        case QEvent::WindowStateChange:
            window_->SizeChanged();
            break;
        case QEvent::Close:
            // Whether it closes is up to WM_CLOSE.
            event->ignore();
            Send(window_, WM_CLOSE);
            return true;
        case QEvent::WindowActivate:
        case QEvent::WindowDeactivate:
            // QWidget passes these two on to its children, so each child widget gets them as well;
            // only the top one may send the messages. The `break` keeps that passing on.
            if (isWindow()) Activation(event->type() == QEvent::WindowActivate);
            break;
        case QEvent::ToolTip:
            // From the widget's coordinates to those of the client area: with a border of 1, (11,
            // 6) becomes (10, 5).
            ShowTooltip(window_, static_cast<QHelpEvent*>(event)->pos() - window_->Client().topLeft());
            return true;
        case QEvent::DragEnter:
        case QEvent::DragMove:
        case QEvent::Drop:
            return DropFiles(window_, static_cast<QDropEvent*>(event));
        case QEvent::PaletteChange:
            window_->Invalidate(window_->Client(), true);
            break;
        default:
            break;
    }
    return QWidget::event(event);
}

// Either message may destroy the window, so its handle is looked up again before anything of it is
// used. The widget takes the focus itself only if none of its children had it.
void ClientWidget::Activation(bool active) {
    const HWND handle = window_->handle;
    Send(window_, WM_NCACTIVATE, active);
    if (!Find(handle)) return;
    Send(window_, WM_ACTIVATE, active ? WA_ACTIVE : WA_INACTIVE);
    if (active && Find(handle) && !focusWidget()) setFocus(Qt::ActiveWindowFocusReason);
}

}  // namespace

OwnWindow::OwnWindow(const CreateRequest& request) : Window(request) {
    widget = new ClientWidget(this, request.parent ? request.parent->widget.data() : nullptr);
    // WS_CAPTION consists of two bits, one of which is WS_BORDER. Without the comparison a window
    // with a mere border would pass for a captioned one.
    const bool captioned = IsTopLevel() && (style & WS_CAPTION) == WS_CAPTION;
    if (!captioned && ((style & WS_BORDER) || (exStyle & WS_EX_CLIENTEDGE))) border = 1;
    // Indexed by SB_HORZ and SB_VERT, which are 0 and 1.
    static constexpr DWORD kStyles[] = {WS_HSCROLL, WS_VSCROLL};
    for (int which : {SB_HORZ, SB_VERT}) {
        if (!(style & kStyles[which])) continue;
        bars[which] = new ScrollBar(which == SB_VERT ? Qt::Vertical : Qt::Horizontal, widget);
        bars[which]->report = [this, which](int code, int position) {
            Send(this, which == SB_VERT ? WM_VSCROLL : WM_HSCROLL, MAKEWPARAM(code, position));
        };
    }
}

OwnWindow::~OwnWindow() {
    // The widget may have gone before its window, which leaves the pointer null.
    if (widget) static_cast<ClientWidget*>(widget.data())->Forget();
}

// In the widget's coordinates. A widget 200 wide with a border of 1 has its client area from 1 to
// 198; a vertical bar of 17 moves the right edge to 181, and the bar takes 182 to 198. isHidden()
// is false for a bar whose window merely isn't shown yet, so its room is reserved from the start.
QRect OwnWindow::Client() const {
    QRect rect = widget->rect().adjusted(border, border, -border, -border);
    if (bars[SB_VERT] && !bars[SB_VERT]->isHidden()) rect.setRight(rect.right() - GetSystemMetrics(SM_CXVSCROLL));
    if (bars[SB_HORZ] && !bars[SB_HORZ]->isHidden()) rect.setBottom(rect.bottom() - GetSystemMetrics(SM_CYHSCROLL));
    return rect;
}

void OwnWindow::LayOutScrollBars() {
    const QRect client = Client();
    // QRect's right() and bottom() are the last pixels inside, so the bars begin one further.
    // Where both are shown, the corner between them belongs to neither, and Show fills it.
    const int right = client.right() + 1, bottom = client.bottom() + 1;
    if (bars[SB_VERT]) {
        bars[SB_VERT]->setGeometry(right, client.top(), GetSystemMetrics(SM_CXVSCROLL), client.height());
    }
    if (bars[SB_HORZ]) {
        bars[SB_HORZ]->setGeometry(client.left(), bottom, client.width(), GetSystemMetrics(SM_CYHSCROLL));
    }
}

void OwnWindow::SetText(const QString& text) {
    Window::SetText(text);
    if (IsTopLevel()) widget->setWindowTitle(text);
}

// ---- Painting

// After a change of size the old pixels stay in the top left corner, until they are painted again where the class wants
// that. A window that can't be painted for a while goes on showing them.
void OwnWindow::FitPixels() {
    // An empty client area still gets one pixel, so that there is a buffer to draw into.
    const QSize size = Client().size().expandedTo({1, 1});
    if (pixels_ && pixels_->Width() == size.width() && pixels_->Height() == size.height()) return;
    auto fresh = std::make_shared<PixelBuffer>(size.width(), size.height());
    // One pixel stands in when a buffer of the full size can't be had. As its size differs from
    // the one wanted, the next call tries again.
    if (!fresh->Valid()) fresh = std::make_shared<PixelBuffer>(1, 1);
    const QRect all(0, 0, fresh->Width(), fresh->Height());
    // From 100 x 80 to 120 x 60, the 100 x 60 in the top left corner are kept and a strip of 20 x
    // 60 on the right is uncovered. With CS_HREDRAW all of the 120 x 60 become invalid, otherwise
    // the strip alone.
    const QRect kept = pixels_ ? all & QRect(0, 0, pixels_->Width(), pixels_->Height()) : QRect();
    const bool widthChanged = !pixels_ || pixels_->Width() != fresh->Width();
    const bool heightChanged = !pixels_ || pixels_->Height() != fresh->Height();
    const bool isPaintedAgain =
        (widthChanged && (type->style & CS_HREDRAW)) || (heightChanged && (type->style & CS_VREDRAW));
    for (int y = 0; y < kept.height(); ++y) {
        // Row by row, because the two buffers differ in width or height.
        std::memcpy(fresh->Row(y), pixels_->Row(y), static_cast<size_t>(kept.width()) * sizeof(uint32_t));
    }
    const QRegion uncovered = QRegion(all) - kept;
    QImage image = fresh->Image();
    QPainter painter(&image);
    for (const QRect& rect : uncovered) painter.fillRect(rect, ToColor(CurrentColours().face));
    painter.end();
    pixels_ = std::move(fresh);
    invalid += isPaintedAgain ? QRegion(all) : uncovered;
    erase = true;
}

// Whoever holds the pointer keeps these pixels alive even when a change of size replaces them.
std::shared_ptr<PixelBuffer> OwnWindow::Pixels() {
    FitPixels();
    return pixels_;
}

// The region is in client coordinates and is cut to the client area; only update() needs it in the
// widget's. A wish to erase stays until the next BeginPainting, even if later calls don't repeat
// it.
void OwnWindow::Invalidate(const QRegion& region, bool eraseToo) {
    const QRect client = Client();
    const QRegion part = region & QRect({0, 0}, client.size());
    if (part.isEmpty()) return;
    invalid += part;
    erase |= eraseToo;
    widget->update(part.translated(client.topLeft()));
}

void OwnWindow::PaintNow() {
    // Comes before the test, since a new size can make parts invalid.
    FitPixels();
    if (invalid.isEmpty() || painting_ || destroying) return;
    const HWND self = handle;
    painting_ = true;
    Send(this, WM_PAINT);
    // The window may have been destroyed while it painted, and then painting_ must not be touched
    // any more.
    if (!Find(self)) return;
    painting_ = false;
}

HDC OwnWindow::BeginPainting(PAINTSTRUCT* paint) {
    HDC dc = GetDC(handle);
    // Emptied before the program draws, so that what it invalidates meanwhile is kept for the next
    // WM_PAINT.
    dc->updateRegion = std::exchange(invalid, {});
    dc->painting = true;
    dc->ClipChanged();
    paint->hdc = dc;
    paint->rcPaint = ToRect(dc->updateRegion.boundingRect());
    if (dc->updateRegion.isEmpty()) paint->rcPaint = {};
    paint->fErase = FALSE;
    // Sent only now that the DC has its update region. A result of 0 means that nobody has erased,
    // and fErase leaves it to the caller.
    if (std::exchange(erase, false)) paint->fErase = !Send(this, WM_ERASEBKGND, reinterpret_cast<WPARAM>(dc));
    return dc;
}

void OwnWindow::Show(QPaintEvent* event) {
    const HWND self = handle;
    // Brings the pixels up to date first; the rest only copies them to the screen.
    PaintNow();
    if (!Find(self) || !pixels_) return;
    const QRect client = Client();
    QPainter painter(widget);
    // Replaces what is there instead of blending with it.
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    const QImage image = pixels_->Image();
    for (const QRect& rect : event->region()) {
        const QRect part = rect & client;
        if (!part.isEmpty()) painter.drawImage(part.topLeft(), image, part.translated(-client.topLeft()));
    }
    // What lies round the client area: the border and the corner between the bars.
    const QRegion rest = event->region() - client;
    if (rest.isEmpty()) return;
    for (const QRect& rect : rest) painter.fillRect(rect, ToColor(CurrentColours().face));
    if (border) {
        painter.setPen(ToColor(CurrentColours().border));
        // A pen of one pixel draws on the right and bottom edges of the rectangle plus one, hence
        // the -1.
        painter.drawRect(widget->rect().adjusted(0, 0, -1, -1));
    }
}

LRESULT OwnWindow::Default(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        // The pair takes the invalid region and has the background erased. Without it the region
        // would stay, and each PaintNow would send WM_PAINT again.
        case WM_PAINT: {
            PAINTSTRUCT paint;
            ::BeginPaint(handle, &paint);
            ::EndPaint(handle, &paint);
            return 0;
        }
        case WM_ERASEBKGND: {
            // A class without a brush reports that nothing was erased, which BeginPainting turns
            // into fErase.
            if (!type->background) return FALSE;
            RECT rect;
            GetClientRect(handle, &rect);
            FillRect(reinterpret_cast<HDC>(wParam), &rect, type->background);
            return TRUE;
        }
        case WM_SETCURSOR:
            // A frameless window shows the sizing cursors at its edges itself; a hit that isn't in
            // the table gets the arrow.
            if (LOWORD(lParam) != HTCLIENT && frameless) {
                static constexpr std::pair<LRESULT, int> kEdges[] = {
                    {HTLEFT, IDC_SIZEWE},       {HTRIGHT, IDC_SIZEWE},       {HTTOP, IDC_SIZENS},
                    {HTBOTTOM, IDC_SIZENS},     {HTTOPLEFT, IDC_SIZENWSE},   {HTBOTTOMRIGHT, IDC_SIZENWSE},
                    {HTTOPRIGHT, IDC_SIZENESW}, {HTBOTTOMLEFT, IDC_SIZENESW}};
                int cursor = IDC_ARROW;
                for (auto [hit, shape] : kEdges) cursor = hit == LOWORD(lParam) ? shape : cursor;
                SetCursor(LoadCursorW(nullptr, cursor));
            } else {
                SetCursor(type->cursor ? type->cursor : LoadCursorW(nullptr, IDC_ARROW));
            }
            return FALSE;
    }
    return Window::Default(message, wParam, lParam);
}

}  // namespace desktop

using namespace desktop;

namespace {
OwnWindow* Own(HWND handle) {
    return dynamic_cast<OwnWindow*>(Find(handle));
}
}  // namespace

// For a handle that is no OwnWindow the structure stays zeroed, and EndPaint then returns FALSE
// because of its null hdc.
HDC BeginPaint(HWND handle, PAINTSTRUCT* paint) {
    *paint = {};
    OwnWindow* window = Own(handle);
    return window ? window->BeginPainting(paint) : nullptr;
}

BOOL EndPaint(HWND window, const PAINTSTRUCT* paint) {
    return paint->hdc && ReleaseDC(window, paint->hdc);
}

BOOL InvalidateRect(HWND handle, const RECT* rect, BOOL erase) {
    Window* window = Find(handle);
    if (!window) return FALSE;
    window->Invalidate(rect ? ToQRect(*rect) : QRect({0, 0}, window->Client().size()), erase);
    return TRUE;
}

BOOL UpdateWindow(HWND handle) {
    Window* window = Find(handle);
    if (!window || !IsWindowVisible(handle)) return FALSE;
    window->PaintNow();
    return TRUE;
}

// Children are redrawn whole, whatever `rect` was. With RDW_UPDATENOW they paint before this
// window does.
BOOL RedrawWindow(HWND handle, const RECT* rect, HRGN, UINT flags) {
    Window* window = Find(handle);
    if (!window) return FALSE;
    if (flags & RDW_INVALIDATE) {
        const QRegion part = rect ? ToQRect(*rect) : QRect({0, 0}, window->Client().size());
        window->Invalidate(part, flags & RDW_ERASE);
    }
    if (flags & RDW_ALLCHILDREN) {
        const std::vector<Window*> children = window->children;
        for (Window* child : children) {
            if (!child->IsTopLevel()) RedrawWindow(child->handle, nullptr, nullptr, flags);
        }
    }
    if (flags & RDW_UPDATENOW) UpdateWindow(handle);
    return TRUE;
}
