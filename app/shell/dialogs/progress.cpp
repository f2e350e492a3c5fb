/*
 * Keeps the windows alive during long work and shows how far it has come. A Job carries the work,
 * its Progress, the end and an exception from the worker's thread to that of the windows; reports
 * are written and copied under one lock. RunWithProgress stays until the work has ended, even
 * after a cancel, whereas EarlyWork starts at once, is waited for later and can leave a cancelled
 * job behind. Work on the thread of the windows can use a ProgressWindow directly and call Pump.
 */
#include "app/shell/dialogs/progress.h"

#include <algorithm>
#include <chrono>
#include <exception>
#include <semaphore>
#include <thread>

#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "app/shell/window/bands.h"
#include "platform/base/loose_threads.h"
#include "platform/ui/program.h"
#include "platform/ui/window.h"

namespace rireriredor {
namespace {

constexpr int kBarWidth = 360, kBarHeight = 6;
constexpr UINT kFrameMilliseconds = 40, kSweepMilliseconds = 1600;
constexpr UINT_PTR kFrameTimer = 1;

// A window that comes unasked, while the user may go on working, covers the least of the pages there.
void MoveToLowerEdge(HWND window) {
    constexpr int kAboveEdge = 44;  // at 96 dpi
    RECT place, main;
    if (!GetWindowRect(window, &place) || !GetWindowRect(MainWindow(), &main)) return;
    const LONG top = main.bottom - Scaled(kAboveEdge) - (place.bottom - place.top);
    // The window only moves down, never up. At 96 dpi, with the main window ending at 800 and a
    // dialog 150 high, the top is 800 - 44 - 150 = 606.
    if (top > place.top)
        SetWindowPos(window, nullptr, place.left, top, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

std::vector<HWND> openWindows;
std::function<void()> workProbe;

}  // namespace

void SetWorkProbe(std::function<void()> probe) {
    workProbe = std::move(probe);
}

void Progress::Report(std::u16string text) {
    const std::lock_guard guard(lock_);
    text_ = std::move(text);
}

void Progress::Report(std::u16string text, int64_t done, int64_t total) {
    // A total of 0 or less means that the length is unknown, and -1 makes PaintBar sweep.
    // Otherwise 5 of 20 gives 0.25, and 30 of 20 is held at 1.
    const double share = total > 0 ? std::clamp(static_cast<double>(done) / static_cast<double>(total), 0.0, 1.0) : -1;
    // The probe runs before the lock is taken, so one that blocks does not stop the window from
    // reading the last report.
    if (workProbe && (text != text_ || share != share_)) workProbe();
    const std::lock_guard guard(lock_);
    text_ = std::move(text);
    share_ = share;
}

// The other windows are listed before the dialog opens, so it is not among them, and the
// destructor enables just those that were disabled here. With `ofOtherWork` the window shows the
// reports of that work instead of its own.
ProgressWindow::ProgressWindow(const std::u16string& title, const std::u16string& text, Progress* ofOtherWork)
    : shown_(ofOtherWork ? *ofOtherWork : *this), others_(desktop::EnabledWindows()), shownText_(text), dialog_(title) {
    if (!ofOtherWork) Report(text);
    dialog_.Status(shownText_);
    dialog_.Canvas({}, kBarWidth, kBarHeight,
                   [this](const Painter& painter, const RECT& bar) { PaintBar(painter, bar); });
    dialog_.Buttons({}, {});
    dialog_.Answer(kAnswerCancel, u"Cancel").EnabledIf([this] { return !Cancelled(); });
    ReleaseCapture();
    for (const HWND other : others_) EnableWindow(other, FALSE);
    const auto cancel = [this](int) {
        Cancel();
        dialog_.Refresh();
    };
    dialog_.Open(cancel, Dialog::Keyboard::StaysWhereItIs);
    window_ = dialog_.Window();
    waitingInput_ = std::make_unique<desktop::WaitingInput>(window_);
    openWindows.push_back(window_);
    // The timer's messages wake WaitUntil when there is no input, so new reports appear and the
    // sweep keeps moving.
    SetTimer(window_, kFrameTimer, kFrameMilliseconds, nullptr);
}

ProgressWindow::~ProgressWindow() {
    std::erase(openWindows, window_);
    for (const HWND other : others_) EnableWindow(other, TRUE);  // first, so that the desktop can activate one again
    dialog_.Close();
    waitingInput_.reset();
    // Dispatch took the quit message out of the queue. It is posted again with its exit code, so
    // that the outer message loop ends too.
    if (exitCode_) PostQuitMessage(*exitCode_);
}

void ProgressWindow::Cancel() {
    // The work looks at the flag of its own Progress, Pump and WaitUntil at that of the window.
    // They are one object unless the window shows other work.
    cancelled_ = shown_.cancelled_ = true;
}

void ProgressWindow::PaintBar(const Painter& painter, const RECT& track) const {
    RECT part = track;
    part.right = static_cast<LONG>(track.right * shownShare_);
    if (shownShare_ < 0) {
        const int length = track.right / 4, phase = static_cast<int>(GetTickCount() % kSweepMilliseconds);
        // A piece a quarter of the track long enters at the left and leaves at the right. On a
        // track of 360 it is 90 long and its end runs from 0 to 450; at 800 of 1600 ms the end is
        // at 225 and the piece covers 135 to 225.
        const int end = MulDiv(track.right + length, phase, kSweepMilliseconds);
        part = {std::max(0, end - length), 0, std::min(end, track.right), track.bottom};
    }
    painter.Rounded(track, track.bottom / 2, CurrentChromeColours().border);
    // A part shorter than the bar is high has no room for its round ends and is not drawn.
    if (part.right - part.left >= track.bottom) painter.Rounded(part, track.bottom / 2, CurrentChromeColours().accent);
}

void ProgressWindow::ShowReport() {
    if (GetTickCount() - shownAt_ < kFrameMilliseconds / 2) return;
    shownAt_ = GetTickCount();
    {
        // The lock covers just the copying. The dialog is refreshed from the copies afterwards, so
        // drawing does not hold up the worker's next report.
        const std::lock_guard guard(shown_.lock_);
        shownText_ = shown_.text_;
        shownShare_ = shown_.share_;
    }
    dialog_.Refresh();
}

void ProgressWindow::Dispatch(const MSG& message) {
    if (message.message == WM_QUIT) exitCode_ = static_cast<int>(message.wParam);
    DispatchMessageW(&message);
    // A quit, or a window that was destroyed from outside, counts as a cancel, because nobody
    // could press the button any more.
    if (exitCode_ || !IsWindow(window_)) Cancel();
}

bool ProgressWindow::Pump() {
    ShowReport();
    for (MSG message; PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE);) Dispatch(message);
    return !Cancelled();
}

void ProgressWindow::WaitUntil(const std::atomic<bool>& done, bool leaves) {
    // Without `leaves` a cancel does not end the loop: the work has to notice the flag and return
    // by itself.
    const auto isOver = [&] { return done || (leaves && Cancelled()); };
    for (MSG message; !isOver() && GetMessageW(&message, nullptr, 0, 0) >= 0; ShowReport()) Dispatch(message);
}

struct Job {
    void Run() {
        try {
            if (workProbe) workProbe();
            work(progress);
        } catch (...) {
            failure = std::current_exception();
        }
        // The failure must be in place by now, as the other thread reads it once it sees `done` or
        // gets the semaphore. `done` also comes before the message, or the loop could wake, find
        // it false and go on waiting.
        done = true;
        over.release();
        PostMessageW(nullptr, WM_NULL, 0, 0);  // wakes the loop of WaitUntil
    }
    // Waits for the work on the thread of the windows.
    void Wait(const std::u16string& title, const std::u16string& text, Appears appears, bool leaves) {
        constexpr std::chrono::milliseconds kLong{500};
        // Work that ends within half a second shows no window, and work that had ended before
        // returns at once. No messages are handled during this wait.
        if (appears == Appears::WhenItTakesLong && over.try_acquire_for(kLong)) return;
        ProgressWindow window(title, text, &progress);
        if (appears == Appears::WhenItTakesLong) MoveToLowerEdge(OpenProgressWindow());
        window.WaitUntil(done, leaves);
    }

    std::function<void(Progress&)> work;
    Progress progress{};
    std::atomic<bool> done = false;
    std::binary_semaphore over{0};
    std::exception_ptr failure{};
};

bool RunWithProgress(const std::u16string& title, const std::u16string& text,
                     const std::function<void(Progress&)>& work, Appears appears) {
    Job job{.work = work};
    job.progress.Report(text);
    // The worker refers to the local job, which is sound because it is joined before the job goes;
    // should Wait throw, the jthread's destructor joins it.
    std::jthread worker([&] { job.Run(); });
    job.Wait(title, text, appears, false);
    worker.join();
    if (job.failure) std::rethrow_exception(job.failure);
    return !job.progress.Cancelled();
}

bool RunOrLeave(const std::u16string& title, const std::u16string& text, std::function<void(Progress&)> work,
                Appears appears) {
    return EarlyWork(title, text, std::move(work)).Wait(appears);
}

EarlyWork::EarlyWork(std::u16string title, std::u16string text, std::function<void(Progress&)> work)
    : title_(std::move(title)), text_(std::move(text)), job_(std::make_shared<Job>()) {
    job_->work = std::move(work);
    job_->progress.Report(text_);
    // The thread holds its own share of the job, so the job lasts until the work ends, even when
    // this object is gone. What the work refers to must last as long.
    base::RunLoose([job = job_] { job->Run(); });
}

bool EarlyWork::Wait(Appears appears) {
    job_->Wait(title_, text_, appears, true);
    // This test comes first because a cancelled job may still be running, and its failure must not
    // be read while the worker can write it.
    if (job_->progress.Cancelled()) return false;
    if (job_->failure) std::rethrow_exception(job_->failure);
    return true;
}

HWND OpenProgressWindow() {
    return openWindows.empty() ? nullptr : openWindows.back();
}

}  // namespace rireriredor
