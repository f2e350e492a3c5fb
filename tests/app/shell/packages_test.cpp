#include "app/shell/documents/edit_scope.h"
#include "app/shell/feature_hooks.h"
#include "reader.h"

namespace rireriredor {
namespace {

std::string heard;
DocumentWatch watch;

// Two packages that both know command 50 and the key K.
std::vector<FeatureHooks> TwoPackages() {
    FeatureHooks first{.name = "first"}, second{.name = "second"};
    first.init = [](HWND) { heard += "init "; };
    first.createPanels = [] { heard += "panels "; };
    first.onDestroy = [] { heard += "destroy "; };
    first.execute = [](int32_t command, int32_t) { return command == 50 && (heard += "first ", true); };
    first.onKey = [](int key, bool control, bool) { return key == 'W' && control; };
    first.onMouse = [](UINT message, int, int, WPARAM) { return message == WM_RBUTTONUP && (heard += "menu ", true); };
    second.execute = [](int32_t, int32_t) { return heard += "second ", true; };
    second.isEnabled = [](int32_t command, bool& enabled) { return enabled = command == 179, command >= 177; };
    second.onDocChanged = [] { heard += watch.Changed() ? "other " : "same "; };
    return {first, second};
}

TEST(Packages, AreAskedInTheirOrderAndHearNothingAfterTheEnd) {
    const TestFiles files;
    const auto since = [] { return std::exchange(heard, {}); };
    features::SetPackages(TwoPackages());
    Reader reader;
    ui_test::PumpUntil([] { return App().window.panelsCreated; });
    EXPECT_EQ(since(), "init panels ");
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    EditScope(u"Copy").Cancel();
    EXPECT_EQ(since(), "other same ");

    AppHost()->Execute(50, 0);
    AppHost()->Execute(51, 0);
    EXPECT_EQ(since(), "first second ");
    EXPECT_FALSE(AppHost()->IsEnabled(60));  // nobody's
    ui_test::Key('W', ui_test::kControl);    // does not come to the shell, which would close the tab
    ui_test::Key('X', ui_test::kControl);    // greyed
    ui_test::Key('B', ui_test::kControl);
    const POINT page = reader.Point(1, 300, 700);
    ui_test::Click(reader.main, page.x, page.y, ui_test::Button::Right);
    EXPECT_EQ(since(), "second menu ");
    EXPECT_EQ(TabCount(), 1);

    reader.Close();
    EXPECT_EQ(since(), "destroy ");
}

}  // namespace
}  // namespace rireriredor
