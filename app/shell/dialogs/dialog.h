#pragma once

// The one way to make a dialog: name its controls from top to bottom, each with the variable that it edits.
//
//     Dialog dialog(u"Split Document");
//     dialog.Number(u"Pages in each file:", pages, 1, pageCount);
//     dialog.Check(u"Into another folder", elsewhere);
//     dialog.Path(u"Folder:", folder, PathKind::Folder).Indent().EnabledIf([&] { return elsewhere; });
//     dialog.check = [&] { return !elsewhere || !folder.empty() || dialog.Refuse(u"Choose a folder."); };
//     if (dialog.Run()) Split(pages, folder);
//
// The variables follow the controls as the user works, and the controls follow the variables after each callback, so
// callbacks know nothing of windows. After Cancel the variables are as they were. Places and sizes come from the
// measured texts; lengths given here are pixels at 96 dpi. "&" before a letter marks a key. Lines end with "\n".

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "app/shell/dialogs/pickers.h"
#include "app/shell/window/input.h"

namespace rireriredor {

class ListView;
class Painter;
struct DialogItem;

// Ids of the answers that stand at the right. Enter presses the first unless another button has the focus.
constexpr int kAnswerOk = 1, kAnswerCancel = 2, kAnswerYes = 6;

// What can be said of a control after it was named.
class DialogControl {
  public:
    explicit DialogControl(DialogItem& item) : item_(&item) {}

    DialogControl Id(int id);  // a path's "Browse..." has the next one, unless BrowseId says another
    DialogControl BrowseId(int id);
    DialogControl Beside();  // in the row of the control before it
    DialogControl Indent();
    DialogControl LabelAbove();
    DialogControl Width(int width);  // and no wider; otherwise it fills its row
    DialogControl ReadOnly();
    DialogControl Monospace();  // lines are not wrapped
    DialogControl Digits();     // nothing else can be typed
    DialogControl Limit(size_t characters);
    DialogControl Focused();                       // has the focus when the dialog opens, not the first control
    DialogControl Choose(size_t from, size_t to);  // what typing replaces at first, instead of all
    DialogControl Unchecked();                     // an answer that closes the dialog without its check
    DialogControl EnabledIf(std::function<bool()> condition);
    DialogControl OnChange(std::function<void()> callback);

    WindowHandle* Window() const;  // for the shell; while the dialog is open

  private:
    DialogItem* item_;
};

// A text that stands in a list under another name.
struct Proposal {
    std::u16string value, shown;
};

class Dialog {
  public:
    using Texts = std::vector<std::u16string>;
    using CanvasPainter = std::function<void(const Painter&, const RECT& canvas)>;
    using CanvasMouse = std::function<void(const MouseInput&, const RECT& canvas)>;

    explicit Dialog(std::u16string title);
    ~Dialog();
    Dialog(const Dialog&) = delete;
    Dialog& operator=(const Dialog&) = delete;

    DialogControl Note(std::u16string text);           // wrapped; "&" is itself
    DialogControl Status(const std::u16string& text);  // a note that follows its variable
    DialogControl Status(std::u16string&&) = delete;
    DialogControl Text(std::u16string label, std::u16string& value);
    DialogControl Text(std::u16string label, std::vector<Proposal> proposals, std::u16string& value);  // or any other
    DialogControl Password(std::u16string label, std::u16string& value);
    DialogControl TextArea(std::u16string label, std::u16string& value, int lines = 5);
    // The dialog does not close on anything but a number within the limits.
    DialogControl Number(std::u16string label, int& value, int least, int most);
    DialogControl Number(std::u16string label, double& value, double least, double most);
    DialogControl Path(std::u16string label, std::u16string& value, PathKind kind, FileRequest request = {});
    DialogControl Check(std::u16string text, bool& value);
    DialogControl Radio(std::u16string text, int& chosen, int value);       // those of one variable are a group
    DialogControl Choice(std::u16string label, Texts items, int& chosen);   // -1: none
    DialogControl Choice(std::u16string label, Texts* items, int& chosen);  // whose items change with their variable
    DialogControl List(std::u16string label, Texts& rows, int& chosen, int lines = 6);
    DialogControl Table(std::u16string label, ListView& list, int lines = 6);
    // Buttons beside a list stand one below the other.
    DialogControl Button(std::u16string text, std::function<void()> callback);
    // A field that the caller paints, anew after every change in the dialog. One that is drawn on holds the mouse from
    // a press on: `pressed` is true for what belongs to that.
    DialogControl Canvas(std::u16string label, int width, int height, CanvasPainter paint, CanvasMouse onMouse = {});

    void BeginGroup(std::u16string title);  // lasts until the next one, or EndGroup
    void EndGroup();

    // The row at the bottom: "OK" and "Cancel" unless this says otherwise; an empty text leaves the button out.
    void Buttons(std::u16string accept, std::u16string cancel = u"Cancel");
    DialogControl Answer(int id, std::u16string text);                          // a further one that closes the dialog
    DialogControl Action(std::u16string text, std::function<void()> callback);  // one that leaves it open

    std::function<bool()> check;   // before it closes with an answer; false keeps it open
    std::function<void()> onOpen;  // the controls are there, and not yet to be seen
    // Says what is wrong and gives false, for `check` to return.
    bool Refuse(const std::u16string& text) const;

    // kAnswerOk or the id of another answer; 0 when the user gave up.
    int Run();
    // Shows the dialog and returns, when the program goes on beside it. It stays until Close or the object's end.
    enum class Keyboard : uint8_t { Taken, StaysWhereItIs };
    void Open(std::function<void(int answer)> onAnswer, Keyboard keyboard = Keyboard::Taken);
    void Close();
    void Refresh();                // after variables changed outside the dialog's callbacks
    WindowHandle* Window() const;  // for the shell

  private:
    struct State;
    DialogItem& Add(std::u16string label, const char16_t* className, uint32_t style);

    const std::unique_ptr<State> state_;
};

// A text as buttons and menus take it: an "&" between blanks is a word, not the mark of a key.
std::u16string ControlText(std::u16string text);
std::u16string WindowText(WindowHandle* window);  // for the shell; lines end with "\n"

inline constexpr int kPromptAnswerId = 101;  // of the only field in a dialog that asks one question
// One question; false when the user gave up.
bool PromptForText(const std::u16string& title, const std::u16string& label, std::u16string& text,
                   bool multiline = false);

}  // namespace rireriredor
