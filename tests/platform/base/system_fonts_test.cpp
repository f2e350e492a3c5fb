/*
 * Checks font lookup and glyph access against the fonts installed on the machine, so the
 * Liberation, DejaVu and URW families have to be there. A lookup gives a file description, which
 * FontFace opens to answer for metrics and outlines. A face is also shared between threads and
 * made from bytes in memory.
 */
#include "platform/base/system_fonts.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <thread>

#include "platform/base/files.h"

namespace {

using namespace base;

TEST(SystemFonts, FindsByFamilyStyleAndCharacter) {
    // The name is given in lower case, but the result carries the family as the font spells it.
    const auto bold = FindSystemFont("liberation sans", true, false, true);
    ASSERT_TRUE(bold);
    EXPECT_EQ(FileName(bold->path), "LiberationSans-Bold.ttf");
    EXPECT_EQ(bold->family, "Liberation Sans");
    EXPECT_TRUE(bold->bold);
    EXPECT_FALSE(bold->italic);
    // Without the last argument an unknown family still yields some font; with it the family must
    // match or nothing is found.
    EXPECT_TRUE(FindSystemFont("No Such Family", false, false));
    EXPECT_FALSE(FindSystemFont("No Such Family", false, false, true));

    const auto greek = FindSystemFontFor(U'\u03A9', "Liberation Serif", false, true);
    ASSERT_TRUE(greek);
    EXPECT_EQ(FileName(greek->path), "LiberationSerif-Italic.ttf");
    // A private-use code point: when no font has the character, the result is empty and not a
    // substitute.
    EXPECT_FALSE(FindSystemFontFor(0xF8F42, "Liberation Serif", false, false));

    const auto all = ListSystemFonts();
    EXPECT_TRUE(std::any_of(all.begin(), all.end(), [&](const FontFile& file) { return file.path == bold->path; }));
}

// The URW fonts are installed three times: as .otf, .pfb and .t1 files.
TEST(SystemFonts, PrefersTheOpenTypeFileOfAFamily) {
    int families = 0;
    for (const FontFile& file : ListSystemFonts()) {
        // Only the .otf copies are walked; each is then looked up by its own family and style,
        // which must not lead to one of its twins.
        if (Extension(file.path) != ".otf" || file.path.find("urw-base35") == std::string::npos) continue;
        ++families;
        const auto byName = FindSystemFont(file.family, file.bold, file.italic, true);
        ASSERT_TRUE(byName) << file.family;
        EXPECT_EQ(Extension(byName->path), ".otf") << file.family;
    }
    // Without this the test would pass on a machine where the loop found no such font.
    EXPECT_GT(families, 0);
    const auto byCharacter = FindSystemFontFor(U'A', "Nimbus Sans Narrow", false, false);
    ASSERT_TRUE(byCharacter);
    EXPECT_EQ(FileName(byCharacter->path), "NimbusSansNarrow-Regular.otf");
}

TEST(SystemFonts, OfferForTextWhatTextCanGet) {
    const std::vector<std::string> families = ListTextFamilies();
    EXPECT_TRUE(std::ranges::is_sorted(families));
    for (const char* family : {"Liberation Serif", "DejaVu Sans", "Nimbus Sans"})
        EXPECT_EQ(std::ranges::count(families, family), 1) << family;
    for (const std::string& family : families) EXPECT_TRUE(FindSystemFont(family, false, false, true)) << family;
}

// Sums the shoelace formula over the end points, taking curves as straight lines. The points are a
// flat list of x and y, so a cubic skips 4 numbers of control points and a quad 2. A square 0,0
// 10,0 10,10 0,10 and back adds 0, 100, 100 and 0, which halves to 100. Nothing closes a contour
// here, so it has to return to its start itself; the sign tells its direction.
double SignedArea(const GlyphOutline& outline) {
    double area = 0, x = 0, y = 0;
    size_t at = 0;
    for (OutlineVerb verb : outline.verbs) {
        at += verb == OutlineVerb::Cubic ? 4 : verb == OutlineVerb::Quad ? 2 : 0;
        const double nextX = outline.points[at], nextY = outline.points[at + 1];
        if (verb != OutlineVerb::Move) area += x * nextY - nextX * y;
        x = nextX, y = nextY, at += 2;
    }
    return area / 2;
}

TEST(SystemFonts, AFaceServesManyThreads) {
    const auto file = FindSystemFont("Liberation Sans", false, false, true);
    ASSERT_TRUE(file);
    const auto face = FontFace::Open(*file);
    ASSERT_TRUE(face);
    // All metrics are in font units: with 2048 to the em, the W advances 1933 / 2048, about 0.94
    // em.
    EXPECT_EQ(face->UnitsPerEm(), 2048);
    EXPECT_EQ(face->Ascent(), 1854);
    EXPECT_EQ(face->Descent(), -434);
    EXPECT_EQ(face->Advance(face->GlyphForCharacter('W')), 1933);
    EXPECT_EQ(face->Panose(), "020B0604020202020204");

    GlyphOutline bar;
    ASSERT_TRUE(face->Outline(face->GlyphForCharacter('|'), bar));
    EXPECT_EQ(bar.verbs.front(), OutlineVerb::Move);
    EXPECT_GT(std::abs(SignedArea(bar)), 100'000);
    GlyphOutline blank;
    // A space is a glyph without contours, so it succeeds with no verbs, while a glyph number out
    // of range fails.
    EXPECT_TRUE(face->Outline(face->GlyphForCharacter(' '), blank));
    EXPECT_TRUE(blank.verbs.empty());
    EXPECT_FALSE(face->Outline(1'000'000, blank));

    std::vector<std::thread> threads;
    // Sized before the threads start, because each thread keeps a reference to its own element and
    // growth would move them.
    std::vector<GlyphOutline> outlines(4);
    for (GlyphOutline& outline : outlines) {
        threads.emplace_back([&] {
            for (char32_t c = 0x20; c < 0x250; ++c) face->Outline(face->GlyphForCharacter(c), outline);
            // Ending on the bar gives each thread a known result. It equals the one drawn alone
            // only if no glyph of another thread got in and Outline replaces what the object held
            // before.
            face->Outline(face->GlyphForCharacter('|'), outline);
        });
    }
    for (std::thread& thread : threads) thread.join();
    for (const GlyphOutline& outline : outlines) EXPECT_EQ(outline.points, bar.points);
}

TEST(SystemFonts, AProgramInMemoryIsAFace) {
    const auto file = FindSystemFont("Liberation Mono", false, false, true);
    ASSERT_TRUE(file);
    // A file that cannot be read becomes an empty program, which the assertion below then catches.
    const auto face = FontFace::FromMemory(ReadWholeFile(file->path).value_or(""));
    ASSERT_TRUE(face);
    // In a fixed-width font the narrow i advances as far as the wide M.
    EXPECT_EQ(face->Advance(face->GlyphForCharacter('i')), face->Advance(face->GlyphForCharacter('M')));
    EXPECT_FALSE(FontFace::FromMemory("not a font"));
    EXPECT_FALSE(FontFace::Open({"/no/such/file", 0, "", false, false}));
}

}  // namespace
