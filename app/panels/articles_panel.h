#pragma once

#include <optional>

#include "app/panels/navigation_panel.h"
#include "engine/api/listings.h"

namespace rireriredor::panels {

// Activating an article again and again steps through its beads.
class ArticlesPanel final : public NavigationPanel {
  public:
    ArticlesPanel();

    const std::vector<tavro::TArticleListing>& Threads();  // read when they are first asked for
    void ForgetThreads();

  private:
    void Fill() override;
    void ShowNextBead(size_t thread);

    std::optional<std::vector<tavro::TArticleListing>> threads_;
    std::optional<size_t> activatedThread_;
    size_t activatedBead_ = 0;
};

}  // namespace rireriredor::panels
