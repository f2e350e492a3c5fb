/*
 * Checks that choices about the look of the window show in its caption at once, that values out of
 * range change nothing, and that theme, touch mode and a reading bookmark outlast a restart.
 */
#include "app/chrome/command_names.h"
#include "app/chrome/theme.h"
#include "app/shell/package.h"
#include "reader/reader_test.h"

namespace rireriredor {
namespace {

using Appearance = ReaderTest;

bool IsChecked(int32_t command) {
    return features::FindCommand(command)->checked();
}

TEST_F(Appearance, ChoicesShowAtOnceAndHoldAfterARestart) {
    const auto caption = [&] {
        // The pointer is moved away first, so that no highlight under it gets into the strip of
        // 300 pixels.
        Run({"move 600 500"});
        const ui_test::Pixels window = ui_test::Screenshot(Window());
        std::vector<COLORREF> row;
        for (int x = 0; x < 300; ++x) row.push_back(window.At(x, 18));
        return row;
    };
    const std::vector<COLORREF> atFirst = caption();
    Run({"command f-qat-customize 9", "command f-skins-theme 11"});
    EXPECT_TRUE(caption() == atFirst && CurrentSkin() == 0);
    Run({"command f-qat-customize 0"});
    EXPECT_FALSE(caption() == atFirst);
    Run({"command f-skins-theme 3", "command f-touch-mode"});
    const std::vector<COLORREF> chosen = caption();

    const std::string path = Open(ThreePages());
    GoToPage(2);
    Run({"key Ctrl+B"});
    // With the skin set back to 0, the 3 expected after Restart can only come from what was
    // stored.
    SetSkin(0);
    Restart();
    EXPECT_TRUE(caption() == chosen);
    EXPECT_EQ(CurrentSkin(), 3);
    EXPECT_TRUE(IsChecked(cmd::kTouchMode) && !IsChecked(cmd::kMouseMode));
    OpenDocument(base::DecodeUtf8(path));
    for (const int32_t page : {1, 2}) {
        // Page 1 is the counter-check: the bookmark belongs to page 2 alone.
        GoToPage(page);
        EXPECT_EQ(IsChecked(cmd::kReadingBookmark), page == 2);
    }
}

}  // namespace
}  // namespace rireriredor
