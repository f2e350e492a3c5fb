#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/document/source_page.h"

namespace tavro {

// What drawing has made. The objects themselves stand in the document's object table from the beginning, so that
// content that names them can be shown, read and written like any other. Records are never removed; a record's handle
// is its position, from 1.

struct ImageRecord {
    int32_t object = 0;
    uint32_t width = 0, height = 0;
    double placedWidth = 0, placedHeight = 0;  // the largest size at which it was drawn
    size_t fileHash = 0, fileSize = 0;         // of the image file, to know it again
};

// A Form XObject: drawn here, or made from a page of an opened file.
struct TemplateRecord {
    int32_t object = 0;  // holds null until the drawing is done
    Rect bbox;
    SourcePage sourcePage;
    bool deleted = false;
    bool watermark = false;
};

struct ResourceRecords {
    std::vector<ImageRecord> images;
    std::vector<TemplateRecord> templates;
    std::vector<int32_t> extGStates;  // objects
};

}  // namespace tavro
