#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "app/shell/window/input.h"
#include "platform/base/geometry.h"

struct BrushObject;
struct FontObject;
struct WindowHandle;

namespace rireriredor {

// A control of the desktop that lies over the page while something is typed or chosen, so that input methods, the
// clipboard and undo work in it. Esc cancels. Enter (Ctrl+Enter where there are several lines), whatever the user turns
// to (HasUserMovedOn) and, where asked for, Tab commit; so does a choice from an open drop-down. What has nothing to
// scroll leaves the wheel and the page keys to the page. It hears of its control by itself, and passes the reader's
// shortcuts on. Its package answers the hooks isTyping and commitTyping with IsOpen and Commit.
class InPlaceEditor {
  public:
    enum class Kind { Line, Lines, Choice, Combo, List, MultiList };  // a Combo also takes any other text
    enum class Align { Left, Centre, Right };
    enum class Ending { Cancelled, Enter, Tab, BackTab, FocusLost, Asked };

    struct Font {
        std::u16string face = u"Segoe UI";
        int pixels = 12;
        bool bold = false, italic = false, underline = false, strikeOut = false;
        // For several lines that stand as on a page: their distance, and their letters' size and baseline, in parts of
        // pixels. 0: as the font has it.
        double linePixels = 0, letterPixels = 0, baselinePixels = 0;
        double tabPixels = 0;  // between the columns that tabs lead to; 0: as usual
        // How many pixels further than usual its letters and words stand apart, and how wide letters are for their
        // height.
        double betweenLetters = 0, betweenWords = 0, width = 1;
        int margin = 2;  // between the frame and several lines
        friend bool operator==(const Font&, const Font&) = default;
    };
    struct Result {
        Ending ending = Ending::Asked;
        std::u16string text;             // lines end with "\n"
        std::vector<int> chosen;         // among the items
        bool changed = false;            // since it opened
        RECT box;                        // as it has grown
        std::vector<size_t> lineStarts;  // in the text, where it has several lines

        bool Committed() const { return ending != Ending::Cancelled; }
    };
    struct Request {
        Kind kind = Kind::Line;
        RECT box, area;       // in the main window's client area; nothing shows outside `area`
        RECT room = {};       // for what grows to the side, also beyond the area
        std::u16string name;  // for screen readers
        std::u16string text;
        std::vector<std::u16string> items;
        std::vector<int> chosen;
        Font font;
        COLORREF colour = RGB(0, 0, 0), background = RGB(255, 255, 255);
        Align align = Align::Left;
        int id = 0, limit = 0;  // 0 characters: any number
        bool masked = false;
        bool selectAll = false;  // otherwise the caret is at the end
        // Where the user has clicked, in the main window: the caret goes there, the row that lies there is chosen, and
        // a drop-down opens.
        std::optional<POINT> click;
        int rowHeight = 0, firstRow = 0;  // of a list, in pixels, and the row at its top; 0: as the desktop has it
        bool tabCommits = false;
        // The box grows with its text: to the right, or to the left when it is aligned there, as far as `room` goes,
        // then downwards.
        bool grows = false;
        bool isItsLetters = false;  // a press beside these is one on the page
        // Of a new text, which goes until something stands in it: with each key but a shortcut that can't write its
        // first letter, and when something else in the window gets the keyboard. While its caret is out of view, all
        // keys are the page's.
        std::function<bool(const KeyPress&)> canBegin;

        std::function<void(const Result&)> onChange;
        std::function<void()> onFull;  // some of what was typed or pasted is beyond the limit, and left out
        // Asked before the editor closes with a commit. False keeps it open, to be corrected; it may say why in a
        // message box.
        std::function<bool(const Result&)> accept;
        // Called once, when the control is gone. It may open the editor again.
        std::function<void(const Result&)> onClose;
    };

    InPlaceEditor() = default;
    ~InPlaceEditor();  // calls nobody
    InPlaceEditor(const InPlaceEditor&) = delete;
    InPlaceEditor& operator=(const InPlaceEditor&) = delete;

    bool Open(Request request);  // an open one is committed first; false when that is refused
    bool IsOpen() const;
    bool Commit();  // whether it is closed now
    void Cancel();
    // Has to be called after scrolling or zooming.
    void Move(const RECT& box, const RECT& area, const RECT& room = {});
    RECT Caret() const;  // of several lines, in the main window
    void SetLook(const Font& font, COLORREF colour, COLORREF background);
    void SetAlign(Align align);
    // Puts something else in place of what was typed or chosen. onChange does not hear of it.
    void SetContent(const std::u16string& text, const std::vector<int>& chosen, size_t caret);
    std::u16string Text() const { return Current(Ending::Asked).text; }
    // What is selected of the text, from and to; the caret when both are the same.
    using Selection = std::pair<int, int>;
    Selection Selected() const;
    void Select(Selection selection) const;
    void Type(char16_t unit) const;
    // Does work that may show a message while the user goes on typing: the editor stays open and keeps the focus.
    void StayOpenFor(const std::function<void()>& work);
    // Shows dialogs about the text itself, as for its colour: one without letters waits for their answer, too.
    static void AskAboutText(const std::function<void()>& ask);

    RECT Box() const { return request_.box; }

  private:
    struct Events;  // of the two windows
    void CreateControl();
    void Choose(const std::vector<int>& chosen) const;
    void Click(POINT at);
    bool OnKey(int key);
    bool BelongsToPage(unsigned message, uintptr_t key) const;
    bool IsCaretInView() const;
    bool LeavesToPage(unsigned message, uintptr_t key);
    bool HasLostKeyboard() const;
    bool IsBesideLetters(unsigned message, intptr_t place) const;
    void OnChange();
    void Grow();
    void Place() const;
    Result Current(Ending ending) const;
    bool End(Ending ending);
    void Destroy();
    bool IsText() const { return request_.kind == Kind::Line || request_.kind == Kind::Lines; }
    bool IsList() const { return request_.kind == Kind::List || request_.kind == Kind::MultiList; }

    static inline bool isTextMeant_ = false;  // by the dialogs that come

    Request request_;
    Result opened_;
    SIZE leastSize_;
    WindowHandle *frame_ = nullptr, *control_ = nullptr;  // the frame cuts the control off at the edge of the area
    FontObject* font_ = nullptr;
    BrushObject* brush_ = nullptr;
    bool busy_ = false;              // opening or ending
    bool isBegun_ = false;           // something stands in it, or has stood there
    std::optional<Selection> lent_;  // while something else has the keyboard
};

}  // namespace rireriredor
