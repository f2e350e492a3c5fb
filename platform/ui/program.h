#pragma once

#include <exception>
#include <functional>
#include <string>
#include <vector>

#include "platform/ui/types.h"

namespace desktop {

// The connection to the desktop. main() holds one for as long as the program has windows; the thread that makes it is
// the user-interface thread. There is nothing else to prepare: no awareness of resolutions, no control classes, no
// modules. Everything runs without a display too, with QT_QPA_PLATFORM=offscreen.
class Session {
  public:
    Session(int argc, char** argv);
    ~Session();
    Session(const Session&) = delete;
    Session& operator=(const Session&) = delete;
};

// The command line, the program's own name first.
std::vector<std::u16string> Arguments();

// Whatever the program throws while it handles a message, a timer or an event ends that alone, and the handler hears of
// it. Without a handler it ends the program.
void SetFailureHandler(std::function<void(std::exception_ptr failure)> handler);

// The session ends: what WM_QUERYENDSESSION has asked is answered, so that windows go without a question.
constexpr UINT WM_ENDSESSION = 0x0016;

// Asked when a message comes over a window: which text is being written there, by a number of its own, or 0. What is
// typed on waits until the message has closed. Then wParam has that number: whether the text is there still.
constexpr UINT WM_GETWRITTENTEXT = 0x0017;

// All windows at the top level that take input.
std::vector<HWND> EnabledWindows();

// While a WaitingInput lives, all input waits, to arrive afterwards where it was meant. Only `window`, which shows how
// far some work is, takes the mouse, and Esc from wherever it is pressed as WM_CLOSE.
class WaitingInput {
  public:
    explicit WaitingInput(HWND window);
    ~WaitingInput();
    WaitingInput(const WaitingInput&) = delete;
    WaitingInput& operator=(const WaitingInput&) = delete;

  private:
    const HWND window_;
};

// What the desktop told this program when it was started for a click of the user. A window may come to the front of
// others for it, also that of another process.
std::string StartupId();
void ComeForwardFor(HWND window, const std::string& startupId);

std::u16string DocumentsFolder();  // where the user keeps them

// The colours of everything that the layer draws itself: controls, menus, tooltips, dialogs. A control whose parent
// answers WM_CTLCOLOR... takes the colours given there.
struct Colours {
    bool dark = false;
    COLORREF face = RGB(0xFA, 0xFA, 0xFA);   // dialogs, menus, buttons
    COLORREF field = RGB(0xFF, 0xFF, 0xFF);  // edits and lists
    COLORREF text = RGB(0x1A, 0x1A, 0x1C);
    COLORREF secondaryText = RGB(0x77, 0x77, 0x7F);  // disabled texts, placeholders
    COLORREF border = RGB(0xCE, 0xCE, 0xD4);
    COLORREF hover = RGB(0xED, 0xE9, 0xFE);
    COLORREF pressed = RGB(0xDD, 0xD6, 0xFE);
    COLORREF accent = RGB(0x7C, 0x3A, 0xED);  // focus, selection, ticks, sliders
};
void SetColours(const Colours& colours);
const Colours& CurrentColours();
Colours DefaultColours(bool dark);

}  // namespace desktop
