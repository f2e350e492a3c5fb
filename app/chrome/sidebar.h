#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "app/chrome/host.h"
#include "app/chrome/icon_cache.h"
#include "app/chrome/thumbnail_pane.h"
#include "platform/base/geometry.h"

struct DeviceContext;
struct NMHDR;
struct WindowHandle;

namespace rireriredor {

constexpr int32_t kBookmarksPanel = 0, kPagesPanel = 1, kCommentsPanel = 2, kAttachmentsPanel = 3, kFirstAddedPanel = 4;

// The rail of panel buttons at the left edge, the panel that is open, and the splitter beside it.
class Sidebar {
  public:
    Sidebar();
    ~Sidebar();

    RECT rect;  // as laid out last
    bool draggingSplitter = false;
    int32_t activePanel = kPagesPanel;
    ThumbnailPane thumbnails;

    void Init(WindowHandle* main, ui::DocHost* host, IconCache* icons);
    void SetDpi(int dpi);
    void ApplyTheme();

    void SetRect(const RECT& area);
    int Width() const;                    // 0 when it isn't shown
    void SetSuppressed(bool suppressed);  // full screen or no document; the user's choice stays
    void SetVisible(bool visible);
    bool IsVisible() const;  // the user's choice: with a panel, and not the rail alone
    void Paint(DeviceContext* dc);

    int32_t ActivePanel() const { return activePanel; }
    void TogglePanel(int32_t panel);
    void ShowPanel(int32_t panel);   // nothing for a number without a panel
    void ClosePanel(int32_t panel);  // the rail stays, which leads back to it
    bool IsPanelActive(int32_t panel) const;
    // The panel's window is a child of the main window; the sidebar places, shows and hides it.
    int32_t AddPanel(const char* icon, const std::u16string& title, WindowHandle* window);
    void SetPanelWindow(int32_t panel, WindowHandle* window);
    int PanelWidth() const;  // at 96 dpi, of all panels
    void SetPanelWidth(int width);
    WindowHandle* ActivePanelWindow() const;  // for the keyboard

    void OnDocumentChanged();
    void OnTimer();  // brings the current page into the strip's sight
    bool OnNotify(const NMHDR* notification);
    bool HitSplitter(int x, int y) const;
    bool OnMouseMove(int x, int y);  // true when the splitter moved: the window has to be laid out again
    bool OnLButtonDown(int x, int y);
    bool OnLButtonUp(int x, int y);
    void OnMouseLeave();
    bool OnMouseWheel(int x, int y, int delta);
    bool OnVScroll(WindowHandle* control, int code, int position);

  private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace rireriredor
