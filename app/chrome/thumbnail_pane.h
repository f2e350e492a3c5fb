#pragma once

#include <memory>

#include "app/chrome/host.h"
#include "platform/base/geometry.h"

struct DeviceContext;
struct WindowHandle;

namespace rireriredor {

struct PageChanges;

// The pages of the document as a strip of small pictures, drawn by a thread of its own. A press goes to a page.
class ThumbnailPane {
  public:
    ThumbnailPane();
    ~ThumbnailPane();

    void Init(WindowHandle* main, ui::DocHost* host);  // kSidebarRepaintMessage goes to `main` when pictures are ready
    void SetDpi(int dpi);
    void ApplyTheme();
    void SetRect(const RECT& rect);
    void SetVisible(bool visible);
    void Paint(DeviceContext* dc);
    WindowHandle* KeyWindow() const;  // has the focus for the pane, which the main window paints: keys turn pages

    void Restart();     // the document changed
    void StopWorker();  // and joins it: nothing of the pane touches the document's pages until Restart
    // Called before and after an edit: the pane does not read the document in between, and then draws the changed pages
    // anew.
    void Pause();
    void Resume(const PageChanges& changes);

    void OnLButtonDown(int x, int y);
    void OnMouseWheel(int delta);
    bool OnVScroll(WindowHandle* control, int code, int position);
    void FollowCurrentPage();  // scrolls to the current page when it is another one than before

  private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace rireriredor
