/*
 * Adds picture files to a document and checks the image objects that come of them. Each test opens
 * a fresh document by setting isOpen, hands over the bytes of a file and expects 1 back, then
 * takes an object number from doc.resources->images to read the image's dictionary or decode its
 * data, or else measures the new page. Two of the tests make their PNG file themselves, so that
 * the exact dots are known.
 */
#include "engine/generate/placed_images.h"

#include <gtest/gtest.h>

#include "engine/cos/filters.h"
#include "engine/document/pages/pages.h"
#include "engine/document/records/output_records.h"
#include "engine/document/records/resource_records.h"
#include "engine/document/values/values.h"
#include "platform/base/files.h"
#include "platform/base/png.h"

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
        // Both files go into the same document, so the newest image is at the back; index 0 would
        // still be the fax in the second round.
        const auto object = static_cast<uint32_t>(doc.resources->images.back().object);
        const IPtr<IPdfDict> image = AsDict(doc.objects.Get(object));
        EXPECT_EQ(GetRealOr(image->Get("BitsPerComponent"), 0), bits) << name;
    }
}

// Each dot differs little from the one beside it, as with a photograph, or the rows have flat colours.
TEST(PlacedImages, APngFileTakesNoMoreRoomThanItHad) {
    constexpr int32_t kSide = 300;
    std::vector<uint8_t> row(kSide * 3);
    for (const bool isPhoto : {true, false}) {
        std::string file;
        uint32_t noise = 1;
        const auto next = [&](int32_t y) {
            for (size_t i = 0; i < row.size(); ++i) {
                // A constant seed gives the same dots in each run. The top two bits of the noise
                // add 0 to 3 to a slope that climbs by one every four bytes. The flat rows climb
                // by 8 every 90 bytes, or 30 dots, and add 0 to 2 by channel.
                noise = noise * 1664525 + 1013904223;
                row[i] = static_cast<uint8_t>(isPhoto ? (i + static_cast<size_t>(y)) / 4 + (noise >> 30)
                                                      : i / 90 * 8 + i % 3);
            }
            return row.data();
        };
        ASSERT_TRUE(base::EncodePng({kSide, kSide}, next, [&](const void* data, size_t size) {
            file.append(static_cast<const char*>(data), size);
            return true;
        }));
        TTavroPdfDoc doc;
        doc.isOpen = true;
        doc.output->compression = 6;
        ASSERT_EQ(AddImage(doc, file), 1);
        const auto image = AsStream(doc.objects.Get(static_cast<uint32_t>(doc.resources->images[0].object)));
        EXPECT_LE(image->DataSize(), file.size());
        std::string rows = DecodeStreamFilters(image, [](const IPtr<IPdfObj>& object) { return object; });
        EXPECT_EQ(rows.size(), size_t{kSide} * row.size());
        // The row still holds what next wrote last, so the end of the decoded data can be compared
        // without keeping the whole picture.
        EXPECT_EQ(rows.substr(rows.size() - row.size()), std::string(row.begin(), row.end()));
    }
}

// Its file has a byte for each pixel, and rows that were compressed so.
TEST(PlacedImages, APageInBlackAndWhiteIsTheSameOutOfAPngFile) {
    constexpr int32_t kWidth = 20, kHeight = 3;
    std::vector<uint8_t> row(kWidth * 3);
    std::string file;
    const auto next = [&](int32_t y) {
        // One dot in eight is black, and it moves right by one with each row. Row 0 has dots 0, 8
        // and 16 black, which gives the bits 01111111 01111111 0111; with four bits of padding
        // that is 7F 7F 70.
        for (size_t i = 0; i < row.size(); ++i) row[i] = i / 3 % 8 == static_cast<size_t>(y) ? 0 : 255;
        return row.data();
    };
    ASSERT_TRUE(base::EncodePng({kWidth, kHeight}, next, [&](const void* data, size_t size) {
        file.append(static_cast<const char*>(data), size);
        return true;
    }));
    TTavroPdfDoc doc;
    doc.isOpen = true;
    doc.output->compression = 6;
    ASSERT_EQ(AddImagePages(doc, file), 1);
    const auto image = AsStream(doc.objects.Get(static_cast<uint32_t>(doc.resources->images[0].object)));
    EXPECT_EQ(GetRealOr(image->Get("BitsPerComponent"), 0), 1);
    EXPECT_EQ(DecodeStreamFilters(image, [](const IPtr<IPdfObj>& object) { return object; }),
              "\x7F\x7F\x70\xBF\xBF\xB0\xDF\xDF\xD0");
}

// Such a page could not be seen.
TEST(PlacedImages, AResolutionThatNoScannerHasIsNone) {
    const std::string file = base::ReadWholeFile(TEST_DATA "/../../image/data/picture-rgb.bmp").value();
    std::string finest = file;
    // A BMP file keeps its dots per metre across and down at bytes 38 and 42, lowest byte first.
    // The length of 4 has to be given, since the string starts with a zero byte.
    for (const size_t at : {38, 42}) finest.replace(at, 4, std::string("\0\xE1\xF5\x05", 4));  // 100 million a metre
    TTavroPdfDoc doc;
    doc.isOpen = true;
    ASSERT_EQ(AddImagePages(doc, finest), 1);
    // At that resolution a picture 1000 dots across would be a hundredth of a millimetre wide, so
    // this width shows that the number was not used.
    EXPECT_GT(doc.PageAt(0)->Geometry().Width(), 3);
}

}  // namespace
