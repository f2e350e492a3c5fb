#pragma once

#include <sys/types.h>

#include <chrono>
#include <functional>
#include <string>
#include <vector>

// Outside programs. They get a list of arguments; no shell is ever involved. A path that is passed as an argument
// should be absolute (see AbsolutePath), so that a name which begins with "-" is not taken for an option.
namespace base {

// The executable file of that name in a folder of PATH, or empty. A name with a "/" is taken as the path itself.
std::string FindProgram(const std::string& name);

std::string AbsolutePath(const std::string& path);

struct ProgramCall {
    std::string program = {};  // as for FindProgram
    std::vector<std::string> arguments = {};
    std::vector<std::string> environment = {};  // "NAME=value", over this process's own
    std::string input = {};
    std::chrono::milliseconds timeLimit = std::chrono::minutes(2);
    bool captureOutput = true;  // off for a program that may outlive the call
};

struct ProgramResult {
    enum class End { Running, NotStarted, Exited, Crashed, TimedOut, Cancelled };
    End end = End::Running;
    int code = 0;        // NotStarted: the error number; Exited: the exit code; Crashed: the signal
    std::string output;  // the first 256 MiB of each
    std::string errors;

    bool Succeeded() const { return end == End::Exited && code == 0; }
};

// A program in a process group of its own. Ending it, by the time limit, by Cancel or with the object, ends that group
// and nothing else. For one thread at a time.
class Process {
  public:
    explicit Process(const ProgramCall& call);
    ~Process();
    Process(const Process&) = delete;
    Process& operator=(const Process&) = delete;

    // Whether the program has ended; waits no longer than given. The time limit is enforced here.
    bool Wait(std::chrono::milliseconds atMost = {});
    void Cancel();
    // Lets the program go on by itself, also after this one has ended.
    void Release();
    const ProgramResult& Result() const { return result_; }

  private:
    int Start(const ProgramCall& call);
    bool HasExited() const;
    void Stop(ProgramResult::End why);
    void Collect();

    pid_t id_ = 0;
    int output_ = -1, errors_ = -1;
    std::chrono::steady_clock::time_point deadline_;
    ProgramResult result_;
};

// Runs a program to its end. `goOn` is asked every 20 ms, which is where a window can paint; false cancels.
ProgramResult RunProgram(const ProgramCall& call, const std::function<bool()>& goOn = {});

// Starts a program that shows its own window and may stay for hours. Only a failure within `watch` is learnt: after
// that the result says Running and the program is left to itself.
ProgramResult LaunchProgram(const std::string& program, const std::vector<std::string>& arguments,
                            std::chrono::milliseconds watch = {});

}  // namespace base
