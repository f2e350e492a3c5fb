/*
 * Keeps a single tool in a native tooltip control and moves it about, instead of registering one
 * for each spot. Create registers it for the main window, and Set then changes its rectangle and
 * text.
 */
#include "app/chrome/hover_tip.h"

#include "platform/ui/controls.h"

namespace rireriredor {

void HoverTip::Create(HWND main) {
    main_ = main;
    window_ = CreateWindowExW(0, u"tooltips_class32", u"", WS_POPUP | TTS_ALWAYSTIP | TTS_NOPREFIX, 0, 0, 0, 0, main,
                              nullptr, nullptr, nullptr);
    TOOLINFOW tool;
    // The tooltip watches the main window's mouse messages itself, so nobody has to relay them.
    tool.uFlags = TTF_SUBCLASS;
    tool.hwnd = main;
    tool.lpszText = u"";
    SendMessageW(window_, TTM_ADDTOOLW, 0, reinterpret_cast<LPARAM>(&tool));
}

void HoverTip::Set(const RECT& rect, const std::u16string& text) const {
    TOOLINFOW tool;
    tool.hwnd = main_;
    if (!text.empty()) tool.rect = rect;
    tool.lpszText = text.c_str();
    SendMessageW(window_, TTM_NEWTOOLRECTW, 0, reinterpret_cast<LPARAM>(&tool));
    SendMessageW(window_, TTM_UPDATETIPTEXTW, 0, reinterpret_cast<LPARAM>(&tool));
}

}  // namespace rireriredor
