/*
 * Checks where simulated keys, clicks, wheel turns and focus changes end up and in what order. The
 * tests create TestWindow objects, drive them with the helpers of desktop::testing and compare the
 * logged messages. Logs are cleared between steps where a count must refer to the latest action.
 * The final tests hold input back with desktop::WaitingInput and look at what is delivered once
 * the window is enabled again.
 */
#include <gtest/gtest.h>

#include "platform/ui/controls.h"
#include "platform/ui/menu.h"
#include "platform/ui/program.h"
#include "test_window.h"

using namespace desktop::testing;
using Messages = std::vector<UINT>;

TEST(Keyboard, KeysAndTheirCharacters) {
    struct Case {
        int key;
        unsigned modifiers;
        UINT message;
        char16_t character;  // 0: none
    };
    // A row holds key, modifiers, expected key message and expected WM_CHAR value. Ctrl+O gives 15
    // because O is the fifteenth letter and control characters count from 1. Alt+X comes as
    // WM_SYSKEYDOWN and produces no WM_CHAR.
    static constexpr Case kCases[] = {
        {'A', kNone, WM_KEYDOWN, u'a'},         {'A', kShift, WM_KEYDOWN, u'A'},
        {'O', kControl, WM_KEYDOWN, 15},        {'7', kNone, WM_KEYDOWN, u'7'},
        {'1', kShift, WM_KEYDOWN, u'!'},        {VK_RETURN, kNone, WM_KEYDOWN, u'\r'},
        {VK_ESCAPE, kNone, WM_KEYDOWN, 27},     {VK_DELETE, kNone, WM_KEYDOWN, 0},
        {VK_F11, kNone, WM_KEYDOWN, 0},         {VK_NEXT, kNone, WM_KEYDOWN, 0},
        {VK_OEM_PLUS, kNone, WM_KEYDOWN, u'='}, {VK_OEM_PLUS, kShift, WM_KEYDOWN, u'+'},
        {VK_ADD, kNone, WM_KEYDOWN, u'+'},      {VK_SUBTRACT, kControl, WM_KEYDOWN, 0},
        {'X', kAlt, WM_SYSKEYDOWN, 0},          {VK_TAB, kShift, WM_KEYDOWN, u'\t'},
    };
    TestWindow window;
    bool control = false;
    window.on[WM_KEYDOWN] = [&](WPARAM, LPARAM) {
        // The state is read while the key is being handled, since the modifier is released again
        // by the time Key returns.
        control = GetKeyState(VK_CONTROL) < 0;
        return 0;
    };
    SetFocus(window.window);
    for (const Case& one : kCases) {
        SCOPED_TRACE(one.key);
        control = false;
        window.seen.clear();
        Key(one.key, one.modifiers);
        EXPECT_EQ(window.Last(one.message).wParam, static_cast<WPARAM>(one.key));
        // If no WM_CHAR came, Last yields the zero record, which equals the table's 0 for no
        // character.
        EXPECT_EQ(window.Last(WM_CHAR).wParam, one.character);
        EXPECT_EQ(control, one.message == WM_KEYDOWN && one.modifiers == kControl);
    }
    window.seen.clear();
    Type(u"é");
    EXPECT_EQ(window.Last(WM_CHAR).wParam, u'é');
}

// Tab only posts WM_USER, and the focus moves when that is handled. So the first window must get
// the characters a and Tab, the second b and c: a key may pick its target only after the posted
// effects of the one before it.
TEST(Keyboard, EachKeyGoesWhereTheOnesBeforeItHaveLed) {
    TestWindow parent;
    TestWindow first(WS_CHILD | WS_VISIBLE, &parent, {0, 0, 100, 100}), next(WS_CHILD | WS_VISIBLE, &parent);
    first.on[WM_KEYDOWN] = [&](WPARAM key, LPARAM) {
        return key == VK_TAB && PostMessageW(first.window, WM_USER, 0, 0);
    };
    first.on[WM_USER] = [&](WPARAM, LPARAM) {
        SetFocus(next.window);
        return 0;
    };
    SetFocus(first.window);
    TypeAhead(u"a\tbc");
    EXPECT_EQ(first.Count(WM_CHAR), 2u);
    EXPECT_EQ(next.Count(WM_CHAR), 2u);
}

TEST(Mouse, GoesToTheWindowUnderThePointer) {
    TestWindow parent;
    TestWindow child(WS_CHILD | WS_VISIBLE, &parent, {100, 100, 200, 200});
    // The point is in the parent's coordinates. It lies in the child, whose corner is at (100,
    // 100), so the child sees (110 - 100, 120 - 100) = (10, 20).
    Click(parent.window, 110, 120);
    EXPECT_EQ(child.Order({WM_MOUSEMOVE, WM_LBUTTONDOWN, WM_LBUTTONUP}),
              (Messages{WM_MOUSEMOVE, WM_LBUTTONDOWN, WM_LBUTTONUP}));
    EXPECT_EQ(child.Last(WM_LBUTTONDOWN).lParam, MAKELPARAM(10, 20));
    EXPECT_EQ(child.Last(WM_LBUTTONDOWN).wParam, MK_LBUTTON);
    EXPECT_EQ(parent.Count(WM_LBUTTONDOWN), 0u);

    // Without a capture the release belongs to where the pointer is then.
    child.seen.clear();
    PressMouse(child.window, 10, 10);
    ReleaseMouse(parent.window, 20, 20);
    EXPECT_EQ(child.Count(WM_LBUTTONUP), 0u);
    EXPECT_EQ(parent.Count(WM_LBUTTONUP), 1u);
}

TEST(Mouse, CaptureGetsEverything) {
    TestWindow parent;
    TestWindow child(WS_CHILD | WS_VISIBLE, &parent, {100, 100, 200, 200});
    child.on[WM_LBUTTONDOWN] = [&](WPARAM, LPARAM) {
        SetCapture(child.window);
        return 0;
    };
    // ReleaseCapture sends WM_CAPTURECHANGED from inside this handler, which puts it after
    // WM_LBUTTONUP in the log.
    child.on[WM_LBUTTONUP] = [](WPARAM, LPARAM) { return ReleaseCapture(); };
    PressMouse(child.window, 10, 10);
    parent.seen.clear();
    MoveMouse(parent.window, 20, 30);
    // Under capture the position stays relative to the capturing window and can be negative: (20 -
    // 100, 30 - 100) = (-80, -70).
    EXPECT_EQ(child.Last(WM_MOUSEMOVE).lParam, MAKELPARAM(-80, -70));
    EXPECT_EQ(parent.Count(WM_MOUSEMOVE), 0u);
    ReleaseMouse(parent.window, 20, 30);
    EXPECT_EQ(child.Order({WM_LBUTTONUP, WM_CAPTURECHANGED}), (Messages{WM_LBUTTONUP, WM_CAPTURECHANGED}));
    EXPECT_EQ(GetCapture(), nullptr);
    MoveMouse(parent.window, 25, 30);
    EXPECT_EQ(parent.Count(WM_MOUSEMOVE), 1u);
}

TEST(Mouse, LeavesOnceWhenAsked) {
    TestWindow parent;
    TestWindow child(WS_CHILD | WS_VISIBLE, &parent, {100, 100, 200, 200});
    HWND button = CreateWindowExW(0, u"BUTTON", u"x", WS_CHILD | WS_VISIBLE, 0, 0, 50, 30, parent.window, MenuId(1),
                                  nullptr, nullptr);
    Pump();
    TRACKMOUSEEVENT track;
    track.dwFlags = TME_LEAVE;
    track.hwndTrack = parent.window;
    // Runs once with a TestWindow and once with a built-in control as the child.
    for (HWND there : {child.window, button}) {
        // The pointer has to be over the parent when tracking starts. (60, 60) misses both the
        // button, which is 50 by 30, and the child, which begins at (100, 100).
        MoveMouse(parent.window, 60, 60);
        EXPECT_TRUE(TrackMouseEvent(&track));
        parent.seen.clear();
        MoveMouse(there, 5, 5);
        EXPECT_EQ(parent.Count(WM_MOUSELEAVE), 1u) << "onto a child is out of the window";
        // One request is good for one WM_MOUSELEAVE, so a second trip without a new request must
        // leave the count at 1.
        MoveMouse(parent.window, 60, 60);
        MoveMouse(there, 5, 5);
        EXPECT_EQ(parent.Count(WM_MOUSELEAVE), 1u) << "not asked again";
    }
}

TEST(Mouse, DoubleClickReplacesTheSecondPress) {
    TestWindow window;
    DoubleClick(window.window, 50, 50);
    // Order keeps repeats, so three kinds can give four messages. The double click message depends
    // on CS_DBLCLKS in the style of the window class.
    EXPECT_EQ(window.Order({WM_LBUTTONDOWN, WM_LBUTTONUP, WM_LBUTTONDBLCLK}),
              (Messages{WM_LBUTTONDOWN, WM_LBUTTONUP, WM_LBUTTONDBLCLK, WM_LBUTTONUP}));
    window.seen.clear();
    Click(window.window, 50, 50);
    Click(window.window, 50, 50);
    EXPECT_EQ(window.Count(WM_LBUTTONDBLCLK), 0u) << "two slow clicks are two clicks";
}

TEST(Mouse, WheelCarriesFractionsAndGoesUp) {
    TestWindow parent;
    TestWindow child(WS_CHILD | WS_VISIBLE, &parent, {100, 100, 200, 200});
    // The child has no handler for the wheel, so DefWindowProcW passes the message up and the
    // parent's log is read. A full notch is 120, which makes -30 a quarter of one, turned towards
    // the user.
    Wheel(child.window, 10, 10, -30, kControl);
    const WPARAM wheel = parent.Last(WM_MOUSEWHEEL).wParam;
    EXPECT_EQ(GET_WHEEL_DELTA_WPARAM(wheel), -30);
    EXPECT_EQ(LOWORD(wheel), MK_CONTROL);
    POINT point{GET_X_LPARAM(parent.Last(WM_MOUSEWHEEL).lParam), GET_Y_LPARAM(parent.Last(WM_MOUSEWHEEL).lParam)};
    ScreenToClient(child.window, &point);
    EXPECT_EQ(point.x, 10) << "the point is the screen's";
    Wheel(parent.window, 10, 10, 120, kNone, true);
    EXPECT_EQ(GET_WHEEL_DELTA_WPARAM(parent.Last(WM_MOUSEHWHEEL).wParam), 120);
}

TEST(Focus, MovesAndReturns) {
    TestWindow parent;
    TestWindow child(WS_CHILD | WS_VISIBLE, &parent, {100, 100, 200, 200});
    SetFocus(parent.window);
    // SetFocus returns the window that had the focus before.
    EXPECT_EQ(SetFocus(child.window), parent.window);
    EXPECT_EQ(GetFocus(), child.window);
    EXPECT_EQ(parent.Count(WM_KILLFOCUS), 1u);
    EXPECT_EQ(child.Count(WM_SETFOCUS), 1u);
    Click(parent.window, 5, 5);
    EXPECT_EQ(GetFocus(), child.window) << "a click alone moves no focus";
    ShowWindow(child.window, SW_HIDE);
    EXPECT_EQ(GetFocus(), parent.window) << "a hidden window cannot keep it";
}

TEST(Input, DisabledWindowsGetNone) {
    TestWindow window;
    SetFocus(window.window);
    // EnableWindow tells whether the window was disabled before the call: FALSE here, TRUE when it
    // is enabled again below.
    EXPECT_FALSE(EnableWindow(window.window, FALSE));
    Click(window.window, 50, 50);
    Key('A');
    EXPECT_EQ(window.Order({WM_MOUSEMOVE, WM_LBUTTONDOWN, WM_KEYDOWN}), Messages{});
    EXPECT_TRUE(EnableWindow(window.window, TRUE));
    Click(window.window, 50, 50);
    EXPECT_EQ(window.Count(WM_LBUTTONDOWN), 1u);
}

TEST(Input, WaitsDuringWorkAndArrivesInItsOrder) {
    TestWindow window, work(WS_POPUP | WS_VISIBLE, &window, {250, 200, 350, 280});
    // The point (5, 5) of the work window in the coordinates of the window below, where the early
    // click on it is expected to arrive in the end.
    POINT below{5, 5};
    MapWindowPoints(work.window, window.window, &below, 1);
    Activate(window.window);
    SetFocus(window.window);
    EnableWindow(window.window, FALSE);
    {
        const desktop::WaitingInput waiting(work.window);
        Type(u"a");
        Click(window.window, 30, 40);
        Type(u"b");
        Click(window.window, 80, 90);
        Click(work.window, 5, 5);
        Pump();
        // At first even the click on the work window is held back, since that window has only just
        // come under the pointer.
        EXPECT_EQ(window.Count(WM_CHAR) + window.Count(WM_LBUTTONDOWN) + work.Count(WM_LBUTTONDOWN), 0u);
        // The condition never holds, so this pumps for the full half second.
        PumpUntil([] { return false; }, 500);  // it is seen by now
        Click(work.window, 5, 5);
        Pump();
        EXPECT_EQ(work.Count(WM_LBUTTONDOWN), 1u) << "its own button works";
        // While input waits, Escape reaches the work window as WM_CLOSE.
        Key(VK_ESCAPE);
        Pump();
        EXPECT_EQ(work.Count(WM_CLOSE), 1u);
    }
    // The end of the scope alone delivers nothing, because the window is still disabled.
    Pump();
    EXPECT_EQ(window.Count(WM_CHAR), 0u) << "a question may have come in between";
    EnableWindow(window.window, TRUE);
    Pump();
    // Two characters and three clicks in the order they were made: a, the click at (30, 40), b,
    // the click at (80, 90), then the early click on the work window. The later click there is
    // missing, because the work window took it.
    EXPECT_EQ(window.Order({WM_CHAR, WM_LBUTTONDOWN, WM_LBUTTONUP}),
              (Messages{WM_CHAR, WM_LBUTTONDOWN, WM_LBUTTONUP, WM_CHAR, WM_LBUTTONDOWN, WM_LBUTTONUP, WM_LBUTTONDOWN,
                        WM_LBUTTONUP}));
    std::vector<LPARAM> places;
    for (const auto& one : window.seen) {
        if (one.message == WM_LBUTTONDOWN || one.message == WM_LBUTTONUP) places.push_back(one.lParam);
    }
    const LPARAM first = MAKELPARAM(30, 40), second = MAKELPARAM(80, 90);
    const LPARAM third = MAKELPARAM(below.x, below.y);  // where the window of the work came under the pointer
    EXPECT_EQ(places, (std::vector<LPARAM>{first, first, second, second, third, third}));
}

// The box covers x 20 to 170 and y 20 to 46, so the first click hits it and the second, at y 70,
// falls where its open list would lie. Delivered one after the other, they would open the list and
// choose from it. Instead the window must get the second click, with the selection still at 2.
TEST(Input, AClickThatWaitedFallsIntoNoListThatHasOpenedSince) {
    TestWindow window, work(WS_POPUP | WS_VISIBLE, &window, {250, 200, 350, 280});
    const HWND box = CreateWindowExW(0, u"COMBOBOX", u"", WS_CHILD | WS_VISIBLE | CBS_DROPDOWNLIST, 20, 20, 150, 26,
                                     window.window, MenuId(2), nullptr, nullptr);
    for (const char16_t* item : {u"Croatia", u"Poland", u"Portugal"})
        SendMessageW(box, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(item));
    SendMessageW(box, CB_SETCURSEL, 2, 0);
    Pump();
    EnableWindow(window.window, FALSE);
    {
        const desktop::WaitingInput waiting(work.window);
        Click(window.window, 60, 30);
        Click(window.window, 60, 70);
    }
    EnableWindow(window.window, TRUE);
    // Just one release is expected in the window, as the first click was aimed at the box.
    EXPECT_TRUE(PumpUntil([&] { return window.Count(WM_LBUTTONUP) == 1; }, 2000));
    EXPECT_EQ(window.Last(WM_LBUTTONDOWN).lParam, MAKELPARAM(60, 70));
    EXPECT_EQ(SendMessageW(box, CB_GETCURSEL, 0, 0), 2);
    EXPECT_FALSE(IsMenuOpen());
}
