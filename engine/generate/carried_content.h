#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "engine/content/operators/content_serializer.h"
#include "engine/document/document.h"

namespace tavro {

// What content of a form or of another page needs, to stand in a page's own content from now on.
struct CarriedContent {
    ObjectSource source;       // the document's table
    IPtr<IPdfDict> resources;  // that it names now
    Matrix way;                // from the space in which its patterns lie to that of the page
    // The number that marked content gets on the page: those of its old place are other ones. -1: none.
    std::function<int32_t(int32_t mark)> markOf = [](int32_t) { return -1; };
};

// The changes to the content; the page knows its resources then. Nothing when it can't be carried.
std::optional<std::vector<ContentChange>> CarryContent(TTavroPdfDoc& doc, TTavroPdfPage& page,
                                                       const PsrContent& content, const CarriedContent& carried);

}  // namespace tavro
