/*
 * Drives real windows the way a user does. Run takes a list of steps: functions that open a window
 * or check something, and lines of text that press, type or expect. A step that opens a dialog
 * does not return until the dialog closes, so the steps after it act on the open window, and what
 * it returns can be checked only later. Form supplies a dialog with its variables for the tests on
 * entering, names, cancelling and keys; the others build what they need, for layout, scrolling,
 * file dialogs, menus and work behind a progress window.
 */
#include "app/shell/dialogs/dialog.h"

#include <stdexcept>
#include <thread>

#include "app/chrome/painter.h"
#include "app/shell/dialogs/list_view.h"
#include "app/shell/dialogs/popup_menu.h"
#include "app/shell/dialogs/progress.h"
#include "platform/ui/dialogs.h"
#include "platform/ui/gdi.h"
#include "platform/ui/printing.h"
#include "platform/ui/window.h"
#include "reader.h"

namespace rireriredor {
namespace {

// Measures a single line, since GetTextExtentPoint32W does not break at line feeds; callers pass
// only the first line of a longer text.
int WidthIn(HFONT font, const std::u16string& text) {
    const HDC dc = CreateCompatibleDC(nullptr);
    SelectObject(dc, font);
    SIZE size;
    GetTextExtentPoint32W(dc, text.c_str(), static_cast<int>(text.size()), &size);
    DeleteDC(dc);
    return size.cx;
}

// Controls of every kind.
struct Form {
    // The controls are added in the order in which Tab visits them. Their conditions and actions
    // capture this, so a Form must stay where it was made.
    Form() {
        table.SetRows({{u"First", u"Valid"}, {u"Second", u"Unknown"}});
        dialog.BeginGroup(u"Passwords");
        dialog.Check(u"Require a &password to open the document", locked).Id(201);
        dialog.Password(u"Document open password:", password).Id(202).Indent().EnabledIf([this] { return locked; });
        dialog.Password(u"Confirm:", again).Beside().EnabledIf([this] { return locked; });
        dialog.BeginGroup(u"Appearance");
        dialog.Radio(u"Standard box", look, 0).Id(225);
        dialog.Radio(u"Typed name:", look, 1).Id(226);
        // Has no label and is announced by the name of the radio button before it, so the two must
        // stay next to each other.
        dialog.Text({}, name).Beside().EnabledIf([this] { return look == 1; });
        dialog.Radio(u"Image:", look, 2).Id(228);
        dialog.Path({}, image, PathKind::Open).Beside().EnabledIf([this] { return look == 2; });
        dialog.EndGroup();
        dialog.Choice(u"Printing allowed:", {u"None", u"Low resolution (150 dpi)"}, printing);
        dialog.Number(u"Copies (0 = none):", copies, 0, 99);
        dialog.Number(u"Scale:", scale, 0.1, 4).Beside();
        dialog.List(u"Stamps:", rows, row, 3);
        dialog.Button(u"Add...", [this] { rows.push_back(u"New"); }).Beside();
        // The condition guards the erase: row is -1 while nothing is chosen, which would point
        // before the first element.
        dialog.Button(u"&Remove", [this] { rows.erase(rows.begin() + row); }).Beside().EnabledIf([this] {
            return row >= 0;
        });
        dialog.Table({}, table, 2).Id(239);
        dialog.TextArea(u"Details", details, 2);
        dialog.Note(
            u"Search & Highlight leaves the file as it is until it is saved, and so does all that is set here.");
        dialog.Answer(213, u"Save Encrypted Copy As...");
        dialog.Buttons(u"Apply on Save");
        // Refuse shows the reason and gives false, which keeps the dialog open.
        dialog.check = [this] { return password == again || dialog.Refuse(u"The open passwords do not match."); };
    }
    // Only makes the step. The answer stays -1 until the dialog has closed, which tells a dialog
    // still open from a cancelled one with 0.
    driver::Step Open() {
        return [this] { answer = dialog.Run(); };
    }
    int Focus() const { return GetDlgCtrlID(GetFocus()); }

    bool locked = false;
    std::u16string password, again, name, image, details;
    int look = 0, printing = 0, copies = 1, row = -1, answer = -1;
    double scale = 1;
    Dialog::Texts rows = {u"[text] Draft", u"[text] Final"};
    ListView table{{{u"Field", 120}, {u"Signature"}}, {.ticks = true}};
    // Comes last so that it is destroyed first, while the variables its controls are bound to
    // still exist.
    Dialog dialog{u"Sample"};
};

using Dialogs = ReaderTest;

TEST_F(Dialogs, VariablesGetWhatWasEntered) {
    Form form;
    const std::u16string image = Write("with blanks.pdf", "");
    // The order matters: the password fields are enabled only by the first box, and the typed name
    // only by its radio button. Both "a = b" as a value and "Copies (0 = none)" as a name contain
    // an equals sign and have to arrive whole. The scale is 0.5 in Arabic digits, and \\n stands
    // for a line break in the text. Removing Draft and then adding a row leaves Final and New.
    Run({form.Open(),
         "set Require a password to open the document = on",
         "set #202 = a = b",
         "set Confirm = a = b",
         "set Typed name = on",
         "set Typed name = Zoë",
         "set Image: = on",
         "press Browse",
         "file " + Path("with blanks.pdf"),
         "set Printing allowed = Low resolution (150 dpi)",
         "set Copies (0 = none) = 12",
         "set Scale = ٠٫٥",
         "set Stamps = Draft",
         "press Remove",
         "press Add…",
         "expect Final New",
         "set #239 = Unknown",
         "set First = on",
         "set Details = one\\ntwo",
         "expect Search & Highlight",
         "press Save Encrypted Copy As..."});
    EXPECT_EQ(form.answer, 213);
    // The typed name is kept although the choice has since moved on to the image and disabled its
    // field.
    EXPECT_EQ(std::tie(form.locked, form.password, form.name, form.image, form.details),
              std::make_tuple(true, u"a = b", u"Zoë", image, u"one\ntwo"));
    EXPECT_EQ(std::tie(form.look, form.printing, form.copies, form.scale), std::make_tuple(2, 1, 12, 0.5));
    EXPECT_EQ(form.rows, (Dialog::Texts{u"[text] Final", u"New"}));
    EXPECT_TRUE(form.table.Chosen() == 1 && form.table.IsTicked(0) && !form.table.IsTicked(1));
}

TEST_F(Dialogs, EveryFieldHasANameForScreenReaders) {
    Form form;
    std::vector<std::u16string> names;
    Run({form.Open(),
         [&] {
             // Controls without an Id of their own are found in this range; GetDlgItem gives null
             // for numbers not in use. The tab stop leaves out labels and notes, but not disabled
             // fields such as Confirm, as only the style is looked at.
             for (int id = 0x6000; id < 0x6040; ++id) {
                 const HWND field = GetDlgItem(form.dialog.Window(), id);
                 if (field && (GetWindowLongPtrW(field, GWL_STYLE) & WS_TABSTOP))
                     names.push_back(ui_test::SpokenName(field));
             }
             EXPECT_EQ(ui_test::SpokenName(GetDlgItem(form.dialog.Window(), 202)), u"Document open password");
             EXPECT_EQ(ui_test::SpokenName(GetDlgItem(form.dialog.Window(), 239)), u"Remove");
         },
         "press Cancel"});
    EXPECT_EQ(names, (std::vector<std::u16string>{u"Confirm", u"Typed name", u"Image", u"Browse...",
                                                  u"Printing allowed", u"Copies (0 = none)", u"Scale", u"Stamps",
                                                  u"Add...", u"Remove", u"Details"}));
}

TEST_F(Dialogs, StayOpenUntilAllIsRightAndCancelPutsEverythingBack) {
    Form form;
    // 1.5 is refused with a message, and after it the focus is back in the field, so that 7
    // replaces the entry. The variable has the 7 while the dialog is still open. Next the unequal
    // passwords are refused, and Esc then has to undo all of it, also the row that the Add button
    // put into the list with code of its own.
    Run({form.Open(), "set Copies = 1.5", "press OK", "expect Enter a whole number from 0 to 99.", "press OK", "type 7",
         [&] { EXPECT_EQ(form.copies, 7); }, "set #201 = on", "set #202 = x", "key Enter", "expect do not match",
         "press OK", "set Image = on", "press Add", "key Esc"});
    EXPECT_EQ(std::tie(form.answer, form.copies, form.locked, form.password, form.look),
              std::make_tuple(0, 1, false, u"", 0));
    EXPECT_EQ(form.rows.size(), 2u);
}

TEST_F(Dialogs, WorkWithKeysAlone) {
    Form form;
    const auto focusIs = [&](int id) { return [&form, id] { EXPECT_EQ(form.Focus(), id); }; };
    // Tab passes over the disabled passwords and stops once for the whole radio group, at the
    // chosen button. Up from the first button, 225, wraps round to the last, 228, and Up again
    // gives 226, which enables the name field for the next Tab. Alt+P comes from the & in the
    // label of the first box.
    Run({form.Open(), focusIs(201), "key Tab", focusIs(225), "key Up", focusIs(228), "key Up", "key Tab", "type Al",
         "key Shift+Tab", focusIs(226), "key Shift+Tab", focusIs(201), "key Alt+P",
         [&] { ui_test::PumpUntil([&] { return form.locked; }); }, "set #239 = First", "key Enter"});
    EXPECT_EQ(std::tie(form.answer, form.look, form.name, form.locked), std::make_tuple(IDOK, 1, u"Al", true));
}

TEST_F(Dialogs, NothingIsCutOrCoveredAtAnyResolution) {
    for (const int dpi : {96, 120, 192}) {
        ui_test::SetDpi(dpi);
        const std::u16string label = u"An uncommonly long label, as a wide font or another language makes it:";
        bool on = false;
        std::u16string text, status = u"Short";
        Dialog dialog(u"Sample");
        const std::vector<DialogControl> controls = {
            dialog.Check(label, on), dialog.Text(u"Name:", text).Beside(), dialog.Status(status),
            dialog.Button(label, [&] { status = label + u"\n" + label + u"\n" + label; })};
        const auto check = [&] {
            RECT all, before, rect, shared;
            GetWindowRect(dialog.Window(), &all);
            for (const DialogControl& control : controls) {
                GetWindowRect(control.Window(), &rect);
                const std::u16string shown = WindowText(control.Window());
                const auto font = reinterpret_cast<HFONT>(SendMessageW(control.Window(), WM_GETFONT, 0, 0));
                EXPECT_GT(rect.right - rect.left, WidthIn(font, shown.substr(0, shown.find(u'\n'))));
                // Asks for at least an eighth of an inch for each line: at 96 dpi, three lines
                // need 36 pixels.
                EXPECT_GE(rect.bottom - rect.top, (std::ranges::count(shown, u'\n') + 1) * dpi / 8);
                // The shared part equals the control itself only if the control lies wholly within
                // the window.
                EXPECT_TRUE(IntersectRect(&shared, &rect, &all) && EqualRect(&shared, &rect));
                EXPECT_FALSE(IntersectRect(&shared, &rect, &before));
                before = rect;
            }
        };
        // The click makes the status three lines long while the dialog is open, so the second
        // check sees whether the layout has made room for it.
        Run({[&] { dialog.Run(); }, check, [&] { ui_test::Click(controls[3].Window(), 9, 9); }, check, "press Cancel"});
        EXPECT_NE(status, u"Short");
    }
    ui_test::SetDpi(0);
}

TEST_F(Dialogs, OneThatIsHigherThanTheScreenScrollsAndKeepsItsButtons) {
    // Gets its full size at once: the fields are bound to its elements, which would move if it
    // grew.
    std::vector<std::u16string> values(60);
    Dialog dialog(u"Sample");
    std::vector<DialogControl> fields;
    for (std::u16string& value : values)
        fields.push_back(dialog.Text(&value == &values[40] ? u"&Far:" : u"Row:", value));
    const auto middleOf = [&](HWND window) {
        RECT rect;
        GetWindowRect(window, &rect);
        return POINT{(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
    };
    // WindowFromPoint names the window on top at that point, so a row that is scrolled out of
    // sight or covered does not get its own handle back.
    const auto isSeen = [&](HWND window) { return WindowFromPoint(middleOf(window)) == window; };
    const auto shows = [&](size_t seen, size_t hidden) {
        return [&, seen, hidden] {
            EXPECT_TRUE(isSeen(fields[seen].Window()) && !isSeen(fields[hidden].Window())) << seen;
            EXPECT_TRUE(isSeen(GetDlgItem(dialog.Window(), IDOK)));
        };
    };
    // Alt+F brings row 40 into view by moving the focus there. The wheel then scrolls to the end
    // and back to the top without moving the focus, so Tab goes on to row 41 and has to scroll to
    // it again.
    Run({[&] { dialog.Run(); }, shows(0, 59), "key Alt+F", "type far", shows(40, 0),
         [&] { ui_test::Wheel(fields[39].Window(), 9, 9, -20 * WHEEL_DELTA); }, shows(59, 0),
         [&] { ui_test::Wheel(dialog.Window(), 5, 5, 40 * WHEEL_DELTA); }, shows(0, 41), "key Tab", shows(41, 0),
         "press OK"});
    EXPECT_EQ(values[40], u"far");
}

TEST_F(Dialogs, AskAboutTheFileThatAnAddedExtensionLeadsTo) {
    Write("report.pdf", "old");
    std::optional<std::u16string> chosen;
    const auto choose = [&] { chosen = ChooseSaveFile({.path = base::DecodeUtf8(Path("first.pdf"))}); };
    // The name is typed without its extension, so the question must come after .pdf has been
    // added; asking about "report" would miss the file that exists. No leads back to the dialog,
    // which then has to be cancelled.
    const std::string question = "expect Replace report.pdf?";
    Run({choose, "key Ctrl+A", "type report", "key Enter", question, "press No", "press Cancel"});
    EXPECT_FALSE(chosen);
    Run({choose, "key Ctrl+A", "type report", "key Enter", question, "press Yes"});
    EXPECT_EQ(chosen, base::DecodeUtf8(Path("report.pdf")));
}

TEST_F(Dialogs, PickFilesFoldersColoursAndPrinters) {
    const std::vector<std::u16string> both = {Write("a b.pdf", "old"), Write("c.pdf", "")};
    const auto path = [&](const char* name) { return base::DecodeUtf8(Path(name)); };
    const FileTypes types = {{u"Text", u"*.txt"}, {u"Pictures", u"*.png;*.jpg"}};
    // Goes in as the type to begin with and comes back as the one used: 1 for Pictures, counted
    // from 0. Without it the first type supplies the extension, as for new.txt.
    int type = 0;
    std::optional<PrintChoice> print;
    Run({[&] { EXPECT_EQ(ChooseOpenFiles({}), both); },
         "file \"" + Path("a b.pdf") + "\" \"" + Path("c.pdf") + "\"",
         [&] { EXPECT_EQ(ChooseOpenFile({}), both[1]); },
         "type c.pdf",
         "key Enter",  // in the last one's folder
         [&] { EXPECT_EQ(ChooseSaveFile({.path = both[1]}), both[0]); },
         "file " + Path("a b.pdf"),
         [&] { EXPECT_EQ(ChooseSaveFile({.types = types}), path("new.txt")); },
         "file " + Path("new"),
         [&] { EXPECT_EQ(ChooseSaveFile({.types = types, .type = &type}), path("new.jpg")); },
         "file " + Path("new.jpg"),
         [&] { EXPECT_EQ(ChooseFolder({}).value_or(u"") + u"/c.pdf", both[1]); },
         "file " + base::Directory(Path("c.pdf")),
         [&] { EXPECT_FALSE(ChooseOpenFile({})); },
         "press Cancel",
         [&] { EXPECT_EQ(ChooseColour(0), RGB(255, 128, 1)); },
         "set HTML = #ff8001",
         "press OK",
         [&] { print = AskHowToPrint(nullptr); },
         "file " + Path("printed here.pdf")});
    EXPECT_EQ(type, 1);
    ASSERT_TRUE(print);
    EXPECT_EQ(print->file, path("printed here.pdf"));
}

TEST_F(Dialogs, MenusRunTheRowThatWasChosen) {
    std::string heard;
    const auto show = [&] {
        PopupMenu()
            .Add(u"&Cut && Paste\tCtrl+X", [&] { heard += "cut "; })
            .Line()
            .Add(
                u"Grey", [&] { heard += "grey "; }, false)
            .Sub(u"Status", PopupMenu().Sub(u"More", PopupMenu().Add(u"Rejected...", [&] { heard += "deep "; })))
            .Show(Window(), {300, 300});
    };
    // The last row is reached twice, first by opening one menu after the other, then by its name
    // alone. The grey row cannot be pressed, which makes the next run fail and leaves heard as it
    // is.
    Run({show, "press Cut & Paste", show, "press Status", "press More", "press Rejected", show, "press Rejected..."});
    EXPECT_NE(FailureOf({show, "press Grey"}), "");
    EXPECT_EQ(heard, "cut deep deep ");
}

TEST_F(Dialogs, WorkBehindAProgressWindowIsAwaitedOrCancelled) {
    // Cancelling is only a request: the work has to ask for it and return by itself, or the window
    // would wait on.
    const auto untilCancelled = [](Progress& progress) {
        progress.Report(u"Page 2 of 5", 2, 5);
        while (!progress.Cancelled()) std::this_thread::yield();
    };
    // Is looked at right after RunWithProgress returns, so it is true only if the call has waited
    // for the work to end.
    bool done = false;
    const auto slow = [&](Progress&) {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        done = true;
    };
    // Here the loop itself does the work, and Pump both handles the messages and tells by false
    // that Cancel was pressed.
    const auto inThisThread = [] {
        for (ProgressWindow window(u"Print", u"Printing"); window.Pump();) EXPECT_FALSE(IsWindowEnabled(DialogOwner()));
    };
    // What the work throws has to come out of RunWithProgress in the caller, and the owner must be
    // enabled again even then.
    const auto failing = [](Progress&) { throw std::runtime_error("full"); };
    Run({[&] { EXPECT_FALSE(RunWithProgress(u"Work", u"Starting", untilCancelled)); }, "expect Page 2 of 5",
         "press Cancel", [&] { EXPECT_TRUE(RunWithProgress(u"Work", u"Starting", slow)); }, [&] { EXPECT_TRUE(done); },
         inThisThread, "press Cancel",
         [&] { EXPECT_THROW(RunWithProgress(u"Work", u"", failing), std::runtime_error); }});
    EXPECT_TRUE(IsWindowEnabled(Window()));
}

TEST_F(Dialogs, WorkIsNotCancelledByKeysForThePageNorDisturbedByOtherWindows) {
    Open(ThreePages());
    Run({"key Ctrl+F"});
    const HWND find = App().find.dialog;
    ASSERT_TRUE(IsWindowEnabled(find));
    std::atomic<bool> isOver = false;
    // Set up before the work starts, since RunWithProgress returns only once isOver is set. The
    // keys arrive while the work waits; had one of them pressed Cancel, the result would not be
    // true.
    ui_test::After(100, [&] {
        ui_test::Key(VK_SPACE);
        ui_test::Key(VK_RETURN);
        EXPECT_FALSE(IsWindowEnabled(find) || IsWindowEnabled(Window()));
        isOver = true;
        isOver.notify_all();
    });
    EXPECT_TRUE(RunWithProgress(u"Save", u"Saving...", [&](Progress&) { isOver.wait(false); }));
    EXPECT_TRUE(IsWindowEnabled(find) && IsWindowEnabled(Window()));
}

TEST_F(Dialogs, WorkThatIsStuckIsLeftToItself) {
    // Shared, and captured by value below, because the work goes on after RunOrLeave has returned
    // and may outlast this test.
    const auto disk = std::make_shared<std::atomic<bool>>(false);  // whether it answers again
    CancelWork();
    EXPECT_FALSE(RunOrLeave(u"Open", u"Opening...", [disk](Progress&) { disk->wait(false); }));
    EXPECT_TRUE(IsWindowEnabled(Window()));
    *disk = true;
    // Wakes the work that was left behind, so that its thread does not wait for good.
    disk->notify_all();
}

}  // namespace
}  // namespace rireriredor
