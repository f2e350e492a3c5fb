#pragma once

#include <memory>
#include <memory_resource>
#include <vector>

#include "engine/api/page_objects.h"
#include "engine/content/operators/content_ops.h"
#include "engine/content/reading/page_text.h"
#include "engine/content/reading/xobject_extents.h"

namespace tavro {

// The drawing operations of a page as records that the application reads. Forms are one entry each,
// and so are gradients that consist of plain areas.
struct DisplayList {
    // Operations of the page's content, the last one included.
    struct OpRange {
        int32_t first, last;
    };

    std::vector<PsrCommand> commands;
    std::vector<OpRange> ranges;                                 // of each command
    std::unique_ptr<std::pmr::monotonic_buffer_resource> arena;  // of what the commands point to
};

// Text and extents are those of the same content, the flags are those of pdfPSRLoadPage.
DisplayList InterpretGraphicsOps(const PsrContent& content, const PageText& text, uint32_t flags,
                                 const XObjectExtents& extents = {});

}  // namespace tavro
