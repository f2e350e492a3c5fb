/*
 * Chrome without bands of its own: Layout takes no room, input functions answer false so that the
 * caller keeps the event, and nothing counts as shown. Dark mode goes through the desktop's
 * colours, and the cursor over the document is one of the system's.
 */
#include "app/shell/window_chrome.h"

#include "platform/ui/program.h"

namespace rireriredor::chrome {

bool DrawsCaption() {
    return false;
}
void Create(HWND) {}
void SetDpi(int) {}
void SetDark(bool dark) {
    desktop::SetColours(desktop::DefaultColours(dark));
}
bool IsDark() {
    return desktop::CurrentColours().dark;
}
Bands Layout(const RECT&, int, bool, bool) {
    return {};
}
void Paint(HDC, const RECT&) {}
void OnDocumentChanged() {}
void StopThumbnails() {}
void RepaintSidebar() {}
void OnTimer() {}
bool OnMouseMove(int, int) {
    return false;
}
bool OnLeftDown(int, int) {
    return false;
}
bool OnLeftUp(int, int) {
    return false;
}
void OnMouseLeave() {}
bool OnWheel(int, int, int) {
    return false;
}
bool OnCommand(int, int, HWND) {
    return false;
}
bool OnNotify(LPARAM) {
    return false;
}
bool OnScroll(UINT, HWND, int, int) {
    return false;
}
HCURSOR CursorAt(int, int) {
    return nullptr;
}
HCURSOR DocumentCursor(Pointer pointer) {
    // Indexed by the value of Pointer, so the order here must follow that enum; a value beyond the
    // four would read past the table.
    constexpr int kSystemCursors[] = {IDC_HAND, IDC_SIZEALL, IDC_HAND, IDC_IBEAM};
    return LoadCursorW(nullptr, kSystemCursors[static_cast<int>(pointer)]);
}
LRESULT CaptionHitTest(int, int) {
    // Every point is client area, so no caption, border or button is claimed here.
    return HTCLIENT;
}
bool OnCaptionMessage(UINT, WPARAM, int, int) {
    return false;
}
void SetActive(bool) {}
void SetMaximized(bool) {}
void ShowFileView(bool) {}
bool IsFileViewShown() {
    return false;
}
void TogglePanel(int) {}
bool IsPanelShown(int) {
    return false;
}
void ShowSidebar(bool) {}
bool IsSidebarShown() {
    return false;
}
void ShowStatusBar(bool) {}
bool IsStatusBarShown() {
    return false;
}
void FocusPageBox() {}
void ShowMoreMenu() {}
void ShowAbout() {}

}  // namespace rireriredor::chrome
