#pragma once

#include <span>
#include <vector>

#include "app/annotwriters/document/annot_page.h"
#include "engine/api/page_images.h"

namespace rireriredor::tools {

struct LocatedImage {
    PdfRect box;  // in page space
    tavro::TPlacedImage placed;
};
struct PageImages {
    std::vector<LocatedImage> images;  // from the bottom to the top; none that is a mere line
    int32_t forms = 0;
};

PageImages LocatePageImages(const AnnotPage& page);
int32_t HitImageIndex(std::span<const LocatedImage> images, PdfPt point);  // of the topmost; -1 for none

}  // namespace rireriredor::tools
