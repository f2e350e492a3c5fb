#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "app/shell/documents/tabs.h"
#include "app/shell/host.h"
#include "app/shell/reading/find.h"
#include "app/shell/reading/view_mapping.h"
#include "app/shell/state.h"
#include "app/shell/window/main_window.h"
#include "platform/base/files.h"
#include "platform/base/text.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/testing.h"
#include "small_pdf.h"

namespace rireriredor {

namespace ui_test = desktop::testing;

// The reader from its start to its end, with its real window.
class Reader {
  public:
    Reader() : main(OpenMainWindow()) {
        SetForegroundWindow(main);  // no window manager does it
        WaitForFocus();
    }
    ~Reader() { Close(); }
    Reader(const Reader&) = delete;
    Reader& operator=(const Reader&) = delete;

    // The desktop gives it back after a dialog, in its own time.
    void WaitForFocus() const {
        EXPECT_TRUE(ui_test::PumpUntil([this] { return GetActiveWindow() == main; }, 2000));
    }
    // As its user would; without unsaved changes nobody asks.
    void Close() {
        if (!IsWindow(main)) return;
        SendMessageW(main, WM_CLOSE, 0, 0);
        MSG message;
        while (GetMessageW(&message, nullptr, 0, 0) > 0) DispatchMessageW(&message);
    }

    // A point of a page in client coordinates.
    static POINT Point(int32_t page, float x, float y) {
        RECT rect;
        EXPECT_TRUE(PageToClientRect(page, {x, y, x, y}, rect));
        return {rect.left + App().window.documentArea.left, rect.top + App().window.documentArea.top};
    }
    static void WaitForSearch() {
        EXPECT_TRUE(ui_test::PumpUntil([] { return !IsSearching(); }, 20000));
    }

  private:
    ApplicationState state_;

  public:
    const HWND main;
};

struct TestPage {
    std::string content;
    std::string entries;  // of the page, for example "/Rotate 90"
};

// Pages of 612 by 792 points with Helvetica as F; objects from number 4 on, two for each page.
inline std::string PagesPdf(const std::vector<TestPage>& pages) {
    std::string kids;
    std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R>>", "",
                                        "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"};
    for (const TestPage& page : pages) {
        const std::string number = std::to_string(objects.size() + 1), content = std::to_string(objects.size() + 2);
        kids += number + " 0 R ";
        objects.push_back("<</Type/Page/Parent 2 0 R/Resources<</Font<</F 3 0 R>>>>/Contents " + content + " 0 R" +
                          (page.entries.find("/MediaBox") == std::string::npos ? "/MediaBox[0 0 612 792]" : "") +
                          page.entries + ">>");
        objects.push_back(PdfStreamText(page.content));
    }
    objects[1] = "<</Type/Pages/Count " + std::to_string(pages.size()) + "/Kids[" + kids + "]>>";
    return SmallPdf(objects);
}

// A line of text, its baseline at x and y.
inline std::string Line(int x, int y, const std::string& text, int size = 12) {
    return "BT /F " + std::to_string(size) + " Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text +
           ") Tj ET\n";
}

// Files that live as long as the test.
class TestFiles {
  public:
    std::u16string Write(const std::string& name, const std::string& data) const {
        const std::string path = base::JoinPath(folder_.Path(), name);
        EXPECT_TRUE(base::WriteFileSafely(path, data));
        return base::DecodeUtf8(path);
    }

  private:
    base::TemporaryFolder folder_;
};

// Runs `action` and presses a key in the message box that it brings up. Whether one came.
template <class Action>
bool Answering(int key, const Action& action) {
    const auto came = std::make_shared<bool>(false), over = std::make_shared<bool>(false);
    ui_test::InNextDialog([=] {
        if (*over) return;
        *came = true;
        ui_test::Key(key);
    });
    action();
    *over = true;
    return *came;
}

inline std::string ThreePages() {
    return PagesPdf({{Line(72, 700, "one"), {}}, {Line(72, 700, "two"), {}}, {Line(72, 700, "three"), {}}});
}

inline std::u16string ClipboardText() {
    std::u16string text;
    if (!OpenClipboard(nullptr)) return text;
    if (const HGLOBAL data = GetClipboardData(CF_UNICODETEXT)) text = static_cast<const char16_t*>(GlobalLock(data));
    CloseClipboard();
    return text;
}

}  // namespace rireriredor
