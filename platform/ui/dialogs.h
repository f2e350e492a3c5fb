#pragma once

// Dialogs from templates in memory, message boxes, and the desktop's own dialogs. All but FindTextW are modal: the
// owner is disabled, messages and timers go on.

#include "platform/ui/types.h"

// ---- Dialogs from templates

// The extended layout: version 1, signature 0xFFFF, help id, extended style, style, item count, x, y, width, height,
// menu, class, title, then with DS_SETFONT size, weight, italic and character set, face; the items, each at a multiple
// of 4 bytes: help id, extended style, style, x, y, width, height, 32-bit id, class (0xFFFF and an atom, or a name),
// text and the size of its own data. Lengths are dialog units, which grow with the dialog's font.
using DLGTEMPLATE = uint16_t;
using DLGPROC = INT_PTR (*)(HWND, UINT, WPARAM, LPARAM);
constexpr DWORD DS_SETFONT = 0x0040, DS_MODALFRAME = 0x0080, DS_CENTER = 0x0800;
constexpr WORD BUTTON_ATOM = 0x80, EDIT_ATOM = 0x81, STATIC_ATOM = 0x82, LISTBOX_ATOM = 0x83, COMBOBOX_ATOM = 0x85;

// The procedure gets WM_INITDIALOG with `parameter` and answers whether it handled a message; colours (WM_CTLCOLOR...)
// are its plain answer, other results go to DWLP_MSGRESULT. Enter is id 1 or the default button's, Esc and closing
// id 2. -1 when the template cannot be read.
INT_PTR DialogBoxIndirectParamW(HINSTANCE instance, const DLGTEMPLATE* dialog, HWND owner, DLGPROC procedure,
                                LPARAM parameter);
HWND CreateDialogIndirectParamW(HINSTANCE instance, const DLGTEMPLATE* dialog, HWND owner, DLGPROC procedure,
                                LPARAM parameter);  // modeless; DestroyWindow ends it
BOOL EndDialog(HWND dialog, INT_PTR result);

constexpr int IDOK = 1, IDCANCEL = 2, IDABORT = 3, IDRETRY = 4, IDIGNORE = 5, IDYES = 6, IDNO = 7;
HWND GetDlgItem(HWND dialog, int id);
int GetDlgCtrlID(HWND control);
BOOL SetDlgItemTextW(HWND dialog, int id, LPCWSTR text);
UINT GetDlgItemTextW(HWND dialog, int id, LPWSTR buffer, int size);
LRESULT SendDlgItemMessageW(HWND dialog, int id, UINT message, WPARAM wParam, LPARAM lParam);
BOOL CheckDlgButton(HWND dialog, int id, UINT state);
UINT IsDlgButtonChecked(HWND dialog, int id);
BOOL CheckRadioButton(HWND dialog, int first, int last, int chosen);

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

// ---- Find

struct FINDREPLACEW {
    DWORD lStructSize = sizeof(FINDREPLACEW);
    HWND hwndOwner = nullptr;
    DWORD Flags = 0;
    LPWSTR lpstrFindWhat = nullptr;
    WORD wFindWhatLen = 0;
};
constexpr DWORD FR_DOWN = 0x0001, FR_WHOLEWORD = 0x0002, FR_MATCHCASE = 0x0004, FR_FINDNEXT = 0x0008,
                FR_DIALOGTERM = 0x0040, FR_HIDEWHOLEWORD = 0x00010000;
// Modeless. The record must live as long as the dialog, which edits it in place and sends the owner the registered
// message "commdlg_FindReplace" with the record as lParam: FR_FINDNEXT at each search, FR_DIALOGTERM at its end.
HWND FindTextW(FINDREPLACEW* record);
