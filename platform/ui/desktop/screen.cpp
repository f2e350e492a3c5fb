// Monitors, resolution and the measures of the desktop.

#include "platform/ui/screen.h"

#include <QApplication>
#include <QScreen>
#include <QTimer>
#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "platform/ui/windows/window_object.h"

namespace desktop {
namespace {

// Fits windows to the desktop's resolution and monitors, and answers the Windows calls about
// monitors and measures from Qt's screens. One resolution holds for all windows: givenDpi, or what
// the desktop tells while that is zero. When it changes, ResolutionChanged() rescales the windows;
// when monitors change, ScreensChanged() waits a little and then fetches those that are out of
// sight. WatchScreens() sets knownDpi, the divisor of the first scaling, so it has to run before
// that.
int givenDpi = 0;
int knownDpi = 0;  // what the windows were told last

// Desktops tell their scale by the resolution, by a variable for Qt, or in both ways.
int DesktopDpi() {
    // The larger one counts, not the product: a desktop that tells 144 as well as a factor of 1.5
    // means 144 once. Without the variable the second value is 0 and loses.
    const double told = std::max(QApplication::primaryScreen()->logicalDotsPerInch(),
                                 96 * qEnvironmentVariable("QT_SCALE_FACTOR").toDouble());
    return std::max(48, static_cast<int>(std::lround(told)));
}

// A window that was too large for the screen after a change: the next one begins with what it should have been, unless
// the user has placed it since.
struct FittedWindow {
    // At twice the resolution a window 1000 wide wishes for 2000 and is shown with 1920 on a
    // screen of that width. On the way back, half of the wish gives 1000 again, where half of what
    // is shown would give 960.
    RECT wished, shown;
};
std::map<HWND, FittedWindow> fittedWindows;

void ResolutionChanged() {
    // The new value is stored before any window hears of it, so a repeated signal for the same
    // resolution ends at the next line.
    const int dpi = ScreenDpi(), before = std::exchange(knownDpi, dpi);
    if (dpi == before) return;
    QApplication::setFont(InterfaceFont(dpi));
    const std::vector<Window*> windows = TopLevelWindows();
    // A window may destroy others while it handles the message, so handles are kept and looked up
    // again, not pointers.
    std::vector<HWND> handles;
    for (Window* window : windows) handles.push_back(window->handle);
    // Only fittings from the change just before this one count; the map starts empty for the new
    // ones.
    const std::map<HWND, FittedWindow> fitted = std::exchange(fittedWindows, {});
    for (HWND handle : handles) {
        Window* window = Find(handle);
        if (!window) continue;
        RECT suggested;
        GetWindowRect(handle, &suggested);
        if (!(window->widget->windowState() & (Qt::WindowMaximized | Qt::WindowFullScreen))) {
            const auto known = fitted.find(handle);
            if (known != fitted.end() && EqualRect(&suggested, &known->second.shown)) suggested = known->second.wished;
            // The top left corner stays and the size grows: from 96 to 144, a width of 800 becomes
            // 1200.
            suggested.right = suggested.left + MulDiv(suggested.right - suggested.left, dpi, before);
            suggested.bottom = suggested.top + MulDiv(suggested.bottom - suggested.top, dpi, before);
            const RECT wished = suggested;
            FitIntoWorkArea(&suggested);
            if (!EqualRect(&wished, &suggested)) fittedWindows[handle] = {wished, suggested};
        }
        Send(window, WM_DPICHANGED, MAKEWPARAM(dpi, dpi), reinterpret_cast<LPARAM>(&suggested));
    }
}

int64_t AreaOf(const QRect& rect) {
    return rect.isEmpty() ? 0 : int64_t{rect.width()} * rect.height();
}

// The parts on all monitors are added up, so a window that lies half on each of two is seen.
// Exactly half is enough, and an empty frame counts as seen.
bool IsMostlySeen(const QRect& frame) {
    int64_t seen = 0;
    for (const QScreen* screen : QApplication::screens()) seen += AreaOf(screen->geometry() & frame);
    return 2 * seen >= AreaOf(frame);
}

// Few window managers bring back a window whose monitor is gone.
void FetchLostWindows() {
    std::vector<HWND> lost;
    for (const Window* window : TopLevelWindows()) {
        const QWidget& widget = *window->widget;
        const bool isPlaced =
            !(widget.windowState() & (Qt::WindowMaximized | Qt::WindowFullScreen | Qt::WindowMinimized));
        if (widget.isVisible() && isPlaced && !IsMostlySeen(widget.frameGeometry())) lost.push_back(window->handle);
    }
    for (const HWND handle : lost) {
        if (Window* window = Find(handle)) BringIntoWorkArea(window);
    }
}

// Several of these come for one monitor, and the window manager has its turn first.
void ScreensChanged() {
    constexpr int kMilliseconds = 500;
    static int changes = 0;
    // Each timer keeps the number of its own change, and only the last one still finds it current.
    // Changes at 0, 100 and 200 ms lead to one search, at 700 ms.
    QTimer::singleShot(kMilliseconds, qApp, [change = ++changes] {
        if (change == changes) FetchLostWindows();
    });
}

}  // namespace

int ScreenDpi() {
    return givenDpi ? givenDpi : DesktopDpi();
}

void SetScreenDpi(int dpi) {
    givenDpi = dpi;
    ResolutionChanged();
}

void WatchScreens() {
    knownDpi = ScreenDpi();
    const auto watch = [](QScreen* screen) {
        QObject::connect(screen, &QScreen::logicalDotsPerInchChanged, qApp, ResolutionChanged);
        QObject::connect(screen, &QScreen::geometryChanged, qApp, ScreensChanged);
    };
    for (QScreen* screen : QApplication::screens()) watch(screen);
    QObject::connect(qApp, &QApplication::screenAdded, qApp, watch);
    QObject::connect(qApp, &QApplication::screenRemoved, qApp, ScreensChanged);
    // DesktopDpi() asks the primary screen alone, so another primary screen can mean another
    // resolution.
    QObject::connect(qApp, &QApplication::primaryScreenChanged, qApp, ResolutionChanged);
}

}  // namespace desktop

using namespace desktop;

UINT GetDpiForWindow(HWND) {
    return static_cast<UINT>(ScreenDpi());
}

namespace {

// The handle is the address of Qt's screen, and is valid only as long as Qt keeps that screen.
HMONITOR Monitor(QScreen* screen) {
    return reinterpret_cast<HMONITOR>(screen);
}

HMONITOR NearestTo(const QRect& rect, DWORD otherwise) {
    QScreen* best = nullptr;
    int64_t most = 0;
    for (QScreen* screen : QApplication::screens()) {
        const QRect shared = screen->geometry() & rect;
        const int64_t area = int64_t{shared.width()} * shared.height();
        // Screens that share nothing with the rectangle are never chosen, and of equals the first
        // wins.
        if (area > most) {
            most = area;
            best = screen;
        }
    }
    if (best || otherwise == MONITOR_DEFAULTTONULL) return Monitor(best);
    // A rectangle without area overlaps no screen, but its centre may still lie on one.
    QScreen* nearest = otherwise == MONITOR_DEFAULTTONEAREST ? QApplication::screenAt(rect.center()) : nullptr;
    return Monitor(nearest ? nearest : QApplication::primaryScreen());
}

}  // namespace

HMONITOR MonitorFromWindow(HWND handle, DWORD otherwise) {
    Window* window = Find(handle);
    return NearestTo(window ? window->Root()->widget->frameGeometry() : QRect(), otherwise);
}

HMONITOR MonitorFromRect(const RECT* rect, DWORD otherwise) {
    return NearestTo(ToQRect(*rect), otherwise);
}

HMONITOR MonitorFromPoint(POINT point, DWORD otherwise) {
    // One pixel of size gives the point an area to share with a screen.
    return NearestTo(QRect(point.x, point.y, 1, 1), otherwise);
}

void FitIntoWorkArea(RECT* rect) {
    const auto* screen = reinterpret_cast<QScreen*>(MonitorFromRect(rect, MONITOR_DEFAULTTONEAREST));
    const QRect work = screen->availableGeometry();
    QRect place = ToQRect(*rect);
    // The size is limited first, because clamp needs a lower bound that is not above the upper
    // one. QRect's right edge is the last pixel inside, hence the 1: in a work area from 0 to
    // 1919, a width of 800 allows a left edge up to 1120.
    place.setSize(place.size().boundedTo(work.size()));
    place.moveLeft(std::clamp(place.left(), work.left(), work.right() + 1 - place.width()));
    place.moveTop(std::clamp(place.top(), work.top(), work.bottom() + 1 - place.height()));
    *rect = ToRect(place);
}

BOOL GetMonitorInfoW(HMONITOR monitor, MONITORINFO* info) {
    auto* screen = reinterpret_cast<QScreen*>(monitor);
    // The handle is only compared until it is found in the list, so one of a removed monitor gives
    // FALSE without being followed.
    if (!QApplication::screens().contains(screen)) return FALSE;
    info->rcMonitor = ToRect(screen->geometry());
    info->rcWork = ToRect(screen->availableGeometry());
    info->dwFlags = screen == QApplication::primaryScreen();
    return TRUE;
}

int GetSystemMetrics(int index) {
    switch (index) {
        case SM_CXSCREEN:
            return QApplication::primaryScreen()->size().width();
        case SM_CYSCREEN:
            return QApplication::primaryScreen()->size().height();
    }
    struct Metric {
        int index, at96;
    };
    static constexpr Metric kMetrics[] = {
        {SM_CXVSCROLL, 14},  {SM_CYHSCROLL, 14},  {SM_CYCAPTION, 24},  {SM_CXBORDER, 1},
        {SM_CYBORDER, 1},    {SM_CXCURSOR, 32},   {SM_CYCURSOR, 32},   {SM_CXSIZEFRAME, 3},
        {SM_CYSIZEFRAME, 3}, {SM_CXDOUBLECLK, 5}, {SM_CYDOUBLECLK, 5}, {SM_CXSMICON, 16},
        {SM_CYSMICON, 16},   {SM_CXDRAG, 4},      {SM_CYDRAG, 4},      {SM_CXPADDEDBORDER, 3}};
    for (const Metric& metric : kMetrics) {
        // At 144, a small icon of 16 becomes 24. The screen's size above is in pixels already and
        // is not scaled.
        if (metric.index == index) return MulDiv(metric.at96, ScreenDpi(), 96);
    }
    return 0;
}

// The action decides what value has to point to: a UINT for the wheel, a RECT for the work area.
// Other actions leave it untouched.
BOOL SystemParametersInfoW(UINT action, UINT, void* value, UINT) {
    switch (action) {
        case SPI_GETWHEELSCROLLLINES:
            *static_cast<UINT*>(value) = static_cast<UINT>(QApplication::wheelScrollLines());
            return TRUE;
        case SPI_GETWORKAREA:
            *static_cast<RECT*>(value) = ToRect(QApplication::primaryScreen()->availableGeometry());
            return TRUE;
    }
    return FALSE;
}
