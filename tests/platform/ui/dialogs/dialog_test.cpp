/*
 * Plays the user in dialogs, message boxes, menus and file choosers that are opened by
 * Windows-style calls and shown by Qt, and passes data through the clipboard. The opening calls
 * return only when they are answered, so a test hands the user's part to InNextDialog or After
 * first, then makes the call and checks what it returned. Ask builds the dialog that several tests
 * share and leaves its traces in Answers, because the window itself is gone when Ask returns.
 * Clipboard tests have to open the clipboard before they use it and close it before it can be
 * opened again.
 */
#include "platform/ui/dialogs.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QClipboard>
#include <QFileDialog>
#include <QImage>
#include <QKeyEvent>
#include <QMessageBox>
#include <QMimeData>
#include <QScreen>
#include <QUrl>
#include <QWindow>
#include <filesystem>
#include <future>

#include "platform/base/disk_answer.h"
#include "platform/base/files.h"
#include "platform/base/text.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/controls.h"
#include "platform/ui/dialog_testing.h"
#include "platform/ui/menu.h"
#include "platform/ui/program.h"
#include "platform/ui/shell.h"
#include "test_window.h"

using namespace desktop::testing;

namespace {

// What runs of Ask leave behind. The commands pile up when one object serves several runs, while
// the author and the dialog are those of the last run. The handle is set before the dialog runs,
// so the user's part can use it; afterwards it names a destroyed window.
struct Answers {
    HWND dialog = nullptr;
    std::u16string author;
    std::vector<int> commands;
};

// Asks for the author's name. The result is ten times the id of the button.
INT_PTR Ask(TestWindow& owner, Answers& answers, const std::function<void()>& user = {}) {
    TestWindow dialog(WS_POPUP | WS_CAPTION | WS_SYSMENU, &owner, {0, 0, 400, 200}, {}, WS_EX_DLGMODALFRAME);
    // The RECT holds left, top, width and height here, not the right and bottom edges: {140, 16,
    // 200, 26} is a field 200 wide and 26 high.
    const auto add = [&](const char16_t* type, DWORD style, RECT place, int id, const char16_t* text) {
        return CreateWindowExW(0, type, text, style | WS_CHILD | WS_VISIBLE, place.left, place.top, place.right,
                               place.bottom, dialog.window, MenuId(id), nullptr, nullptr);
    };
    add(u"STATIC", 0, {16, 16, 120, 20}, -1, u"Author name:");
    const HWND author = add(u"EDIT", WS_BORDER | WS_TABSTOP | ES_AUTOHSCROLL, {140, 16, 200, 26}, 2004, u"");
    add(u"COMBOBOX", CBS_DROPDOWNLIST | WS_VSCROLL | WS_TABSTOP, {140, 56, 200, 26}, 2008, u"");
    // ES_WANTRETURN keeps Return in this field as a line break; elsewhere in the dialog it would
    // press the default button.
    add(u"EDIT", ES_MULTILINE | ES_WANTRETURN | WS_TABSTOP, {16, 90, 200, 40}, 2010, u"");
    add(u"BUTTON", BS_DEFPUSHBUTTON | WS_TABSTOP, {160, 140, 100, 28}, IDOK, u"OK");
    add(u"BUTTON", BS_PUSHBUTTON | WS_TABSTOP, {280, 140, 100, 28}, IDCANCEL, u"Cancel");
    // The text is read while the field still exists, before the dialog is ended. OK has the id 1
    // and gives 10, Cancel has 2 and gives 20, so a result cannot be mistaken for a bare id.
    const auto end = [&](int id) {
        answers.commands.push_back(id);
        WCHAR text[64];
        GetWindowTextW(author, text, 64);
        answers.author = text;
        return EndDialog(dialog.window, id * 10);
    };
    dialog.on[WM_CLOSE] = [&](WPARAM, LPARAM) { return end(IDCANCEL); };
    dialog.on[WM_COMMAND] = [&](WPARAM wParam, LPARAM) {
        // Fields and lists send WM_COMMAND too, for example when their text changes, with another
        // code in the high word. Without this test the first typed letter could end the dialog.
        return HIWORD(wParam) == BN_CLICKED ? end(LOWORD(wParam)) : 0;
    };
    SetFocus(author);
    answers.dialog = dialog.window;
    // Has to come before RunDialog, which does not return until the dialog has ended.
    if (user) InNextDialog(user);
    return RunDialog(dialog.window);
}

}  // namespace

// Tab follows the order in which Ask creates the controls and passes over the label, which has no
// WS_TABSTOP: 2004, 2008, 2010. The owner is disabled while the dialog runs and must be enabled
// and active again afterwards.
TEST(Dialog, KeysAreThoseOfADialog) {
    TestWindow owner;
    Answers answers;
    auto focused = [] { return GetDlgCtrlID(GetFocus()); };
    EXPECT_EQ(Ask(owner, answers,
                  [&] {
                      EXPECT_FALSE(IsWindowEnabled(owner.window));
                      EXPECT_EQ(focused(), 2004);
                      Type(u"Ada");
                      Key(VK_TAB);
                      EXPECT_EQ(focused(), 2008);
                      Key(VK_TAB);
                      EXPECT_EQ(focused(), 2010);
                      Key(VK_RETURN);  // a line break there
                      EXPECT_TRUE(answers.commands.empty());
                      Key(VK_TAB, kShift);
                      Key(VK_TAB, kShift);
                      EXPECT_EQ(focused(), 2004);
                      // From the single-line field Return presses the default button OK, which
                      // ends the dialog with 10.
                      Key(VK_RETURN);
                  }),
              10);
    EXPECT_EQ(answers.author, u"Ada");
    EXPECT_TRUE(IsWindowEnabled(owner.window));
    EXPECT_FALSE(IsWindow(answers.dialog));
    Pump();
    EXPECT_EQ(GetActiveWindow(), owner.window);

    EXPECT_EQ(Ask(owner, answers, [] { Key(VK_ESCAPE); }), 20);
    EXPECT_EQ(Ask(owner, answers, [&] { SendMessageW(answers.dialog, WM_CLOSE, 0, 0); }), 20);
    EXPECT_EQ(Ask(owner, answers,
                  [&] {
                      SetFocus(GetDlgItem(answers.dialog, IDCANCEL));
                      Key(VK_RETURN);  // the focused button, not the default one
                  }),
              20);
    // The four runs shared one Answers: OK came from Return, then Cancel from Escape, from closing
    // the window and from the focused button.
    EXPECT_EQ(answers.commands, (std::vector<int>{IDOK, IDCANCEL, IDCANCEL, IDCANCEL}));
}

// Each of the three ways to wait for the user must keep delivering timers and posted messages to
// the owner. None of them may hold the program up while it is open.
TEST(Dialog, TheRestOfTheProgramGoesOn) {
    TestWindow owner;
    int ticks = 0;
    bool posted = false;
    owner.on[WM_TIMER] = [&](WPARAM, LPARAM) { return ++ticks; };
    owner.on[WM_APP] = [&](WPARAM, LPARAM) { return posted = true; };
    SetTimer(owner.window, 1, 10, nullptr);
    // Has to run before each blocking call. It clears what the last round left, posts one message
    // and sets off the Escape that ends the wait after 150 ms. A timer of 10 ms has room for many
    // ticks in that time, so asking for two leaves slack for a slow machine.
    const auto wait = [&] {
        ticks = 0;
        posted = false;
        PostMessageW(owner.window, WM_APP, 0, 0);
        After(150, [] { Key(VK_ESCAPE); });
    };
    wait();
    Answers answers;
    // No user's part is given; the Escape from wait ends this dialog.
    Ask(owner, answers);
    EXPECT_TRUE(posted && ticks >= 2) << "dialog";
    wait();
    EXPECT_EQ(MessageBoxW(owner.window, u"Save?", u"Reader", MB_YESNOCANCEL | MB_ICONQUESTION), IDCANCEL);
    EXPECT_TRUE(posted && ticks >= 2) << "message box";
    wait();
    HMENU menu = CreatePopupMenu();
    AppendMenuW(menu, MF_STRING, 10, u"Copy\tCtrl+C");
    // With TPM_RETURNCMD the result is the id of the chosen item, and 0 when the menu is left
    // without a choice.
    EXPECT_EQ(TrackPopupMenuEx(menu, TPM_RETURNCMD | TPM_NONOTIFY, 10, 10, owner.window, nullptr), 0);
    EXPECT_TRUE(posted && ticks >= 2) << "menu";
    DestroyMenu(menu);
}

TEST(Dialog, QuittingEndsWhatIsOpen) {
    TestWindow owner;
    Answers answers;
    // The dialog ends with -1, which no button gives, so the caller can tell quitting from an
    // answer.
    EXPECT_EQ(Ask(owner, answers, [] { PostQuitMessage(5); }), -1);
    MSG message;
    // The quit message must outlast the dialog, so that the program's main loop sees it too and
    // gets the exit code. Fetching it here also uses it up; otherwise it would still be waiting
    // when the message box opens.
    EXPECT_FALSE(GetMessageW(&message, nullptr, 0, 0));
    EXPECT_EQ(message.wParam, 5u);
    InNextDialog([] { PostQuitMessage(6); });
    MessageBoxW(owner.window, u"?", u"", MB_OK);
    EXPECT_FALSE(GetMessageW(&message, nullptr, 0, 0));
    EXPECT_EQ(message.wParam, 6u);
}

// As the progress window of a print: its frame makes it a dialog.
TEST(Dialog, PlainWindowsCanHaveItsKeysToo) {
    TestWindow owner;
    TestWindow window(WS_POPUP | WS_DLGFRAME | WS_VISIBLE, &owner, {100, 100, 440, 204}, {}, WS_EX_DLGMODALFRAME);
    HWND button = CreateWindowExW(0, u"BUTTON", u"Cancel", WS_CHILD | WS_VISIBLE | WS_TABSTOP | BS_DEFPUSHBUTTON, 0, 0,
                                  80, 26, window.window, MenuId(2), nullptr, nullptr);
    Pump();
    SetFocus(button);
    // No RunDialog is involved here. Escape sends the id of Cancel, which is 2, and Return presses
    // the focused button, whose id is 2 as well, so both arrive as the same command.
    Key(VK_ESCAPE);
    Key(VK_RETURN);
    EXPECT_EQ(window.Count(WM_COMMAND), 2u);
    EXPECT_EQ(LOWORD(window.Last(WM_COMMAND).wParam), 2);
}

TEST(MessageBox, AnswersWithTheButton) {
    struct Case {
        UINT type;
        int key, answer;
    };
    // Escape must give an answer that refuses where there is one: No when there is no Cancel, and
    // OK only where it is the sole button. MB_DEFBUTTON2 moves what Return presses to the second
    // button.
    static constexpr Case kCases[] = {{MB_OK, VK_ESCAPE, IDOK},
                                      {MB_OKCANCEL, VK_RETURN, IDOK},
                                      {MB_OKCANCEL | MB_DEFBUTTON2, VK_RETURN, IDCANCEL},
                                      {MB_YESNO | MB_ICONWARNING, VK_RETURN, IDYES},
                                      {MB_YESNO | MB_DEFBUTTON2, VK_RETURN, IDNO},
                                      {MB_YESNO, VK_ESCAPE, IDNO},
                                      {MB_YESNOCANCEL, VK_ESCAPE, IDCANCEL}};
    TestWindow owner;
    for (const Case& one : kCases) {
        SCOPED_TRACE(one.type);
        InNextDialog([&] {
            EXPECT_NE(GetFocus(), owner.window);
            Key(one.key);
        });
        EXPECT_EQ(MessageBoxW(owner.window, u"A long text\nwith <b>lines</b> & signs", u"Reader", one.type),
                  one.answer);
    }
}

// The typed Tab makes the owner open a question between "a" and "b". The "b" and a blank pressed
// as the box appears belong to the text being written, so they must reach the owner afterwards and
// not press a button.
TEST(MessageBox, ATextGoesOnThatIsWrittenBelowIt) {
    // Types a blank, which presses a button, just before the box comes to be seen.
    struct Hasty : QObject {
        // On the application object the filter sees the events of all its windows, including the
        // box that MessageBoxW creates out of the test's reach.
        Hasty() { qApp->installEventFilter(this); }
        bool eventFilter(QObject* frame, QEvent* event) override {
            const auto* window = qobject_cast<const QWindow*>(frame);
            if (event->type() != QEvent::Expose || !window || window->title() != "Reader") return false;
            // Takes itself off first, so that a later Expose does not type a second blank.
            qApp->removeEventFilter(this);
            for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
                QKeyEvent blank(type, Qt::Key_Space, Qt::NoModifier, " ");
                // sendEvent delivers at once, so the blank is dealt with before the window gets
                // its Expose, which then goes on because the filter returns false.
                QCoreApplication::sendEvent(frame, &blank);
            }
            return false;
        }
    } hasty;
    TestWindow owner;
    int answer = 0;
    // With 1 the owner says that text is being written in it. The next test shows the other
    // answer, 0, with which such input is dropped.
    owner.on[desktop::WM_GETWRITTENTEXT] = [](WPARAM, LPARAM) { return 1; };
    owner.on[WM_KEYDOWN] = [&](WPARAM key, LPARAM) {
        // The box is opened from a posted message, so the handling of the Tab key is over before
        // the question begins.
        return key == VK_TAB && PostMessageW(owner.window, WM_USER, 0, 0);
    };
    owner.on[WM_USER] = [&](WPARAM, LPARAM) {
        InNextDialog([] { Key(VK_ESCAPE); });
        answer = MessageBoxW(owner.window, u"This is refused. Go on?", u"Reader", MB_YESNO);
        return 0;
    };
    SetFocus(owner.window);
    TypeAhead(u"a\tb");
    EXPECT_EQ(answer, IDNO);
    // The four characters are "a", the Tab, "b" and the blank.
    PumpUntil([&] { return owner.Count(WM_CHAR) == 4; }, 2000);
    std::u16string typed;
    for (const auto& one : owner.seen) {
        if (one.message == WM_CHAR) typed += static_cast<char16_t>(one.wParam);
    }
    EXPECT_EQ(typed, u"a\tb ");
}

// What the user types while the program works, up to F11 into the window and then into what that opens.
TEST(Dialog, GetsWhatWasTypedForItDuringWorkAndAQuestionDoesNot) {
    TestWindow owner, work(WS_POPUP | WS_VISIBLE, &owner, {250, 200, 350, 280});
    Answers answers;
    int answer = 0;
    // Returns the characters that reached the owner. The "b" at the end of the input marks that
    // all has been delivered; where it is expected to be dropped, the wait runs its full length,
    // and a shorter patience saves time.
    const auto typeDuringWork = [&](std::u16string_view behind, int patience = 4000) {
        // A "b" left from the round before would end the wait below at once.
        owner.seen.clear();
        Activate(owner.window);
        SetFocus(owner.window);
        EnableWindow(owner.window, FALSE);
        {
            // The lifetime of this object is the time of work: what is typed in this block is kept
            // and delivered after it. The owner is disabled meanwhile and has to be enabled again
            // before the messages are pumped.
            const desktop::WaitingInput waiting(work.window);
            Type(u"a");
            Key(VK_F11);
            Type(behind);
        }
        EnableWindow(owner.window, TRUE);
        PumpUntil([&] { return owner.Last(WM_CHAR).wParam == u'b'; }, patience);
        std::u16string typed;
        for (const auto& one : owner.seen) {
            if (one.message == WM_CHAR) typed += static_cast<char16_t>(one.wParam);
        }
        return typed;
    };
    owner.on[WM_KEYDOWN] = [&](WPARAM key, LPARAM) { return key == VK_F11 ? Ask(owner, answers, [] {}) : 0; };
    // "a" goes to the owner and F11 opens the dialog. "Ada" then lands in its focused field, the
    // line break presses OK, and "b" is left for the owner.
    EXPECT_EQ(typeDuringWork(u"Ada\nb"), u"ab");
    EXPECT_EQ(answers.author, u"Ada");

    owner.on[WM_KEYDOWN] = [&](WPARAM key, LPARAM) {
        if (key != VK_F11) return 0;
        InNextDialog([] { Key(VK_ESCAPE); });
        return answer = MessageBoxW(owner.window, u"The disk is full. Delete the file?", u"Reader", MB_YESNO);
    };
    // The question must not take "yes" and Return as its answer in either case; only the Escape
    // pressed in it counts. If the owner writes text, it gets all of it, with Return as "\r":
    // "ayes\rb". If not, all that followed F11 is dropped and only "a" remains.
    for (const LRESULT text : {1, 0}) {
        owner.on[desktop::WM_GETWRITTENTEXT] = [text](WPARAM, LPARAM) { return text; };
        EXPECT_EQ(typeDuringWork(u"yes\nb", text ? 4000 : 300), text ? u"ayes\rb" : u"a")
            << "nobody writes: it was meant for no window";
        EXPECT_EQ(answer, IDNO);
    }
}

TEST(Dialog, AKeyThatIsHeldSinceBeforeAnswersNothing) {
    TestWindow owner;
    SetFocus(owner.window);
    // Repeats the key ten times and checks that the same dialog still waits for the user. The test
    // for null keeps two missing dialogs from passing as the same one.
    const auto hold = [](int key) {
        const void* open = WaitingForUser().identity;
        for (int i = 0; i < 10; ++i) RepeatKey(key);
        EXPECT_TRUE(open && WaitingForUser().identity == open);
    };
    // Return goes down before the box opens, as when it has just chosen a command and is still
    // held.
    Key(VK_RETURN);
    InNextDialog([&] {
        hold(VK_RETURN);
        // Yes is the default, so a repeated Return that counted would have answered Yes. Tab moves
        // on to No, and the fresh Return presses that.
        Key(VK_TAB);
        Key(VK_RETURN);
    });
    EXPECT_EQ(MessageBoxW(owner.window, u"Save changes?", u"Reader", MB_YESNO), IDNO);
    Answers answers;
    Key(VK_RETURN);
    EXPECT_EQ(Ask(owner, answers,
                  [&] {
                      hold(VK_RETURN);
                      Key('A');
                      RepeatKey('A');  // one that was pressed here goes on
                      Key(VK_RETURN);
                  }),
              10);
    // One "a" comes from pressing the key and one from its repetition. They are small letters
    // because Shift was not held.
    EXPECT_EQ(answers.author, u"aa");
}

TEST(MessageBox, EndsTheHourglassThatWorkShowsWhereverThePointerIs) {
    TestWindow owner;
    const HCURSOR before = SetCursor(LoadCursorW(nullptr, IDC_WAIT));
    // Qt keeps override cursors on a stack and returns null when it is empty, so this tells
    // whether the hourglass is shown over all windows.
    EXPECT_TRUE(QGuiApplication::overrideCursor());
    InNextDialog([] {
        EXPECT_FALSE(QGuiApplication::overrideCursor());
        Key(VK_RETURN);
    });
    MessageBoxW(owner.window, u"Failed.", u"Reader", MB_OK);
    // A second hourglass after the box must vanish with a single SetCursor. One left on Qt's stack
    // from the first would still show here.
    SetCursor(LoadCursorW(nullptr, IDC_WAIT));
    SetCursor(before);
    EXPECT_FALSE(QGuiApplication::overrideCursor());
}

TEST(Menu, ReturnsWhatWasChosen) {
    TestWindow owner;
    HMENU menu = CreatePopupMenu(), inner = CreatePopupMenu();
    AppendMenuW(inner, MF_STRING, 20, u"Inner");
    AppendMenuW(menu, MF_STRING | MF_GRAYED, 1, u"Rulers\tCtrl+R");
    AppendMenuW(menu, MF_SEPARATOR, 0, nullptr);
    AppendMenuW(menu, MF_STRING | MF_CHECKED, 2, u"Guides");
    AppendMenuW(menu, MF_POPUP, SubMenuId(inner), u"More");
    // Opens the menu, presses the keys in it and returns the result of the call.
    auto choose = [&](UINT flags, std::vector<int> keys) {
        InNextDialog([keys] {
            for (int key : keys) Key(key);
        });
        return TrackPopupMenuEx(menu, flags, 20, 20, owner.window, nullptr);
    };
    // Down passes over the greyed item and the separator and stops at "Guides".
    EXPECT_EQ(choose(TPM_RETURNCMD, {VK_DOWN, VK_RETURN}), 2) << "a greyed item cannot be chosen";
    // Up starts from the end, at "More"; Right opens the inner menu, where Return takes its only
    // item.
    EXPECT_EQ(choose(TPM_RETURNCMD, {VK_UP, VK_RIGHT, VK_RETURN}), 20);
    EXPECT_EQ(owner.Count(WM_COMMAND), 0u);
    // Without TPM_RETURNCMD the choice arrives as a WM_COMMAND at the owner instead of as the
    // result.
    choose(0, {VK_UP, VK_RIGHT, VK_RETURN});
    EXPECT_EQ(owner.Last(WM_COMMAND).wParam, 20u);
    // Destroys the inner menu too, as it is attached to this one.
    DestroyMenu(menu);
}

TEST(Clipboard, TextsComeBackWithTheirLines) {
    const std::u16string text = u"Zeile 1\r\nZeile 2 \U0001F600";
    // Nothing can be put on the clipboard before it has been opened.
    EXPECT_EQ(SetClipboardData(CF_UNICODETEXT, nullptr), nullptr);
    ASSERT_TRUE(OpenClipboard(nullptr));
    EXPECT_FALSE(OpenClipboard(nullptr)) << "one at a time";
    EmptyClipboard();
    // One more than the length, so that the closing zero is copied too; the reader below relies on
    // it to find the end.
    HGLOBAL memory = GlobalAlloc(GMEM_MOVEABLE, (text.size() + 1) * sizeof(WCHAR));
    std::copy_n(text.c_str(), text.size() + 1, static_cast<WCHAR*>(GlobalLock(memory)));
    GlobalUnlock(memory);
    // Once this succeeds the memory belongs to the clipboard, so the test does not free it.
    EXPECT_EQ(SetClipboardData(CF_UNICODETEXT, memory), memory);
    CloseClipboard();

    EXPECT_TRUE(IsClipboardFormatAvailable(CF_UNICODETEXT));
    OpenClipboard(nullptr);
    EXPECT_EQ(std::u16string(static_cast<const WCHAR*>(GlobalLock(GetClipboardData(CF_UNICODETEXT)))), text);
    // Only text was offered, so asking for a picture must give null and not the text's memory.
    EXPECT_EQ(GetClipboardData(CF_DIB), nullptr);
    CloseClipboard();
}

TEST(Clipboard, CopiedFilesAndTransparentPicturesOfOtherProgramsCanBeRead) {
    // Offered through Qt itself, as another program would do it. The clipboard takes ownership of
    // the object in setMimeData.
    auto* offered = new QMimeData;
    offered->setUrls({QUrl("https://example.org/a.png"), QUrl::fromLocalFile("/home/a b.png")});
    QImage clear(2, 2, QImage::Format_ARGB32);
    clear.fill(Qt::transparent);
    offered->setImageData(clear);
    QGuiApplication::clipboard()->setMimeData(offered);
    OpenClipboard(nullptr);
    WCHAR path[32] = {};
    DragQueryFileW(static_cast<HDROP>(GetClipboardData(CF_HDROP)), 0, path, 32);
    // The web address comes first among the offered URLs but is no file on the disk, so index 0
    // has to be the local one.
    EXPECT_EQ(std::u16string(path), u"/home/a b.png");
    const HGLOBAL png = GetClipboardData(CF_PNG);
    const QImage read =
        QImage::fromData(static_cast<const uchar*>(GlobalLock(png)), static_cast<int>(GlobalSize(png)), "PNG");
    // The PNG must keep the transparency: an alpha of 0 becoming 255 would turn a clear picture
    // into a solid one.
    EXPECT_EQ(read.pixelColor(1, 1).alpha(), 0);
    CloseClipboard();
}

TEST(Clipboard, PicturesComeBack) {
    // Lays the pixels directly behind the header, as CF_DIB expects a picture in a single block of
    // memory.
    struct Picture {
        BITMAPINFOHEADER header;
        uint32_t pixels[4] = {0xFF0000, 0x00FF00, 0x0000FF, 0x123456};
    } picture;
    picture.header.biWidth = picture.header.biHeight = 2;
    OpenClipboard(nullptr);
    EmptyClipboard();
    HGLOBAL memory = GlobalAlloc(GMEM_MOVEABLE, sizeof picture);
    std::copy_n(reinterpret_cast<const uint8_t*>(&picture), sizeof picture, static_cast<uint8_t*>(GlobalLock(memory)));
    SetClipboardData(CF_DIB, memory);
    CloseClipboard();
    OpenClipboard(nullptr);
    const auto* read = static_cast<const Picture*>(GlobalLock(GetClipboardData(CF_DIB)));
    ASSERT_NE(read, nullptr);
    EXPECT_EQ(read->header.biHeight, 2);
    // The top byte of a 32-bit pixel carries no colour here, so it may change and is masked out.
    for (int i = 0; i < 4; ++i) EXPECT_EQ(read->pixels[i] & 0xFFFFFF, picture.pixels[i]);
    CloseClipboard();
}

TEST(Files, OpenAndSave) {
    base::TemporaryFolder folder;
    const std::u16string path = base::DecodeUtf8(folder.Path());
    ASSERT_TRUE(base::WriteFileSafely(folder.Path() + "/old ü.pdf", "x"));
    TestWindow owner;
    WCHAR name[512] = {};
    OPENFILENAMEW dialog;
    dialog.hwndOwner = owner.window;
    // Pairs of a description and a pattern, each closed by a zero. The zero that ends the literal
    // adds the second one that closes the whole list.
    dialog.lpstrFilter = u"PDF Files (*.pdf)\0*.pdf\0All Files\0*.*\0";
    dialog.lpstrFile = name;
    dialog.nMaxFile = 512;
    dialog.lpstrInitialDir = path.c_str();
    dialog.lpstrDefExt = u"pdf";
    auto answer = [](std::u16string text) {
        InNextDialog([text] {
            Type(text);
            Key(VK_RETURN);
        });
    };
    SetDpi(192);
    InNextDialog([] {
        const QWidget* files = QApplication::activeWindow();
        // At 192 dpi everything is twice as large as at 96, and the dialog with its frame must
        // still fit on the screen.
        EXPECT_TRUE(files->screen()->availableGeometry().contains(files->frameGeometry()));
        Key(VK_ESCAPE);
    });
    EXPECT_FALSE(GetOpenFileNameW(&dialog));
    SetDpi(0);
    answer(u"old ü.pdf");
    EXPECT_TRUE(GetOpenFileNameW(&dialog));
    EXPECT_EQ(std::u16string(name), path + u"/old ü.pdf");

    // The buffer is input as well: what it holds is the name the dialog starts with.
    name[0] = 0;
    dialog.Flags = OFN_OVERWRITEPROMPT;
    answer(u"new");
    EXPECT_TRUE(GetSaveFileNameW(&dialog));
    EXPECT_EQ(std::u16string(name), path + u"/new.pdf");
    // The ending is added unless the name already has it, in capitals or not. A dot alone does not
    // count as an ending: "31.03.2026" must not pass for a file of type "2026".
    for (const auto& [typed, chosen] : {std::pair{u"Auszug 31.03.2026", u"/Auszug 31.03.2026.pdf"},
                                        {u"Fassung 2.b", u"/Fassung 2.b.pdf"},
                                        {u"As it is.PDF", u"/As it is.PDF"}}) {
        name[0] = 0;
        answer(typed);
        EXPECT_TRUE(GetSaveFileNameW(&dialog));
        EXPECT_EQ(std::u16string(name), path + chosen);
    }

    name[0] = 0;
    // Five characters cannot hold the path. The call has to fail and leave the buffer empty
    // instead of cutting the path short.
    dialog.nMaxFile = 5;
    answer(u"new");
    EXPECT_FALSE(GetSaveFileNameW(&dialog)) << "half a path would be another file";
    EXPECT_EQ(name[0], 0);
}

// Qt would ask the disk on the window's thread and never come back.
TEST(Files, AFolderThatDoesNotAnswerIsNotEntered) {
    const base::TemporaryFolder folder;
    const std::string share = folder.Path() + "/share";
    std::filesystem::create_directory(share);
    const auto comesBack = std::make_shared<std::promise<void>>();
    // The job waits for the promise, so AskDisk gives up and returns false. From here until
    // set_value the folder stands for a disk that does not answer.
    ASSERT_FALSE(base::AskDisk(share, [back = comesBack->get_future().share()] { back.wait(); }));

    TestWindow owner;
    WCHAR name[512] = {};
    OPENFILENAMEW dialog;
    dialog.hwndOwner = owner.window;
    dialog.lpstrFile = name;
    dialog.nMaxFile = 512;
    const std::u16string start = base::DecodeUtf8(share);
    dialog.lpstrInitialDir = start.c_str();
    QString begins, message;
    InNextDialog([&] {
        auto* files = qobject_cast<QFileDialog*>(QApplication::activeWindow());
        begins = files->directory().path();
        Type(start + u"/a.pdf");
        // Has to be set up before the Return below, which opens the message about waiting.
        InNextDialog([&] {
            message = qobject_cast<QMessageBox*>(QApplication::activeWindow())->text();
            Key(VK_RETURN);
            // The Return closes the message, and the Escape is meant for the file dialog beneath
            // it. It is therefore put off until this handler is over.
            After(0, [] { Key(VK_ESCAPE); });
        });
        Key(VK_RETURN);
    });
    EXPECT_FALSE(GetOpenFileNameW(&dialog));
    EXPECT_NE(begins.toStdString(), share);
    EXPECT_EQ(message.toStdString(), "Waiting for the disk of " + share + "/a.pdf...");

    // One that has only slept brings the file without another key.
    ASSERT_TRUE(base::WriteFileSafely(share + "/a.pdf", "a"));
    InNextDialog([&] {
        Type(start + u"/a.pdf");
        // The disk answers while the message is open. No key follows, so the message must close by
        // itself and the dialog must end with the file.
        InNextDialog([&] { comesBack->set_value(); });
        Key(VK_RETURN);
    });
    EXPECT_TRUE(GetOpenFileNameW(&dialog));
    EXPECT_EQ(std::u16string(name), start + u"/a.pdf");
}
