#pragma once

#include <memory>
#include <memory_resource>
#include <vector>

#include "engine/api/page_objects.h"
#include "engine/content/content_ops.h"
#include "engine/content/page_text.h"

namespace tavro {

constexpr uint32_t kPsrNoPathBounds = 0x40;
constexpr uint32_t kPsrMeasureText = 0x100;

// The drawing operations of a page as records that the application reads. Forms are one entry each.
class DisplayList {
  public:
    // Operations of the page's content, the last one included.
    struct OpRange {
        int32_t first, last;
    };

    DisplayList() = default;
    // The text is that of the same content.
    DisplayList(const PsrContent& content, const PageText& text, uint32_t flags);

    const std::vector<PsrCommand>& Commands() const { return commands_; }
    const std::vector<OpRange>& Ranges() const { return ranges_; }  // of each command

  private:
    friend class DisplayListBuilder;
    std::vector<PsrCommand> commands_;
    std::vector<OpRange> ranges_;
    std::unique_ptr<std::pmr::monotonic_buffer_resource> memory_;  // of what the commands point to
};

}  // namespace tavro
