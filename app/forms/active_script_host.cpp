/*
 * Limits how long the scripts of a form may run and puts their questions to the user. Begin and
 * End enclose each run; used_ sums the finished ones, and MayGoOn adds the current one to decide
 * whether to show the window or stop.
 */
#include "app/forms/active_script_host.h"

#include "app/forms/active_form.h"
#include "app/shell/package.h"

namespace rireriredor::forms {
namespace {

constexpr char16_t kRunning[] = u"The scripts of this form are running.";

}  // namespace

// Both functions capture `this`, so the host must stay at its address while scripts can call them.
ActiveScriptHost::ActiveScriptHost(std::chrono::seconds together)
    : together_(together),
      functions_{[this] { return MayGoOn(); },
                 [this](const tavro::TFormQuestion& question) { return AskUser(question); }} {}

std::u16string ActiveScriptHost::DocumentPath() {
    return ActivePath();
}

bool ActiveScriptHost::Begin() {
    began_ = Clock::now();
    // False at once when an earlier script was stopped, since isStopped_ is never cleared.
    return MayGoOn();
}

void ActiveScriptHost::End() {
    used_ += Clock::now() - began_;
}

void ActiveScriptHost::Report(size_t done, size_t total) {
    done_ = done;
    total_ = total;
}

bool ActiveScriptHost::MayGoOn() {
    constexpr std::chrono::seconds kUnnoticed{1};
    const Clock::duration used = used_ + (Clock::now() - began_);
    // Earlier runs count too: 0.6 seconds before and 0.5 now make 1.1, and the window opens.
    if (isStopped_ || used < kUnnoticed) return !isStopped_;
    if (!window_) {
        busy_.emplace();
        window_.emplace(kFormFieldTitle, kRunning);
    }
    window_->Report(kRunning, static_cast<int64_t>(done_), static_cast<int64_t>(total_));
    isStopped_ = !window_->Pump() || used > together_;
    return !isStopped_;
}

tavro::TFormAnswer ActiveScriptHost::AskUser(const tavro::TFormQuestion& question) {
    if (!busy_) busy_.emplace();
    const auto asked = Clock::now();
    const std::u16string text = u"The form asks: " + question.text;
    const bool isWarning = question.icon == tavro::kFormError || question.icon == tavro::kFormWarning;
    const Tone tone = isWarning                             ? Tone::Warning
                      : question.icon == tavro::kFormStatus ? Tone::Information
                                                            : Tone::Question;
    // Remains the answer when the user declines a question with neither Yes nor No.
    tavro::TFormAnswer answer = tavro::kFormAnswerCancel;
    if (question.buttons == tavro::kFormYesNo) {
        answer = Ask(text, kFormFieldTitle, tone) ? tavro::kFormAnswerYes : tavro::kFormAnswerNo;
    } else if (question.buttons == tavro::kFormYesNoCancel) {
        const Answer chosen = AskOrCancel(text, kFormFieldTitle);
        answer = chosen == Answer::Yes  ? tavro::kFormAnswerYes
                 : chosen == Answer::No ? tavro::kFormAnswerNo
                                        : tavro::kFormAnswerCancel;
    } else if (Confirm(text, kFormFieldTitle, tone)) {
        answer = tavro::kFormAnswerOk;
    }
    // Moves the start forward by the time the user took, so that a slow answer uses up none of the
    // scripts' time.
    began_ += Clock::now() - asked;
    return answer;
}

}  // namespace rireriredor::forms
