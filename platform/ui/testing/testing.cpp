/*
 * Gives the program input as a user would and reads back what it shows or tells a screen reader.
 * Mouse and key events enter at the level of Qt's windows, while wheel and drop events are sent
 * straight to the widget under the point. After most mouse and key events Settle() runs what has
 * arrived, so the program has reacted by the time the call returns. The buttons held and the clock
 * of the mouse events last from call to call, so a press needs its release. InNextDialog() has to
 * be called before the step that opens the dialog, because its action is started by timers while
 * the dialog is waiting.
 */
#include "platform/ui/testing.h"

#include <QAccessible>
#include <QApplication>
#include <QDragEnterEvent>
#include <QElapsedTimer>
#include <QMimeData>
#include <QPointer>
#include <QTextDocumentFragment>
#include <QTimer>
#include <QToolTip>
#include <QUrl>
#include <QWheelEvent>
#include <QWindow>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <thread>

#include "platform/base/text.h"
#include "platform/ui/dialog_testing.h"
#include "platform/ui/screen.h"
#include "platform/ui/windows/held_input.h"
#include "platform/ui/windows/input.h"
#include "platform/ui/windows/message_loop.h"
#include "platform/ui/windows/modal.h"
#include "platform/ui/windows/window_object.h"

// Qt's own test library gives its windows input by these: it arrives as if the desktop had sent it.
extern Q_GUI_EXPORT void qt_handleMouseEvent(QWindow* window, const QPointF& local, const QPointF& global,
                                             Qt::MouseButtons state, Qt::MouseButton button, QEvent::Type type,
                                             Qt::KeyboardModifiers modifiers, int timestamp);
extern Q_GUI_EXPORT void qt_handleKeyEvent(QWindow* window, QEvent::Type type, int key, Qt::KeyboardModifiers modifiers,
                                           const QString& text, bool autorepeat, ushort count);

namespace desktop::testing {
namespace {

// Goes along with each mouse event, so a move between PressMouse() and ReleaseMouse() arrives as a
// drag.
Qt::MouseButtons held;
int clock = 1;  // of the mouse events; far apart, so that two clicks are no double click

Qt::KeyboardModifiers ToQt(unsigned modifiers) {
    Qt::KeyboardModifiers result;
    if (modifiers & kShift) result |= Qt::ShiftModifier;
    if (modifiers & kControl) result |= Qt::ControlModifier;
    if (modifiers & kAlt) result |= Qt::AltModifier;
    return result;
}

Qt::MouseButton ToQt(Button button) {
    return button == Button::Left ? Qt::LeftButton : button == Button::Right ? Qt::RightButton : Qt::MiddleButton;
}

// What the desktop would give the input to: an open menu or list first.
QWidget* ActiveFrame() {
    if (QWidget* popup = QApplication::activePopupWidget()) return popup;
    if (QWidget* modal = Input().ModalDialog()) return modal;
    return QApplication::activeWindow();
}

// Waits until the program has dealt with what has arrived.
void Settle() {
    // Qt's events go first. Messages are then taken only while held input awaits its turn; the
    // rest stay in the queue for the program's own loop, unlike in Pump().
    QCoreApplication::processEvents();
    bool hasTaken = false;
    for (MSG message; Input().IsTurnAwaited() && PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE); hasTaken = true) {
        // The message to quit is posted again, so that the loop around this one finds it and ends.
        if (message.message == WM_QUIT) return PostQuitMessage(static_cast<int>(message.wParam));
        DispatchMessageW(&message);
    }
    // One of them may have been there to wake the loop around this.
    if (hasTaken) MessageLoop::Current()->Post({nullptr, WM_NULL, 0, 0, 0, {}});
}

void SendMouseAt(QPoint screen, Qt::MouseButton button, QEvent::Type type, unsigned modifiers) {
    // An open popup gets the mouse wherever the point is, as it would from the desktop.
    QWidget* frame = QApplication::activePopupWidget();
    if (!frame) {
        QWidget* target = QApplication::widgetAt(screen);
        // A point over no widget of the program, as when a drag leaves the window, goes to the
        // active frame.
        if (held != Qt::NoButton || !target) target = target ? target : ActiveFrame();
        frame = target ? target->window() : nullptr;
    }
    if (!frame || !frame->windowHandle()) return;
    QWindow* window = frame->windowHandle();
    // The state sent is the one after the event: a press already includes its button and a release
    // no longer does. An event dropped above leaves held as it was.
    if (type == QEvent::MouseButtonPress) held |= button;
    if (type == QEvent::MouseButtonRelease) held &= ~Qt::MouseButtons(button);
    // Code that asks for the position of the cursor has to see the same point as the event.
    QCursor::setPos(screen);
    Input().LookAtAll();
    qt_handleMouseEvent(window, window->mapFromGlobal(screen), screen, held, button, type, ToQt(modifiers), clock);
    Settle();
}

// The point is relative to the window; if the handle is unknown, it is taken as a point on the
// screen.
QPoint ScreenPoint(HWND handle, int x, int y) {
    Window* window = Find(handle);
    return window ? window->ToScreen({x, y}) : QPoint(x, y);
}

void PressKey(int key, const QString& text, Qt::KeyboardModifiers modifiers) {
    std::this_thread::sleep_for(std::chrono::milliseconds(1));  // what comes with the last release is a held key
    for (auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
        Input().LookAtAll();
        // Sought anew for the release, since the press may have closed the window or opened
        // another.
        QWidget* frame = ActiveFrame();
        if (!frame || !frame->windowHandle()) return;
        qt_handleKeyEvent(frame->windowHandle(), type, key, modifiers, text, false, 1);
        Settle();
    }
}

}  // namespace

void MoveMouse(HWND window, int x, int y, unsigned modifiers) {
    SendMouseAt(ScreenPoint(window, x, y), Qt::NoButton, QEvent::MouseMove, modifiers);
}

void PressMouse(HWND window, int x, int y, Button button, unsigned modifiers) {
    // The mouse has to arrive before it presses, so that the widget sees it enter and hover.
    MoveMouse(window, x, y, modifiers);
    // Two seconds lie between presses, so each counts as a single click. DoubleClick() adds just
    // 50 ms after its first click: from clock 1 its presses come at 2001 and 2051.
    clock += 2000;
    SendMouseAt(ScreenPoint(window, x, y), ToQt(button), QEvent::MouseButtonPress, modifiers);
}

void ReleaseMouse(HWND window, int x, int y, Button button, unsigned modifiers) {
    SendMouseAt(ScreenPoint(window, x, y), ToQt(button), QEvent::MouseButtonRelease, modifiers);
}

void Click(HWND window, int x, int y, Button button, unsigned modifiers) {
    PressMouse(window, x, y, button, modifiers);
    Pump();  // a hand takes its time: windows are painted in between
    ReleaseMouse(window, x, y, button, modifiers);
}

void DoubleClick(HWND window, int x, int y) {
    Click(window, x, y);
    clock += 50;
    SendMouseAt(ScreenPoint(window, x, y), Qt::LeftButton, QEvent::MouseButtonPress, kNone);
    ReleaseMouse(window, x, y);
}

void Wheel(HWND handle, int x, int y, int delta, unsigned modifiers, bool horizontal) {
    const QPoint screen = ScreenPoint(handle, x, y);
    QWidget* target = QApplication::widgetAt(screen);
    if (const Window* window = Find(handle); window && !target) {  // it reaches beyond the screen
        QWidget* child = window->widget->childAt(window->widget->mapFromGlobal(screen));
        target = child ? child : window->widget.data();
    }
    if (!target) return;
    // Windows counts a turn to the right as positive and Qt one to the left, so the horizontal
    // delta changes its sign: 120 becomes -120.
    const QPoint angle = horizontal ? QPoint(-delta, 0) : QPoint(0, delta);
    QWheelEvent event(target->mapFromGlobal(QPointF(screen)), screen, {}, angle, held, ToQt(modifiers),
                      Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(target, &event);
    QCoreApplication::processEvents();
}

namespace {

struct KeyStroke {
    int key = 0;
    QString text;
    Qt::KeyboardModifiers modifiers;
};

KeyStroke StrokeOf(int virtualKey, unsigned modifiers) {
    KeyStroke stroke;
    // Writes the text of the key as well, so the change for Control has to come after it.
    stroke.key = QtKey(virtualKey, modifiers & kShift, &stroke.text);
    const bool letter = virtualKey >= 'A' && virtualKey <= 'Z';
    // Control with a letter types a control character: 'C' gives 67 - 65 + 1 = 3. With other keys
    // it types nothing.
    if (modifiers & kControl) stroke.text = letter ? QString(QChar(virtualKey - 'A' + 1)) : QString();
    stroke.modifiers = ToQt(modifiers);
    // These keys are on the number pad, and this modifier is what tells them from the same signs
    // on the main keys.
    if (virtualKey >= VK_MULTIPLY && virtualKey <= VK_DIVIDE) stroke.modifiers |= Qt::KeypadModifier;
    return stroke;
}

}  // namespace

void Key(int virtualKey, unsigned modifiers) {
    const KeyStroke stroke = StrokeOf(virtualKey, modifiers);
    PressKey(stroke.key, stroke.text, stroke.modifiers);
}

// Sends a press marked as a repeat and no release, as a key does while it is held down.
void RepeatKey(int virtualKey, unsigned modifiers) {
    const QWidget* frame = ActiveFrame();
    if (!frame || !frame->windowHandle()) return;
    const KeyStroke stroke = StrokeOf(virtualKey, modifiers);
    qt_handleKeyEvent(frame->windowHandle(), QEvent::KeyPress, stroke.key, stroke.modifiers, stroke.text, true, 1);
    Settle();
}

// Sends the whole text before it pumps, like someone who types faster than the program reads. The
// window is chosen once, so later characters go to it even if an earlier one opens another.
void TypeAhead(std::u16string_view text) {
    QWidget* frame = ActiveFrame();
    if (!frame || !frame->windowHandle()) return;
    for (const char16_t character : text) {
        const int key = character == u'\t' ? int{Qt::Key_Tab} : QChar(character).toUpper().unicode();
        for (auto type : {QEvent::KeyPress, QEvent::KeyRelease})
            qt_handleKeyEvent(frame->windowHandle(), type, key, Qt::NoModifier, QString(QChar(character)), false, 1);
    }
    Pump();
}

// Goes by code points, so a character made of two units arrives as one key. 'a' and 'A' share the
// key and differ in text and Shift; a line break becomes Return with "\r" as its text.
void Type(std::u16string_view text) {
    for (size_t position = 0; position < text.size();) {
        const char32_t point = base::NextCodePoint(text, position);
        const QString character = QString::fromUcs4(&point, 1);
        const int key = point == '\n' ? int{Qt::Key_Return} : static_cast<int>(character.toUpper()[0].unicode());
        PressKey(key, point == '\n' ? QString("\r") : character,
                 character[0].isUpper() ? Qt::ShiftModifier : Qt::NoModifier);
    }
}

// Empties the queue. The message to quit is posted again and ends the call, so the program's own
// loop still receives it.
void Pump() {
    MSG message;
    while (PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) {
        if (message.message == WM_QUIT) return PostQuitMessage(static_cast<int>(message.wParam));
        DispatchMessageW(&message);
    }
}

// The condition is tested first, so one that already holds returns true without a message being
// run. The limit is checked between messages and does not interrupt one that takes long.
bool PumpUntil(const std::function<bool()>& condition, int milliseconds) {
    QElapsedTimer time;
    time.start();
    QTimer tick;  // so that waiting ends now and then
    // Waiting for events could otherwise last for ever in a quiet program; each tick leads back to
    // the condition and the time limit.
    tick.start(5);
    MSG message;
    while (!condition()) {
        if (time.elapsed() > milliseconds) return false;
        if (PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) {
            DispatchMessageW(&message);
        } else {
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        }
    }
    return true;
}

namespace {

// 1500 polls of 10 ms make about 15 seconds before a dialog counts as missing.
constexpr int kPollMilliseconds = 10, kMostPolls = 1500;
int awaitedDialogs = 0;

void NoDialogCame() {
    std::fputs("A dialog that the test waited for did not come.\n", stderr);
    // _Exit() need not write out buffered output, so that is done first. It also runs no exit
    // handlers, which matters because this function is itself called from one.
    std::fflush(nullptr);
    std::_Exit(1);
}

// Each poll starts the next with one fewer left, until a dialog is open and has the keyboard.
// TakeKeyboard() may need a further poll after asking for activation.
void WhenOpened(std::function<void()> action, int pollsLeft) {
    After(kPollMilliseconds, [action = std::move(action), pollsLeft]() mutable {
        if (pollsLeft == 0) NoDialogCame();
        if (!WaitingForUser().identity || !TakeKeyboard()) return WhenOpened(std::move(action), pollsLeft - 1);
        // Counted as come before the action runs, as that may itself end the program or wait for a
        // further dialog.
        --awaitedDialogs;
        action();
    });
}

}  // namespace

void InNextDialog(std::function<void()> action) {
    // Being static, the check is registered once, however many dialogs are awaited. It turns an
    // exit with actions still waiting into a failure.
    [[maybe_unused]] static const int checkedAtTheEnd = std::atexit([] { awaitedDialogs ? NoDialogCame() : void(); });
    ++awaitedDialogs;
    WhenOpened(std::move(action), kMostPolls);
}

void After(int milliseconds, std::function<void()> action) {
    // With qApp as its context the action is dropped when the application is gone. It needs a
    // running event loop to be called at all.
    QTimer::singleShot(milliseconds, qApp, std::move(action));
}

void PassTicks(int milliseconds) {
    // Zero means that the ticks are not yet set by hand. Starting from the present count keeps
    // time from leaping back.
    if (!ticksByHand) ticksByHand = GetTickCount();
    ticksByHand += static_cast<DWORD>(milliseconds);
}

namespace {

QImage Grab(QWidget* widget) {
    return widget->grab().toImage().convertToFormat(QImage::Format_RGB32);
}

}  // namespace

Pixels Screenshot(HWND handle) {
    Pixels pixels;
    Window* window = Find(handle);
    if (!window) return pixels;
    // Only the client area is kept. The colours are stored row by row, so the pixel at x, y is at
    // y * width + x. An unknown handle gives an empty picture.
    const QImage image = Grab(window->widget).copy(window->Client());
    pixels.width = image.width();
    pixels.height = image.height();
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) pixels.colours.push_back(ToColorRef(image.pixelColor(x, y)));
    }
    return pixels;
}

// Saves the whole widget, not just its client area. An unknown handle stands for whatever is in
// front, so menus and dialogs can be saved too.
bool SaveScreenshot(HWND handle, const std::string& pngPath) {
    Window* window = Find(handle);
    QWidget* widget = window ? window->widget.data() : ActiveFrame();
    return widget && Grab(widget).save(QString::fromStdString(pngPath), "PNG");
}

namespace {

// Gives the first child with the role of a document, or null, for which the callers have to check.
QAccessibleTextInterface* PaintedPage(HWND handle) {
    const Window* window = Find(handle);
    QAccessibleInterface* seen = window ? QAccessible::queryAccessibleInterface(window->widget) : nullptr;
    for (int i = 0; seen && i < seen->childCount(); ++i)
        if (seen->child(i)->role() == QAccessible::Document) return seen->child(i)->textInterface();
    return nullptr;
}

}  // namespace

std::u16string SpokenName(HWND handle) {
    const Window* window = Find(handle);
    QAccessibleInterface* seen = window ? QAccessible::queryAccessibleInterface(window->widget) : nullptr;
    if (!seen) return {};
    QAccessibleInterface* painted = seen->focusChild();
    const bool isItemOfControl =
        painted && (seen->role() == QAccessible::List ||
                    (painted->role() == QAccessible::ListItem && seen->role() != QAccessible::Client));
    // A focused part that is merely painted, with no object of its own, is spoken in place of the
    // window, unless it is an item of a list control.
    if (painted && !painted->object() && !isItemOfControl) seen = painted;
    const QString description = seen->text(QAccessible::Description);
    // A description goes before the name.
    return ToText((description.isEmpty() ? seen->text(QAccessible::Name) : description) +
                  (seen->state().checked ? ", checked" : ""));
}

// Joins what is said of the focused row, such as "Folder; expanded; not checked". States that the
// row cannot have are left out.
std::u16string SpokenRow(HWND handle) {
    const Window* window = Find(handle);
    const QAccessibleInterface* seen = window ? QAccessible::queryAccessibleInterface(window->widget) : nullptr;
    const QAccessibleInterface* row = seen ? seen->focusChild() : nullptr;
    if (!row) return {};
    const QAccessible::State state = row->state();
    QStringList said(row->text(QAccessible::Name));
    if (state.expandable) said << (state.expanded ? "expanded" : "collapsed");
    if (state.checkable) said << (state.checked ? "checked" : "not checked");
    if (const QString more = row->text(QAccessible::Description); !more.isEmpty()) said << more;
    return ToText(said.join("; "));
}

std::vector<std::u16string> SpokenTabs(HWND handle) {
    const Window* window = Find(handle);
    QAccessibleInterface* seen = window ? QAccessible::queryAccessibleInterface(window->widget) : nullptr;
    std::vector<std::u16string> names;
    for (int i = 0; seen && i < seen->childCount(); ++i) {
        const QAccessibleInterface* child = seen->child(i);
        // A child that is found at another index than the one it was listed under is passed over.
        if (child->role() != QAccessible::PageTab || seen->indexOfChild(child) != i) continue;
        const QString name = child->text(QAccessible::Name);
        // The selected tab is put in brackets: "One", "[Two]".
        names.push_back(ToText(child->state().selected ? "[" + name + "]" : name));
    }
    return names;
}

void RunScreenReader(bool isOn) {
    QAccessible::setActive(isOn);
}

std::vector<std::u16string> SpokenLines(HWND handle) {
    std::vector<std::u16string> lines;
    const QAccessibleTextInterface* page = PaintedPage(handle);
    // Moves on by at least one character, so a line whose end does not lie beyond its start cannot
    // keep the loop in place.
    for (int at = 0, from = 0, to = 0; page && at < page->characterCount(); at = std::max(to, at + 1))
        lines.push_back(ToText(page->textAtOffset(at, QAccessible::LineBoundary, &from, &to)));
    return lines;
}

std::u16string SpokenSelection(HWND handle) {
    const QAccessibleTextInterface* page = PaintedPage(handle);
    int from = 0, to = 0;
    if (page && page->selectionCount()) page->selection(0, &from, &to);
    // Without a page or a selection both ends stay 0, which gives an empty text.
    return from < to ? ToText(page->text(from, to)) : u"";
}

void ReadAloud(HWND handle, size_t line) {
    QAccessibleTextInterface* page = PaintedPage(handle);
    int from = 0, to = 0;
    for (size_t i = 0; page && i <= line; ++i) page->textAtOffset(to, QAccessible::LineBoundary, &from, &to);
    if (page) page->setCursorPosition(from);
}

void Activate(HWND handle) {
    const Window* window = Find(handle);
    // An unknown handle leaves no window of the program active.
    QApplication::setActiveWindow(window ? window->widget.data() : nullptr);
    QCoreApplication::processEvents();
}

void Drop(HWND handle, int x, int y, const std::vector<std::string>& files) {
    const QPoint screen = ScreenPoint(handle, x, y);
    QWidget* target = QApplication::widgetAt(screen);
    if (!target) return;
    QMimeData data;
    QList<QUrl> urls;
    for (const std::string& file : files) {
        // The name is encoded except for its slashes, so "a b#.png" becomes "a%20b%23.png" and the
        // "#" does not begin a fragment.
        urls << QUrl::fromEncoded("file://" + QByteArray::fromStdString(file).toPercentEncoding("/"));
    }
    data.setUrls(urls);
    const QPoint point = target->mapFromGlobal(screen);
    QDragEnterEvent enter(point, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(target, &enter);
    // A target that refuses the files on entry gets no drop, just as with a real drag.
    if (!enter.isAccepted()) return;
    QDropEvent drop(point, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(target, &drop);
}

std::u16string VisibleTooltip() {
    if (!QToolTip::isVisible()) return {};
    // A tooltip may be written in HTML; the result is the text as it is read.
    return ToText(QTextDocumentFragment::fromHtml(QToolTip::text()).toPlainText());
}

void SetDpi(int dpi) {
    SetScreenDpi(dpi);
}

}  // namespace desktop::testing
