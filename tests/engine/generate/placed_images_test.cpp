#include "engine/generate/placed_images.h"

#include <gtest/gtest.h>

#include "engine/document/records/resource_records.h"
#include "engine/document/values/values.h"
#include "platform/base/files.h"

namespace {

using namespace tavro;

// Its JPEG data is kept undecoded, and is no picture until the tables of the TIFF directory are put back into it.
TEST(PlacedImages, ATiffWithOneJpegStripBecomesADctImage) {
    TTavroPdfDoc doc;
    doc.isOpen = true;
    ASSERT_EQ(AddImage(doc, base::ReadWholeFile(TEST_DATA "/../../image/data/picture-jpeg.tif").value()), 1);
    const IPtr<IPdfDict> image = AsDict(doc.objects.Get(static_cast<uint32_t>(doc.resources->images[0].object)));
    EXPECT_EQ(GetNameStr(image->Get("Filter")), "DCTDecode");
}

TEST(PlacedImages, AFaxKeepsOneBitForEachPixelAndAPhotographItsGreys) {
    TTavroPdfDoc doc;
    doc.isOpen = true;
    const std::pair<const char*, int> files[] = {{"fax-group4.tif", 1}, {"picture-lzw.tif", 8}};
    for (const auto& [name, bits] : files) {
        ASSERT_EQ(AddImagePages(doc, base::ReadWholeFile(TEST_DATA "/../../image/data/" + std::string(name)).value()),
                  1);
        const auto object = static_cast<uint32_t>(doc.resources->images.back().object);
        const IPtr<IPdfDict> image = AsDict(doc.objects.Get(object));
        EXPECT_EQ(GetRealOr(image->Get("BitsPerComponent"), 0), bits) << name;
    }
}

}  // namespace
