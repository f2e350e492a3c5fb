/*
 * Writes pictures in each format and reads them back to compare pixels, size and resolution. The
 * writers draw their input row by row from a PictureRows, which RowsOf wraps around a plain pixel
 * vector. The table kFormats lets the same tests run over BMP, PNG, TIFF and JPEG, while GIF has a
 * test of its own because it loses colours. Files go to a temporary folder that lives as long as
 * its test.
 */
#include "engine/image/files/image_writer.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "engine/image/files/image_file.h"
#include "platform/base/files.h"
#include "platform/base/jpeg.h"

namespace tavro {
namespace {

// Flat parts, a soft run of colours, and noise, so that every row filter gets its turn.
std::vector<uint8_t> Sample(int32_t width, int32_t height) {
    std::vector<uint8_t> pixels;
    for (int32_t y = 0; y < height; ++y) {
        for (int32_t x = 0; x < width; ++x) {
            // A fixed formula and no random generator, so the picture is the same on each run.
            const int32_t noise = (x * 7919 + y * 104729) % 251;
            // Quarters of the height: with 607 rows the last part, with the noise, starts at row
            // 456. A picture of fewer than four rows does not reach it.
            const int32_t part = y * 4 / height;
            const int32_t values[] = {part == 0 ? 255 : x, part == 1 ? y : x + y, part == 3 ? noise : 40};
            for (const int32_t value : values) pixels.push_back(static_cast<uint8_t>(value));
        }
    }
    return pixels;
}

PictureRows RowsOf(const std::vector<uint8_t>& pixels, int32_t width, int32_t height) {
    // The row function keeps a reference to the pixels, so the vector must outlive the
    // PictureRows; a temporary must not be passed. The two resolutions differ so that swapping
    // them shows.
    return {width, height, 300, 150,
            [&pixels, width](int32_t y) { return &pixels[static_cast<size_t>(y * width * 3)]; }};
}

constexpr struct {
    const char* name;
    // Plain function pointers need one common signature. The lambdas capture nothing, so they
    // convert to it, and they settle the further arguments of the TIFF and JPEG writers.
    bool (*write)(const std::string& path, const PictureRows& picture);
    bool isExact;
} kFormats[] = {
    {"bmp", WriteBmpFile, true},
    {"png", WritePngFile, true},
    {"tif", [](const std::string& path, const PictureRows& picture) { return WriteTiffFile(path, picture, true); },
     true},
    {"plain.tif",
     [](const std::string& path, const PictureRows& picture) { return WriteTiffFile(path, picture, false); }, true},
    {"jpg", [](const std::string& path, const PictureRows& picture) { return WriteJpegFile(path, picture); }, false},
};

// The second size takes several strips and pieces in every format.
TEST(ImageWriter, FilesHoldThePictureAndItsResolution) {
    const base::TemporaryFolder folder;
    // None of these widths gives a row of whole four-byte groups, as BMP wants them: 5 pixels are
    // 15 bytes and need one of padding.
    for (const auto& [width, height] : {std::pair{5, 3}, std::pair{701, 607}, std::pair{1, 1}}) {
        const std::vector<uint8_t> pixels = Sample(width, height);
        for (const auto& format : kFormats) {
            const std::string path = folder.Path() + "/picture." + format.name;
            ASSERT_TRUE(format.write(path, RowsOf(pixels, width, height))) << format.name;
            ImageData image;
            ASSERT_TRUE(LoadImageFile(path, image)) << format.name;
            EXPECT_EQ(image.width, width) << format.name;
            EXPECT_EQ(image.height, height) << format.name;
            // JPEG changes the samples, so just its size is compared here. The next test looks at
            // its resolution and colours.
            if (!format.isExact) continue;
            EXPECT_EQ(image.dpiX, 300) << format.name;
            EXPECT_EQ(image.dpiY, 150) << format.name;
            EXPECT_TRUE(image.pixels == pixels) << format.name << " " << width;
        }
    }
}

TEST(ImageWriter, JpegKeepsColoursInFullResolution) {
    const base::TemporaryFolder folder;
    const std::string path = folder.Path() + "/lines.jpg";
    std::vector<uint8_t> pixels;  // columns of pure red and blue
    // The width of 32 is even, so i % 2 is the same all the way down a column. If colour were
    // stored at half the resolution, red and blue neighbours would blend into one purple, about
    // 127 off and far beyond the 40 allowed below.
    for (int i = 0; i < 32 * 32; ++i)
        pixels.insert(pixels.end(), {uint8_t(i % 2 ? 255 : 0), 0, uint8_t(i % 2 ? 0 : 255)});
    ASSERT_TRUE(WriteJpegFile(path, RowsOf(pixels, 32, 32), 95));
    const std::string file = *base::ReadWholeFile(path);
    // The 13 bytes before are the start marker, the segment's marker and length, \"JFIF\" with its
    // zero, and the version. Then come unit 1, 0x012C = 300 and 0x0096 = 150.
    EXPECT_EQ(file.substr(13, 5), std::string("\1\x01\x2C\0\x96", 5));  // 300 by 150 dots an inch
    base::JpegPicture picture;
    ASSERT_TRUE(base::DecodeJpeg(file, base::JpegColours::Native, picture));
    ASSERT_EQ(picture.samples.size(), pixels.size());
    for (size_t i = 0; i < pixels.size(); ++i) ASSERT_LT(std::abs(picture.samples[i] - pixels[i]), 40) << i;
}

// A page that can't be drawn to its end and a full disk leave the file that was there.
TEST(ImageWriter, FailuresLeaveTheOldFile) {
    const base::TemporaryFolder folder;
    const std::vector<uint8_t> pixels = Sample(9, 9);
    for (const auto& format : kFormats) {
        const std::string path = folder.Path() + "/picture." + format.name;
        ASSERT_TRUE(base::WriteFileSafely(path, "old"));
        PictureRows picture = RowsOf(pixels, 9, 9);
        // Rows 0 to 4 are delivered before row 5 fails, so a writer that opened the old file
        // directly would have cut it by then.
        picture.row = [&](int32_t y) { return y == 5 ? nullptr : pixels.data(); };
        EXPECT_FALSE(format.write(path, picture)) << format.name;
        EXPECT_EQ(base::ReadWholeFile(path), "old") << format.name;
        // On Linux each write to this device fails for lack of space, here with a picture that is
        // whole.
        EXPECT_FALSE(format.write("/dev/full", RowsOf(pixels, 9, 9))) << format.name;
        EXPECT_FALSE(format.write(path, PictureRows{})) << format.name;
    }
}

TEST(ImageWriter, AGifComesBackInTheNearestColoursHoweverOftenItsTableFills) {
    // A step of 26 fits six even levels a channel, 216 colours in all: they lie 51 apart, so the
    // nearest is at most 25.5 away.
    constexpr int32_t kWidth = 300, kHeight = 200, kHalfStep = 26;
    std::vector<uint8_t> pixels = Sample(kWidth, kHeight);
    // Jumping values replace the smooth upper half, giving LZW many new strings. Its table ends at
    // 4096 codes and has to be started afresh along the way.
    for (size_t i = 0; i < pixels.size() / 2; ++i) pixels[i] = static_cast<uint8_t>(i * i / 7);
    const base::TemporaryFolder folder;
    const std::string path = base::JoinPath(folder.Path(), "a.gif");
    ImageData read;
    ASSERT_TRUE(WriteGifFile(path, RowsOf(pixels, kWidth, kHeight)) && LoadImageFile(path, read));
    EXPECT_TRUE(std::ranges::equal(read.pixels, pixels, [](int a, int b) { return std::abs(a - b) <= kHalfStep; }));
}

}  // namespace
}  // namespace tavro
