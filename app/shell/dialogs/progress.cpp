#include "app/shell/dialogs/progress.h"

#include <algorithm>
#include <chrono>
#include <exception>
#include <semaphore>
#include <thread>

#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "platform/ui/window.h"

namespace rireriredor {
namespace {

constexpr int kBarWidth = 360, kBarHeight = 6;
constexpr UINT kFrameMilliseconds = 40, kSweepMilliseconds = 1600;
constexpr UINT_PTR kFrameTimer = 1;

std::vector<HWND> openWindows;

}  // namespace

void Progress::Report(std::u16string text) {
    const std::lock_guard guard(lock_);
    text_ = std::move(text);
}

void Progress::Report(std::u16string text, int64_t done, int64_t total) {
    const std::lock_guard guard(lock_);
    text_ = std::move(text);
    share_ = total > 0 ? std::clamp(static_cast<double>(done) / static_cast<double>(total), 0.0, 1.0) : -1;
}

ProgressWindow::ProgressWindow(const std::u16string& title, const std::u16string& text, Progress* ofOtherWork)
    : shown_(ofOtherWork ? *ofOtherWork : *this),
      owner_(DialogOwner()),
      ownerWasEnabled_(IsWindowEnabled(owner_)),
      shownText_(text),
      dialog_(title) {
    if (!ofOtherWork) Report(text);
    dialog_.Status(shownText_);
    dialog_.Canvas({}, kBarWidth, kBarHeight,
                   [this](const Painter& painter, const RECT& bar) { PaintBar(painter, bar); });
    dialog_.Buttons({}, {});
    dialog_.Answer(kAnswerCancel, u"Cancel").EnabledIf([this] { return !Cancelled(); });
    ReleaseCapture();
    EnableWindow(owner_, FALSE);
    dialog_.Open([this](int) {
        Cancel();
        dialog_.Refresh();
    });
    window_ = dialog_.Window();
    openWindows.push_back(window_);
    SetTimer(window_, kFrameTimer, kFrameMilliseconds, nullptr);
}

ProgressWindow::~ProgressWindow() {
    std::erase(openWindows, window_);
    EnableWindow(owner_, ownerWasEnabled_);  // first, so that the desktop can activate it again
    dialog_.Close();
    if (exitCode_) PostQuitMessage(*exitCode_);
}

void ProgressWindow::Cancel() {
    cancelled_ = shown_.cancelled_ = true;
}

void ProgressWindow::PaintBar(const Painter& painter, const RECT& track) const {
    RECT part = track;
    part.right = static_cast<LONG>(track.right * shownShare_);
    if (shownShare_ < 0) {
        const int length = track.right / 4, phase = static_cast<int>(GetTickCount() % kSweepMilliseconds);
        const int end = MulDiv(track.right + length, phase, kSweepMilliseconds);
        part = {std::max(0, end - length), 0, std::min(end, track.right), track.bottom};
    }
    painter.Rounded(track, track.bottom / 2, CurrentChromeColours().border);
    if (part.right - part.left >= track.bottom) painter.Rounded(part, track.bottom / 2, CurrentChromeColours().accent);
}

void ProgressWindow::ShowReport() {
    if (GetTickCount() - shownAt_ < kFrameMilliseconds / 2) return;
    shownAt_ = GetTickCount();
    {
        const std::lock_guard guard(shown_.lock_);
        shownText_ = shown_.text_;
        shownShare_ = shown_.share_;
    }
    dialog_.Refresh();
}

void ProgressWindow::Dispatch(const MSG& message) {
    if (message.message == WM_QUIT) exitCode_ = static_cast<int>(message.wParam);
    DispatchMessageW(&message);
    if (exitCode_ || !IsWindow(window_)) Cancel();
}

bool ProgressWindow::Pump() {
    ShowReport();
    for (MSG message; PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE);) Dispatch(message);
    return !Cancelled();
}

void ProgressWindow::WaitUntil(const std::atomic<bool>& done) {
    for (MSG message; !done && GetMessageW(&message, nullptr, 0, 0) >= 0; ShowReport()) Dispatch(message);
}

bool RunWithProgress(const std::u16string& title, const std::u16string& text,
                     const std::function<void(Progress&)>& work, Appears appears) {
    constexpr std::chrono::milliseconds kLong{500};
    Progress progress;
    progress.Report(text);
    std::atomic<bool> done = false;
    std::binary_semaphore over{0};
    std::optional<ProgressWindow> window;
    if (appears == Appears::AtOnce) window.emplace(title, text, &progress);
    std::exception_ptr failure;
    std::jthread worker([&] {
        try {
            work(progress);
        } catch (...) {
            failure = std::current_exception();
        }
        done = true;
        over.release();
        PostMessageW(nullptr, WM_NULL, 0, 0);  // wakes the loop of WaitUntil
    });
    if (!window && !over.try_acquire_for(kLong)) window.emplace(title, text, &progress);
    if (window) window->WaitUntil(done);
    worker.join();
    if (failure) std::rethrow_exception(failure);
    return !progress.Cancelled();
}

HWND OpenProgressWindow() {
    return openWindows.empty() ? nullptr : openWindows.back();
}

}  // namespace rireriredor
