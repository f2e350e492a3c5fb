/*
 * Closes an open pop-up when the mouse is pressed or its wheel turned beside it, and then lets
 * that event count for the frame below by queueing it again through Input(). The time of the
 * closing press goes into closedPopup, and a MenuLoop adds its place as it ends, so that
 * MayOpenPopup can refuse to open the same menu with the click that closed it. Until the next
 * click begins, `landing` names the frame that gets what follows the press. If the click was over
 * before the menu was, ReadEndOfClick supplies its release.
 */
#include "platform/ui/windows/open_popup.h"

#include <QApplication>
#include <QComboBox>
#include <QDeadlineTimer>
#include <QMouseEvent>
#include <QWheelEvent>
#include <QWindow>

#include "platform/ui/desktop/x_server.h"
#include "platform/ui/menu.h"
#include "platform/ui/windows/held_input.h"
#include "platform/ui/windows/input.h"

namespace desktop {
namespace {

// A press of 0 means that none has closed a pop-up yet.
struct {
    quint64 press = 0;  // that has closed it, by its time
    QPoint place;
} closedPopup;
QPointer<QWindow> landing;                       // of that press
std::unique_ptr<const QMouseEvent> landedPress;  // whose end has not been read yet
int runningMenus = 0;

QWindow* FrameAt(QPointF place) {
    const QWidget* below = QApplication::topLevelAt(place.toPoint());
    return below ? below->windowHandle() : nullptr;
}

// Whether a button is pressed, as the display's server has it: Qt hears of none that is let go over a window that has
// closed.
bool IsButtonDown() {
    xcb_connection_t* const connection = ServerOfQt();
    if (!connection) return QGuiApplication::mouseButtons() != Qt::NoButton;
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(connection)).data->root;
    const std::unique_ptr<xcb_query_pointer_reply_t, FreeFromServer> pointer(
        xcb_query_pointer_reply(connection, xcb_query_pointer(connection, root), nullptr));
    // A query that fails counts as no button. Buttons 4 and 5 are left out, since X reports the
    // wheel as these.
    return pointer && pointer->mask & (XCB_BUTTON_MASK_1 | XCB_BUTTON_MASK_2 | XCB_BUTTON_MASK_3);
}

}  // namespace

// Has to run before the event is delivered, while the pop-up is still open. Without one, or for
// another event, press_ stays null and the destructor does nothing.
PressBesidePopup::PressBesidePopup(const QEvent& event) {
    QWidget* popup = QApplication::activePopupWidget();
    if (!popup || !IsPress(event)) return;
    press_.reset(static_cast<QMouseEvent*>(event.clone()));  // Qt writes the place of the next one into the event
    const QWidget* box = qobject_cast<QComboBox*>(popup->parentWidget());
    isOnBox_ = box && box->rect().contains(box->mapFromGlobal(press_->globalPosition().toPoint()));
    popup->setAttribute(Qt::WA_NoMouseReplay);  // Qt's own way to do this works on some desktops only
}

PressBesidePopup::~PressBesidePopup() {
    // A pop-up that is still open means that the press was meant for it, or closed just one of
    // several.
    if (press_ && !isOnBox_ && !QApplication::activePopupWidget()) LandBesidePopup(*press_);
}

void LandBesidePopup(const QMouseEvent& press, QPoint place) {
    closedPopup = {press.timestamp(), place};
    landing = FrameAt(press.globalPosition());
    if (!landing) return;
    QMouseEvent single(QEvent::MouseButtonPress, {}, press.globalPosition(), press.button(), press.buttons(),
                       press.modifiers());
    single.setTimestamp(press.timestamp());
    // A second copy is kept for ReadEndOfClick, which makes the release from it.
    landedPress.reset(single.clone());
    Input().PutFirst(landing, single);
}

QObject* LandingBesidePopup(QObject* frame) {
    const auto* window = qobject_cast<const QWindow*>(frame);
    return window && !window->isVisible() && landing ? landing.data() : frame;
}

void ForgetLanding() {
    landing = nullptr;
}

void ClosePopupsBeside(QObject* frame) {
    // Closes from the innermost outwards and stops at the frame that was pressed: a press in a
    // menu whose submenu is open closes the submenu alone.
    for (QWidget* popup; (popup = QApplication::activePopupWidget()) && popup->windowHandle() != frame;) {
        landing = qobject_cast<QWindow*>(frame);
        ClosePopup(popup);
    }
    const Window* const palette = CapturingWindow();
    if (palette && palette->IsTopLevel() && palette->parent && palette->widget->windowHandle() != frame)
        ReleaseCapture();  // it closes with that
}

bool ScrollBesidePopup(const QWheelEvent& wheel) {
    const QWidget* under = QApplication::widgetAt(wheel.globalPosition().toPoint());
    if (!QApplication::activePopupWidget() || (under && under->window()->windowType() == Qt::Popup)) return false;
    while (QWidget* popup = QApplication::activePopupWidget()) ClosePopup(popup);
    // Looked up after the closing, or the pop-up itself could be found there.
    if (QWindow* frame = FrameAt(wheel.globalPosition())) Input().PutFirst(frame, wheel);
    return true;
}

void ClosePopup(QWidget* popup) {
    auto* box = qobject_cast<QComboBox*>(popup->parentWidget());
    box ? box->hidePopup() : void(popup->close());
}

MenuLoop::MenuLoop(QPoint place) : place_(place) {
    ++runningMenus;
}

MenuLoop::~MenuLoop() {
    --runningMenus;
    // LandBesidePopup has left the place empty for a press beside a menu, so this has to come
    // after it.
    closedPopup.place = place_;
    Input().GoOn();
}

void MenuLoop::ReadEndOfClick() {
    const auto press = std::exchange(landedPress, nullptr);
    if (!press || !landing || IsButtonDown()) return;  // it will be sent to the window below
    constexpr int kMilliseconds = 30;
    const QDeadlineTimer deadline(kMilliseconds);
    // Gives Qt up to 30 ms to hear of the release by itself; only if it still takes the button for
    // pressed is one made up.
    while (QGuiApplication::mouseButtons() != Qt::NoButton && !deadline.hasExpired())
        QCoreApplication::processEvents(QEventLoop::AllEvents, kMilliseconds);
    if (QGuiApplication::mouseButtons() == Qt::NoButton) return;
    QMouseEvent release(QEvent::MouseButtonRelease, {}, press->globalPosition(), press->button(), Qt::NoButton,
                        press->modifiers());
    release.setTimestamp(press->timestamp());
    Input().Add(landing, release);
}

bool MenuLoop::IsEnding() {
    return runningMenus > 0 && !QApplication::activePopupWidget();
}

}  // namespace desktop

bool MayOpenPopup(int x, int y) {
    using namespace desktop;
    // If a press at time 5000 closed the menu of (10, 40), that menu stays shut while 5000 is the
    // last press. One at (90, 40) may open at once, and so may the first after another press.
    return !closedPopup.press || closedPopup.press != TimeOfLastPress() || closedPopup.place != QPoint(x, y);
}
