/*
 * Creates the main window, receives its messages and runs the program's message loop.
 * MainWindowProc offers a message first to the drawn frame, then to mouse and keyboard, then to
 * its own switch, and hands the rest to the system. Start-up is spread out: OnCreate builds the
 * chrome and the packages, the first paint asks for the panels, and the first free tick of the
 * timer restores the session. Until uiReady is set, much of this stays switched off, because the
 * chrome does not exist yet. OnDestroy takes things down again and ends the loop.
 */
#include "app/shell/window/main_window.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "app/chrome/control_input.h"
#include "app/chrome/pictures.h"
#include "app/chrome/window_numbers.h"
#include "app/shell/diagnostics.h"
#include "app/shell/dialogs/messages.h"
#include "app/shell/dialogs/password_prompt.h"
#include "app/shell/documents/printing/rendered_pages.h"
#include "app/shell/documents/tabs/held_work.h"
#include "app/shell/documents/tabs/newer_file.h"
#include "app/shell/documents/tabs/parked_stores.h"
#include "app/shell/documents/tabs/session.h"
#include "app/shell/documents/tabs/spare_time_import.h"
#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/failures.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/navigation/find.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/navigation/screen_reader.h"
#include "app/shell/paths.h"
#include "app/shell/running_reader.h"
#include "app/shell/settings/preferences.h"
#include "app/shell/settings/remembered.h"
#include "app/shell/state.h"
#include "app/shell/window/appearance.h"
#include "app/shell/window/bands.h"
#include "app/shell/window/keyboard.h"
#include "app/shell/window/mouse.h"
#include "app/shell/window/painting.h"
#include "app/shell/window/timers.h"
#include "app/shell/window/title.h"
#include "app/shell/window/window_chrome.h"
#include "app/shell/window/window_input.h"
#include "engine/api/fonts.h"
#include "platform/base/loose_threads.h"
#include "platform/base/memory.h"
#include "platform/base/user_folders.h"
#include "platform/mail/mail.h"
#include "platform/ui/controls.h"
#include "platform/ui/program.h"
#include "platform/ui/shell.h"

namespace rireriredor {
namespace {

constexpr char16_t kClassName[] = u"RirerIredorWnd";
constexpr int kVerticalBarId = 30010, kHorizontalBarId = 30011;
constexpr UINT kTimerMilliseconds = 250;
constexpr int kFirstWidth = 1100, kFirstHeight = 900;
constexpr int kSmallestWidth = 640, kSmallestHeight = 420;
constexpr int kNarrowestView = 360, kLowestView = 120;

Timer tickTimer;

void OnTimer();

HWND CreateBar(HWND window, DWORD style, int id) {
    // The size of 10 by 10 is only a start; Relayout gives the bar its real place.
    return CreateWindowExW(0, u"SCROLLBAR", nullptr, WS_CHILD | WS_VISIBLE | style, 0, 0, 10, 10, window, MenuId(id),
                           nullptr, nullptr);
}

void OnCreate(HWND main) {
    WindowState& window = App().window;
    window.main = main;
    // The dpi has to be known before anything is measured, since Scaled reads it from here.
    window.dpi = static_cast<int32_t>(GetDpiForWindow(main));
    window.customFrame = !std::getenv("TR_STDFRAME");
    TellOfAllFailures();
    window.verticalBar = CreateBar(main, SBS_VERT, kVerticalBarId);
    window.horizontalBar = CreateBar(main, SBS_HORZ, kHorizontalBarId);
    chrome::Create(main);
    App().tabs.tip.Create(main);
    ApplyHiddenQuickAccessItems();
    // Set before the packages start and before the frame is recalculated below: from here on
    // MainWindowProc lets the chrome answer frame messages.
    window.uiReady = true;
    features::InitAll();
    StartupPhase("features::InitAll");
    SetOpenPasswordHook(PromptOpenPassword);
    App().view.SetLayoutMode(PreferredLayout());
    if (window.customFrame) {
        // Nothing moves or changes size. SWP_FRAMECHANGED makes the system send WM_NCCALCSIZE
        // again, and this time OnFrameMessage answers it and removes the system's caption.
        SetWindowPos(main, nullptr, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_FRAMECHANGED);
    }
    Relayout();
    StartupPhase("Relayout (WM_CREATE end)");
}

// Closes everything in the order in which it depends on each other: packages, tabs, renderers.
void OnDestroy() {
    ApplicationState& app = App();
    app.closing = true;
    features::OnDestroy();
    // The session is written while the tabs are still open; after the loop below there would be
    // none left to remember.
    SaveSession();
    StopAllTimers();
    FinishOpening();
    while (TabCount()) CloseTab(TabCount() - 1);
    LeaveParkedStores();
    StopTellingOfFailures();
    PostQuitMessage(0);
}

// Each question is asked over the tab that it is about, which stays in front when the answer keeps the window open.
// Else the one that was read is in front again, also at the next start.
bool MayClose() {
    const int32_t shown = ActiveTab();
    for (int32_t tab = 0; tab < TabCount(); ++tab) {
        if (!AskSaveTab(tab)) return false;
    }
    ActivateTab(shown);
    return true;
}

// The window keeps its last picture.
void PaintLater(HWND main) {
    PAINTSTRUCT paint;
    // The pair marks the window as painted. Without it the system would go on sending WM_PAINT for
    // as long as the documents are busy.
    BeginPaint(main, &paint);
    EndPaint(main, &paint);
}

void OnPaint(HWND main) {
    if (App().busyDocuments) return PaintLater(main);
    // The wait is meant for one paint only, so it is taken out and set to zero in the same step.
    if (const int32_t wait = std::exchange(App().waitAtNextPaint, 0)) SettleRender(wait);
    PAINTSTRUCT paint;
    const HDC dc = BeginPaint(main, &paint);
    PaintMainWindow(dc, paint.rcPaint);
    EndPaint(main, &paint);
    // Posted, not called, so that the first picture is on the screen before the slower panels are
    // made. Several paints may post it before it arrives; CreatePanels ignores the later ones.
    if (!App().window.panelsCreated) PostMessageW(main, DeferredInitMessage, 0, 0);
    static bool first = true;
    if (std::exchange(first, false)) StartupStep("UpdateWindow (first paint)");
}

void CreatePanels() {
    // Both the posted message and the timer come here, and the first one does the work. The flag
    // is set before the panels are made, so a call that arrives in the meantime does not start
    // again.
    if (std::exchange(App().window.panelsCreated, true)) return;
    features::CreatePanels();
    StartupPhase("deferred init (panels)");
    Relayout();
}

void OnTimer() {
    // A tick during busy work on the documents is dropped whole; the next one comes a quarter of a
    // second later.
    if (!App().window.uiReady || App().busyDocuments) return;
    CreatePanels();
    chrome::OnTimer();
    ImportAnnotationsInSpareTime();
    features::OnTimer();
    TellScreenReadersOfPage();
    if (const std::u16string failure = mail::TakeLateFailure(); !failure.empty()) Warn(failure);
    const bool isFree = IsWindowEnabled(App().window.main);  // nothing is being opened or asked
    // isFree is tested first, so a tick under an open dialog does not use up the one chance to
    // restore the session. A later tick then does it.
    if (isFree && !std::exchange(App().window.hasTicked, true)) {
        mail::RemoveOldAttachments();
        base::RunLoose(base::RemoveAbandonedFolders);
        RestoreSession();
    }
    FinishOpening();
    OpenHandedOverFiles();
    HeedEndOfReading();
    ReadNewerFile();
    // Comes after the restoring above and under the same condition, so the session that is
    // remembered is not overwritten before it has been read.
    if (isFree) RememberSession();
    UpdateTitle();
    if (IsSearching()) InvalidateDocumentArea();  // says how far it is
}

void OnMinMaxInfo(HWND main, MINMAXINFO& info) {
    RECT smallest{0, 0, Scaled(kSmallestWidth), Scaled(kSmallestHeight)};
    if (const ApplicationState& app = App(); app.window.uiReady) {
        const int bands = app.chrome.ribbon.Height() + app.tabs.stripHeight + app.chrome.statusBar.Height();
        MONITORINFO screen;
        GetMonitorInfoW(MonitorFromWindow(main, MONITOR_DEFAULTTONEAREST), &screen);
        // A wide sidebar raises the least width, but not beyond the screen's work area. At 96 dpi
        // a sidebar of 400 asks for 400 + 360 = 760, which replaces the usual 640.
        const int width = std::min<int>(app.chrome.sidebar.Width() + Scaled(kNarrowestView),
                                        screen.rcWork.right - screen.rcWork.left);
        smallest.right = std::max(smallest.right, width);
        smallest.bottom = std::max(smallest.bottom, bands + Scaled(kLowestView));
    }
    if (!App().window.customFrame) {
        // With the system's own frame the client area is smaller than the window, so the frame is
        // added to the least size. The drawn frame lies within the client area and needs no
        // addition.
        AdjustWindowRectEx(&smallest, static_cast<DWORD>(GetWindowLongPtrW(main, GWL_STYLE)), FALSE, 0);
    }
    // Differences, because adding a frame moves the left and top edges below zero: from -8 to 648
    // is a width of 656.
    info.ptMinTrackSize = {smallest.right - smallest.left, smallest.bottom - smallest.top};
}

void OnDpiChanged(HWND main, WPARAM wParam, const RECT& place) {
    // The place in the document is noted before the dpi changes and shown again after the new
    // layout, so that the reader stays at the same spot.
    const DocumentPlace shown = CurrentPlace();
    App().window.dpi = LOWORD(wParam);
    chrome::SetDpi(App().window.dpi);
    // A maximised or full-screen window keeps its size and does not take the suggested rectangle.
    // Relayout is called below in either case, as the bands change with the dpi even when the
    // window does not.
    if (!IsZoomed(main) && !App().window.fullScreen) {
        SetWindowPos(main, nullptr, place.left, place.top, place.right - place.left, place.bottom - place.top,
                     SWP_NOACTIVATE | SWP_NOZORDER);
    }
    Relayout();
    ShowPlace(shown);
    InvalidateWindow();
}

void OnDropFiles(HDROP drop) {
    std::vector<std::u16string> files(DragQueryFileW(drop, UINT32_MAX, nullptr, 0));
    for (UINT i = 0; i < files.size(); ++i) {
        // Asked without a buffer, the call answers the length without the closing zero. The second
        // call is given one more, and that zero lands on the string's own terminator.
        files[i].resize(DragQueryFileW(drop, i, nullptr, 0));
        DragQueryFileW(drop, i, files[i].data(), static_cast<UINT>(files[i].size() + 1));
    }
    // The names have been copied out by now, so the drop can be released before the files are
    // opened, which may take long.
    DragFinish(drop);
    OpenForUser(files);
}

// Borders first, then what the ribbon has in the caption.
LRESULT HitTest(HWND main, POINT screen) {
    RECT window;
    GetWindowRect(main, &window);
    const int border = GetSystemMetrics(SM_CXPADDEDBORDER) + GetSystemMetrics(SM_CXSIZEFRAME);
    if (!IsZoomed(main) && !App().window.fullScreen) {
        // Column and row pick one of nine fields. With a window from 100 to 900 and a border of 8,
        // x = 105 is in column 0; at half height that is HTLEFT. The middle field counts as no
        // border and goes on to the caption test.
        const int column = screen.x < window.left + border ? 0 : screen.x >= window.right - border ? 2 : 1;
        const int row = screen.y < window.top + border ? 0 : screen.y >= window.bottom - border ? 2 : 1;
        constexpr LRESULT kParts[3][3] = {
            {HTTOPLEFT, HTTOP, HTTOPRIGHT}, {HTLEFT, HTNOWHERE, HTRIGHT}, {HTBOTTOMLEFT, HTBOTTOM, HTBOTTOMRIGHT}};
        if (kParts[row][column] != HTNOWHERE) return kParts[row][column];
    }
    ScreenToClient(main, &screen);
    return App().window.fullScreen ? HTCLIENT : chrome::CaptionHitTest(screen.x, screen.y);
}

// The messages of a caption that the chrome draws. False: not handled.
bool OnFrameMessage(HWND main, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result) {
    const POINT screen{GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
    POINT client = screen;
    ScreenToClient(main, &client);
    result = 0;
    switch (message) {
        case WM_NCCALCSIZE:
            // Handled with a result of 0, this makes the client area as large as the whole window,
            // which leaves no room for a system caption. The form with wParam 0 goes to the
            // system.
            return wParam != 0;
        case WM_NCHITTEST:
            result = HitTest(main, screen);
            return true;
        case WM_NCLBUTTONDOWN:
        case WM_NCLBUTTONDBLCLK:
        case WM_NCLBUTTONUP:
        case WM_NCMOUSEMOVE:
        case WM_NCMOUSELEAVE:
            return chrome::OnCaptionMessage(message, wParam, client.x, client.y);
        default:
            return false;
    }
}

bool OnMouse(const MouseInput& mouse) {
    switch (mouse.action) {
        case MouseAction::Move:
            OnMouseMove(mouse);
            return true;
        case MouseAction::Press:
            OnLeftDown(mouse);
            return true;
        case MouseAction::DoubleClick:
            OnDoubleClick(mouse);
            return true;
        case MouseAction::Release:
            OnLeftUp(mouse);
            return true;
        case MouseAction::Wheel:
            OnWheel(mouse);
            return true;
        default:
            // A right click may be refused, and then the message goes on to the system's default
            // handling.
            return OnRightClick(mouse);
    }
}

bool OnInput(HWND main, UINT message, WPARAM wParam, LPARAM lParam) {
    if (const std::optional<MouseInput> mouse = MouseInputOf(main, message, wParam, lParam)) return OnMouse(*mouse);
    switch (message) {
        case WM_KEYDOWN:
            // A held key that is not to repeat is swallowed here; it must not reach the default
            // handling as if nobody knew it.
            if (!IsIdleRepeat(wParam, lParam)) OnKeyDown(static_cast<int>(wParam));
            return true;
        case WM_CHAR:
            return OnCharacter(static_cast<char16_t>(wParam));
        case WM_CAPTURECHANGED:
            OnCaptureLost();
            return true;
        case WM_MOUSELEAVE:
            OnMouseLeave();
            return true;
        case WM_MOUSEHWHEEL:
            OnHorizontalWheel(GET_WHEEL_DELTA_WPARAM(wParam));
            return true;
        case WM_HSCROLL:
        case WM_VSCROLL: {
            const HWND control = reinterpret_cast<HWND>(lParam);
            // The chrome is asked first, as it may own scrolling controls too. What it does not
            // know is taken for one of the bars of the pages.
            if (!chrome::OnScroll(message, control, LOWORD(wParam), HIWORD(wParam))) {
                OnScrollBar(LOWORD(wParam), control);
            }
            return true;
        }
        default:
            return false;
    }
}

LRESULT MainWindowProc(HWND main, UINT message, WPARAM wParam, LPARAM lParam) {
    ApplicationState& app = App();
    LRESULT result = 0;
    // This comes before everything else, because the default handling would treat the caption as
    // the system's own. Before uiReady the chrome cannot answer yet.
    if (app.window.customFrame && app.window.uiReady && OnFrameMessage(main, message, wParam, lParam, result)) {
        return result;
    }
    if (OnInput(main, message, wParam, lParam)) return 0;
    switch (message) {
        case WM_CREATE:
            OnCreate(main);
            return 0;
        case WM_DESTROY:
            OnDestroy();
            return 0;
        case WM_CLOSE:
            if (!MayClose()) return 0;
            app.closing = true;
            DestroyWindow(main);
            return 0;
        case WM_QUERYENDSESSION:
            // Nonzero lets the session end. Nothing is closed here, since another program may
            // still refuse; WM_ENDSESSION then tells how it went, with wParam 0 when the session
            // goes on.
            return MayClose();
        case desktop::WM_ENDSESSION:  // that question has been answered
            if (!wParam) return 0;
            app.closing = true;
            DestroyWindow(main);
            return 0;
        case desktop::WM_GETWRITTENTEXT:
            // With a number in wParam the answer is whether it equals TabSerial, as 1 or 0. With
            // zero the answer is the number from TabOfText.
            return wParam ? wParam == TabSerial() : static_cast<LRESULT>(TabOfText());
        case WM_SIZE:
            // Sizes that arrive while the window is being created are ignored, because OnCreate
            // ends with a layout of its own.
            if (!app.window.uiReady) return 0;
            // The maximised state is passed on even while documents are busy; only the layout of
            // the pages is held back then.
            chrome::SetMaximized(wParam == SIZE_MAXIMIZED);
            if (app.busyDocuments) return 0;
            Relayout();
            InvalidateWindow();
            return 0;
        case WM_PAINT:
            OnPaint(main);
            return 0;
        case WM_ERASEBKGND:
            // Claims that the background is erased. OnPaint draws the picture, and erasing first
            // would make the window flicker.
            return 1;
        case WM_TIMER:
            OnTimerMessage(wParam);
            return 0;
        case kRunLaterMessage:
            OnRunLaterMessage();
            return 0;
        case WM_GETMINMAXINFO:
            OnMinMaxInfo(main, *reinterpret_cast<MINMAXINFO*>(lParam));
            return 0;
        case WM_SETCURSOR:
            if (LOWORD(lParam) == HTCLIENT && app.window.uiReady && OnSetCursor()) return TRUE;
            // Leaves the cursor to the system, which shows the arrows for sizing on the borders
            // and the class's arrow elsewhere.
            break;
        case WM_COMMAND:
            if (chrome::OnCommand(LOWORD(wParam), HIWORD(wParam))) return 0;
            break;
        case WM_NOTIFY:
            if (chrome::OnNotify(lParam)) return 0;
            break;
        case WM_SETFOCUS:
            // While the ribbon is being worked by keys it keeps them. OnKeyDown passes the
            // keyboard on when that ends.
            if (!chrome::HasRibbonKeys()) PassKeyboardOn(main);
            return 0;
        case WM_NCACTIVATE:
            chrome::SetActive(wParam != 0);
            // The default handling has to see this message too: an answer of 0 to a deactivation
            // would forbid it.
            break;
        case WM_DPICHANGED:
            OnDpiChanged(main, wParam, *reinterpret_cast<const RECT*>(lParam));
            return 0;
        case WM_DROPFILES:
            OnDropFiles(reinterpret_cast<HDROP>(wParam));
            return 0;
        case PagesRenderedMessage:
            OnPagesRendered();
            return 0;
        case kSearchFinishedMessage:
            OnSearchFinished();
            return 0;
        case DeferredInitMessage:
            CreatePanels();
            return 0;
        case StoreParkedMessage:
            ReapParkedStores();
            return 0;
        case kSidebarRepaintMessage:
            chrome::RepaintSidebar();
            return 0;
        default:
            break;
    }
    return DefWindowProcW(main, message, wParam, lParam);
}

bool RegisterMainClass() {
    WNDCLASSEXW windowClass;
    // Without CS_DBLCLKS the system sends no WM_LBUTTONDBLCLK, and MouseInputOf would not report a
    // double click. The other two repaint the whole window when its size changes.
    windowClass.style = CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW;
    windowClass.lpfnWndProc = MainWindowProc;
    windowClass.hCursor = LoadCursorW(nullptr, IDC_ARROW);
    windowClass.hIcon = CreateProgramIcon(128);
    windowClass.hIconSm = CreateProgramIcon(GetSystemMetrics(SM_CXSMICON));
    windowClass.lpszClassName = kClassName;
    return RegisterClassExW(&windowClass) != 0;
}

// Places the first window in the middle of the screen, as large as it may sensibly be.
void PlaceFirstWindow(HWND main) {
    MONITORINFO monitor;
    GetMonitorInfoW(MonitorFromWindow(main, MONITOR_DEFAULTTONEAREST), &monitor);
    const RECT& work = monitor.rcWork;
    // On a work area 1920 wide at 96 dpi the window gets 1100, and its left edge stands at (1920 -
    // 1100) / 2 = 410 from that of the work area.
    const int width = std::min(work.right - work.left, Scaled(kFirstWidth));
    const int height = std::min(work.bottom - work.top, Scaled(kFirstHeight));
    SetWindowPos(main, nullptr, work.left + (work.right - work.left - width) / 2,
                 work.top + (work.bottom - work.top - height) / 2, width, height, SWP_NOACTIVATE | SWP_NOZORDER);
}

}  // namespace

HWND OpenMainWindow(const std::u16string& firstFile) {
    tavro::pdfSetUseBuiltinFonts(std::getenv("TR_GDI_TEXT") ? 0 : -1);
    base::SetUpHeap();
    // The first file is begun before the window exists, so that reading it and building the window
    // need not wait for each other. OnTimer calls FinishOpening later.
    if (!firstFile.empty()) BeginOpening(AbsolutePath(firstFile));
    // The class is registered once in the life of the program; a later call uses the first result
    // again.
    static const bool isRegistered = RegisterMainClass();
    if (!isRegistered) return nullptr;
    const HWND main =
        CreateWindowExW(WS_EX_ACCEPTFILES, kClassName, u"RirerIredor", WS_OVERLAPPEDWINDOW | WS_CLIPCHILDREN,
                        CW_USEDEFAULT, CW_USEDEFAULT, CW_USEDEFAULT, CW_USEDEFAULT, nullptr, nullptr, nullptr, nullptr);
    if (!main) return nullptr;
    // WM_CREATE has been answered by the time CreateWindowExW returns, so the dpi that Scaled
    // needs here is set. A remembered placement, restored below, overrides this one.
    PlaceFirstWindow(main);
    StartupStep("CreateWindow (WM_CREATE)");
    const int show = RestoreWindowPlacement(main).value_or(SW_SHOWNORMAL);
    StartupStep("RestoreWindowPlacement");
    ShowWindow(main, show);
    StartupStep("ShowWindow");
    // Not before: a window manager may take its time, and the last session waits for what the command line names.
    tickTimer.Start(kTimerMilliseconds, OnTimer);
    return main;
}

void TickByHand() {
    // The timer is not started again here: from now on ticks come only when this is called.
    tickTimer.Stop();
    OnTimer();
}

int RunMainWindow(const std::vector<std::u16string>& files) {
    OpenForUser(files);
    MSG message;
    // WM_QUIT answers 0 and ends the loop, and so does an error, which answers -1. The exit code
    // is the one that OnDestroy gave to PostQuitMessage.
    while (GetMessageW(&message, nullptr, 0, 0) > 0) {
        TranslateMessage(&message);
        DispatchMessageW(&message);
    }
    return static_cast<int>(message.wParam);
}

}  // namespace rireriredor
