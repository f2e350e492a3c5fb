/*
 * Builds a dialog template in memory as a run of 16-bit words. The constructor writes the header,
 * title and font; each Add then appends one control and raises the count in the header.
 */
#include "app/shell/dialogs/dialog_template.h"

#include "platform/ui/gdi.h"
#include "platform/ui/window.h"

namespace rireriredor {
namespace {

constexpr DWORD kDialogStyle = WS_POPUP | WS_CAPTION | WS_SYSMENU | DS_CENTER | DS_MODALFRAME | DS_SETFONT;
// The constructor writes six words and the two of the style before it, so it has to change with
// them.
constexpr size_t kItemCount = 8;  // where it stands
constexpr int kFontSize = 9;

}  // namespace

DialogTemplate::DialogTemplate(std::u16string_view title, int width, int height) {
    for (const int word : {1, 0xFFFF, 0, 0, 0, 0}) Word(word);
    Double(kDialogStyle);
    for (const int word : {0, 0, 0, width, height, 0, 0}) Word(word);
    Text(title);
    // In the last word italic is the low byte and the character set the high one.
    for (const int word : {kFontSize, FW_NORMAL, int{DEFAULT_CHARSET} << 8}) Word(word);
    Text(u"Segoe UI");
}

DialogTemplate& DialogTemplate::Add(WORD atom, DWORD style, DWORD exStyle, int x, int y, int width, int height, int id,
                                    std::u16string_view text) {
    // Each control must start on a 32-bit boundary, so an odd number of words is padded.
    if (words_.size() % 2) Word(0);
    Double(0);
    Double(exStyle);
    Double(style | WS_CHILD | WS_VISIBLE);
    for (const int word : {x, y, width, height}) Word(word);
    Double(static_cast<DWORD>(id));
    for (const int word : {0xFFFF, int{atom}}) Word(word);
    Text(text);
    Word(0);
    ++words_[kItemCount];
    return *this;
}

void DialogTemplate::Double(DWORD value) {
    Word(LOWORD(value));
    Word(HIWORD(value));
}

void DialogTemplate::Text(std::u16string_view text) {
    words_.insert(words_.end(), text.begin(), text.end());
    Word(0);
}

std::u16string DialogItemText(HWND dialog, int id) {
    const HWND item = GetDlgItem(dialog, id);
    std::u16string text(static_cast<size_t>(GetWindowTextLengthW(item)), 0);
    // The terminating null falls on the string's own.
    GetWindowTextW(item, text.data(), static_cast<int>(text.size()) + 1);
    return text;
}

}  // namespace rireriredor
