#pragma once

#include "app/panels/navigation_panel.h"
#include "engine/api/listings.h"

namespace rireriredor::panels {

class AttachmentsPanel final : public NavigationPanel {
  public:
    AttachmentsPanel();
    void FollowImport();  // pinned files are listed once their pages have been read

  private:
    void Fill() override;
    struct Attachment : tavro::TPinnedFile {  // to no annotation: a file of the document as a whole
        size_t index = 0;                     // among those of the document
    };
    void ListPinnedFiles();
    const Attachment* SelectedAttachment() const;  // the first while none is chosen
    void OpenSelectedAttachment() const;
    void SaveSelectedAttachmentAs() const;

    std::vector<Attachment> attachments_;
    bool hasMoreToCome_ = false;
};

}  // namespace rireriredor::panels
