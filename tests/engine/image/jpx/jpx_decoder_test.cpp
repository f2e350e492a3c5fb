/*
 * Decodes stored samples and files assembled in memory with DecodeJpx, then compares the result
 * with a PNG, a second decoding or known values. Box and File wrap one bare codestream in JP2
 * boxes, so that a test can vary the header boxes while the coded picture stays the same. The last
 * tests damage lengths, cut the data or enlarge the stated size, and expect either a usable
 * picture or a refusal.
 */
#include "engine/image/jpx/jpx_decoder.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <numeric>

#include "engine/image/files/image_file.h"
#include "icc_profiles.h"
#include "platform/base/files.h"

namespace tavro {
namespace {

std::string Data(const std::string& name) {
    return *base::ReadWholeFile(std::string(TEST_DATA) + "/" + name);
}

// The length in front counts its own four bytes and the four of the type, so an empty box has
// length 8.
std::string Box(const std::string& type, const std::string& content) {
    return test::Be(content.size() + 8, 4) + type + content;
}

// A codestream of one component with the boxes that say what it means.
std::string File(const std::string& headerBoxes) {
    return Box("jP  ", "\r\n\x87\n") + Box("ftyp", "jp2 ") + Box("jp2h", headerBoxes) +
           Box("jp2c", Data("indices.j2k"));
}

TEST(JpxDecoderTest, LossyPicturesComeClose) {
    ImageData original;
    ASSERT_TRUE(LoadImageFile(TEST_DATA "/picture-rgb.png", original));
    JpxPicture picture;
    ASSERT_TRUE(DecodeJpx(Data("picture-irreversible.jp2"), {}, picture));
    ASSERT_EQ(picture.samples.size(), original.pixels.size());
    for (size_t i = 0; i < picture.samples.size(); ++i) ASSERT_NEAR(picture.samples[i], original.pixels[i], 3) << i;
}

TEST(JpxDecoderTest, LeavesOutResolutions) {
    JpxPicture picture;
    // The value of reduce is a divisor, not a number of halvings. Only even columns of the
    // reference grid remain: from column 1 to 53 these are 2 to 52, which makes 26 and not 27.
    ASSERT_TRUE(DecodeJpx(Data("picture-tiles.jp2"), {.reduce = 2}, picture));
    EXPECT_EQ(picture.fullWidth, 53u);
    EXPECT_EQ(picture.width, 26u);  // the picture starts at an odd place
    EXPECT_EQ(picture.height, 20u);
    ASSERT_TRUE(DecodeJpx(Data("picture-rpcl.jp2"), {.reduce = 100}, picture));
    EXPECT_EQ(picture.width, 14u);  // as small as the file has it
}

TEST(JpxDecoderTest, AppliesPalettes) {
    JpxPicture indices;
    ASSERT_TRUE(DecodeJpx(Data("indices.j2k"), {.keepsIndices = true}, indices));
    // Five entries of three columns with eight bits each, which the format writes as 7. Entry i
    // holds 3i, 3i + 1 and 3i + 2. The explicit lengths 15 and 12 are needed because the strings
    // contain zero bytes.
    const std::string palette =
        Box("pclr", test::Be(5, 2) + "\3\7\7\7" + std::string("\0\1\2\3\4\5\6\7\x08\x09\x0A\x0B\x0C\x0D\x0E", 15));
    // The columns in the order 2, 0, 1.
    const std::string mapping = Box("cmap", std::string("\0\0\1\2\0\0\1\0\0\0\1\1", 12));
    JpxPicture picture;
    ASSERT_TRUE(DecodeJpx(File(palette + mapping), {}, picture));
    ASSERT_EQ(picture.components, 3);
    for (size_t i = 0; i < indices.samples.size(); ++i) {
        // Index 4 selects the entry 12, 13, 14 and has to come out as 14, 12, 13.
        const int first = 3 * indices.samples[i];
        EXPECT_EQ(picture.samples[3 * i], first + 2);
        EXPECT_EQ(picture.samples[3 * i + 1], first);
        EXPECT_EQ(picture.samples[3 * i + 2], first + 1);
    }
}

TEST(JpxDecoderTest, TellsOpacityFromColor) {
    // Two channels out of one component: grey and opacity, in the order opacity, grey.
    const std::string palette = Box("pclr", test::Be(5, 2) + "\2\7\7" + "abcdefghij");
    const std::string mapping = Box("cmap", std::string("\0\0\1\0\0\0\1\1", 8));
    // After the count each channel has its number, its type and what it belongs to. Channel 0 is
    // opacity (1) for the whole picture (0), channel 1 is color (0) number 1.
    const std::string channels = Box("cdef", test::Be(2, 2) + test::Be(0, 2) + test::Be(1, 2) + test::Be(0, 2) +
                                                 test::Be(1, 2) + test::Be(0, 2) + test::Be(1, 2));
    JpxPicture picture;
    ASSERT_TRUE(DecodeJpx(File(palette + mapping + channels), {}, picture));
    EXPECT_EQ(picture.components, 1);
    ASSERT_EQ(picture.alpha.size(), picture.samples.size());
    // Entry 0 is the pair "ab", opacity 97 and grey 98. In all five entries grey is one more than
    // opacity, so swapped channels would fail here.
    for (size_t i = 0; i < picture.alpha.size(); ++i) EXPECT_EQ(picture.alpha[i] + 1, picture.samples[i]);
}

// ASSERT needs a function that returns void, so a failure is only recorded here and the caller
// goes on with what the picture holds.
JpxPicture Decode(const std::string& data, const JpxOptions& options = {}) {
    JpxPicture picture;
    EXPECT_TRUE(DecodeJpx(data, options, picture));
    return picture;
}

// Nothing in the codestream says that the fourth channel is no ink.
TEST(JpxDecoderTest, ChannelsBeyondTheDocumentsColorsAreOpacity) {
    EXPECT_EQ(Decode(Data("four-channels.j2k")).components, 4);
    const JpxPicture picture = Decode(Data("four-channels.j2k"), {.colors = 3});
    EXPECT_TRUE(picture.samples == Decode(Data("picture-rpcl.jp2")).samples);
    ASSERT_EQ(3 * picture.alpha.size(), picture.samples.size());
    // The sample's fourth channel repeats its second color, which shows that the opacity comes
    // from the right channel.
    for (size_t i = 0; i < picture.alpha.size(); ++i) ASSERT_EQ(picture.alpha[i], picture.samples[3 * i + 1]);
}

TEST(JpxDecoderTest, SpreadsColorDifferencesOfHalfTheResolution) {
    const JpxPicture picture = Decode(Data("thinned-colors.j2k"));
    ASSERT_EQ(picture.samples.size(), 3u * 8 * 8);
    constexpr int kColor[] = {200, 60, 20};
    for (size_t i = 0; i < picture.samples.size(); ++i) ASSERT_NEAR(picture.samples[i], kColor[i % 3], 3) << i;
}

TEST(JpxDecoderTest, StopsAtTheLayerLimit) {
    const JpxPicture picture = Decode(Data("picture-changes-region.j2k"), {.layerLimit = 1});
    EXPECT_EQ(std::accumulate(picture.samples.begin(), picture.samples.end(), 0), 641165);  // as another decoder has it
}

TEST(JpxDecoderTest, GetsPastWrongLengths) {
    const std::string whole = Data("picture-tiles.jp2");
    const size_t part = whole.find(std::string("\xFF\x90\0\x0A", 4));
    // A box has its length four bytes before its type. In a tile-part the length follows the
    // marker, the segment size and the tile number, two bytes each, hence the 6.
    for (const size_t length : {whole.find("jp2h") - 4, whole.find("jp2c") - 4, part + 6}) {
        for (const uint64_t wrong : {0u, 30u, 0x7FFFFFFFu}) {
            EXPECT_TRUE(Decode(std::string(whole).replace(length, 4, test::Be(wrong, 4))).samples ==
                        Decode(whole).samples)
                << length << ' ' << wrong;
        }
    }
}

TEST(JpxDecoderTest, ShowsWhatThereIsOfACutFile) {
    const std::string whole = Data("picture-rpcl.jp2");
    const JpxPicture all = Decode(whole), part = Decode(whole.substr(0, whole.size() / 2));
    ASSERT_EQ(part.samples.size(), all.samples.size());
    double error = 0;
    for (size_t i = 0; i < all.samples.size(); ++i) error += std::abs(part.samples[i] - all.samples[i]);
    EXPECT_LT(error / static_cast<double>(all.samples.size()), 20);  // blurred; plain grey would be over 70
}

// A blank scan takes next to no data. Such a size is believed when the document names it too.
TEST(JpxDecoderTest, LargePicturesNeedDataOrAWitness) {
    std::string data = Data("indices.j2k");
    // In a bare codestream these offsets hold the width and height of the picture, then those of a
    // tile.
    for (const size_t at : {8u, 12u, 24u, 28u}) data.replace(at, 4, test::Be(4000, 4));
    JpxPicture picture;
    EXPECT_FALSE(DecodeJpx(data, {}, picture));
    // The witness gives the full 4000 by 4000 pixels, although only a quarter of them is decoded.
    EXPECT_EQ(Decode(data, {.reduce = 2, .pixels = 4000 * 4000}).width, 2000u);
}

}  // namespace
}  // namespace tavro
