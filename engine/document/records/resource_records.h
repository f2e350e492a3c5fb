#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/document/source/source_page.h"

namespace tavro {

// What drawing has made. The objects themselves stand in the document's object table from the beginning, so that
// content that names them can be shown, read and written like any other. Records are never removed; a record's handle
// is its position, from 1.

struct ImageRecord {
    int32_t object = 0;
    int32_t orientation = 1;                   // as Exif numbers it: the file's own rows may lie on their side
    double placedWidth = 0, placedHeight = 0;  // the largest size at which it was drawn; infinite when that is unknown
    size_t fileHash = 0, fileSize = 0;         // of the image file, to know it again
};

struct TemplateOptions {
    Matrix matrix{};
    bool isGroup = false, isolated = false, knockout = false;  // of a transparency group
    int32_t groupColorMode = 0;                                // a device's
    int32_t optionalContent = 0;
};

// A Form XObject: drawn here, or made from a page of an opened file.
struct TemplateRecord {
    int32_t object = 0;  // holds null until the drawing is done
    Rect bbox;
    SourcePage sourcePage;
    TemplateOptions options;
};

struct ColorSpaceRecord {
    int32_t object = 0;
    int32_t components = 1;
    double lowest[4] = {0, 0, 0, 0}, highest[4] = {1, 1, 1, 1};  // what the bytes 0 and 255 of a packed colour mean
    std::string spotName;                                        // of a separation
    bool deleted = false;
};
// The handles of colour spaces go on behind the three colour modes of devices.
constexpr int32_t kFirstColorSpaceHandle = 3;

struct ExtGStateRecord {
    int32_t object = 0;
};

struct PatternRecord {
    int32_t object = 0;
};

struct ResourceRecords {
    std::vector<ImageRecord> images;
    std::vector<TemplateRecord> templates;
    std::vector<ColorSpaceRecord> colorSpaces;
    std::vector<ExtGStateRecord> extGStates;
    std::vector<PatternRecord> patterns;
    int32_t patternSpaces[kFirstColorSpaceHandle] = {};  // the objects of [/Pattern /Device...], by colour mode
    std::vector<int32_t> postScriptObjects;
};

}  // namespace tavro
