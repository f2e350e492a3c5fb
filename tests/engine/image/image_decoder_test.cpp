/*
 * Checks what DecodeImageXObject makes of image dictionaries and their data: samples of several
 * depths and colour spaces, masks, reduced sizes, JPEG, JPX, fax and deflated data. A test writes
 * the dictionary as PDF text, joins it with raw bytes to a stream, decodes that, and compares the
 * colour and alpha rasters exactly or within a small tolerance. Expected values are spelled out,
 * computed from the formula that made the input, or taken from a second way through the decoder.
 */
#include "engine/image/image_decoder.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/cos/filters.h"
#include "pdf_objects.h"
#include "platform/base/files.h"
#include "platform/base/jpeg.h"

namespace tavro {
namespace {

using Bytes = std::vector<uint8_t>;

std::shared_ptr<const Picture> Decode(const std::string& dictionary, const std::string& data,
                                      const PictureOptions& options = {}) {
    return DecodeImageXObject(ObjectSource(), test::Stream(dictionary, data), nullptr, options);
}

TEST(ImageDecoderTest, DecodesSamples) {
    // Rows start on whole bytes: A0 40 with 3 pixels of one bit is 101 and 010. Smaller depths are
    // stretched to 0..255, so the 4-bit 7 becomes 7 * 17 = 119. In the indexed case 1B holds 0, 1,
    // 2, 3, and the 3 lies beyond the last entry and takes the colour of entry 2. A stencil's 0
    // bits paint, which gives 255. The LZW bytes hold the 9-bit codes 256 (clear) and 40 and stop
    // without an end code.
    const struct {
        const char* dictionary;
        // Data with zero bytes is given with its length, as a plain literal would end at the first
        // zero.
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
        // Stencils too deliver their coverage in color and leave alpha empty.
        EXPECT_TRUE(picture->alpha.IsEmpty()) << c.dictionary;
    }
}

TEST(ImageDecoderTest, RefusesWhatIsNoPicture) {
    // No data at all is refused, while data that merely ends early is filled up, as the table
    // above shows.
    EXPECT_FALSE(Decode("<</Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray>>", ""));
    EXPECT_FALSE(Decode("<</Height 1/BitsPerComponent 8/ColorSpace/DeviceGray>>", "abc"));
    EXPECT_FALSE(Decode("<</Width 1/Height 1/BitsPerComponent 7/ColorSpace/DeviceGray>>", "abc"));
    // The product, 4 * 10^18, does not fit in 32 bits.
    EXPECT_FALSE(Decode("<</Width 2000000000/Height 2000000000/BitsPerComponent 8/ColorSpace/DeviceGray>>", "abc"));
    EXPECT_FALSE(Decode("<</Width 1/Height 1/Filter/DCTDecode>>", "abc"));
}

// The picture under the mask has the two samples 100 and 150. The mask is set as a key of the
// finished stream, so it can be a stream itself or, for colour keys, an array.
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

    // 40 starts with the bits 01: a 0 lets the picture show and a 1 hides it.
    const auto explicitMask = DecodeWithMask("Mask", test::Stream("<</Width 2/Height 1/ImageMask true>>", "\x40"));
    EXPECT_EQ(explicitMask->alpha.samples, (Bytes{255, 0}));

    const auto colored =
        DecodeWithMask("SMask", test::Stream("<</Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceRGB>>", "ddd"));
    EXPECT_EQ(colored->alpha.samples, Bytes{100});

    // The sample counts as it is: 100 does not pass through the calibrated space to become another
    // grey.
    const auto calibrated = DecodeWithMask(
        "SMask", test::Stream("<</Width 1/Height 1/BitsPerComponent 8/ColorSpace[/CalGray<</Gamma 1>>]>>", "d"));
    EXPECT_EQ(calibrated->alpha.samples, Bytes{100});

    // 100 lies in the range from 100 to 120 and vanishes, 150 does not; the colours themselves
    // stay.
    const auto colorKey = DecodeWithMask("Mask", test::Parse("[100 120]"));
    EXPECT_EQ(colorKey->alpha.samples, (Bytes{0, 255}));
    EXPECT_EQ(colorKey->color.samples, (Bytes{100, 150}));

    // 100 is a mixture of 200 and a black matte, half and half.
    const auto matte = DecodeWithMask(
        "SMask", test::Stream("<</Width 2/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray/Matte[0]>>", "\x80\xFF"));
    // The mask's 0x80 is 128, and 100 * 255 / 128 is 199.2, hence the tolerance. Full opacity
    // leaves 150 alone.
    EXPECT_NEAR(matte->color.samples[0], 200, 1);
    EXPECT_EQ(matte->color.samples[1], 150);
}

TEST(ImageDecoderTest, GivesSmallerPicturesWhenThatIsEnough) {
    std::string data;
    // The left half is 40; the right half is 80 in the upper four rows and 180 in the lower four.
    // Each of the 2 x 2 wanted pixels covers one flat block of 4 x 4, so its mean is exact.
    for (int i = 0; i < 64; ++i) data += static_cast<char>(i % 8 < 4 ? 40 : 80 + i / 32 * 100);
    const auto picture = Decode("<</Width 8/Height 8/BitsPerComponent 8/ColorSpace/DeviceGray>>", data,
                                {.wantedWidth = 2, .wantedHeight = 2});
    // The picture still tells its full size; just the raster shrinks.
    EXPECT_EQ(picture->width, 8u);
    EXPECT_EQ(picture->color.width, 2u);
    EXPECT_EQ(picture->color.samples, (Bytes{40, 80, 40, 180}));
}

TEST(ImageDecoderTest, ReadsJpxImages) {
    const std::string data = *base::ReadWholeFile(TEST_DATA "/indices.j2k");
    // Entry n of the palette is n * 0x11 in all channels, so the indexed picture has to be 17
    // times the plain one, sample by sample. The equal sizes asserted below keep the loop inside
    // both.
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
    // F and Filter contradict each other here; the data is hex, so the short key has to win. D
    // turns the samples round: FF 00 FF 00 00 FE becomes 0 255 0 255 255 1.
    const IPtr<IPdfStreamObj> image = InlineImageToXObject(
        AsDict(test::Parse("<</W 2/H 1/BPC 8/CS/RGB/F/AHx/Filter/ASCII85Decode/D[1 0 1 0 1 0]>>")), "FF00FF 0000FE>");
    EXPECT_EQ(DecodeImageXObject(ObjectSource(), image, nullptr)->color.samples, (Bytes{0, 255, 0, 255, 255, 1}));
}

TEST(ImageDecoderTest, ReducedPixelsAreMeansOfTheirPlace) {
    constexpr uint32_t kWidth = 601, kHeight = 803;
    for (const uint32_t channels : {1u, 3u}) {
        std::string data;
        for (uint32_t i = 0; i < kWidth * kHeight * channels; ++i) {
            const uint32_t x = i / channels % kWidth, y = i / channels / kWidth;
            // The largest value is 600 / 5 + 802 / 8 + 20 = 240, so a byte can hold it.
            data += static_cast<char>(x / 5 + y / 8 + 10 * (i % channels));
        }
        for (const uint32_t reduction : {2u, 3u, 4u, 16u, 301u}) {
            const PictureOptions wanted{(kWidth + reduction - 1) / reduction, (kHeight + reduction - 1) / reduction};
            // Without a ColorSpace the number of channels can only follow from the length of the
            // data, the one thing that differs between one channel and three.
            const auto picture = Decode("<</Width 601/Height 803/BitsPerComponent 8>>", data, wanted);
            const Raster& color = picture->color;
            ASSERT_EQ(color.width, wanted.wantedWidth);
            ASSERT_EQ(color.height, wanted.wantedHeight);
            for (uint32_t i = 0; i < color.samples.size(); ++i) {
                const double x = (i / channels % color.width + 0.5) * kWidth / color.width;
                const double y = (i / channels / color.width + 0.5) * kHeight / color.height;
                // The input's whole-number divisions and the half pixel between index and centre
                // lower the mean by about 0.5 for x and 0.5 for y, which is the 1 taken off here.
                ASSERT_NEAR(color.samples[i], x / 5 + y / 8 + 10 * (i % channels) - 1, 2) << reduction << ' ' << i;
            }
        }
    }
}

// Large deflated pictures take a way of their own, in batches of rows.
TEST(ImageDecoderTest, DeflatedPicturesAgreeWithTheGeneralFilters) {
    std::string rows;
    // Rows of 901 bytes: a PNG filter type from 0 to 4, then 900 bytes for 300 pixels of three
    // channels. i * i wraps round, which unsigned numbers allow.
    for (uint32_t i = 0; i < 901 * 700; ++i) rows += static_cast<char>(i % 901 == 0 ? i / 901 % 5 : i * i >> 9);
    const std::string whole = DeflateBuffer(rows, 2);
    const std::string header = "<</Width 300/Height 700/BitsPerComponent 8/ColorSpace/DeviceRGB";
    // Columns 900 with one colour makes the same rows as 300 with three. Columns 1801 makes
    // predictor rows of 1802 bytes, two of the data's rows, so predictor and picture rows no
    // longer coincide. With null or the TIFF predictor 2 the filter bytes count as samples.
    for (const std::string parameters :
         {"null", "<</Predictor 15/Colors 3/Columns 300>>", "[<</Predictor 2/Colors 3/Columns 300>>]",
          "<</Predictor 12/Columns 900>>", "<</Predictor 15/Columns 1801>>"}) {
        // The shorter data breaks off inside the deflate stream, and both ways have to make the
        // same picture of what is left.
        for (const std::string& data : {whole, whole.substr(0, whole.size() * 2 / 3)}) {
            const auto image = test::Stream(header + "/Filter[/FlateDecode]/DecodeParms " + parameters + ">>", data);
            const auto picture = DecodeImageXObject(ObjectSource(), image, nullptr);
            ASSERT_TRUE(picture) << parameters;
            EXPECT_TRUE(picture->color.samples ==
                        Decode(header + ">>", ObjectSource().GetDecodedStream(image))->color.samples)
                << parameters;
        }
    }
}

TEST(ImageDecoderTest, FaxParametersAndDecodeWorkTogether) {
    const std::string fax = *base::ReadWholeFile(TEST_DATA "/group4.fax");
    const std::string bits = InflateBuffer(*base::ReadWholeFile(TEST_DATA "/fax.bits.zz"));
    ObjectTable table;
    // These become the objects 1, 2 and 3 that the dictionaries below refer to.
    for (const char* value : {"2000", "-1", "true"}) table.Append(test::Parse(value));
    // BlackIs1 and Decode[1 0] each swap black and white, so together they cancel. As a stencil
    // the fax paints its black pixels.
    const struct {
        const char *entries, *parameters;
        uint8_t black;
    } cases[] = {
        {"", "", 0}, {"", "/BlackIs1 3 0 R", 255}, {"/Decode[1 0]", "/BlackIs1 true", 0}, {"/ImageMask true", "", 255}};
    for (const auto& c : cases) {
        // Narrower than the fax, and with numbers that stand elsewhere.
        const std::string dictionary = std::string("<</Width 1 0 R/Height 136/ColorSpace/DeviceGray") + c.entries +
                                       "/Filter[/CCITTFaxDecode]/DecodeParms[<</K 2 0 R/Columns 2700" + c.parameters +
                                       ">>]>>";
        const auto picture = DecodeImageXObject(ObjectSource(&table), test::Stream(dictionary, fax), nullptr);
        ASSERT_TRUE(picture && picture->color.samples.size() == 2000 * 136) << dictionary;
        for (size_t i = 0; i < picture->color.samples.size(); ++i) {
            // A row of the expected bits is 338 bytes, 2700 pixels rounded up, and a 1 is black.
            // Just the first 2000 columns are compared.
            const bool isBlack = bits[i / 2000 * 338 + i % 2000 / 8] >> (7 - i % 8) & 1;
            ASSERT_EQ(picture->color.samples[i], isBlack ? c.black : 255 - c.black) << dictionary << i;
        }
    }
}

TEST(ImageDecoderTest, AJpegKnowsItsSizeAndColorsBetterThanItsDictionary) {
    const Bytes row(3 * 24, 200);
    std::string jpeg;
    ASSERT_TRUE(base::EncodeJpeg(
        {24, 16}, [&](uint32_t) { return row.data(); },
        [&](const void* data, size_t size) {
            jpeg.append(static_cast<const char*>(data), size);
            return true;
        }));
    // The dictionary claims 10 x 10 in grey, yet 24 x 16 in RGB has to come out. Decode still
    // counts, and its single pair serves all three channels: 255 - 200 = 55.
    const auto picture = Decode("<</Width 10/Height 10/ColorSpace/DeviceGray/Decode[1 0]/Filter/DCTDecode>>", jpeg);
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->color.samples, Bytes(3 * 24 * 16, 55));
}

TEST(ImageDecoderTest, TakesOpacityOutOfJpxDataOnlyWhenAsked) {
    const std::string data = *base::ReadWholeFile(TEST_DATA "/four-channels.j2k");
    const std::string header = "<</Width 53/Height 41/ColorSpace/DeviceRGB/Filter/JPXDecode";
    // The two dictionaries differ only in SMaskInData. Without it alpha stays empty; with 1 there
    // is one opacity value for each pixel.
    const auto opaque = Decode(header + ">>", data), masked = Decode(header + "/SMaskInData 1>>", data);
    EXPECT_EQ(Bytes(opaque->color.Row(0), opaque->color.Row(0) + 3), (Bytes{200, 0, 0}));
    EXPECT_TRUE(opaque->alpha.IsEmpty());
    EXPECT_EQ(masked->alpha.samples.size(), 53u * 41);
}

}  // namespace
}  // namespace tavro
