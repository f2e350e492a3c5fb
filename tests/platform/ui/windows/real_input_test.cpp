// Keys and clicks that come from outside, through a real X server.

#include <gtest/gtest.h>

#include <cstdlib>
#include <functional>
#include <string_view>
#include <thread>

#include "platform/base/text.h"
#include "platform/ui/controls.h"
#include "platform/ui/dialogs.h"
#include "platform/ui/menu.h"
#include "platform/ui/program.h"
#include "test_window.h"

using namespace desktop::testing;

namespace {

// Base of the tests in which xdotool plays the user. At makes the text for a pointer move and User
// runs the text, so moves, clicks, keys and pauses can be joined into one string.
class RealInput : public testing::Test {
  protected:
    void SetUp() override {
        const char* platform = std::getenv("QT_QPA_PLATFORM");
        // Only with Qt's xcb platform are the windows on an X server where xdotool can reach them.
        // A skip in SetUp also keeps the test's body from running.
        if (!platform || std::string_view(platform) != "xcb") GTEST_SKIP() << "needs an X server";
    }
    // While the other program works, this one has to answer the server.
    static void User(const std::string& actions) {
        bool done = false;
        int result = -1;
        std::thread other([&] {
            result = std::system(("xdotool " + actions).c_str());
            done = true;
        });
        // Handlers that open a dialog or menu run inside this call, and it cannot return before
        // they do. An action string therefore has to close what it opens.
        EXPECT_TRUE(PumpUntil([&] { return done; }, 20000));
        other.join();
        EXPECT_EQ(result, 0) << actions;
        // Events can still be on their way when xdotool has ended, so another 100 ms of pumping
        // takes them in before the caller checks its results.
        PumpUntil([] { return false; }, 100);
    }
    // xdotool wants screen coordinates. The position is read at the time of the call, so the
    // window must already be in its final place. The trailing space lets the next action follow
    // directly.
    static std::string At(HWND window, int x, int y) {
        POINT point{x, y};
        ClientToScreen(window, &point);
        return "mousemove " + std::to_string(point.x) + " " + std::to_string(point.y) + " ";
    }
};

}  // namespace

TEST_F(RealInput, ReachesWindowsAndControls) {
    TestWindow window(WS_OVERLAPPEDWINDOW | WS_VISIBLE, nullptr, {100, 100, 600, 500});
    HWND edit = CreateWindowExW(0, u"EDIT", u"", WS_CHILD | WS_VISIBLE | WS_BORDER, 20, 20, 200, 26, window.window,
                                MenuId(1), nullptr, nullptr);
    HWND button = CreateWindowExW(0, u"BUTTON", u"Go", WS_CHILD | WS_VISIBLE, 20, 60, 100, 30, window.window, MenuId(2),
                                  nullptr, nullptr);
    SetForegroundWindow(window.window);
    SetFocus(window.window);
    PumpUntil([&] { return GetFocus() == window.window; }, 2000);
    // Without the focus the keys below would go elsewhere, so the test stops here.
    ASSERT_EQ(GetFocus(), window.window);

    User("key ctrl+o key Page_Down key F11 key plus");
    std::vector<WPARAM> keys;
    for (const auto& one : window.seen) {
        // Modifiers arrive as key presses of their own: Ctrl for ctrl+o, and Shift where the
        // keyboard layout needs it for plus. They are left out, so that the four named keys
        // remain.
        if (one.message == WM_KEYDOWN && one.wParam != VK_CONTROL && one.wParam != VK_SHIFT) keys.push_back(one.wParam);
    }
    EXPECT_EQ(keys, (std::vector<WPARAM>{'O', VK_NEXT, VK_F11, VK_OEM_PLUS}));

    // X reports the wheel as buttons, and button 4 is one notch up, hence the 120 below. The
    // pointer then moves 10 pixels, which sets the double click apart from the first single click.
    User(At(window.window, 300, 300) + "click 1 click 4 " + At(window.window, 310, 300) +
         "click --repeat 2 --delay 50 1");
    EXPECT_EQ(window.Last(WM_LBUTTONUP).lParam, MAKELPARAM(310, 300));
    EXPECT_EQ(window.Count(WM_LBUTTONDBLCLK), 1u);
    EXPECT_EQ(GET_WHEEL_DELTA_WPARAM(window.Last(WM_MOUSEWHEEL).wParam), 120);

    // The click gives the edit control the focus; until then the window itself has it.
    User(At(edit, 50, 13) + "click 1 type 'Rain 12'");
    WCHAR text[32];
    GetWindowTextW(edit, text, 32);
    EXPECT_EQ(base::EncodeUtf8(text), "Rain 12");
    User(At(button, 50, 15) + "click 1");
    // A control reports to its parent: the low word is its id, 2, and the high word the
    // notification code.
    EXPECT_EQ(window.Last(WM_COMMAND).wParam, MAKEWPARAM(2, BN_CLICKED));

    // A drag goes on outside the window while it has the capture.
    window.on[WM_LBUTTONDOWN] = [&](WPARAM, LPARAM) { return reinterpret_cast<LRESULT>(SetCapture(window.window)); };
    window.on[WM_LBUTTONUP] = [](WPARAM, LPARAM) { return ReleaseCapture(); };
    User(At(window.window, 300, 300) + "mousedown 1 mousemove 20 30 mouseup 1");
    // These are screen coordinates, up and to the left of a window placed at (100, 100), so the
    // release is expected at negative client coordinates.
    POINT outside{20, 30};
    ScreenToClient(window.window, &outside);
    EXPECT_EQ(window.Last(WM_LBUTTONUP).lParam, MAKELPARAM(outside.x, outside.y));
}

TEST_F(RealInput, AHeldBlankPressesABoxOnce) {
    TestWindow window(WS_OVERLAPPEDWINDOW | WS_VISIBLE, nullptr, {100, 100, 600, 500});
    const HWND box = CreateWindowExW(0, u"BUTTON", u"Box", WS_CHILD | WS_VISIBLE | BS_AUTOCHECKBOX, 20, 60, 100, 30,
                                     window.window, MenuId(2), nullptr, nullptr);
    SetForegroundWindow(window.window);
    SetFocus(box);
    ASSERT_TRUE(PumpUntil([&] { return GetFocus() == box; }, 2000));
    // Held for 1.5 seconds, the key is repeated by the server. A box that took the repeats as
    // presses would send more than one WM_COMMAND.
    User("keydown space sleep 1.5 keyup space");
    EXPECT_EQ(window.Count(WM_COMMAND), 1u);
}

// Not every repeat is marked as one on its way from the server.
TEST_F(RealInput, AHeldKeyAnswersNoQuestion) {
    TestWindow window(WS_OVERLAPPEDWINDOW | WS_VISIBLE, nullptr, {100, 100, 600, 500});
    int answer = 0;
    window.on[WM_KEYDOWN] = [&](WPARAM key, LPARAM detail) {
        // Bit 30 of lParam is set when the key was down already, so a marked repeat does not count
        // as a press.
        const bool isPress = !(detail & 0x40000000);
        return key == VK_RETURN && isPress && PostMessageW(window.window, WM_USER, 0, 0);
    };
    window.on[WM_USER] = [&](WPARAM, LPARAM) {
        // MessageBoxW runs its own message loop, so this handler is still active while the held
        // Return goes on repeating. Yes is the default button, and a repeat taken as a press would
        // choose it.
        return answer = MessageBoxW(window.window, u"Save changes?", u"Reader", MB_YESNO);
    };
    SetForegroundWindow(window.window);
    SetFocus(window.window);
    ASSERT_TRUE(PumpUntil([&] { return GetFocus() == window.window; }, 2000));
    // Return stays down well into the question, and Escape comes half a second after its release.
    // Escape counts as No here, so IDNO shows that the question was still open by then.
    User("keydown Return sleep 1.5 keyup Return sleep 0.5 key Escape");
    EXPECT_EQ(answer, IDNO);
    // A second WM_USER would mean that a repeat had passed for a new press in the window.
    EXPECT_EQ(window.Count(WM_USER), 1u);
}

TEST_F(RealInput, WhatIsTypedWhileADialogComesIsForThatAndThenForTheWindowBelow) {
    TestWindow window(WS_OVERLAPPEDWINDOW | WS_VISIBLE, nullptr, {100, 100, 600, 500});
    std::string answer;
    window.on[WM_KEYDOWN] = [&](WPARAM key, LPARAM) {
        if (key != VK_F11) return 0;
        // Without WS_VISIBLE the constructor does not wait for the dialog to become active. It is
        // a local object, so its window is gone when the handler returns and the keyboard goes
        // back to the window below.
        TestWindow dialog(WS_POPUP | WS_CAPTION, &window, {200, 200, 500, 400}, {}, WS_EX_DLGMODALFRAME);
        const HWND edit = CreateWindowExW(0, u"EDIT", u"", WS_CHILD | WS_VISIBLE | WS_TABSTOP, 20, 20, 200, 26,
                                          dialog.window, MenuId(2004), nullptr, nullptr);
        // The text is copied on any command, but only IDOK ends the dialog. It has to be read
        // here, as the edit control is destroyed along with the dialog.
        dialog.on[WM_COMMAND] = [&](WPARAM command, LPARAM) {
            WCHAR text[32];
            GetWindowTextW(edit, text, 32);
            answer = base::EncodeUtf8(text);
            return LOWORD(command) == IDOK && EndDialog(dialog.window, IDOK);
        };
        SetFocus(edit);
        // The keys come 20 ms apart, so they pile up during these 200 ms, before the dialog has a
        // loop to take them.
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        return static_cast<int>(RunDialog(dialog.window));
    };
    SetForegroundWindow(window.window);
    SetFocus(window.window);
    ASSERT_TRUE(PumpUntil([&] { return GetFocus() == window.window; }, 2000));
    // The letters up to n belong in the edit control, Return closes the dialog, and b, typed
    // before anyone could see that, belongs to the window.
    User("key --delay 20 F11 r a i n Return b");
    EXPECT_EQ(answer, "rain");
    EXPECT_EQ(window.Last(WM_CHAR).wParam, WPARAM{'b'});
}

TEST_F(RealInput, WhatIsTypedWhileAQuestionComesDoesNotAnswerIt) {
    TestWindow window(WS_OVERLAPPEDWINDOW | WS_VISIBLE, nullptr, {100, 100, 600, 500});
    INT_PTR answer = 0;
    window.on[WM_KEYDOWN] = [&](WPARAM key, LPARAM) {
        if (key != VK_F11) return 0;
        TestWindow dialog(WS_POPUP | WS_CAPTION, &window, {200, 200, 500, 400}, {}, WS_EX_DLGMODALFRAME);
        // The focus is on the default button, so an early Return would end the dialog with IDOK.
        // Unlike the dialog with a text field above, this one has nothing to type into.
        SetFocus(CreateWindowExW(0, u"BUTTON", u"Replace", WS_CHILD | WS_VISIBLE | WS_TABSTOP | BS_DEFPUSHBUTTON, 20,
                                 20, 200, 26, dialog.window, MenuId(IDOK), nullptr, nullptr));
        dialog.on[WM_COMMAND] = [&](WPARAM command, LPARAM) { return EndDialog(dialog.window, LOWORD(command)); };
        // Keeps the dialog from running while x and Return arrive.
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        answer = RunDialog(dialog.window);
        return 1;
    };
    SetForegroundWindow(window.window);
    SetFocus(window.window);
    ASSERT_TRUE(PumpUntil([&] { return GetFocus() == window.window; }, 2000));
    // The Escape a second later is the first key meant as an answer, so IDCANCEL proves that the
    // early Return was dropped.
    User("key --delay 20 F11 x Return sleep 1 key Escape");
    EXPECT_EQ(answer, IDCANCEL);
}

TEST_F(RealInput, APressBesideAnOpenListOrMenuCountsWhereItLands) {
    TestWindow window(WS_OVERLAPPEDWINDOW | WS_VISIBLE, nullptr, {100, 100, 600, 500});
    const HWND edit = CreateWindowExW(0, u"EDIT", u"", WS_CHILD | WS_VISIBLE | WS_BORDER, 20, 20, 200, 26,
                                      window.window, MenuId(1), nullptr, nullptr);
    const HWND box = CreateWindowExW(0, u"COMBOBOX", u"", WS_CHILD | WS_VISIBLE | CBS_DROPDOWNLIST, 300, 20, 200, 26,
                                     window.window, MenuId(2), nullptr, nullptr);
    for (const char16_t* item : {u"Poland", u"Portugal"})
        SendMessageW(box, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(item));
    SendMessageW(box, CB_SETCURSEL, 1, 0);
    SetForegroundWindow(window.window);
    // One click beside the open list has to do two things: close the list and give the edit
    // control the focus, so that Pa is typed there.
    User(At(box, 50, 13) + "click 1 sleep 0.5 " + At(edit, 50, 13) + "click 1 type Pa");
    WCHAR text[32];
    GetWindowTextW(edit, text, 32);
    EXPECT_EQ(base::EncodeUtf8(text), "Pa");
    // Index 1 was selected at the start; closing the list by a press elsewhere must not change it.
    EXPECT_EQ(SendMessageW(box, CB_GETCURSEL, 0, 0), 1);
    User(At(box, 50, 13) + "click 1 sleep 0.5 click 1 sleep 0.3");
    EXPECT_FALSE(IsMenuOpen()) << "its own box closes it";
    // Button 5 is the wheel turned down. The single turn closes the list and also reaches the
    // window under the pointer.
    User(At(box, 50, 13) + "click 1 sleep 0.5 " + At(window.window, 100, 300) + "click 5 sleep 0.3");
    EXPECT_FALSE(IsMenuOpen());
    EXPECT_EQ(window.Count(WM_MOUSEWHEEL), 1u) << "so does the wheel, which turns what lies there";
    EXPECT_EQ(SendMessageW(box, CB_GETCURSEL, 0, 0), 1);

    int opened = 0;
    window.on[WM_LBUTTONDOWN] = [&](WPARAM, LPARAM) {
        POINT place{300, 200};
        ClientToScreen(window.window, &place);
        const HMENU menu = CreatePopupMenu();
        AppendMenuW(menu, MF_STRING, 1, u"One");
        ++opened;
        // With TPM_RETURNCMD this returns when the menu has closed, so the handler is still active
        // when the next press comes.
        TrackPopupMenuEx(menu, TPM_RETURNCMD, place.x, place.y, window.window, nullptr);
        return DestroyMenu(menu);
    };
    // The menu is closed by a press in the edit control, which keeps its text: ul after Pa makes
    // Paul.
    User(At(window.window, 100, 300) + "click 1 sleep 0.5 " + At(edit, 50, 13) + "click 1 type ul");
    GetWindowTextW(edit, text, 32);
    EXPECT_EQ(base::EncodeUtf8(text), "Paul");
    User(At(window.window, 100, 300) + "click 1 sleep 0.5 click 1 sleep 0.3");
    // This counts runs of the handler: one from the step before and two from here. The second
    // click closes the menu and still runs the handler, yet no menu may stay open after it.
    EXPECT_EQ(opened, 3);
    EXPECT_FALSE(IsMenuOpen()) << "what has opened it closes it";

    // A click without duration ends before the menu has closed.
    TestWindow button(WS_CHILD | WS_VISIBLE, &window, {300, 300, 400, 400});
    for (const int time : {1, 2, 3}) {
        User(At(window.window, 100, 300) + "click 1 sleep 0.5 " + At(button.window, 50, 50) + "click 1 sleep 0.3");
        // The log is not cleared between rounds, so the counts must be 1, 2 and 3. A lost or
        // doubled message shows up in the round where it happens.
        EXPECT_EQ(button.Count(WM_LBUTTONDOWN), static_cast<size_t>(time));
        EXPECT_EQ(button.Count(WM_LBUTTONUP), static_cast<size_t>(time));
    }
}

TEST_F(RealInput, ARowOfAnInnerMenuIsClicked) {
    TestWindow window(WS_OVERLAPPEDWINDOW | WS_VISIBLE, nullptr, {100, 100, 800, 500});
    int chosen = 0;
    window.on[WM_LBUTTONDOWN] = [&](WPARAM, LPARAM) {
        POINT place{100, 200};
        ClientToScreen(window.window, &place);
        const HMENU menu = CreatePopupMenu(), inner = CreatePopupMenu();
        // The long text makes the inner menu wide enough for the click at x 300 to fall on its
        // row.
        AppendMenuW(inner, MF_STRING, 7, u"A row that is much wider than the menu which it belongs to");
        AppendMenuW(menu, MF_POPUP, reinterpret_cast<UINT_PTR>(inner), u"In");
        chosen = TrackPopupMenuEx(menu, TPM_RETURNCMD, place.x, place.y, window.window, nullptr);
        // Destroying the outer menu also destroys the inner one attached to it.
        return DestroyMenu(menu);
    };
    SetForegroundWindow(window.window);
    // The menu opens at (100, 200). The click at (110, 212) lands on its first row and opens the
    // inner menu; the one at (300, 212) lands on the inner row, whose id is 7.
    User(At(window.window, 50, 50) + "click 1 sleep 0.5 " + At(window.window, 110, 212) + "click 1 sleep 0.5 " +
         At(window.window, 300, 212) + "click 1 sleep 0.3");
    EXPECT_EQ(chosen, 7);
}

// The list lies in a window of its own, in front of the dialog.
TEST_F(RealInput, AListOpensInADialogOfTheDesktop) {
    TestWindow window(WS_OVERLAPPEDWINDOW | WS_VISIBLE, nullptr, {100, 100, 900, 700});
    OPENFILENAMEW dialog;
    WCHAR path[512] = u"";
    dialog.hwndOwner = window.window;
    // Pairs of label and pattern, separated by null characters. The list ends with two of them,
    // the second being the one that closes the literal.
    dialog.lpstrFilter = u"One\0*.one\0Two\0*.two\0";
    dialog.lpstrFile = path;
    dialog.nMaxFile = 512;
    BOOL isChosen = FALSE;
    window.on[WM_KEYDOWN] = [&](WPARAM key, LPARAM) {
        if (key == VK_F11) isChosen = GetSaveFileNameW(&dialog);
        return 0;
    };
    SetForegroundWindow(window.window);
    ASSERT_TRUE(PumpUntil([&] { return GetFocus() == window.window; }, 2000));
    // Tab leads from the name field to the list of filters, Alt+Down opens it, and Down with
    // Return takes the second entry. Then the name is typed and Return saves.
    User("key F11 sleep 0.5 key alt+n Tab alt+Down sleep 0.3 key Down Return sleep 0.3 key alt+n n e w Return");
    EXPECT_TRUE(isChosen);
    // Filters are counted from 1, so 2 is the second pair.
    EXPECT_EQ(dialog.nFilterIndex, 2u);
    EXPECT_TRUE(std::u16string_view(path).ends_with(u"/new")) << base::EncodeUtf8(path);
}

// The desktop takes a moment to give the message the keyboard.
TEST_F(RealInput, WhatIsTypedWhileAMessageComesGoesOnBehindIt) {
    TestWindow window(WS_OVERLAPPEDWINDOW | WS_VISIBLE, nullptr, {100, 100, 900, 700});
    window.on[desktop::WM_GETWRITTENTEXT] = [](WPARAM, LPARAM) { return 1; };
    std::string typed;
    window.on[WM_KEYDOWN] = [&](WPARAM key, LPARAM) {
        if (key == VK_F11) {
            MessageBoxW(window.window, u"The file could not be written.", u"Save", MB_OK);
        } else {
            // WM_KEYDOWN carries the key and not the character, so a typed a is stored as A. A
            // Return that got through to the window would be stored too and spoil the comparison.
            typed += static_cast<char>(key);
        }
        return 0;
    };
    SetForegroundWindow(window.window);
    ASSERT_TRUE(PumpUntil([&] { return GetFocus() == window.window; }, 2000));
    // With 1 ms between them the letters are sent before the message can have the keyboard. The
    // Return after 1.5 seconds is for the message alone.
    User("key --delay 1 F11 a b c d e f sleep 1.5 key Return");
    // The letters may be delivered after the message has closed, so the test waits for all six.
    EXPECT_TRUE(PumpUntil([&] { return typed.size() == 6; }, 2000));
    EXPECT_EQ(typed, "ABCDEF");
}

TEST_F(RealInput, AClickAsAMessageComesLeavesTheTextBelowAndTheFirstEnterStillAnswers) {
    TestWindow window(WS_OVERLAPPEDWINDOW | WS_VISIBLE, nullptr, {100, 100, 900, 700});
    window.on[desktop::WM_GETWRITTENTEXT] = [](WPARAM, LPARAM) { return 1; };
    window.on[WM_KEYDOWN] = [&](WPARAM key, LPARAM) {
        return key == VK_F11 ? MessageBoxW(window.window, u"The file could not be written.", u"Save", MB_OK) : 0;
    };
    SetForegroundWindow(window.window);
    ASSERT_TRUE(PumpUntil([&] { return GetFocus() == window.window; }, 2000));
    // One point lies on the message, the other near the lower left corner of the window, outside
    // the message.
    const std::string onMessage = At(window.window, 400, 285), besideIt = At(window.window, 5, 595);
    for (const std::string& place : {onMessage, besideIt}) {
        window.seen.clear();
        // The click comes half a second after F11, and the a and b after it must not turn up in
        // the window as text. Return then closes the message for the next step.
        User("key F11 sleep 0.5 " + place + "click 1 key a b sleep 1.5 key Return sleep 0.3");
        EXPECT_EQ(window.Count(WM_CHAR), 0u) << place;
        User("key F11 sleep 1.5 " + place + "click 1 key Return sleep 1.2 key Escape");
        // If Return had not closed the message, Escape would have gone there and the last key
        // logged in the window would still be F11.
        EXPECT_EQ(window.Last(WM_KEYDOWN).wParam, WPARAM{VK_ESCAPE}) << "Return has closed it: " << place;
    }
}

TEST_F(RealInput, WhatIsTypedInAnotherWindowIsForNoTextBelowItsMessage) {
    TestWindow window(WS_OVERLAPPEDWINDOW | WS_VISIBLE, nullptr, {100, 100, 900, 700});
    TestWindow search(WS_POPUP | WS_CAPTION | WS_VISIBLE, &window, {300, 300, 600, 500});
    window.on[desktop::WM_GETWRITTENTEXT] = [](WPARAM, LPARAM) { return 1; };
    search.on[WM_KEYDOWN] = [&](WPARAM key, LPARAM) {
        // The message belongs to the main window although the key was pressed in the search
        // window. Owner and place of typing differ, which is the case under test.
        return key == VK_F11 ? MessageBoxW(window.window, u"Not found", u"Search", MB_OK) : 0;
    };
    SetForegroundWindow(search.window);
    ASSERT_TRUE(PumpUntil([&] { return GetFocus() == search.window; }, 2000));
    User("key --delay 1 F11 a b sleep 1.5 key Return");
    // Held-back letters would be delivered late, so time is left for them before the log is
    // checked.
    PumpUntil([] { return false; }, 300);
    EXPECT_EQ(window.Count(WM_CHAR), 0u);
}

TEST_F(RealInput, AQuestionBehindADialogIsAnsweredAsSoonAsItIsRead) {
    TestWindow window(WS_OVERLAPPEDWINDOW | WS_VISIBLE, nullptr, {100, 100, 900, 700});
    window.on[desktop::WM_GETWRITTENTEXT] = [](WPARAM, LPARAM) { return 1; };
    int answer = 0;
    window.on[WM_KEYDOWN] = [&](WPARAM key, LPARAM) {
        if (key != VK_F11) return 0;
        {
            TestWindow dialog(WS_POPUP | WS_CAPTION, &window, {300, 300, 600, 500}, {}, WS_EX_DLGMODALFRAME);
            // Ends the dialog with the id of the command, such as IDCANCEL for Escape.
            dialog.on[WM_COMMAND] = [&](WPARAM id, LPARAM) { return EndDialog(dialog.window, LOWORD(id)); };
            CreateWindowExW(0, u"EDIT", u"", WS_CHILD | WS_VISIBLE, 10, 10, 100, 20, dialog.window, nullptr, nullptr,
                            nullptr);
            RunDialog(dialog.window);
        }
        return answer = MessageBoxW(window.window, u"Delete page 3?", u"Delete Pages", MB_YESNO);
    };
    SetForegroundWindow(window.window);
    ASSERT_TRUE(PumpUntil([&] { return GetFocus() == window.window; }, 2000));
    // The first Escape ends the dialog and n follows 0.7 seconds later, when the question is up.
    // The last Escape closes the question if n has not, so a failure does not leave the test
    // hanging.
    User("key F11 sleep 0.7 key Escape sleep 0.7 key n sleep 1 key Escape");
    EXPECT_TRUE(PumpUntil([&] { return answer != 0; }, 3000));
    PumpUntil([] { return false; }, 300);
    // The n was meant as an answer and must not reach the window as text as well.
    EXPECT_NE(window.Last(WM_CHAR).wParam, u'n');
}

TEST_F(RealInput, WhatIsDoneBesideADialogIsDoneNever) {
    TestWindow window(WS_OVERLAPPEDWINDOW | WS_VISIBLE, nullptr, {100, 100, 900, 700});
    // Three kinds of modal dialog: a message, the file dialog and a TestWindow run by RunDialog.
    // The file dialog only says whether a file was chosen, so its result is turned into IDOK or
    // IDCANCEL to match the others.
    const std::function<int()> dialogs[] = {
        [&] { return MessageBoxW(window.window, u"Save changes?", u"Reader", MB_YESNOCANCEL); },
        [&] {
            OPENFILENAMEW files;
            WCHAR path[512] = u"";
            files.hwndOwner = window.window;
            files.lpstrFile = path;
            files.nMaxFile = 512;
            return GetOpenFileNameW(&files) ? IDOK : IDCANCEL;
        },
        [&] {
            TestWindow dialog(WS_POPUP | WS_CAPTION, &window, {300, 300, 600, 500}, {}, WS_EX_DLGMODALFRAME);
            dialog.on[WM_COMMAND] = [&](WPARAM id, LPARAM) { return EndDialog(dialog.window, LOWORD(id)); };
            return static_cast<int>(RunDialog(dialog.window));
        }};
    for (const auto& dialog : dialogs) {
        int answer = 0;
        // The handler refers to the dialog and the answer of this round, so it is set anew in
        // each.
        window.on[WM_KEYDOWN] = [&](WPARAM key, LPARAM) { return key == VK_F11 ? answer = dialog() : 0; };
        SetForegroundWindow(window.window);
        ASSERT_TRUE(PumpUntil([&] { return GetFocus() == window.window; }, 2000));
        // Cleared after the focus has arrived, so the log covers what is done from F11 onwards.
        window.seen.clear();
        // Left and right clicks, a turn of the wheel and two letters all happen beside the open
        // dialog. Escape then cancels it, which requires that the clicks have not taken the
        // keyboard away from it.
        User("key F11 sleep 1 " + At(window.window, 5, 595) +
             "click 1 click 3 sleep 0.3 click 1 click 5 key a b sleep 0.3 click 1 key Escape");
        EXPECT_TRUE(PumpUntil([&] { return answer != 0; }, 3000));
        EXPECT_EQ(answer, IDCANCEL);
        // Input that was only held back would arrive after the dialog has closed, so the log is
        // checked a little later.
        PumpUntil([] { return false; }, 300);
        EXPECT_EQ(window.Order({WM_LBUTTONDOWN, WM_LBUTTONUP, WM_RBUTTONDOWN, WM_MOUSEWHEEL, WM_CHAR}),
                  std::vector<UINT>());
    }
}

TEST_F(RealInput, AClickBesideADialogCanComeTogetherWithTheEndOfItsMessage) {
    TestWindow window(WS_OVERLAPPEDWINDOW | WS_VISIBLE, nullptr, {100, 100, 900, 700});
    int answer = 0;
    window.on[WM_KEYDOWN] = [&](WPARAM key, LPARAM) {
        if (key != VK_F11) return 0;
        TestWindow dialog(WS_POPUP | WS_CAPTION, &window, {300, 300, 600, 500}, {}, WS_EX_DLGMODALFRAME);
        dialog.on[WM_COMMAND] = [&](WPARAM id, LPARAM) { return EndDialog(dialog.window, LOWORD(id)); };
        dialog.on[WM_TIMER] = [&](WPARAM id, LPARAM) {
            // Timers repeat until killed. This must happen before MessageBoxW, whose loop would
            // otherwise deliver the first timer again and open another message.
            KillTimer(dialog.window, id);
            // The second timer fires at 1.2 seconds, inside the loop of the message, and blocks
            // the thread until about 2.7 seconds.
            if (id == 2) std::this_thread::sleep_for(std::chrono::milliseconds(1500));  // has much to do
            if (id == 1) answer = MessageBoxW(dialog.window, u"No such page.", u"Reader", MB_OKCANCEL);
            return 0;
        };
        SetTimer(dialog.window, 1, 100, nullptr);
        SetTimer(dialog.window, 2, 1200, nullptr);
        return static_cast<int>(RunDialog(dialog.window));
    };
    SetForegroundWindow(window.window);
    ASSERT_TRUE(PumpUntil([&] { return GetFocus() == window.window; }, 2000));
    // Escape and the click are sent at about 1.6 seconds, while the thread sleeps, so both are
    // waiting when it wakes. Escape closes the message, but the dialog is still open, so the click
    // must not reach the window below. The last Escape, at about 3.4 seconds, ends the dialog.
    User("key F11 sleep 1.6 key Escape " + At(window.window, 5, 595) + "click 1 sleep 1.8 key Escape");
    EXPECT_EQ(answer, IDCANCEL);
    EXPECT_EQ(window.Count(WM_LBUTTONDOWN), 0u);
}
