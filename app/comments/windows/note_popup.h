#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "app/chrome/hover_tip.h"
#include "app/comments/records/annot_info.h"
#include "app/shell/window/controls.h"
#include "engine/api/annotation_codes.h"

namespace rireriredor::comments {

// The small window over the pages in which one comment's text is read and typed. It changes nothing itself.
class NotePopup : public ChildWindow {
  public:
    static constexpr int kHeaderHeight = 46;  // at 96 dpi

    enum class Request {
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
    std::optional<std::pair<int, int>> Typing() const;  // what is selected or where the caret is; nothing elsewhere
    void TypeOn(std::pair<int, int> selection) const;
    // The pop-up's comment goes out of view, and comes again. Who was typing goes on then, or earlier with the next
    // letter.
    void StepAside() const;
    void ComeBack(const RECT& place) const;
    bool IsTypedUnseen() const;
    void Type(char16_t unit) const;

    bool IsChanged() const;
    std::optional<std::u16string> TakeChangedText();  // each change once

  private:
    void Paint(const Painter& painter) override;
    bool OnMouse(const MouseInput& mouse) override;
    void OnMouseLost() override { grabbedAt_.reset(); }
    void OnResize() override { Restyle(); }
    void OnPress(POINT point);
    void OnFocusLost() const;
    void Ask(Request request) const;
    void AskLater(Request request) const;
    std::u16string Text() const;
    RECT CloseButton() const;
    RECT OptionsButton() const;

    const Owner owner_;
    TextArea edit_;
    HoverTip tooltip_;
    std::u16string contents_;   // as the comment has them
    std::u16string savedText_;  // as the control gave them back
    std::u16string typeName_, authorText_, dateText_;
    int32_t color_ = tavro::kNoColor;
    std::optional<POINT> grabbedAt_;  // while the header is dragged
    // The options menu decides what becomes of the text: the focus that it takes must not save it.
    const std::shared_ptr<bool> menuDecides_ = std::make_shared<bool>(false);
};

}  // namespace rireriredor::comments
