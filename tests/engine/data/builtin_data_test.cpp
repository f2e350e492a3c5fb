/*
 * Checks the data packed into the program: built-in fonts, the texts of predefined CMaps and the
 * licence files. Font tests go from a family name and style bits to a key, and on to font bytes
 * that the platform's own font reader must accept. Lookups that find nothing are expected to give
 * an empty result.
 */
#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "engine/data/builtin_fonts.h"
#include "engine/data/packed_data.h"
#include "engine/data/predefined_cmaps.h"
#include "platform/base/system_fonts.h"

namespace {

using namespace tavro;

// A name may carry a style itself, and the bits of the style argument add to it:
// "TimesNewRomanPS-BoldMT" with 2 gives the bold italic key. Case and outer blanks do not count,
// but "Arial-Black" is not taken for Arial.
TEST(BuiltinFonts, FindsTheProgramOfAFamily) {
    const struct {
        const char* family;
        int style;
        const char* key;
    } rows[] = {
        {"Helvetica", 1, "TAVRO_FNT_ARIALBD"},
        {"Courier-Oblique", 0, "TAVRO_FNT_COURI"},
        {" ARIAL ", 2, "TAVRO_FNT_ARIALI"},
        {"TimesNewRomanPS-BoldMT", 2, "TAVRO_FNT_TIMESBI"},
        {"Times-Roman", 0, "TAVRO_FNT_TIMES"},
        {"Calibri", 3, "TAVRO_FNT_CALIBRIZ"},
        {"Arial-Black", 0, ""},
        {"Tahoma", 0, ""},
    };
    for (const auto& row : rows) EXPECT_EQ(PickBuiltinFontKey(row.family, row.style), row.key) << row.family;
    EXPECT_EQ(LoadBuiltinFontFile("C:\\Windows\\Fonts\\ARIALBD.TTF"), LoadBuiltinFont("Arial", 1));
    EXPECT_EQ(LoadBuiltinFontFile("fonts/arialbd.ttf"), LoadBuiltinFont("Arial", 1));
    EXPECT_TRUE(LoadBuiltinFontFile("verdana.ttf").empty());
    EXPECT_TRUE(LoadBuiltinFallbackFont("").empty());
}

TEST(BuiltinFonts, SixteenWholeProgramsFromManyThreads) {
    const char* families[] = {"Arial", "Times New Roman", "Courier New", "Calibri"};
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) {
        // Each thread loads all 4 x 4 programs, so first uses of one program can overlap. Glyph 0
        // would mean that the accented letter is missing.
        threads.emplace_back([&] {
            for (const char* family : families) {
                for (int style = 0; style < 4; ++style) {
                    const auto face = base::FontFace::FromMemory(std::string(LoadBuiltinFont(family, style)));
                    ASSERT_TRUE(face) << family << style;
                    EXPECT_NE(face->GlyphForCharacter(U'\u00E9'), 0u);
                }
            }
        });
    }
    for (std::thread& thread : threads) thread.join();
}

TEST(PredefinedCMaps, AreTheTextsOfTheirNames) {
    for (const char* name : {"H", "UniJIS-UCS2-H", "UniCNS-UTF16-V", "Adobe-Korea1-UCS2"}) {
        EXPECT_NE(LoadPredefinedCMapText(name).find("/CMapName /" + std::string(name) + " def"), std::string::npos);
    }
    // Case counts here, unlike in font family names.
    EXPECT_TRUE(LoadPredefinedCMapText("unijis-ucs2-h").empty());
    EXPECT_TRUE(LoadPredefinedCMapText("Identity-H").empty());
}

TEST(PackedData, CarriesTheLicences) {
    EXPECT_NE(PackedFile("licence/fonts-liberation2").find("SIL OPEN FONT LICENSE"), std::string::npos);
    EXPECT_FALSE(PackedFile("licence/fonts-crosextra-carlito").empty());
    EXPECT_FALSE(PackedFile("licence/poppler-data").empty());
}

}  // namespace
