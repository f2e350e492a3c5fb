/*
 * Runs shell scripts and system programs to check what reaches them, how each ending is reported
 * and which processes survive. Scripts signal their progress by touching files, which the tests
 * look for, because events in other processes come at no fixed time.
 */
#include "platform/base/process.h"

#include <gtest/gtest.h>

#include <thread>

#include "stand_in_programs.h"

using namespace base;
using namespace std::chrono_literals;
using End = ProgramResult::End;

namespace {

// Polls for about 30 seconds (6000 times 5 ms). The condition is evaluated once more for the
// result, so it has to stay true once it has become true.
bool Eventually(const std::function<bool()>& condition) {
    for (int i = 0; i < 6000 && !condition(); ++i) std::this_thread::sleep_for(5ms);
    return condition();
}

// A dead process that nobody has reaped keeps its /proc entry. The state letter follows the
// parenthesis that closes the program name, and Z, a zombie, counts as not running.
bool IsRunning(const std::string& id) {
    const auto status = ReadWholeFile("/proc/" + id + "/stat");
    return status && status->find(") Z") == std::string::npos;
}

}  // namespace

TEST(Process, ArgumentsInputAndEnvironmentArriveAsTheyAre) {
    StandInPrograms programs;
    programs.Add("tool", "printf '[%s]' \"$@\" \"$HOME\"; cat; echo wrong >&2; exit 7");
    const std::string input(1 << 20, 'x');  // more than a pipe holds
    const ProgramResult result = RunProgram(
        {.program = "tool", .arguments = {"a b", "", "$(id); '\"\\"}, .environment = {"HOME=there"}, .input = input});
    EXPECT_EQ(result.end, End::Exited);
    EXPECT_EQ(result.code, 7);
    // EXPECT_TRUE keeps a megabyte of text out of a failure report.
    EXPECT_TRUE(result.output == "[a b][][$(id); '\"\\][there]" + input);
    EXPECT_EQ(result.errors, "wrong\n");
}

TEST(Process, FailuresAreToldApart) {
    StandInPrograms programs;
    EXPECT_EQ(RunProgram({.program = "no such program"}).end, End::NotStarted);
    EXPECT_EQ(RunProgram({.program = programs.Add("crash", "kill -KILL $$")}).end, End::Crashed);
    EXPECT_EQ(RunProgram({.program = "sleep", .arguments = {"600"}, .timeLimit = 30ms}).end, End::TimedOut);
    EXPECT_EQ(LaunchProgram("false", {}, 1min).code, 1);
}

TEST(Process, CancellingEndsItsChildrenAndNobodyElse) {
    StandInPrograms programs;
    // An ignored TERM stays ignored in the sleep that the shell starts. The id of that sleep is
    // printed before the file is touched, so it is in the output by the time the run is cancelled.
    programs.Add("stubborn", "trap '' TERM; sleep 600 & printf $!; touch \"$HERE/started\"; wait");
    Process bystander({.program = "sleep", .arguments = {"600"}});
    // The callback answers whether to go on, and turns false once the script has made its file.
    const ProgramResult result =
        RunProgram({.program = "stubborn"}, [&] { return !FileExists(programs.Path("started")); });
    EXPECT_EQ(result.end, End::Cancelled);
    ASSERT_FALSE(result.output.empty());
    EXPECT_TRUE(Eventually([&] { return !IsRunning(result.output); }));
    EXPECT_FALSE(bystander.Wait());
}

TEST(Process, ALaunchedProgramOutlivesTheCall) {
    StandInPrograms programs;
    // Testing for the folder as well lets the script end if the folder goes before the file
    // appears.
    programs.Add("viewer", "while [ -d \"$HERE\" -a ! -e \"$HERE/go\" ]; do sleep 0.01; done; touch \"$HERE/done\"");
    EXPECT_EQ(LaunchProgram("viewer", {}, 10ms).end, End::Running);
    WriteFileSafely(programs.Path("go"), "");
    EXPECT_TRUE(Eventually([&] { return FileExists(programs.Path("done")); }));
}
