/*
 * Makes saves fail and lets a step come in the middle of long work. SetDisk and DoMeanwhile only
 * note what is wanted; Begin puts it into effect and End takes it back. Two threads meet here:
 * OnReport stops the working one on a semaphore, and the timer in WaitForWork runs the step and
 * lets it go on.
 */
#include "trouble.h"

#include <sys/resource.h>
#include <sys/stat.h>

#include <algorithm>
#include <iostream>
#include <utility>

#include "app/shell/dialogs/progress.h"
#include "platform/base/numbers.h"
#include "platform/ui/testing.h"
#include "scripts/driver/file_rights.h"
#include "scripts/driver/steps.h"

namespace rireriredor::walk {
namespace {

constexpr const char* kInjected = "TR_INJECT_SAVE_FAIL";
constexpr int kLookMilliseconds = 5, kUntilSeen = 1000;

// Only the soft limit moves, never above the hard one, so that End can raise it again without
// special rights.
void LimitFiles(rlim_t bytes) {
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    limit.rlim_cur = std::min(bytes, limit.rlim_max);
    setrlimit(RLIMIT_FSIZE, &limit);
}

}  // namespace

Trouble::Trouble() {
    driver::ObeyFileRights();  // or no folder would be locked for root
    setenv(kInjected, "0", 1);
    SetWorkProbe([this] { OnReport(); });
}

Trouble::~Trouble() {
    End();
    // The probe holds a pointer to this object, so it must go before the object does.
    SetWorkProbe({});
}

void Trouble::SetDisk(const std::string& state) {
    disk_ = state;
}

void Trouble::DoMeanwhile(const std::string& order) {
    const size_t space = order.find(' ');
    step_ = order.substr(space + 1);
    reportsLeft_ = static_cast<int>(base::ParseInteger(order.substr(0, space)).value_or(0));
}

void Trouble::Begin() {
    if (disk_ == "locked") chmod(".", 0555);
    if (disk_ == "broken") setenv(kInjected, "1", 1);
    if (disk_.starts_with("full ")) LimitFiles(static_cast<rlim_t>(base::ParseInteger(disk_.substr(5)).value_or(0)));
    isAtWork_ = true;
    if (reportsLeft_ >= 0) WaitForWork();
}

void Trouble::End() {
    isAtWork_ = false;
    chmod(".", 0755);
    setenv(kInjected, "0", 1);
    LimitFiles(RLIM_INFINITY);
    if (std::exchange(hasCome_, false)) std::cout << "# while work went on: " << step_ << std::endl;
}

void Trouble::OnReport() {
    if (!isAtWork_ || reportsLeft_ < 0 || std::this_thread::get_id() == windowThread_) return;
    // With 2, two reports pass and the third is held. The count is then -1, so later reports pass
    // too.
    if (reportsLeft_-- > 0) return;
    isHeld_ = true;
    goesOn_.acquire();
}

void Trouble::WaitForWork() {
    desktop::testing::After(kLookMilliseconds, [this] {
        if (isHeld_ && OpenProgressWindow()) {
            isHeld_ = false;
            hasCome_ = true;
            desktop::testing::PassTicks(kUntilSeen);
            if (const driver::Plan plan = driver::PlanStep(step_, nullptr); plan.deed.run) plan.deed.run();
            // Also when the step has no deed, or the working thread would wait for good.
            goesOn_.release();
        } else if (isAtWork_) {
            WaitForWork();
        }
    });
}

}  // namespace rireriredor::walk
