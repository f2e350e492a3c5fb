#pragma once

#include <functional>
#include <memory>
#include <string>

#include "app/chrome/host.h"
#include "app/chrome/icon_cache.h"
#include "platform/ui/window.h"

namespace rireriredor {

// The caption with the quick-access row, the title and the search box; the row of tabs; the buttons of the chosen tab.
// Points are in the client area of the main window. After a handled press the window has to be laid out again.
class Ribbon {
  public:
    Ribbon();
    ~Ribbon();

    std::function<void()> fileAction;  // the File button was pressed
    HWND searchBox = nullptr;          // shown and hidden by the window's layout
    bool collapsed = false;            // only caption and tabs; a double click on a tab changes it

    // `customFrame`: the caption has the window's buttons.
    void Init(HWND main, ui::Host* host, IconCache* icons, bool customFrame);
    void SetDpi(int dpi);
    void PrimeActiveTabIcons();

    void SetRect(const RECT& client);
    int Height() const;     // of all of it
    int TopHeight() const;  // caption and tabs: the File view begins below
    int CaptionHeight() const;
    void Paint(HDC dc, const RECT& update);  // `update` is the part of the ribbon that shows it
    void FollowStates();                     // repaints when a button is greyed or chosen now that wasn't before

    void SetMaximized(bool maximized);
    void SetActive(bool active);
    void SetBackstageOpen(bool open);
    void SetQatItemHidden(const char* commandId, bool hidden);

    // HTCLOSE, HTMAXBUTTON, HTMINBUTTON; HTCLIENT over what can be clicked; else HTCAPTION in the caption. The
    // document's name is a part of that, so that it moves the window; a mere click on it opens the properties.
    LRESULT NcHitTest(int x, int y);
    bool IsDocumentName(int x, int y) const;
    // True when something looks different now, or when the press or release was the ribbon's.
    bool OnMouseMove(int x, int y, HWND window);
    bool OnLButtonDown(int x, int y);
    bool OnLButtonUp(int x, int y);
    bool OnMouseLeave();
    // The window's buttons. A release posts WM_SYSCOMMAND.
    bool OnNcMouseMove(int x, int y);
    bool OnNcLButtonDown(LRESULT hit);
    bool OnNcLButtonUp(LRESULT hit, int x, int y);
    bool OnNcMouseLeave();
    // F10 puts a mark on the tabs that the arrow keys move; Enter and Space press, Esc goes back to the document.
    bool OnKey(int virtualKey);
    bool HasKeys() const;  // since F10

    void ShowMoreMenu();  // what did not fit
    // Where the visible button with this icon is, or the "more" button when it did not fit.
    bool FindButtonRect(const char* icon, RECT* rect) const;

  private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace rireriredor
