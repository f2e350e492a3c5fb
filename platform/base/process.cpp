/*
 * Runs another program with its standard streams in memory files and collects how it ended. The
 * constructor starts it, Wait polls for its end, and Stop ends it by force when the deadline
 * passes or Cancel is called; both ways lead to Collect, which reaps the process and reads its
 * output. id_ carries the state: nonzero while there is a process to look after, 0 once it was
 * collected or released or when it never started. RunProgram waits to the end, LaunchProgram only
 * watches the start and then lets go.
 */
#include "platform/base/process.h"

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <thread>
#include <utility>

#include "platform/base/files.h"

namespace base {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using End = ProgramResult::End;

constexpr off_t kMostOutput = 256 << 20;
constexpr auto kPollInterval = 2ms;
constexpr auto kTimeToTidyUp = 300ms;  // between asking a program to end and ending it

bool IsExecutable(const std::string& path) {
    return FileExists(path) && access(path.c_str(), X_OK) == 0;
}

// The standard streams are files in memory. Unlike a pipe, one cannot fill up and stop a program that nobody polls.
int MemoryFile(std::string_view content) {
    const int file = memfd_create("stream", MFD_CLOEXEC);
    for (size_t done = 0; file >= 0 && done < content.size();) {
        // pwrite leaves the file's offset at 0. The program shares that offset through its copy of
        // the descriptor, so it reads from the start.
        const ssize_t count = pwrite(file, content.data() + done, content.size() - done, static_cast<off_t>(done));
        if (count <= 0) {
            close(file);
            return -1;
        }
        done += static_cast<size_t>(count);
    }
    return file;
}

std::string ReadAndClose(int& file) {
    std::string content;
    if (struct stat status; file >= 0 && fstat(file, &status) == 0) {
        content.resize(static_cast<size_t>(std::min(status.st_size, kMostOutput)));
        // The shared offset stands where the program stopped writing, so this reads from position
        // 0. A failed read gives an empty text.
        content.resize(static_cast<size_t>(std::max<ssize_t>(pread(file, content.data(), content.size(), 0), 0)));
    }
    if (file >= 0) close(std::exchange(file, -1));
    return content;
}

std::vector<std::string> EnvironmentWith(const std::vector<std::string>& changes) {
    std::vector<std::string> result = changes;
    for (char** entry = environ; *entry; ++entry) {
        // The name keeps its '=', so a change to PATH replaces "PATH=..." but not "PATHS=...".
        const std::string_view own = *entry, name = own.substr(0, own.find('=') + 1);
        if (std::ranges::none_of(changes, [&](const std::string& change) { return change.starts_with(name); })) {
            result.emplace_back(own);
        }
    }
    return result;
}

// The pointers lead into the texts, which must outlive their use; the null marks the end of the
// list.
std::vector<char*> Pointers(std::vector<std::string>& texts) {
    std::vector<char*> pointers;
    for (std::string& text : texts) pointers.push_back(text.data());
    pointers.push_back(nullptr);
    return pointers;
}

// Zero or an error number. The program inherits the three streams and no other file, and no blocked or ignored signal.
int Spawn(pid_t& id, const std::string& path, const ProgramCall& call, const int (&streams)[3]) {
    std::vector<std::string> arguments{path}, environment = EnvironmentWith(call.environment);
    arguments.insert(arguments.end(), call.arguments.begin(), call.arguments.end());

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    // The copies made by dup2 lose the close-on-exec flag that the originals have.
    for (int i = 0; i < 3; ++i) posix_spawn_file_actions_adddup2(&files, streams[i], i);
    posix_spawn_file_actions_addclosefrom_np(&files, 3);

    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    sigset_t none, all;
    sigemptyset(&none);
    sigfillset(&all);
    posix_spawnattr_setsigmask(&attributes, &none);
    posix_spawnattr_setsigdefault(&attributes, &all);
    // The new session makes the program the leader of a group with its own number, which lets Stop
    // signal its children too.
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID | POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);

    const int error =
        posix_spawn(&id, path.c_str(), &files, &attributes, Pointers(arguments).data(), Pointers(environment).data());
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&files);
    return error;
}

int Reap(pid_t id) {
    int status = 0;
    while (waitpid(id, &status, 0) < 0 && errno == EINTR) {
    }
    return status;
}

}  // namespace

std::string FindProgram(const std::string& name) {
    if (name.find('/') != std::string::npos) return IsExecutable(name) ? name : "";
    const char* variable = getenv("PATH");
    for (std::string_view rest = variable ? variable : "/usr/bin:/bin"; !rest.empty();) {
        const std::string_view folder = rest.substr(0, rest.find(':'));
        // The last folder has no colon behind it, hence the minimum.
        rest.remove_prefix(std::min(folder.size() + 1, rest.size()));
        // A relative folder would run whatever lies beside the document that the reader was started on.
        if (std::string path = JoinPath(folder, name); folder.starts_with('/') && IsExecutable(path)) return path;
    }
    return {};
}

std::string AbsolutePath(const std::string& path) {
    std::error_code error;
    const std::filesystem::path absolute = std::filesystem::absolute(path, error);
    return error ? "./" + path : absolute.string();
}

Process::Process(const ProgramCall& call) : deadline_(Clock::now() + call.timeLimit) {
    if (const int error = Start(call)) {
        // A failed posix_spawn may leave any number here, and a kill of that group would hit
        // strangers.
        id_ = 0;
        result_.end = End::NotStarted;
        result_.code = error;
    }
}

int Process::Start(const ProgramCall& call) {
    const std::string path = FindProgram(call.program);
    if (path.empty()) return ENOENT;
    const auto sink = [&] { return call.captureOutput ? MemoryFile({}) : open("/dev/null", O_RDWR | O_CLOEXEC); };
    const int input = MemoryFile(call.input);
    output_ = sink();
    errors_ = sink();
    const int error =
        input < 0 || output_ < 0 || errors_ < 0 ? EMFILE : Spawn(id_, path, call, {input, output_, errors_});
    // The program has its own copy by now; output_ and errors_ stay open for Collect.
    if (input >= 0) close(input);
    return error;
}

Process::~Process() {
    Cancel();
    for (const int file : {output_, errors_}) {
        if (file >= 0) close(file);
    }
}

// The process is not reaped here: until it is, its number, which is also its group's, cannot go to another.
bool Process::HasExited() const {
    siginfo_t state{};
    // While the program runs, the call succeeds and leaves si_pid at 0. A failing call counts as
    // an exit, so no loop waits for ever.
    return waitid(P_PID, static_cast<id_t>(id_), &state, WEXITED | WNOHANG | WNOWAIT) != 0 || state.si_pid != 0;
}

bool Process::Wait(std::chrono::milliseconds atMost) {
    for (const auto until = Clock::now() + atMost; id_ != 0;) {
        // The exit is checked before the deadline, so a program that has ended is not reported as
        // timed out.
        if (HasExited()) {
            Collect();
        } else if (Clock::now() >= deadline_) {
            Stop(End::TimedOut);
        } else if (Clock::now() >= until) {
            return false;
        } else {
            std::this_thread::sleep_for(kPollInterval);
        }
    }
    return true;
}

void Process::Cancel() {
    if (id_ != 0) Stop(End::Cancelled);
}

void Process::Release() {
    // The thread reaps the program whenever it ends; with id_ at 0 the destructor leaves it
    // running.
    if (id_ != 0) std::thread(Reap, std::exchange(id_, 0)).detach();
}

void Process::Stop(End why) {
    kill(-id_, SIGTERM);
    for (const auto until = Clock::now() + kTimeToTidyUp; !HasExited() && Clock::now() < until;) {
        std::this_thread::sleep_for(kPollInterval);
    }
    // Sent even when the program has ended, for children left in its group, and before Collect,
    // which sets the number free.
    kill(-id_, SIGKILL);
    Collect();
    // Collect has just set these from the exit status; the reason for stopping replaces them.
    result_.end = why;
    result_.code = 0;
}

void Process::Collect() {
    const int status = Reap(std::exchange(id_, 0));
    result_.end = WIFSIGNALED(status) ? End::Crashed : End::Exited;
    result_.code = WIFSIGNALED(status) ? WTERMSIG(status) : WEXITSTATUS(status);
    result_.output = ReadAndClose(output_);
    result_.errors = ReadAndClose(errors_);
}

ProgramResult RunProgram(const ProgramCall& call, const std::function<bool()>& goOn) {
    Process process(call);
    while (!process.Wait(20ms)) {
        // After Cancel id_ is 0, so the next Wait returns true at once.
        if (goOn && !goOn()) process.Cancel();
    }
    return process.Result();
}

ProgramResult LaunchProgram(const std::string& program, const std::vector<std::string>& arguments,
                            std::chrono::milliseconds watch) {
    // The extra hour keeps the deadline, which would kill the program, out of the watch.
    Process process({.program = program, .arguments = arguments, .timeLimit = watch + 1h, .captureOutput = false});
    if (!process.Wait(watch)) process.Release();
    return process.Result();
}

}  // namespace base
