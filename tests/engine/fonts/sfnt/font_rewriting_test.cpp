/*
 * Checks two rewrites of a font file: one puts a tag before its names, the other makes its codes
 * reachable in the private use area. Input that can't be rewritten must come back unchanged.
 * Results are judged by reading the tables back or by loading them into the system's font engine.
 * The last test measures a glyph's box to tell whether its instructions were followed.
 */
#include "engine/fonts/sfnt/font_rewriting.h"

#include <gtest/gtest.h>

#include "engine/data/builtin_fonts.h"
#include "engine/fonts/system/system_engine_font.h"
#include "font_samples.h"

namespace {

using namespace tavro;

TEST(FontRewriting, PutsATagInFrontOfTheNames) {
    EXPECT_EQ(MakeNameTag("abc"), "HHUDKS");
    const std::string_view font = LoadBuiltinFont("Arial", 0);
    const std::string tagged = ReplaceNameTable(font, "ABCDEF");
    EXPECT_EQ(SfntFamilyName(tagged), "ABCDEF+Liberation Sans");
    EXPECT_TRUE(SfntTables(tagged).Table("glyf") == SfntTables(font).Table("glyf"));

    const std::string small = Fixture("instructed.ttf");
    std::string beyond(SfntTables(small).Table("name"));
    // The table header takes 6 bytes and the length stands 8 bytes into a name record, hence
    // offset 14.
    base::StoreBigEndian(beyond, 14, 0x7000, 2);  // the length of the first name
    for (const std::string& unchanged : {WithTable(small, "name", beyond), WithTable(small, "name", {}),
                                         WithTable(small, "head", {}), small.substr(0, small.size() - 8)}) {
        EXPECT_EQ(ReplaceNameTable(unchanged, "ABCDEF"), unchanged);
    }
}

// The system's font engine is the judge of what the codes reach.
TEST(FontRewriting, GivesCodesAPlaceInThePrivateArea) {
    const std::string_view font = LoadBuiltinFont("Arial", 0);
    // Each entry is platform, encoding, code and glyph, so these are two Macintosh subtables with
    // one code each.
    const std::string macintosh = WithTable(font, "cmap", CmapOf({{1, 0, 65, 7}, {1, 1, 90, 9}}));
    EXPECT_FALSE(SelectMsCmapSubtable(macintosh));
    const std::string added = ReplaceCmapTable(macintosh);
    EXPECT_TRUE(SelectMsCmapSubtable(added));
    const SfntFont result(added);
    ASSERT_EQ(result.Cmaps().size(), 3u);
    EXPECT_EQ(result.Cmaps()[0].LookupCmap(65), 7u);
    // 84 bytes fit a format 4 subtable: 16 fixed bytes, two segments of 8, and 26 glyph numbers of
    // 2 for the codes 65 to 90.
    EXPECT_EQ(result.Cmaps()[2].Bytes().size(), 84u);
    const auto face = base::FontFace::FromMemory(added);
    ASSERT_TRUE(face);
    // A code moves up by 0xF000: 65 is 0x41 and becomes 0xF041.
    EXPECT_EQ(face->GlyphForCharacter(0xF041), 7u);
    EXPECT_EQ(face->GlyphForCharacter(0xF05A), 9u);

    const auto made = base::FontFace::FromMemory(ReplaceCmapTable(WithTable(font, "cmap", {})));
    ASSERT_TRUE(made);
    // Without a cmap the low byte is the glyph number itself, 0xDF being 223; the next code
    // already reaches nothing.
    EXPECT_EQ(made->GlyphForCharacter(0xF0DF), 223u);
    EXPECT_EQ(made->GlyphForCharacter(0xF0E0), 0u);

    const std::string symbol = WithTable(font, "cmap", CmapOf({{3, 0, 0xF041, 7}}));
    EXPECT_FALSE(SelectMsCmapSubtable(symbol));
    // A symbol subtable is there already, the glyph count is gone with maxp, or the one code leads
    // to glyph 0 and leaves nothing to place.
    for (const std::string& unchanged :
         {symbol, WithTable(macintosh, "maxp", {}), WithTable(font, "cmap", CmapOf({{1, 0, 65, 0}}))}) {
        EXPECT_TRUE(ReplaceCmapTable(unchanged) == unchanged);
    }
}

// The glyph is a square of half an em until its instructions have run.
TEST(SystemEngineFont, FollowsInstructionsThatShapeTheGlyphs) {
    const std::string plain = Fixture("instructed.ttf");
    const std::string withRoutines = WithTable(plain, "fpgm", std::string(20000, '\0'));
    // The right edge is in ems: 0.5 is the outline as stored, 0.7 the one after instructions.
    // Adding fpgm makes the difference, a foreign cmap doesn't undo it, and a name table without
    // records does.
    const struct {
        const char* what;
        std::string data;
        double right;
    } rows[] = {
        {"no routines", plain, 0.5},
        {"routines", withRoutines, 0.7},
        {"codes of its own", WithTable(withRoutines, "cmap", CmapOf({{1, 0, 65, 1}})), 0.7},
        {"another family", WithTable(withRoutines, "name", Words({0, 0, 6})), 0.5},
    };
    for (const auto& row : rows) {
        const auto font = FontProgram::Open(row.data);
        ASSERT_TRUE(font) << row.what;
        base::GlyphOutline outline;
        EXPECT_EQ(font->GlyphByCode('A'), 1) << row.what;
        EXPECT_TRUE(font->GlyphOutline(1, outline));
        EXPECT_NEAR(BoxOf(outline).right, row.right, 0.002) << row.what;
    }
}

}  // namespace
