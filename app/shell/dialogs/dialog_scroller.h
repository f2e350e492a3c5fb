#pragma once

// Scrolls the controls of a dialog that is higher than the screen; its row of buttons stays. Private to the dialogs.

#include <vector>

#include "app/shell/dialogs/dialog_layout.h"

namespace rireriredor {

class DialogScroller {
  public:
    // Has to be called after each layout, which has put every control where it stands without scrolling.
    void Fit(HWND dialog, const std::deque<DialogItem>& items, const std::vector<DialogGroup>& groups,
             const DialogMeasures& measures);
    // True when the dialog's message was a scroll.
    bool OnMessage(UINT message, WPARAM wParam);

  private:
    static LRESULT ControlProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam, UINT_PTR, DWORD_PTR data);
    void ScrollTo(int position);
    void Reveal(HWND control);
    RECT PlaceOf(HWND control) const;
    int Step() const;

    HWND dialog_ = nullptr, bar_ = nullptr;
    HWND cover_ = nullptr;  // hides the controls that lie behind the row of buttons
    std::vector<HWND> body_;
    int position_ = 0, visible_ = 0, hidden_ = 0;
};

void PaintDialogFooter(HDC dc, HWND window, const RECT& footer);

}  // namespace rireriredor
