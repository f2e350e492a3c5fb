#include "app/reading_aids/text/text_viewer.h"

#include "app/shell/package.h"
#include "app/shell/window/keyboard.h"
#include "platform/base/text.h"

namespace rireriredor::reading_aids {
namespace {

constexpr int kFontPixels = 13, kMargin = 16;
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

TextViewer::TextViewer() : ChildWindow(u"TavroViewText"), text_(*this, TextArea::Use::Reading) {
    text_.SetFont({.pixels = Scaled(kFontPixels), .face = u"Consolas"});
    text_.SetMargins(Scaled(kMargin));
    text_.onKey = [](const KeyPress& press) {
        if (press.key != kKeyEscape && press.key != kKeyF11) return false;
        RunLater([key = press.key] { OnKeyDown(key); });  // which may close this view
        return true;
    };
}

void TextViewer::FillTextViewer() const {
    const WaitCursor wait;
    text_.SetText(TextOfAllPages());
}

}  // namespace rireriredor::reading_aids
