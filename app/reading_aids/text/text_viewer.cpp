#include "app/reading_aids/text/text_viewer.h"

#include <utility>

#include "app/shell/package.h"
#include "app/shell/window/keyboard.h"
#include "platform/base/text.h"

namespace rireriredor::reading_aids {
namespace {

constexpr int kFontPixels = 13, kMargin = 16;
constexpr size_t kMostCharacters = 2'000'000;

// The text of all pages, and where that of the page begins that is shown.
std::pair<std::u16string, size_t> TextOfAllPages() {
    std::u16string text;
    size_t shown = 0;
    for (int32_t page = 1; page <= PageCount(); ++page) {
        if (page <= CurrentPage()) shown = text.size();
        text += base::DecodeUtf8("---------------- Page " + std::to_string(page) + " ----------------\r\n");
        for (const char16_t c : PageTextOf(ActiveDocument(), page)) {
            if (c == u'\n') text += u'\r';
            if (c != u'\r') text += c;
        }
        text += u"\r\n\r\n";
        if (text.size() <= kMostCharacters) continue;
        text += base::DecodeUtf8("\r\n[... text viewer stops here; " + std::to_string(page) + " of " +
                                 std::to_string(PageCount()) + " pages shown ...]\r\n");
        break;
    }
    return {std::move(text), shown};
}

}  // namespace

TextViewer::TextViewer() : ChildWindow(u"TavroViewText"), text_(*this, TextArea::Use::Reading) {
    text_.SetFont({.pixels = Scaled(kFontPixels), .face = u"Consolas"});
    text_.SetMargins(Scaled(kMargin));
    text_.SetSpokenName(u"Text of all pages");
    text_.onKey = [](const KeyPress& press) {
        constexpr int kRibbonKey = kKeyF1 + 9;
        if (press.key != kKeyEscape && (press.key < kKeyF1 || press.key > kKeyF24)) return false;
        RunLater([key = press.key] {
            if (key == kRibbonKey) FocusPages();  // which hand the next keys to the ribbon
            OnKeyDown(key);                       // which may close this view
        });
        return true;
    };
}

void TextViewer::FillTextViewer() const {
    const WaitCursor wait;
    const auto [text, shown] = TextOfAllPages();
    text_.SetText(text);
    text_.ShowFrom(shown);
}

}  // namespace rireriredor::reading_aids
