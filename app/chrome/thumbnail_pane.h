#pragma once

#include <memory>

#include "app/chrome/host.h"
#include "platform/ui/window.h"

namespace rireriredor {

// The pages of the document as a strip of small pictures, drawn by a thread of its own.
class ThumbnailPane {
  public:
    ThumbnailPane();
    ~ThumbnailPane();

    void Init(HWND main, ui::DocHost* host);  // kSidebarRepaintMessage goes to `main` when pictures are ready
    void SetDpi(int dpi);
    void SetRect(const RECT& rect);
    void SetVisible(bool visible);
    void Paint(HDC dc);

    // The document changed: starts the worker again.
    void Restart();
    // Stops and joins it. Nothing of the pane touches the document until Restart.
    void StopWorker();

    bool OnLButtonDown(int x, int y);
    bool OnMouseWheel(int x, int y, int delta);
    bool OnVScroll(HWND control, int code, int position);
    void FollowCurrentPage();

  private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace rireriredor
