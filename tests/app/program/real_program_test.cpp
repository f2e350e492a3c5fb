// The program as it is installed, in a process of its own, with keys and clicks that come through an X server.

#include <cstdlib>
#include <sstream>

#include "app/shell/state.h"
#include "platform/base/process.h"
#include "reader/reader_test.h"

namespace rireriredor {
namespace {

// One call of xdotool; it waits where it is told to.
std::string Xdotool(const std::string& actions) {
    // Words are split at white space and quotes mean nothing, so no single argument, such as a
    // window name, can contain a space.
    std::vector<std::string> command = {"xdotool"};
    std::istringstream words(actions);
    for (std::string word; words >> word;) command.push_back(word);
    return Judge(command);
}

// %1 is the first window that a search in the same xdotool call found, so this text has to follow
// a search. The leading space lets it be appended to other actions.
std::string MoveTo(POINT point) {
    return " mousemove --window %1 " + std::to_string(point.x) + " " + std::to_string(point.y);
}

// Asks the reader in this process for the rectangle, so it must be called before that reader is
// reset. A button from 100 to 140 with its top at 30 is clicked at 120, 40.
std::string ClickOnRibbon(const char* icon) {
    RECT button;
    EXPECT_TRUE(App().chrome.ribbon.FindButtonRect(icon, &button));
    return MoveTo({(button.left + button.right) / 2, button.top + 10}) + " click 1";
}

using RealProgram = ReaderTest;

TEST_F(RealProgram, AnnotatesAndSaves) {
    if (std::string_view(std::getenv("QT_QPA_PLATFORM")) != "xcb") GTEST_SKIP() << "needs an X server";
    // A reader in this process tells where things are. The other finds its window's size in the settings.
    const std::string path = Open(PagesPdf({{Line(72, 720, "A sentence that is worth marking", 20)}}), "paper.pdf");
    // The drag presses at x 74, passes 150 and lets go at 250, so there is movement while the
    // button is down.
    const std::string highlight = ClickOnRibbon("highlight") + MoveTo(Reader::Point(1, 74, 726)) + " mousedown 1" +
                                  MoveTo(Reader::Point(1, 150, 726)) + MoveTo(Reader::Point(1, 250, 726)) +
                                  " mouseup 1";
    const std::string typewriter = ClickOnRibbon("typewriter") + MoveTo(Reader::Point(1, 100, 670)) + " click 1";
    Run({"close"});
    reader.reset();

    // Taken before the program starts, so that even a very quick save differs from it in the loop
    // below.
    const base::FileStamp before = base::StampOfFile(path);
    base::Process program({.program = READER_PROGRAM, .arguments = {path}});
    const std::string window = "search --sync --onlyvisible --name paper.pdf";
    // Search, focus and mouse actions share one call because %1 lasts no longer than that. The
    // focus stays, which is why the typing and the save key can follow in calls that name no
    // window.
    Xdotool(window + " windowfocus --sync %1" + highlight + typewriter);
    Xdotool("type Approved");
    Xdotool("key ctrl+s");
    while (base::StampOfFile(path) == before) {
        // Wait gives the save 20 milliseconds a round and also notices a program that ended early,
        // which would never save.
        ASSERT_FALSE(program.Wait(std::chrono::milliseconds(20))) << "nothing was saved. " << program.Result().errors;
    }

    EXPECT_TRUE(IsSoundPdf(path));
    const std::string objects = Judge({"qpdf", "--json", "--json-key=qpdf", path});
    // In qpdf's JSON, names keep their slash and text strings begin with u:, hence these
    // spellings.
    for (const char* entry : {"\"/Highlight\"", "\"/FreeText\"", "\"u:Approved\""}) {
        EXPECT_NE(objects.find(entry), std::string::npos) << entry;
    }
    EXPECT_NE(TextOfPdf(path).find("Approved"), std::string::npos);
}

TEST_F(RealProgram, ComesToTheFrontForAFileThatIsOpenedElsewhere) {
    if (std::string_view(std::getenv("QT_QPA_PLATFORM")) != "xcb") GTEST_SKIP() << "needs an X server";
    base::Process manager({.program = "openbox"});  // without one, no window can be minimised
    // The number of desktops is published by the window manager, so this query succeeds only once
    // openbox is at work.
    while (!base::RunProgram({.program = "xdotool", .arguments = {"get_num_desktops"}}).Succeeded()) {
        ASSERT_FALSE(manager.Wait(std::chrono::milliseconds(20))) << manager.Result().errors;
    }
    for (const char* name : {"a.pdf", "b.pdf", "c.pdf"}) Write(name, ThreePages());
    Run({"close"});
    reader.reset();

    const base::Process program({.program = READER_PROGRAM, .arguments = {Path("a.pdf")}});
    // RunProgram comes back when the second process has ended, so that process must exit by itself
    // with success while the first one goes on to show the file.
    const auto openElsewhere = [this](const char* name) {
        EXPECT_TRUE(base::RunProgram({.program = READER_PROGRAM, .arguments = {Path(name)}}).Succeeded());
    };
    const std::string shown = "search --sync --onlyvisible --name ";
    // Once minimised, the window is no longer visible, so the next search for a visible b.pdf ends
    // only if the first program has brought it back.
    Xdotool(shown + "a.pdf windowminimize --sync %1");
    openElsewhere("b.pdf");
    Xdotool(shown + "b.pdf windowactivate --sync %1 key ctrl+k");
    Xdotool(shown + "Preferences");
    // Now the window is minimised with the Preferences dialog open, and the third file arrives in
    // that state. The dialog has to become visible and active again.
    Xdotool("search --name b.pdf windowminimize --sync %1");
    openElsewhere("c.pdf");
    // The newline is part of what xdotool prints after a name.
    EXPECT_EQ(Xdotool(shown + "Preferences getwindowname %1"), "Preferences\n");
    while (Xdotool("getactivewindow getwindowname") != "Preferences\n") ASSERT_FALSE(HasFailure());
    Xdotool("key Escape");
    Xdotool(shown + "c.pdf");
}

TEST_F(RealProgram, EndsWithItsDisplayAndDoesNotCrash) {
    if (std::string_view(std::getenv("QT_QPA_PLATFORM")) != "xcb") GTEST_SKIP() << "needs an X server";
    const std::string path = Open(ThreePages(), "lost.pdf");
    Run({"close"});
    // If a window of this process still bore the name lost.pdf, the search might find it and
    // windowkill would cut off the test itself.
    reader.reset();
    base::Process program({.program = READER_PROGRAM, .arguments = {path}});
    Xdotool("search --sync --onlyvisible --name lost.pdf windowkill %1");  // the server cuts the program off
    ASSERT_TRUE(program.Wait(std::chrono::seconds(20)));
    // Only the manner of ending counts: the exit code is not looked at, so an exit that reports an
    // error passes and a crash does not.
    EXPECT_EQ(program.Result().end, base::ProgramResult::End::Exited) << program.Result().errors;
}

}  // namespace
}  // namespace rireriredor
