#pragma once

#include "app/panels/navigation_panel.h"
#include "engine/api/listings.h"

namespace rireriredor::panels {

class AttachmentsPanel final : public NavigationPanel {
  public:
    AttachmentsPanel();

  private:
    void Fill() override;
    size_t SelectedAttachment() const;  // the first while none is chosen
    void OpenSelectedAttachment() const;
    void SaveSelectedAttachmentAs() const;

    std::vector<tavro::TAttachmentListing> attachments_;
};

}  // namespace rireriredor::panels
