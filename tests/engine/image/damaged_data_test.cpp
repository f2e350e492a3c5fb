/*
 * Feeds damaged copies of image files, PDF image streams and ICC profiles to their readers.
 * ReadDamaged makes the copies and hands each to a callback, and the tests differ in the callback
 * they pass. Most results go unchecked, since coming back at all is what counts.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <random>

#include "engine/image/color/icc_profile.h"
#include "engine/image/files/image_file.h"
#include "engine/image/image_decoder.h"
#include "icc_profiles.h"
#include "pdf_objects.h"
#include "platform/base/files.h"

// Whatever stands in a file, reading it ends, and touches no memory but its own: the second half is for the sanitizers.
namespace tavro {
namespace {

constexpr int kVariants = 60;

// Cut short, and with some bytes changed: most of them near the start, where sizes and tables stand.
template <class Read>
void ReadDamaged(const std::string& data, Read read) {
    // The seed is the length of the data, so a failing variant comes again on the next run. The
    // data must not be empty, because the changes below write into it by index.
    std::mt19937 random(static_cast<uint32_t>(data.size()));
    const auto below = [&random](size_t limit) { return random() % std::max<size_t>(limit, 1); };
    for (int i = 0; i < kVariants; ++i) {
        std::string damaged = data;
        // Variants 0, 3, 6 and so on are cut, 20 of the 60, to a length from 0 to one byte less
        // than the whole. The other 40 keep their length and get one to four changes.
        if (i % 3 == 0) damaged.resize(below(data.size()));
        for (size_t changes = 1 + below(4); changes > 0 && i % 3 != 0; --changes) {
            const size_t place = below(2) ? below(damaged.size()) : below(std::min<size_t>(damaged.size(), 200));
            damaged[place] = static_cast<char>(below(3) ? random() : 0xFF);
        }
        read(damaged);
    }
}

TEST(DamagedDataTest, ImageFiles) {
    for (const auto& entry : std::filesystem::directory_iterator(TEST_DATA)) {
        ReadDamaged(*base::ReadWholeFile(entry.path().string()), [](const std::string& data) {
            ImageData image;
            // Refusing is fine and so is reading, but success without pixels is not.
            EXPECT_EQ(LoadImageMemory(data, image) && image.pixels.empty(), false);
        });
    }
}

TEST(DamagedDataTest, ImagesOfDocuments) {
    // The fax text leaves both dictionaries open, and each case closes them after its own K.
    const std::string small = "<</Width 53/Height 41/Filter",
                      fax = "<</Width 2700/Height 136/Filter/CCF/DecodeParms<</Columns 2700";
    const struct {
        const char* name;
        std::string dictionary;
    } cases[] = {{"picture-rpcl.jp2", small + "/JPXDecode>>"},
                 {"picture-styles.j2k", small + "/JPXDecode>>"},
                 {"picture-tiles.jp2", small + "/JPXDecode>>"},
                 {"picture-ppm.j2k", small + "/JPXDecode>>"},
                 {"picture-jpeg.tif", small + "/DCTDecode>>"},
                 {"huffman-aggregates.jb2", small + "/JBIG2Decode>>"},
                 {"group4.fax", fax + "/K -1>>>>"},
                 {"mixed-eol-aligned.fax", fax + "/K 4>>>>"}};
    for (const auto& c : cases) {
        ReadDamaged(*base::ReadWholeFile(std::string(TEST_DATA) + "/" + c.name), [&c](const std::string& data) {
            DecodeImageXObject(ObjectSource(), test::Stream(c.dictionary, data), nullptr,
                               {.wantedWidth = 20, .wantedHeight = 20});
        });
    }
}

TEST(DamagedDataTest, Profiles) {
    for (const std::string& profile : {test::MatrixProfile(), test::CmykLabProfile(1), test::CmykLabProfile(2)}) {
        ReadDamaged(profile, [](const std::string& data) {
            // Four values are enough for the CMYK profiles. A refused profile gives null and is
            // passed over.
            const double color[] = {0.3, 0.6, 0.9, 0.1};
            if (const auto transform = NewIccTransform(data)) transform->ToRgb(color);
        });
    }
}

}  // namespace
}  // namespace tavro
