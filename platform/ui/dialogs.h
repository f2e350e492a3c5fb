#pragma once

// What makes a window a dialog, message boxes, and the desktop's own dialogs. All are modal: the owner is disabled,
// messages and timers go on.

#include "platform/ui/types.h"

// ---- Dialogs

// A window with WS_EX_DLGMODALFRAME has the keys of a dialog: Tab, Enter (the focused button, the default one or else
// id 1) and Esc (id 2), which come as WM_COMMAND.

// Shows a window until EndDialog, and destroys it. Gives the result, or -1 when it went without one.
INT_PTR RunDialog(HWND dialog);
BOOL EndDialog(HWND dialog, INT_PTR result);

constexpr int IDOK = 1, IDCANCEL = 2, IDABORT = 3, IDRETRY = 4, IDIGNORE = 5, IDYES = 6, IDNO = 7;
HWND GetDlgItem(HWND dialog, int id);
int GetDlgCtrlID(HWND control);
// Where Tab leads from a control, in any window with controls; null when it has none that take part.
HWND GetNextDlgTabItem(HWND dialog, HWND control, BOOL previous);

// ---- Message boxes

constexpr UINT MB_OK = 0, MB_OKCANCEL = 1, MB_YESNOCANCEL = 3, MB_YESNO = 4, MB_RETRYCANCEL = 5, MB_ICONERROR = 0x10,
               MB_ICONQUESTION = 0x20, MB_ICONWARNING = 0x30, MB_ICONINFORMATION = 0x40, MB_DEFBUTTON1 = 0,
               MB_DEFBUTTON2 = 0x100, MB_DEFBUTTON3 = 0x200;
// The id of the button. Esc is Cancel, or OK where that is the only button; there is no way out of a Yes/No question.
int MessageBoxW(HWND owner, LPCWSTR text, LPCWSTR title, UINT type);

// ---- Files

struct OPENFILENAMEW {
    DWORD lStructSize = sizeof(OPENFILENAMEW);
    HWND hwndOwner = nullptr;
    LPCWSTR lpstrFilter = nullptr;  // pairs "label\0*.pdf;*.fdf\0", ended by an empty one
    DWORD nFilterIndex = 0;         // from 1; gets the one chosen
    LPWSTR lpstrFile = nullptr;     // the name offered; gets the path
    DWORD nMaxFile = 0;
    LPCWSTR lpstrInitialDir = nullptr;
    LPCWSTR lpstrTitle = nullptr;
    DWORD Flags = 0;
    LPCWSTR lpstrDefExt = nullptr;  // added to a name without an extension, where the chosen filter has none
};
constexpr DWORD OFN_OVERWRITEPROMPT = 0x0002, OFN_HIDEREADONLY = 0x0004, OFN_NOCHANGEDIR = 0x0008,
                OFN_ALLOWMULTISELECT = 0x0200, OFN_PATHMUSTEXIST = 0x0800, OFN_FILEMUSTEXIST = 0x1000,
                OFN_EXPLORER = 0x00080000;
// Several files come as the folder, then the names, each ended by a zero, and one more zero; one file as its path.
// FALSE when cancelled, or when the answer does not fit into the buffer.
BOOL GetOpenFileNameW(OPENFILENAMEW* dialog);
BOOL GetSaveFileNameW(OPENFILENAMEW* dialog);
BOOL GetFolderNameW(OPENFILENAMEW* dialog);  // filters do not count

// ---- Colour

struct CHOOSECOLORW {
    DWORD lStructSize = sizeof(CHOOSECOLORW);
    HWND hwndOwner = nullptr;
    COLORREF rgbResult = 0;            // the one offered; gets the one chosen
    COLORREF* lpCustColors = nullptr;  // 16 colours of the user's own
    DWORD Flags = 0;
};
constexpr DWORD CC_RGBINIT = 0x0001, CC_FULLOPEN = 0x0002;
BOOL ChooseColorW(CHOOSECOLORW* dialog);
