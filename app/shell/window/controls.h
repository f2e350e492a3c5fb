#pragma once

#include <functional>
#include <string>
#include <utility>

#include "app/chrome/painter.h"
#include "app/shell/window/child_window.h"

struct BrushObject;

// Controls of the desktop in a ChildWindow. They hear of themselves: the window passes nothing on.
namespace rireriredor {

class Control {
  public:
    virtual ~Control();
    Control(const Control&) = delete;
    Control& operator=(const Control&) = delete;

    void Place(const RECT& place) const;
    void SetFont(const Font& font) const;
    void Enable(bool enabled) const;
    void SetSpokenName(const std::u16string& name) const;  // for screen readers, where it has no text of its own
    bool HasFocus() const;
    void TakeFocus() const;

  protected:
    Control(const ChildWindow& parent, const char16_t* className, const std::u16string& text, uint32_t style);

    WindowHandle* const window_;

  private:
    friend class ChildWindow;
    static Control* Of(WindowHandle* window);  // null for any other control
    // What the control tells its parent, and the parent's answer.
    virtual intptr_t OnNotification(uint32_t message, uintptr_t detail) = 0;
};

class PushButton final : public Control {
  public:
    PushButton(const ChildWindow& parent, const std::u16string& text, std::function<void()> onPress);

    const std::u16string& Text() const { return text_; }

  private:
    intptr_t OnNotification(uint32_t message, uintptr_t detail) override;

    const std::u16string text_;
    const std::function<void()> onPress_;
};

class Slider final : public Control {
  public:
    struct Range {
        int least, most, page;
    };
    // `isReleased`: the user is done with it.
    using OnMove = std::function<void(int value, bool isReleased)>;
    Slider(const ChildWindow& parent, const Range& range, OnMove onMove);

    void SetValue(int value) const;

  private:
    intptr_t OnNotification(uint32_t message, uintptr_t detail) override;

    const int least_;
    const OnMove onMove_;
};

// Several lines of text with a scroll bar.
class TextArea final : public Control {
  public:
    enum class Use { Typing, Reading };
    TextArea(const ChildWindow& parent, Use use);
    ~TextArea() override;

    std::u16string Text() const;                     // lines end with "\n"
    void SetText(const std::u16string& text) const;  // lines end with "\r\n"
    void SetMargins(int margin) const;
    void SetReadOnly(bool readOnly) const;
    void SetColours(COLORREF text, COLORREF ground);
    void PutCaretAtEnd() const;
    std::pair<int, int> Selected() const;  // from and to; the caret when both are the same
    void Select(std::pair<int, int> selection) const;
    void ShowFrom(size_t position) const;  // with its line at the top
    // Whether the control holds the keyboard, as it does while the user types into it: whatever else has had that for a
    // while gives it back.
    bool HoldsKeyboard() const;
    void HoldKeyboard() const;
    void GoOnTyping() const;  // when it is seen again
    void Type(char16_t unit) const;

    std::function<bool(const KeyPress&)> onKey;  // true: the key is not for the text
    std::function<void()> onFocusLost;           // when all is done that the focus set off

  private:
    static intptr_t Procedure(WindowHandle* window, uint32_t message, uintptr_t wParam, intptr_t lParam, uintptr_t,
                              uintptr_t data);
    intptr_t OnNotification(uint32_t message, uintptr_t detail) override;

    COLORREF text_ = 0, ground_ = 0;
    BrushObject* brush_ = nullptr;  // null: the desktop's colours
    bool isTyping_ = false, swallowsCharacter_ = false;
};

}  // namespace rireriredor
