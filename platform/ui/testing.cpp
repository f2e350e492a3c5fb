/*
 * Feeds made-up mouse and keyboard input into Qt's window system layer, takes pictures of windows,
 * and plays scripts of such steps. Mouse calls end in SendMouseAt and keys in PressKey; both
 * choose the frame that would get the input, hand it over and then let Qt work off its events.
 * Wheel turns and drops are sent straight to the widget under the point. The held buttons and the
 * clock of mouse events are shared between calls, so a press needs its release. Dialogs block
 * their caller, so what is to happen in them is planned beforehand with a timer, which is also how
 * Script gets from one line to the next.
 */
#include "platform/ui/testing.h"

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
#include <charconv>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <sstream>

#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/ui/screen.h"
#include "platform/ui/windows/input.h"
#include "platform/ui/windows/message_loop.h"
#include "platform/ui/windows/window_object.h"

// Qt's own test library gives its windows input by these: it arrives as if the desktop had sent it.
extern Q_GUI_EXPORT void qt_handleMouseEvent(QWindow* window, const QPointF& local, const QPointF& global,
                                             Qt::MouseButtons state, Qt::MouseButton button, QEvent::Type type,
                                             Qt::KeyboardModifiers modifiers, int timestamp);
extern Q_GUI_EXPORT void qt_handleKeyEvent(QWindow* window, QEvent::Type type, int key, Qt::KeyboardModifiers modifiers,
                                           const QString& text, bool autorepeat, ushort count);

namespace desktop::testing {
namespace {

// Qt wants the buttons that are down with each mouse event. A move between press and release is a
// drag only because of this.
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
    if (QWidget* modal = QApplication::activeModalWidget()) return modal;
    return QApplication::activeWindow();
}

void SendMouseAt(QPoint screen, Qt::MouseButton button, QEvent::Type type, unsigned modifiers) {
    // An open popup gets the mouse wherever it is, also outside its own area, so that a press
    // beside a menu can close it.
    QWidget* frame = QApplication::activePopupWidget();
    if (!frame) {
        QWidget* target = QApplication::widgetAt(screen);
        // A point over none of the program's widgets goes to the active frame, so that a drag may
        // leave its window.
        if (held != Qt::NoButton || !target) target = target ? target : ActiveFrame();
        frame = target ? target->window() : nullptr;
    }
    if (!frame || !frame->windowHandle()) return;
    QWindow* window = frame->windowHandle();
    // The state has to be that after the event: with the button on a press, without it on a
    // release.
    if (type == QEvent::MouseButtonPress) held |= button;
    if (type == QEvent::MouseButtonRelease) held &= ~Qt::MouseButtons(button);
    QCursor::setPos(screen);
    qt_handleMouseEvent(window, window->mapFromGlobal(screen), screen, held, button, type, ToQt(modifiers), clock);
    QCoreApplication::processEvents();
}

// A handle that Find does not know leaves the point as it is. Script relies on this: it passes
// null with points of the screen.
QPoint ScreenPoint(HWND handle, int x, int y) {
    Window* window = Find(handle);
    return window ? window->ToScreen({x, y}) : QPoint(x, y);
}

void PressKey(int key, const QString& text, Qt::KeyboardModifiers modifiers) {
    for (auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
        // Looked up again for the release, because the press may have opened or closed a menu or
        // dialog. The release then goes to what is active now, or nowhere.
        QWidget* frame = ActiveFrame();
        if (!frame || !frame->windowHandle()) return;
        qt_handleKeyEvent(frame->windowHandle(), type, key, modifiers, text, false, 1);
        QCoreApplication::processEvents();
    }
}

}  // namespace

void MoveMouse(HWND window, int x, int y, unsigned modifiers) {
    SendMouseAt(ScreenPoint(window, x, y), Qt::NoButton, QEvent::MouseMove, modifiers);
}

void PressMouse(HWND window, int x, int y, Button button, unsigned modifiers) {
    // The move comes first, so that the window has seen the mouse arrive before the button goes
    // down.
    MoveMouse(window, x, y, modifiers);
    // In milliseconds: from 1, the first press is at 2001 and the next at 4001, too far apart for
    // Qt to join them.
    clock += 2000;
    SendMouseAt(ScreenPoint(window, x, y), ToQt(button), QEvent::MouseButtonPress, modifiers);
}

void ReleaseMouse(HWND window, int x, int y, Button button, unsigned modifiers) {
    SendMouseAt(ScreenPoint(window, x, y), ToQt(button), QEvent::MouseButtonRelease, modifiers);
}

void Click(HWND window, int x, int y, Button button, unsigned modifiers) {
    PressMouse(window, x, y, button, modifiers);
    ReleaseMouse(window, x, y, button, modifiers);
}

void DoubleClick(HWND window, int x, int y) {
    Click(window, x, y);
    // Only 50 milliseconds after the first press, say 2051 after 2001. PressMouse would add its
    // 2000 and make two single clicks of it, so the press is sent directly.
    clock += 50;
    SendMouseAt(ScreenPoint(window, x, y), Qt::LeftButton, QEvent::MouseButtonPress, kNone);
    ReleaseMouse(window, x, y);
}

void Wheel(HWND handle, int x, int y, int delta, unsigned modifiers, bool horizontal) {
    const QPoint screen = ScreenPoint(handle, x, y);
    QWidget* target = QApplication::widgetAt(screen);
    if (!target) return;
    // The sign turns round for horizontal wheels: a delta of 120 becomes an angle of -120 across,
    // but stays 120 upright.
    const QPoint angle = horizontal ? QPoint(-delta, 0) : QPoint(0, delta);
    QWheelEvent event(target->mapFromGlobal(QPointF(screen)), screen, {}, angle, held, ToQt(modifiers),
                      Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(target, &event);
    QCoreApplication::processEvents();
}

void Key(int virtualKey, unsigned modifiers) {
    QString text;
    const int key = QtKey(virtualKey, modifiers & kShift, &text);
    const bool letter = virtualKey >= 'A' && virtualKey <= 'Z';
    // Ctrl with a letter gives a control character, as keyboards do: S becomes 19, with or without
    // Shift. With other keys it gives no text, so nothing is written by a shortcut.
    if (modifiers & kControl) text = letter ? QString(QChar(virtualKey - 'A' + 1)) : QString();
    Qt::KeyboardModifiers flags = ToQt(modifiers);
    // Qt has the same key codes for these operators on the keypad and on the main keys; only the
    // flag tells them apart.
    if (virtualKey >= VK_MULTIPLY && virtualKey <= VK_DIVIDE) flags |= Qt::KeypadModifier;
    PressKey(key, text, flags);
}

void Type(std::u16string_view text) {
    for (size_t position = 0; position < text.size();) {
        // Moves the position on by one or two units, so a character outside the basic plane goes
        // out as a single key press with both of its surrogates as text.
        const char32_t point = base::NextCodePoint(text, position);
        const QString character = QString::fromUcs4(&point, 1);
        // Key codes are those of capitals: "a" and "A" both send 0x41, and only the latter comes
        // with Shift. Return carries "\r" as its text.
        const int key = point == '\n' ? int{Qt::Key_Return} : static_cast<int>(character.toUpper()[0].unicode());
        PressKey(key, point == '\n' ? QString("\r") : character,
                 character[0].isUpper() ? Qt::ShiftModifier : Qt::NoModifier);
    }
}

void Pump() {
    MSG message;
    while (PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) {
        // Posted again for the program's own loop, which would otherwise never hear of it. Going
        // on here would fetch it again and again.
        if (message.message == WM_QUIT) return PostQuitMessage(static_cast<int>(message.wParam));
        DispatchMessageW(&message);
    }
}

bool PumpUntil(const std::function<bool()>& condition, int milliseconds) {
    QElapsedTimer time;
    time.start();
    QTimer tick;  // so that waiting ends now and then
    tick.start(5);
    MSG message;
    while (!condition()) {
        // The condition is asked before the time, so one that holds already succeeds even with 0
        // milliseconds. Both are looked at between messages only: a handler that takes long can
        // overrun the limit.
        if (time.elapsed() > milliseconds) return false;
        if (PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) {
            DispatchMessageW(&message);
        } else {
            // Sleeps until something happens. Without the tick every 5 milliseconds, a condition
            // that another thread fulfils, or the end of the time, could go unnoticed.
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        }
    }
    return true;
}

namespace {

// Whether something waits for its user: a menu, one of the desktop's dialogs, or one of ours over its disabled owner.
bool DialogIsOpen() {
    if (QApplication::activePopupWidget()) return true;
    const QWidget* modal = QApplication::activeModalWidget();
    // An open one that is not active yet doesn't count, as input might still go elsewhere.
    if (modal) return modal->isActiveWindow();
    const Window* window = Find(GetActiveWindow());
    // Our own dialogs disable their parent while they are open, which tells them from ordinary
    // child windows of the top level.
    return window && window->parent && !window->parent->enabled;
}

// It becomes active when the desktop says so, and has a second for that.
void WhenOpened(std::function<void()> action, int tries) {
    QTimer::singleShot(10, qApp, [action = std::move(action), tries]() mutable {
        // When the tries are used up the action runs all the same, with no dialog there, so it has
        // to cope with that or fail by itself.
        if (DialogIsOpen() || tries == 0) return action();
        WhenOpened(std::move(action), tries - 1);
    });
}

}  // namespace

void InNextDialog(std::function<void()> action) {
    // To be called before the dialog is opened, since that call comes back only when the dialog
    // has closed. 100 tries, 10 milliseconds apart, make the second.
    WhenOpened(std::move(action), 100);
}

void After(int milliseconds, std::function<void()> action) {
    // With qApp as its context the action runs in the application's thread, and not at all once
    // the application is gone.
    QTimer::singleShot(milliseconds, qApp, std::move(action));
}

namespace {

QImage Grab(QWidget* widget) {
    // Without an alpha channel, so that colours can be compared as they are.
    return widget->grab().toImage().convertToFormat(QImage::Format_RGB32);
}

}  // namespace

Pixels Screenshot(HWND handle) {
    Pixels pixels;
    Window* window = Find(handle);
    if (!window) return pixels;
    // The widget paints itself into the picture, so windows lying over it don't show. An unknown
    // window gives 0 by 0 pixels, of which At must not be asked.
    const QImage image = Grab(window->widget).copy(window->Client());
    pixels.width = image.width();
    pixels.height = image.height();
    for (int y = 0; y < image.height(); ++y) {
        // Row by row, as At counts: with a width of 10, the pixel at 3, 2 has the index 23.
        for (int x = 0; x < image.width(); ++x) pixels.colours.push_back(ToColorRef(image.pixelColor(x, y)));
    }
    return pixels;
}

bool SaveScreenshot(HWND handle, const std::string& pngPath) {
    Window* window = Find(handle);
    // Here the whole widget is saved, not only its client area as in Screenshot.
    QWidget* widget = window ? window->widget.data() : ActiveFrame();
    return widget && Grab(widget).save(QString::fromStdString(pngPath), "PNG");
}

void Drop(HWND handle, int x, int y, const std::vector<std::string>& files) {
    const QPoint screen = ScreenPoint(handle, x, y);
    QWidget* target = QApplication::widgetAt(screen);
    if (!target) return;
    QMimeData data;
    QList<QUrl> urls;
    for (const std::string& file : files) urls << QUrl::fromLocalFile(QString::fromStdString(file));
    data.setUrls(urls);
    const QPoint point = target->mapFromGlobal(screen);
    QDragEnterEvent enter(point, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(target, &enter);
    // As in a real drag, a target that refuses the files on entering gets no drop.
    if (!enter.isAccepted()) return;
    QDropEvent drop(point, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(target, &drop);
}

std::u16string VisibleTooltip() {
    if (!QToolTip::isVisible()) return {};
    // Tooltips may hold rich text; callers get the words without the markup.
    return ToText(QTextDocumentFragment::fromHtml(QToolTip::text()).toPlainText());
}

void SetDpi(int dpi) {
    SetScreenDpi(dpi);
}

// --- Scripts ---------------------------------------------------------------------------------------------------------

namespace {

struct KeyName {
    const char* name;
    int virtualKey;
};
constexpr KeyName kKeyNames[] = {
    {"Tab", VK_TAB},       {"Enter", VK_RETURN}, {"Esc", VK_ESCAPE},    {"Space", VK_SPACE},   {"PageUp", VK_PRIOR},
    {"PageDown", VK_NEXT}, {"Home", VK_HOME},    {"End", VK_END},       {"Left", VK_LEFT},     {"Right", VK_RIGHT},
    {"Up", VK_UP},         {"Down", VK_DOWN},    {"Insert", VK_INSERT}, {"Delete", VK_DELETE}, {"Backspace", VK_BACK},
    {"+", VK_OEM_PLUS},    {"-", VK_OEM_MINUS}};

// "Ctrl+Shift+S"; without a key only the modifiers. False when it makes no sense.
bool ReadKey(std::string text, int& key, unsigned& modifiers) {
    static constexpr std::pair<std::string_view, unsigned> kPrefixes[] = {
        {"Ctrl+", kControl}, {"Shift+", kShift}, {"Alt+", kAlt}};
    modifiers = kNone;
    key = 0;
    // The prefixes may come in any order, hence the repeated rounds: of "Shift+Ctrl+S" the first
    // takes "Shift+", the second "Ctrl+", and a third finds nothing more. "Ctrl++" leaves "+",
    // which is in the table.
    for (bool again = true; again;) {
        again = false;
        for (auto [prefix, modifier] : kPrefixes) {
            if (!text.starts_with(prefix)) continue;
            text.erase(0, prefix.size());
            modifiers |= modifier;
            again = true;
        }
    }
    if (text.empty()) return true;
    // Virtual keys of letters and digits are their capital ASCII codes, so "s" and "S" are the
    // same key and Shift has to be named.
    if (text.size() == 1 && std::isalnum(static_cast<unsigned char>(text[0]))) key = std::toupper(text[0]);
    if (text.size() > 1 && text[0] == 'F') {
        // "F5" gives VK_F1 + 5 - 1. A lone "F" is the letter, which was handled above.
        if (const auto number = base::ParseInteger(text.substr(1))) key = VK_F1 + static_cast<int>(*number) - 1;
    }
    for (const KeyName& known : kKeyNames) {
        if (text == known.name) key = known.virtualKey;
    }
    return key != 0;
}

// Plays a script line by line. Each step plans the next one before it acts, and the place in the
// text is kept in the members, so that steps can run inside the loop of a dialog which an earlier
// one opened.
class Script {
  public:
    explicit Script(const std::string& text) : lines_(text) { Next(10); }

  private:
    // Steps run from a timer of Qt's, so they go on while a dialog or a menu is open.
    void Next(int delay) {
        // The timer holds a bare pointer to this object, which therefore has to outlive the
        // planned step; StartScript keeps it in a static.
        QTimer::singleShot(delay, qApp, [this] { Step(); });
    }

    void Step() {
        // Up to 200 looks, 10 milliseconds apart, make about two seconds; then the line is run
        // even without an active frame.
        if (!ActiveFrame() && ++waited_ < 200) return Next(10);  // something is opening or closing
        waited_ = 0;
        std::string line;
        // At the end of the text no further step is planned and the program runs on. A script that
        // should end it needs "exit".
        if (!std::getline(lines_, line)) return;
        // Empty lines and remarks count too, so that the number in the message is that of the
        // script's line.
        ++number_;
        int delay = 10;
        if (!line.empty() && line[0] != '#') {
            std::istringstream words(line);
            std::string verb;
            words >> verb;
            // The next step is planned first: this one may open something and not come back for a while.
            if (verb == "wait") {
                // A bare "wait" keeps the usual 10 milliseconds.
                words >> delay;
                return Next(delay);
            }
            Next(delay);
            if (!Run(verb, words)) {
                std::fprintf(stderr, "script line %d: %s\n", number_, line.c_str());
                // Ends the process at once, without destructors, however many loops of dialogs are
                // on the stack. The status is 3, as for a script that can't be read.
                std::_Exit(3);
            }
            return;
        }
        Next(0);
    }

    bool Run(const std::string& verb, std::istringstream& words) {
        const HWND window = GetActiveWindow();
        const QWidget* frame = ActiveFrame();
        // Points in a script count from the client area of the active window; when there is none,
        // from the corner of the active frame, such as one of Qt's own dialogs, and otherwise from
        // that of the screen.
        const QPoint origin = window ? ScreenPoint(window, 0, 0) : frame ? frame->mapToGlobal(QPoint(0, 0)) : QPoint();
        int x = 0, y = 0;
        std::string word;
        if (verb == "key") {
            int key;
            unsigned modifiers;
            // ReadKey accepts modifiers alone, for the mouse; here a key is needed.
            if (!(words >> word) || !ReadKey(word, key, modifiers) || !key) return false;
            Key(key, modifiers);
        } else if (verb == "type") {
            // The rest of the line: blanks within the text stay, those before it are lost.
            std::getline(words >> std::ws, word);
            Type(base::DecodeUtf8(word));
        } else if (verb == "size") {
            if (!(words >> x >> y)) return false;
            return SetWindowPos(window, nullptr, 0, 0, x, y, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
        } else if (verb == "shot") {
            return (words >> word) && SaveScreenshot(nullptr, word);
        } else if (verb == "dpi") {
            if (!(words >> x)) return false;
            SetDpi(x);
        } else if (verb == "close") {
            for (Window* top : TopLevelWindows()) {
                // Posted, not sent: the window may ask a question before it closes, and the
                // following lines can answer it. With no such window the line counts as done.
                if (!top->parent && top->visible) return PostMessageW(top->handle, WM_CLOSE, 0, 0);
            }
        } else if (verb == "exit") {
            words >> x;
            // _Exit need not write out what is still buffered, so that is done first. Without a
            // number the status is 0.
            std::fflush(nullptr);
            std::_Exit(x);
        } else {
            if (!(words >> x >> y)) return false;
            // Any other verb comes here with its point; Mouse refuses those it doesn't know.
            return Mouse(verb, origin + QPoint(x, y), origin, words);
        }
        return true;
    }

    static bool Mouse(const std::string& verb, QPoint at, QPoint origin, std::istringstream& words) {
        int x = 0, y = 0;
        if (verb == "drop") {
            std::string file;
            std::getline(words >> std::ws, file);
            Drop(nullptr, at.x(), at.y(), {file});
            return !file.empty();
        }
        // The end of a drag counts from the same origin as its start, not from the start. For the
        // wheel, x is the delta.
        if (verb == "drag" && !(words >> x >> y)) return false;
        if (verb == "wheel" && !(words >> x)) return false;
        Button button = Button::Left;
        unsigned modifiers = kNone;
        bool twice = false;
        for (std::string word; words >> word;) {
            int key = 0;
            if (word == "right") {
                button = Button::Right;
            } else if (word == "middle") {
                button = Button::Middle;
            } else if (word == "double") {
                twice = true;
            } else if (!ReadKey(word, key, modifiers) || key) {
                return false;
            }
        }
        if (verb == "move") {
            MoveMouse(nullptr, at.x(), at.y(), modifiers);
        } else if (verb == "click") {
            twice ? DoubleClick(nullptr, at.x(), at.y()) : Click(nullptr, at.x(), at.y(), button, modifiers);
        } else if (verb == "wheel") {
            Wheel(nullptr, at.x(), at.y(), x, modifiers);
        } else if (verb == "drag") {
            const QPoint end = origin + QPoint(x, y);
            PressMouse(nullptr, at.x(), at.y(), button, modifiers);
            for (int i = 1; i <= 8; ++i) {
                // Multiplied before it is divided, so the eighth step lands exactly on the end:
                // from 100 to 180 the mouse passes 110, 120 and so on up to 180.
                const QPoint between = at + (end - at) * i / 8;
                MoveMouse(nullptr, between.x(), between.y(), modifiers);
            }
            ReleaseMouse(nullptr, end.x(), end.y(), button, modifiers);
        } else {
            return false;
        }
        return true;
    }

    std::istringstream lines_;
    // Lines read so far, and looks in a row that found no active frame.
    int number_ = 0, waited_ = 0;
};

}  // namespace

void StartScript(const std::string& path) {
    static std::unique_ptr<Script> script;
    const std::optional<std::string> text = base::ReadWholeFile(path);
    if (!text) {
        std::fprintf(stderr, "script %s cannot be read\n", path.c_str());
        std::_Exit(3);
    }
    // Nothing runs yet: the first line comes from a timer, once the program's message loop is
    // going.
    script = std::make_unique<Script>(*text);
}

}  // namespace desktop::testing
