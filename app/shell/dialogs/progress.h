#pragma once

// The window that shows long work and lets the user stop it. All others go on painting, and what is typed and clicked
// there meanwhile arrives when the work is over.

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "app/shell/dialogs/dialog.h"

struct MSG;
namespace desktop {
class WaitingInput;
}

namespace rireriredor {

// What the work and its window know of each other; for any thread.
class Progress {
  public:
    void Report(std::u16string text);
    void Report(std::u16string text, int64_t done, int64_t total);  // until the first of these the bar only moves
    bool Cancelled() const { return cancelled_; }
    const std::atomic<bool>& CancelFlag() const { return cancelled_; }

  private:
    friend class ProgressWindow;
    std::mutex lock_;
    std::u16string text_;
    double share_ = -1;
    std::atomic<bool> cancelled_ = false;
};

// Runs `work` on a thread of its own, which also is the place to wait for an outside program, and returns when it has
// ended: false when the user cancelled. The work touches no window, and looks at Cancelled now and then. What it throws
// is thrown here. Messages and timers go on meanwhile. Where the work is mostly over in a moment, the window can wait.
enum class Appears { AtOnce, WhenItTakesLong };
bool RunWithProgress(const std::u16string& title, const std::u16string& text,
                     const std::function<void(Progress&)>& work, Appears appears = Appears::AtOnce);

// Runs work that may get stuck, mostly with a disk that does not answer: Cancel ends the wait at once, and the work is
// left to itself. So it owns all that it touches, results too, and drops them when it comes back.
bool RunOrLeave(const std::u16string& title, const std::u16string& text, std::function<void(Progress&)> work,
                Appears appears = Appears::AtOnce);

// Work that may get stuck, and begins some time before its result is needed.
class EarlyWork {
  public:
    EarlyWork(std::u16string title, std::u16string text, std::function<void(Progress&)> work);
    bool Wait(Appears appears);

  private:
    std::u16string title_, text_;
    std::shared_ptr<struct Job> job_;
};

// Shows the progress of work that has to stay on the thread of the windows, as printing does: it calls Pump between its
// steps.
class ProgressWindow : public Progress {
  public:
    // Shows its own progress, or what other work has reported so far.
    ProgressWindow(const std::u16string& title, const std::u16string& text, Progress* ofOtherWork = nullptr);
    ~ProgressWindow();

    bool Pump();  // paints and takes input; false once the user has cancelled
    // Whoever sets it posts a message. `leaves` when the user's Cancel is enough.
    void WaitUntil(const std::atomic<bool>& done, bool leaves = false);

  private:
    void Dispatch(const MSG& message);
    void Cancel();
    void ShowReport();
    void PaintBar(const Painter& painter, const RECT& track) const;

    Progress& shown_;
    const std::vector<WindowHandle*> others_;  // that took input before
    std::u16string shownText_;
    double shownShare_ = -1;
    uint32_t shownAt_ = 0;
    std::optional<int> exitCode_;  // the program was told to end meanwhile
    Dialog dialog_;
    WindowHandle* window_ = nullptr;
    std::unique_ptr<desktop::WaitingInput> waitingInput_;
};

// For tests: `probe` is called on the thread of such work, when it begins and with each report that says something new.
void SetWorkProbe(std::function<void()> probe);

WindowHandle* OpenProgressWindow();  // the innermost, for the shell; null when no such work is going on

}  // namespace rireriredor
