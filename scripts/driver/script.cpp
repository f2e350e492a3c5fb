/*
 * Plays the steps of a script against the running reader and gives back one line about a failure,
 * or nothing. Play and PlayOn make a Player and stay in its message loop, in which a timer calls
 * Tick every few milliseconds. Tick judges whether the reader is at rest, waits in a dialog or
 * shows a progress window, and TryStep then plans and runs the step at next_. After a failure no
 * further step runs: Unwind closes what is open, and Finish ends the loop.
 */
#include "scripts/driver/script.h"

#include <algorithm>
#include <memory>
#include <optional>

#include "app/comments/windows/panel_slot.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/navigation/find.h"
#include "app/shell/navigation/view_mapping.h"
#include "app/shell/state.h"
#include "platform/base/system.h"
#include "platform/ui/testing.h"
#include "scripts/driver/open_script.h"
#include "scripts/driver/steps.h"

namespace rireriredor::driver {
namespace {

namespace input = desktop::testing;

constexpr int kTickMilliseconds = 2;
constexpr uint64_t kKeyboardWait = 3000;  // a desktop may refuse to activate a window
constexpr uint64_t kWorkPatiences = 10;   // recognising a long scan takes minutes
constexpr size_t kLongestReport = 600;

// A page that is drawn in tiles counts as exact with the first of them.
bool ShowsTiles() {
    const ApplicationState& app = App();
    return std::ranges::any_of(VisiblePages(), [&app](int32_t page) {
        const RECT rect = PageRectInClient(page).value_or(RECT{});
        return app.store->PlanTiles(rect.right - rect.left, rect.bottom - rect.top).tiled;
    });
}

// Work in flight does not hold a step up when the pages in view are exact already. With tiles that
// count proves too little, so then all that is in flight has to end first.
bool ArePagesDrawn() {
    ApplicationState& app = App();
    if (!app.hasDocument || !app.store) return true;
    ComposedFrame frame;
    if (!app.view.Compose(app.document.scroll, app.document.zoom, app.document.rotation, &frame)) return true;
    const PageStoreStats stats = app.store->GetStats();
    if (stats.queuedVisible > 0 || app.rendered.messagePosted) return false;
    if (stats.inFlight == 0) return true;  // a page that cannot be drawn never comes
    return frame.pagesExact == frame.pagesDrawn && !ShowsTiles();
}

// A step may open a dialog and return only when that is closed. So steps run from a timer, which every loop serves, and
// the next one begins when the last has returned or has brought up something that waits for the user.
class Player : public std::enable_shared_from_this<Player> {
  public:
    Player(std::vector<Step> steps, const Options& options, MoreSteps more = {})
        : steps_(std::move(steps)), options_(options), more_(std::move(more)) {}

    std::string Play(const std::function<void()>& start) {
        PlanTick();
        if (start) Run(start);
        // WM_QUIT gives 0 and does not end this loop, since steps may be left when the main window
        // is gone. Only finished_ or an error ends it.
        for (MSG message; !finished_ && GetMessageW(&message, nullptr, 0, 0) >= 0;) DispatchMessageW(&message);
        return failure_;
    }

  private:
    void PlanTick() {
        // The timer holds the player, as it may fire once more after Play has returned. The
        // caller's options may be gone by then, so nothing but finished_ is looked at.
        input::After(kTickMilliseconds, [self = shared_from_this()] {
            if (self->finished_) return;
            // Planned before Tick runs, because Tick may stay inside a dialog's loop until later
            // ticks have answered that dialog.
            self->PlanTick();
            self->Tick();
        });
    }

    void Run(const std::function<void()>& deed) {
        runningUnder_.push_back(input::WaitingForUser().identity);
        rest_.Rested();
        since_ = base::MonotonicMilliseconds();
        deed();
        runningUnder_.pop_back();
    }

    void Tick() {
        while (next_ < steps_.size() && IsBlank(steps_[next_])) ++next_;
        const bool rested = rest_.Rested();
        const input::Waiting waiting = input::WaitingForUser();
        const bool working = waiting.window && waiting.window == OpenProgressWindow();
        // A step that began with nothing open and brought up a dialog has null on the stack while
        // the dialog's identity is waiting, so the next step may answer it. While the same thing
        // is open as when the innermost step began, that step is still at work.
        const bool mayGoOn = runningUnder_.empty() || (waiting.identity && waiting.identity != runningUnder_.back());
        if (base::MonotonicMilliseconds() < pauseEnd_) return;
        if (!failure_.empty()) {
            if (mayGoOn && (rested || working)) Unwind(waiting.identity);
        } else if (mayGoOn && working && next_ < steps_.size() && MayInterrupt(steps_[next_].line) && TryStep()) {
            return;
        } else if (mayGoOn && rested && !working && IsIdle(waiting.identity)) {
            if (!idleSince_) idleSince_ = base::MonotonicMilliseconds();
            OnIdle(waiting.identity);
        } else if (Waited(since_) > kWorkPatiences * static_cast<uint64_t>(options_.patience)) {
            // With the default patience of 60000 this comes 600000 milliseconds after the last
            // deed began.
            Fail("the program does not come to rest");
        } else if (working) {
            idleSince_.reset();
        }
    }

    void OnIdle(bool dialogIsOpen) {
        const bool ended = !IsWindow(App().window.main);
        // After three seconds without the keyboard the step is tried all the same.
        if (!ended && !input::TakeKeyboard() && Waited(*idleSince_) < kKeyboardWait) return;
        // Asked only here, at rest and with all steps done. An empty answer leaves next_ equal to
        // the size, which ends the script below.
        if (more_ && next_ == steps_.size()) {
            steps_ = more_();
            next_ = 0;
        }
        if (next_ == steps_.size()) return dialogIsOpen ? Fail("a dialog is still open") : Finish();
        // Without a main window only waits can still be passed over; another step is a failure.
        if (ended) return steps_[next_].line.starts_with("wait") ? void(++next_) : Fail("the program has ended");
        if (!TryStep() && Waited(*idleSince_) > static_cast<uint64_t>(options_.patience)) {
            Fail(input::TextsOnScreen().empty() ? "no dialog came" : "it cannot be done in the dialog that is open");
        }
    }

    // False while its dialog has not come.
    bool TryStep() {
        const Step& step = steps_[next_];
        // The plan holds its own copy of the code. While the deed runs, later ticks may replace
        // steps_, and `step` would then refer to nothing.
        const Plan plan = step.code ? Plan{.deed = {step.code}} : PlanStep(step.line, options_.output);
        if (!plan.failure.empty()) Fail(plan.failure);
        if (!plan.deed.run) return !plan.failure.empty();
        // Moved on before the deed runs, since a deed that opens a dialog returns only after the
        // steps behind it. A deed with `again` set keeps its place and is planned anew.
        if (!plan.deed.again) ++next_;
        idleSince_.reset();
        pauseEnd_ = base::MonotonicMilliseconds() + static_cast<uint64_t>(std::max(plan.pause, 0));
        Run(plan.deed.run);
        return true;
    }

    static bool IsBlank(const Step& step) {
        const size_t first = step.line.find_first_not_of(" \t");
        return first == std::string::npos || step.line[first] == '#';
    }
    static bool IsIdle(bool waitsForUser) {
        // Behind an open dialog the pages do not matter. Without a main window there is nothing to
        // wait for, and OnIdle has to see that the program has ended.
        if (waitsForUser || !IsWindow(App().window.main)) return true;
        return (App().window.panelsCreated || IsIconic(App().window.main)) && !IsSearching() && ArePagesDrawn() &&
               !comments::IsCommentsPanelFilling();
    }
    static uint64_t Waited(uint64_t since) { return base::MonotonicMilliseconds() - since; }

    void Fail(const std::string& why) {
        std::string screen = input::TextsOnScreen();
        if (screen.empty()) screen = "no dialog";
        if (screen.size() > kLongestReport) screen.resize(screen.rfind(' ', kLongestReport));
        failure_ = next_ < steps_.size() ? "line " + std::to_string(next_ + 1) + ": " + steps_[next_].line
                                         : "after line " + std::to_string(next_);
        failure_ += ": " + why + "; on the screen: " + screen;
        if (options_.onFailure) options_.onFailure(failure_);
    }

    // Closes one thing for each call; Tick calls again until nothing waits for the user. Escape is
    // sent only when neither button is found and the keyboard is ours.
    void Unwind(bool dialogIsOpen) {
        if (!dialogIsOpen) return Finish();
        input::Deed deed = input::FindPress("No");
        if (!deed.run) deed = input::FindPress("Cancel");
        if (deed.run || input::TakeKeyboard()) Run(deed.run ? deed.run : [] { input::Key(VK_ESCAPE); });
    }

    void Finish() {
        finished_ = true;
        // Wakes GetMessageW, so that the loop in Play looks at finished_ again.
        PostMessageW(nullptr, WM_NULL, 0, 0);
    }

    std::vector<Step> steps_;
    const Options& options_;
    const MoreSteps more_;
    size_t next_ = 0;
    std::vector<const void*> runningUnder_;  // for each step that has not returned, what was open when it began
    input::RestWatch rest_;
    uint64_t since_ = base::MonotonicMilliseconds(), pauseEnd_ = 0;
    // Since when the step at next_ could have run; empty while the reader is busy. Patience is
    // measured from here, so long work does not use it up.
    std::optional<uint64_t> idleSince_;
    std::string failure_;
    bool finished_ = false;
};

}  // namespace

// Blank lines and remarks become steps too, which keeps an index one below its line number. The
// last line needs no line break: for "a" the prefix to remove is min(2, 1).
std::vector<Step> ReadScript(std::string_view text) {
    std::vector<Step> steps;
    while (!text.empty()) {
        std::string_view line = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        if (line.ends_with('\r')) line.remove_suffix(1);
        steps.emplace_back(std::string(line));
    }
    return steps;
}

std::string Play(const std::vector<Step>& steps, const Options& options, const std::function<void()>& start) {
    input::UseOwnDialogs();
    return std::make_shared<Player>(steps, options)->Play(start);
}

std::string PlayOn(const MoreSteps& more, const Options& options) {
    input::UseOwnDialogs();
    return std::make_shared<Player>(std::vector<Step>(), options, more)->Play({});
}

void CloseWithoutSaving() {
    // Destroyed directly, without WM_CLOSE. If that fails, no WM_QUIT can be expected and the loop
    // below might not end.
    if (!DestroyWindow(App().window.main)) return;
    for (MSG message; GetMessageW(&message, nullptr, 0, 0) > 0;) DispatchMessageW(&message);
}

}  // namespace rireriredor::driver
