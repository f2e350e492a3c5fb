/*
 * Checks the conversion of colours to RGB, for the colour spaces of PDF and for ICC profiles.
 * Colour spaces are written as PDF text, parsed and loaded through ColorSpace::Load; profiles are
 * built in memory and go to NewIccTransform or into an ICCBased array. Single colours and rows of
 * bytes take different ways through the code, so several tests compare the two. Others feed in
 * broken numbers, cut profiles and names that lead nowhere.
 */
#include "engine/image/color/color_space.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "engine/image/color/color_space_kinds.h"
#include "engine/image/color/icc_profile.h"
#include "icc_profiles.h"
#include "pdf_objects.h"

namespace tavro {

// Lets GoogleTest print a colour in a failure message. It finds the function through the namespace
// of Rgb, so this must stay outside the unnamed namespace. The plus signs turn the channels into
// ints, which print as numbers and not as characters.
void PrintTo(const Rgb& color, std::ostream* out) {
    *out << +color.r << ' ' << +color.g << ' ' << +color.b;
}

namespace {

using Kind = ColorSpace::Kind;

// The ObjectSource has no document behind it, so the text must hold its objects directly, without
// references.
std::shared_ptr<const ColorSpace> Load(const std::string& text, const std::string& resources = "<<>>") {
    return ColorSpace::Load(ObjectSource(), test::Parse(text), AsDict(test::Parse(resources)));
}

bool IsNear(Rgb a, Rgb b, int tolerance) {
    return std::abs(a.r - b.r) <= tolerance && std::abs(a.g - b.g) <= tolerance && std::abs(a.b - b.b) <= tolerance;
}

TEST(ColorSpaceTest, ConvertsColors) {
    // Goes in a straight line from white at 0 to blue at 1, so an ink of 0.5 gives 0.5, 0.5, 1, or
    // 128, 128, 255.
    const std::string invert = "<</FunctionType 2/Domain[0 1]/C0[1 1 1]/C1[0 0 1]/N 1>>";
    // For CMYK each channel is (1 - ink) * (1 - black): 0.2 with 0.5 black gives 0.4, or 102. An
    // index is rounded and held within the table, so 0.9 and 9 both end at entry 1. Components out
    // of range are clamped, and a Lab white point of 96.42 100 82.49 works like one that is a
    // hundred times smaller.
    const struct {
        std::string space;
        std::vector<double> color;
        Rgb rgb;
    } cases[] = {
        {"/DeviceGray", {0.5}, {128, 128, 128}},
        {"/G", {1.2}, {255, 255, 255}},
        {"/DeviceRGB", {1, 0.5, -1}, {255, 128, 0}},
        {"/DeviceCMYK", {0, 0, 0, 1}, {0, 0, 0}},
        {"/DeviceCMYK", {0.2, 0.4, 0.6, 0.5}, {102, 76, 51}},
        {"[/CalGray<</WhitePoint[0.95 1 1.09]>>]", {0.2140}, {127, 127, 127}},  // linear light
        {"[/CalRGB<</WhitePoint[0.9505 1 1.089]/Gamma[2.2 2.2 2.2]/Matrix[0.4124 0.2126 0.0193 0.3576 0.7152 0.1192 "
         "0.1805 0.0722 0.9505]>>]",
         {1, 0.5, 0},
         {255, 128, 0}},
        {"[/Lab<</WhitePoint[0.9642 1 0.8249]>>]", {100, 0, 0}, {255, 255, 255}},
        {"[/Lab<</WhitePoint[0.9642 1 0.8249]/Range[-128 127 -128 127]>>]", {54.29, 80.81, 69.89}, {255, 0, 0}},
        {"[/Indexed /DeviceRGB 1 <102030 405060>]", {1}, {0x40, 0x50, 0x60}},
        {"[/Indexed /DeviceRGB 1 <102030 405060>]", {9}, {0x40, 0x50, 0x60}},
        {"[/Indexed /DeviceCMYK 1 <00000000 FF000000>]", {1}, {0, 255, 255}},
        {"[/Indexed /DeviceGray 3 <10>]", {2}, {0, 0, 0}},  // the table is too short
        {"[/Separation /Blue /DeviceRGB " + invert + "]", {1}, {0, 0, 255}},
        {"[/DeviceN [/Blue] /DeviceRGB " + invert + "]", {0.5}, {128, 128, 255}},
        {"[/Separation /Spot /DeviceRGB]", {0.75}, {64, 64, 64}},  // without a function: ink is dark
        {"[/Indexed /DeviceRGB 1 <102030 405060>]", {0.9}, {0x40, 0x50, 0x60}},
        {"[/CalRGB<</WhitePoint[1 1 1]/Gamma[1 1 1 1 1]>>]", {1, 1, 1}, {255, 255, 255}},
        {"[/Lab<</WhitePoint[96.42 100 82.49]>>]", {50, 0, 0}, {119, 119, 119}},
        {"[/Pattern /DeviceRGB]", {1, 0, 0}, {255, 0, 0}},
    };
    for (const auto& c : cases) {
        const auto space = Load(c.space);
        ASSERT_TRUE(space) << c.space;
        // Each case must give exactly as many numbers as its space has components.
        EXPECT_EQ(static_cast<size_t>(space->ColorSpaceComponents()), c.color.size()) << c.space;
        // A difference of 1 is allowed, since values such as 76.5 may be rounded either way.
        EXPECT_TRUE(IsNear(space->ColorToRgb(c.color), c.rgb, 1))
            << c.space << testing::PrintToString(space->ColorToRgb(c.color));
    }
}

// A filled box and a picture of the same colour have to look the same.
TEST(ColorSpaceTest, RowsAgreeWithSingleColors) {
    const std::string mix = "/DeviceRGB <</FunctionType 2/Domain[0 1]/C0[1 1 1]/C1[0.2 0.5 1]/N 1.5>>";
    for (const std::string& text : std::vector<std::string>{
             "/DeviceGray", "/DeviceRGB", "/DeviceCMYK", "[/CalGray<</WhitePoint[0.95 1 1.09]/Gamma 1.8>>]",
             "[/CalRGB<</WhitePoint[0.95 1 1.09]/Gamma[1.8 1.8 1.8]/Matrix[0.41 0.21 0.02 0.36 0.72 0.12 0.18 0.07 "
             "0.95]>>]",
             "[/Lab<</WhitePoint[0.9642 1 0.8249]/Range[-40 40 -40 40]>>]",
             "[/Lab<</WhitePoint[0.9642 1 0.8249]/Range[-128 127 -128 127]>>]", "[/Separation /Spot " + mix + "]",
             "[/Indexed /DeviceRGB 2 <102030 405060 708090>]"}) {
        const auto space = Load(text);
        ASSERT_TRUE(space) << text;
        const size_t components = static_cast<size_t>(space->ColorSpaceComponents());
        for (int step = 0; step < 256; step += 5) {
            std::vector<uint8_t> samples(components);
            std::vector<double> color(components);
            for (size_t i = 0; i < components; ++i) {
                // The components climb at different speeds and wrap at 256, so the colours are not
                // just greys: at step 100 they are 100, 200 and 44.
                samples[i] = static_cast<uint8_t>(step * static_cast<int>(i + 1));
                const ColorSpace::Limits limits = space->ComponentLimits(static_cast<int>(i));
                // A sample of an Indexed space is the index itself. For other spaces 0 to 255 is
                // spread over the limits of the component: with a range of -40 to 40, the sample
                // 51 stands for -24.
                color[i] = space->GetKind() == Kind::Indexed
                               ? samples[i]
                               : limits.low + (limits.high - limits.low) * samples[i] / 255;
            }
            uint8_t rgb[3];
            space->RowToRgb(samples.data(), 1, rgb);
            EXPECT_TRUE(IsNear({rgb[0], rgb[1], rgb[2]}, space->ColorToRgb(color), 2)) << text << " at " << step;
        }
    }
}

TEST(ColorSpaceTest, FindsNamedAndDefaultSpaces) {
    // DefaultCMYK has four inks and can stand in for DeviceCMYK. DefaultRGB is a grey with one
    // component and can't stand in for three. Self names itself, which must end in a null pointer
    // and not in endless recursion.
    const std::string resources =
        "<</ColorSpace<</CS0[/Indexed/DeviceGray 1<FF00>]/RGB/DeviceGray/DefaultCMYK[/DeviceN[/A/B/C/D]/DeviceGray "
        "<</FunctionType 2/Domain[0 1]/C0[1]/C1[0.5]/N 1>>]/DefaultRGB/DeviceGray/Self/Self>>>>";
    EXPECT_EQ(Load("/CS0", resources)->GetKind(), Kind::Indexed);
    EXPECT_EQ(Load("/RGB", resources)->GetKind(), Kind::DeviceGray);  // the file's own name goes first
    EXPECT_EQ(Load("/DeviceCMYK", resources)->GetKind(), Kind::DeviceN);
    EXPECT_EQ(Load("/DeviceRGB", resources)->GetKind(), Kind::DeviceRgb);  // a default with too few components
    EXPECT_FALSE(Load("/Self", resources));
    EXPECT_FALSE(Load("/Missing", resources));
}

// Numbers that make no sense must not reach an index.
TEST(ColorSpaceTest, SurvivesSenselessNumbers) {
    for (const char* text :
         {"[/CalRGB<</WhitePoint[0 0 0]/Gamma[-5 1e300 0]/Matrix[1e300 -1e300 0 0 0 0 1e300 0 0]>>]",
          "[/CalGray<</WhitePoint[0 0 0]/Gamma -1>>]", "[/Lab<</WhitePoint[0 0 0]/Range[5 5 9 -9]>>]",
          "[/DeviceN[/A/B/C]/DeviceRGB<</FunctionType 2/N -3/C1[1e308 -1e308]>>]"}) {
        const auto space = Load(text);
        ASSERT_TRUE(space) << text;
        // Enough for 256 pixels of three components, the most that a space in this list has.
        const std::vector<uint8_t> samples(3 * 256, 0);
        std::vector<uint8_t> rgb(3 * 256);
        space->RowToRgb(samples.data(), 256, rgb.data());
        // None of the results are compared, since such numbers have no right colour. The calls
        // only have to come back, even with a component that is not a number.
        space->ColorToRgb(std::vector<double>{0, 1, NAN});
    }
}

TEST(ColorSpaceTest, KnowsColorsThatLeaveNoMark) {
    // Closes the array that each text below opens, so that only the names of the inks differ.
    const std::string rest = " /DeviceGray <</FunctionType 2/N 1>>]";
    EXPECT_TRUE(Load("[/Separation /None" + rest)->PaintsNothing());
    EXPECT_FALSE(Load("[/Separation /All" + rest)->PaintsNothing());
    // One ink called None is not enough: as long as Cyan is there too, the colour leaves a mark.
    EXPECT_FALSE(Load("[/DeviceN [/None /Cyan]" + rest)->PaintsNothing());
}

TEST(ColorSpaceTest, IccProfilesThatCannotBeUsedLeaveTheAlternate) {
    // Puts the profile into a stream with the given dictionary and loads it as an ICCBased space,
    // without resources.
    const auto space = [](const std::string& dictionary, const std::string& profile) {
        const IPtr<IPdfArray> array = NewPdfArray();
        array->Append(NewPdfName("ICCBased"));
        array->Append(test::Stream(dictionary, profile));
        return ColorSpace::Load(ObjectSource(), array, nullptr);
    };
    EXPECT_EQ(space("<</N 3>>", test::MatrixProfile())->GetKind(), Kind::IccBased);
    // This compares pointers: two streams with the same profile must share one space, although
    // their dictionaries differ.
    EXPECT_EQ(space("<</N 3>>", test::MatrixProfile()), space("<</N 3/Alternate/DeviceRGB>>", test::MatrixProfile()));
    // The profile has three channels and doesn't fit N 4, so the device space with that many
    // components takes its place. An Alternate, if there is one, goes before that choice, as the
    // Lab case shows.
    EXPECT_EQ(space("<</N 4>>", test::MatrixProfile())->GetKind(), Kind::DeviceCmyk);
    EXPECT_EQ(space("<</N 1>>", "junk")->GetKind(), Kind::DeviceGray);
    EXPECT_EQ(space("<</N 3/Alternate[/Lab<</WhitePoint[1 1 1]>>]>>", "junk")->GetKind(), Kind::Lab);
}

TEST(IccProfileTest, ConvertsByMatrixAndCurves) {
    const auto transform = NewIccTransform(test::MatrixProfile());  // sRGB colours in linear light
    ASSERT_TRUE(transform);
    // The profile takes linear light and ToRgb gives encoded sRGB, so a grey of 0.2140 has to come
    // out as 0.5.
    const double white[] = {1, 1, 1}, grey[] = {0.2140, 0.2140, 0.2140}, red[] = {1, 0, 0};
    const Vec3 whiteRgb = transform->ToRgb(white), greyRgb = transform->ToRgb(grey), redRgb = transform->ToRgb(red);
    for (size_t i = 0; i < 3; ++i) {
        EXPECT_NEAR(whiteRgb[i], 1, 0.002);
        EXPECT_NEAR(greyRgb[i], 0.5, 0.002);
        EXPECT_NEAR(redRgb[i], i == 0 ? 1 : 0, 0.01);
    }
}

// 16-bit tables of the old kind put L* 100 at FF00: white has to come out as white.
TEST(IccProfileTest, ConvertsByLabTables) {
    // Runs the same profile with tables of one byte and of two bytes for each value, because the
    // two encode Lab differently.
    for (const int bytes : {1, 2}) {
        const auto transform = NewIccTransform(test::CmykLabProfile(bytes));
        ASSERT_TRUE(transform);
        const double paper[] = {0, 0, 0, 0}, black[] = {0, 0, 0, 1}, half[] = {0, 0, 0, 0.5};
        for (size_t i = 0; i < 3; ++i) {
            EXPECT_NEAR(transform->ToRgb(paper)[i], 1, 0.001);
            EXPECT_NEAR(transform->ToRgb(black)[i], 0, 0.001);
            // Half black lies midway between L* 100 and 0. L* 50 is a light of (66 / 116) cubed,
            // or 0.184, which sRGB encodes as 0.466.
            EXPECT_NEAR(transform->ToRgb(half)[i], 0.4663, 0.002);  // L* 50
        }
    }
}

// Every shortened profile either works or is refused.
TEST(IccProfileTest, SurvivesTruncation) {
    for (const std::string& profile : {test::MatrixProfile(), test::CmykLabProfile(1), test::CmykLabProfile(2)}) {
        for (size_t size = 0; size < profile.size(); size += 3) {
            const std::string cut = profile.substr(0, size);
            if (const auto transform = NewIccTransform(cut)) {
                // Four numbers are enough for both kinds of profile; the one with a matrix reads
                // three of them.
                const double color[] = {0.3, 0.6, 0.9, 0.1};
                EXPECT_TRUE(std::isfinite(transform->ToRgb(color)[0]));
            }
        }
    }
}

TEST(IccProfileTest, ReadsCurvesMatrixAndTableOfTheNewKind) {
    using test::Be, test::Fixed;
    // A curve with a count of 0 leaves its input as it is. Each takes 12 bytes, so the three
    // together fill 36.
    const std::string identity = "curv" + Be(0, 8), identities = identity + identity + identity;
    // x / 2 + 0.1 below one half, x squared + 0.2 from there on.
    std::string curve = "para" + Be(0, 4) + Be(4, 2) + Be(0, 2);
    // The order is exponent, factor and offset of the upper part, slope of the lower part, the
    // border between them, and the constants added above and below it.
    for (const double value : {2.0, 1.0, 0.0, 0.5, 0.5, 0.2, 0.1}) curve += Fixed(value);
    std::string matrix;  // the first channel as a grey; XYZ is stored at half its value
    // Each row has a number for the first channel and two zeros, so the other channels count for
    // nothing. The three constants that the tag adds behind the rows are zero as well.
    for (const double white : kD50) matrix += Fixed(white / 2) + Be(0, 8);
    // Two grid points for the one input, with values of one byte: 0, 0, 0 at the first and FF, 0,
    // 0 at the second. The first channel thus follows the grey in a straight line. Two bytes of
    // padding bring the table to 28.
    const std::string table = "\2" + std::string(15, '\0') + Be(0x01000000, 4) + Be(0, 3) + Be(0xFF0000, 3) + Be(0, 2);
    // The five offsets are for the B curves, matrix, M curves, table and A curves, and must match
    // the lengths of the parts: 32 bytes of header, 36 of curves up to 68, 48 of matrix up to 116,
    // and 28 of table up to 144. The B and M curves share the identities at 32. A change to the
    // size of one part moves all that follow.
    const std::string tag = "mAB " + Be(0, 4) + "\1\3" + Be(0, 2) + Be(32, 4) + Be(68, 4) + Be(32, 4) + Be(116, 4) +
                            Be(144, 4) + identities + matrix + Be(0, 8) + Be(0, 4) + table + curve;
    const auto transform =
        NewIccTransform(test::Profile("GRAY", "XYZ ", {{"A2B0", tag}}), IccIntent::RelativeColorimetric);
    ASSERT_TRUE(transform);
    // One value from each side of the border: 0.2 / 2 + 0.1 is 0.2, and 0.7 squared + 0.2 is 0.69.
    for (const auto& [grey, light] : {std::pair{0.2, 0.2}, {0.7, 0.69}}) {
        EXPECT_NEAR(transform->ToRgb(&grey)[1], EncodeSrgb(light), 0.001) << grey;
    }
}

TEST(IccProfileTest, OnlyTheAbsoluteIntentShowsThePaper) {
    // The paper is a white at half the light of D50. By default it is still shown as full white;
    // the absolute intent keeps its real light of 0.5.
    const std::string white =
        "XYZ " + test::Be(0, 4) + test::Fixed(kD50[0] / 2) + test::Fixed(0.5) + test::Fixed(kD50[2] / 2);
    const std::string profile = test::Profile("GRAY", "XYZ ", {{"wtpt", white}});
    const double paper = 1;
    EXPECT_NEAR(NewIccTransform(profile)->ToRgb(&paper)[0], 1, 0.001);
    EXPECT_NEAR(NewIccTransform(profile, IccIntent::AbsoluteColorimetric)->ToRgb(&paper)[0], EncodeSrgb(0.5), 0.001);
}

TEST(IccProfileTest, RefusesTablesLargerThanTheProfile) {
    std::string profile = test::CmykLabProfile(2);
    // Byte 10 of the table tag is the number of grid points for each input. With 255 points and
    // four inks the table would need about 25 billion bytes, far more than the profile has, so it
    // must be refused by its size.
    profile[profile.find("mft2") + 10] = '\xFF';
    EXPECT_FALSE(NewIccTransform(profile));
}

TEST(IccProfileTest, RowsOfInksAgreeWithSingleColors) {
    const ColorSpacePtr space = NewIccSpace(test::CmykLabProfile(2));
    for (int i = 0; i < 256; ++i) {
        // The factors are odd, so each ink takes all 256 values, in an order of its own, and the
        // four meet in many mixtures.
        const uint8_t inks[] = {static_cast<uint8_t>(i * 7), static_cast<uint8_t>(i * 91), static_cast<uint8_t>(i * 33),
                                static_cast<uint8_t>(i)};
        uint8_t row[3], single[3];
        space->RowToRgb(inks, 1, row);
        // RowToRgb and FewToRgb get the same pixel and may differ by 2 at most in each channel.
        space->FewToRgb(inks, 1, single);
        EXPECT_TRUE(IsNear({row[0], row[1], row[2]}, {single[0], single[1], single[2]}, 2)) << i;
    }
}

}  // namespace
}  // namespace tavro
