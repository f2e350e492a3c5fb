#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/api/page_assembly.h"
#include "engine/document/document.h"
#include "engine/document/objects.h"

namespace tavro {

struct ImageOptions {
    int32_t compression = 0;  // ImageCompression
    int32_t optionalContent = 0;
    int32_t renderingIntent = -1;  // as in a graphics state
    bool interpolate = false;
    std::vector<int32_t> colorKey{};  // the lowest and highest value that is masked, for each component
    std::vector<float> decode{};
    friend bool operator==(const ImageOptions&, const ImageOptions&) = default;
};

// The number of an image, from 1, out of a file of any format that LoadImageMemory reads; 0 for any other. JPEG files
// go into the document as they are. The same file twice, without options, is one image.
int32_t AddImage(TTavroPdfDoc& doc, std::string_view file, const ImageOptions& options = {});
// Draws the image into a box of the open page or template.
bool PlaceImage(TTavroPdfDoc& doc, int32_t image, double x, double y, double width, double height);

// Appends a page for each picture of an image file, as large as the file says it is, or else as a sheet of paper at
// most. The pictures keep all their dots. How many pages came; 0 when one of the pictures cannot be read or
// `goesOn`, which is asked before each of them, says no.
int32_t AddImagePages(TTavroPdfDoc& doc, std::string_view file, const TImagePageStep& goesOn = {});

// Makes photographs smaller for a saved file: they get no more pixels than the document's resolution asks for where
// they are drawn.
void DownsampleImages(const TTavroPdfDoc& doc, ObjectChanges& changes);

}  // namespace tavro
