/*
 * Loads image files of several formats, from the test data or from bytes in memory, and checks
 * size, pixels, alpha and resolution. A PNG serves as the reference that other formats have to
 * match pixel for pixel. For unusual or impossible headers the bytes are made here or patched at
 * known offsets of a real file.
 */
#include "engine/image/image_file.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>

#include "platform/base/files.h"

namespace tavro {
namespace {

std::string DataPath(const std::string& name) {
    return std::string(TEST_DATA) + "/" + name;
}

// An ASSERT cannot stand in a function that returns a value, so a failed load is reported and the
// image is returned as it is.
ImageData Load(const std::string& name) {
    ImageData image;
    EXPECT_TRUE(LoadImageFile(DataPath(name), image)) << name;
    return image;
}

// The same picture, written by other programs in every way that keeps it as it is.
TEST(ImageFileTest, FormatsHoldTheSamePicture) {
    const ImageData picture = Load("picture-rgb.png");
    ASSERT_EQ(picture.width, 53);
    ASSERT_EQ(picture.height, 41);
    ASSERT_EQ(picture.components, 3);
    // Its pixels as another reader sees them.
    EXPECT_EQ(std::accumulate(picture.pixels.begin(), picture.pixels.end(), 0), 644860);
    EXPECT_EQ(std::vector<uint8_t>(picture.pixels.begin(), picture.pixels.begin() + 3),
              (std::vector<uint8_t>{200, 0, 0}));
    for (const char* name : {"picture-palette-interlaced.png", "picture-interlaced.gif", "picture-rgb.bmp",
                             "picture-rle.bmp", "picture-lzw.tif", "picture-tiled-planes.tif", "picture-rpcl.jp2",
                             "picture-tiles.jp2", "picture-styles.j2k"}) {
        const ImageData image = Load(name);
        EXPECT_EQ(image.width, picture.width) << name;
        EXPECT_EQ(image.bitsPerComponent, 8) << name;
        EXPECT_TRUE(image.pixels == picture.pixels) << name;
        EXPECT_FALSE(image.hasAlpha) << name;
    }
}

TEST(ImageFileTest, FaxStripsHoldTheSamePicture) {
    const ImageData picture = Load("fax.png");
    EXPECT_EQ(std::ranges::count(picture.pixels, 0), 975);
    for (const char* name : {"fax-group4.tif", "fax-group3.tif", "fax-white-is-zero.tif"}) {
        EXPECT_TRUE(Load(name).pixels == picture.pixels) << name;
    }
}

TEST(ImageFileTest, TransparentColorsMakeAnAlphaPlane) {
    const ImageData picture = Load("transparent-rgb.png");
    ASSERT_TRUE(picture.hasAlpha);
    for (size_t i = 0; i < picture.alpha.size(); ++i) {
        const uint8_t* pixel = &picture.pixels[3 * i];
        // Black is the transparent colour: 0, 0, 0 has alpha 0 and the rest 255.
        EXPECT_EQ(picture.alpha[i], pixel[0] + pixel[1] + pixel[2] == 0 ? 0 : 255);
    }
    for (const char* name : {"transparent-palette.png", "transparent.gif"}) {
        EXPECT_TRUE(Load(name).alpha == picture.alpha) << name;
    }
}

TEST(ImageFileTest, JpegFilesStayAsTheyAre) {
    // The start of a JPEG with an Adobe segment. The literal is split because the A would
    // otherwise be read as one more hex digit of the escape before it.
    const std::string start(
        "\xFF\xD8\xFF\xEE\0\x0E"
        "Adobe\0\x64\0\0\0\0\0",
        18);
    // A progressive frame header: 8 bits, height 5, width 7, four components. No picture data
    // follows, so the loader has to manage with the headers.
    const std::string jpeg = start + std::string("\xFF\xC2\0\x08\x08\0\x05\0\x07\x04", 10) + "rest";
    ImageData image;
    ASSERT_TRUE(LoadImageMemory(jpeg, image));
    EXPECT_EQ(image.kind, 1);
    EXPECT_EQ(image.width, 7);
    EXPECT_EQ(image.height, 5);
    EXPECT_EQ(image.components, 4);
    EXPECT_TRUE(image.invertedCmyk);
    EXPECT_TRUE(std::ranges::equal(image.pixels, jpeg, {}, {}, [](char c) { return static_cast<uint8_t>(c); }));
    // Without a frame header there is no size to read.
    EXPECT_FALSE(LoadImageMemory(start, image));
}

TEST(ImageFileTest, ReadsResolutions) {
    EXPECT_EQ(Load("picture-rgb.png").dpiX, 72);
    // Offset 38 holds the horizontal resolution. 11811 * 0.0254 is 299.9994, so the result has to
    // be rounded, not cut off.
    std::string bitmap = *base::ReadWholeFile(DataPath("picture-rgb.bmp"));
    bitmap.replace(38, 4, std::string("\x23\x2E\0\0", 4));  // 11811 to the metre
    ImageData image;
    ASSERT_TRUE(LoadImageMemory(bitmap, image));
    EXPECT_EQ(image.dpiX, 300);
}

// A few bytes that claim a picture of gigabytes.
TEST(ImageFileTest, RefusesImpossibleSizes) {
    std::string png = *base::ReadWholeFile(DataPath("picture-rgb.png"));
    // In a PNG width and height stand at offset 16, high byte first.
    png.replace(16, 8, "\x7F\xFF\xFF\xFF\x7F\xFF\xFF\xFF");
    std::string gif = *base::ReadWholeFile(DataPath("picture-interlaced.gif"));
    // A frame's descriptor starts with 2C and its place, here 0, 0; the width and height behind
    // them become 65535.
    const size_t descriptor = gif.find(std::string("\x2C\0\0\0\0", 5));
    ASSERT_NE(descriptor, std::string::npos);
    gif.replace(descriptor + 5, 4, "\xFF\xFF\xFF\xFF");
    std::string bitmap = *base::ReadWholeFile(DataPath("picture-rle.bmp"));
    // The same two fields of a bitmap, low byte first.
    bitmap.replace(18, 8, "\xFF\xFF\xFF\x7F\xFF\xFF\xFF\x7F");
    ImageData image;
    for (const std::string& file : {png, gif, bitmap}) EXPECT_FALSE(LoadImageMemory(file, image));
}

}  // namespace
}  // namespace tavro
