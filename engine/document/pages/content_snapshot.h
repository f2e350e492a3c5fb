#pragma once

#include <memory>
#include <optional>

#include "engine/document/document.h"

namespace tavro {

// What a page shows at one moment, without its annotations. A page that nobody has touched costs nothing, and is
// untouched again afterwards.
class ContentSnapshot {
  public:
    ContentSnapshot(const TTavroPdfDoc& doc, TTavroPdfPage& page);
    // Any number of times, also while the page is removed from its document.
    void Restore(TTavroPdfDoc& doc) const;

  private:
    TTavroPdfPage& page_;
    std::shared_ptr<ImportSource> source_;  // while the content stands in its file
    std::optional<ContentStreamWriter> content_;
    bool drawnOn_;
    int32_t resourcesObject_;
    IPtr<IPdfDict> resources_;
    OtherEntries otherEntries_;
};

}  // namespace tavro
