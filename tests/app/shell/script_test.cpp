/*
 * Drives the reader by written steps, in two ways. Script writes the steps to a file and runs the
 * tool on it as a separate process, judging its exit code, output and error text. Steps hands them
 * to the fixture inside this process, where the clipboard, single pixels and the window's state
 * can be looked at directly.
 */
#include "app/shell/dialogs/messages.h"
#include "platform/base/process.h"
#include "reader.h"

namespace rireriredor {
namespace {

class Script : public testing::Test, protected TestFiles {
  protected:
    // Each call overwrites the same script file, so a test can run one script after another. The
    // patience reaches the tool through its environment; a small one keeps scripts that are meant
    // to wait in vain from taking long.
    base::ProgramResult Tool(const std::string& script, const std::string& file, int patience = 15000) const {
        Write("script", script);
        return base::RunProgram(
            {.program = READER_TOOL,
             .arguments = {Path("script"), file},
             .environment = {"XDG_CONFIG_HOME=", "READERTOOL_PATIENCE=" + std::to_string(patience)}});
    }
};

TEST_F(Script, OpensAnEncryptedFileFindsAWordAndTakesAPicture) {
    // The script gives a wrong password before the right one. It also covers a comment, an empty
    // line, controls named by number or by label, and a button written with and without its "&".
    const base::ProgramResult run = Tool(
        "# The first try is wrong.\nexpect password protected\nset #101 = writer\npress OK\nexpect not accepted\n"
        "set #101 = reader\npress &OK\n\ncommand search-box\nset Find what = behind\npress Find Next\npress Close\n"
        "commands\nshot " +
            Path("a picture.png"),
        TEST_DATA "/encrypted.pdf");
    EXPECT_TRUE(run.Succeeded()) << run.errors;
    EXPECT_TRUE(run.output.starts_with("open enabled\nclose enabled\n")) << run.output;
    // The line breaks on both sides make this match a whole line and not the tail of a longer
    // command name.
    EXPECT_NE(run.output.find("\nfind-next enabled\n"), std::string::npos);
    EXPECT_NE(run.output.find("\ncopy disabled\n"), std::string::npos);
    // The hex escape ends before the P, which is no hex digit, so this is the byte 0x89 followed
    // by "PNG", as PNG files begin.
    EXPECT_TRUE(Read("a picture.png").starts_with("\x89PNG"));
}

TEST_F(Script, EndsWithOneLineWhenAStepCannotBeDone) {
    // A step that fails is reported with its own line. A dialog left open at the end of the script
    // belongs to no step and is reported as "after line".
    const std::pair<std::string, std::string> cases[] = {
        {"key End\nexpect Saved", "line 2: expect Saved: no dialog came"},
        {"command open", "after line 1: a dialog is still open; on the screen: Open"},
        {"command open\nfile /no/such.pdf", "line 2: file /no/such.pdf: it cannot be done"},
        {"command open\ncommand close", "line 2: command close: the window takes no input"},
        {"command copy", "line 1: command copy: the command is not enabled"},
        {"page 4 click 1 1", "line 1: page 4 click 1 1: there is no such page"},
        {"page 1 drag 1 1 2", "line 1: page 1 drag 1 1 2: the step cannot be read"},
        {"close\nkey End", "line 2: key End: the program has ended"}};
    Write("a.pdf", ThreePages());
    for (const auto& [script, report] : cases) {
        const base::ProgramResult run = Tool(script, Path("a.pdf"), 100);
        EXPECT_EQ(run.code, 1) << script;
        EXPECT_TRUE(run.errors.starts_with("readertool: " + report)) << run.errors;
        // Exactly one line break: the first failure ends the run and nothing else is printed.
        EXPECT_EQ(std::ranges::count(run.errors, '\n'), 1) << run.errors;
    }
}

using Steps = ReaderTest;

TEST_F(Steps, PointsAreThoseOfThePageHoweverItIsShown) {
    Open(AwkwardPages());
    // The view is not reset between rounds, so each command acts on what the earlier ones left.
    for (const char* view : {"fit-width", "single-page", "zoom-to 300", "rotate-view-left"}) {
        Run({std::string("command ") + view, "command select-text-and-image"});
        for (int page = kAwkwardPages; page > 0; --page) {
            const std::string number = std::to_string(page);
            Run({"page " + number + " drag 198 504 215 520 240 504", "command copy"});
            EXPECT_EQ(ClipboardText(), base::DecodeUtf8("page " + number)) << view;
            // The two points are only six units apart, on either side of a blue area's edge, so a
            // mapping that is mirrored, turned or clearly shifted fails here.
            EXPECT_EQ(PixelAt(page, 303, 337), RGB(0, 0, 255)) << view << page;
            EXPECT_EQ(PixelAt(page, 297, 337), RGB(255, 255, 255)) << view << page;
        }
    }
    Run({"page 1 drag 198 504 240 504", "page 1 click 210 504 right", "press Copy"});
}

TEST_F(Steps, AFailureClosesWhatIsOpen) {
    const std::string failure = FailureOf({[] { EXPECT_FALSE(Ask(u"Delete\nall?")); }, "press OK"});
    // The line break in the question is turned into a space in the report.
    EXPECT_NE(failure.find("Delete all? | "), std::string::npos) << failure;
    // A modal dialog disables its owner, so an enabled window shows that the dialog is gone.
    EXPECT_TRUE(IsWindowEnabled(Window()));
}

}  // namespace
}  // namespace rireriredor
