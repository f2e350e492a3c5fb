/*
 * Checks how page ranges and file names are read, and how the words that a text recogniser finds
 * are put in order. For the latter, the tests write the recogniser's table by hand, with tabs
 * between the columns; WordsOf parses it with ReadTsvLines and lets ArrangeReading settle boxes,
 * order and direction. The rows end with left, top, width, height, confidence and text, after
 * numbers that tell the block and line of a word. Other tests merge two readings, map names of
 * languages to codes, or measure and undo the skew of a drawn page.
 */
#include "app/pages/common/fields.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <tuple>

#include "app/pages/ocr/languages.h"
#include "app/pages/ocr/page_picture.h"
#include "app/pages/ocr/recognised_lines.h"
#include "app/pages/ocr/recogniser.h"
#include "app/pages/organise/page_sources.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

// `scale` turns the pixels of the table into units of the page. Words that are dropped as too
// doubtful go to `leftOut` if it is given.
std::vector<OcrWord> WordsOf(std::string_view table, double scale, std::vector<OcrWord>* leftOut = nullptr) {
    return ArrangeReading(ReadTsvLines(table), scale, leftOut);
}

TEST(Fields, PageRanges) {
    // The result is sorted and free of duplicates, and a blank text means all 8 pages. A range may
    // reach past the end and is cut: 6-100 gives 6 to 8. Digits, commas and dashes of other
    // scripts count like the plain ones.
    const std::pair<std::u16string, PageList> cases[] = {
        {u"1-3,7", {1, 2, 3, 7}}, {u"7;1-3", {1, 2, 3, 7}},
        {u"2 - 4", {2, 3, 4}},    {u" \t", {1, 2, 3, 4, 5, 6, 7, 8}},
        {u"6-100", {6, 7, 8}},    {u"2,2,1-2", {1, 2}},
        {u"1,1000000", {1}},      {u"1–3,\u00A07", {1, 2, 3, 7}},
        {u"١-٣،٧", {1, 2, 3, 7}}, {u"7；1－3", {1, 2, 3, 7}},
        {u"٢،٥–٧", {2, 5, 6, 7}},
    };
    for (const auto& [text, pages] : cases) EXPECT_EQ(ParsePageRange(text, 8), pages) << base::EncodeUtf8(text);
    // 20 alone fails, as none of its pages exists, and so does a range that runs backwards.
    // Numbers end at 1000000: one more is an error, while 1000000 itself is just cut off.
    for (const char16_t* text : {u"20", u"0", u"3-1", u"5-", u"-3", u"1,,2", u"1,2,", u"a", u"1a", u"1,1000001"}) {
        EXPECT_FALSE(ParsePageRange(text, 8)) << base::EncodeUtf8(text);
    }
    // Without pages, even a blank text gives no result rather than an empty list.
    EXPECT_FALSE(ParsePageRange(u"", 0));
}

TEST(Fields, ASuffixGoesBeforeTheExtension) {
    EXPECT_EQ(InsertNameSuffix(u"/my.dir/a.b.pdf", u"_p2"), u"/my.dir/a.b_p2.pdf");
    // The point in the folder's name doesn't start an extension.
    EXPECT_EQ(InsertNameSuffix(u"/my.dir/file", u"_p2"), u"/my.dir/file_p2");
}

TEST(Recogniser, OnlyRealWordsOfItsTableCount) {
    // Just the row with 96.5 is a word. The others are a row for a whole line, one with a
    // confidence of -1, one without width, one with blank text and one that lacks a column.
    const std::vector<OcrWord> words = WordsOf(
        "level\tpage\n"
        "4\t1\t1\t1\t1\t0\t10\t20\t90\t40\t90\tline\n"
        "5\t1\t1\t1\t1\t1\t10\t20\t90\t40\t96.5\tGrüße\r\n"
        "5\t1\t1\t1\t1\t1\t10\t20\t30\t40\t-1\tunsure\n"
        "5\t1\t1\t1\t1\t1\t10\t20\t0\t40\t90\tthin\n"
        "5\t1\t1\t1\t1\t1\t10\t20\t30\t40\t95\t \n"
        "5\t1\t1\t1\t1\t10\t20\t30\t40\t95\tshort",
        0.5);
    ASSERT_EQ(words.size(), 1u);
    EXPECT_EQ(words[0].text, u"Grüße");
    // At a scale of 0.5, left 10 becomes 5 and the right edge 10 + 90 becomes 50. The letters end
    // at (20 + 40) / 2 = 30, and the box reaches below that by the share for descenders.
    EXPECT_EQ(words[0].box.x0, 5);
    EXPECT_EQ(words[0].box.x1, 50);
    EXPECT_NEAR(words[0].box.y1 - kOcrDescent * words[0].box.Height(), 30, 1e-6);  // its letters stand on the baseline
}

TEST(Recogniser, TheWordsOfALineShareSizeAndBaseline) {
    const std::vector<OcrWord> words = WordsOf(
        "5\t1\t1\t1\t1\t1\t0\t100\t40\t24\t90\tthe\n"
        "5\t1\t1\t1\t1\t2\t50\t109\t105\t23\t90\tgauges\n"
        "5\t1\t1\t1\t1\t3\t150\t109\t15\t16\t90\ta\n"
        "5\t1\t1\t1\t1\t4\t170\t70\t4\t2\t60\t|\n"
        "5\t1\t2\t1\t1\t1\t400\t104\t40\t24\t90\tbeside\n",
        1);
    ASSERT_EQ(words.size(), 5u);
    for (const size_t i : {0u, 1u, 2u}) {
        // The line spans from 100, the top of "the", to 132, the bottom of "gauges". The baseline
        // follows from "the" and "a", which end at 124 and 125.
        EXPECT_NEAR(words[i].box.Height(), 31, 1);  // with the tall letters of "the" and what reaches down in "gauges"
        EXPECT_NEAR(words[i].box.y1 - kOcrDescent * words[i].box.Height(), 125, 1);
        EXPECT_EQ(words[i].box.Height(), words[0].box.Height());
        EXPECT_TRUE(words[i].hasBlankBehind);
    }
    EXPECT_EQ(words[1].box.x1, 155);  // a word ends where its letters do, also when the next one touches it
    // A mark of 4 by 2 pixels keeps its own box; stretched to the height of the line, it would
    // cover far more than was read.
    EXPECT_EQ(words[3].box, (tavro::Rect{170, 70, 174, 72}));
    EXPECT_FALSE(words[4].hasBlankBehind);
}

TEST(Recogniser, OnlyScriptsWithBlanksHaveThemBetweenTheirWords) {
    const std::vector<OcrWord> words = WordsOf(
        "5\t1\t1\t1\t1\t1\t0\t100\t60\t30\t90\t中关\n"
        "5\t1\t1\t1\t1\t2\t68\t100\t30\t30\t90\t村\n"
        "5\t1\t1\t1\t1\t3\t160\t100\t50\t30\t90\t北京\n"  // behind room for a character
        "5\t1\t1\t1\t1\t4\t196\t100\t30\t30\t90\t市\n"    // into which that box reaches
        "5\t1\t1\t1\t2\t1\t0\t200\t60\t30\t90\t“Why”\n"
        "5\t1\t1\t1\t2\t2\t68\t200\t60\t30\t90\t한국의\n"
        "5\t1\t1\t1\t2\t3\t136\t200\t60\t30\t90\t서울\n",
        1);
    ASSERT_EQ(words.size(), 7u);
    // Without blanks, a word reaches to the next one: the first ends at 68 instead of 60. The
    // second stays at 98, as the gap up to 160 is too wide to close, and the third is cut from 210
    // to 196, where the next begins. Words in the second line keep their ends and have blanks,
    // except behind the last.
    const std::pair<double, bool> expected[] = {{68, false}, {98, false}, {196, false}, {226, false},
                                                {60, true},  {128, true}, {196, false}};
    for (size_t i = 0; i < words.size(); ++i)
        EXPECT_EQ(std::pair(words[i].box.x1, words[i].hasBlankBehind), expected[i]) << i;
}

TEST(Recogniser, LinesOfOneSizeGetOneSize) {
    // The boxes are 24, 13 and 19 high just because of their letters: "highly" reaches up and
    // down, "same" does neither, "letter" only goes up. The heading has letters of both kinds as
    // well, so its 38 against 24 is a real difference in size.
    const std::vector<OcrWord> words = WordsOf(
        "5\t1\t1\t1\t1\t1\t0\t100\t80\t24\t90\thighly\n"
        "5\t1\t1\t1\t2\t1\t0\t137\t60\t13\t90\tsame\n"
        "5\t1\t1\t1\t3\t1\t0\t161\t60\t19\t90\tletter\n"
        "5\t1\t1\t1\t4\t1\t0\t200\t200\t38\t90\tHeading\n",
        1);
    ASSERT_EQ(words.size(), 4u);
    for (const size_t i : {1u, 2u}) EXPECT_EQ(words[i].box.Height(), words[0].box.Height());
    EXPECT_GT(words[3].box.Height(), 1.5 * words[0].box.Height());
    for (const size_t i : {1u, 2u}) {
        // Top plus height of the two words: 137 + 13 = 150 and 161 + 19 = 180.
        const double baseline = 150 + 30 * (static_cast<double>(i) - 1);
        EXPECT_NEAR(words[i].box.y1 - kOcrDescent * words[i].box.Height(), baseline, 0.01);
    }
}

TEST(Recogniser, KeepsUnclearWordsAmongClearOnes) {
    // The first two words share a line, the third stands alone in another block. In the result "?"
    // marks an unclear word that was kept, and "-" one that was left out.
    const auto read = [](const char* first, const char* second, const char* third) {
        std::vector<OcrWord> leftOut;
        std::u16string text;
        for (const OcrWord& word : WordsOf(std::string("5\t1\t1\t1\t1\t1\t0\t0\t40\t20\t") + first +
                                               "\tone\n5\t1\t1\t1\t1\t2\t50\t0\t40\t20\t" + second +
                                               "\ttwo\n5\t1\t2\t1\t1\t1\t0\t90\t40\t20\t" + third + "\tthree\n",
                                           1, &leftOut)) {
            text += word.text + (word.isUnclear ? u"? " : u" ");
        }
        for (const OcrWord& word : leftOut) text += u"-" + word.text;
        return text;
    };
    EXPECT_EQ(read("95", "93", "90"), u"one two three ");
    // A confidence of 30 is enough beside a clear word in the same line, but the word is marked.
    EXPECT_EQ(read("95", "30", "90"), u"one two? three ");
    EXPECT_EQ(read("95", "93", "30"), u"one two -three");  // as from a picture
    EXPECT_EQ(read("70", "40", "10"), u"");                // a page of such words is guesswork
}

// A column of row numbers is often read upwards, and as more words than the table has lines of several.
TEST(Recogniser, APageLiesAsItsWordsDo) {
    std::string upwards, table;
    // Eight words of one line climb from 400 to 120, while the table has eight lines of one word
    // each. Counting pairs of neighbouring words alone would turn the page.
    for (int row = 0; row < 8; ++row) {
        const std::string y = std::to_string(400 - 40 * row), number = std::to_string(row + 1);
        upwards += "5\t1\t1\t1\t1\t" + number + "\t0\t" + y + "\t20\t30\t90\tRP\n";
        table += "5\t1\t2\t1\t" + number + "\t1\t100\t" + std::to_string(120 + 40 * row) + "\t40\t20\t90\t4.5\n";
    }
    const std::vector<OcrWord> words = WordsOf(upwards + table, 1);
    ASSERT_EQ(words.size(), 16u);
    // Turn 0 is for the cells of the table; the words of the climbing column have another.
    EXPECT_EQ(std::ranges::count(words, 0, &OcrWord::turn), 8);
    EXPECT_EQ(TurnOfPage(ReadTsvLines(upwards + table)), 0);
    EXPECT_EQ(TurnOfPage(ReadTsvLines("5\t1\t1\t1\t1\t1\t0\t300\t20\t90\t90\tHours\n"
                                      "5\t1\t1\t1\t1\t2\t0\t200\t20\t90\t90\tworked\n")),
              3);
    // Each cell of a table may be a line.
    EXPECT_EQ(TurnOfPage(ReadTsvLines("5\t1\t1\t1\t1\t1\t100\t300\t90\t20\t90\tHours\n"
                                      "5\t1\t1\t1\t2\t1\t110\t260\t40\t20\t90\t4.5\n")),
              2);
    EXPECT_EQ(TurnOfPage(ReadTsvLines("5\t1\t1\t1\t1\t1\t100\t300\t20\t90\t90\tHours\n"
                                      "5\t1\t1\t1\t2\t1\t140\t310\t20\t40\t90\t4.5\n")),
              3);
}

TEST(Recogniser, AddsWhatAnotherReadingHasFound) {
    const auto word = [](double x, double y, double width, double confidence, const char16_t* text) {
        return ReadWord{{x, y, x + width, y + 20}, text, confidence};
    };
    // "nigea" and the long name are unclear, with 20 and 40, so a better reading might replace
    // them. The other words are certain and have to stay.
    const std::vector<ReadLine> first{{word(0, 0, 50, 95, u"Rye"), word(120, 0, 50, 95, u"sliced")},
                                      {word(0, 40, 200, 20, u"nigea")},
                                      {word(0, 80, 300, 40, u"example.org/a/long/name")},
                                      {word(0, 140, 50, 95, u"Rice"), word(200, 140, 30, 95, u"6.")}};
    const struct {
        const char* what;
        ReadLine other;
        // "bread" fits between 50 and 120, so it joins the line, but "Rve" doesn't displace the
        // certain "Rye". A word at 400 is too far from 170 and gets a line of its own. "32" starts
        // 7 behind "6." and is joined to it without a blank. "name" covers just a part of the long
        // word and must not replace it.
        std::u16string all;
    } cases[] = {
        {"a word within a line", {word(0, 0, 50, 95, u"Rve"), word(60, 0, 50, 90, u"bread")}, u"Rye bread sliced"},
        {"far from it", {word(0, 0, 50, 95, u"Rye"), word(400, 0, 40, 90, u"3.40")}, u"Rye sliced / 3.40 / nigea"},
        {"an unclear one", {word(400, 0, 40, 50, u"3.40")}, u"Rye sliced"},
        {"in place of unclear ones", {word(0, 40, 90, 95, u"Green"), word(100, 40, 90, 95, u"tea")}, u"Green tea"},
        {"the rest of a number", {word(237, 140, 30, 95, u"32")}, u"Rice 6.32"},
        {"a part of one", {word(250, 80, 50, 95, u"name")}, u"example.org/a/long/name"},
    };
    for (const auto& c : cases) {
        std::vector<ReadLine> lines = first;
        AddMissingWords(lines, {c.other});
        std::u16string text;
        for (const ReadLine& line : lines) {
            for (const ReadWord& one : line) text += one.text + u" ";
            text += u"/ ";
        }
        EXPECT_NE(text.find(c.all), text.npos) << c.what << ": " << base::EncodeUtf8(text);
        // The misread word may disappear in the one case that has something better for its place.
        EXPECT_EQ(text.find(u"nigea") == text.npos, c.all == u"Green tea") << c.what;
    }
}

TEST(Recogniser, KnowsLanguagesByTheirNames) {
    for (const char16_t* text : {u"German", u"german", u"deu"}) EXPECT_EQ(LanguageCode(text), "deu");
    for (const char16_t* text : {u"German and English", u"German + english", u"deu+eng"}) {
        EXPECT_EQ(LanguageCode(text), "deu+eng");
    }
    // What is already a code comes back as it is.
    EXPECT_EQ(LanguageCode(u"script/Latin"), "script/Latin");
    EXPECT_EQ(LanguageName("deu+eng"), u"German and English");
}

// Rows of words, in two columns, on grey paper.
GreyPicture PrintedPage() {
    GreyPicture page{1000, 1400};
    // Row gives the offset of a row's first pixel, so Row(height) is the size of the whole
    // picture.
    page.pixels.assign(page.Row(page.height), 200);
    for (int32_t y = 100; y < 1300; y += 25) {
        for (int32_t x = 80; x < 920; ++x) {
            // Leaves a gap of 12 pixels in every 60 between words, and the space between the two
            // columns.
            if (x % 60 < 12 || (x > 480 && x < 520)) continue;
            for (int32_t i = 0; i < 10; ++i) page.pixels[page.Row(y + i) + static_cast<size_t>(x)] = 20;
        }
    }
    return page;
}

TEST(Recogniser, FindsHowAPageLiesAndTurnsItStraight) {
    const GreyPicture page = PrintedPage();
    EXPECT_EQ(SkewOf(page), 0);
    // A blank page has no lines to measure and must count as straight.
    EXPECT_EQ(SkewOf({1000, 1400, std::vector<uint8_t>(1'400'000, 255)}), 0);
    tavro::Matrix toOriginal;
    const double degree = std::numbers::pi / 180;
    for (const double skew : {-8 * degree, -1 * degree, 0.4 * degree, 5 * degree}) {
        // Turning the straight page by the opposite angle makes a page with a known skew.
        const GreyPicture askew = Straightened(page, -skew, toOriginal);
        EXPECT_NEAR(SkewOf(askew), skew, 0.05 * degree);
        // The corner of the first word comes from where it was.
        const tavro::Point corner = toOriginal.Inverted().Apply(tavro::Point{92, 100});
        const GreyPicture straight = Straightened(askew, skew, toOriginal);
        const tavro::Point found = toOriginal.Inverted().Apply(corner);
        const auto at = [&](int32_t x, int32_t y) {
            return straight.pixels[straight.Row(static_cast<int32_t>(found.y) + y) + static_cast<size_t>(found.x) +
                                   static_cast<size_t>(x)];
        };
        // Three pixels below the edge there must be ink, drawn with 20, and three above it paper,
        // with 200. The limits leave room for greys that come from turning twice.
        EXPECT_LT(at(3, 3), 60);
        EXPECT_GT(at(3, -3), 160);
    }
}

// Blocks of lines in the recogniser's order, each line with its place in a grid; "|" parts words.
std::u16string ReadBack(std::initializer_list<std::vector<std::tuple<int, int, const char*>>> blocks) {
    std::string table;
    int block = 0, line = 0;
    for (const auto& lines : blocks) {
        ++block;
        for (const auto& [row, column, text] : lines) {
            const std::string number = "5\t1\t" + std::to_string(block) + "\t1\t" + std::to_string(++line) + "\t1\t";
            // A column is 200 wide and a row 40 high. Each column lies one pixel lower than the
            // last, so rows can't be found by equal heights.
            table += number + std::to_string(200 * column) + "\t" + std::to_string(40 * row + column) +
                     "\t90\t20\t95\t" + text + "\n";
        }
    }
    std::u16string read;
    for (const OcrWord& word : WordsOf(table, 1)) read += word.text + u" ";
    return read;
}

TEST(Recogniser, ReadsATableInRowsAndATextInColumns) {
    // The blocks arrive by column and not from left to right, yet the result goes row by row.
    // Missing cells are skipped: "Had" has nothing in the second row, and 8,00 follows in a row of
    // its own. "Regards" lies far below the table and comes last.
    EXPECT_EQ(ReadBack({{{0, 1, "Rent"}, {1, 1, "Fee"}, {2, 1, "Post"}, {3, 1, "Sum"}},
                        {{0, 0, "1"}, {1, 0, "2"}, {2, 0, "3"}, {3, 0, "4"}},
                        {{0, 2, "Paid"}, {1, 2, "12,50"}, {2, 2, "3,00"}, {3, 2, "15,50"}},
                        {{0, 3, "Had"}, {2, 3, "7,00"}, {3, 3, "7,00"}, {4, 3, "8,00"}},
                        {{9, 0, "Regards"}}}),
              u"1 Rent Paid Had 2 Fee 12,50 3 Post 3,00 7,00 4 Sum 15,50 7,00 8,00 Regards ");
    // Also a grid, but of running text, so each column has to be read to its end before the next.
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
            WordsOf(std::string("5\t1\t1\t1\t1\t1\t") + c.first + "\t95\tone\n5\t1\t1\t1\t1\t2\t" + c.second +
                        "\t95\ttwo\n5\t1\t1\t1\t2\t1\t300\t300\t9\t9\t95\talone\n",
                    1);
        ASSERT_EQ(words.size(), 3u);
        // The single small word has no neighbour to tell its direction and takes that of the
        // others.
        for (const OcrWord& word : words) EXPECT_EQ(word.turn, c.turn);
        // The first word measures 40 by 20, so 800; the lone one has just 81 and must not come
        // first.
        EXPECT_GT(words[0].box.Width() * words[0].box.Height(), 500);
    }
}

}  // namespace
}  // namespace rireriredor::pages
