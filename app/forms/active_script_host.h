#pragma once

#include <chrono>
#include <optional>

#include "app/forms/model/field_scripts.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/tabs/busy.h"

namespace rireriredor::forms {

// The host for the form of the document that is shown. Scripts that take long show a window, in which the user can stop
// them, and together they end after a while. While one of them asks, or that window is open, the document is busy: make
// it before the EditScope, so that it outlives that.
class ActiveScriptHost final : public ScriptHost {
  public:
    explicit ActiveScriptHost(std::chrono::seconds together = std::chrono::seconds(10));

    std::u16string DocumentPath() override;
    bool Begin() override;
    void End() override;
    void Report(size_t done, size_t total) override;
    const tavro::TFormScriptHost& Functions() override { return functions_; }

  private:
    using Clock = std::chrono::steady_clock;
    bool MayGoOn();
    tavro::TFormAnswer AskUser(const tavro::TFormQuestion& question);

    const std::chrono::seconds together_;
    const tavro::TFormScriptHost functions_;
    Clock::duration used_{};  // by those that have ended
    Clock::time_point began_;
    bool isStopped_ = false;
    size_t done_ = 0, total_ = 0;
    std::optional<DocumentIsBusy> busy_;
    std::optional<ProgressWindow> window_;
};

}  // namespace rireriredor::forms
