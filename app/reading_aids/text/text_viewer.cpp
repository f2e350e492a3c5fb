#include "app/reading_aids/text/text_viewer.h"

#include "app/shell/package.h"
#include "platform/base/text.h"

namespace rireriredor::reading_aids {
namespace {

constexpr int kEditId = 30401, kFontPixels = 13, kMargin = 16;
constexpr size_t kMostCharacters = 2'000'000;

std::u16string TextOfAllPages() {
    std::u16string text;
    for (int32_t page = 1; page <= PageCount(); ++page) {
        text += base::DecodeUtf8("---------------- Page " + std::to_string(page) + " ----------------\r\n");
        for (const char16_t c : PageTextOf(ActiveDocument(), page)) {
            if (c == u'\n') text += u'\r';
            if (c != u'\r') text += c;
        }
        text += u"\r\n\r\n";
        if (text.size() <= kMostCharacters) continue;
        return text + base::DecodeUtf8("\r\n[... text viewer stops here; " + std::to_string(page) + " of " +
                                       std::to_string(PageCount()) + " pages shown ...]\r\n");
    }
    return text;
}

}  // namespace

TextViewer::TextViewer()
    : ChildWindow(u"TavroViewText"),
      font_(CreateFontW(-Scaled(kFontPixels), 0, 0, 0, FW_NORMAL, 0, 0, 0, DEFAULT_CHARSET, OUT_DEFAULT_PRECIS,
                        CLIP_DEFAULT_PRECIS, CLEARTYPE_QUALITY, FIXED_PITCH, u"Consolas")) {
    edit_ =
        CreateWindowExW(0, u"EDIT", u"",
                        WS_CHILD | WS_VISIBLE | WS_VSCROLL | ES_MULTILINE | ES_AUTOVSCROLL | ES_NOHIDESEL | ES_READONLY,
                        0, 0, 10, 10, Window(), MenuId(kEditId), nullptr, nullptr);
    SendMessageW(edit_, WM_SETFONT, reinterpret_cast<WPARAM>(font_), TRUE);
    SendMessageW(edit_, EM_SETMARGINS, EC_LEFTMARGIN | EC_RIGHTMARGIN, MAKELPARAM(Scaled(kMargin), Scaled(kMargin)));
    SetWindowSubclass(edit_, TextViewerEditProc, 1, 0);
}

TextViewer::~TextViewer() {
    DeleteObject(font_);
}

void TextViewer::FillTextViewer() const {
    const WaitCursor wait;
    SetWindowTextW(edit_, TextOfAllPages().c_str());
}

std::optional<LRESULT> TextViewer::OnMessage(UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_SIZE) MoveWindow(edit_, 0, 0, ClientRect().right, ClientRect().bottom, TRUE);
    if (message == WM_SETFOCUS) SetFocus(edit_);
    if (message == WM_CTLCOLOREDIT || message == WM_CTLCOLORSTATIC)
        return SendMessageW(MainWindow(), message, wParam, lParam);
    return std::nullopt;
}

LRESULT TextViewer::TextViewerEditProc(HWND edit, UINT message, WPARAM wParam, LPARAM lParam, UINT_PTR, DWORD_PTR) {
    if (message != WM_KEYDOWN || (wParam != VK_ESCAPE && wParam != VK_F11))
        return DefSubclassProc(edit, message, wParam, lParam);
    PostMessageW(MainWindow(), message, wParam, lParam);
    return 0;
}

}  // namespace rireriredor::reading_aids
