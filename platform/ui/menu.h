#pragma once

#include "platform/ui/types.h"

constexpr UINT MF_STRING = 0, MF_GRAYED = 0x0001, MF_CHECKED = 0x0008, MF_POPUP = 0x0010, MF_SEPARATOR = 0x0800;
constexpr UINT TPM_LEFTALIGN = 0, TPM_RIGHTALIGN = 0x0008, TPM_RIGHTBUTTON = 0x0002, TPM_NONOTIFY = 0x0080,
               TPM_RETURNCMD = 0x0100;

HMENU CreatePopupMenu();
// Text after "\t" is a shortcut at the right edge; "&" marks the key of an item. With MF_POPUP the id is a menu
// (SubMenuId), which goes with this one.
BOOL AppendMenuW(HMENU menu, UINT flags, UINT_PTR id, LPCWSTR text);
inline UINT_PTR SubMenuId(HMENU menu) {
    return reinterpret_cast<UINT_PTR>(menu);
}
// A picture in front of an item: 32 bits, premultiplied. It is copied.
BOOL SetMenuItemPicture(HMENU menu, UINT id, HBITMAP picture);
BOOL SetMenuPicture(HMENU menu, HBITMAP picture);  // in front of the item that opens the menu
// A drawing in place of an item's text: what is black in the bitmap is shown in the colour of texts. It is copied.
BOOL SetMenuItemFace(HMENU menu, UINT id, HBITMAP face);
// The item that asks for a number: a digit that is typed in the open menu chooses it, and goes on into its dialog.
BOOL SetMenuItemForDigits(HMENU menu, UINT id);
BOOL DestroyMenu(HMENU menu);
bool IsMenuOpen();  // or a drop-down list
// A press beside an open pop-up closes it and counts where it lands. The button under which it stood would open it
// again then: false for that place, until the next press.
bool MayOpenPopup(int x, int y);

// Shows the menu at a point of the screen until the user chose. With TPM_RETURNCMD the id of the item (0: none);
// otherwise the window gets WM_COMMAND and the answer is TRUE.
int TrackPopupMenuEx(HMENU menu, UINT flags, int x, int y, HWND window, void* unused);
