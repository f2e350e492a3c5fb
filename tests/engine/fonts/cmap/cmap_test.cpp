/*
 * Tests the two kinds of character maps that PDF fonts use: CMaps from codes to CIDs, and
 * ToUnicode maps from codes to text. A string is first split into codes by the codespace ranges,
 * and each code is then looked up in the map and, through usecmap, in the one it builds on. Tables
 * of input and expected results cover predefined maps as well as maps that documents embed, with
 * their faults. A code without a CID gives -1, and a code without text an empty string.
 */
#include "engine/fonts/cmap/cmap.h"

#include <gtest/gtest.h>

#include "engine/fonts/cmap/to_unicode.h"

namespace {

using namespace tavro;
using namespace std::string_literals;

TEST(CMap, MapsCodesOfPredefinedMaps) {
    const struct {
        const char* name;
        std::string bytes;
        std::vector<uint32_t> codes;
        std::vector<int32_t> cids;
    } rows[] = {
        {"90ms-RKSJ-H", "A\x82\xA0\xB1", {0x41, 0x82A0, 0xB1}, {264, 843, 343}},
        {"90ms-RKSJ-V", "\x82\x9F", {0x829F}, {7918}},  // its own range begins where the inherited one does
        {"V", "\x21\x21\x21\x22", {0x2121, 0x2122}, {633, 7887}},
        {"ETenms-B5-V", "\xA1\x40", {0xA140}, {99}},  // two maps further up
        // The second byte tells two-byte from four-byte codes.
        {"GBK2K-H", "\xB0\xA1\x81\x30\x84\x36\x61", {0xB0A1, 0x81308436, 0x61}, {940, 22354, 66}},
        {"UniJIS-UTF16-H", "\x4E\x00\xD8\x40\xDC\x0B"s, {0x4E00, 0xD840DC0B}, {1200, 13839}},
        // Half a surrogate pair has no meaning here, but what follows keeps its own.
        {"UniJIS-UCS2-H", "\xD8\x40\x4E\x00"s, {0xD840, 0x4E00}, {-1, 1200}},
        {"90ms-RKSJ-H", "\x82", {0x82}, {-1}},
    };
    for (const auto& row : rows) {
        const auto map = LoadCMap(row.name);
        ASSERT_TRUE(map) << row.name;
        // Splitting is checked apart from mapping: in 90ms-RKSJ-H, 82 A0 is one code of two bytes
        // while 41 and B1 stand alone. A lone 82 at the end is still returned as a code, with CID
        // -1.
        EXPECT_EQ(map->SplitCodeValues(row.bytes), row.codes) << row.name;
        std::vector<int32_t> cids;
        for (uint32_t code : row.codes) {
            cids.push_back(map->CodeToCid(code));
        }
        EXPECT_EQ(cids, row.cids) << row.name;
    }
    // Loading a name twice must give one shared map, so the pointers are equal.
    EXPECT_EQ(LoadCMap("V"), LoadCMap("V"));
    EXPECT_TRUE(LoadCMap("V")->IsVertical());
    EXPECT_EQ(LoadCMap("V")->registry, "Adobe");
    EXPECT_EQ(LoadCMap("V")->ordering, "Japan1");
    EXPECT_GT(LoadCMap("V")->cmapVersion, 12);
    EXPECT_TRUE(LoadCMap("UniJIS-UTF32-H"));
    EXPECT_FALSE(LoadCMap("Identity-H"));
    EXPECT_FALSE(LoadCMap("90ms-rksj-h"));
}

TEST(CMap, EveryPredefinedMapRoundTrips) {
    for (const char* name :
         {"GB-EUC-H",       "GBpc-EUC-V",       "GBK-EUC-H",      "GBKp-EUC-V",  "GBK2K-V",        "UniGB-UCS2-H",
          "UniGB-UTF16-V",  "B5pc-H",           "HKscs-B5-V",     "ETen-B5-H",   "CNS-EUC-V",      "UniCNS-UCS2-V",
          "UniCNS-UTF16-H", "83pv-RKSJ-H",      "90msp-RKSJ-V",   "90pv-RKSJ-V", "Add-RKSJ-V",     "EUC-V",
          "Ext-RKSJ-V",     "UniJIS-UCS2-HW-V", "UniJIS-UTF16-V", "KSC-EUC-V",   "KSCms-UHC-HW-V", "KSCpc-EUC-V",
          "UniKS-UCS2-V",   "UniKS-UTF16-V"}) {
        const auto map = LoadCMap(name);
        ASSERT_TRUE(map) << name;
        int found = 0;
        // Steps of 37 try 136 CIDs. The code found for a CID must decode to that CID alone. CIDs
        // without a code are passed over, so the count below makes sure that enough were really
        // tested.
        for (uint32_t cid = 1; cid < 5000; cid += 37) {
            std::string bytes;
            if (!map->AppendCodeOf(cid, bytes)) continue;
            ++found;
            EXPECT_EQ(map->SplitCodes(bytes), std::vector<uint16_t>{static_cast<uint16_t>(cid)}) << name << " " << cid;
        }
        EXPECT_GT(found, 60) << name;
    }
}

TEST(CMap, ReadsWhatDocumentsCarry) {
    const auto map = ParseCMap(R"(
        /CIDSystemInfo 3 dict dup begin /Registry (Own) def /Ordering (Mine) def /Supplement 4 def end def /WMode 1 def
        2 begincodespacerange <00> <7F> <8000> <FFFF> endcodespacerange
        2 begincidrange <20> <7E> 1 <8000><80FF>70000 endcidrange
        1 begincidchar <41> 900 endcidchar
        1 begincidrange <9000> nonsense endcidrange 1 begincidrange <9100> <9101> 5)");
    ASSERT_TRUE(map);
    // B is 0x42, 0x22 past the start of its range, so its CID is 1 + 34 = 35. 8001 gives 70001, of
    // which 16 bits leave 4465. A has 900 from its single entry rather than 34 from the range, and
    // the last range counts though its section is not closed. The literal is in two pieces because
    // \x01A would be read as one escape.
    EXPECT_EQ(map->SplitCodes("B\x80\x01"
                              "A\x91\x01"),
              (std::vector<uint16_t>{35, 4465, 900, 6}));
    EXPECT_EQ(map->ordering, "Mine");
    EXPECT_EQ(map->supplement, 4);
    EXPECT_TRUE(map->IsVertical());

    const auto child = ParseCMap("/V usecmap 1 begincidchar <2122> 5 endcidchar");
    ASSERT_TRUE(child);
    // 2122 has an entry in the child; 2123 is inherited from V, one past the 7887 that V has for
    // 2122.
    EXPECT_EQ(child->SplitCodes("\x21\x22\x21\x23"), (std::vector<uint16_t>{5, 7888}));
    const auto identity = ParseCMap("/Identity-H usecmap 1 begincidchar <0005> 7 endcidchar", nullptr);
    ASSERT_TRUE(identity);
    EXPECT_EQ(identity->SplitCodes("\0\4\0\5"s), (std::vector<uint16_t>{4, 7}));
    for (const char* bad : {"", "usecmap", "/None usecmap", "begincodespacerange <00> <FF> endcodespacerange"}) {
        EXPECT_FALSE(ParseCMap(bad)) << bad;
    }
}

TEST(CMap, ForgivesCommonFaults) {
    const std::string space = "begincodespacerange <0000> <FFFF> endcodespacerange ";
    // Without a codespace, code lengths come from the ranges: 21 is one byte, and 8101 gives 200 +
    // 0x101 = 457. In the second row E0 is a code by itself unless it starts one of three bytes.
    // An inner range takes its codes out of the outer one, which goes on behind it: 0111 gives 5 +
    // 1, but 0121 gives 0x121 = 289 again.
    const struct {
        const char* what;
        std::string text, bytes;
        std::vector<uint16_t> cids;
    } rows[] = {
        {"no codespace", "begincidrange <20> <7F> 1 <8000> <8FFF> 200 endcidrange", "!\x81\x01", {2, 457}},
        {"an entry outside the codespace",
         "begincodespacerange <00> <7F> <E08080> <EFBFBF> endcodespacerange begincidchar <41> 1 <E0> 2 <E08080> 3",
         "\xE0\xE0\x80\x80\x41",
         {2, 3, 1}},
        {"a range inside another",
         space + "begincidrange <0000> <FFFF> 0 <0110> <0120> 5",
         "\1\x0F\1\x11\1\x21",
         {271, 6, 289}},
        {"comments", space + "begincidchar <0101> 1 % one\n<0102> 2", "\1\1\1\2", {1, 2}},
        {"sections of the other kind", space + "beginbfchar <0101> <0007> endbfchar", "\1\1", {7}},
    };
    for (const auto& row : rows) {
        const auto map = ParseCMap(row.text);
        ASSERT_TRUE(map) << row.what;
        EXPECT_EQ(map->SplitCodes(row.bytes), row.cids) << row.what;
    }
}

TEST(ToUnicode, CollectionsKeepWholeCharacters) {
    const auto japan = LoadToUnicodeCMap("Japan1");
    ASSERT_TRUE(japan);
    EXPECT_EQ(japan->Text(1), u" ");
    EXPECT_EQ(japan->Lookup(842), 0x3041);
    EXPECT_EQ(japan->Text(632), u"0");  // a shape of the digit, told apart by a variation selector
    // Beyond U+FFFF, Text gives a surrogate pair and Lookup the whole code point.
    EXPECT_EQ(LoadToUnicodeCMap("CNS1")->Text(0x36B0), u"\U000200CC");
    EXPECT_EQ(LoadToUnicodeCMap("CNS1")->Lookup(0x36B0), 0x200CC);
    EXPECT_EQ(LoadToUnicodeCMap("Korea1")->Lookup(20000), -1);
    EXPECT_FALSE(LoadToUnicodeCMap("Identity"));
    EXPECT_FALSE(LoadToUnicodeCMap(""));
}

TEST(ToUnicode, ReadsWhatDocumentsCarry) {
    // Codes are compared by value, so <0010> and <10> are the same. The target of a range goes up
    // with the code, also for a surrogate pair: D83D DE00 is followed by U+1F601. A range that
    // runs backwards gives nothing, and junk ends its own section but not the next one. Different
    // kinds of blanks in one target become one blank, while two equal hyphens stay two.
    const struct {
        const char* text;
        std::vector<std::u16string> texts;  // of the codes 0x10 to 0x13
    } rows[] = {
        {"beginbfchar <0010> <0061> <11><00660066> < 00 1 2 > <62> endbfchar", {u"a", u"ff", u"b", u""}},
        {"beginbfrange <0010> <0012> <0041> endbfrange", {u"A", u"B", u"C", u""}},
        {"beginbfrange <10> <12> [<0058> <0059>] <13> <13> <005A> endbfrange", {u"X", u"Y", u"", u"Z"}},
        {"beginbfrange <10> <11> <D83DDE00> endbfrange", {u"\U0001F600", u"\U0001F601", u"", u""}},
        // Ranges count more than single codes, and the last of two more than the first.
        {"beginbfrange <10> <11> <0041> <11> <11> <0061> endbfrange beginbfchar <10> <0078>", {u"A", u"a", u"", u""}},
        {"beginbfchar <10> /eacute % a name\n<11> 66 endbfchar begincidrange <12> <13> 97",
         {u"\u00E9", u"B", u"a", u"b"}},
        {"beginbfrange <12> <10> <0041> <00000> <FFFFF> <0041> endbfrange", {u"", u"", u"", u""}},
        {"beginbfchar <10> <0041> junk <11> <0042> endbfchar beginbfchar <12> <0043>", {u"A", u"", u"C", u""}},
        {"beginbfrange <10> <11> [<0009> <00610009>] endbfrange", {u" ", u"a ", u"", u""}},  // blanks as tabs
        // A line feed as a blank, and all that a glyph may stand for
        {"beginbfrange <10> <13> [<000A> <0009000D002000A0> <002D00AD2010> <002D002D>] endbfrange",
         {u" ", u" ", u"-", u"--"}},
    };
    for (const auto& row : rows) {
        const ToUnicodeMap map = ParseToUnicodeText(row.text);
        for (uint32_t i = 0; i < 4; ++i) EXPECT_EQ(map.Text(0x10 + i), row.texts[i]) << row.text << " " << i;
    }
    EXPECT_EQ(ParseToUnicodeText(rows[0].text).CodesOf(u"ff"), std::vector<uint32_t>{0x11});
    // Only the whole text of a code matches, so "f" does not find the "ff" of 0x11.
    EXPECT_TRUE(ParseToUnicodeText(rows[0].text).CodesOf(u"f").empty());
}

TEST(ToUnicode, RangesWrittenOverAndOverStayBounded) {
    std::string text = "beginbfrange";
    // Each range has at least 65,536 codes, so stored one by one the 20,000 ranges would need over
    // 1.3 billion entries. The long target below has 200,000 bytes, about 13 GB if every code had
    // its own copy.
    for (int i = 0; i < 20000; ++i) text += "<" + std::to_string(i) + "0000> <" + std::to_string(i) + "FFFF> <0041>";
    EXPECT_FALSE(ParseToUnicodeText(text).Empty());
    EXPECT_EQ(ParseToUnicodeText("beginbfrange <0000> <FFFF> <" + std::string(400000, '4') + ">").Lookup(0xFFFF), -1);
}

}  // namespace
