/*
 * Drives the platform's controls with Win32 messages, keys and the mouse, and reads back their
 * text, selection, pixels and state. Most tests put one control into a Fixture, whose parent
 * window records the WM_COMMAND codes; handlers in parent.on catch scrolling, notifications and
 * questions about colour. Keys go to the window that has the focus, so tests call SetFocus before
 * they type. A recurring rule is that a parent can tell the user's actions from what the program
 * itself has set.
 */
#include <gtest/gtest.h>

#include "platform/base/text.h"
#include "platform/ui/controls.h"
#include "platform/ui/input_method_testing.h"
#include "test_window.h"

using namespace desktop::testing;

namespace {

LPARAM Text(const char16_t* text) {
    return reinterpret_cast<LPARAM>(text);
}
// The item structures declare their text as writable. A literal must not be written to, so use
// this only for messages that read the text.
LPWSTR Writable(const char16_t* text) {
    return const_cast<LPWSTR>(text);
}

// GetWindowTextW counts the terminating zero in its limit but not in its result, hence the extra
// character and the second resize. The result is UTF-8, so that it can be compared with plain
// literals.
std::string TextOf(HWND window) {
    std::u16string text(static_cast<size_t>(GetWindowTextLengthW(window)) + 1, u'\0');
    text.resize(static_cast<size_t>(GetWindowTextW(window, text.data(), static_cast<int>(text.size()))));
    return base::EncodeUtf8(text);
}

// A control in a window, and the notification codes that it sent there.
struct Fixture {
    explicit Fixture(const char16_t* type, DWORD style = 0, const char16_t* text = u"", int width = 200,
                     int height = 150) {
        control = CreateWindowExW(0, type, text, WS_CHILD | WS_VISIBLE | WS_TABSTOP | style, 10, 10, width, height,
                                  parent.window, MenuId(77), nullptr, nullptr);
        // Set after the control is created, so codes sent during its creation are not recorded.
        // The handler keeps a pointer to this Fixture, which therefore must not be copied or
        // moved.
        parent.on[WM_COMMAND] = [this](WPARAM wParam, LPARAM lParam) {
            EXPECT_EQ(LOWORD(wParam), 77);
            EXPECT_EQ(reinterpret_cast<HWND>(lParam), control);
            codes.push_back(HIWORD(wParam));
            return 0;
        };
        Pump();
    }
    LRESULT Send(UINT message, WPARAM wParam = 0, LPARAM lParam = 0) {
        return SendMessageW(control, message, wParam, lParam);
    }
    std::vector<int> codes;  // outlives the window, which reports to its end
    TestWindow parent;
    HWND control;
};

}  // namespace

TEST(Edit, TypesSelectsAndReports) {
    Fixture edit(u"EDIT", WS_BORDER, u"old", 200, 26);
    SetFocus(edit.control);
    // From 0 to -1 selects the whole text, so the first letter typed replaces "old".
    edit.Send(EM_SETSEL, 0, -1);
    Type(u"Größe");
    EXPECT_EQ(TextOf(edit.control), "Größe");
    EXPECT_EQ(edit.codes.front(), EN_SETFOCUS);
    // Five letters make five changes. Replacing the selection with the first letter counts as one
    // change, not as a deletion and an insertion.
    EXPECT_EQ(std::count(edit.codes.begin(), edit.codes.end(), EN_CHANGE), 5);
    Key(VK_BACK);
    Key(VK_HOME, kShift);
    // Neither expected value is 9, so a message that writes nothing is noticed.
    DWORD from = 9, to = 9;
    edit.Send(EM_GETSEL, reinterpret_cast<WPARAM>(&from), reinterpret_cast<LPARAM>(&to));
    EXPECT_EQ(from, 0u);
    // Backspace has left "Größ". Positions count UTF-16 units, of which it has four, and not its
    // six bytes in UTF-8.
    EXPECT_EQ(to, 4u);
    edit.Send(EM_REPLACESEL, TRUE, Text(u"x"));
    EXPECT_EQ(TextOf(edit.control), "x");
    SetFocus(edit.parent.window);
    EXPECT_EQ(edit.codes.back(), EN_KILLFOCUS);
}

// The letters typed before and after show that the field accepts keys, so it is Alt that keeps the
// two in between out of the text.
TEST(Edit, AltWithALetterTypesNothing) {
    for (const DWORD style : {DWORD{0}, DWORD{ES_MULTILINE}}) {
        Fixture edit(u"EDIT", style, u"", 200, 60);
        SetFocus(edit.control);
        Type(u"a");
        Key('F', kAlt);
        Key(VK_OEM_PLUS, kAlt | kShift);
        Type(u"b");
        EXPECT_EQ(TextOf(edit.control), "ab");
    }
}

// A script can make a value shorter while its field is edited. What was selected must not be, or the next key replaces
// it.
TEST(Edit, APlaceBehindTheTextIsItsEnd) {
    Fixture edit(u"EDIT", 0, u"old", 200, 26);
    SetFocus(edit.control);
    edit.Send(EM_SETSEL, 0, -1);
    // The text ends at 3, so 7 is taken as 3 and the two letters make "older". Had the selection
    // of the whole text stayed, they would leave just "er".
    edit.Send(EM_SETSEL, 7, 7);
    Type(u"er");
    EXPECT_EQ(TextOf(edit.control), "older");
    Fixture combo(u"COMBOBOX", CBS_DROPDOWN, u"", 200, 200);
    SetFocus(combo.control);
    SetWindowTextW(combo.control, u"old");
    // CB_SETEDITSEL packs start and end into lParam, where EM_SETSEL takes them as two arguments.
    combo.Send(CB_SETEDITSEL, 0, MAKELPARAM(0, 3));
    combo.Send(CB_SETEDITSEL, 0, MAKELPARAM(7, 7));
    Type(u"er");
    EXPECT_EQ(TextOf(combo.control), "older");
}

// What a subclass keeps never reaches the control; what it passes on does.
TEST(Edit, SubclassComesFirst) {
    Fixture edit(u"EDIT", 0, u"", 200, 26);
    // Static because a lambda that is passed as a plain function pointer cannot capture a local
    // variable. It outlives the test, so it is cleared before use.
    static std::vector<WPARAM> keys;
    keys.clear();
    SetWindowSubclass(
        edit.control,
        [](HWND window, UINT message, WPARAM wParam, LPARAM lParam, UINT_PTR, DWORD_PTR) -> LRESULT {
            if (message == WM_KEYDOWN) keys.push_back(wParam);
            // B is stopped as a key, before it becomes a character. C passes as a key and is
            // stopped as a character on the next line. Both are missing from the text, yet both
            // key presses are recorded.
            if (message == WM_KEYDOWN && wParam == 'B') return 0;
            if (message == WM_CHAR && wParam == u'c') return 0;
            // Escape goes to the parent instead of the control, which makes it the one WM_KEYDOWN
            // that the parent counts.
            if (message == WM_KEYDOWN && wParam == VK_ESCAPE)
                return SendMessageW(GetParent(window), message, wParam, lParam);
            return DefSubclassProc(window, message, wParam, lParam);
        },
        1, 0);
    SetFocus(edit.control);
    Type(u"abcd");
    EXPECT_EQ(TextOf(edit.control), "ad");
    Key(VK_ESCAPE);
    EXPECT_EQ(edit.parent.Last(WM_KEYDOWN).wParam, static_cast<WPARAM>(VK_ESCAPE));
    EXPECT_EQ(edit.parent.Count(WM_KEYDOWN), 1u) << "other keys do not go on to the parent";
    EXPECT_EQ(keys, (std::vector<WPARAM>{'A', 'B', 'C', 'D', VK_ESCAPE}));
}

TEST(Edit, SeveralLinesBeginAtTheSideOfTheirTextUntilTheyAreAligned) {
    Fixture edit(u"EDIT", ES_MULTILINE);
    // Where no text stands, any place is that of its end.
    const auto isAtRight = [&] {
        return edit.Send(EM_CHARFROMPOS, 0, MAKELPARAM(5, 8)) == edit.Send(EM_CHARFROMPOS, 0, MAKELPARAM(95, 8));
    };
    SetWindowTextW(edit.control, u"ab");
    EXPECT_FALSE(isAtRight());
    // The digit, the full stop and the blank have no strong direction. The Hebrew letters are the
    // first that do, and they move the line to the right.
    SetWindowTextW(edit.control, u"1. \u05D0\u05D1");
    EXPECT_TRUE(isAtRight());
    // An alignment set explicitly wins over the direction of the text.
    edit.Send(EM_SETALIGNMENT, ES_LEFT);
    EXPECT_FALSE(isAtRight());
}

TEST(Edit, SeveralLinesCountAsCallersDo) {
    Fixture edit(u"EDIT", ES_MULTILINE | ES_AUTOVSCROLL | WS_VSCROLL | ES_READONLY);
    SetWindowTextW(edit.control, u"one\r\ntwo\r\nthree");
    EXPECT_EQ(GetWindowTextLengthW(edit.control), 15);
    EXPECT_EQ(TextOf(edit.control), "one\r\ntwo\r\nthree");
    // Line breaks count as two characters here: "one" takes 0 to 2, its break 3 and 4, and "two"
    // begins at 5.
    edit.Send(EM_SETSEL, 5, 8);  // "two"
    DWORD from = 0, to = 0;
    edit.Send(EM_GETSEL, reinterpret_cast<WPARAM>(&from), reinterpret_cast<LPARAM>(&to));
    EXPECT_EQ(from, 5u);
    EXPECT_EQ(to, 8u);
    SetFocus(edit.control);
    Type(u"x");
    EXPECT_EQ(GetWindowTextLengthW(edit.control), 15) << "read-only";
    edit.Send(EM_SETREADONLY, FALSE);
    edit.Send(EM_LIMITTEXT, 13);  // where a line break is one character
    // "two" is still selected, as the key typed before changed nothing. With one character for
    // each break the text has 13: w replaces three and leaves 11, x and y fill it up to 13, and z
    // finds no room.
    Type(u"wxyz");
    EXPECT_EQ(TextOf(edit.control), "one\r\nwxy\r\nthree");
}

TEST(Edit, TakesTheColoursOfItsParent) {
    // A read-only field asks its parent with WM_CTLCOLORSTATIC, an editable one with
    // WM_CTLCOLOREDIT.
    for (DWORD style : {DWORD{0}, ES_READONLY}) {
        Fixture edit(u"EDIT", style);
        HBRUSH brush = CreateSolidBrush(RGB(44, 44, 50));
        edit.parent.on[style ? WM_CTLCOLORSTATIC : WM_CTLCOLOREDIT] = [&](WPARAM dc, LPARAM) {
            SetTextColor(reinterpret_cast<HDC>(dc), RGB(236, 236, 240));
            return reinterpret_cast<LRESULT>(brush);
        };
        // The Fixture has already handled its messages before the handler was set, so the control
        // must be told to paint again.
        InvalidateRect(edit.control, nullptr, TRUE);
        Pump();
        // The middle of a control of 200 by 150, away from its border and its empty first line.
        EXPECT_EQ(Screenshot(edit.control).At(100, 75), RGB(44, 44, 50));
        DeleteObject(brush);
    }
}

TEST(Button, ClicksOnceHoweverItIsPressed) {
    Fixture button(u"BUTTON", BS_PUSHBUTTON, u"Go", 80, 26);
    Click(button.control, 40, 13);
    SetFocus(button.control);
    Key(VK_SPACE);
    button.Send(BM_CLICK);
    // The list is compared as a whole, so taking the focus must not add a code of its own.
    EXPECT_EQ(button.codes, (std::vector<int>{BN_CLICKED, BN_CLICKED, BN_CLICKED}));
    EnableWindow(button.control, FALSE);
    Click(button.control, 40, 13);
    EXPECT_EQ(button.codes.size(), 3u);
}

TEST(Button, ChecksAndRadioGroups) {
    Fixture box(u"BUTTON", BS_AUTOCHECKBOX, u"Tick", 80, 26);
    Click(box.control, 10, 13);
    EXPECT_EQ(box.Send(BM_GETCHECK), static_cast<LRESULT>(BST_CHECKED));
    box.Send(BM_SETCHECK, BST_UNCHECKED);
    EXPECT_EQ(box.codes.size(), 1u) << "setting it is no click";

    TestWindow parent;
    std::vector<HWND> radios;
    for (int i = 0; i < 4; ++i) {  // two groups of two
        // Radio buttons 0 and 2 begin a group, and each group runs until the next button with
        // WS_GROUP.
        const DWORD group = i % 2 == 0 ? WS_GROUP : 0;
        radios.push_back(CreateWindowExW(0, u"BUTTON", u"r", WS_CHILD | WS_VISIBLE | BS_AUTORADIOBUTTON | group, 0,
                                         30 * i, 80, 26, parent.window, MenuId(i), nullptr, nullptr));
    }
    Pump();
    // Choosing 3 clears 2, which is in the same group, and leaves 0 alone. That gives "1001".
    for (int i : {0, 2, 3}) SendMessageW(radios[static_cast<size_t>(i)], BM_CLICK, 0, 0);
    std::string state;
    for (HWND radio : radios) state += SendMessageW(radio, BM_GETCHECK, 0, 0) ? '1' : '0';
    EXPECT_EQ(state, "1001");
}

TEST(Combo, ChoosesAndTellsOnlyOfTheUser) {
    Fixture combo(u"COMBOBOX", CBS_DROPDOWNLIST, u"", 120, 200);
    for (auto text : {u"Points", u"Inches", u"Centimetres"}) combo.Send(CB_ADDSTRING, 0, Text(text));
    // -1 means that no row is chosen; adding rows does not choose one.
    EXPECT_EQ(combo.Send(CB_GETCURSEL), -1);
    combo.Send(CB_SETCURSEL, 1);
    EXPECT_TRUE(combo.codes.empty());
    EXPECT_EQ(TextOf(combo.control), "Inches");
    RECT client;
    GetClientRect(combo.control, &client);
    EXPECT_LT(client.bottom, 50) << "the height given is that of the open list";
    SetFocus(combo.control);
    // While the list is closed, an arrow key chooses the next row at once and reports it, unlike
    // in an open list.
    Key(VK_DOWN);
    EXPECT_EQ(combo.Send(CB_GETCURSEL), 2);
    EXPECT_EQ(combo.codes.back(), CBN_SELCHANGE);
}

TEST(Combo, StaysOpenWhenThePressThatOpenedItEnds) {
    Fixture combo(u"COMBOBOX", CBS_DROPDOWNLIST, u"", 120, 200);
    for (auto text : {u"Points", u"Inches", u"Centimetres"}) combo.Send(CB_ADDSTRING, 0, Text(text));
    // x is 300 and the box ends at 130, so the press and its release both lie outside. The release
    // belongs to a press from before the list opened and must not close it as a click elsewhere
    // would.
    PressMouse(combo.parent.window, 300, 10);
    combo.Send(CB_SHOWDROPDOWN, TRUE);  // as on a page, where the box comes with the press
    ReleaseMouse(combo.parent.window, 300, 10);
    Key(VK_DOWN);
    EXPECT_EQ(std::ranges::count(combo.codes, CBN_SELCHANGE), 0) << "a row is only chosen when the list closes";
    // Return closes the list and thereby makes the marked row the chosen one.
    Key(VK_RETURN);
    EXPECT_EQ(combo.codes.back(), CBN_SELENDOK);
}

TEST(Combo, AnOpenListWithNothingChosenBeginsBeforeItsFirstRow) {
    // The keys pressed in the open list, and the row chosen afterwards. One Down marks row 0 and
    // two mark row 1. Without a Down nothing is marked, so leaving the list keeps -1.
    const std::pair<std::vector<int>, int> cases[] = {
        {{VK_RETURN}, -1}, {{VK_TAB}, -1}, {{VK_DOWN, VK_RETURN}, 0}, {{VK_DOWN, VK_DOWN, VK_TAB}, 1}};
    for (const auto& [keys, chosen] : cases) {
        Fixture combo(u"COMBOBOX", CBS_DROPDOWNLIST, u"", 120, 200);
        for (auto text : {u"Road", u"Rail", u"Air"}) combo.Send(CB_ADDSTRING, 0, Text(text));
        SetFocus(combo.control);
        combo.Send(CB_SHOWDROPDOWN, TRUE);
        for (const int key : keys) Key(key);
        EXPECT_EQ(combo.Send(CB_GETCURSEL), chosen) << keys.size() << " keys, the first " << keys[0];
    }
}

TEST(Combo, WithoutRowsHasNoListAndCanBeTypedInto) {
    Fixture combo(u"COMBOBOX", CBS_DROPDOWN, u"", 120, 200);
    SetFocus(combo.control);
    // With no rows to show, this must not open a list that would take the keys from the box.
    combo.Send(CB_SHOWDROPDOWN, TRUE);
    Type(u"Sea");
    EXPECT_EQ(TextOf(combo.control), "Sea");
}

TEST(Combo, WhatTheKeysHaveMarkedIsChosenHoweverTheListIsLeft) {
    // Ways to leave the list, and the row chosen afterwards. Row 1 is chosen at first and Down
    // marks row 2, so 2 means that the mark was taken over. Escape alone goes back to 1. The
    // second case also moves the pointer below the box first, which must not undo what the keys
    // marked.
    const std::pair<std::function<void(HWND)>, int> cases[] = {
        {[](HWND parent) { PressMouse(parent, 390, 290); }, 2},
        {[](HWND parent) { MoveMouse(parent, 20, 40), PressMouse(parent, 390, 290); }, 2},
        {[](HWND) { Key('S', kControl); }, 2},
        {[](HWND) { Key(VK_TAB); }, 2},
        {[](HWND) { Key(VK_ESCAPE); }, 1}};
    // Names the failing case in the message, since a function cannot be printed.
    int number = 0;
    for (const auto& [leave, chosen] : cases) {
        for (const DWORD kind : {CBS_DROPDOWNLIST, CBS_DROPDOWN}) {
            Fixture combo(u"COMBOBOX", kind, u"", 120, 200);
            for (auto text : {u"Road", u"Rail", u"Sea"}) combo.Send(CB_ADDSTRING, 0, Text(text));
            combo.Send(CB_SETCURSEL, 1);
            SetFocus(combo.control);
            combo.Send(CB_SHOWDROPDOWN, TRUE);
            Key(VK_DOWN);
            leave(combo.parent.window);
            EXPECT_EQ(combo.Send(CB_GETCURSEL), chosen) << number;
            // Ends the press that some cases begin, so that the next round starts with the button
            // up.
            ReleaseMouse(combo.parent.window, 390, 290);
        }
        ++number;
    }
}

TEST(Combo, WhatIsTypedOrComposedOverItsOpenListGoesIntoTheBox) {
    Fixture combo(u"COMBOBOX", CBS_DROPDOWN, u"", 120, 200);
    for (auto text : {u"Road", u"Rail"}) combo.Send(CB_ADDSTRING, 0, Text(text));
    SetFocus(combo.control);
    // Empties the box, opens its list and runs the given input, then returns the text of the box.
    // The three uses share one control, so the text must be cleared each time.
    const auto afterOpening = [&](auto&& hands) {
        SetWindowTextW(combo.control, u"");
        combo.Send(CB_SHOWDROPDOWN, TRUE);
        Pump();
        // An input method ends what is being composed when the focus goes elsewhere.
        EXPECT_EQ(GetFocus(), combo.control);
        hands();
        return TextOf(combo.control);
    };
    EXPECT_EQ(afterOpening([] { Type(u"Sea"); }), "Sea");
    // Typing has chosen no row, so Down begins at the first one, and Return puts its text into the
    // box.
    EXPECT_EQ(afterOpening([] { Key(VK_DOWN), Key(VK_RETURN); }), "Road");
    EXPECT_EQ(afterOpening([] {
                  // The second composition replaces the first, and the commit replaces both, so no
                  // kana is left in the final text.
                  Compose(u"\u3088\u3046");
                  Compose(u"\u3088\u3046\u304D");
                  Commit(u"\u967D\u6C17");
                  Type(u"!");
              }),
              "\u967D\u6C17!");
}

TEST(ScrollBar, ReportsAndWaitsForThePosition) {
    Fixture bar(u"SCROLLBAR", SBS_VERT, u"", 14, 150);
    SCROLLINFO info;
    info.fMask = SIF_RANGE | SIF_PAGE | SIF_POS | SIF_DISABLENOSCROLL;
    info.nMax = 100000;
    info.nPage = 1000;
    info.nPos = 50000;
    EXPECT_EQ(SetScrollInfo(bar.control, SB_CTL, &info, TRUE), 50000);
    std::vector<int> codes;
    int track = 0;
    // wParam has just 16 bits for a position, so the handler asks the bar for the full one. It
    // does not set a new position, which the check after the click relies on.
    bar.parent.on[WM_VSCROLL] = [&](WPARAM wParam, LPARAM from) {
        EXPECT_EQ(reinterpret_cast<HWND>(from), bar.control);
        codes.push_back(LOWORD(wParam));
        SCROLLINFO now;
        now.fMask = SIF_TRACKPOS;
        GetScrollInfo(bar.control, SB_CTL, &now);
        track = std::max(track, now.nTrackPos);
        return 0;
    };
    // y is 140 of 150, below the thumb in the middle, so the click asks for one page down.
    Click(bar.control, 7, 140);
    EXPECT_EQ(codes, (std::vector<int>{SB_PAGEDOWN, SB_ENDSCROLL}));
    info.fMask = SIF_ALL;
    GetScrollInfo(bar.control, SB_CTL, &info);
    EXPECT_EQ(info.nPos, 50000) << "its window decides";

    codes.clear();
    // Position 50000 of 100000 puts the thumb in the middle, so a press at 75 of 150 takes hold of
    // it.
    PressMouse(bar.control, 7, 75);
    MoveMouse(bar.control, 7, 149);
    ReleaseMouse(bar.control, 7, 149);
    EXPECT_EQ(codes.front(), SB_THUMBTRACK);
    EXPECT_EQ(codes.back(), SB_ENDSCROLL);
    EXPECT_GT(track, 65536) << "more than 16 bits";
    // Changes the position alone; the range and the page stay as they were.
    info.fMask = SIF_POS;
    info.nPos = 200000;
    SetScrollInfo(bar.control, SB_CTL, &info, TRUE);
    GetScrollInfo(bar.control, SB_CTL, &info);
    // The range includes its end, so the last position that still fills a page of 1000 is 100000 -
    // 1000 + 1 = 99001.
    EXPECT_EQ(info.nPos, 99001) << "the last page is full";
}

TEST(ScrollBar, OfAWindowTakesRoomWhileItIsNeeded) {
    TestWindow parent;
    TestWindow window(WS_CHILD | WS_VISIBLE | WS_VSCROLL, &parent, {0, 0, 200, 100});
    SCROLLINFO info;
    info.fMask = SIF_RANGE | SIF_PAGE;
    RECT narrow, wide;
    // 0 to 500 are 501 positions. A page of 100 does not show them all and needs a bar; the page
    // of 600 below does, and the bar goes.
    info.nMax = 500;
    info.nPage = 100;
    SetScrollInfo(window.window, SB_VERT, &info, TRUE);
    GetClientRect(window.window, &narrow);
    info.nPage = 600;
    SetScrollInfo(window.window, SB_VERT, &info, TRUE);
    GetClientRect(window.window, &wide);
    EXPECT_EQ(wide.right, 200);
    EXPECT_EQ(narrow.right, 200 - GetSystemMetrics(SM_CXVSCROLL));
    // The window must also be told of its new width when the bar goes, or its content would stay
    // laid out for the narrow one.
    EXPECT_EQ(window.Last(WM_SIZE).lParam, MAKELPARAM(200, 100));
}

TEST(Trackbar, FollowsThePointer) {
    Fixture bar(u"msctls_trackbar32", TBS_BOTH | TBS_NOTICKS, u"", 200, 24);
    bar.Send(TBM_SETRANGE, TRUE, MAKELPARAM(0, 20));
    bar.Send(TBM_SETPOS, TRUE, 5);
    std::vector<int> codes;
    LRESULT seen = 0;
    bar.parent.on[WM_HSCROLL] = [&](WPARAM wParam, LPARAM) {
        codes.push_back(LOWORD(wParam));
        // Reads the position during the notification, so the bar must have moved before it tells
        // its parent.
        return seen = bar.Send(TBM_GETPOS);
    };
    Click(bar.control, 100, 12);
    // 100 of 200 pixels is the middle, and the middle of 0 to 20 is 10. The tolerance of 1 leaves
    // room for margins at the ends.
    EXPECT_NEAR(static_cast<double>(seen), 10, 1);
    EXPECT_EQ(codes.front(), SB_THUMBTRACK);
    EXPECT_EQ(codes.back(), SB_ENDSCROLL);
    SetFocus(bar.control);
    codes.clear();
    Key(VK_RIGHT);
    EXPECT_EQ(codes, (std::vector<int>{SB_LINEDOWN, SB_ENDSCROLL}));
}

TEST(Tree, TellsWhoChose) {
    Fixture tree(u"SysTreeView32", TVS_HASBUTTONS | TVS_SHOWSELALWAYS);
    // Adds an item below the given one, or at the top level for null, and returns its handle so
    // that others can be put below it.
    auto add = [&](HTREEITEM above, const char16_t* text, LPARAM data) {
        TVINSERTSTRUCTW insert;
        insert.hParent = above;
        insert.item.mask = TVIF_TEXT | TVIF_PARAM;
        insert.item.pszText = Writable(text);
        insert.item.lParam = data;
        return reinterpret_cast<HTREEITEM>(tree.Send(TVM_INSERTITEMW, 0, reinterpret_cast<LPARAM>(&insert)));
    };
    std::vector<std::pair<UINT, LPARAM>> choices;
    tree.parent.on[WM_NOTIFY] = [&](WPARAM, LPARAM lParam) {
        const auto* note = reinterpret_cast<const NMTREEVIEWW*>(lParam);
        if (note->hdr.code == TVN_SELCHANGEDW) choices.emplace_back(note->action, note->itemNew.lParam);
        return 0;
    };
    HTREEITEM first = add(nullptr, u"Chapter", 1);
    add(first, u"Section", 2);
    HTREEITEM last = add(nullptr, u"Appendix", 3);
    EXPECT_TRUE(choices.empty()) << "filling chooses nothing";
    tree.Send(TVM_SELECTITEM, TVGN_CARET, reinterpret_cast<LPARAM>(last));
    SetFocus(tree.control);
    // "Section" is hidden in its closed chapter, so Up goes from "Appendix" straight to "Chapter".
    Key(VK_UP);
    // Once the chapter is open, Down reaches "Section", whose data is 2.
    tree.Send(TVM_EXPAND, TVE_EXPAND, reinterpret_cast<LPARAM>(first));
    Key(VK_DOWN);
    Click(tree.control, 60, 8);
    // Pairs of who chose and the data of the item. The program's own choice is reported too, but
    // as TVC_UNKNOWN.
    EXPECT_EQ(choices, (std::vector<std::pair<UINT, LPARAM>>{
                           {TVC_UNKNOWN, 3}, {TVC_BYKEYBOARD, 1}, {TVC_BYKEYBOARD, 2}, {TVC_BYMOUSE, 1}}));
    // A null item stands for the whole tree. The chosen item goes with it, and this must not be
    // reported as another choice.
    tree.Send(TVM_DELETEITEM, 0, 0);
    EXPECT_EQ(choices.size(), 4u);
}

TEST(ListView, RowsColumnsAndTicks) {
    Fixture list(u"SysListView32", LVS_REPORT | LVS_SINGLESEL | LVS_SHOWSELALWAYS);
    // A mask of 0 means that the styles given replace the whole set.
    list.Send(LVM_SETEXTENDEDLISTVIEWSTYLE, 0, LVS_EX_CHECKBOXES | LVS_EX_FULLROWSELECT);
    for (int i = 0; i < 2; ++i) {
        LVCOLUMNW column;
        column.mask = LVCF_TEXT | LVCF_WIDTH;
        column.pszText = Writable(i ? u"Size" : u"Name");
        column.cx = 90;
        EXPECT_EQ(list.Send(LVM_INSERTCOLUMNW, static_cast<WPARAM>(i), reinterpret_cast<LPARAM>(&column)), i);
    }
    struct Change {
        int row;
        UINT before, now;
        bool operator==(const Change&) const = default;
    };
    std::vector<Change> ticks, choices;
    std::vector<UINT> codes;
    list.parent.on[WM_NOTIFY] = [&](WPARAM, LPARAM lParam) {
        const auto* note = reinterpret_cast<const NMLISTVIEW*>(lParam);
        codes.push_back(note->hdr.code);
        if (note->hdr.code != LVN_ITEMCHANGED) return 0;
        // The state image holds the tick: 0x1000 is unticked and 0x2000 ticked. Their difference,
        // 0x3000, lies within the mask. A change of selection from 0 to LVIS_SELECTED has no bit
        // there and counts as a choice.
        const bool tick = (note->uOldState ^ note->uNewState) & LVIS_STATEIMAGEMASK;
        (tick ? ticks : choices).push_back({note->iItem, note->uOldState, note->uNewState});
        return 0;
    };
    for (int row = 0; row < 3; ++row) {
        LVITEMW item;
        item.mask = LVIF_TEXT | LVIF_PARAM;
        item.iItem = row;
        item.pszText = Writable(u"layer");
        item.lParam = 100 + row;
        EXPECT_EQ(list.Send(LVM_INSERTITEMW, 0, reinterpret_cast<LPARAM>(&item)), row);
        item.iSubItem = 1;
        item.pszText = Writable(u"4 KB");
        list.Send(LVM_SETITEMTEXTW, static_cast<WPARAM>(row), reinterpret_cast<LPARAM>(&item));
    }
    // New rows get their empty boxes without a report, so a parent does not take filling the list
    // for ticking.
    EXPECT_TRUE(ticks.empty());
    LVITEMW state;
    state.stateMask = LVIS_STATEIMAGEMASK;
    state.state = INDEXTOSTATEIMAGEMASK(2);
    list.Send(LVM_SETITEMSTATE, 1, reinterpret_cast<LPARAM>(&state));
    EXPECT_EQ(ticks, (std::vector<Change>{{1, INDEXTOSTATEIMAGEMASK(1), INDEXTOSTATEIMAGEMASK(2)}}));

    SetFocus(list.control);
    Key(VK_DOWN);
    Key(VK_DOWN);
    // -1 starts the search before the first row, so row 0 can be found as well.
    const auto chosen = static_cast<int>(list.Send(LVM_GETNEXTITEM, static_cast<WPARAM>(-1), LVNI_SELECTED));
    EXPECT_GE(chosen, 1);
    // The row that gains the selection is reported last, after the one that loses it. A parent
    // that follows the reports thus ends with the right row.
    EXPECT_EQ(choices.back(), (Change{chosen, 0, LVIS_SELECTED}));
    LVITEMW read;
    WCHAR text[20];
    read.mask = LVIF_PARAM | LVIF_TEXT;
    read.iItem = chosen;
    read.iSubItem = 1;
    read.pszText = text;
    // The size of the buffer in characters, with room for the terminating zero.
    read.cchTextMax = 20;
    EXPECT_TRUE(list.Send(LVM_GETITEMW, 0, reinterpret_cast<LPARAM>(&read)));
    EXPECT_EQ(read.lParam, 100 + chosen);
    EXPECT_EQ(std::u16string(text), u"4 KB");

    codes.clear();
    Key(VK_RETURN);
    EXPECT_EQ(codes, (std::vector<UINT>{LVN_ITEMACTIVATE}));
    codes.clear();
    // A double click has a code of its own and does not also count as activation, so a parent that
    // handles both codes acts once.
    DoubleClick(list.control, 60, 35);
    EXPECT_EQ(std::count(codes.begin(), codes.end(), NM_DBLCLK), 1);
    EXPECT_EQ(std::count(codes.begin(), codes.end(), LVN_ITEMACTIVATE), 0);
}

TEST(Tooltip, ShowsTheToolUnderThePointer) {
    TestWindow window;
    HWND tips = CreateWindowExW(WS_EX_TOPMOST, u"tooltips_class32", nullptr, WS_POPUP | TTS_NOPREFIX | TTS_ALWAYSTIP,
                                CW_USEDEFAULT, CW_USEDEFAULT, CW_USEDEFAULT, CW_USEDEFAULT, window.window, nullptr,
                                nullptr, nullptr);
    TOOLINFOW tool;
    // With TTF_SUBCLASS the tooltip watches the window's mouse messages itself, and the test need
    // not pass them on.
    tool.uFlags = TTF_SUBCLASS;
    tool.hwnd = window.window;
    tool.uId = 1;
    tool.rect = {100, 100, 150, 150};
    // The angle brackets, the ampersand and the line break must be shown as they stand, not read
    // as markup or as a shortcut prefix.
    tool.lpszText = u"Save <b> & close\nCtrl+S";
    SendMessageW(tips, TTM_ADDTOOLW, 0, reinterpret_cast<LPARAM>(&tool));
    MoveMouse(window.window, 120, 118);
    MoveMouse(window.window, 120, 120);
    EXPECT_TRUE(PumpUntil([] { return VisibleTooltip() == u"Save <b> & close\nCtrl+S"; }));
    // The window and uId in the structure say which tool is meant.
    SendMessageW(tips, TTM_DELTOOLW, 0, reinterpret_cast<LPARAM>(&tool));
    SendMessageW(tips, TTM_POP, 0, 0);
    EXPECT_TRUE(PumpUntil([] { return VisibleTooltip().empty(); }));
    MoveMouse(window.window, 125, 125);
    // The pointer is still inside the old rectangle. When the test succeeds, this waits for its
    // whole time limit, since no tip may appear.
    EXPECT_FALSE(PumpUntil([] { return !VisibleTooltip().empty(); }, 900));
}
