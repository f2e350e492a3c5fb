#pragma once

#include <memory>
#include <optional>

#include "engine/document/document.h"
#include "engine/document/pages/shared_text.h"

namespace tavro {

// What a page shows at one moment, without its annotations. A page that nobody has touched costs nothing, and is
// untouched again afterwards.
class ContentSnapshot {
  public:
    // An earlier one of the same page saves memory.
    ContentSnapshot(const TTavroPdfDoc& doc, TTavroPdfPage& page, const ContentSnapshot* earlier = nullptr);
    // Puts the page back as it was: any number of times, also while it is removed from its document.
    void Restore(TTavroPdfDoc& doc) const;
    const TTavroPdfPage& Page() const { return page_; }
    const SharedText& Text() const { return text_; }

  private:
    TTavroPdfPage& page_;
    std::shared_ptr<ImportSource> source_;        // while the content stands in its file
    std::optional<ContentStreamWriter> content_;  // without its text
    SharedText text_;
    bool drawnOn_;
    int32_t resourcesObject_;
    IPtr<IPdfDict> resources_;
    OtherEntries otherEntries_;
};

}  // namespace tavro
