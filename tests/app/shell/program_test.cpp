/*
 * Starts the built programs as processes of their own and checks what can be seen from outside:
 * the order in which packages start, what is stored for the next run, and which process, window or
 * tab a file ends up in. The last test puts a recorder in the place of the real program and reads
 * the arguments it was started with.
 */
#include <sstream>

#include "app/shell/running_reader.h"
#include "app/shell/settings/preferences.h"
#include "platform/base/process.h"
#include "platform/base/single_instance.h"
#include "reader.h"
#include "stand_in_programs.h"

// The program itself, as a process of its own.
namespace rireriredor {
namespace {

TEST(Program, StartsItsPackagesInOrderAndRemembersThePage) {
    const TestFiles files;
    const std::u16string path = files.Write("a.pdf", ThreePages());
    const std::string settings = base::Directory(base::EncodeUtf8(path));
    // grep ends with 0 only if some line matches, so success means that page 2 is stored for
    // a.pdf.
    const auto stored = [&] { return base::RunProgram({"grep", {"-rq", "a.pdf=2 ", settings}}).Succeeded(); };
    // Both runs do the same steps with the same settings folder, so only the environment passed in
    // can make their results differ.
    const auto start = [&](std::vector<std::string> environment) {
        environment.push_back("XDG_CONFIG_HOME=" + settings);
        return base::RunProgram({READER_TOOL, {"-", base::EncodeUtf8(path)}, environment, "key 2\nkey Enter\nclose\n"});
    };

    base::ProgramResult run = start({"TR_NOSTATE=1", "TR_OPEN_TIMING=1", "TR_DIAG=1"});
    EXPECT_TRUE(run.Succeeded()) << run.errors;
    std::string packages;
    std::istringstream words(run.output + run.errors);
    for (std::string word; words >> word;) {
        // Only the word right after each "[init]" is a package name; the rest of the diagnostic
        // output is skipped.
        if (word == "[init]" && words >> word) packages += word + " ";
    }
    EXPECT_EQ(packages, "tools comments split_view reading_aids readaloud panels forms pages protect snapshot export ");
    EXPECT_FALSE(stored());

    run = start({});
    EXPECT_TRUE(run.Succeeded());
    // Without the diagnostic variables the program has to be silent.
    EXPECT_EQ(run.output + run.errors, "");
    EXPECT_TRUE(stored());
}

TEST(Program, ASecondStartHandsItsFileOverUnlessEachIsToHaveAWindow) {
    const TestFiles files;
    const std::u16string path = files.Write("a.pdf", ThreePages());
    Reader reader;
    const auto door = TakeFilesOfLaterStarts();
    WritePreference("multiInstance", true);
    // The preference wins even though this process is ready to take files.
    EXPECT_FALSE(HandOverToRunningReader({path}));
    WritePreference("multiInstance", false);
    EXPECT_TRUE(base::RunProgram({READER_PROGRAM, {base::EncodeUtf8(path)}}).Succeeded());
    // The other process has already ended well by now; its file shows up here only once messages
    // are pumped.
    EXPECT_TRUE(ui_test::PumpUntil([&] { return App().document.path == path; }));
}

TEST(Program, ADocumentGetsAWindowOfItsOwnWhereTheUserWantsThat) {
    const StandInPrograms programs;
    programs.AddRecorder("reader");
    // From here on a further window means a start of the recorder, not of a real reader.
    SetProgramOfFurtherWindows(programs.Path("reader"));
    const TestFiles files;
    const std::u16string first = files.Write("a.pdf", ThreePages());
    files.Write("b.pdf", ThreePages());
    Reader reader;
    WritePreference("multiInstance", true);
    RunSteps({"key Ctrl+O", "file " + files.Path("a.pdf")});  // the window has none yet
    RunSteps({"key Ctrl+O", "file " + files.Path("b.pdf")});
    // The recorder is a separate process, so its line may take a while to appear.
    EXPECT_TRUE(ui_test::PumpUntil([&] { return programs.Arguments("reader") == files.Path("b.pdf") + "\n"; }));
    EXPECT_TRUE(TabCount() == 1 && ActivePath() == first);
    WritePreference("multiInstance", false);
    RunSteps({"key Ctrl+O", "file " + files.Path("b.pdf")});
    EXPECT_EQ(TabCount(), 2);
    // The setting belongs to the whole process and would otherwise reach later tests.
    SetProgramOfFurtherWindows({});
}

}  // namespace
}  // namespace rireriredor
