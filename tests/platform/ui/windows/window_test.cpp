/*
 * Checks windows against the rules of Win32: the order of creation and destruction, geometry,
 * frames, the rank of messages, timers, subclasses and changes of scale. A TestWindow takes
 * handlers at construction or later through its map `on`, and tells afterwards through Count, Last
 * and Order what arrived. Handlers for messages of the creation itself have to go to the
 * constructor. Where a change may come late, the tests pump the message loop before they look,
 * often until a condition holds.
 */
#include <gtest/gtest.h>

#include <map>
#include <thread>

#include "test_window.h"

using namespace desktop::testing;
using Messages = std::vector<UINT>;

// Follows a parent and its child through one DestroyWindow of the parent. WM_DESTROY reaches the
// parent while the child is still a window, WM_NCDESTROY when the child is gone. The child's own
// two messages are collected in `children`, which is declared outside the block so that it
// outlives both windows.
TEST(Window, LifeInOrder) {
    Messages children;
    HWND handle;
    {
        TestWindow parent;
        // Makes a handler for one message. The message is copied, since the parameter ends when
        // note returns; the list is shared.
        auto note = [&](UINT message) {
            return [&children, message](WPARAM, LPARAM) {
                children.push_back(message);
                return LRESULT{0};
            };
        };
        TestWindow child(WS_CHILD | WS_VISIBLE, &parent, {10, 20, 110, 70},
                         {{WM_DESTROY, note(WM_DESTROY)}, {WM_NCDESTROY, note(WM_NCDESTROY)}});
        EXPECT_EQ(parent.Order({WM_NCCREATE, WM_CREATE, WM_SIZE}), (Messages{WM_NCCREATE, WM_CREATE, WM_SIZE}));
        // The rectangle holds edges, not sizes: 110 - 10 = 100 wide and 70 - 20 = 50 high, with
        // the width in the low word.
        EXPECT_EQ(child.Last(WM_SIZE).lParam, MAKELPARAM(100, 50));
        handle = child.window;

        parent.on[WM_DESTROY] = [&](WPARAM, LPARAM) {
            EXPECT_TRUE(IsWindow(child.window)) << "children live until after WM_DESTROY of their parent";
            return 0;
        };
        parent.on[WM_NCDESTROY] = [&](WPARAM, LPARAM) {
            EXPECT_FALSE(IsWindow(child.window));
            return 0;
        };
        DestroyWindow(parent.window);
        EXPECT_EQ(children, (Messages{WM_DESTROY, WM_NCDESTROY}));
    }
    EXPECT_FALSE(IsWindow(handle));
    EXPECT_EQ(SendMessageW(handle, WM_GETTEXTLENGTH, 0, 0), 0) << "a handle of the past is harmless";
}

// A WM_CREATE that returns -1 makes the creation fail, so the handle is null, yet the window lived
// far enough to get its two last messages. The handler has to come with the constructor, as
// WM_CREATE is sent within it.
TEST(Window, CreationCanBeRefused) {
    TestWindow window(WS_OVERLAPPEDWINDOW, nullptr, {0, 0, 10, 10}, {{WM_CREATE, [](WPARAM, LPARAM) { return -1; }}});
    EXPECT_EQ(window.window, nullptr);
    EXPECT_EQ(window.Order({WM_DESTROY, WM_NCDESTROY}), (Messages{WM_DESTROY, WM_NCDESTROY}));
}

// A child's place counts from the client area of its parent, so the offsets of child and inner add
// up. inner is 25 - 5 = 20 wide, and a border of 1 on both sides leaves 18 for its client area.
TEST(Window, PlacesItsChildren) {
    TestWindow parent;
    TestWindow child(WS_CHILD | WS_VISIBLE, &parent, {30, 40, 130, 90});
    TestWindow inner(WS_CHILD | WS_VISIBLE | WS_BORDER, &child, {5, 5, 25, 25});
    POINT point{0, 0};
    MapWindowPoints(inner.window, parent.window, &point, 1);
    EXPECT_EQ(point.x, 30 + 5 + 1) << "the border is not client area";
    RECT client;
    GetClientRect(inner.window, &client);
    EXPECT_EQ(client.right, 18);

    // A hidden window hears of its new size too, once.
    ShowWindow(child.window, SW_HIDE);
    // inner still has its own WS_VISIBLE, but a window counts as visible only if its ancestors are
    // too.
    EXPECT_FALSE(IsWindowVisible(inner.window));
    // Forgets the WM_SIZE of the creation, so that the count below holds only what the move and
    // the showing bring.
    child.seen.clear();
    MoveWindow(child.window, 0, 0, 60, 30, TRUE);
    Pump();
    ShowWindow(child.window, SW_SHOWNOACTIVATE);
    Pump();
    EXPECT_EQ(child.Count(WM_SIZE), 1u);
    EXPECT_EQ(child.Last(WM_SIZE).lParam, MAKELPARAM(60, 30));
}

TEST(Window, StateAndPlacementSurviveMaximising) {
    TestWindow window(WS_OVERLAPPEDWINDOW | WS_VISIBLE, nullptr, {50, 60, 450, 360});
    WINDOWPLACEMENT before, after;
    GetWindowPlacement(window.window, &before);
    EXPECT_EQ(before.rcNormalPosition.right - before.rcNormalPosition.left, 400);
    ShowWindow(window.window, SW_SHOWMAXIMIZED);
    Pump();
    EXPECT_TRUE(IsZoomed(window.window));
    EXPECT_EQ(window.Last(WM_SIZE).wParam, SIZE_MAXIMIZED);
    GetWindowPlacement(window.window, &after);
    // rcNormalPosition is the place to return to, so it must not take on the size of the maximised
    // window.
    EXPECT_TRUE(EqualRect(&before.rcNormalPosition, &after.rcNormalPosition));
    EXPECT_EQ(after.showCmd, static_cast<UINT>(SW_SHOWMAXIMIZED));
}

// As the reader does it: the caption taken away, the whole monitor covered, then everything set back.
TEST(Window, FullScreenAndBack) {
    TestWindow window(WS_OVERLAPPEDWINDOW | WS_VISIBLE, nullptr, {50, 60, 450, 360});
    WINDOWPLACEMENT placement;
    GetWindowPlacement(window.window, &placement);
    // Style and placement are read before anything changes; both are needed for the way back.
    const LONG_PTR style = GetWindowLongPtrW(window.window, GWL_STYLE);
    MONITORINFO monitor;
    GetMonitorInfoW(MonitorFromWindow(window.window, MONITOR_DEFAULTTONEAREST), &monitor);
    const RECT& all = monitor.rcMonitor;
    SetWindowLongPtrW(window.window, GWL_STYLE,
                      (style & ~LONG_PTR{WS_CAPTION | WS_THICKFRAME | WS_SYSMENU | WS_MINIMIZEBOX | WS_MAXIMIZEBOX}) |
                          WS_POPUP | WS_VISIBLE);
    // SWP_FRAMECHANGED makes the new style count for the frame; setting GWL_STYLE alone does not
    // have the frame worked out again.
    SetWindowPos(window.window, HWND_TOP, all.left, all.top, all.right - all.left, all.bottom - all.top,
                 SWP_NOOWNERZORDER | SWP_FRAMECHANGED);
    // Waits for a client size instead of reading it at once, as a window manager may resize the
    // window later. Gives false if the size does not come in time.
    auto comesToBe = [&](int width, int height) {
        return PumpUntil([&] {
            RECT client;
            GetClientRect(window.window, &client);
            return client.right == width && client.bottom == height;
        });
    };
    EXPECT_TRUE(comesToBe(all.right - all.left, all.bottom - all.top));

    // The style goes back first, so that the placement is applied to a window that has its frame
    // again. The SetWindowPos after it moves and sizes nothing and is there for the frame. The
    // size awaited is that of the start: 450 - 50 by 360 - 60.
    SetWindowLongPtrW(window.window, GWL_STYLE, style);
    SetWindowPlacement(window.window, &placement);
    SetWindowPos(window.window, nullptr, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_FRAMECHANGED);
    EXPECT_TRUE(comesToBe(400, 300));
    EXPECT_TRUE(IsWindowVisible(window.window));
}

TEST(Window, CustomFrameIsAllClientAreaAndHitTested) {
    TestWindow window(
        WS_OVERLAPPEDWINDOW, nullptr, {0, 0, 400, 300},
        {{WM_NCCALCSIZE, [](WPARAM, LPARAM) { return 0; }}, {WM_NCHITTEST, [&](WPARAM, LPARAM place) {
                                                                 // The place comes in screen coordinates, and these
                                                                 // macros keep the sign, so a monitor left of the
                                                                 // first one works too. The top 40 rows of the window
                                                                 // count as a close button, the rest as client area.
                                                                 POINT point{GET_X_LPARAM(place), GET_Y_LPARAM(place)};
                                                                 ScreenToClient(window.window, &point);
                                                                 return point.y < 40 ? HTCLOSE : HTCLIENT;
                                                             }}});
    // Has WM_NCCALCSIZE sent again; with 0 as the answer the client area takes up the whole
    // window.
    SetWindowPos(window.window, nullptr, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_FRAMECHANGED);
    ShowWindow(window.window, SW_SHOW);
    EXPECT_TRUE(PumpUntil([&] { return GetActiveWindow() == window.window; }));
    RECT outer;
    GetWindowRect(window.window, &outer);
    EXPECT_EQ(outer.right - outer.left, 400);
    EXPECT_EQ(outer.bottom - outer.top, 300);

    // Row 20 lies within the top 40, so the click arrives as two non-client messages with the hit
    // code in wParam, and not as WM_LBUTTONDOWN.
    Click(window.window, 100, 20);
    EXPECT_EQ(window.Last(WM_NCLBUTTONDOWN).wParam, static_cast<WPARAM>(HTCLOSE));
    EXPECT_EQ(window.Last(WM_NCLBUTTONUP).wParam, static_cast<WPARAM>(HTCLOSE));
    EXPECT_EQ(window.Count(WM_LBUTTONDOWN), 0u);
    // Row 200 is client area: the pointer has to leave the frame before it moves inside.
    MoveMouse(window.window, 100, 200);
    EXPECT_EQ(window.Order({WM_NCMOUSELEAVE, WM_MOUSEMOVE}), (Messages{WM_NCMOUSELEAVE, WM_MOUSEMOVE}));
}

// As a scroll bar does that lies at the right of the pages.
TEST(Window, ItsEdgeIsItsOwnAlsoWhereAControlReachesIt) {
    TestWindow window(WS_OVERLAPPEDWINDOW, nullptr, {0, 0, 400, 300},
                      {{WM_NCCALCSIZE, [](WPARAM, LPARAM) { return 0; }}, {WM_NCHITTEST, [&](WPARAM, LPARAM place) {
                                                                               // Only x decides, so y is left at 0. Columns 394 to
                                                                               // 399 are the edge for resizing.
                                                                               POINT point{GET_X_LPARAM(place), 0};
                                                                               ScreenToClient(window.window, &point);
                                                                               return point.x >= 394 ? HTRIGHT
                                                                                                     : HTCLIENT;
                                                                           }}});
    SetWindowPos(window.window, nullptr, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_FRAMECHANGED);
    // Covers columns 380 to 399 and so also the six of the edge. The click at 399 has to go to the
    // parent as HTRIGHT, the one at 385 to this child.
    const TestWindow child(WS_CHILD | WS_VISIBLE, &window, {380, 0, 400, 300});
    ShowWindow(window.window, SW_SHOW);
    EXPECT_TRUE(PumpUntil([&] { return GetActiveWindow() == window.window; }));
    Click(window.window, 399, 150);
    EXPECT_EQ(window.Last(WM_NCLBUTTONDOWN).wParam, static_cast<WPARAM>(HTRIGHT));
    EXPECT_EQ(child.Count(WM_LBUTTONDOWN), 0u);
    Click(window.window, 385, 150);
    EXPECT_EQ(child.Count(WM_LBUTTONDOWN), 1u);
}

TEST(Window, AsksForItsLeastSize) {
    TestWindow window(WS_OVERLAPPEDWINDOW | WS_VISIBLE, nullptr, {0, 0, 400, 300},
                      {{WM_GETMINMAXINFO, [](WPARAM, LPARAM info) {
                            reinterpret_cast<MINMAXINFO*>(info)->ptMinTrackSize = {320, 240};
                            return 0;
                        }}});
    // 100 by 100 is below the least size that the handler gives, so the window has to end at 320
    // by 240.
    SetWindowPos(window.window, nullptr, 0, 0, 100, 100, SWP_NOMOVE | SWP_NOZORDER);
    Pump();
    RECT client;
    GetClientRect(window.window, &client);
    EXPECT_EQ(client.right, 320);
    EXPECT_EQ(client.bottom, 240);

    // One that grows by that in the lower right corner of the screen stays wholly on it.
    MONITORINFO monitor;
    GetMonitorInfoW(MonitorFromWindow(window.window, MONITOR_DEFAULTTONEAREST), &monitor);
    const RECT& work = monitor.rcWork;
    // Fits exactly into the corner at 320 by 240. With the next least size, 400 by 300, it would
    // stick out by 80 at the right and 60 below unless it is moved as well.
    SetWindowPos(window.window, nullptr, work.right - 320, work.bottom - 240, 320, 240, SWP_NOZORDER);
    window.on[WM_GETMINMAXINFO] = [](WPARAM, LPARAM info) {
        reinterpret_cast<MINMAXINFO*>(info)->ptMinTrackSize = {400, 300};
        return 0;
    };
    ShowWindow(window.window, SW_SHOW);
    Pump();
    RECT now, seen;
    GetWindowRect(window.window, &now);
    GetClientRect(window.window, &client);
    EXPECT_EQ(client.right, 400);
    // The part shared with the work area equals the window only if nothing sticks out.
    // IntersectRect has to come first, because it fills seen.
    EXPECT_TRUE(IntersectRect(&seen, &now, &work) && EqualRect(&seen, &now));
}

// --- Messages --------------------------------------------------------------------------------------------------------

TEST(Messages, PostedOnesComeBeforePaintAndTimer) {
    Messages order;
    TestWindow window;
    for (UINT message : {WM_APP + 1, WM_PAINT, WM_TIMER}) {
        // Copies the message, since the loop variable changes, and shares the rest.
        window.on[message] = [&, message](WPARAM wParam, LPARAM lParam) {
            order.push_back(message);
            if (message == WM_TIMER) KillTimer(window.window, 1);
            // DefWindowProcW validates the window. Without that WM_PAINT would come again and
            // again, and the timer, which ranks below it, might not get its turn.
            return message == WM_PAINT ? DefWindowProcW(window.window, message, wParam, lParam) : 0;
        };
    }
    SetTimer(window.window, 1, 10, nullptr);
    std::this_thread::sleep_for(std::chrono::milliseconds(30));  // the timer is due by now
    InvalidateRect(window.window, nullptr, FALSE);
    // Posted last, and yet they have to come first: WM_PAINT and WM_TIMER are made only when no
    // posted message waits.
    PostMessageW(window.window, WM_APP + 1, 0, 0);
    PostMessageW(window.window, WM_APP + 1, 0, 0);
    ASSERT_TRUE(PumpUntil([&] { return order.size() >= 4; }));
    EXPECT_EQ(order, (Messages{WM_APP + 1, WM_APP + 1, WM_PAINT, WM_TIMER}));
}

// Four threads post 500 numbers each, 2000 together. The handler runs in the thread that pumps, so
// last and count need no lock. A new entry of last starts at 0, which makes 1 the first number
// expected of each thread. The order between threads is left open.
TEST(Messages, FromManyThreads) {
    TestWindow window;
    std::map<WPARAM, LPARAM> last;
    int count = 0;
    window.on[WM_APP] = [&](WPARAM thread, LPARAM number) {
        EXPECT_EQ(number, last[thread] + 1) << "those of one thread keep their order";
        last[thread] = number;
        return ++count;
    };
    std::vector<std::thread> threads;
    for (WPARAM i = 0; i < 4; ++i) {
        threads.emplace_back([&window, i] {
            for (LPARAM n = 1; n <= 500; ++n) PostMessageW(window.window, WM_APP, i, n);
        });
    }
    EXPECT_TRUE(PumpUntil([&] { return count == 2000; }));
    // The threads use window by reference, so they have to end before it does.
    for (std::thread& thread : threads) thread.join();
}

TEST(Messages, QuitEndsTheLoopAfterWhatWasPosted) {
    TestWindow window;
    // Leaves only a mark that the loop shall end; WM_QUIT is made when no posted message is left.
    // Hence the WM_APP posted after it still comes first. Then GetMessageW returns 0, with the
    // exit code 7 in wParam.
    PostQuitMessage(7);
    PostMessageW(window.window, WM_APP, 0, 0);
    MSG message;
    EXPECT_TRUE(GetMessageW(&message, nullptr, 0, 0));
    EXPECT_EQ(message.message, WM_APP);
    EXPECT_FALSE(GetMessageW(&message, nullptr, 0, 0));
    EXPECT_EQ(message.wParam, 7u);
}

// On a slow machine the first timer is due again as soon as it was served.
TEST(Timers, NoneStarvesAnother) {
    TestWindow window;
    std::map<WPARAM, int> ticks;
    window.on[WM_TIMER] = [&](WPARAM id, LPARAM) {
        // Longer than the interval of 10 ms, so after each call the timers are due again. If the
        // lowest number won each time, 2 and 3 would get no turn. Two ticks of each take at least
        // 6 * 15 = 90 ms.
        std::this_thread::sleep_for(std::chrono::milliseconds(15));
        return ++ticks[id];
    };
    for (const UINT_PTR id : {1, 2, 3}) SetTimer(window.window, id, 10, nullptr);
    EXPECT_TRUE(PumpUntil([&] { return ticks[1] > 1 && ticks[2] > 1 && ticks[3] > 1; }, 2000));
}

TEST(Messages, CallbackTimersRunFromTheLoop) {
    // The callback is a plain function pointer and cannot capture, so the count is static. It is
    // set to 0 in case the test runs more than once in a process.
    static int ticks;
    ticks = 0;
    TestWindow window;
    SetTimer(window.window, 5, 10, [](HWND handle, UINT, UINT_PTR id, DWORD) {
        if (++ticks == 3) KillTimer(handle, id);
    });
    EXPECT_TRUE(PumpUntil([] { return ticks == 3; }));
    EXPECT_FALSE(PumpUntil([] { return ticks > 3; }, 60)) << "a killed timer is silent";
    // A timer with a callback is dispatched to that, and the window procedure gets no WM_TIMER.
    EXPECT_EQ(window.Count(WM_TIMER), 0u);
}

namespace {

// Shared by the subclass procedures, which are plain functions and cannot capture it.
std::string calls;

// Each letter makes a function of its own. For WM_APP and WM_NCDESTROY it notes its letter, takes
// itself out if wParam is its id or the window ends, then hands on and adds 1. So the result of a
// send tells how many of them ran.
template <char kName>
LRESULT Subclass(HWND window, UINT message, WPARAM wParam, LPARAM lParam, UINT_PTR id, DWORD_PTR data) {
    if (message != WM_APP && message != WM_NCDESTROY) return DefSubclassProc(window, message, wParam, lParam);
    calls += kName;
    EXPECT_EQ(data, id * 10);
    if (message == WM_NCDESTROY || wParam == id) RemoveWindowSubclass(window, Subclass<kName>, id);
    return DefSubclassProc(window, message, wParam, lParam) + 1;
}

}  // namespace

// The window answers 100 and each subclass adds 1. The first two sends run c, b and a, which gives
// 103 both times, though b leaves during the second; the third runs c and a and gives 102. The
// text is cleared before the block ends, so that only the end of the window fills it again.
TEST(Messages, SubclassesNewestFirstUntilTheEnd) {
    calls.clear();
    {
        TestWindow window;
        window.on[WM_APP] = [](WPARAM, LPARAM) { return 100; };
        SetWindowSubclass(window.window, Subclass<'a'>, 1, 10);
        SetWindowSubclass(window.window, Subclass<'b'>, 2, 20);
        SetWindowSubclass(window.window, Subclass<'c'>, 3, 30);
        EXPECT_EQ(SendMessageW(window.window, WM_APP, 0, 0), 103);
        EXPECT_EQ(SendMessageW(window.window, WM_APP, 2, 0), 103) << "b takes itself out in the middle";
        EXPECT_EQ(SendMessageW(window.window, WM_APP, 0, 0), 102);
        EXPECT_EQ(calls, "cbacbaca");
        calls.clear();
    }
    EXPECT_EQ(calls, "ca") << "WM_NCDESTROY reaches them";
}

// At 192 dpi a width of 600 would become 1200, which has to be cut to fit. Back at the usual scale
// an untouched window must be 600 by 500 again and not half of the cut size, while one set to 400
// by 300 in between must be 200 by 150.
TEST(Window, HasItsSizeAgainAfterAScaleThatWasTooLargeForTheScreen) {
    TestWindow window;
    const auto place = [&] {
        RECT rect;
        GetWindowRect(window.window, &rect);
        return rect;
    };
    window.on[WM_DPICHANGED] = [&](WPARAM, LPARAM suggested) {
        const RECT& to = *reinterpret_cast<RECT*>(suggested);
        SetWindowPos(window.window, nullptr, to.left, to.top, to.right - to.left, to.bottom - to.top, SWP_NOZORDER);
        return 0;
    };
    SetWindowPos(window.window, nullptr, 20, 30, 600, 500, SWP_NOZORDER);
    const RECT before = place();
    // The untouched round comes first, since it ends with the size kept in before; the other
    // leaves the window at 200 by 150.
    for (const bool moved : {false, true}) {
        SetDpi(192);
        const RECT fitted = place();
        EXPECT_LT(fitted.right - fitted.left, 1200);
        if (moved) SetWindowPos(window.window, nullptr, 0, 0, 400, 300, SWP_NOZORDER);
        SetDpi(0);
        const RECT after = place();
        EXPECT_EQ(after.right - after.left, moved ? 200 : before.right - before.left);
        EXPECT_EQ(after.bottom - after.top, moved ? 150 : before.bottom - before.top);
    }
    window.on.clear();
}

TEST(Window, HearsOfANewResolution) {
    TestWindow window(WS_OVERLAPPEDWINDOW | WS_VISIBLE, nullptr,
                      {0, 0, 300, 200});  // the screen has room for twice that
    RECT before;
    GetWindowRect(window.window, &before);
    const int bar = GetSystemMetrics(SM_CXVSCROLL);
    window.on[WM_DPICHANGED] = [&](WPARAM dpi, LPARAM suggested) {
        EXPECT_EQ(LOWORD(dpi), 192);
        const RECT& place = *reinterpret_cast<RECT*>(suggested);
        EXPECT_EQ(place.right - place.left, 2 * (before.right - before.left));
        // The system's measures must already follow the new scale when the message arrives.
        EXPECT_EQ(GetSystemMetrics(SM_CXVSCROLL), 2 * bar);
        return 0;
    };
    SetDpi(192);
    // The same scale again is no change, so the count has to stay at 1.
    SetDpi(192);
    EXPECT_EQ(window.Count(WM_DPICHANGED), 1u);
    // The handler expects 192, so it has to go before the return to the usual scale can reach it.
    window.on.clear();
    SetDpi(0);
    // A scale of 1 is 96 dpi, so 1.5 gives 144. The variable is taken away again for the tests
    // that follow.
    setenv("QT_SCALE_FACTOR", "1.5", 1);
    EXPECT_EQ(GetDpiForWindow(window.window), 144u) << "some desktops tell it in no other way";
    unsetenv("QT_SCALE_FACTOR");
}
