#pragma once

// Dialogs, message boxes and menus as their user knows them: by what is written on them. For tests and scripts.
//
// A label is found with or without "&", a closing ":" or "...", and a remark in brackets behind it; "#202" is the
// control with that id. Of two with one label, the one that follows the control last used is meant.

#include <functional>
#include <memory>
#include <string>

#include "platform/ui/types.h"

namespace desktop::testing {

// The desktop's own file, colour and print dialogs belong to another toolkit or process; from now on ours stand in.
void UseOwnDialogs();

struct Waiting {
    const void* identity = nullptr;  // null: nothing is open over a window
    HWND window = nullptr;           // where it is one of the program's own
};
Waiting WaitingForUser();  // the innermost menu, message box or modal dialog
// Whether keys would arrive at what waits for the user, or without that at any window. Asks the desktop for it where
// they would not.
bool TakeKeyboard();
// The texts of what is open, or of a modeless dialog, in one line; empty when there is neither.
std::string TextsOnScreen();
bool Shows(const std::string& text);

// What a test does to a control. It is found without being done, since that may open the next dialog and not return for
// long.
struct Deed {
    std::function<void()> run;  // null: there is no such control, or it cannot be used
    bool again = false;         // only a step on the way: a submenu opens
};
// The value is a text, "on" or "off", a number for a slider, or the text of a row. "\n" in it is a line break where
// there can be several lines.
Deed FindSetting(const std::string& label, const std::string& value);
Deed FindPress(const std::string& label);
// Several files stand in quotation marks. A file that exists is replaced without a question.
Deed FindFileAnswer(const std::string& path);

// Tells whether a message loop has had nothing to do.
class RestWatch {
  public:
    RestWatch();
    ~RestWatch();
    bool Rested();  // since the last call

  private:
    struct State;
    const std::unique_ptr<State> state_;
};

}  // namespace desktop::testing
