#include "engine/cos/parser_context.h"

#include <gtest/gtest.h>

#include <thread>

#include "engine/cos/filters.h"
#include "engine/cos/security.h"
#include "pdf_file.h"

namespace tavro {
namespace {

// A cross-reference stream's rows: one byte kind, four bytes offset, two bytes generation or index.
std::string Row(int kind, size_t offset, int third) {
    std::string row(1, static_cast<char>(kind));
    for (int shift = 24; shift >= 0; shift -= 8) row += static_cast<char>(offset >> shift);
    return row + static_cast<char>(third >> 8) + static_cast<char>(third);
}

std::string ObjectStreamData(std::initializer_list<std::pair<int, std::string>> objects, size_t& first) {
    std::string index, data;
    for (const auto& [objNum, body] : objects) {
        index += std::to_string(objNum) + " " + std::to_string(data.size()) + " ";
        data += body + " ";
    }
    first = index.size();
    return index + data;
}

void AddObjectStream(PdfFile& file, int streamNum, std::initializer_list<std::pair<int, std::string>> objects) {
    size_t first = 0;
    const std::string data = DeflateBuffer(ObjectStreamData(objects, first), 6);
    file.Stream(streamNum,
                "/Type/ObjStm/Filter[/FlateDecode]/N " + std::to_string(objects.size()) + "/First " +
                    std::to_string(first) + "/Length " + std::to_string(data.size()),
                data);
}

// Whatever state a file is in, its newest objects are found.
TEST(ParserContext, FindsObjectsThroughEveryKindOfCrossReferenceData) {
    const PdfFile plain = OnePage().Object(5, "50").Object(6, "60").Table();
    const auto replaced = [&](std::string from, std::string to) {
        std::string bytes = plain.bytes;
        for (size_t at = bytes.find(from); at != std::string::npos; at = bytes.find(from, at + to.size())) {
            bytes.replace(at, from.size(), to);
        }
        return bytes;
    };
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
        {"offsets moved", "junk\n" + plain.bytes, 50, 60, true},
        {"no end", plain.bytes.substr(0, plain.bytes.find("xref")), 50, 60, true},
        {"no start of the table named", replaced("startxref", "started"), 50, 60, true},
        {"older table gone", PdfFile(plain).Object(5, "51").Table("/Prev 99999").bytes, 51, 60, true},
        {"trailer without a catalogue", replaced("/Root", "/Ruth"), 50, 60, true},
    };
    for (const auto& test : cases) {
        OpenedFile file(test.bytes);
        ASSERT_TRUE(file.hasTrailer) << test.what;
        EXPECT_EQ(file.GetPageCount(), 1) << test.what;
        EXPECT_EQ(file.Int(5), test.five) << test.what;
        EXPECT_EQ(file.Int(6), test.six) << test.what;
        EXPECT_EQ(file.repairMode, test.repaired) << test.what;
    }
}

TEST(ParserContext, WhatIsNoPdfHasNothing) {
    for (const std::string bytes : {"", "%PDF-1.4", "startxref 9999999999999999999999 %%EOF", "1 0 obj 5 endobj"}) {
        OpenedFile file(bytes);
        EXPECT_EQ(file.GetPageCount(), 0) << bytes;
        EXPECT_FALSE(file.GetCatalog() || file.GetPageDict(0)) << bytes;
        EXPECT_TRUE(file.GetPageObjNums().empty()) << bytes;
    }
}

TEST(ParserContext, ReadsObjectStreamsAndHybridFiles) {
    PdfFile file = OnePage();
    AddObjectStream(file, 10, {{5, "50"}, {6, "<</K 7 0 R>>"}, {7, "70"}, {3, "(hides nothing)"}});
    const size_t hidden = file.bytes.size();
    const std::string rows = Row(2, 10, 0) + Row(2, 10, 1) + Row(2, 10, 2) + Row(2, 10, 3);
    file.Stream(11, "/Type/XRef/W[1 4 2]/Index[5 3 3 1]/Length " + std::to_string(rows.size()), rows);
    file.Free(5).Table("/XRefStm " + std::to_string(hidden));
    OpenedFile opened(file);
    EXPECT_EQ(opened.Int(5), 50);  // free in the table
    EXPECT_EQ(opened.Int(AsDict(opened.GetObject(6)), "K"), 70);
    EXPECT_EQ(opened.GetPageCount(), 1);  // the table's own object 3 wins
    EXPECT_FALSE(opened.repairMode);

    const std::string cut = file.bytes.substr(0, hidden);
    OpenedFile repaired(cut);
    EXPECT_EQ(repaired.Int(5), 50);
    EXPECT_EQ(repaired.Int(7), 70);
}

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
    const std::string self = "/Prev " + std::to_string(loop.bytes.size());
    loop.Table(self);
    EXPECT_EQ(OpenedFile(loop).GetPageCount(), 1);
}

TEST(ParserContext, ObjectsThatNeedThemselvesEnd) {
    PdfFile file = OnePage();
    file.Stream(5, "/Length 5 0 R", "abc")
        .Stream(6, "/Length 7 0 R", "abc")
        .Stream(7, "/Length 6 0 R", "abc")
        .Object(8, "8 0 R");
    file.Table();
    OpenedFile opened(file);
    EXPECT_EQ(opened.GetDecodedStream(NewPdfRef(5, 0)), "abc");
    EXPECT_EQ(opened.GetDecodedStream(NewPdfRef(6, 0)), "abc");
    EXPECT_EQ(opened.GetObject(8)->Type(), kPdfRef);
}

TEST(ParserContext, ARepairLeavesTheObjectsOfAttachmentsOut) {
    const std::string inner = PdfFile(OnePage()).Object(5, "66").Stream(7, "/Length 1", "x").Table().bytes;
    for (const std::string& length : {std::to_string(inner.size()), std::string("9 0 R")}) {
        PdfFile file = OnePage().Object(5, "50");
        file.Stream(8, "/Type/EmbeddedFile/Length " + length, inner).Object(9, std::to_string(inner.size()));
        file.Raw("trailer<</Root 1 0 R>>");
        OpenedFile opened(file);
        EXPECT_EQ(opened.Int(5), 50);
        EXPECT_FALSE(opened.HasObject(7));
        EXPECT_EQ(opened.GetDecodedStream(NewPdfRef(8, 0)), inner);
    }
}

// A protected file whose end is lost keeps its protection in an older trailer.
TEST(ParserContext, RepairsEncryptedFiles) {
    SecurityHandlerState state;
    ASSERT_TRUE(PrepareStandardEncryption(state, 3, "user", "owner", -4, "0123456789abcdef"));
    const auto hex = [](const std::string& bytes) {
        std::string text = "<";
        for (const unsigned char byte : bytes) {
            char digits[3];
            std::snprintf(digits, sizeof digits, "%02x", byte);
            text += digits;
        }
        return text + ">";
    };
    size_t first = 0;
    const std::string inner = EncryptObjectData(&state, ObjectStreamData({{5, "50"}}, first), 10, 0);
    PdfFile file = OnePage().Object(4, hex(EncryptObjectData(&state, "secret", 4, 0)));
    file.Stream(10, "/Type/ObjStm/N 1/First " + std::to_string(first) + "/Length " + std::to_string(inner.size()),
                inner);
    file.Object(12, "<</Filter/Standard/V 4/R 4/Length 128/P -4/CF<</StdCF<</CFM/AESV2>>>>/StmF/StdCF/StrF/StdCF/O" +
                        hex(state.O) + "/U" + hex(state.U) + ">>");
    file.Table("/Encrypt 12 0 R/ID[(0123456789abcdef)()]");
    file.bytes.replace(file.bytes.rfind("startxref"), 9, "lost");
    file.Raw("trailer<</Root 1 0 R>>");
    for (const char* password : {"user", "owner"}) {
        OpenedFile opened(file.bytes, password);
        ASSERT_TRUE(opened.hasTrailer && opened.isEncrypted) << password;
        EXPECT_EQ(GetStringBytes(opened.GetObject(4)), "secret");
        EXPECT_EQ(opened.Int(5), 50);
    }
    OpenedFile refused(file.bytes, "wrong");
    EXPECT_TRUE(refused.isEncrypted);
    EXPECT_FALSE(refused.hasTrailer || refused.GetObject(4));
}

// The pages of a tree written as "kids/count" with its objects.
TEST(PageTree, CountsThePagesThatAreThere) {
    const struct {
        const char* what;
        std::string root, three, four;
        int pages;
    } cases[] = {
        {"flat", "/Count 2/Kids[3 0 R 4 0 R]", "/Type/Page", "/Type/Page", 2},
        {"count too large", "/Count 2000000000/Kids[3 0 R 4 0 R]", "/Type/Page", "/Type/Page", 2},
        {"count missing", "/Kids[3 0 R 4 0 R]", "/Type/Page", "/Type/Page", 2},
        {"kid missing", "/Count 2/Kids[3 0 R 99 0 R]", "/Type/Page", "/Type/Page", 1},
        {"node below", "/Count 2/Kids[3 0 R]", "/Type/Pages/Count 2/Kids[4 0 R 4 0 R]", "/Type/Page", 2},
        {"node for every page", "/Count 1/Kids[3 0 R]", "/Type/Pages/Count 1/Kids[4 0 R]", "/Type/Page", 1},
        {"node without type", "/Count 1/Kids[3 0 R]", "/Kids[4 0 R]", "/Type/Page", 1},
        {"page without type", "/Count 1/Kids[3 0 R]", "/MediaBox[0 0 9 9]", "", 1},
        {"direct page", "/Count 1/Kids[<</Type/Page>>]", "", "", 1},
        {"kid that is its parent", "/Count 3/Kids[2 0 R 3 0 R 2 0 R]", "/Kids[3 0 R 2 0 R 4 0 R]", "/Type/Page", 1},
        {"empty", "/Count 5/Kids[]", "", "", 0},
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

// What lies about in the file must not lock one that is open.
TEST(ParserContext, ALateRepairKeepsTheFileOpen) {
    PdfFile file = OnePage().Raw("trailer<</Encrypt<</Filter/Standard>>>>\n").Object(5, "50").Object(6, "60").Table();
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
    const std::string cases[] = {
        start + "2 0 obj<</Kids 3 0 R>>endobj 3 0 obj[" + kids + "]endobj " +
            objects("<</Kids 3 0 R/Count 100000>>endobj "),
        start + "2 0 obj<</Kids[" + kids + "]>>endobj " + objects("("),
        start + "2 0 obj<</Kids[" + kids + "]>>endobj " + objects("<<>>stream "),
        start + "2 0 obj<</Kids[" + kids + "]>>endobj " + repeated(100'000, [](int) { return "trailer%"; }),
    };
    for (const std::string& bytes : cases) EXPECT_LE(OpenedFile(bytes).GetPageCount(), 0);
}

// Between two pages stands a node, which their count does not give away.
TEST(PageTree, LooksCloserWhenAPageIsNone) {
    PdfFile file;
    file.Object(1, "<</Type/Catalog/Pages 2 0 R>>").Object(2, "<</Type/Pages/Count 3/Kids[3 0 R 4 0 R 3 0 R]>>");
    file.Object(3, "<</Type/Page/N 1>>")
        .Object(4, "<</Type/Pages/Count 1/Kids[5 0 R]/Rotate 90>>")
        .Object(5, "<</Type/Page/N 2>>");
    OpenedFile opened(file.Table());
    EXPECT_EQ(opened.Int(opened.GetPageDict(1), "N"), 2);
    EXPECT_EQ(opened.Int(opened.GetPageDict(1), "Rotate"), 90);
    EXPECT_EQ(opened.GetPageObjNums(), (std::vector<int32_t>{3, 5, 3}));
}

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
    EXPECT_EQ(opened.Int(opened.ResolveKeyDict(page, "Resources"), "A"), 2);
    EXPECT_FALSE(page->Has("Tabs"));
    double x0, y0, x1, y1;
    EXPECT_TRUE(opened.GetMediaBox(0, x0, y0, x1, y1));
    EXPECT_EQ(x1, 30);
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
    file.bytes.replace(row + 7, 10, "0000000011");

    OpenedFile opened(file);
    std::vector<std::thread> threads;
    std::atomic<int> wrong{0};
    for (int t = 0; t < 8; ++t) {
        threads.emplace_back([&, t] {
            for (int i = 20; i < kObjects; ++i) {
                const int objNum = 20 + (i * 7 + t * 31) % (kObjects - 20);
                const IPtr<IPdfObj> object = opened.GetObject(objNum);
                wrong += opened.Int(AsDict(object), "N") != objNum || opened.GetDecodedStream(object).size() != 200;
                wrong += opened.GetPageCount() != 1 || !opened.GetPageDict(0) || !opened.GetCatalog();
            }
        });
    }
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(wrong, 0);
    EXPECT_TRUE(opened.repairMode);
}

TEST(ParserContext, ReadsTheHeaderVersion) {
    const std::pair<std::string, int> cases[] = {{"%PDF-1.7\n", 7}, {"%PDF-2.0\n", 8}, {"junk%PDF-1.4", 4},
                                                 {"%PDF-1.", -1},   {"%PDF-1.9", -1},  {"", -1}};
    for (const auto& [bytes, version] : cases) {
        EXPECT_EQ(ReadPdfHeaderVersion(NewMemoryPdfStreamFromString(bytes)), version) << bytes;
    }
}

}  // namespace
}  // namespace tavro
