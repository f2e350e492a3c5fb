#include "engine/image/image_decoder.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/cos/filters.h"
#include "pdf_objects.h"
#include "platform/base/files.h"

namespace tavro {
namespace {

using Bytes = std::vector<uint8_t>;

std::shared_ptr<const Picture> Decode(const std::string& dictionary, const std::string& data,
                                      const PictureOptions& options = {}) {
    return DecodeImageXObject(ObjectSource(), test::Stream(dictionary, data), nullptr, options);
}

TEST(ImageDecoderTest, DecodesSamples) {
    const struct {
        const char* dictionary;
        std::string data;
        Bytes samples;
    } cases[] = {
        {"<</Width 3/Height 2/BitsPerComponent 1/ColorSpace/DeviceGray>>", "\xA0\x40", {255, 0, 255, 0, 255, 0}},
        {"<</Width 3/Height 1/BitsPerComponent 1/ColorSpace/DeviceGray/Decode[1 0]>>", "\xA0", {0, 255, 0}},
        {"<</Width 2/Height 1/BitsPerComponent 4/ColorSpace/DeviceGray>>", "\x7F", {119, 255}},
        {"<</Width 1/Height 1/BitsPerComponent 16/ColorSpace/DeviceRGB>>", "\xFF\xFF\x01\x01\x80\x7F", {255, 1, 128}},
        {"<</Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceCMYK>>", std::string("\xFF\0\0\0", 4), {0, 255, 255}},
        {"<</Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceCMYK/Decode[1 0 1 0 1 0 1 0]>>",
         "\xFF\xFF\xFF\xFF",
         {255, 255, 255}},
        {"<</Width 4/Height 1/BitsPerComponent 2/ColorSpace[/Indexed/DeviceRGB 2<010203 040506 070809>]>>",
         "\x1B",
         {1, 2, 3, 4, 5, 6, 7, 8, 9, 7, 8, 9}},
        {"<</Width 2/Height 1/BitsPerComponent 8/ColorSpace[/Separation/Spot/DeviceRGB<</FunctionType 2/N 1/C0[1 1 1]"
         "/C1[1 0 0]>>]>>",
         std::string("\0\xFF", 2),
         {255, 255, 255, 255, 0, 0}},
        {"<</Width 3/Height 1/ImageMask true>>", "\x40", {255, 0, 255}},
        {"<</Width 3/Height 1/ImageMask true/Decode[1 0]>>", "\x40", {0, 255, 0}},
        // The data ends in the second row: samples that are not there are 0, and stencils do not paint them.
        {"<</Width 2/Height 3/BitsPerComponent 8/ColorSpace/DeviceGray/Decode[1 0]>>",
         "\x10\x20\x30",
         {0xEF, 0xDF, 0xCF, 255, 255, 255}},
        {"<</Width 2/Height 2/ImageMask true>>", std::string("\0", 1), {255, 255, 0, 0}},
        {"<</Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray/Filter[/AHx/LZW]>>", "800A04>", {0x28}},
    };
    for (const auto& c : cases) {
        const auto picture = Decode(c.dictionary, c.data);
        ASSERT_TRUE(picture) << c.dictionary;
        EXPECT_EQ(picture->color.samples, c.samples) << c.dictionary;
        EXPECT_TRUE(picture->alpha.IsEmpty()) << c.dictionary;
    }
}

TEST(ImageDecoderTest, RefusesWhatIsNoPicture) {
    EXPECT_FALSE(Decode("<</Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray>>", ""));
    EXPECT_FALSE(Decode("<</Height 1/BitsPerComponent 8/ColorSpace/DeviceGray>>", "abc"));
    EXPECT_FALSE(Decode("<</Width 1/Height 1/BitsPerComponent 7/ColorSpace/DeviceGray>>", "abc"));
    EXPECT_FALSE(Decode("<</Width 2000000000/Height 2000000000/BitsPerComponent 8/ColorSpace/DeviceGray>>", "abc"));
    EXPECT_FALSE(Decode("<</Width 1/Height 1/Filter/DCTDecode>>", "abc"));
}

std::shared_ptr<const Picture> DecodeWithMask(const char* key, const IPtr<IPdfObj>& mask) {
    const IPtr<IPdfStreamObj> image =
        test::Stream("<</Width 2/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray>>", "\x64\x96");
    image->Set(key, mask);
    return DecodeImageXObject(ObjectSource(), image, nullptr);
}

TEST(ImageDecoderTest, AppliesMasks) {
    const auto soft = DecodeWithMask(
        "SMask",
        test::Stream("<</Width 2/Height 2/BitsPerComponent 8/ColorSpace/DeviceGray/Decode[1 0]>>", "\x01\x02\x03\x04"));
    EXPECT_EQ(soft->alpha.height, 2u);  // a mask has a size of its own
    EXPECT_EQ(soft->alpha.samples, (Bytes{254, 253, 252, 251}));

    const auto explicitMask = DecodeWithMask("Mask", test::Stream("<</Width 2/Height 1/ImageMask true>>", "\x40"));
    EXPECT_EQ(explicitMask->alpha.samples, (Bytes{255, 0}));

    const auto colorKey = DecodeWithMask("Mask", test::Parse("[100 120]"));
    EXPECT_EQ(colorKey->alpha.samples, (Bytes{0, 255}));
    EXPECT_EQ(colorKey->color.samples, (Bytes{100, 150}));

    // 100 is a mixture of 200 and a black matte, half and half.
    const auto matte = DecodeWithMask(
        "SMask", test::Stream("<</Width 2/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray/Matte[0]>>", "\x80\xFF"));
    EXPECT_NEAR(matte->color.samples[0], 200, 1);
    EXPECT_EQ(matte->color.samples[1], 150);
}

TEST(ImageDecoderTest, GivesSmallerPicturesWhenThatIsEnough) {
    std::string data;
    for (int i = 0; i < 64; ++i) data += static_cast<char>(i % 8 < 4 ? 40 : 80 + i / 32 * 100);
    const auto picture = Decode("<</Width 8/Height 8/BitsPerComponent 8/ColorSpace/DeviceGray>>", data,
                                {.wantedWidth = 2, .wantedHeight = 2});
    EXPECT_EQ(picture->width, 8u);
    EXPECT_EQ(picture->color.width, 2u);
    EXPECT_EQ(picture->color.samples, (Bytes{40, 80, 40, 180}));
}

TEST(ImageDecoderTest, ReadsJpxImages) {
    const std::string data = *base::ReadWholeFile(TEST_DATA "/indices.j2k");
    const auto indexed = Decode(
        "<</Width 53/Height 41/ColorSpace[/Indexed/DeviceRGB 4<000000 111111 222222 333333 444444>]/Filter/JPXDecode>>",
        data);
    const auto plain = Decode("<</Width 53/Height 41/Filter/JPXDecode>>", data);
    ASSERT_TRUE(indexed && plain);
    ASSERT_EQ(plain->color.samples.size(), indexed->color.samples.size());
    for (size_t i = 0; i < plain->color.samples.size(); ++i) {
        EXPECT_EQ(indexed->color.samples[i], 0x11 * plain->color.samples[i]);
    }
}

TEST(ImageDecoderTest, UnderstandsInlineImages) {
    const IPtr<IPdfStreamObj> image =
        InlineImageToXObject(AsDict(test::Parse("<</W 2/H 1/BPC 8/CS/RGB/F/AHx/D[1 0 1 0 1 0]>>")), "FF00FF 0000FE>");
    EXPECT_EQ(DecodeImageXObject(ObjectSource(), image, nullptr)->color.samples, (Bytes{0, 255, 0, 255, 255, 1}));
}

}  // namespace
}  // namespace tavro
