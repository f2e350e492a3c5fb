#include "app/pages/common/fields.h"

#include <gtest/gtest.h>

#include <tuple>

#include "app/pages/ocr/recogniser.h"
#include "app/pages/organise/page_sources.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

TEST(Fields, PageRanges) {
    const std::pair<std::u16string, PageList> cases[] = {
        {u"1-3,7", {1, 2, 3, 7}}, {u"7;1-3", {1, 2, 3, 7}}, {u"2 - 4", {2, 3, 4}}, {u" \t", {1, 2, 3, 4, 5, 6, 7, 8}},
        {u"6-100", {6, 7, 8}},    {u"2,2,1-2", {1, 2}},     {u"1,1000000", {1}},
    };
    for (const auto& [text, pages] : cases) EXPECT_EQ(ParsePageRange(text, 8), pages) << base::EncodeUtf8(text);
    for (const char16_t* text : {u"20", u"0", u"3-1", u"5-", u"-3", u"1,,2", u"1,2,", u"a", u"1a", u"1,1000001"}) {
        EXPECT_FALSE(ParsePageRange(text, 8)) << base::EncodeUtf8(text);
    }
    EXPECT_FALSE(ParsePageRange(u"", 0));
}

TEST(Fields, ASuffixGoesBeforeTheExtension) {
    EXPECT_EQ(InsertNameSuffix(u"/my.dir/a.b.pdf", u"_p2"), u"/my.dir/a.b_p2.pdf");
    EXPECT_EQ(InsertNameSuffix(u"/my.dir/file", u"_p2"), u"/my.dir/file_p2");
}

TEST(Recogniser, OnlyRealWordsOfItsTableCount) {
    const std::vector<OcrWord> words = ReadTesseractTsv(
        "level\tpage\n"
        "4\t1\t1\t1\t1\t0\t10\t20\t30\t40\t90\tline\n"
        "5\t1\t1\t1\t1\t1\t10\t20\t30\t40\t96.5\tGrüße\r\n"
        "5\t1\t1\t1\t1\t1\t10\t20\t30\t40\t-1\tunsure\n"
        "5\t1\t1\t1\t1\t1\t10\t20\t0\t40\t90\tthin\n"
        "5\t1\t1\t1\t1\t1\t10\t20\t30\t40\t95\t \n"
        "5\t1\t1\t1\t1\t10\t20\t30\t40\t95\tshort",
        0.5);
    ASSERT_EQ(words.size(), 1u);
    EXPECT_EQ(words[0].text, u"Grüße");
    EXPECT_EQ(words[0].box, (tavro::Rect{5, 10, 20, 30}));
}

TEST(Recogniser, TheWordsOfALineShareSizeAndBaselineAndDoNotTouch) {
    const std::vector<OcrWord> words = ReadTesseractTsv(
        "5\t1\t1\t1\t1\t1\t0\t100\t40\t24\t90\tthe\n"
        "5\t1\t1\t1\t1\t2\t50\t109\t105\t23\t90\tgauges\n"
        "5\t1\t1\t1\t1\t3\t150\t109\t15\t16\t90\ta\n"
        "5\t1\t1\t1\t1\t4\t170\t70\t4\t2\t60\t|\n"
        "5\t1\t2\t1\t1\t1\t400\t104\t40\t24\t90\tbeside\n",
        1);
    ASSERT_EQ(words.size(), 5u);
    for (const size_t i : {0u, 1u, 2u}) {
        EXPECT_NEAR(words[i].box.Height(), 24, 0.01);
        EXPECT_NEAR(words[i].box.y1 - kOcrDescent * 24, 125, 0.01);
    }
    EXPECT_LT(words[1].box.x1, words[2].box.x0 - 4);
    EXPECT_EQ(words[3].box, (tavro::Rect{170, 70, 174, 72}));
    EXPECT_EQ(words[4].box, (tavro::Rect{400, 104, 440, 128}));
}

TEST(Recogniser, WordsFollowTheLinesOfAPageThatLayAskew) {
    const int step = 120, rise = 3, count = 10;
    std::string table;
    for (int i = 0; i < count; ++i) {
        const int descent = i % 2 ? 5 : 0;
        table += "5\t1\t1\t1\t1\t1\t" + std::to_string(step * i) + "\t" + std::to_string(100 + rise * i) + "\t100\t" +
                 std::to_string(24 + descent) + "\t95\t" + (i % 2 ? "page" : "line") + "\n";
    }
    const std::vector<OcrWord> words = ReadTesseractTsv(table, 1);
    ASSERT_EQ(words.size(), static_cast<size_t>(count));
    for (int i = 0; i < count; ++i) {
        const tavro::Rect& box = words[static_cast<size_t>(i)].box;
        EXPECT_NEAR(box.y1 - kOcrDescent * box.Height(), 124 + rise * i - 1, 1) << i;
        EXPECT_NEAR(box.Height(), words[0].box.Height(), 1e-6);
    }
}

TEST(Recogniser, KeepsWhatItWasSureOf) {
    const auto table = [](const char* first, const char* second) {
        return std::string("5\t1\t1\t1\t1\t1\t0\t0\t40\t20\t") + first + "\tone\n5\t1\t1\t1\t1\t2\t50\t0\t40\t20\t" +
               second + "\ttwo\n";
    };
    EXPECT_EQ(ReadTesseractTsv(table("95", "93"), 1).size(), 2u);
    EXPECT_EQ(ReadTesseractTsv(table("95", "30"), 1).size(), 1u);
    EXPECT_EQ(ReadTesseractTsv(table("70", "40"), 1).size(), 0u);  // a page of such words is guesswork
}

// Blocks of lines in the recogniser's order, each line with its place in a grid; "|" parts words.
std::u16string ReadBack(std::initializer_list<std::vector<std::tuple<int, int, const char*>>> blocks) {
    std::string table;
    int block = 0, line = 0;
    for (const auto& lines : blocks) {
        ++block;
        for (const auto& [row, column, text] : lines) {
            const std::string number = "5\t1\t" + std::to_string(block) + "\t1\t" + std::to_string(++line) + "\t1\t";
            table += number + std::to_string(200 * column) + "\t" + std::to_string(40 * row + column) +
                     "\t90\t20\t95\t" + text + "\n";
        }
    }
    std::u16string read;
    for (const OcrWord& word : ReadTesseractTsv(table, 1)) read += word.text + u" ";
    return read;
}

TEST(Recogniser, ReadsATableInRowsAndATextInColumns) {
    EXPECT_EQ(ReadBack({{{0, 1, "Rent"}, {1, 1, "Fee"}, {2, 1, "Post"}, {3, 1, "Sum"}},
                        {{0, 0, "1"}, {1, 0, "2"}, {2, 0, "3"}, {3, 0, "4"}},
                        {{0, 2, "Paid"}, {1, 2, "12,50"}, {2, 2, "3,00"}, {3, 2, "15,50"}},
                        {{0, 3, "Had"}, {2, 3, "7,00"}, {3, 3, "7,00"}, {4, 3, "8,00"}},
                        {{9, 0, "Regards"}}}),
              u"1 Rent Paid Had 2 Fee 12,50 3 Post 3,00 7,00 4 Sum 15,50 7,00 8,00 Regards ");
    EXPECT_EQ(ReadBack({{{0, 0, "1"}, {1, 0, "2"}, {2, 0, "3"}, {3, 0, "4"}},  // numbers of lines
                        {{0, 1, "We"}, {1, 1, "agree"}, {2, 1, "on"}, {3, 1, "this"}},
                        {{0, 2, "and"}, {1, 2, "sign"}, {2, 2, "it"}, {3, 2, "here"}}}),
              u"1 2 3 4 We agree on this and sign it here ");
}

TEST(Recogniser, TellsHowALineIsTurned) {
    const struct {
        const char *first, *second;
        int32_t turn;
    } cases[] = {{"0\t0\t40\t20", "50\t0\t40\t20", 0},
                 {"0\t0\t20\t40", "0\t50\t20\t40", 1},
                 {"50\t0\t40\t20", "0\t0\t40\t20", 2},
                 {"0\t50\t20\t40", "0\t0\t20\t40", 3}};
    for (const auto& c : cases) {
        const std::vector<OcrWord> words =
            ReadTesseractTsv(std::string("5\t1\t1\t1\t1\t1\t") + c.first + "\t95\tone\n5\t1\t1\t1\t1\t2\t" + c.second +
                                 "\t95\ttwo\n5\t1\t1\t1\t2\t1\t300\t300\t9\t9\t95\talone\n",
                             1);
        ASSERT_EQ(words.size(), 3u);
        for (const OcrWord& word : words) EXPECT_EQ(word.turn, c.turn);
        EXPECT_GT(words[0].box.Width() * words[0].box.Height(), 500);
    }
}

}  // namespace
}  // namespace rireriredor::pages
