/*
 * Reads Type 1 metrics from AFM text and from a font file in segments, which PfbFile builds out of
 * a fixture. The loader sees that file first alone, taking widths from the program, and then with
 * an .afm file beside it, whose numbers win.
 */
#include "engine/fonts/type1/type1_file.h"

#include <gtest/gtest.h>

#include "engine/fonts/type1/afm_metrics.h"
#include "platform/base/files.h"

namespace {

using namespace tavro;

TEST(AfmMetrics, ReadsWidthsAndKeys) {
    // The keys come in mixed case and the lines end in CRLF, both of which the parser must accept.
    const AfmMetrics metrics = ParseAfm(
        "StartFontMetrics 4.1\r\n"
        "capheight 700\r\n"
        "Ascender 718.5\r\n"
        "ItalicAngle -12.5\r\n"
        "FontBBox -166 -225 1000 931\r\n"
        "C 32 ; WX 250 ; N space ; B 0 0 0 0 ;\r\n"
        "C 33 ; wx 333 ;\r\n"
        "C 65 ; N A ;\r\n"
        "C -1 ; WX 900 ; N Aacute ;\r\n"
        "C 300 ; WX 900 ; N none ;\r\n");
    EXPECT_EQ(metrics.widths[32], 250);
    EXPECT_EQ(metrics.widths[33], 333);
    // A code listed without a width gets 0, while one not listed at all keeps -1. The codes -1 and
    // 300 lie outside the table and don't move lastChar.
    EXPECT_EQ(metrics.widths[65], 0);
    EXPECT_EQ(metrics.widths[66], -1);
    EXPECT_EQ(metrics.firstChar, 32);
    EXPECT_EQ(metrics.lastChar, 65);
    // Fractions are cut toward zero: 718.5 gives 718 and -12.5 gives -12.
    EXPECT_EQ(metrics.ascender, 718);
    EXPECT_EQ(metrics.capHeight, 700);
    EXPECT_EQ(metrics.italicAngle, -12);
    EXPECT_EQ(metrics.fontBBox, (std::array<int32_t, 4>{-166, -225, 1000, 931}));

    // A box with three numbers is not taken even in part.
    const AfmMetrics none = ParseAfm("FontBBox 1 2 3");
    EXPECT_EQ(none.widths[0], -1);
    EXPECT_EQ(none.firstChar + none.lastChar + none.fontBBox[0], 0);
}

// The fixture as PDF files hold it, cut into the segments of a .pfb file.
std::string PfbFile() {
    const std::string program = base::ReadWholeFile(TEST_DATA "/steps.pfa").value();
    // The 6 is the length of the searched text, so the clear part keeps its line end and the
    // encrypted part starts right after it.
    const size_t binary = program.find("eexec\n") + 6, trailer = program.find("\n000000");
    std::string file;
    const auto add = [&](char kind, const std::string& part) {
        file += {'\x80', kind};
        // The length follows as four bytes, lowest first: 300 would be 2C 01 00 00.
        for (size_t i = 0; i < 4; ++i) file += static_cast<char>(part.size() >> (8 * i));
        file += part;
    };
    add(1, program.substr(0, binary));
    add(2, program.substr(binary, trailer - binary));
    add(1, program.substr(trailer));
    // The end marker has kind 3 and no length.
    return file + "\x80\x03";
}

TEST(Type1File, TakesMetricsFromTheFileBesideIt) {
    const base::TemporaryFolder folder;
    const std::string path = base::JoinPath(folder.Path(), "Steps.PFB");
    ASSERT_TRUE(base::WriteFileSafely(path, PfbFile()));
    const auto measured = LoadType1FontFile(path);
    ASSERT_TRUE(measured);
    const Type1Font program(measured->segments.program);
    EXPECT_EQ(measured->fontName, program.FontName());
    EXPECT_EQ(measured->encoding['A'], "A");
    // The program gives advances in ems, the metrics in thousandths, and rounding may cost half a
    // unit.
    EXPECT_NEAR(measured->widths['A'], 1000 * program.Advance(static_cast<uint32_t>(program.GlyphByName("A"))), 0.5);
    EXPECT_EQ(measured->widths[0], -1);
    EXPECT_EQ(measured->ascent, 750);
    EXPECT_GT(measured->lastChar, measured->firstChar);

    ASSERT_TRUE(base::WriteFileSafely(base::JoinPath(folder.Path(), "Steps.afm"), "Ascender 810\nC 65 ; WX 777 ;\n"));
    const auto told = LoadType1FontFile(path);
    ASSERT_TRUE(told);
    EXPECT_EQ(told->widths['A'], 777);
    // The .afm lists just code 65, so the range shrinks to it.
    EXPECT_EQ(told->firstChar, 'A');
    EXPECT_EQ(told->ascent, 810);

    EXPECT_FALSE(LoadType1FontFile(base::JoinPath(folder.Path(), "Steps.afm")));
    EXPECT_FALSE(LoadType1FontFile(path + ".missing"));
}

}  // namespace
