/*
 * These tests run the help commands and check what they leave outside the window: the manual in
 * the cache, the address handed to the browser opener, and the desktop entry and icon in the data
 * folder. The fixture points both folders into the test's own directory, and scripts stand in for
 * the desktop's programs, so the user's real settings are not touched.
 */
#include <filesystem>

#include "app/chrome/commands.h"
#include "app/shell/help/user_manual.h"
#include "app/shell/package.h"
#include "app/shell/paths.h"
#include "app/shell/settings/settings.h"
#include "platform/base/desktop_entry.h"
#include "reader/reader_test.h"
#include "stand_in_programs.h"

namespace rireriredor {
namespace {

// The base class is constructed before these members, so Path() can already be used to set them.
class Help : public ReaderTest {
    const ScopedVariable cache_{"XDG_CACHE_HOME", Path("cache")}, data_{"XDG_DATA_HOME", Path("data")};
};

TEST_F(Help, TheManualNamesEveryShortcutAndIsWrittenWhenItIsOld) {
    Run({"key F1"});
    ASSERT_EQ(ActivePath(), ManualCachePath());
    const std::string path = base::EncodeUtf8(ActivePath()), text = Judge({"pdftotext", "-layout", path, "-"});
    EXPECT_TRUE(IsSoundPdf(path));
    EXPECT_EQ(tavro::pdfBookmarkCount(ActiveDocument()), 14);
    // If the heading is missing, substr() throws on npos and the test fails here.
    const std::string shortcuts = text.substr(text.find("Keyboard shortcuts"));
    for (const CommandDef& command : CommandTable()) {
        EXPECT_NE(shortcuts.find(command.shortcut), std::string::npos) << command.id;
    }

    const base::FileStamp written = base::StampOfFile(path);
    ASSERT_TRUE(LocateUserManual(nullptr, nullptr));
    EXPECT_EQ(base::StampOfFile(path), written);
    // The manual is made an hour older than the program, so it counts as outdated and the next
    // call must write it anew.
    const auto beforeTheProgram = std::filesystem::last_write_time(base::ProgramPath()) - std::chrono::hours(1);
    std::filesystem::last_write_time(path, beforeTheProgram);
    ASSERT_TRUE(LocateUserManual(nullptr, nullptr));
    EXPECT_GT(std::filesystem::last_write_time(path), beforeTheProgram);
}

TEST_F(Help, TheManualOpensWithoutAHomeFolder) {
    std::filesystem::create_directory(Path("tmp"));
    // No folder can be created under /proc, so the manual has to fall back to TMPDIR.
    const ScopedVariable home("XDG_CACHE_HOME", "/proc/nowhere"), temporary("TMPDIR", Path("tmp"));
    Run({"key F1"});
    EXPECT_TRUE(base::EncodeUtf8(ActivePath()).starts_with(Path("tmp/")));
    EXPECT_TRUE(IsMadeByProgram(ActivePath()));  // so that saving asks for another place
}

TEST_F(Help, TellsOfTheCommandLineAndOpensTheHelpPage) {
    Run({"command f-help-command-line", "expect TR_NOSTATE=1", "press Close"});
    const StandInPrograms programs;
    programs.AddRecorder("xdg-open");
    WriteSettingString(u"HelpUrl", u"https://example.org/help");
    Run({"command f-help-center"});
    // The opener runs as a separate process, so its record may appear only after the command has
    // returned.
    EXPECT_TRUE(ui_test::PumpUntil([&] { return programs.Arguments("xdg-open") == "https://example.org/help\n"; }));
}

TEST_F(Help, MakesTheReaderTheDefaultProgram) {
    const StandInPrograms programs;
    // Called with "default", the script stores its second argument in a file; any other call
    // prints that file. The last command below thus sees what the one before it chose.
    programs.Add("xdg-mime", "[ $1 = default ] && echo \"$2\" > \"$HERE/chosen\" || cat \"$HERE/chosen\"");
    Run({"command f-help-set-default", "press Cancel"});
    EXPECT_FALSE(base::FileExists(Path("data")));
    Run({"command f-help-set-default", "press OK"});
    EXPECT_NE(Read("data/applications/rirer-iredor.desktop").find("MimeType=application/pdf;"), std::string::npos);
    EXPECT_NE(Read("data/icons/hicolor/scalable/apps/rirer-iredor.svg").find("<svg"), std::string::npos);
    Run({"command f-help-set-default", "expect already the default", "press OK"});

    ASSERT_TRUE(base::InstallDesktopEntry({"odd", "Odd", "", "/opt/my $5 \"100%\"/reader", "application/pdf", ""}));
    // Two layers of escaping meet here: quoting turns $ into \$ and " into \", then the entry's
    // string rules double each backslash. A percent sign is doubled because a single one starts a
    // field code such as %F.
    EXPECT_NE(Read("data/applications/odd.desktop").find(R"(Exec="/opt/my \\$5 \\"100%%\\"/reader" %F)"),
              std::string::npos);
}

}  // namespace
}  // namespace rireriredor
