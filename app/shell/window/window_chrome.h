#pragma once

#include <cstdint>
#include <functional>
#include <optional>

#include "app/chrome/cursors.h"
#include "platform/base/geometry.h"

struct DeviceContext;
struct WindowHandle;

// The one place where the shell calls the window chrome: ribbon with caption, status bar, sidebar and File view.
// Coordinates are the main window's. Input functions answer whether the chrome took it.
namespace rireriredor::chrome {

void Create(WindowHandle* main);
void SetDpi(int dpi);
void SetDark(bool dark);
bool IsDark();
void SetSkin(int skin);
void SetQatItemHidden(const char* commandId, bool hidden);

// Layout. Heights and widths are 0 in full screen, and where a band is hidden.
struct Bands {
    int ribbon = 0, status = 0, sidebar = 0;
};
Bands Layout(const RECT& client, int tabStrip, bool fullScreen, bool hasDocument);
void Paint(DeviceContext* dc, const RECT& update);

void OnDocumentChanged();
std::function<void()> StopThumbnails();  // see ThumbnailPane::StopWorker
void RepaintSidebar();
void UpdateStatusBar();    // page and zoom
void ShowCommandStates();  // what is greyed or chosen since a command has run
void OnTimer();

bool OnKey(int key);
bool HasRibbonKeys();  // they press its buttons since F10
void OnMouseMove(int x, int y);
bool OnLeftDown(int x, int y);
bool OnLeftUp(int x, int y);
bool IsDragging();  // the splitter; the mouse is the chrome's alone then
void OnCaptureLost();
void OnMouseLeave();
bool OnWheel(int x, int y, int delta);
bool OnCommand(int id, int notification);
bool OnNotify(intptr_t notification);
bool OnScroll(uint32_t message, WindowHandle* control, int code, int position);
std::optional<Cursor> CursorAt(int x, int y);  // nothing: not the chrome's

// The caption, when the chrome draws it.
intptr_t CaptionHitTest(int x, int y);
bool OnCaptionMessage(uint32_t message, uintptr_t hit, int x, int y);
void SetActive(bool active);
void SetMaximized(bool maximized);

// The following functions are what commands do with the chrome.
void ShowBackstage(bool show);
void ShowDocumentProperties();
bool IsBackstageShown();
void TogglePanel(int panel);
bool IsPanelShown(int panel);
void ShowSidebar(bool show);
bool IsSidebarShown();
void ShowStatusBar(bool show);
bool IsStatusBarShown();
bool HasStatusBarFocus();  // a page or a zoom is being typed
void FocusPageBox();
void ShowMoreMenu();
bool FindButtonRect(const char* icon, RECT& rect);  // of the ribbon's button, when it is to be seen
POINT PlaceUnderButton(const char* icon);           // the pointer's when it isn't
void ShowAbout();

}  // namespace rireriredor::chrome
