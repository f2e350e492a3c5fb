/*
 * Checks the JPEG decoder with pictures that libjpeg encodes in memory. Encode makes one colour
 * above another, a test may then damage the bytes, and Pixel and ExpectNear compare single points
 * of the decoded picture. This covers the colour layouts, decoding at a reduced size, cut or
 * damaged data, excessive sizes and headers that contradict the data.
 */
#include "platform/base/jpeg.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <string>

#include <jpeglib.h>

namespace {

using namespace base;

constexpr int kWidth = 64, kHeight = 48;

// A picture of one colour above another.
std::string Encode(J_COLOR_SPACE given, J_COLOR_SPACE stored, std::vector<int> top, std::vector<int> bottom,
                   const std::function<void(jpeg_compress_struct&)>& options = {}) {
    jpeg_compress_struct info{};
    jpeg_error_mgr errors{};
    // The standard handler ends the process on a fatal error, so a mistake in the encoder's
    // settings stops the whole test program.
    info.err = jpeg_std_error(&errors);
    jpeg_create_compress(&info);
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
    // libjpeg allocates the buffer itself. Pointer and size are final only after
    // jpeg_finish_compress, and the caller has to free the memory.
    jpeg_mem_dest(&info, &bytes, &size);
    info.image_width = kWidth;
    info.image_height = kHeight;
    info.input_components = static_cast<int>(top.size());
    info.in_color_space = given;
    // The defaults depend on in_color_space, so that is set first. They would also overwrite the
    // calls below, and the options come last to have the final word before the start.
    jpeg_set_defaults(&info);
    jpeg_set_colorspace(&info, stored);
    jpeg_set_quality(&info, 95, TRUE);
    if (options) options(info);
    jpeg_start_compress(&info, TRUE);
    for (int y = 0; y < kHeight; ++y) {
        std::vector<JSAMPLE> row;
        for (int x = 0; x < kWidth; ++x) {
            // Rows 0 to 23 get the top colour, rows 24 to 47 the bottom one.
            for (int value : y < kHeight / 2 ? top : bottom) row.push_back(static_cast<JSAMPLE>(value));
        }
        JSAMPROW pointer = row.data();
        jpeg_write_scanlines(&info, &pointer, 1);
    }
    jpeg_finish_compress(&info);
    std::string result(reinterpret_cast<char*>(bytes), size);
    jpeg_destroy_compress(&info);
    free(bytes);
    return result;
}

std::vector<int> Pixel(const JpegPicture& picture, uint32_t x, uint32_t y) {
    const auto components = static_cast<size_t>(picture.components);
    // Samples lie row by row without padding. In an RGB picture 64 wide, the pixel (10, 4) begins
    // at (4 * 64 + 10) * 3 = 798.
    const uint8_t* at = picture.samples.data() + (size_t{y} * picture.width + x) * components;
    return {at, at + components};
}

void ExpectNear(const std::vector<int>& found, const std::vector<int>& wanted, const char* what) {
    ASSERT_EQ(found.size(), wanted.size()) << what;
    // JPEG loses a little even at quality 95, so values may be off by up to 4.
    for (size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], wanted[i], 4) << what << ", component " << i;
}

TEST(Jpeg, DecodesEveryColourLayout) {
    // Without this marker the file does not say how its colours were transformed, and the decoder
    // has to go by the parameter or by its own rules.
    auto noAdobe = [](jpeg_compress_struct& info) { info.write_Adobe_marker = FALSE; };
    auto progressive = [](jpeg_compress_struct& info) { jpeg_simple_progression(&info); };
    // A marker in the file outranks the transform of the row: "RGB by its marker" passes 1 and
    // still has to come out untouched. The inverted CMYK rows use 255 for no black, so their first
    // three values are already the RGB ones. In the plain row 0 means no black, and 255 - 200 = 55
    // gives the red.
    const struct {
        const char* what;
        std::string data;
        int transform;
        std::vector<int> native, rgb;
    } rows[] = {
        {"grey", Encode(JCS_GRAYSCALE, JCS_GRAYSCALE, {90}, {0}), -1, {90}, {90, 90, 90}},
        {"YCbCr", Encode(JCS_RGB, JCS_YCbCr, {200, 40, 90}, {0, 0, 0}), -1, {200, 40, 90}, {200, 40, 90}},
        {"progressive",
         Encode(JCS_RGB, JCS_YCbCr, {200, 40, 90}, {0, 0, 0}, progressive),
         -1,
         {200, 40, 90},
         {200, 40, 90}},
        {"RGB by its marker", Encode(JCS_RGB, JCS_RGB, {200, 40, 90}, {0, 0, 0}), 1, {200, 40, 90}, {200, 40, 90}},
        {"RGB by the parameter",
         Encode(JCS_RGB, JCS_RGB, {200, 40, 90}, {0, 0, 0}, noAdobe),
         0,
         {200, 40, 90},
         {200, 40, 90}},
        {"inverted CMYK",
         Encode(JCS_CMYK, JCS_CMYK, {200, 40, 90, 255}, {0, 0, 0, 0}),
         -1,
         {200, 40, 90, 255},
         {200, 40, 90}},
        {"inverted YCCK",
         Encode(JCS_CMYK, JCS_YCCK, {200, 40, 90, 255}, {0, 0, 0, 0}),
         -1,
         {200, 40, 90, 255},
         {200, 40, 90}},
        {"plain CMYK",
         Encode(JCS_CMYK, JCS_CMYK, {200, 40, 90, 0}, {0, 0, 0, 0}, noAdobe),
         -1,
         {200, 40, 90, 0},
         {55, 215, 165}},
    };
    for (const auto& row : rows) {
        JpegPicture picture;
        // The line break in front has to be skipped on the way to the start of the picture.
        ASSERT_TRUE(DecodeJpeg("\r\n" + row.data, JpegColours::Native, picture, {row.transform})) << row.what;
        EXPECT_EQ(picture.width, uint32_t{kWidth});
        EXPECT_EQ(picture.height, uint32_t{kHeight});
        ExpectNear(Pixel(picture, 10, 4), row.native, row.what);
        ASSERT_TRUE(DecodeJpeg(row.data, JpegColours::Rgb, picture, {row.transform})) << row.what;
        ExpectNear(Pixel(picture, 10, 4), row.rgb, row.what);
        // At a quarter of the size the width is 64 / 4 = 16, and the pixel (10, 4) moves to (2,
        // 1).
        ASSERT_TRUE(DecodeJpeg(row.data, JpegColours::Rgb, picture, {row.transform, 4})) << row.what;
        EXPECT_EQ(picture.width, uint32_t{kWidth} / 4);
        ExpectNear(Pixel(picture, 2, 1), row.rgb, row.what);
    }
}

TEST(Jpeg, DamageKeepsWhatCameBefore) {
    // A restart marker behind each row of blocks gives the decoder places where it can pick up
    // again after damage.
    const std::string whole = Encode(JCS_RGB, JCS_YCbCr, {200, 40, 90}, {10, 250, 30},
                                     [](jpeg_compress_struct& info) { info.restart_in_rows = 1; });
    const size_t scan = whole.find("\xFF\xDA");
    JpegPicture picture;
    // Cuts the data halfway between the start of the scan and the end. Decoding still has to
    // succeed and keep the upper rows.
    ASSERT_TRUE(DecodeJpeg(std::string_view(whole).substr(0, (scan + whole.size()) / 2), JpegColours::Rgb, picture));
    ExpectNear(Pixel(picture, 10, 4), {200, 40, 90}, "before the end");

    std::string damaged = whole;
    const size_t restart = damaged.find("\xFF\xD0");
    ASSERT_NE(restart, std::string::npos);
    // Takes out the first restart marker and the four bytes before it, so the first row of blocks
    // runs into the second. Pixel row 44 lies behind the next marker and has to be right again.
    damaged.erase(restart - 4, 6);
    ASSERT_TRUE(DecodeJpeg(damaged, JpegColours::Rgb, picture));
    ExpectNear(Pixel(picture, 10, 4), {200, 40, 90}, "before the damage");
    ExpectNear(Pixel(picture, 10, kHeight - 4), {10, 250, 30}, "behind the next restart marker");

    // Cuts at every seventh length, through headers and tables too. Either result will do, as long
    // as the decoder comes back.
    for (size_t size = 0; size < whole.size(); size += 7) {
        DecodeJpeg(std::string_view(whole).substr(0, size), JpegColours::Native, picture);
    }
    EXPECT_FALSE(DecodeJpeg("no picture at all", JpegColours::Rgb, picture));
    EXPECT_FALSE(DecodeJpeg("", JpegColours::Rgb, picture));
}

TEST(Jpeg, AHugeClaimIsRefused) {
    std::string data = Encode(JCS_GRAYSCALE, JCS_GRAYSCALE, {90}, {0});
    const size_t frame = data.find("\xFF\xC0");
    // Height and width stand five bytes behind the start of the frame marker, two bytes each.
    // 0xFDE8 makes both 65000, over four billion pixels claimed by a tiny file.
    data.replace(frame + 5, 4, "\xFD\xE8\xFD\xE8");
    JpegPicture picture;
    EXPECT_FALSE(DecodeJpeg(data, JpegColours::Native, picture));
}

TEST(Jpeg, RepairsWhatWritersGetWrong) {
    const std::string whole = Encode(JCS_RGB, JCS_YCbCr, {200, 40, 90}, {10, 250, 30});
    const std::string progressive = Encode(JCS_RGB, JCS_YCbCr, {200, 40, 90}, {10, 250, 30},
                                           [](jpeg_compress_struct& info) { jpeg_simple_progression(&info); });
    const size_t frame = whole.find("\xFF\xC0"), scan = whole.find("\xFF\xDA");
    // Works on a copy and overwrites bytes in place, so offsets found in the original stay true.
    const auto with = [](std::string data, size_t at, std::initializer_list<int> bytes) {
        for (const int byte : bytes) data[at++] = static_cast<char>(byte);
        return data;
    };
    // Turns the end marker FF D9 into FF DC, which states the number of lines behind the scan:
    // length 4, height 0x30 = 48, then a new end marker. The size 6 is given because the literal
    // contains zero bytes.
    const std::string counted = with(whole, whole.size() - 1, {0xDC}) + std::string("\0\4\0\x30\xFF\xD9", 6);
    // Each row breaks one thing. The bytes 3, 0 claim 768 rows, and statedHeight is what the
    // document says, used only where the file itself gives no believable height: the true picture
    // of 48 rows ignores the 20. At frame + 18 stands the table number of the third component, and
    // 3 is never defined. The broken last scan starts at coefficient 80, though a block ends at
    // 63.
    const struct {
        const char* what;
        std::string data;
        uint32_t statedHeight = 0;
    } rows[] = {
        {"the height only behind the scan", with(counted, frame + 5, {0, 0})},
        {"a wrong height, put right behind the scan", with(counted, frame + 5, {3, 0}), 50},
        {"no height", with(whole, frame + 5, {0, 0}), kHeight},
        {"an impossible height", with(whole, frame + 5, {255, 255}), kHeight},
        {"more rows than data", with(whole, frame + 5, {3, 0}), kHeight},
        {"a true height that the document denies", whole, 20},
        {"no start", whole.substr(2)},
        {"two starts", "\xFF\xD8" + whole},
        {"unknown markers", std::string(whole).insert(frame, "\xFF\x02\xFF\xF3..")},
        {"a length that swallows the tables", with(whole, 4, {0, 64})},
        {"a wrong length of tables", with(whole, whole.find("\xFF\xC4") + 2, {0, 16})},
        {"a scan of an unknown component", with(whole, scan + 5, {7})},
        {"a table that is not there", with(whole, frame + 18, {3})},
        {"a broken last scan", with(progressive, progressive.rfind("\xFF\xDA") + 7, {0x50, 2})},
    };
    for (const auto& row : rows) {
        JpegPicture picture;
        ASSERT_TRUE(DecodeJpeg(row.data, JpegColours::Rgb, picture, {.height = row.statedHeight})) << row.what;
        // Whatever was broken, all 48 rows have to be there, and row 44 shows that the data was
        // decoded down to the bottom colour.
        ASSERT_EQ(picture.height, uint32_t{kHeight}) << row.what;
        ExpectNear(Pixel(picture, 10, kHeight - 4), {10, 250, 30}, row.what);
    }
}

}  // namespace
