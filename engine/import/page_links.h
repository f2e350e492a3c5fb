#pragma once

#include <cstdint>
#include <vector>

#include "engine/document/document.h"

namespace tavro {

struct PageLink {
    Rect rect;
    int32_t page;     // from 1; 0 for a link to somewhere else
    double top;       // height on that page, in its user space; 0 when the link names only the page
    double left = 0;  // and where on it, for a link that says so
};

// Where in its own file a link or a bookmark leads, as it stands there; null for one that leads elsewhere.
IPtr<IPdfObj> TargetOf(const ObjectSource& source, const IPtr<IPdfDict>& item);

// The links of a page, from 1, without importing them. Pages are those of the document, wherever they were moved; as
// long as it has none, they are those of the import source.
std::vector<PageLink> PageLinks(const TTavroPdfDoc& doc, int32_t page);

}  // namespace tavro
