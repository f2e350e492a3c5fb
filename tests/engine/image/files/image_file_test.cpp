/*
 * Checks that image files are read into the expected pixels, alpha, resolution and orientation,
 * and that broken ones are refused. The first tests compare files in the test data folder with a
 * PNG reference picture. Later ones patch bytes of such files or build tiny TIFF, PNG and BMP
 * files in memory, so that one property at a time can be wrong or unusual. Strings with zero bytes
 * are given with their length, which has to be changed along with the text.
 */
#include "engine/image/files/image_file.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <numeric>

#include "engine/cos/filters.h"
#include "engine/image/files/gdiplus_image.h"
#include "icc_profiles.h"
#include "platform/base/files.h"

namespace tavro {
namespace {

std::string DataPath(const std::string& name) {
    return std::string(TEST_DATA) + "/" + name;
}

// A failed load is noted but does not stop the test, so the caller goes on with whatever image
// holds.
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
    // Together with the sum above, which would not notice pixels in another order, this pins down
    // the reference that the other files are measured by.
    EXPECT_EQ(std::vector<uint8_t>(picture.pixels.begin(), picture.pixels.begin() + 3),
              (std::vector<uint8_t>{200, 0, 0}));
    for (const char* name :
         {"picture-palette-interlaced.png", "picture-interlaced.gif", "picture-rgb.bmp", "picture-rle.bmp",
          "picture-lzw.tif", "picture-tiled-planes.tif", "picture-rpcl.jp2", "picture-tiles.jp2", "picture-styles.j2k",
          "picture-ppm.j2k", "picture-ppt.j2k", "picture-changes-region.j2k"}) {
        const ImageData image = Load(name);
        EXPECT_EQ(image.width, picture.width) << name;
        EXPECT_EQ(image.bitsPerComponent, 8) << name;
        // Comparing inside EXPECT_TRUE makes a failure print the file name and not the 53 * 41 * 3
        // = 6519 bytes of both pictures.
        EXPECT_TRUE(image.pixels == picture.pixels) << name;
        EXPECT_FALSE(image.hasAlpha) << name;
    }
}

TEST(ImageFileTest, FaxStripsHoldTheSamePicture) {
    const ImageData picture = Load("fax.png");
    // Counting the black samples makes sure that the reference is not blank, as the loop only
    // shows that the files agree with it.
    EXPECT_EQ(std::ranges::count(picture.pixels, 0), 975);
    for (const char* name : {"fax-group4.tif", "fax-group3.tif", "fax-white-is-zero.tif", "fax-turned-bits.tif"}) {
        EXPECT_TRUE(Load(name).pixels == picture.pixels) << name;
    }
}

TEST(ImageFileTest, TransparentColorsMakeAnAlphaPlane) {
    const ImageData picture = Load("transparent-rgb.png");
    ASSERT_TRUE(picture.hasAlpha);
    // Alpha has one byte for a pixel and the colours have three, hence 3 * i. Black is the
    // transparent colour here, so a sum of 0 must go with alpha 0.
    for (size_t i = 0; i < picture.alpha.size(); ++i) {
        const uint8_t* pixel = &picture.pixels[3 * i];
        EXPECT_EQ(picture.alpha[i], pixel[0] + pixel[1] + pixel[2] == 0 ? 0 : 255);
    }
    for (const char* name : {"transparent-palette.png", "transparent.gif"}) {
        EXPECT_TRUE(Load(name).alpha == picture.alpha) << name;
    }
}

// A JPEG file is kept as its own bytes, and only its headers are read. That is why the made-up
// file can end in the word \"rest\" where coded data would stand.
TEST(ImageFileTest, JpegFilesStayAsTheyAre) {
    const std::string start(
        "\xFF\xD8\xFF\xEE\0\x0E"
        "Adobe\0\x64\0\0\0\0\0",
        18);
    // The frame header gives 8 bits, height 5, width 7 and four components, with height before
    // width. Four components together with the Adobe segment are what should set invertedCmyk.
    const std::string jpeg = start + std::string("\xFF\xC2\0\x08\x08\0\x05\0\x07\x04", 10) + "rest";
    ImageData image;
    ASSERT_TRUE(LoadImageMemory(jpeg, image));
    EXPECT_EQ(image.kind, 1);
    EXPECT_EQ(image.width, 7);
    EXPECT_EQ(image.height, 5);
    EXPECT_EQ(image.components, 4);
    EXPECT_TRUE(image.invertedCmyk);
    // A plain char may be signed, and 0xFF would then compare as -1 with 255, so the characters
    // are converted first.
    EXPECT_TRUE(std::ranges::equal(image.pixels, jpeg, {}, {}, [](char c) { return static_cast<uint8_t>(c); }));
    // Without a frame header there is no size to report, and the file is refused.
    EXPECT_FALSE(LoadImageMemory(start, image));
}

TEST(ImageFileTest, PhotographsSayHowTheCameraWasHeld) {
    // A little-endian TIFF block with one directory entry: tag 0x0112, the orientation, with the
    // value 6.
    const std::string exif =
        std::string("Exif\0\0", 6) + std::string("II*\0\x08\0\0\0\1\0\x12\1\3\0\1\0\0\0\6\0\0\0\0\0\0\0", 26);
    const std::string frame("\xFF\xC0\0\x08\x08\0\x05\0\x07\x03", 10);
    ImageData image;
    // The length of a JPEG segment counts its own two bytes: 32 bytes of Exif data are written as
    // 34.
    ASSERT_TRUE(LoadImageMemory("\xFF\xD8\xFF\xE1" + test::Be(exif.size() + 2, 2) + exif + frame, image));
    EXPECT_EQ(image.orientation, 6);
    EXPECT_TRUE(image.LiesOnItsSide());
    // The same image object is used again, so this also shows that the 6 from the load before does
    // not stay behind.
    ASSERT_TRUE(LoadImageMemory("\xFF\xD8" + frame, image));
    EXPECT_EQ(image.orientation, 1);

    // The same behind the pixels of a PNG file, where some programs put it.
    std::string png = *base::ReadWholeFile(DataPath("picture-rgb.png"));
    // In a PNG chunk the TIFF block stands without the six bytes of \"Exif\" and two zeros.
    const std::string tiff = exif.substr(6);
    // The length of a chunk stands in the four bytes before its name, so the new chunk has to go
    // in 4 bytes ahead of \"IEND\". Its checksum is written as plain zero, which the reader has to
    // put up with.
    png.insert(png.rfind("IEND") - 4, test::Be(tiff.size(), 4) + "eXIf" + tiff + test::Be(0, 4));
    ASSERT_TRUE(LoadImageMemory(png, image));
    EXPECT_EQ(image.orientation, 6);
}

TEST(ImageFileTest, ReadsResolutions) {
    EXPECT_EQ(Load("picture-rgb.png").dpiX, 72);
    std::string bitmap = *base::ReadWholeFile(DataPath("picture-rgb.bmp"));
    // 0x2E23 is 11811, and 11811 * 0.0254 is 299.9994, so the reader has to round and not cut off.
    bitmap.replace(38, 4, std::string("\x23\x2E\0\0", 4));  // 11811 to the metre
    ImageData image;
    ASSERT_TRUE(LoadImageMemory(bitmap, image));
    EXPECT_EQ(image.dpiX, 300);

    // Two entries, for the resolution across and down, both point to offset 0x26 = 38, right
    // behind the directory, where the fraction 240 / 1 stands.
    const std::string exif =
        std::string("Exif\0\0", 6) + std::string(
                                         "II*\0\x08\0\0\0\2\0"
                                         "\x1A\1\5\0\1\0\0\0\x26\0\0\0\x1B\1\5\0\1\0\0\0\x26\0\0\0\0\0\0\0"
                                         "\xF0\0\0\0\1\0\0\0",
                                         46);
    const std::string frame("\xFF\xC0\0\x08\x08\0\x05\0\x07\x03", 10);
    const auto jfif = [](char unit) {
        return std::string("\xFF\xE0\0\x10JFIF\0\1\1", 11) + unit + std::string("\0\x64\0\x64\0\0", 6);
    };
    // Unit 1 means dots an inch, so 100 stays 100. Unit 2 means dots a centimetre, and 100 * 2.54
    // is 254. Unit 0 gives no real resolution, so the 240 of the Exif data counts, which it must
    // not do in the first two cases.
    const std::pair<std::string, int> headers[] = {{jfif(1), 100}, {jfif(2), 254}, {jfif(0), 240}};
    for (const auto& [header, dpi] : headers) {
        ASSERT_TRUE(
            LoadImageMemory("\xFF\xD8" + header + "\xFF\xE1" + test::Be(exif.size() + 2, 2) + exif + frame, image));
        EXPECT_EQ(image.dpiX, dpi);
        EXPECT_EQ(image.dpiY, dpi);
    }
}

// A few bytes that claim a picture of gigabytes.
TEST(ImageFileTest, RefusesImpossibleSizes) {
    std::string png = *base::ReadWholeFile(DataPath("picture-rgb.png"));
    // Width and height follow the 8 bytes of the signature and the 8 of the chunk's length and
    // name.
    png.replace(16, 8, "\x7F\xFF\xFF\xFF\x7F\xFF\xFF\xFF");
    std::string gif = *base::ReadWholeFile(DataPath("picture-interlaced.gif"));
    const size_t descriptor = gif.find(std::string("\x2C\0\0\0\0", 5));
    // Going on without a match would add 5 to npos, wrap around and patch the start of the file.
    ASSERT_NE(descriptor, std::string::npos);
    // Behind the separator and the four bytes of position stand width and height, which become
    // 65535 each.
    gif.replace(descriptor + 5, 4, "\xFF\xFF\xFF\xFF");
    std::string bitmap = *base::ReadWholeFile(DataPath("picture-rle.bmp"));
    bitmap.replace(18, 8, "\xFF\xFF\xFF\x7F\xFF\xFF\xFF\x7F");
    ImageData image;
    for (const std::string& file : {png, gif, bitmap}) EXPECT_FALSE(LoadImageMemory(file, image));
}

// The tables stand apart from the data: what is kept has to be a file that any reader can decode.
TEST(ImageFileTest, JpegInTiff) {
    const ImageData picture = Load("picture-rgb.png");
    ImageData kept = Load("picture-jpeg.tif");
    ASSERT_EQ(kept.kind, 1);
    // The strings of the first argument are copies of the JPEG bytes, so kept.pixels can take the
    // decoded samples in the same call.
    ASSERT_TRUE(DecodeImageWithGdiplus(std::string(kept.pixels.begin(), kept.pixels.end()), kept.width, kept.height,
                                       kept.pixels));
    // The first file was kept as a JPEG and is decoded above, while the one in strips has to come
    // out of the loader as samples already. JPEG loses a little, hence the tolerance of 8.
    for (const ImageData& image : {kept, Load("picture-jpeg-strips.tif")}) {
        ASSERT_EQ(image.pixels.size(), picture.pixels.size());
        for (size_t i = 0; i < image.pixels.size(); ++i) ASSERT_NEAR(image.pixels[i], picture.pixels[i], 8) << i;
    }
}

using Bytes = std::vector<uint8_t>;
using test::Be;

// Two pixels wide and 8 bits deep unless the tags say otherwise; one strip, or two.
std::string Tiff(std::map<uint32_t, uint32_t> tags, const std::string& strip, const std::string& second = "") {
    // insert leaves keys alone that are there already, so the caller's width, height and depth win
    // over these.
    tags.insert({{256, 2}, {257, 1}, {258, 8}});
    const uint64_t count = second.empty() ? 1 : 2;
    // The strips come right behind the 8 bytes of the header, and the directory after them. Its
    // count includes the two strip entries added below.
    std::string file =
        "MM" + Be(42, 2) + Be(8 + strip.size() + second.size(), 4) + strip + second + Be(tags.size() + 2, 2);
    for (const auto& [tag, value] : tags) file += Be(tag, 2) + Be(4, 2) + Be(1, 4) + Be(value, 4);
    // Offsets and lengths are 16-bit numbers, so that two of them fit into the four bytes of an
    // entry. This limits the strips to less than 64 KB in all. With one strip the count is 1 and
    // the second number is mere filling.
    file += Be(273, 2) + Be(3, 2) + Be(count, 4) + Be(8, 2) + Be(8 + strip.size(), 2);
    return file + Be(279, 2) + Be(3, 2) + Be(count, 4) + Be(strip.size(), 2) + Be(second.size(), 2) + Be(0, 4);
}

// Makes a picture one row high. The rows must bring their filter byte along. The seven zero bytes
// are compression, filter and interlace methods and then the checksum, and no IEND chunk follows.
std::string Png(int width, int bits, int type, const std::string& rows, const std::string& chunks = "") {
    const std::string data = DeflateBuffer(rows, 6);
    return "\x89PNG\r\n\x1A\n" + Be(13, 4) + "IHDR" + Be(static_cast<uint64_t>(width), 4) + Be(1, 4) +
           static_cast<char>(bits) + static_cast<char>(type) + Be(0, 7) + chunks + Be(data.size(), 4) + "IDAT" + data +
           Be(0, 4);
}

std::string Bmp(int headerSize, int bits, const std::string& rows, char compression = 0) {
    // The file header has 14 bytes and the usual picture header 40, so the data starts at 54 and
    // the picture is one pixel by one. With masks, rows must begin with their 12 bytes, and the
    // pixels move to 66.
    std::string file = "BM" + std::string(52, '\0') + rows;
    file[10] = 54;
    file[14] = static_cast<char>(headerSize);
    file[18] = file[22] = 1;
    file[28] = static_cast<char>(bits);
    file[30] = compression;
    if (compression) file[10] += 12;  // the masks come first
    return file;
}

TEST(ImageFileTest, ReadsOddFilesAndRefusesBrokenOnes) {
    // Some expectations worked out: multiplied alpha turns 20 with alpha 51 into 20 * 255 / 51 =
    // 100. The 16-bit difference gives 0x01FF + 0x0101 = 0x0300, so 3, where adding the high bytes
    // alone would give 2. Two-bit grey 0x1B is 0, 1, 2, 3, each times 85. The 16-bit bitmap pixel
    // 0x7C10 has red 31, green 0 and blue 16, and 16 * 255 / 31 rounds to 132.
    const struct {
        const char* what;
        std::string file;
        Bytes pixels, alpha = {};  // no pixels: refused
    } cases[] = {
        {"run lengths with padding", Tiff({{259, 32773}}, "\x80\xFF\x07"), {7, 7}},
        {"three samples without an interpretation", Tiff({{277, 3}}, "\1\2\3\4\5\6"), {1, 2, 3, 4, 5, 6}},
        {"strips of unknown height", Tiff({{257, 3}}, "\1\2\3\4", "\5\6"), {1, 2, 3, 4, 5, 6}},
        {"multiplied alpha", Tiff({{277, 2}, {338, 1}}, "\x14\x33\x09\xFF"), {100, 9}, {51, 255}},
        {"differences of 16 bits", Tiff({{258, 16}, {317, 2}}, "\x01\xFF\x01\x01"), {1, 3}},
        {"floating point", Tiff({{258, 16}, {339, 3}}, "abcd"), {}},
        {"colour differences for two by two pixels",
         Tiff({{262, 6}, {277, 3}}, "\xFF\x01..\x80\x80"),
         {255, 255, 255, 1, 1, 1}},
        {"CIE L*a*b*", Tiff({{262, 8}, {277, 3}}, std::string("\xFF\0\0\x89\x50\x43", 6)), {255, 255, 255, 252, 2, 10}},
        {"L*a*b* of fax machines", Tiff({{262, 10}, {277, 3}}, "\1\2\3\4\5\6"), {}},
        {"a short strip", Tiff({}, "a"), {}},
        {"gigabytes of TIFF", Tiff({{256, 100000}, {257, 100000}, {259, 4}}, "a"), {}},
        {"two bits of grey", Png(4, 2, 0, Be(0x1B, 2)), {0, 85, 170, 255}},
        {"16 bits with alpha", Png(1, 16, 4, Be(0x1234ABCD, 5)), {0x12}, {0xAB}},
        {"an index beyond the palette", Png(1, 8, 3, Be(20, 2), Be(3, 4) + "PLTE\1\2\3" + Be(0, 4)), {1, 2, 3}},
        {"an unknown filter", Png(1, 8, 0, "\5a"), {}},
        {"a short row", Png(2, 8, 0, "\1a"), {}},
        {"five bits a channel", Bmp(40, 16, "\x10\x7C.."), {255, 0, 132}},
        {"colours in other places",
         Bmp(40, 32, std::string("\0\0\0\xFF\0\0\xFF\0\0\xFF\0\0\1\2\3\4", 16), 3),
         {4, 3, 2}},
        {"the oldest bitmap header", Bmp(12, 24, "abcd"), {}},
        {"a JPEG without height", "\xFF\xD8\xFF\xC0" + Be(8, 2) + "\x08" + Be(0, 2) + Be(7, 2) + "\3", {}},
    };
    for (const auto& c : cases) {
        ImageData image;
        ASSERT_EQ(LoadImageMemory(c.file, image), !c.pixels.empty()) << c.what;
        if (c.pixels.empty()) continue;
        EXPECT_EQ(image.pixels, c.pixels) << c.what;
        // Cases that name no alpha expect an empty plane, so an opaque file must not get one
        // filled with 255.
        EXPECT_EQ(image.alpha, c.alpha) << c.what;
    }
}

// As a plotter's scanner writes it: a bit for each row says that it is like the one before.
TEST(ImageFileTest, LargeSheetsAreRead) {
    constexpr uint32_t kWidth = 7016, kHeight = 9933;
    ImageData image;
    // 9933 / 8 + 1 is 1242 bytes, or 9936 bits, just enough for the rows. They unfold to nearly 70
    // million pixels, so a limit on size must not go by the length of the file alone.
    ASSERT_TRUE(
        LoadImageMemory(Tiff({{256, kWidth}, {257, kHeight}, {259, 4}}, std::string(kHeight / 8 + 1, '\xFF')), image));
    EXPECT_EQ(image.pixels.size(), size_t{kWidth} * kHeight);
    EXPECT_EQ(image.pixels.back(), 255);
}

}  // namespace
}  // namespace tavro
