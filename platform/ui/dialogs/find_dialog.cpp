// The Find dialog, itself a dialog from a template.

#include <array>

#include "platform/ui/controls.h"
#include "platform/ui/dialogs.h"
#include "platform/ui/windows/window_object.h"

using namespace desktop;

namespace {

// The ids start at 100 to keep clear of IDOK and IDCANCEL, which are 1 and 2. kUp and kDown must
// stay neighbours, because CheckRadioButton takes them as a range.
enum Item : int { kText = 100, kCase, kWord, kUp, kDown };

// Positions and sizes are in dialog units, which grow with the dialog's font, not in pixels.
struct ItemRow {
    WORD atom;
    DWORD style;
    int16_t x, y, width, height;
    int id;
    const char16_t* text;
};
// The order of the rows is the order of the Tab key. WS_GROUP on Up opens the pair of radio
// buttons and WS_GROUP on Find Next closes it, so a row put between them would join the pair.
constexpr ItemRow kItems[] = {
    {STATIC_ATOM, SS_CENTERIMAGE, 8, 8, 40, 14, -1, u"Find what:"},
    {EDIT_ATOM, WS_BORDER | WS_TABSTOP | ES_AUTOHSCROLL, 50, 8, 142, 14, kText, u""},
    {BUTTON_ATOM, BS_AUTOCHECKBOX | WS_TABSTOP, 8, 28, 90, 12, kCase, u"Match &case"},
    {BUTTON_ATOM, BS_AUTOCHECKBOX | WS_TABSTOP, 8, 42, 90, 12, kWord, u"Match &whole word"},
    {BUTTON_ATOM, BS_AUTORADIOBUTTON | WS_TABSTOP | WS_GROUP, 110, 28, 36, 12, kUp, u"&Up"},
    {BUTTON_ATOM, BS_AUTORADIOBUTTON | WS_TABSTOP, 148, 28, 44, 12, kDown, u"&Down"},
    {BUTTON_ATOM, BS_DEFPUSHBUTTON | WS_TABSTOP | WS_GROUP, 200, 8, 56, 15, IDOK, u"&Find Next"},
    {BUTTON_ATOM, BS_PUSHBUTTON | WS_TABSTOP, 200, 27, 56, 15, IDCANCEL, u"Close"},
};

// Writes an extended dialog template as a run of 16-bit words, one to each element of the vector.
// The order of the fields is fixed by the format. wholeWord changes only the height; the check box
// is in the template either way and is hidden by FindProcedure.
std::vector<DLGTEMPLATE> Template(bool wholeWord) {
    std::vector<DLGTEMPLATE> words;
    auto word = [&](int value) { words.push_back(static_cast<uint16_t>(value)); };
    // The format is little-endian, so the low word goes first.
    auto pair = [&](DWORD value) {
        word(LOWORD(value));
        word(HIWORD(value));
    };
    auto text = [&](std::u16string_view value) {
        words.insert(words.end(), value.begin(), value.end());
        word(0);
    };
    // Version 1 followed by 0xFFFF is what marks a template as an extended one.
    word(1);
    word(0xFFFF);
    pair(0);
    pair(0);
    pair(WS_POPUP | WS_CAPTION | WS_SYSMENU | DS_SETFONT | DS_CENTER);
    // Number of items, x, y, width and height, then two zeros for no menu and the default window
    // class. The whole word box ends at 42 + 12 = 54 and needs the height of 60; without it the
    // lowest edge is the Close button's, 27 + 15 = 42, and 50 is enough.
    for (int value : {static_cast<int>(std::size(kItems)), 0, 0, 264, wholeWord ? 60 : 50, 0, 0}) word(value);
    text(u"Find");
    // Size in points, weight, and one word for italic and character set. These and the font's name
    // are read only because DS_SETFONT is in the style.
    for (int value : {9, 400, 0}) word(value);
    text(u"Segoe UI");
    for (const ItemRow& item : kItems) {
        // Each item has to begin on a 32-bit boundary: after 37 words one zero is added, after 38
        // none.
        if (words.size() & 1) word(0);
        pair(0);
        pair(0);
        pair(item.style | WS_CHILD | WS_VISIBLE);
        for (int value : {item.x, item.y, item.width, item.height}) word(value);
        pair(static_cast<DWORD>(item.id));
        // 0xFFFF announces that the class is given as an atom and not as a name.
        word(0xFFFF);
        word(item.atom);
        text(item.text);
        word(0);
    }
    return words;
}

// Brings the record up to date and hands it to the owner. The old choices and events are cleared
// first, so a FR_FINDNEXT from an earlier press cannot linger beside FR_DIALOGTERM; other flags,
// such as FR_HIDEWHOLEWORD, are kept.
void Tell(HWND dialog, FINDREPLACEW* record, DWORD event) {
    constexpr DWORD kChoices = FR_DOWN | FR_WHOLEWORD | FR_MATCHCASE;
    DWORD choices = 0;
    if (IsDlgButtonChecked(dialog, kDown)) choices |= FR_DOWN;
    if (IsDlgButtonChecked(dialog, kCase)) choices |= FR_MATCHCASE;
    if (IsDlgButtonChecked(dialog, kWord)) choices |= FR_WHOLEWORD;
    record->Flags = (record->Flags & ~(kChoices | FR_FINDNEXT | FR_DIALOGTERM)) | choices | event;
    GetDlgItemTextW(dialog, kText, record->lpstrFindWhat, record->wFindWhatLen);
    SendMessageW(record->hwndOwner, RegisterWindowMessageW(u"commdlg_FindReplace"), 0,
                 reinterpret_cast<LPARAM>(record));
}

INT_PTR FindProcedure(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    // The record belongs to the caller and is only pointed to, so it has to outlive the dialog.
    auto* record = reinterpret_cast<FINDREPLACEW*>(GetWindowLongPtrW(dialog, DWLP_USER));
    if (message == WM_INITDIALOG) {
        record = reinterpret_cast<FINDREPLACEW*>(lParam);
        SetWindowLongPtrW(dialog, DWLP_USER, lParam);
        // One character less than the buffer holds, for the closing zero: a length of 80 allows
        // 79. FindTextW has already turned away a length of 0, which would wrap around here.
        SendDlgItemMessageW(dialog, kText, EM_LIMITTEXT, record->wFindWhatLen - 1u, 0);
        SetDlgItemTextW(dialog, kText, record->lpstrFindWhat);
        CheckDlgButton(dialog, kCase, (record->Flags & FR_MATCHCASE) != 0);
        CheckDlgButton(dialog, kWord, (record->Flags & FR_WHOLEWORD) != 0);
        CheckRadioButton(dialog, kUp, kDown, record->Flags & FR_DOWN ? kDown : kUp);
        if (record->Flags & FR_HIDEWHOLEWORD) ShowWindow(GetDlgItem(dialog, kWord), SW_HIDE);
        SendDlgItemMessageW(dialog, kText, EM_SETSEL, 0, -1);
        EnableWindow(GetDlgItem(dialog, IDOK), record->lpstrFindWhat[0] != 0);
        return TRUE;
    }
    // Who comes back to it types the next text over the last.
    if (message == WM_ACTIVATE && wParam != WA_INACTIVE) SendDlgItemMessageW(dialog, kText, EM_SETSEL, 0, -1);
    if (message != WM_COMMAND) return FALSE;
    switch (LOWORD(wParam)) {
        case kText:
            if (HIWORD(wParam) == EN_CHANGE) {
                // An empty search text cannot be looked for, so the button follows each change of
                // the field.
                EnableWindow(GetDlgItem(dialog, IDOK), GetWindowTextLengthW(GetDlgItem(dialog, kText)) > 0);
            }
            return TRUE;
        case IDOK:
            Tell(dialog, record, FR_FINDNEXT);
            return TRUE;
        case IDCANCEL:
            // The owner is told while the window still exists, because Tell reads the controls.
            Tell(dialog, record, FR_DIALOGTERM);
            DestroyWindow(dialog);
            return TRUE;
    }
    return FALSE;
}

}  // namespace

HWND FindTextW(FINDREPLACEW* record) {
    if (!record->lpstrFindWhat || record->wFindWhatLen == 0 || !IsWindow(record->hwndOwner)) return nullptr;
    // The template is a temporary that lives until the end of this statement, which covers the
    // call that reads it. The dialog is not modal: the function returns while it is open.
    const HWND dialog = CreateDialogIndirectParamW(nullptr, Template(!(record->Flags & FR_HIDEWHOLEWORD)).data(),
                                                   record->hwndOwner, FindProcedure, reinterpret_cast<LPARAM>(record));
    if (dialog) ShowWindow(dialog, SW_SHOW);
    return dialog;
}
