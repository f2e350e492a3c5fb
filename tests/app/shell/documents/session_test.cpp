/*
 * These tests check which tabs return after a restart, which one is in front, and what is saved
 * when the window closes or a signal arrives. The restore tests open files, call Restart() to
 * begin another run, then call RestoreSession() and look at the tabs. Others read the saved
 * settings directly, without a restart. Files stay on disk between runs, so a test can remove or
 * rename them in between.
 */
#include "app/shell/documents/tabs/session.h"
#include "app/shell/settings/settings.h"

#include <csignal>
#include <filesystem>

#include "app/shell/package.h"
#include "app/shell/running_reader.h"
#include "app/shell/settings/remembered.h"
#include "app/shell/window/main_window.h"
#include "platform/ui/window.h"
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
    // The setting is not written yet, so three open files must come back as none.
    restartAfterOpeningAll();
    RestoreSession();
    EXPECT_EQ(TabCount(), 0);

    WriteSettingDword(u"RestoreSession", 1);
    restartAfterOpeningAll();
    // A document opened before the restore takes precedence: the saved three are not added to it.
    OpenDocument(paths[2]);
    RestoreSession();
    EXPECT_EQ(TabCount(), 1);

    CloseTab(0);
    restartAfterOpeningAll();
    std::filesystem::remove(Path("gone.pdf"));
    RestoreSession();
    // Without gone.pdf, c.pdf moves from index 2 to index 1, so its old index alone would not find
    // it.
    ASSERT_EQ(TabCount(), 2);
    OpenForUser(std::vector<std::u16string>());
    EXPECT_EQ(Tabs()[0].path, paths[0]);
    EXPECT_EQ(ActivePath(), paths[2]);  // as it was in front
}

TEST_F(Session, OfSeveralFilesTheFirstIsShown) {
    std::vector<std::u16string> files{u"missing.pdf"};
    for (const char* name : {"a.pdf", "b.pdf"}) files.push_back(Write(name, ThreePages()));
    Run({[&] { OpenForUser(files); }, "expect missing.pdf", "press OK"});
    // The missing file did not stop the two after it, so two more make four tabs.
    OpenForUser(std::vector{Write("c.pdf", ThreePages()), Write("d.pdf", ThreePages())});
    EXPECT_EQ(TabCount(), 4);
    EXPECT_EQ(FileNameOfPath(ActivePath()), u"c.pdf");
}

TEST_F(Session, AFileOnADriveThatIsAwayComesBackWithIt) {
    WriteSettingDword(u"RestoreSession", 1);
    std::filesystem::create_directory(Path("stick"));
    OpenDocument(Write("stick/a.pdf", ThreePages()));
    OpenDocument(Write("b.pdf", ThreePages()));
    Restart();
    std::filesystem::rename(Path("stick"), Path("pulled"));
    // The second pass matters: the run before it had only b.pdf open, yet stick/a.pdf must stay
    // remembered for the restore after the loop.
    for (int start = 0; start < 2; ++start) {
        RestoreSession();
        EXPECT_EQ(TabCount(), 1);
        Restart();
    }
    std::filesystem::rename(Path("pulled"), Path("stick"));
    RestoreSession();
    EXPECT_EQ(TabCount(), 2);
}

TEST_F(Session, IsKeptWhileTheProgramRuns) {
    WriteSettingDword(u"RestoreSession", 1);
    OpenDocument(Write("a.pdf", ThreePages()));
    OpenDocument(Write("b.pdf", ThreePages()));
    ActivateTab(0);
    Run({"command next-page", "wait 1000"});
    // As after kill -9: what the end would write is taken back.
    const std::vector<std::u16string> tabs = ReadSettingStringList(u"SessionTabs");
    // The fallback -1 tells a value that was never written from a saved index 0.
    const int32_t active = ReadSettingDword(u"SessionActiveTab", -1);
    EXPECT_EQ(tabs.size(), 2u);
    EXPECT_EQ(active, 0);
    EXPECT_EQ(LoadDocState(ActivePath()).value_or(DocumentPlace()).page, 2);
}

TEST_F(Session, TheTabThatWasReadIsInFrontAgainThoughAnotherIsSavedAtTheEnd) {
    WriteSettingDword(u"RestoreSession", 1);
    OpenDocument(Write("a.pdf", ThreePages()));
    { const EditScope change(u"Change", 1); }
    OpenDocument(Write("b.pdf", ThreePages()));
    Run({"close", "expect Save changes to a.pdf?", "press Yes"});
    EXPECT_TRUE(ui_test::PumpUntil([this] { return !IsWindow(Window()); }));
    // The question about a.pdf, index 0, must not replace b.pdf, index 1, as the remembered tab.
    EXPECT_EQ(ReadSettingDword(u"SessionActiveTab", -1), 1);
}

TEST_F(Session, ASignalEndsTheProgramInOrder) {
    OpenDocument(Write("a.pdf", ThreePages()));
    const auto change = [] {
        const EditScope scope(u"Rotate Pages", 1);
        tavro::pdfSetPageRotation(tavro::GetPageHandle(ActiveDocument(), 1), 90);
    };
    change();
    // What is open goes first.
    Run({"command f-pages-rotate", [] { raise(SIGTERM); }, "expect Save changes to a.pdf?", "press Cancel"});
    EXPECT_TRUE(IsWindow(Window()) && IsDocumentDirty());
    // A cancelled end must not use up the handling: the next signal asks again.
    Run({[] { raise(SIGHUP); }, "expect Save changes to a.pdf?", "press Yes"});
    EXPECT_TRUE(ui_test::PumpUntil([this] { return !IsWindow(Window()); }));
    EXPECT_NE(Read("a.pdf"), ThreePages());
}

}  // namespace
}  // namespace rireriredor
