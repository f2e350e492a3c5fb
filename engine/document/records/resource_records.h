#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/document/source/source_page.h"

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

struct ColorSpaceRecord {
    int32_t object = 0;
    int32_t components = 1;
};

struct ShadingRecord {
    int32_t object = 0;
    int32_t shadingType = 2;  // 2 axial, 3 radial
    std::vector<double> coords;
    double startColor[3] = {0, 0, 0}, endColor[3] = {0, 0, 0};  // from 0 to 1
    int32_t colorMode = 0;                                      // of the document when it was made
};

struct PatternRecord {
    int32_t object = 0;
    int32_t shading = 0;  // its handle; 0 for a tiling pattern
};

struct ExtGStateRecord {
    int32_t object = 0;
};

struct ResourceRecords {
    std::vector<ImageRecord> images;
    std::vector<TemplateRecord> templates;
    std::vector<ColorSpaceRecord> colorSpaces;
    std::vector<ShadingRecord> shadings;
    std::vector<PatternRecord> patterns;
    std::vector<ExtGStateRecord> extGStates;
};

}  // namespace tavro
