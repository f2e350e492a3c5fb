#include "app/export/office/page_layout.h"
#include "engine/api/pages.h"

#include "samples.h"

using namespace rireriredor::exports;

namespace {

PageTextItem Item(double left, double right, double y, const char16_t* text) {
    return {left, right, y, 10, text};
}

// Rows end with ";", and "|" leads to the next column.
std::string Shown(const PageTextLayout& layout) {
    std::string text;
    for (const PageTextRow& row : layout.rows) {
        int32_t column = 0;
        for (const PageTextCell& cell : row.cells) {
            for (; column < cell.column; ++column) text += '|';
            text += base::EncodeUtf8(cell.text);
            EXPECT_LT(cell.column, layout.columnCount);
        }
        text += ';';
    }
    return text;
}

}  // namespace

TEST(PageLayout, ItemsBecomeRowsCellsAndColumns) {
    const struct {
        const char* what;
        std::vector<PageTextItem> items;
        const char* expected;
    } cases[] = {
        {"touching", {Item(50, 100, 700, u"a"), Item(101, 110, 700, u"b")}, "ab;"},
        {"a word apart, drawn backwards", {Item(103, 110, 700, u"b "), Item(50, 100, 700, u" a")}, "a b;"},
        {"no second blank", {Item(50, 100, 700, u"a "), Item(103, 110, 700, u"b")}, "a b;"},
        {"a cell apart", {Item(50, 100, 700, u"a"), Item(113, 120, 700, u"b")}, "a|b;"},
        {"left of the origin", {Item(-200, -150, 700, u"a"), Item(-100, -90, 700, u"b")}, "a|b;"},
        {"covered by a long item",
         {Item(0, 100, 700, u"a"), Item(10, 20, 700, u"b"), Item(99, 110, 700, u"c")},
         "abc;"},
        {"rows are measured from their top",
         {Item(0, 5, 694, u"c"), Item(0, 5, 697, u"a"), Item(5, 9, 700, u"b")},
         "ab;c;"},
        {"indented below a heading", {Item(72, 200, 700, u"head"), Item(90, 200, 680, u"body")}, "head;    body;"},
        {"indented far",
         {Item(0, 5, 700, u"a"), Item(500, 505, 680, u"b")},
         "a;                                        b;"},
        {"an empty cell",
         {Item(0, 9, 700, u"a"), Item(100, 109, 700, u"b"), Item(200, 209, 700, u"c"), Item(0, 9, 680, u"d"),
          Item(201, 209, 680, u"e"), Item(100, 109, 660, u"f")},
         "a|b|c;d||e;|f;"},
        {"right-aligned below a heading, with an empty cell between",
         {Item(0, 15, 700, u"n"), Item(50, 80, 700, u"name"), Item(1, 47, 690, u"1%"), Item(50, 80, 690, u"x"),
          Item(1, 47, 680, u"2%"), Item(1, 47, 670, u"3%"), Item(50, 80, 670, u"y")},
         "n|name;1%|x;2%;3%|y;"},
        {"numbers right before the next column, without a heading",
         {Item(0, 47, 700, u"1"), Item(50, 80, 700, u"b"), Item(0, 47, 690, u"2"), Item(50, 80, 690, u"d"),
          Item(0, 47, 680, u"3"), Item(50, 80, 680, u"f")},
         "1|b;2|d;3|f;"},
        {"headings close together, centred over right-aligned numbers",
         {Item(50, 95, 700, u"Quantity"), Item(102, 120, 700, u"Unit"), Item(123, 145, 700, u"price"),
          Item(80, 95, 690, u"12"), Item(120, 150, 690, u"3.50"), Item(85, 95, 680, u"7"), Item(125, 150, 680, u"12")},
         "Quantity|Unit price;      12|3.50;       7|12;"},
        {"a number that TeX has set as mathematics",
         {Item(50, 58, 700, u"1,"),
          {59.7, 75, 700, 10, u"200.50", true},
          Item(50, 58, 680, u"1,"),
          {60.5, 75, 680, 10, u"200", true}},
         "1,200.50;1, 200;"},
        {"a title over them",
         {Item(50, 95, 700, u"Quantity"), Item(98, 120, 700, u"and"), Item(123, 145, 700, u"price"),
          Item(70, 85, 690, u"12"), Item(120, 150, 690, u"3.50"), Item(75, 85, 680, u"7"), Item(125, 150, 680, u"12")},
         "Quantity and price;    12|3.50;     7|12;"},
        {"leaders",
         {Item(50, 80, 700, u"Wages"), Item(95, 97, 700, u"."), Item(110, 112, 700, u"."), Item(125, 127, 700, u"."),
          Item(140, 142, 700, u"."), Item(160, 165, 700, u"7"), Item(50, 80, 680, u"Tax"), Item(83, 95, 680, u"......"),
          Item(95, 100, 680, u"8"), Item(50, 80, 660, u"Rest"), Item(95, 97, 660, u".")},
         "Wages|7;Tax|8;Rest;"},
        {"words of a paragraph that happen to line up",
         {Item(0, 47, 700, u"a"), Item(50, 80, 700, u"b"), Item(0, 47, 690, u"c"), Item(50, 80, 690, u"d"),
          Item(0, 47, 680, u"e"), Item(50, 80, 680, u"f")},
         "a b;c d;e f;"},
    };
    for (const auto& [what, items, expected] : cases) EXPECT_EQ(Shown(ArrangeTextItems(items)), expected) << what;
}

TEST(PageLayout, AHundredThousandEdgesFitASpreadsheet) {
    std::vector<PageTextItem> items;
    for (int i = 0; i < 100'000; ++i) items.push_back(Item(i * 20.0, i * 20.0 + 1, 700, u"x"));
    const PageTextLayout layout = ArrangeTextItems(items);
    ASSERT_EQ(layout.columnCount, kMostColumns);
    EXPECT_EQ(std::ranges::count(Shown(layout), 'x'), 100'000);
}

TEST(PageLayout, ATableIsReadAsItStandsHoweverThePageIsTurned) {
    const std::string table = TextAt(100, 300, "Item") + TextAt(200, 300, "Price") + TextAt(150, 290, "  ") +
                              TextAt(200, 280, "1.50") + TextAt(100, 280, "Tea");
    const std::string box = "/MediaBox[0 0 612 792]";
    const OpenedPdf pdf(SamplePdf({{table},
                                   {table, box + "/Rotate 90"},
                                   {"0 1 -1 0 612 0 cm " + table, box + "/Rotate 90"},
                                   {"0 -1 1 0 0 792 cm " + table},
                                   {table + TextAt(10, 10, "cut off"), box + "/CropBox[50 50 500 500]"},
                                   {"0.9987 0.05 -0.05 0.9987 0 0 cm " + table, box + "/Rotate 90"}}));
    for (int32_t page = 1; page <= 6; ++page) {
        EXPECT_EQ(Shown(CollectPageTextItems(pdf.document, page)), "Item|Price;Tea|1.50;") << page;
    }
    EXPECT_TRUE(CollectPageTextItems(pdf.document, 7).rows.empty());
    EXPECT_EQ(tavro::pdfPageCount(pdf.document), 6);
    EXPECT_FALSE(tavro::pdfHasOpenPage(pdf.document));
}

TEST(PageLayout, ItIsWhatThePageShows) {
    const std::string box = "/Annots[<</Subtype/FreeText/Rect[195 290 300 312]/DA(/Helv 10 Tf 0 g)/Contents(Ann)>>]";
    // Gaps made by word spacing, as in tables of groff; and what is typed on the page.
    const OpenedPdf pdf(SamplePdf({{"40 Tw " + TextAt(100, 300, "A 12.5")}, {TextAt(100, 300, "Name:"), box}}));
    EXPECT_EQ(Shown(CollectPageTextItems(pdf.document, 1)), "A|12.5;");
    EXPECT_EQ(Shown(CollectPageTextItems(pdf.document, 2)), "Name:|Ann;");
}

TEST(PageLayout, RightToLeftCellsAreInTheOrderOfReading) {
    const OpenedPdf pdf(SamplePdf({{TextAt(100, 300, "cba", "H") + TextAt(200, 300, "12")}}));
    EXPECT_EQ(Shown(CollectPageTextItems(pdf.document, 1)), "\u05D0\u05D1\u05D2|12;");
}
