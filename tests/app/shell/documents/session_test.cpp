#include "app/shell/documents/session.h"
#include "app/shell/settings/settings.h"

#include <filesystem>

#include "app/shell/package.h"
#include "reader/reader_test.h"

namespace rireriredor {
namespace {

using Session = ReaderTest;

TEST_F(Session, TheLastSessionComesBackWhenItIsWantedAndNothingElseIsOpen) {
    const std::vector<std::u16string> paths = {Write("a.pdf", ThreePages()), Write("gone.pdf", ThreePages()),
                                               Write("c.pdf", ThreePages())};
    const auto restartAfterOpeningAll = [&] {
        for (const std::u16string& path : paths) OpenDocument(path);
        Restart();
    };
    restartAfterOpeningAll();
    RestoreSession();
    EXPECT_EQ(TabCount(), 0);

    WriteSettingDword(u"RestoreSession", 1);
    restartAfterOpeningAll();
    OpenDocument(paths[2]);
    RestoreSession();
    EXPECT_EQ(TabCount(), 1);

    CloseTab(0);
    restartAfterOpeningAll();
    std::filesystem::remove(Path("gone.pdf"));
    RestoreSession();
    ASSERT_EQ(TabCount(), 2);
    EXPECT_EQ(ActivePath(), paths[0]);
    EXPECT_EQ(Tabs()[1].path, paths[2]);
}

}  // namespace
}  // namespace rireriredor
