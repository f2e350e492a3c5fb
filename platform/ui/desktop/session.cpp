#include "platform/ui/program.h"

#include <fcntl.h>
#include <unistd.h>

#include <QApplication>
#include <QDir>
#include <QFileInfo>
#include <QMouseEvent>
#include <QPointer>
#include <QSessionManager>
#include <QSocketNotifier>
#include <QStandardPaths>
#include <QTimer>
#include <QUrl>
#include <QWindow>
#include <algorithm>
#include <array>
#include <cerrno>
#include <clocale>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <string_view>
#include <tuple>
#include <utility>

#include "platform/base/text.h"
#include "platform/ui/controls/style.h"
#include "platform/ui/screen.h"
#include "platform/ui/windows/held_input.h"
#include "platform/ui/windows/input.h"
#include "platform/ui/windows/message_loop.h"
#include "platform/ui/windows/modal.h"
#include "platform/ui/windows/open_popup.h"
#include "platform/ui/windows/window_object.h"

namespace desktop {

void RegisterControls();
void RegisterPaintedBoxes();

namespace {

bool hasAgreedToEnd = false;  // the user has answered all questions, and logs off

Window* ShownIn(const QObject* frame) {
    for (Window* window : TopLevelWindows()) {
        if (window->widget && window->widget->windowHandle() == frame) return window;
    }
    return nullptr;
}

class Application final : public QApplication {
  public:
    using QApplication::QApplication;

    bool notify(QObject* receiver, QEvent* event) override {
        bool isHandled = true;
        Outlive([&] { isHandled = Notify(receiver, event); });
        return isHandled;
    }

  protected:
    // The session manager ends the program once all have agreed, and Qt would close the windows one by one.
    bool event(QEvent* event) override {
        if (event->type() != QEvent::Quit || !std::exchange(hasAgreedToEnd, false)) return QApplication::event(event);
        std::vector<HWND> windows;
        for (const Window* window : TopLevelWindows()) {
            if (!window->parent) windows.push_back(window->handle);
        }
        for (const HWND window : windows) SendMessageW(window, WM_ENDSESSION, TRUE, 0);
        event->accept();
        return true;
    }

  private:
    bool Notify(QObject* receiver, QEvent* event) {
        if (event->type() == QEvent::Show && !event->spontaneous() && receiver->isWidgetType()) {
            if (auto* window = static_cast<QWidget*>(receiver); window->isWindow()) Input().WindowComes(window);
        }
        if (event->type() == QEvent::InputMethod && Input().Takes(focusWindow(), event)) return true;
        if (!receiver->isWindowType() || !(event->isInputEvent() || IsFrameEvent(event->type()))) {
            const bool isHandled = QApplication::notify(receiver, event);
            if (event->type() == QEvent::Expose) Input().WindowIsPainted(receiver);
            return isHandled;
        }
        if (Input().Takes(receiver, event)) return true;
        const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease ||
                           event->type() == QEvent::ShortcutOverride;
        // With the key that has the desktop's name on it, all others are for that.
        const bool isForDesktop = isKey && static_cast<QKeyEvent&>(*event).modifiers() & Qt::MetaModifier;
        if (isKey && (IsHeldFromBefore(static_cast<QKeyEvent&>(*event), receiver) || isForDesktop)) {
            event->accept();
            return true;
        }
        const InputTurn turn(*event);
        if (event->isInputEvent()) RememberInput(static_cast<QInputEvent&>(*event));
        Window* window = ShownIn(receiver);
        if (!window || window->enabled) {
            const bool isMouse = event->type() == QEvent::MouseMove || event->type() == QEvent::MouseButtonPress ||
                                 event->type() == QEvent::MouseButtonDblClick;
            const bool isFree = window && isMouse && !activePopupWidget();
            return (isFree && TakeAtEdge(window, static_cast<QMouseEvent&>(*event))) || Deliver(receiver, event);
        }
        event->ignore();
        return true;
    }

    bool Deliver(QObject* receiver, QEvent* event) {
        if (event->type() == QEvent::Wheel && ScrollBesidePopup(static_cast<QWheelEvent&>(*event))) return true;
        const PressBesidePopup press(*event);
        return QApplication::notify(receiver, event);
    }
    static bool IsFrameEvent(QEvent::Type type) {
        return type == QEvent::Close || type == QEvent::DragEnter || type == QEvent::Drop;
    }
};

// Pixels are physical ones, whatever the user's settings say to other programs. Programs that are started from here get
// the variables as they were.
class PhysicalPixels {
  public:
    PhysicalPixels() {
        for (size_t i = 0; i < kNames.size(); ++i) {
            const char* value = std::getenv(kNames[i]);
            if (value) before_[i] = value;
            was_[i] = value != nullptr;
            unsetenv(kNames[i]);
        }
        setenv("QT_ENABLE_HIGHDPI_SCALING", "0", 1);
    }
    ~PhysicalPixels() {
        for (size_t i = 0; i < kNames.size(); ++i) {
            was_[i] ? setenv(kNames[i], before_[i].c_str(), 1) : unsetenv(kNames[i]);
        }
    }

  private:
    static constexpr std::array<const char*, 4> kNames = {"QT_ENABLE_HIGHDPI_SCALING", "QT_SCALE_FACTOR",
                                                          "QT_SCREEN_SCALE_FACTORS", "QT_AUTO_SCREEN_SCALE_FACTOR"};
    std::array<std::string, kNames.size()> before_;
    std::array<bool, kNames.size()> was_{};
};

bool Has(const char* variable) {
    const char* value = std::getenv(variable);
    return value && *value;
}

// Without a display Qt complains about each thing that its stand-in for one leaves out.
void QuietWithoutDisplay() {
    static QtMessageHandler before;
    before = qInstallMessageHandler([](QtMsgType type, const QMessageLogContext& context, const QString& text) {
        if (!text.startsWith("This plugin does not support")) before(type, context, text);
    });
}

// Without a display Qt ends the process with a core dump, and with several lines of its own.
class EndWithoutDisplay {
  public:
    explicit EndWithoutDisplay(const char* program) {
        name = program;
        before = qInstallMessageHandler([](QtMsgType type, const QMessageLogContext& context, const QString& text) {
            if (type != QtFatalMsg)
                return void(said.emplace_back(type, context.category ? context.category : "", text));
            std::fprintf(stderr, "%s: no display to show a window on\n", name);
            std::_Exit(EXIT_FAILURE);
        });
    }
    ~EndWithoutDisplay() {
        qInstallMessageHandler(before);
        for (const auto& [type, category, text] : std::exchange(said, {}))
            before(type, QMessageLogContext(nullptr, 0, nullptr, category.constData()), text);
    }
    EndWithoutDisplay(const EndWithoutDisplay&) = delete;
    EndWithoutDisplay& operator=(const EndWithoutDisplay&) = delete;

  private:
    static inline const char* name;
    static inline QtMessageHandler before;
    static inline std::vector<std::tuple<QtMsgType, QByteArray, QString>> said;
};

// Logging out and shutting down mostly come as signals. The program then ends as by its close button, with its
// questions: first goes what is open over its windows, then they are closed.
class EndOnSignals {
  public:
    EndOnSignals() {
        if (pipe2(pipe_, O_CLOEXEC | O_NONBLOCK) != 0) return;
        notifier_ = std::make_unique<QSocketNotifier>(pipe_[0], QSocketNotifier::Read);
        QObject::connect(notifier_.get(), &QSocketNotifier::activated, &step_, [this] {
            char numbers[16];
            while (read(pipe_[0], numbers, sizeof numbers) > 0) {
            }
            if (!isAsking_) step_.start(0);
        });
        QObject::connect(&step_, &QTimer::timeout, &step_, [this] { Step(); });
        for (size_t i = 0; i < kSignals.size(); ++i) {
            struct sigaction action {};
            action.sa_handler = [](int number) {
                const int error = errno;
                const char byte = static_cast<char>(number);
                [[maybe_unused]] const ssize_t written = write(pipe_[1], &byte, 1);
                errno = error;
            };
            action.sa_flags = SA_RESTART;
            sigaction(kSignals[i], nullptr, &before_[i]);
            if (before_[i].sa_handler != SIG_IGN) sigaction(kSignals[i], &action, nullptr);  // as nohup wants it
        }
    }
    ~EndOnSignals() {
        if (!notifier_) return;
        for (size_t i = 0; i < kSignals.size(); ++i) sigaction(kSignals[i], &before_[i], nullptr);
        for (const int end : pipe_) close(end);
    }
    EndOnSignals(const EndOnSignals&) = delete;
    EndOnSignals& operator=(const EndOnSignals&) = delete;

  private:
    static constexpr std::array kSignals = {SIGTERM, SIGHUP, SIGINT};
    static constexpr int kMillisecondsBetween = 50;

    // Menus, dialogs and questions are given up as with Esc, the innermost first.
    static bool CloseWhatIsOpen() {
        QWidget* open = QApplication::activePopupWidget();
        if (!open) open = Input().ModalDialog();
        if (open) {
            open->close();
            return true;
        }
        const std::vector<Window*> windows = TopLevelWindows();
        const auto dialog = std::find_if(windows.rbegin(), windows.rend(), [](const Window* window) {
            return window->parent && window->visible && window->enabled && !window->parent->Root()->enabled;
        });
        if (dialog == windows.rend()) return false;
        PostMessageW((*dialog)->handle, WM_CLOSE, 0, 0);
        return true;
    }

    void Step() {
        step_.start(kMillisecondsBetween);
        if (CloseWhatIsOpen()) return;
        step_.stop();
        isAsking_ = true;
        std::vector<HWND> windows;
        for (const Window* window : TopLevelWindows()) {
            if (!window->parent) windows.push_back(window->handle);
        }
        for (const HWND window : windows) SendMessageW(window, WM_CLOSE, 0, 0);
        isAsking_ = false;
    }

    static inline int pipe_[2] = {-1, -1};
    std::unique_ptr<QSocketNotifier> notifier_;
    QTimer step_;
    std::array<struct sigaction, kSignals.size()> before_{};
    bool isAsking_ = false;
};

// File managers pass some files as file:///home/ann/a%20b.pdf.
std::u16string PathOrWord(const char* argument) {
    const QUrl url = QUrl::fromEncoded(argument);
    if (!url.isLocalFile()) return base::DecodePath(argument);
    return base::DecodePath(QByteArray::fromPercentEncoding(url.path(QUrl::FullyEncoded).toLatin1()).toStdString());
}

struct Running {
    int argc;
    std::unique_ptr<Application> application;
    std::unique_ptr<MessageLoop> loop;
    std::unique_ptr<EndOnSignals> endOnSignals = nullptr;
};
std::unique_ptr<Running> running;
std::vector<std::u16string> arguments;

// Of Qt's own options the program has one: by it, a session manager starts again what was open when the user logged
// off. It comes with the number of that session.
std::vector<char*> TakeOptionsForQt(int argc, char** argv) {
    std::vector<char*> options;
    for (int i = 0; i < argc; ++i) {
        const bool isSession = i > 0 && i + 1 < argc && std::string_view(argv[i]) == "-session";
        if (i == 0 || isSession) options.push_back(argv[i]);
        if (isSession)
            options.push_back(argv[++i]);
        else
            arguments.push_back(PathOrWord(argv[i]));
    }
    return options;
}

std::function<void(std::exception_ptr)> onFailure;
Colours colours;

// When the display's server ends, Qt calls exit() in the middle of its work. What is static would then be destroyed
// under windows and threads that still use it. The thread's own objects go before that, and this one ends the process.
struct EndWithDisplay {
    ~EndWithDisplay() {
        if (!running) return;
        std::fflush(nullptr);
        std::_Exit(EXIT_FAILURE);
    }
    void Begin() const {}  // it is made when it is first used
};
thread_local const EndWithDisplay endWithDisplay;

// The user logs off: whoever answers FALSE keeps the session. The session manager would soon end a program that it does
// not know to be asking questions.
void AskToEnd(QSessionManager& manager) {
    manager.allowsInteraction();
    const std::vector<Window*> windows = TopLevelWindows();
    for (Window* window : windows) {
        if (!window->parent && !Send(window, WM_QUERYENDSESSION)) return manager.cancel();
    }
    hasAgreedToEnd = true;
    manager.release();
}

}  // namespace

Session::Session(int argc, char** argv) {
    StartupId();
    std::signal(SIGXFSZ, SIG_IGN);  // a file that grows beyond the user's limit is a failed write like any other
    static std::vector<char*> options = TakeOptionsForQt(argc, argv);  // Qt goes on using them
    if (!Has("QT_QPA_PLATFORM")) {
        if (!Has("DISPLAY") && !Has("WAYLAND_DISPLAY")) {
            std::fprintf(stderr, "%s: no display to show a window on\n", argc > 0 ? argv[0] : "");
            std::exit(1);
        }
        // Windows have to know their place on the screen, which only X tells, also beside Wayland.
        if (Has("DISPLAY")) setenv("QT_QPA_PLATFORM", "xcb", 1);
    }
    {
        const PhysicalPixels pixels;
        const EndWithoutDisplay ending(argc > 0 ? argv[0] : "");
        running.reset(new Running{static_cast<int>(options.size()), nullptr, nullptr});
        options.push_back(nullptr);
        running->application = std::make_unique<Application>(running->argc, options.data());
    }
    endWithDisplay.Begin();
    // Qt has taken over the user's locale. Libraries that read and write numbers for files must not see it.
    std::setlocale(LC_NUMERIC, "C");
    if (QGuiApplication::platformName() == "offscreen") QuietWithoutDisplay();
    QApplication::setQuitOnLastWindowClosed(false);
    running->loop = std::make_unique<MessageLoop>();
    WatchScreens();
    QApplication::setStyle(NewStyle());
    QApplication::setFont(InterfaceFont(ScreenDpi()));
    SetColours(colours);
    RegisterControls();
    RegisterPaintedBoxes();
    running->endOnSignals = std::make_unique<EndOnSignals>();
    QObject::connect(qApp, &QGuiApplication::focusWindowChanged, [](QWindow* frame) { Input().KeyboardIsIn(frame); });
    QObject::connect(qApp, &QGuiApplication::commitDataRequest, qApp, AskToEnd, Qt::DirectConnection);
}

Session::~Session() {
    while (!TopLevelWindows().empty()) DestroyWindow(TopLevelWindows().back()->handle);
    ClearGraves();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    running.reset();
}

void SetFailureHandler(std::function<void(std::exception_ptr)> handler) {
    onFailure = std::move(handler);
}

void HandleFailure() {
    if (!onFailure) throw;
    onFailure(std::current_exception());
}

std::vector<HWND> EnabledWindows() {
    std::vector<HWND> windows;
    for (const Window* window : TopLevelWindows()) {
        if (window->enabled) windows.push_back(window->handle);
    }
    return windows;
}

std::u16string DocumentsFolder() {
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    return ToText(QFileInfo(folder).isDir() ? folder : QDir::homePath());
}

std::vector<std::u16string> Arguments() {
    return arguments;
}

Colours DefaultColours(bool dark) {
    if (!dark) return {};
    Colours result;
    result.dark = true;
    result.face = RGB(0x20, 0x20, 0x24);
    result.field = RGB(0x2C, 0x2C, 0x32);
    result.text = RGB(0xEC, 0xEC, 0xF0);
    result.secondaryText = RGB(0x8E, 0x8E, 0x98);
    result.border = RGB(0x4A, 0x4A, 0x52);
    result.hover = RGB(0x3A, 0x34, 0x54);
    result.pressed = RGB(0x4A, 0x40, 0x6E);
    result.accent = RGB(0x8B, 0x5C, 0xF6);
    return result;
}

const Colours& CurrentColours() {
    return colours;
}

void SetColours(const Colours& wanted) {
    colours = wanted;
    UpdateSystemBrushes();
    if (running) UseColours(wanted);
}

}  // namespace desktop
