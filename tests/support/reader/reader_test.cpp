/*
 * Runs the whole application inside a test. A Reader makes the state, opens the main window and
 * waits for focus; RunSteps then plays steps against it through driver::Play. Beside them a timer
 * looks for dialogs that no steps answer and turns them into test failures, for which it reads the
 * count that FailureOf keeps. Points and pixels are worked out from the live view, so they hold
 * for its present scroll position only. Outside programs judge the files that a test has saved.
 */
#include "reader/reader_test.h"

#include <iostream>

#include "app/chrome/commands.h"
#include "app/program/packages.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/editing/edit_scope.h"
#include "app/shell/documents/editing/undo.h"
#include "app/shell/documents/tabs/active.h"
#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/host.h"
#include "app/shell/navigation/find.h"
#include "app/shell/state.h"
#include "app/shell/window/main_window.h"
#include "platform/base/process.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/dialog_testing.h"
#include "scripts/driver/steps.h"

namespace rireriredor {
namespace {

constexpr int kPatience = 15000;

HWND Start(Reader::Packages packages) {
    if (packages == Reader::Packages::All) InstallPackages();
    return OpenMainWindow();
}

// PageToView counts from the corner of the document area, hence the shift into the window's client
// area.
RECT InWindow(int32_t page, const tavro::Rect& area) {
    RECT rect;
    EXPECT_TRUE(App().hasDocument && App().view.PageToView(page, area, App().document.scroll, &rect));
    OffsetRect(&rect, App().window.documentArea.left, App().window.documentArea.top);
    return rect;
}

// A dialog that no steps are there to answer fails the test, with its text, and is closed. Who opens one outside of
// RunSteps has this long to answer it.
constexpr int kUnexpectedDialogTicks = 10, kTickMilliseconds = 200;
int running = 0;  // calls of FailureOf

// Each look sets the timer for the next and hands on which dialog it saw and for how many looks.
// The count is 0 when a dialog is first seen and goes back to 0 while it is expected, so one that
// stays is reported at the tenth look after the first, about 10 * 200 ms = 2 s later. The weak
// pointer ends the chain with the Reader's state without keeping that state alive.
void WatchForDialogs(const std::weak_ptr<void>& reader, const void* open = nullptr, int ticks = 0) {
    ui_test::After(kTickMilliseconds, [=] {
        if (reader.expired()) return;
        const ui_test::Waiting waiting = ui_test::WaitingForUser();
        // A progress window may stand for any length of time, even while no steps run.
        const bool isExpected = running > 0 || (waiting.window && waiting.window == OpenProgressWindow());
        const int stoodFor = waiting.identity && waiting.identity == open && !isExpected ? ticks + 1 : 0;
        WatchForDialogs(reader, waiting.identity, stoodFor);  // before the dialog is closed, since others may follow
        if (stoodFor < kUnexpectedDialogTicks) return;
        ADD_FAILURE() << "an unexpected dialog: " << ui_test::TextsOnScreen();
        // Where both buttons stand, "No" is pressed rather than "Cancel"; Escape is for dialogs
        // with neither.
        ui_test::Deed answer = ui_test::FindPress("No");
        if (!answer.run) answer = ui_test::FindPress("Cancel");
        answer.run ? answer.run() : ui_test::Key(VK_ESCAPE);
    });
}

}  // namespace

bool RunSteps(const std::vector<driver::Step>& steps) {
    const std::string failure = FailureOf(steps, kPatience);
    if (!failure.empty()) ADD_FAILURE() << failure;
    return failure.empty();
}

std::string FailureOf(const std::vector<driver::Step>& steps, int patience) {
    // A count and not a flag, since a step may itself call RunSteps, and the outer call must still
    // count as running when the inner one ends.
    ++running;
    std::string failure = driver::Play(steps, {.patience = patience, .output = &std::cout});
    --running;
    return failure;
}

std::u16string TestFiles::Write(const std::string& name, const std::string& data) const {
    EXPECT_TRUE(base::WriteFileSafely(Path(name), data));
    return base::DecodeUtf8(Path(name));
}

// The state exists before Start opens the window because state_ is declared before main in the
// class; the order there decides, not the one in this list.
Reader::Reader(Packages packages) : state_(std::make_shared<ApplicationState>()), main(Start(packages)) {
    WatchForDialogs(state_);
    SetForegroundWindow(main);  // no window manager does it
    WaitForFocus();
}

Reader::~Reader() {
    Close();
}

void Reader::WaitForFocus() const {
    EXPECT_TRUE(ui_test::PumpUntil([this] { return GetActiveWindow() == main; }));
}

void Reader::Close() {
    driver::CloseWithoutSaving();
}

POINT Reader::Point(int32_t page, float x, float y) {
    const RECT rect = InWindow(page, {x, y, x, y});
    return {rect.left, rect.top};
}

void Reader::WaitForSearch() {
    EXPECT_TRUE(ui_test::PumpUntil([] { return !IsSearching(); }, 20000));
}

std::string ReaderTest::Open(const std::string& pdf, const std::string& name,
                             const std::vector<driver::Step>& answers) {
    const std::u16string path = Write(name, pdf);
    // Opening is itself the first step, so that `answers` can deal with dialogs that come up while
    // OpenDocument is still at work.
    std::vector<driver::Step> steps = {[&] { EXPECT_TRUE(OpenDocument(path)); }};
    steps.insert(steps.end(), answers.begin(), answers.end());
    Run(steps);
    return Path(name);
}

void ReaderTest::SwapPages() {
    // Moving the second page to the front twice restores the order, so one function serves as undo
    // and redo: one, two, three becomes two, one, three and then one, two, three again.
    const auto swap = [] { return tavro::pdfMovePage(ActiveDocument(), 2, 1) != 0; };
    const EditScope scope(u"Move");
    swap();
    PushUndo({.label = u"Move", .undo = swap, .redo = swap});
}

bool ReaderTest::IsEnabled(const char* commandId) {
    // An id that stands for no command fails here; otherwise a misspelt one could pass for a
    // disabled command.
    EXPECT_NE(CommandFromId(commandId), 0) << commandId;
    return AppHost()->IsEnabled(CommandFromId(commandId));
}

COLORREF ReaderTest::PixelAt(int32_t page, float x, float y) {
    const ui_test::Pixels pixels = PixelsOf(page, {x, y, x, y});
    // UINT32_MAX is no colour, since a COLORREF has zero in its top byte; it tells that no pixel
    // of the point lay in the document area.
    return pixels.colours.empty() ? UINT32_MAX : pixels.colours.front();
}

ui_test::Pixels ReaderTest::PixelsOf(int32_t page, const tavro::Rect& area) {
    const auto [x0, y0, x1, y1] = area;
    // The corner x0, y0 comes last, so that it is the one in view when the area is too large to
    // show whole.
    driver::RevealPagePoint(page, x1, y1);
    driver::RevealPagePoint(page, x0, y0);
    if (!ui_test::WaitingForUser().identity) RunSteps({});  // until the page is drawn
    RECT rect = InWindow(page, area);
    // Whatever lies outside the document area is cut off, so the result can be smaller than the
    // area asked for. Its colours stand row by row from the top.
    IntersectRect(&rect, &rect, &App().window.documentArea);
    const ui_test::Pixels all = ui_test::Screenshot(App().window.main);
    ui_test::Pixels part{rect.right - rect.left, rect.bottom - rect.top, {}};
    for (int y = rect.top; y < rect.bottom; ++y) {
        for (int x = rect.left; x < rect.right; ++x) part.colours.push_back(all.At(x, y));
    }
    return part;
}

std::string Judge(const std::vector<std::string>& command) {
    const base::ProgramResult result = base::RunProgram({command.front(), {command.begin() + 1, command.end()}});
    EXPECT_TRUE(result.Succeeded()) << command.front() << " ended with " << result.code << ": " << result.errors;
    return result.output;
}

testing::AssertionResult IsSoundPdf(const std::string& path) {
    const base::ProgramResult result = base::RunProgram({"qpdf", {"--check", path}});
    if (result.Succeeded()) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "qpdf ended with " << result.code << ": " << result.output << result.errors;
}

std::string TextOfPdf(const std::string& path) {
    return Judge({"pdftotext", path, "-"});
}

// To be called before the work begins: it returns at once and looks again every 10 ms until a
// progress window is open. SendMessageW returns only after the window has handled WM_CLOSE, so
// whenCancelled runs behind that.
void CancelWork(std::function<void()> whenCancelled) {
    ui_test::After(10, [whenCancelled = std::move(whenCancelled)] {
        if (!OpenProgressWindow()) return CancelWork(whenCancelled);
        SendMessageW(OpenProgressWindow(), WM_CLOSE, 0, 0);
        if (whenCancelled) whenCancelled();
    });
}

std::u16string ClipboardText() {
    std::u16string text;
    if (!OpenClipboard(nullptr)) return text;
    // The text is copied before CloseClipboard, since the handle belongs to the clipboard. A
    // clipboard without text gives an empty string.
    if (const HGLOBAL data = GetClipboardData(CF_UNICODETEXT)) text = static_cast<const char16_t*>(GlobalLock(data));
    CloseClipboard();
    return text;
}

}  // namespace rireriredor
