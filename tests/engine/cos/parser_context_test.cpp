/*
 * Opens PDF files built in memory, or on disk where a read has to fail, and checks which objects,
 * pages and streams the parser finds. A PdfFile collects objects and can close them with a table;
 * an OpenedFile parses the bytes. Where the cross-reference data is missing or wrong, the parser
 * falls back on a scan of the whole file, which repairMode reports. Such a repair may start while
 * opening or only at a later look-up, so many tests read objects first and check the flag last.
 * Further tests cover encryption, page trees, threads and limits on work.
 */
#include "engine/cos/parser_context.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include "engine/cos/filters.h"
#include "engine/cos/number_format.h"
#include "engine/cos/security.h"
#include "pdf_file.h"

namespace tavro {
namespace {

// A cross-reference stream's rows: one byte kind, four bytes offset, two bytes generation or index.
std::string Row(int kind, size_t offset, int third) {
    // The numbers are written with the high byte first: Row(1, 9, 0) gives the bytes 1, 0 0 0 9, 0
    // 0. These are the widths that /W[1 4 2] declares.
    std::string row(1, static_cast<char>(kind));
    for (int shift = 24; shift >= 0; shift -= 8) row += static_cast<char>(offset >> shift);
    return row + static_cast<char>(third >> 8) + static_cast<char>(third);
}

// Builds the contents of an object stream: pairs of object number and offset, then the bodies.
// Offsets count from the first body, whose position is returned in first. For {5, "50"} and {6,
// "60"} the index is "5 0 6 3 " and first is 8.
std::string ObjectStreamData(std::initializer_list<std::pair<int, std::string>> objects, size_t& first) {
    std::string index, data;
    for (const auto& [objNum, body] : objects) {
        index += std::to_string(objNum) + " " + std::to_string(data.size()) + " ";
        data += body + " ";
    }
    first = index.size();
    return index + data;
}

// First counts bytes of the unpacked data, whereas Length counts the compressed ones, so the two
// come from different strings.
void AddObjectStream(PdfFile& file, int streamNum, std::initializer_list<std::pair<int, std::string>> objects) {
    size_t first = 0;
    const std::string data = DeflateBuffer(ObjectStreamData(objects, first), 6);
    file.Stream(streamNum,
                "/Type/ObjStm/Filter[/FlateDecode]/N " + std::to_string(objects.size()) + "/First " +
                    std::to_string(first) + "/Length " + std::to_string(data.size()),
                data);
}

// First as 50, then as 51.
std::string OneListedTwice() {
    PdfFile file = OnePage();
    file.Raw("5 0 obj 51 endobj\n").Object(5, "50").Object(6, "60").Table();
    char row[32];
    // The added section is one more listing of object 5, with the offset of the 51. It goes in
    // just before the trailer, behind everything that an offset points to, so the offsets already
    // written stay right.
    std::snprintf(row, sizeof row, "5 1\n%010zu 00000 n \n", file.bytes.find("5 0 obj 51"));
    return file.bytes.insert(file.bytes.rfind("trailer"), row);
}

// Whatever state a file is in, its newest objects are found.
TEST(ParserContext, FindsObjectsThroughEveryKindOfCrossReferenceData) {
    const PdfFile plain = OnePage().Object(5, "50").Object(6, "60").Table();
    // Replaces every occurrence. Where the new text has another length, what follows moves and its
    // offsets no longer fit; the lost catalogue and page tree root are overwritten with as many
    // blanks, so that the other offsets stay right.
    const auto replaced = [&](std::string from, std::string to) {
        std::string bytes = plain.bytes;
        for (size_t at = bytes.find(from); at != std::string::npos; at = bytes.find(from, at + to.size())) {
            bytes.replace(at, from.size(), to);
        }
        return bytes;
    };
    // five and six are the values expected of objects 5 and 6, with -1 for one that is not there.
    // Two rows differ in how far a free entry is trusted: object 6 stays deleted even after a
    // repair that could find its bytes, but a free entry for the page itself is overruled, as the
    // file would have no page without it.
    const struct {
        const char* what;
        std::string bytes;
        int five, six;
        bool repaired;
    } cases[] = {
        {"one table", plain.bytes, 50, 60, false},
        {"update", PdfFile(plain).Object(5, "51").Table().bytes, 51, 60, false},
        {"object freed by an update", PdfFile(plain).Free(6).Table().bytes, 50, -1, false},
        {"rows of 19 bytes", replaced(" \n", "\n"), 50, 60, false},
        {"previous table is the file's start", OnePage().Object(5, "50").Object(6, "60").Table("/Prev 0").bytes, 50, 60,
         false},
        {"one table that lists an object twice, as others read it", OneListedTwice(), 50, 60, false},
        {"offsets moved", "junk\n" + plain.bytes, 50, 60, true},
        {"no end", plain.bytes.substr(0, plain.bytes.find("xref")), 50, 60, true},
        {"no start of the table named", replaced("startxref", "started"), 50, 60, true},
        {"older table gone", PdfFile(plain).Object(5, "51").Table("/Prev 99999").bytes, 51, 60, true},
        {"older table named by a reference", PdfFile(plain).Object(5, "51").Table("/Prev 9 0 R").bytes, 51, 60, true},
        {"older table gone, what the newer one frees stays free", PdfFile(plain).Free(6).Table("/Prev 1").bytes, 50, -1,
         true},
        {"the page is listed as free", PdfFile(plain).Free(3).Table().bytes, 50, 60, true},
        {"file ends within an update", plain.bytes + std::string(2000, ' ') + "5 0 obj 5", 50, 60, true},
        {"no blanks around objects", replaced(" 0 obj\n", " 0obj"), 50, 60, true},
        {"catalogue lost", replaced("1 0 obj", "       "), 50, 60, true},
        {"root of the page tree lost", replaced("2 0 obj", "       "), 50, 60, true},
        {"trailer without a catalogue", replaced("/Root", "/Ruth"), 50, 60, true},
    };
    for (const auto& test : cases) {
        OpenedFile file(test.bytes);
        ASSERT_TRUE(file.hasTrailer) << test.what;
        EXPECT_EQ(file.GetPageCount(), 1) << test.what;
        EXPECT_EQ(file.Int(5), test.five) << test.what;
        EXPECT_EQ(file.Int(6), test.six) << test.what;
        // Comes last because a look-up above may be what sets off the repair.
        EXPECT_EQ(file.repairMode, test.repaired) << test.what;
    }
}

// An empty file, a header alone, an offset too large for 64 bits, and an object that is neither
// catalogue nor page. All must give empty answers.
TEST(ParserContext, WhatIsNoPdfHasNothing) {
    for (const std::string bytes : {"", "%PDF-1.4", "startxref 9999999999999999999999 %%EOF", "1 0 obj 5 endobj"}) {
        OpenedFile file(bytes);
        EXPECT_FALSE(file.hasTrailer) << bytes;
        EXPECT_EQ(file.GetPageCount(), 0) << bytes;
        EXPECT_FALSE(file.GetCatalog() || file.GetPageDict(0)) << bytes;
        EXPECT_TRUE(file.GetPageObjNums().empty()) << bytes;
    }
}

// There is no startxref and no page tree; the trailer's Root is enough to reach the catalogue.
TEST(ParserContext, FormDataNeedsNeitherTableNorPages) {
    OpenedFile file("%FDF-1.2\n1 0 obj<</FDF<</N 7>>>>endobj trailer<</Root 1 0 R>>");
    EXPECT_EQ(file.Int(file.Objects().ResolveKeyDict(file.GetCatalog(), "FDF"), "N"), 7);
}

// Objects 1 to 3 lie in object stream 4, and object 4 itself is at offset 9. Each row is preceded
// by a zero byte, the tag that the PNG predictors expect, which is why Columns is 7 and not 8. The
// stream has no Length, and its filter has the short name.
TEST(ParserContext, ReadsACrossReferenceStreamThroughItsFiltersAndPredictor) {
    PdfFile file;
    AddObjectStream(file, 4,
                    {{1, "<</Type/Catalog/Pages 2 0 R>>"}, {2, "<</Count 1/Kids[3 0 R]>>"}, {3, "<</Type/Page>>"}});
    const size_t start = file.bytes.size();
    std::string rows;
    for (const std::string& row : {Row(2, 4, 0), Row(2, 4, 1), Row(2, 4, 2), Row(1, 9, 0)}) rows += '\0' + row;
    file.Stream(5, "/Type/XRef/Root 1 0 R/W[1 4 2]/Index[1 4]/Filter[/Fl]/DecodeParms[<</Predictor 12/Columns 7>>]",
                DeflateBuffer(rows, 6));
    file.Raw("startxref\n" + std::to_string(start) + "\n%%EOF");
    OpenedFile sound(file);
    EXPECT_TRUE(sound.GetPageDict(0));
    EXPECT_FALSE(sound.repairMode);

    // The new widths make rows of 10 bytes, which do not fit the data. The text is as long as the
    // old one, so nothing else moves, and the page must still be found.
    file.bytes.replace(file.bytes.find("[1 4 2]"), 7, "[1 7 2]");
    EXPECT_TRUE(OpenedFile(file).GetPageDict(0));
}

TEST(ParserContext, ReadsObjectStreamsAndHybridFiles) {
    PdfFile file = OnePage();
    AddObjectStream(file, 10, {{5, "50"}, {6, "<</K 7 0 R>>"}, {7, "70"}, {3, "(hides nothing)"}});
    const size_t hidden = file.bytes.size();
    const std::string rows = Row(2, 10, 0) + Row(2, 10, 1) + Row(2, 10, 2) + Row(2, 10, 3);
    // Index names two ranges: three objects from 5 on, then one from 3 on. The table points here
    // through XRefStm, so this data adds to the table: it fills in object 5, which the table calls
    // free, but does not replace object 3.
    file.Stream(11, "/Type/XRef/W[1 4 2]/Index[5 3 3 1]/Length " + std::to_string(rows.size()), rows);
    file.Free(5).Table("/XRefStm " + std::to_string(hidden));
    OpenedFile opened(file);
    EXPECT_EQ(opened.Int(5), 50);  // free in the table
    EXPECT_EQ(opened.Int(AsDict(opened.GetObject(6)), "K"), 70);
    EXPECT_EQ(opened.GetPageCount(), 1);  // the table's own object 3 wins
    EXPECT_FALSE(opened.repairMode);

    // Ends before the cross-reference stream and the table. The scan has to look into object
    // stream 10 to find 5 and 7.
    const std::string cut = file.bytes.substr(0, hidden);
    OpenedFile repaired(cut);
    EXPECT_EQ(repaired.Int(5), 50);
    EXPECT_EQ(repaired.Int(7), 70);
}

// Width arrays with negative, huge and zero entries, and one that is no array. With [0 0 0] a row
// takes no bytes, so the 64 bytes of data set no bound to the two billion entries that Size
// promises. The page must be found each time.
TEST(ParserContext, SurvivesHostileCrossReferenceStreams) {
    for (const char* w : {"[1 -4 2]", "[1 2000000000 2]", "[0 0 0]", "[9 9 9]", "7"}) {
        PdfFile file = OnePage();
        const size_t start = file.bytes.size();
        file.Stream(9, std::string("/Type/XRef/Root 1 0 R/Size 2000000000/W") + w, std::string(64, '\1'));
        file.Raw("startxref\n" + std::to_string(start) + "\n%%EOF");
        EXPECT_EQ(OpenedFile(file).GetPageCount(), 1) << w;
    }
    // A section that names itself as the one before.
    PdfFile loop = OnePage();
    // The present size is where Table will begin the new section, so Prev leads back to that
    // section.
    const std::string self = "/Prev " + std::to_string(loop.bytes.size());
    loop.Table(self);
    EXPECT_EQ(OpenedFile(loop).GetPageCount(), 1);
}

// To read stream 5 its length is needed, which is stream 5 again; 6 and 7 need each other in the
// same way. The parser has to give up on such a length and look for endstream. Object 8 comes back
// as the reference it is, without being followed.
TEST(ParserContext, ObjectsThatNeedThemselvesEnd) {
    PdfFile file = OnePage();
    file.Stream(5, "/Length 5 0 R", "abc")
        .Stream(6, "/Length 7 0 R", "abc")
        .Stream(7, "/Length 6 0 R", "abc")
        .Object(8, "8 0 R");
    file.Table();
    OpenedFile opened(file);
    EXPECT_EQ(opened.Objects().GetDecodedStream(NewPdfRef(5, 0)), "abc");
    EXPECT_EQ(opened.Objects().GetDecodedStream(NewPdfRef(6, 0)), "abc");
    EXPECT_EQ(opened.GetObject(8)->Type(), kPdfRef);
}

// Stream 8 holds a complete PDF with its own object 5 and its own endstream, so neither "5 0 obj"
// nor the first endstream found in it may count. In the second round the length is in object 9,
// which stands behind the stream, so a scan from the front has not yet met it.
TEST(ParserContext, ARepairLeavesTheObjectsOfAttachmentsOut) {
    const std::string inner = PdfFile(OnePage()).Object(5, "66").Stream(7, "/Length 1", "x").Table().bytes;
    for (const std::string& length : {std::to_string(inner.size()), std::string("9 0 R")}) {
        PdfFile file = OnePage().Object(5, "50");
        file.Stream(8, "/Type/EmbeddedFile/Length " + length, inner).Object(9, std::to_string(inner.size()));
        file.Raw("trailer<</Root 1 0 R>>");
        OpenedFile opened(file);
        EXPECT_EQ(opened.Int(5), 50);
        EXPECT_FALSE(opened.HasObject(7));
        EXPECT_EQ(opened.Objects().GetDecodedStream(NewPdfRef(8, 0)), inner);
    }
}

// Keys and hashes may contain any byte. In hexadecimal no parenthesis or backslash needs an
// escape.
std::string Hex(const std::string& bytes) {
    std::string text = "<";
    for (const char byte : bytes) AppendHex(text, static_cast<uint8_t>(byte), 2);
    return text + ">";
}

// R and P must agree with the values given to PrepareAes256Encryption. The filters argument
// decides what is encrypted by default: StdCF for all strings and streams, Identity for none.
std::string Aes256Dictionary(const SecurityHandlerState& state, const std::string& filters) {
    return "<</Filter/Standard/V 5/R 5/P -4/CF<</StdCF<</CFM/AESV3>>>>" + filters + "/O" + Hex(state.O) + "/U" +
           Hex(state.U) + "/OE" + Hex(state.OE) + "/UE" + Hex(state.UE) + ">>";
}

// A damaged file that is protected is never read as if it were plain.
TEST(ParserContext, RepairsEncryptedFiles) {
    SecurityHandlerState state;
    ASSERT_TRUE(PrepareAes256Encryption(state, "user", "owner", -4, 5));
    size_t first = 0;
    // The object stream is encrypted as a whole under number 10, and the object 5 within it gets
    // no encryption of its own. The string in object 4 is encrypted under its own number.
    const std::string inner = EncryptObjectData(&state, ObjectStreamData({{5, "50"}}, first), 10, 0);
    PdfFile body = OnePage().Object(4, Hex(EncryptObjectData(&state, "secret", 4, 0)));
    body.Stream(10, "/Type/ObjStm/N 1/First " + std::to_string(first) + "/Length " + std::to_string(inner.size()),
                inner);
    body.Object(12, Aes256Dictionary(state, "/StmF/StdCF/StrF/StdCF"));
    std::string withoutOpening = body.bytes;
    // The first bracket of the encryption dictionary becomes an E, yet the file must still open
    // with either password and refuse a wrong one.
    withoutOpening.replace(withoutOpening.find("<</Filter/Standard"), 2, "E<");
    const std::pair<const char*, std::string> cases[] = {
        {"only an older trailer knows", body.bytes + "trailer<</Encrypt 12 0 R>> trailer<</Root 1 0 R>>"},
        {"no trailer left", body.bytes},
        {"trailer without its keyword", withoutOpening + "<</Root 1 0 R/Encrypt 12 0 R>>"},
        {"dictionary listed as free", PdfFile(body).Free(12).Table("/Encrypt 12 0 R").bytes},
    };
    for (const auto& [what, bytes] : cases) {
        SCOPED_TRACE(what);
        for (const char* password : {"user", "owner"}) {
            OpenedFile opened(bytes, password);
            ASSERT_TRUE(opened.hasTrailer && opened.isEncrypted) << password;
            EXPECT_EQ(GetStringBytes(opened.GetObject(4)), "secret");
            EXPECT_EQ(opened.Int(5), 50);
        }
        // A wrong password must leave nothing to read, but isEncrypted still tells the caller why.
        OpenedFile refused(bytes, "wrong");
        EXPECT_TRUE(refused.isEncrypted);
        EXPECT_FALSE(refused.hasTrailer || refused.GetObject(4) || refused.GetPageCount() > 0);
    }
    // Encrypt names an object that does not exist. With no dictionary to go by, the file counts as
    // plain.
    OpenedFile leftOver(OnePage().Table("/Encrypt 12 0 R"));
    EXPECT_TRUE(leftOver.GetPageDict(0));
    EXPECT_FALSE(leftOver.isEncrypted);
}

TEST(ParserContext, TellsAFailedReadFromDamage) {
    // The process number keeps test runs at the same time from sharing a file.
    const std::string path = testing::TempDir() + "failed_read_" + std::to_string(getpid()) + ".pdf";
    const PdfFile file = OnePage().Stream(4, "/Length 100000", std::string(100'000, 'x')).Table();
    // The temporary stream is closed at the end of this statement, so all bytes are in the file
    // before the parser opens it.
    std::ofstream(path, std::ios::binary) << file.bytes;
    PdfParserContext opened(NewFilePdfStream(path, kOpenToRead), "", 0);
    // An object that the file does not have is no missed data.
    EXPECT_FALSE(opened.GetObject(99));
    EXPECT_EQ(opened.missedData, MissedData::None);

    // The object was complete when the file was opened; now half of its 100000 bytes are gone.
    // That must be reported as a read error and not be taken for a damaged file.
    std::filesystem::resize_file(path, 50'000);
    opened.GetObject(4);
    EXPECT_EQ(opened.missedData, MissedData::ReadError);
    std::filesystem::remove(path);
}

// Strings and streams are plain by default, and only stream 5 asks for decryption through its
// Crypt filter. DecodeParms has one entry per filter, hence the null for the second. Decrypted,
// the data is "4142", which the hexadecimal filter turns into "AB".
TEST(ParserContext, OnlyAnAttachmentNeedsThePassword) {
    SecurityHandlerState state;
    ASSERT_TRUE(PrepareAes256Encryption(state, "user", "owner", -4, 5));
    PdfFile file = OnePage().Object(12, Aes256Dictionary(state, "/StmF/Identity/StrF/Identity"));
    file.Stream(4, "", "page");
    const std::string locked = EncryptObjectData(&state, "4142", 5, 0);  // any byte can be its last
    file.Stream(5, "/Length " + std::to_string(locked.size()) + "/Filter[/Crypt/AHx]/DecodeParms[<</Name/StdCF>>null]",
                locked);
    file.Table("/Encrypt 12 0 R");

    // Opening without a password works, since the page needs none. The state changes to Locked
    // only when the attachment is asked for.
    OpenedFile without(file);
    EXPECT_EQ(without.Objects().GetDecodedStream(NewPdfRef(4, 0)), "page");
    EXPECT_EQ(without.missedData, MissedData::None);
    EXPECT_FALSE(without.Objects().GetWholeStream(NewPdfRef(5, 0)));
    EXPECT_EQ(without.missedData, MissedData::Locked);
    // A password that was given and is wrong refuses the whole file, although its page could be
    // read without one.
    EXPECT_FALSE(OpenedFile(file.bytes, "wrong").hasTrailer);

    OpenedFile with(file.bytes, "user");
    EXPECT_EQ(with.Objects().GetDecodedStream(NewPdfRef(5, 0)), "AB");
    EXPECT_EQ(AsArray(AsDict(with.GetObject(5))->Get("Filter"))->Size(), 1u);  // a saved file would not have "StdCF"
}

// The pages of a tree written as "kids/count" with its objects.
TEST(PageTree, CountsThePagesThatAreThere) {
    // root, three and four are the insides of dictionaries 2, 3 and 4. The kids decide, not Count
    // or Type: in "types exchanged" object 3 has Kids and is a node whatever its Type says. In the
    // circular row nodes already on the way are passed over, which leaves object 4. An empty Kids
    // array means no pages, but if Kids is missing, the pages are gathered from the file.
    const struct {
        const char* what;
        std::string root, three, four;
        int pages;
    } cases[] = {
        {"flat", "/Count 2/Kids[3 0 R 4 0 R]", "/Type/Page", "/Type/Page", 2},
        {"count too large", "/Count 2000000000/Kids[3 0 R 4 0 R]", "/Type/Page", "/Type/Page", 2},
        {"count missing", "/Kids[3 0 R 4 0 R]", "/Type/Page", "/Type/Page", 2},
        {"kid that nobody counts", "/Count 1/Kids[3 0 R null]", "/Type/Page", "/Type/Page", 1},
        {"kid without an array", "/Count 1/Kids 3 0 R", "/Type/Page", "/Type/Page", 1},
        {"types exchanged", "/Count 1/Kids[3 0 R]", "/Type/Page/Kids[4 0 R]", "/Type/Pages/Contents[]", 1},
        {"node below", "/Count 2/Kids[3 0 R]", "/Type/Pages/Count 2/Kids[4 0 R 4 0 R]", "/Type/Page", 2},
        {"node for every page", "/Count 1/Kids[3 0 R]", "/Type/Pages/Count 1/Kids[4 0 R]", "/Type/Page", 1},
        {"node without type", "/Count 1/Kids[3 0 R]", "/Kids[4 0 R]", "/Type/Page", 1},
        {"page without type", "/Count 1/Kids[3 0 R]", "/MediaBox[0 0 9 9]", "", 1},
        {"direct page", "/Count 1/Kids[<</Type/Page>>]", "", "", 1},
        {"kid that is its parent", "/Count 3/Kids[2 0 R 3 0 R 2 0 R]", "/Kids[3 0 R 2 0 R 4 0 R]", "/Type/Page", 1},
        {"empty", "/Count 5/Kids[]", "", "", 0},
        {"all pages deleted", "/Count 0/Kids[]", "/Type/Page", "", 0},
        {"kids lost", "/Count 2", "/Type/Page", "/Type/Page", 2},
    };
    for (const auto& test : cases) {
        PdfFile file;
        file.Object(1, "<</Type/Catalog/Pages 2 0 R>>").Object(2, "<</Type/Pages" + test.root + ">>");
        OpenedFile opened(file.Object(3, "<<" + test.three + ">>").Object(4, "<<" + test.four + ">>").Table());
        EXPECT_EQ(opened.GetPageCount(), test.pages) << test.what;
        EXPECT_EQ(opened.GetPageObjNums().size(), static_cast<size_t>(test.pages)) << test.what;
        for (int i = 0; i < test.pages; ++i) EXPECT_TRUE(opened.GetPageDict(i)) << test.what;
        EXPECT_FALSE(opened.GetPageDict(test.pages) || opened.GetPageDict(-1)) << test.what;
    }
}

// Object 9 is missing, and its place is kept as a 0. If the gap were closed, the page with N 3
// would move from index 2 to 1. Page 5 belongs to no node and must not fill the gap.
TEST(PageTree, ALostPageKeepsItsPlace) {
    PdfFile file;
    file.Object(1, "<</Type/Catalog/Pages 2 0 R>>").Object(2, "<</Type/Pages/Count 3/Kids[3 0 R 9 0 R 4 0 R]>>");
    file.Raw("trailer<</Encrypt<</Filter/Standard>>>>\n");  // only a scan sees it
    file.Object(3, "<</Type/Page/N 1>>").Object(4, "<</Type/Page/N 3>>").Object(5, "<</Type/Page/Deleted true>>");
    OpenedFile opened(file.Table());
    EXPECT_EQ(opened.GetPageObjNums(), (std::vector<int32_t>{3, 0, 4}));
    EXPECT_FALSE(opened.GetPageDict(1));
    EXPECT_EQ(opened.Int(opened.GetPageDict(2), "N"), 3);
    EXPECT_FALSE(opened.repairMode);  // the scan found nothing more
}

// No table is written, so each of these files is scanned. While both parents are missing, the
// pages come in the order of the file: 9, then 3. Once node 20 is there, page 9 inherits from it,
// and page 3, whose parent is still missing, follows.
TEST(PageTree, IsPutTogetherFromWhatACutFileHasLeft) {
    PdfFile file;
    file.Object(1, "<</Type/Catalog/Pages 2 0 R/Lang(de)>>");
    file.Object(9, "<</Type/Page/Parent 20 0 R>>").Object(3, "<</Type/Page/Parent 21 0 R>>");
    EXPECT_EQ(OpenedFile(file).GetPageObjNums(), (std::vector<int32_t>{9, 3}));

    file.Object(20, "<</Type/Pages/Parent 2 0 R/Kids[9 0 R]/MediaBox[0 0 7 7]>>");
    OpenedFile someNodes(file);
    EXPECT_EQ(someNodes.GetPageObjNums(), (std::vector<int32_t>{9, 3}));
    EXPECT_TRUE(someNodes.GetPageDict(0)->Has("MediaBox"));
    EXPECT_EQ(GetStringBytes(someNodes.GetCatalog()->Get("Lang")), "de");

    // Without a catalogue the tree still knows the order, and that a page was deleted.
    PdfFile tree;
    // Page 4 names this node as its parent, but Kids does not list it, so it counts as deleted.
    tree.Object(2, "<</Type/Pages/Count 2/Kids[5 0 R 3 0 R]>>");
    for (const int objNum : {3, 4, 5}) tree.Object(objNum, "<</Type/Page/Parent 2 0 R>>");
    EXPECT_EQ(OpenedFile(tree).GetPageObjNums(), (std::vector<int32_t>{5, 3}));
}

// Each node has the next node and page 3 as kids, so there are 5000 levels with one page each. The
// last node names an object that does not exist, which adds no page.
TEST(PageTree, MayHaveOneLevelForEveryPage) {
    constexpr int kPages = 5000;
    PdfFile file;
    file.Object(1, "<</Type/Catalog/Pages 10 0 R>>").Object(3, "<</Type/Page>>");
    for (int i = 0; i < kPages; ++i) file.Object(10 + i, "<</Kids[" + std::to_string(11 + i) + " 0 R 3 0 R]>>");
    EXPECT_EQ(OpenedFile(file.Table()).GetPageCount(), kPages);
}

// What lies about in the file must neither lock one that is open nor change what its table gives.
TEST(ParserContext, ALateRepairKeepsTheFileOpen) {
    PdfFile file = OnePage().Raw("trailer<</Encrypt<</Filter/Standard>>>>\n").Object(5, "50").Object(6, "60");
    file.Raw("6 0 obj 66 endobj\n").Table();
    // Spoils the offset of object 5, which goes unnoticed until that object is read. Object 6
    // stands in the file a second time, later and with the value 66; after the repair the table's
    // 60 must still hold.
    file.bytes.replace(file.bytes.find("\n5 1\n") + 5, 10, "0000000011");
    OpenedFile opened(file);
    EXPECT_FALSE(opened.repairMode);
    EXPECT_EQ(opened.Int(5), 50);
    EXPECT_TRUE(opened.repairMode);
    EXPECT_EQ(opened.Int(6), 60);
    EXPECT_EQ(opened.GetPageCount(), 1);
}

// Each of these would take hours if every step were taken.
TEST(ParserContext, HostileFilesDoNotHang) {
    const auto repeated = [](int times, const auto& text) {
        std::string result;
        for (int i = 0; i < times; ++i) result += text(i);
        return result;
    };
    const std::string start = "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj ";
    const std::string kids = repeated(100'000, [](int i) { return std::to_string(i + 10) + " 0 R "; });
    const auto objects = [&](const std::string& body) {
        return repeated(100'000, [&](int i) { return std::to_string(i + 10) + " 0 obj" + body; });
    };
    // In the first file every node shares one array of 100000 kids, which makes 10 billion places
    // for pages on the second level alone. In the others each object or trailer opens something
    // that has no end: a string, a stream or a comment. Reading each one to the end of the file
    // would take time that grows with the square of its size.
    const std::string cases[] = {
        start + "2 0 obj<</Kids 3 0 R>>endobj 3 0 obj[" + kids + "]endobj " +
            objects("<</Kids 3 0 R/Count 100000>>endobj "),
        start + "2 0 obj<</Kids[" + kids + "]>>endobj " + objects("("),
        start + "2 0 obj<</Kids[" + kids + "]>>endobj " + objects("<<>>stream "),
        start + "2 0 obj<</Kids[" + kids + "]>>endobj " + repeated(100'000, [](int) { return "trailer%"; }),
    };
    for (const std::string& bytes : cases) EXPECT_FALSE(OpenedFile(bytes).GetPageDict(0));
}

TEST(ParserContext, APageCannotNameMoreContentThanFitsIntoMemory) {
    std::string parts;
    for (int i = 0; i < 100'000; ++i) parts += "4 0 R ";
    // 0x80 ends the data of a run-length filter, so nothing comes out, but each of the 100000
    // parts costs 8 MiB of unpacking, some 800 GB in all. A limit on the size of the result alone
    // would not stop that.
    PdfFile file = OnePage().Object(3, "<</Type/Page/Contents[" + parts + "]>>");
    // All that the first filter gives is nothing to the second: only the work shows.
    file.Stream(4, "/Filter[/Fl/RL]", DeflateBuffer(std::string(8 << 20, '\x80'), 2));
    std::string text;
    EXPECT_TRUE(OpenedFile(file.Table()).GetPageContents(0, text));
    EXPECT_LT(text.size(), 100u);
}

// Picture 10 is held by a pointer and 11 only watched through a weak one. The loop reads pictures
// 12 to 49 again and again, which must push 11 out of memory. 10 has to stay the very same object,
// and 11 can be read again later.
TEST(ParserContext, LetsGoOfPicturesThatNobodyHolds) {
    constexpr int kPictures = 40;
    PdfFile file = OnePage();
    for (int i = 0; i < kPictures; ++i)
        file.Stream(10 + i, "/Subtype/Image/Length 1000000", std::string(1'000'000, 'x'));
    OpenedFile opened(file.Table());
    const IPtr<IPdfObj> held = opened.GetObject(10);
    const std::weak_ptr<const uint8_t[]> dropped = AsStream(opened.GetObject(11))->SharedData();
    for (int i = 0; i < 100 * kPictures; ++i) ASSERT_TRUE(opened.GetObject(12 + i % (kPictures - 2))) << i;
    EXPECT_TRUE(dropped.expired());
    EXPECT_EQ(opened.GetObject(10), held);
    EXPECT_EQ(opened.Objects().GetDecodedStream(NewPdfRef(11, 0)).size(), 1'000'000u);
}

// What guards against hostile files must not run out on a large one that is merely sloppy.
TEST(ParserContext, ReadsThousandsOfStreamsWithoutLengths) {
    constexpr int kStreams = 20'000;
    PdfFile file = OnePage();
    // A Length of 0 is wrong for four bytes of data, so each stream needs a search for its end.
    // Those 20000 searches must not use up a limit.
    for (int i = 0; i < kStreams; ++i) file.Stream(10 + i, "/Length 0", "data");
    OpenedFile opened(file.Table());
    for (int i = 0; i < kStreams; ++i) ASSERT_EQ(opened.Objects().GetDecodedStream(NewPdfRef(10 + i, 0)), "data") << i;
}

// Between two pages stands a node, which their count does not give away.
TEST(PageTree, LooksCloserWhenAPageIsNone) {
    PdfFile file;
    file.Object(1, "<</Type/Catalog/Pages 2 0 R>>").Object(2, "<</Type/Pages/Count 3/Kids[3 0 R 4 0 R 3 0 R]>>");
    file.Object(3, "<</Type/Page/N 1>>")
        .Object(4, "<</Type/Pages/Count 1/Kids[5 0 R]/Rotate 90>>")
        .Object(5, "<</Type/Page/N 2>>");
    OpenedFile opened(file.Table());
    EXPECT_EQ(OpenedFile(file).GetPageObjNums(), (std::vector<int32_t>{3, 5, 3}));
    EXPECT_EQ(opened.Int(opened.GetPageDict(1), "N"), 2);
    EXPECT_EQ(opened.Int(opened.GetPageDict(1), "Rotate"), 90);
    EXPECT_EQ(opened.GetPageObjNums(), (std::vector<int32_t>{3, 5, 3}));
}

// The nearest value wins: Rotate from the page itself, Resources from node 3 as a whole, MediaBox
// from the root. Tabs is not among the keys that pages inherit.
TEST(PageTree, PagesInheritWhatTheyLack) {
    PdfFile file;
    file.Object(1, "<</Type/Catalog/Pages 2 0 R>>");
    file.Object(2, "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[1 2 30 40]/Rotate 90/Resources<</A 1>>/Tabs/S>>");
    file.Object(3, "<</Type/Pages/Count 1/Kids[4 0 R]/Resources<</A 2>>>>");
    file.Object(4, "<</Type/Page/Rotate 180/Contents[5 0 R 6 0 R]>>")
        .Stream(5, "/Length 1", "a")
        .Stream(6, "/Length 1", "b");
    OpenedFile opened(file.Table());
    const IPtr<IPdfDict> page = opened.GetPageDict(0);
    EXPECT_EQ(opened.Int(page, "Rotate"), 180);
    EXPECT_EQ(opened.Int(opened.Objects().ResolveKeyDict(page, "Resources"), "A"), 2);
    EXPECT_FALSE(page->Has("Tabs"));
    double x0, y0, x1, y1;
    EXPECT_TRUE(opened.GetMediaBox(0, x0, y0, x1, y1));
    EXPECT_EQ(x1, 30);
    // For a page that does not exist the result is false, but the box is still filled with the
    // default size.
    EXPECT_FALSE(opened.GetMediaBox(1, x0, y0, x1, y1));
    EXPECT_EQ(x1, 612);
    std::string text;
    EXPECT_TRUE(opened.GetPageContents(0, text));
    EXPECT_EQ(text, "a\nb\n");
}

// One object has a wrong offset, so that one of the threads repairs the file while the others read it.
TEST(ParserContext, ServesManyThreads) {
    constexpr int kObjects = 300;
    PdfFile file = OnePage();
    AddObjectStream(file, 10, {{11, "11"}, {12, "12"}, {13, "13"}});
    for (int i = 20; i < kObjects; ++i)
        file.Stream(i, "/N " + std::to_string(i) + "/Length 8 0 R", std::string(200, 'x'));
    file.Object(8, "200").Table();
    const size_t row = file.bytes.find("\n150 1\n");
    // Spoils the offset of object 150 by overwriting the ten digits behind its section's heading.
    file.bytes.replace(row + 7, 10, "0000000011");

    OpenedFile opened(file);
    std::vector<std::thread> threads;
    // The threads only count mismatches, and the main thread checks the sum once all have ended.
    std::atomic<int> wrong{0};
    for (int t = 0; t < 8; ++t) {
        threads.emplace_back([&, t] {
            for (int i = 20; i < kObjects; ++i) {
                // The step of 7 divides 280, so a thread keeps coming back to 40 objects. The 31
                // per thread shifts them, and threads 0 to 6 together cover all 280. Only thread 6
                // reaches the spoilt object, at i = 32: 20 + (224 + 186) % 280 = 150. Changing
                // these numbers may leave it unread, and then no repair would take place.
                const int objNum = 20 + (i * 7 + t * 31) % (kObjects - 20);
                const IPtr<IPdfObj> object = opened.GetObject(objNum);
                wrong += opened.Int(AsDict(object), "N") != objNum ||
                         opened.Objects().GetDecodedStream(object).size() != 200;
                wrong += opened.GetPageCount() != 1 || !opened.GetPageDict(0) || !opened.GetCatalog();
            }
        });
    }
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(wrong, 0);
    EXPECT_TRUE(opened.repairMode);
}

// Versions 1.x give x, and 2.0 follows as 8. Bytes before the header are skipped, while a missing
// digit or an unknown version gives -1.
TEST(ParserContext, ReadsTheHeaderVersion) {
    const std::pair<std::string, int> cases[] = {{"%PDF-1.7\n", 7}, {"%PDF-2.0\n", 8}, {"junk%PDF-1.4", 4},
                                                 {"%PDF-1.", -1},   {"%PDF-1.9", -1},  {"", -1}};
    for (const auto& [bytes, version] : cases) {
        EXPECT_EQ(ReadPdfHeaderVersion(NewMemoryPdfStreamFromString(bytes)), version) << bytes;
    }
}

}  // namespace
}  // namespace tavro
