/*
 * Tests how TrueType and CFF programs are cut down to a few glyphs, and how one font is taken out
 * of a collection. The drawing tests open the whole and the cut program with base::FontFace and
 * let ExpectSameGlyph compare them, so the judge is not the code that did the cutting. Some
 * cutters leave glyphs at their old numbers and empty the others, while others renumber them. A
 * refused program gives an empty string.
 */
#include <gtest/gtest.h>

#include "engine/data/builtin_fonts.h"
#include "engine/fonts/cff/cff_font.h"
#include "engine/fonts/cff/cff_subset.h"
#include "engine/fonts/sfnt/sfnt_font.h"
#include "engine/fonts/sfnt/sfnt_writer.h"
#include "engine/fonts/sfnt/truetype_font_info.h"
#include "engine/fonts/sfnt/truetype_subset.h"
#include "platform/base/files.h"

namespace {

using namespace tavro;

using Glyphs = std::vector<uint16_t>;

// Looks up one glyph per UTF-16 unit, so the text must not hold surrogate pairs.
Glyphs GlyphsOf(const TrueTypeFontInfo& font, std::u16string_view text) {
    Glyphs glyphs;
    for (char16_t unit : text) glyphs.push_back(font.GlyphForCode(unit));
    return glyphs;
}

// The system's own font library draws both.
void ExpectSameGlyph(const base::FontFace& a, uint32_t glyphA, const base::FontFace& b, uint32_t glyphB) {
    SCOPED_TRACE("glyph " + std::to_string(glyphA));
    base::GlyphOutline outlineA, outlineB;
    // A failed assertion leaves only this helper; the calling test goes on with its next glyph.
    ASSERT_TRUE(a.Outline(glyphA, outlineA));
    ASSERT_TRUE(b.Outline(glyphB, outlineB));
    EXPECT_EQ(outlineA.verbs, outlineB.verbs);
    EXPECT_EQ(outlineA.points, outlineB.points);
    EXPECT_EQ(a.Advance(glyphA), b.Advance(glyphB));
}

uint32_t SumOfWords(std::string_view file) {
    uint32_t sum = 0;
    for (base::BigEndianReader reader(file); !reader.AtEnd();) sum += reader.U32();
    return sum;
}

class TrueTypeSubset : public testing::Test {
  protected:
    // A fatal failure here keeps the test body from running, so the tests may rely on info being
    // filled.
    void SetUp() override { ASSERT_TRUE(ParseTrueTypeFont(std::string(LoadBuiltinFont("Arial", 0)), info)); }
    TrueTypeFontInfo info;
};

TEST_F(TrueTypeSubset, KeepsGlyphsAtTheirPlaces) {
    // Accented letters are made of others.
    const Glyphs glyphs = GlyphsOf(info, u"A\u00E9 \u01FA");
    const std::string subset = SubsetTrueType(info.fontData, glyphs);
    const auto whole = base::FontFace::FromMemory(info.fontData), cut = base::FontFace::FromMemory(subset);
    ASSERT_TRUE(cut);
    for (uint16_t glyph : glyphs) ExpectSameGlyph(*whole, glyph, *cut, glyph);
    ExpectSameGlyph(*whole, 0, *cut, 0);
    // B was not asked for: it keeps its number but has nothing left to draw.
    base::GlyphOutline outline;
    cut->Outline(info.GlyphForCode('B'), outline);
    EXPECT_TRUE(outline.verbs.empty());
    EXPECT_EQ(cut->GlyphForCharacter('A'), info.GlyphForCode('A'));
    // The checkSumAdjustment field of the head table is set so that a finished sfnt file sums to
    // this constant.
    EXPECT_EQ(SumOfWords(subset), 0xB1B0AFBA);
    // An empty list still keeps glyph 0, and a number beyond the last glyph is ignored, so both
    // calls give the same file.
    EXPECT_EQ(SubsetTrueType(info.fontData, {}), SubsetTrueType(info.fontData, {0, 65535}));
}

TEST_F(TrueTypeSubset, RenumbersGlyphsWithTheirComponents) {
    const Glyphs glyphs = GlyphsOf(info, u"\u01FAz\u00E9");
    Glyphs map;
    const std::string subset = SubsetTrueTypeRenumbered(info.fontData, glyphs, map);
    const auto whole = base::FontFace::FromMemory(info.fontData), cut = base::FontFace::FromMemory(subset);
    ASSERT_TRUE(cut);
    // The map is indexed by old glyph number and gives the new one; a glyph left out, such as B
    // below, gets 0.
    ASSERT_EQ(map.size(), info.numGlyphs);
    for (uint16_t glyph : glyphs) ExpectSameGlyph(*whole, glyph, *cut, map[glyph]);
    EXPECT_EQ(map[info.GlyphForCode('B')], 0);

    TrueTypeFontInfo result;
    ASSERT_TRUE(ParseTrueTypeFont(subset, result));
    EXPECT_LT(result.numGlyphs, 12);
    EXPECT_LT(subset.size(), 10000u);
    // The subset is reached by codes of its own: 0xF001 leads to new glyph 1.
    EXPECT_EQ(result.GlyphForCode(0xF001), 1);
    const std::string tag = MakeSubsetTag(glyphs);
    EXPECT_EQ(result.postScriptName, std::u16string(tag.begin(), tag.end()) + u"+LiberationSans");
}

TEST_F(TrueTypeSubset, RefusesDamagedPrograms) {
    const SfntTables tables(info.fontData);
    // Rebuilds the font from ten tables with one of them exchanged. An empty name matches none,
    // which gives the intact control below.
    const auto withTable = [&](std::string_view changed, std::string data) {
        std::vector<SfntTable> result;
        for (std::string_view tag : {"OS/2", "cmap", "glyf", "head", "hhea", "hmtx", "loca", "maxp", "name", "post"}) {
            result.push_back({std::string(tag), tag == changed ? data : std::string(tables.Table(tag))});
        }
        return AssembleSfnt(tables.Version(), std::move(result));
    };
    std::string wildLoca(tables.Table("loca"));
    // With four-byte offsets, byte 40 is entry 10. Glyph 5, the one asked for, lies between
    // entries 5 and 6, yet the font must be refused.
    base::StoreBigEndian(wildLoca, 40, 0x7FFFFFFF, 4);
    // Filled beforehand so that the first failure shows that the map is cleared.
    Glyphs map{1};
    ASSERT_NE(SubsetTrueType(withTable("", ""), {5}), "");
    // The last sample has 11 bytes, one short of the 12-byte sfnt header.
    for (const std::string& font : {withTable("loca", wildLoca), withTable("loca", "12345678"), withTable("glyf", ""),
                                    withTable("maxp", std::string(6, '\0')), withTable("head", "short"),
                                    info.fontData.substr(0, info.fontData.size() / 2), info.fontData.substr(0, 11)}) {
        EXPECT_EQ(SubsetTrueType(font, {5}), "");
        EXPECT_EQ(SubsetTrueTypeRenumbered(font, {5}, map), "");
        EXPECT_TRUE(map.empty());
    }
}

TEST(SubsetTag, FollowsFromTheList) {
    EXPECT_EQ(MakeSubsetTag({}), "DWGLPH");
    EXPECT_EQ(MakeSubsetTag({0, 3, 36}), "QMBXST");
    // The order counts, not just the set of glyphs.
    EXPECT_NE(MakeSubsetTag({3, 0, 36}), "QMBXST");
}

TEST(FontCollection, GivesOneFontAsAFile) {
    const std::string first(LoadBuiltinFont("Arial", 0)), second(LoadBuiltinFont("Calibri", 0));
    std::string file = "ttcf";
    // The header takes 20 bytes: tag, version, number of fonts and two offsets. The first font
    // therefore starts at 20 and the second right behind it.
    for (size_t value : {size_t{0x00010000}, size_t{2}, size_t{20}, 20 + first.size()}) {
        base::AppendBigEndian(file, static_cast<uint32_t>(value), 4);
    }
    // Tables of a collection count from its start.
    for (const std::string* font : {&first, &second}) {
        const auto start = static_cast<uint32_t>(file.size());
        file += *font;
        const uint16_t tables = base::BigEndianReader(*font, 4).U16();
        // Table records of 16 bytes follow the 12-byte header and hold their offset at byte 8, so
        // the first one is at 20.
        for (size_t at = start + 20; at < start + 12 + size_t{16} * tables; at += 16) {
            base::StoreBigEndian(file, at, base::BigEndianReader(file, at).U32() + start, 4);
        }
    }
    TrueTypeFontInfo info;
    // Index 1 is the second font, as its family name shows. An index past the end gives nothing,
    // and a plain font at index 0 comes back unchanged.
    ASSERT_TRUE(ParseTrueTypeFont(FontOfCollection(file, 1), info));
    EXPECT_EQ(info.familyName, u"Carlito");
    EXPECT_EQ(FontOfCollection(file, 2), "");
    EXPECT_EQ(FontOfCollection(first, 0), first);
}

TEST(CffSubset, KeepsPlacesOfNamedGlyphs) {
    const std::string data = base::ReadWholeFile(TEST_DATA "/operators.cff").value();
    const CffFont font(data);
    const auto glyph = [&](const char* name) { return static_cast<uint16_t>(font.GlyphByName(name)); };
    // One calls subroutines, one is made of "e" and "acute".
    const std::string subset = SubsetCff(data, {glyph("K"), glyph("eacute")});
    const auto whole = base::FontFace::FromMemory(data), cut = base::FontFace::FromMemory(subset);
    ASSERT_TRUE(cut);
    // Only K and eacute were asked for; e and acute come along as parts of eacute.
    for (const char* name : {".notdef", "K", "e", "acute", "eacute"}) {
        ExpectSameGlyph(*whole, glyph(name), *cut, glyph(name));
        EXPECT_EQ(CffFont(subset).GlyphByName(name), glyph(name));
    }
    base::GlyphOutline outline;
    cut->Outline(glyph("B"), outline);
    EXPECT_TRUE(outline.verbs.empty());
}

TEST(CffSubset, KeepsCidsOfRenumberedGlyphs) {
    const std::string data = base::ReadWholeFile(TEST_DATA "/cids.cff").value();
    // Number 99 lies beyond the font and is ignored. Glyphs 2 and 3 have CIDs 6 and 300 and become
    // 1 and 2, though 3 was named first.
    const std::string subset = SubsetCidCff(data, {3, 2, 99});
    const auto whole = base::FontFace::FromMemory(data), cut = base::FontFace::FromMemory(subset);
    ASSERT_TRUE(cut);
    const CffFont font(subset);
    EXPECT_EQ(font.GlyphCount(), 3u);
    EXPECT_EQ(font.CidToGlyph(5), -1);
    EXPECT_EQ(font.CidToGlyph(300), 2);
    for (uint32_t cid : {0u, 6u, 300u}) ExpectSameGlyph(*whole, cid, *cut, cid);  // this judge counts by CID
}

TEST(CffSubset, EachKindTakesItsOwnPrograms) {
    const std::string cids = base::ReadWholeFile(TEST_DATA "/cids.cff").value();
    const std::string names = base::ReadWholeFile(TEST_DATA "/operators.cff").value();
    EXPECT_EQ(SubsetCff(cids, {1}), "");
    EXPECT_EQ(SubsetCidCff(names, {1}), "");
    EXPECT_EQ(SubsetCidCff2(names, {1}), "");
    EXPECT_EQ(SubsetCidCff(cids, {1, 2, 3}), "");  // nothing to leave out

    // This cutter leaves glyphs at their numbers: CID 300 is still glyph 3 but draws nothing,
    // while glyph 2, with CID 6, keeps its outline.
    const std::string subset = SubsetCidCff2(cids, {2});
    const auto whole = base::FontFace::FromMemory(cids), cut = base::FontFace::FromMemory(subset);
    ASSERT_TRUE(cut);
    EXPECT_EQ(CffFont(subset).CidToGlyph(300), 3);
    ExpectSameGlyph(*whole, 6, *cut, 6);
    base::GlyphOutline outline;
    EXPECT_TRUE(cut->Outline(300, outline) && outline.verbs.empty());
}

TEST(CffSubset, EndsCleanlyOnDamagedPrograms) {
    const struct {
        const char* name;
        decltype(SubsetCff)* cut;
    } rows[] = {{"operators.cff", SubsetCff}, {"cids.cff", SubsetCidCff}, {"cids.cff", SubsetCidCff2}};
    for (const auto& [name, cut] : rows) {
        const std::string data = base::ReadWholeFile(std::string(TEST_DATA "/") + name).value();
        for (size_t size = 0; size < data.size(); ++size) {
            EXPECT_EQ(cut(data.substr(0, size), {1, 2}), "") << name << " cut to " << size;
        }
        // A flipped byte may still leave a usable program, so the result is not looked at; the
        // call only has to return.
        for (size_t i = 0; i < data.size(); ++i) {
            std::string damaged = data;
            damaged[i] = static_cast<char>(~damaged[i]);
            cut(damaged, {1, 2});
        }
    }
}

}  // namespace
