#pragma once

#include <functional>
#include <optional>
#include <string>

#include "app/chrome/hover_tip.h"
#include "app/comments/records/annot_info.h"
#include "app/shell/window/child_window.h"

namespace rireriredor::comments {

// The small window over the pages in which one comment's text is read and typed. It changes nothing itself.
class NotePopup : public ChildWindow {
  public:
    static constexpr int kHeaderHeight = 46;  // at 96 dpi

    enum class Request : WPARAM {
        Save,     // the focus has gone to where the note is still being worked on
        Leave,    // it has gone elsewhere in the main window
        Close,    // and save the text
        Discard,  // close and drop the text
        Delete,   // delete the comment
    };
    struct Owner {
        std::function<void(Request)> onRequest;  // it may destroy the pop-up
        std::function<void(POINT corner)> onDragged;
    };
    explicit NotePopup(Owner owner);
    ~NotePopup() override;

    void Show(const AnnotInfo& record);  // also after it has changed; what was typed since stays
    void Restyle();                      // for another resolution or theme
    void BeginTyping() const;
    void GiveUpFocus() const;

    bool IsChanged() const;
    std::optional<std::u16string> TakeChangedText();  // each change once

  private:
    void Paint(const Painter& painter) override;
    std::optional<LRESULT> OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    void OnPress(POINT point);
    void OnFocusLost() const;
    void Ask(Request request) const;
    std::u16string Text() const;
    RECT CloseButton() const;
    RECT OptionsButton() const;
    static LRESULT NoteEditSubclassProc(HWND edit, UINT message, WPARAM wParam, LPARAM lParam, UINT_PTR, DWORD_PTR);

    const Owner owner_;
    HWND edit_;
    HoverTip tooltip_;
    HBRUSH editBrush_ = nullptr;
    std::u16string contents_;   // as the comment has them
    std::u16string savedText_;  // as the control gave them back
    std::u16string typeName_, authorText_, dateText_;
    int32_t color_ = tavro::kNoColor;
    std::optional<POINT> grabbedAt_;  // while the header is dragged
    bool menuDecides_ = false;  // what becomes of the text: the focus that the options menu takes must not save it
};

}  // namespace rireriredor::comments
