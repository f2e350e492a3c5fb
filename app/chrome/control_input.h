#pragma once

#include <cstdint>
#include <optional>
#include <span>

struct WindowHandle;

// What all controls in the main window have in common.
namespace rireriredor {

// Letters go to what the user types into on the pages, a field, a text or a note, until he begins something else there.
// Whatever else has the keyboard for a while, as a box of the chrome, a dialog or the ribbon's keys, gives it to the
// main window afterwards, which passes it on.
void HoldKeyboard(WindowHandle* control);   // null: nothing is typed on the pages any more
WindowHandle* KeyboardHolder();             // null also while it is out of sight
bool HoldsKeyboard(WindowHandle* control);  // seen or not
void PassKeyboardOn(WindowHandle* main);    // when that has it
// A control beside the pages that borrows the keyboard. What others get, the user has turned to.
void LendKeyboardTo(WindowHandle* control);
bool IsKeyboardLentTo(WindowHandle* control);

// Whether a key that is being pressed is a function key, or one with Ctrl that neither edits nor moves.
bool IsShortcut(int key);

constexpr intptr_t kKeyWasDown = 0x40000000;  // in the detail of a key's message: the key is being held
// Gives the main window a key that the one with the focus has no use for. F10 takes the focus along: the ribbon's keys
// arrive there.
intptr_t PassKeyOn(WindowHandle* main, uintptr_t key, intptr_t detail);

// The reader's shortcuts go on working while `control` has the focus: they are sent to `main`. Esc gives the focus back
// to `main`, and Tab to the next control where it stands in a panel.
void PassOnShortcuts(WindowHandle* control, WindowHandle* main);

// Gives the focus to the window after (step 1) or before (-1) the one that has it, in a ring. Windows that are hidden,
// greyed or null are passed over.
void FocusNext(std::span<WindowHandle* const> ring, int step);

// The position that a scroll bar's message asks for, within the bar's range; nothing when it asks for none.
std::optional<int> WantedScrollPosition(WindowHandle* bar, int code, int line, bool across = false);

}  // namespace rireriredor
