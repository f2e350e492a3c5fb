#pragma once

#include "app/panels/navigation_panel.h"

namespace rireriredor::panels {

// Whether a layer shows is kept by the engine's document alone, so that pages, thumbnails, search and print agree.
class LayersPanel final : public NavigationPanel {
  public:
    LayersPanel();

  private:
    void Fill() override;

    std::vector<int32_t> layerOfRow_;  // 0 for a heading
};

}  // namespace rireriredor::panels
