/*
 * Passes the shell's calls on to the ribbon, status bar, sidebar and backstage, which live in the
 * application state and share one icon store. Create sets the colours before it builds the four
 * parts; Layout hands them their rectangles and answers with the room they take, and Paint draws
 * the bands that the update touches. Clicks and keys are offered to the parts in a fixed order
 * until one takes them. A toggled band or panel ends in RelayoutAll, which renews layout and
 * picture together.
 */
#include "app/shell/window/window_chrome.h"

#include <algorithm>
#include <filesystem>
#include <optional>
#include <utility>

#include "app/chrome/about_box.h"
#include "app/chrome/control_input.h"
#include "app/chrome/cursors.h"
#include "app/chrome/theme.h"
#include "app/shell/diagnostics.h"
#include "app/shell/host.h"
#include "app/shell/settings/settings.h"
#include "app/shell/state.h"
#include "app/shell/window/bands.h"
#include "app/shell/window/timers.h"
#include "platform/base/desktop_entry.h"
#include "platform/base/files.h"
#include "platform/base/text.h"
#include "platform/ui/controls.h"
#include "platform/ui/mouse.h"

namespace rireriredor::chrome {
namespace {

constexpr char16_t kPanelWidthSetting[] = u"PanelWidth";

ChromeState& Parts() {
    return App().chrome;
}

void InvalidateRibbon() {
    RECT band;
    GetClientRect(MainWindow(), &band);
    band.bottom = Parts().ribbon.Height();
    InvalidateRect(MainWindow(), &band, FALSE);
}

void RelayoutAll() {
    Relayout();
    InvalidateWindow();
}

RECT BackstageRect() {
    RECT rect;
    GetClientRect(MainWindow(), &rect);
    rect.top = Parts().ribbon.TopHeight();
    return rect;
}

// Loose pictures beside the program, for names that none is built in for.
std::u16string LocateIconFolder() {
    std::error_code error;
    std::filesystem::path folder = base::Directory(base::ProgramPath());
    // Looks in the program's own folder first, then in up to four of its parents.
    for (int level = 0; level < 5 && !error; ++level, folder = folder.parent_path()) {
        const std::filesystem::path icons = folder / "icons/ui_violet_256/svg";
        if (std::filesystem::is_directory(icons, error)) return base::DecodeUtf8(icons.string());
        // A folder that isn't there can leave an error behind, and the loop's condition would stop
        // on it before the next parent.
        error.clear();
    }
    return {};
}

// How wide the panel is until the user sets it. On a wide screen there is room for the names of chapters.
int FirstPanelWidth(const Sidebar& sidebar, int dpi) {
    constexpr int kWideScreen = 1280, kRoomyPanel = 220;
    // The width counts in units of 96 dpi: 1920 pixels at 144 dpi make 1280 and get the roomy
    // panel, at 192 dpi they make 960 and get the sidebar's own width.
    return GetSystemMetrics(SM_CXSCREEN) * 96 / dpi < kWideScreen ? sidebar.PanelWidth() : kRoomyPanel;
}

}  // namespace

void Create(HWND main) {
    ChromeState& parts = Parts();
    const int dpi = App().window.dpi;
    const std::u16string icons = LocateIconFolder();
    if (!icons.empty()) parts.icons.Init(icons);
    StartupPhase("icons.Init");
    SetCustomSkinColor(static_cast<COLORREF>(ReadThemeCustomColor()));
    // The qualifier is needed: plain SetSkin would find the function of this namespace, which
    // turns to the sidebar before Init has given it a window.
    rireriredor::SetSkin(ReadThemeIndex());
    rireriredor::SetDarkMode(ReadSettingBool(u"dark", false));

    parts.ribbon.Init(main, AppHost(), &parts.icons, App().window.customFrame);
    parts.ribbon.SetDpi(dpi);
    parts.ribbon.fileAction = [] { ShowBackstage(!IsBackstageShown()); };
    StartupPhase("ribbon.Init+SetDpi");
    parts.ribbon.PrimeActiveTabIcons();
    StartupPhase("ribbon.PrimeActiveTabIcons");
    parts.statusBar.Init(main, AppHost(), &parts.icons);
    parts.statusBar.SetDpi(dpi);
    StartupPhase("status.Init");
    parts.sidebar.Init(main, AppDocHost(), &parts.icons);
    parts.sidebar.SetDpi(dpi);
    parts.sidebar.SetPanelWidth(ReadSettingDword(kPanelWidthSetting, FirstPanelWidth(parts.sidebar, dpi)));
    parts.sidebar.ApplyTheme();
    StartupPhase("sidebar.Init");
    parts.backstage.Init(main, AppBackstageHost(), &parts.icons, AppHost());
    parts.backstage.SetDpi(dpi);
    StartupPhase("backstage.Init");
}

// Icons are dropped first, and the active tab's are primed only after the ribbon has its new
// scale. This function doesn't call Relayout itself, though the bands' heights may differ now.
void SetDpi(int dpi) {
    ChromeState& parts = Parts();
    parts.icons.Clear();
    parts.ribbon.SetDpi(dpi);
    parts.ribbon.PrimeActiveTabIcons();
    parts.statusBar.SetDpi(dpi);
    parts.sidebar.SetDpi(dpi);
    parts.backstage.SetDpi(dpi);
}

void SetDark(bool dark) {
    rireriredor::SetDarkMode(dark);
    Parts().sidebar.ApplyTheme();
    Parts().backstage.Refresh();
}

bool IsDark() {
    return IsDarkMode();
}

void SetSkin(int skin) {
    // Unqualified, this would call itself without end.
    rireriredor::SetSkin(skin);
    Parts().sidebar.ApplyTheme();
}

void SetQatItemHidden(const char* commandId, bool hidden) {
    Parts().ribbon.SetQatItemHidden(commandId, hidden);
}

// Suppression is set before heights and widths are read, because it decides them. The sidebar
// comes last of the three bands, since its rectangle needs the heights of the other two.
Bands Layout(const RECT& client, int tabStrip, bool fullScreen, bool hasDocument) {
    ChromeState& parts = Parts();
    parts.ribbon.SetRect(client);
    parts.statusBar.SetSuppressed(fullScreen);
    parts.sidebar.SetSuppressed(fullScreen || !hasDocument);
    // The search box is a window of its own, so it has to be hidden apart from the ribbon; when it
    // comes back it doesn't take the activation.
    ShowWindow(parts.ribbon.searchBox, fullScreen ? SW_HIDE : SW_SHOWNOACTIVATE);
    parts.statusBar.SetRect(client);
    Bands bands;
    bands.ribbon = fullScreen ? 0 : parts.ribbon.Height();
    bands.status = parts.statusBar.Height();
    // The maximum keeps the rectangle from turning over in a low window: with 150 pixels taken
    // above, a client height of 100 and a status bar of 24, top and bottom are both 150.
    parts.sidebar.SetRect(
        {0, bands.ribbon + tabStrip, client.right, std::max(bands.ribbon + tabStrip, client.bottom - bands.status)});
    bands.sidebar = parts.sidebar.Width();
    if (IsBackstageShown()) {
        parts.backstage.SetRect(BackstageRect());
        parts.backstage.Refresh();
    }
    return bands;
}

// A hidden status bar or sidebar gives an empty rectangle, which IntersectRect refuses, so it
// isn't painted. The ribbon gets only the part to renew, the status bar its whole band.
void Paint(HDC dc, const RECT& update) {
    ChromeState& parts = Parts();
    RECT client, part;
    GetClientRect(MainWindow(), &client);
    const RECT ribbon{0, 0, client.right, parts.ribbon.Height()};
    if (IntersectRect(&part, &ribbon, &update)) {
        parts.ribbon.Paint(dc, part);
        ++App().diagnostics.ribbonPaints;
    }
    const RECT status{0, client.bottom - parts.statusBar.Height(), client.right, client.bottom};
    if (IntersectRect(&part, &status, &update)) parts.statusBar.Paint(dc, status);
    // The sidebar's rect is all the space it was offered, as wide as the window; only the strip of
    // its present width is its own.
    RECT sidebar = parts.sidebar.rect;
    sidebar.right = sidebar.left + parts.sidebar.Width();
    if (IntersectRect(&part, &sidebar, &update)) parts.sidebar.Paint(dc);
}

void OnDocumentChanged() {
    Parts().sidebar.OnDocumentChanged();
    Parts().backstage.OnDocumentChanged();
}

std::function<void()> StopThumbnails() {
    return Parts().sidebar.thumbnails.StopWorker();
}

void RepaintSidebar() {
    RECT rect = Parts().sidebar.rect;
    rect.right = rect.left + Parts().sidebar.Width();
    InvalidateRect(MainWindow(), &rect, FALSE);
}

void UpdateStatusBar() {
    Parts().statusBar.OnTimer();
}

void ShowCommandStates() {
    Parts().ribbon.FollowStates();
}

void OnTimer() {
    Parts().ribbon.FollowStates();
    Parts().statusBar.OnTimer();
    Parts().sidebar.OnTimer();
}

// The ribbon hears a key first, except in full screen. Its height is read before the call, since
// the key may change it, and only then is a layout due. F6 moves the focus round the ring,
// backwards with Shift.
bool OnKey(int key) {
    ChromeState& parts = Parts();
    if (const int height = parts.ribbon.Height(); !App().window.fullScreen && parts.ribbon.OnKey(key)) {
        if (parts.ribbon.Height() != height) RelayoutAll();
        return true;
    }
    if (key != VK_F1 + 5 || IsBackstageShown()) return false;
    const HWND ring[] = {MainWindow(), parts.sidebar.ActivePanelWindow(), parts.statusBar.PageBox(),
                         parts.statusBar.ZoomBox(), parts.ribbon.searchBox};
    FocusNext(ring, GetKeyState(VK_SHIFT) < 0 ? -1 : 1);
    return true;
}

bool HasRibbonKeys() {
    return Parts().ribbon.HasKeys();
}

void OnMouseMove(int x, int y) {
    ChromeState& parts = Parts();
    if (App().window.fullScreen) return OnMouseLeave();  // the pages lie where the ribbon's buttons were
    if (parts.sidebar.OnMouseMove(x, y)) RelayoutAll();
    parts.statusBar.OnMouseMove(x, y);
    parts.ribbon.OnMouseMove(x, y, MainWindow());
}

// A press on the ribbon counts as taken even if the ribbon has no use for it, so it isn't passed
// on. Elsewhere the status bar is asked, then the sidebar. What the ribbon or the sidebar takes
// may change their size, hence the layout.
bool OnLeftDown(int x, int y) {
    ChromeState& parts = Parts();
    const bool inRibbon = !App().window.fullScreen && y < parts.ribbon.Height();
    if (!inRibbon && parts.statusBar.OnLButtonDown(x, y)) return true;
    if (inRibbon ? !parts.ribbon.OnLButtonDown(x, y) : !parts.sidebar.OnLButtonDown(x, y)) return inRibbon;
    RelayoutAll();
    return true;
}

// The status bar is asked first and the ribbon last. The panel's width is written when the sidebar
// takes the release, not at each move of its splitter.
bool OnLeftUp(int x, int y) {
    ChromeState& parts = Parts();
    if (parts.statusBar.OnLButtonUp(x, y)) return true;
    if (!parts.sidebar.OnLButtonUp(x, y)) return parts.ribbon.OnLButtonUp(x, y);
    WriteSettingDword(kPanelWidthSetting, parts.sidebar.PanelWidth());
    return true;
}

bool IsDragging() {
    return Parts().sidebar.draggingSplitter;
}

void OnCaptureLost() {
    Parts().sidebar.OnLButtonUp(0, 0);
}

void OnMouseLeave() {
    Parts().ribbon.OnMouseLeave();
    Parts().statusBar.OnMouseLeave();
    Parts().sidebar.OnMouseLeave();
}

bool OnWheel(int x, int y, int delta) {
    return Parts().sidebar.OnMouseWheel(x, y, delta);
}

bool OnCommand(int id, int notification) {
    return Parts().statusBar.OnCommand(id, notification);
}

bool OnNotify(LPARAM notification) {
    return Parts().sidebar.OnNotify(reinterpret_cast<const NMHDR*>(notification));
}

bool OnScroll(UINT message, HWND control, int code, int position) {
    return message == WM_VSCROLL ? Parts().sidebar.OnVScroll(control, code, position)
                                 : Parts().statusBar.OnHScroll(control, code, position);
}

std::optional<Cursor> CursorAt(int x, int y) {
    if (Parts().sidebar.HitSplitter(x, y)) return Cursor::WestEast;
    return std::nullopt;
}

LRESULT CaptionHitTest(int x, int y) {
    return Parts().ribbon.NcHitTest(x, y);
}

// A click on the document's name opens its properties, unless the window was moved by it or a second click follows.
void FollowTitleClick(bool isPress, int x, int y) {
    static std::optional<POINT> pressedAt;  // on the screen: the window comes along when it is moved
    static Timer doubleClickTime;
    // Each press, release or double click stops the wait, so a second click keeps the properties
    // shut.
    doubleClickTime.Stop();
    POINT now{};
    GetCursorPos(&now);
    // The press is used up here: a release without one before it, or at another place on the
    // screen, is no click.
    const std::optional<POINT> before = std::exchange(pressedAt, isPress ? std::optional(now) : std::nullopt);
    const bool isClick = !isPress && before && before->x == now.x && before->y == now.y;
    if (!isClick || !Parts().ribbon.IsDocumentName(x, y)) return;
    // Waits as long as a second click may take; the timer is stopped in its own call so that it
    // runs once.
    doubleClickTime.Start(GetDoubleClickTime(), [] {
        doubleClickTime.Stop();
        ShowDocumentProperties();
    });
}

bool OnCaptionMessage(UINT message, WPARAM hit, int x, int y) {
    Ribbon& ribbon = Parts().ribbon;
    if (message != WM_NCMOUSEMOVE && message != WM_NCMOUSELEAVE) {
        // A double click comes as press, release, double click, release. The third is no press, so
        // it stops the timer and leaves pressedAt empty, and the last release can't start the wait
        // again.
        FollowTitleClick(message == WM_NCLBUTTONDOWN, x, y);
        if (message == WM_NCLBUTTONDBLCLK) return false;  // the desktop's own: it maximises
    }
    switch (message) {
        case WM_NCMOUSEMOVE:
            if (ribbon.OnNcMouseMove(x, y)) InvalidateRibbon();
            return false;
        case WM_NCMOUSELEAVE:
            if (ribbon.OnNcMouseLeave()) InvalidateRibbon();
            return false;
        default:
            const bool handled = message == WM_NCLBUTTONDOWN ? ribbon.OnNcLButtonDown(static_cast<LRESULT>(hit))
                                                             : ribbon.OnNcLButtonUp(static_cast<LRESULT>(hit), x, y);
            if (handled) InvalidateRibbon();
            return handled;
    }
}

void SetActive(bool active) {
    Parts().ribbon.SetActive(active);
    InvalidateRibbon();
}

void SetMaximized(bool maximized) {
    Parts().ribbon.SetMaximized(maximized);
}

// Asking for the state it already has does nothing, so the focus stays where it is. On closing,
// the keyboard goes back to the main window.
void ShowBackstage(bool show) {
    if (IsBackstageShown() == show) return;
    Parts().backstage.Show(show, BackstageRect());
    Parts().ribbon.SetBackstageOpen(show);
    InvalidateRibbon();
    if (!show) SetFocus(MainWindow());
}

void ShowDocumentProperties() {
    ShowBackstage(true);
    Parts().backstage.ShowProperties();
}

bool IsBackstageShown() {
    return Parts().backstage.IsVisible();
}

void TogglePanel(int panel) {
    Parts().sidebar.TogglePanel(panel);
    RelayoutAll();
}

bool IsPanelShown(int panel) {
    return Parts().sidebar.IsVisible() && Parts().sidebar.ActivePanel() == panel;
}

void ShowSidebar(bool show) {
    Parts().sidebar.SetVisible(show);
    RelayoutAll();
}

bool IsSidebarShown() {
    return Parts().sidebar.IsVisible();
}

void ShowStatusBar(bool show) {
    Parts().statusBar.SetVisible(show);
    RelayoutAll();
}

bool IsStatusBarShown() {
    return Parts().statusBar.IsVisible();
}

bool HasStatusBarFocus() {
    return GetFocus() == Parts().statusBar.PageBox() || GetFocus() == Parts().statusBar.ZoomBox();
}

void FocusPageBox() {
    // The box can't be typed in while its bar is hidden, so the bar comes first.
    if (!IsStatusBarShown()) ShowStatusBar(true);
    Parts().statusBar.FocusPageBox();
}

void ShowMoreMenu() {
    Parts().ribbon.ShowMoreMenu();
}

bool FindButtonRect(const char* icon, RECT& rect) {
    return Parts().ribbon.FindButtonRect(icon, &rect);
}

POINT PlaceUnderButton(const char* icon) {
    RECT button;
    return FindButtonRect(icon, button) ? POINT{button.left, button.bottom} : PointerInWindow();
}

void ShowAbout() {
    ShowAboutBox(MainWindow());
}

}  // namespace rireriredor::chrome
