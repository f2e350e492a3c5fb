#pragma once

#include <functional>
#include <string>

#include "app/chrome/painter.h"
#include "platform/ui/controls.h"

namespace rireriredor {

// A line of text that can be edited, in a frame drawn by the chrome.
class EditBox {
  public:
    EditBox() = default;
    EditBox(const EditBox&) = delete;
    EditBox& operator=(const EditBox&) = delete;

    std::function<void(const std::u16string& text, bool shift)> onEnter;  // Esc gives the focus back to the main window

    void Create(HWND main, int id, DWORD style, const char16_t* hint = u"");
    void Place(const RECT& frame, int leftInset, int rightInset, int dpi);
    void Show(bool show) const;
    void Paint(const Painter& painter) const;

    HWND Window() const { return window_; }
    const RECT& Frame() const { return frame_; }
    std::u16string Text() const;
    void SetText(const std::u16string& text) const;  // nothing when it is the same
    void FocusAndSelect() const;

  private:
    static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam, UINT_PTR id, DWORD_PTR data);

    HWND main_ = nullptr, window_ = nullptr;
    RECT frame_{};
    bool isClicked_ = false;  // by the press that has brought the focus
};

}  // namespace rireriredor
