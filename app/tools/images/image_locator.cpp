/*
 * Finds where a page's pictures stand in page space, and which is the topmost under a point.
 */
#include "app/tools/images/image_locator.h"

namespace rireriredor::tools {

PageImages LocatePageImages(const AnnotPage& page) {
    // A box must exceed this both ways: one 200 wide and 0.4 high is left out.
    constexpr double kThinnest = 0.5;
    const tavro::TPageImages placed = tavro::pdfGetPageImages(page.document, page.number);
    PageImages located{{}, placed.forms};
    for (const tavro::TPlacedImage& image : placed.images) {
        // What reaches beyond the page is not seen, and so cannot be copied.
        const PdfRect box = (image.toUser * page.fromUser).Apply(PdfRect{0, 0, 1, 1}).Intersected(page.bounds);
        if (box.Width() > kThinnest && box.Height() > kThinnest) located.images.push_back({box, image});
    }
    return located;
}

int32_t HitImageIndex(std::span<const LocatedImage> images, PdfPt point) {
    // Counts down from the topmost. A hit on the second of three stops at 2 and gives 1; no hit
    // gives -1.
    size_t count = images.size();
    while (count > 0 && !images[count - 1].box.Contains(point)) --count;
    return static_cast<int32_t>(count) - 1;
}

}  // namespace rireriredor::tools
