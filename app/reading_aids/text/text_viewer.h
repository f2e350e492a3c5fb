#pragma once

#include "app/shell/window/child_window.h"

namespace rireriredor::reading_aids {

// The text of all pages in a read-only edit, to be selected and copied.
class TextViewer final : public ChildWindow {
  public:
    TextViewer();
    ~TextViewer() override;

    void FillTextViewer() const;

  private:
    static LRESULT TextViewerEditProc(HWND edit, UINT message, WPARAM wParam, LPARAM lParam, UINT_PTR, DWORD_PTR);
    void Paint(HDC) override {}  // the edit covers it
    std::optional<LRESULT> OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

    HFONT font_;
    HWND edit_ = nullptr;
};

}  // namespace rireriredor::reading_aids
