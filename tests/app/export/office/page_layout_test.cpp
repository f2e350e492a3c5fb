/*
 * Checks how pieces of text with known positions on a page are arranged into rows, cells and
 * columns. The first tests build the pieces by hand, some with vertical lines beside them, and
 * pass them to ArrangeTextItems. The later ones write small PDFs and read them through
 * CollectPageTextItems, so that turned pages, annotations and Hebrew text are covered too. Both
 * ways end in a PageTextLayout, which Shown turns into one short string that is compared with the
 * expected one. The tests share no state, and each may run alone.
 */
#include "app/export/office/page_layout.h"

#include <ranges>

#include "engine/api/pages.h"

#include "samples.h"

using namespace rireriredor::exports;

namespace {

using tavro::PageTextItem;

// The members are filled by position, so this depends on their order in PageTextItem. Heights grow
// upwards: in the cases below, the top row has the largest y. The fourth member is the same for
// all items made here, so they differ just in edges, height and text.
PageTextItem Item(double left, double right, double y, const char16_t* text) {
    return {left, right, y, 10, text};
}

// A blank that is drawn in front of it, and one that is none
PageTextItem Drawn(double left, double right, double y, const char16_t* text) {
    // The blank is 3 wide, which is the gap that the cases leave in front of such a word, as from
    // 20 to 23.
    PageTextItem item = Item(left, right, y, text);
    item.followsBlank = true;
    item.blanks = 1;
    item.blankWidth = 3;
    return item;
}
// Sets the flag but leaves the number and width of the blanks as Item made them, so a gap is
// reported without a drawn character that would explain it.
PageTextItem Apart(double left, double right, double y, const char16_t* text) {
    PageTextItem item = Item(left, right, y, text);
    item.followsBlank = true;
    return item;
}

// Rows end with ";", and "|" leads to the next column.
std::string Shown(const PageTextLayout& layout) {
    // The bars in front of a cell add up to its column index, so an empty cell shows as two bars
    // in a row: cells in columns 0 and 2 become "d||e;". This needs the cells of a row in
    // ascending order of column. Two cells with the same column would run together without a bar.
    std::string text;
    for (const PageTextRow& row : layout.rows) {
        // Starts again at 0 for each row, as column indices count from the edge of the page and
        // not from the row's first cell. A row whose first cell is in column 1 therefore begins
        // with a bar.
        int32_t column = 0;
        for (const PageTextCell& cell : row.cells) {
            for (; column < cell.column; ++column) text += '|';
            text += base::EncodeUtf8(cell.text);
            // Every layout that is shown gets this check as well, so no test has to ask for it. It
            // is not an ASSERT, because those return without a value and can't stand in a function
            // that returns a string.
            EXPECT_LT(cell.column, layout.columnCount);
        }
        text += ';';
    }
    return text;
}

}  // namespace

// The first cases pin down what a gap means for plain items: 1 unit (100 to 101) joins the texts,
// 3 units give a blank, and 13 units begin a new column. A blank that the text already has is not
// doubled. The order of the input doesn't matter, as the second case passes the right item first.
TEST(PageLayout, ItemsBecomeRowsCellsAndColumns) {
    // Rows are measured from their top and not from neighbour to neighbour: 700 and 697 share a
    // row, but 694 is 6 below the top and begins the next one, though it is only 3 below 697. A
    // single column keeps its indentation as leading blanks, 18 units giving four. That does not
    // go on without limit: 500 units give far fewer blanks than this rate would.
    const struct {
        const char* what;
        // Often the edges alone don't decide. "numbers right before the next column" and "words of
        // a paragraph that happen to line up" have the same edges, 0 to 47 and 50 to 80 in three
        // rows. Digits on the left make two columns there, while letters make one line with a
        // blank. A change to one of these cases should be checked against the other.
        std::vector<PageTextItem> items;
        // Columns belong to the whole page, not to a row. In the case of debit and credit, amounts
        // at 60 to 85 and at 110 to 135 never meet in a row, yet they get columns 1 and 2, so the
        // credit rows show an empty cell as in "b||13.50;".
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
        {"centred in the first column of a table, and indented there",
         {Item(0, 40, 700, u"cities"), Item(60, 70, 700, u"a"), Item(10, 30, 690, u"Rom"), Item(60, 70, 690, u"b"),
          Item(15, 25, 680, u"Ulm"), Item(60, 70, 680, u"c"), Item(0, 40, 500, u"sum"), Item(60, 70, 500, u"d"),
          Item(8, 28, 490, u"tea"), Item(60, 70, 490, u"e"), Item(8, 35, 480, u"wine"), Item(60, 70, 480, u"f")},
         "cities|a;Rom|b;Ulm|c;sum|d;  tea|e;  wine|f;"},
        {"a heading that is centred over the first column, and one over an outline, which begins where others do",
         {Item(20, 40, 700, u"Name"), Item(90, 99, 700, u"a"), Item(0, 55, 690, u"Anna Berg"), Item(90, 99, 690, u"b"),
          Item(0, 50, 680, u"Tim Roth"), Item(90, 99, 680, u"c"), Item(10, 30, 400, u"Cash"), Item(60, 69, 400, u"d"),
          Item(0, 30, 390, u"Assets"), Item(60, 69, 390, u"e"), Item(10, 35, 380, u"Goods"), Item(60, 69, 380, u"f")},
         "Name|a;Anna Berg|b;Tim Roth|c;  Cash|d;Assets|e;  Goods|f;"},
        {"dates to the right of their heading",
         {Item(0, 20, 700, u"Day"), Item(90, 99, 700, u"a"), Item(20, 60, 690, u"2025-03-01"), Item(90, 99, 690, u"b"),
          Item(20, 60, 680, u"2025-03-02"), Item(90, 99, 680, u"c")},
         "Day|a;2025-03-01|b;2025-03-02|c;"},
        {"whole lines of a text in the first column, further in",
         {Item(0, 80, 700, u"All that"), Item(99, 105, 700, u"a"), Item(0, 80, 690, u"was sold"),
          Item(99, 105, 690, u"b"), Item(10, 80, 680, u"and what"), Item(99, 105, 680, u"c"),
          Item(10, 80, 670, u"is still"), Item(99, 105, 670, u"d"), Item(10, 80, 660, u"here now"),
          Item(99, 105, 660, u"e")},
         "All that|a;was sold|b;  and what|c;  is still|d;  here now|e;"},
        {"an empty cell",
         {Item(0, 9, 700, u"a"), Item(100, 109, 700, u"b"), Item(200, 209, 700, u"c"), Item(0, 9, 680, u"d"),
          Item(201, 209, 680, u"e"), Item(100, 109, 660, u"f")},
         "a|b|c;d||e;|f;"},
        {"right-aligned below a heading, with an empty cell between",
         {Item(0, 15, 700, u"n"), Item(50, 80, 700, u"name"), Item(1, 47, 690, u"1%"), Item(50, 80, 690, u"x"),
          Item(1, 47, 680, u"2%"), Item(1, 47, 670, u"3%"), Item(50, 80, 670, u"y")},
         "n|name;1%|x;2%;3%|y;"},
        {"debit and credit that never share a row",
         {Item(0, 20, 700, u"a"), Item(60, 85, 700, u"12.50"), Item(0, 20, 690, u"b"), Item(110, 135, 690, u"13.50"),
          Item(0, 20, 680, u"c"), Item(60, 85, 680, u"14.50"), Item(0, 20, 670, u"d"), Item(110, 135, 670, u"15.50"),
          Item(0, 20, 660, u"e"), Item(60, 85, 660, u"16.50"), Item(0, 20, 650, u"f"), Item(110, 135, 650, u"17.50")},
         "a|12.50;b||13.50;c|14.50;d||15.50;e|16.50;f||17.50;"},
        {"days of a month",
         {Item(0, 10, 700, u"01"), Item(13, 30, 700, u"Oct"), Item(50, 80, 700, u"a"), Item(0, 10, 680, u"02"),
          Item(13, 30, 680, u"Oct"), Item(50, 80, 680, u"b"), Item(0, 10, 660, u"03"), Item(13, 30, 660, u"Okt."),
          Item(50, 80, 660, u"c")},
         "01 Oct|a;02 Oct|b;03 Okt.|c;"},
        {"numbers right before the next column, without a heading",
         {Item(0, 47, 700, u"1"), Item(50, 80, 700, u"b"), Item(0, 47, 690, u"2"), Item(50, 80, 690, u"d"),
          Item(0, 47, 680, u"3"), Item(50, 80, 680, u"f")},
         "1|b;2|d;3|f;"},
        {"headings that are centred over short texts, and come again",
         {Item(58, 82, 720, u"Name"), Item(185, 215, 720, u"Street"), Item(264, 286, 720, u"Paid"),
          Item(0, 45, 700, u"Anna Berg"), Item(145, 203, 700, u"Lindenweg 4"), Item(255, 280, 700, u"12.00"),
          Item(0, 40, 680, u"Tim Roth"), Item(145, 195, 680, u"Am Hafen 17"), Item(255, 280, 680, u"24.00"),
          Item(58, 82, 660, u"Name"), Item(185, 215, 660, u"Street"), Item(264, 286, 660, u"Paid"),
          Item(0, 42, 640, u"Mia Voss"), Item(145, 200, 640, u"Kirchplatz 2"), Item(255, 280, 640, u"36.00")},
         "Name|Street|Paid;Anna Berg|Lindenweg 4|12.00;Tim Roth|Am Hafen 17|24.00;"
         "Name|Street|Paid;Mia Voss|Kirchplatz 2|36.00;"},
        {"no headings: one sum is a credit, the others are debits",
         {Item(0, 60, 700, u"Salary May"), Item(180, 200, 700, u"950.00"), Item(0, 25, 690, u"Rent"),
          Item(120, 140, 690, u"410.00"), Item(0, 30, 680, u"Phone"), Item(125, 140, 680, u"25.00")},
         "Salary May||950.00;Rent|410.00;Phone|25.00;"},
        {"headings close together, centred over right-aligned numbers",
         {Item(50, 95, 700, u"Quantity"), Item(102, 120, 700, u"Unit"), Item(123, 145, 700, u"price"),
          Item(80, 95, 690, u"12"), Item(120, 150, 690, u"3.50"), Item(85, 95, 680, u"7"), Item(125, 150, 680, u"12")},
         "Quantity|Unit price;12|3.50;7|12;"},
        {"a number that TeX has set as mathematics",
         {Item(50, 58, 700, u"1,"),
          {59.7, 75, 700, 10, u"200.50", true},
          Item(50, 58, 680, u"1,"),
          {60.5, 75, 680, 10, u"200", true}},
         "1,200.50;1, 200;"},
        {"a title over them",
         {Item(50, 95, 700, u"Quantity"), Item(98, 120, 700, u"and"), Item(123, 145, 700, u"price"),
          Item(70, 85, 690, u"12"), Item(120, 150, 690, u"3.50"), Item(75, 85, 680, u"7"), Item(125, 150, 680, u"12")},
         "Quantity and price;12|3.50;7|12;"},
        {"leaders",
         {Item(50, 80, 700, u"Wages"), Item(95, 97, 700, u"."), Item(110, 112, 700, u"."), Item(125, 127, 700, u"."),
          Item(140, 142, 700, u"."), Item(160, 165, 700, u"7"), Item(50, 80, 680, u"Tax"), Item(83, 95, 680, u"......"),
          Item(95, 100, 680, u"8"), Item(50, 80, 660, u"Rest"), Item(95, 97, 660, u".")},
         "Wages|7;Tax|8;Rest;"},
        {"narrow columns below a text, where blanks are drawn",
         {Item(0, 20, 720, u"All"), Drawn(23, 40, 720, u"of"), Drawn(43, 60, 720, u"it"), Drawn(63, 80, 720, u"is"),
          Drawn(83, 99, 720, u"new"), Item(5, 10, 700, u"1"), Apart(12, 40, 700, u"Oak"), Item(5, 10, 690, u"2"),
          Apart(12, 30, 690, u"Tin"), Item(5, 10, 680, u"3"), Apart(12, 35, 680, u"Box")},
         "All of it is new;1|Oak;2|Tin;3|Box;"},
        {"words of a paragraph that happen to line up",
         {Item(0, 47, 700, u"a"), Item(50, 80, 700, u"b"), Item(0, 47, 690, u"c"), Item(50, 80, 690, u"d"),
          Item(0, 47, 680, u"e"), Item(50, 80, 680, u"f")},
         "a b;c d;e f;"},
    };
    // Only words are passed and no lines, so the columns must follow from the text alone. A failed
    // case doesn't stop the loop, and its description tells which one it was.
    for (const auto& [what, items, expected] : cases)
        EXPECT_EQ(Shown(tavro::ArrangeTextItems({.words = items})), expected) << what;
}

// A gap that would split a table row must not split a sentence. "_" leaves 22 units between two
// words, more than the 13 that make a new cell in the test above, and still "goes _ on here and
// on" expects a single blank. The same gap does part the cells of "item _ price _ place", so the
// words and lines around it decide.
TEST(PageLayout, ASentenceStaysWholeHoweverWideItsGapsAre) {
    // Words of 18 points with 2 between them; "_" is a gap.
    const auto line = [](double y, std::u16string_view words, std::vector<PageTextItem>& items) {
        // Each line begins at 0 again, so the word with index n stands at 20 * n in every line.
        // Words of different lines thus have the same left edges, which is what makes a paragraph
        // look like a table.
        double x = 0;
        for (const auto word : std::views::split(words, u' ')) {
            // Item takes a pointer to text that ends in a zero, and a piece of a split view has no
            // such end, so it is copied first.
            const std::u16string text(word.begin(), word.end());
            // A "_" adds no item but still moves x on. At the start of a line it becomes an
            // indentation of 20 units, which the second case expects as four blanks.
            if (text != u"_") items.push_back(Item(x, x + 18, y, text.c_str()));
            x += 20;
        }
    };
    const struct {
        const char* what;
        std::vector<std::u16string_view> lines;
        const char* expected;
    } cases[] = {
        {"over several lines",
         {u"All that is in it", u"goes _ on here and on", u"(there it is _ too) for you."},
         "All that is in it;goes on here and on;(there it is too) for you.;"},
        {"further in than the line above",
         {u"All that is in it", u"_ goes _ on here"},
         "All that is in it;    goes on here;"},
        {"a table below a text",
         {u"All that is in it", u"item _ price _ place", u"oak _ old _ here"},
         "All that is in it;item|price|place;oak|old|here;"},
        {"a value below a text", {u"All that is in it", u"costs _ 12.50"}, "All that is in it;costs|12.50;"},
        {"an option with a long name",
         {u"-h _ Help for all of you", u"-m one _ Load one of them"},
         "-h|Help for all of you;-m one|Load one of them;"},
    };
    for (const auto& [what, lines, expected] : cases) {
        std::vector<PageTextItem> items;
        // Lines are 12 units apart, at 700, 688 and 676, far enough for each to be a row of its
        // own.
        for (size_t i = 0; i < lines.size(); ++i) line(700 - 12.0 * static_cast<double>(i), lines[i], items);
        EXPECT_EQ(Shown(tavro::ArrangeTextItems({.words = items})), expected) << what;
    }
    // Three drawn blanks fill the whole gap from 40 to 49 behind a full stop. They must neither
    // begin a new cell nor show as more than one blank.
    PageTextItem next = Drawn(49, 80, 700, u"It");
    next.blanks = 3;
    next.blankWidth = 9;
    EXPECT_EQ(Shown(tavro::ArrangeTextItems({.words = {Item(0, 17, 700, u"It"), Drawn(20, 40, 700, u"is."), next}})),
              "It is. It;");
}

// Each table ends with its totals, which stand in the column that they add up.
TEST(PageLayout, AmountsWithACommonRightEndAreOneColumn) {
    // Gives each character 5 units and keeps the right edge fixed, so longer sums reach further
    // left. "£28,865,995.00" has 14 characters and spans 120 to 190, which covers the column
    // before it, where "985.00" spans 120 to 150. Only its right end tells that it belongs to the
    // last column.
    const auto amount = [](double right, double y, const char16_t* text) {
        return Item(right - 5.0 * static_cast<double>(std::u16string_view(text).size()), right, y, text);
    };
    // For pieces that carry different cell numbers although they touch. "(", "₩" and "31,288)"
    // have the numbers 2, 3 and 4, meet at 101 and 107, and are expected as one cell.
    const auto drawn = [](int32_t cell, double left, double right, const char16_t* text) {
        PageTextItem item = Item(left, right, 700, text);
        item.cell = cell;
        return item;
    };
    // A common right end is not taken too exactly: "(117)" ends at 153 and still belongs to the
    // column that ends at 150. The last case shows how fine the line is between a cell and a
    // thousands group. Between "1" and "850,00" a gap of 3.8 parts two cells, while 2.8 gives one
    // sum. So does a gap of 6 when the "1" itself is 6 wide instead of 5.
    const struct {
        const char* what;
        std::vector<PageTextItem> items;
        const char* expected;
    } cases[] = {
        {"a total that stands over the column before",
         {Item(0, 20, 700, u"Oak"), amount(150, 700, u"985.00"), amount(190, 700, u"985.00"), Item(0, 20, 690, u"Tin"),
          amount(150, 690, u"0.05"), amount(190, 690, u"10.00"), Item(0, 20, 680, u"Sum"),
          amount(190, 680, u"£28,865,995.00")},
         "Oak|985.00|985.00;Tin|0.05|10.00;Sum||£28,865,995.00;"},
        {"losses whose bracket hangs out",
         {Item(0, 20, 700, u"a"), amount(150, 700, u"7"), amount(190, 700, u"5"), Item(0, 20, 690, u"b"),
          amount(153, 690, u"(117)"), Item(0, 20, 680, u"c"), amount(193, 680, u"(28,865,995)")},
         "a|7|5;b|(117);c||(28,865,995);"},
        {"debit and credit that only meet in their totals, a blank apart",
         {Item(0, 30, 700, u"Rent"), amount(150, 700, u"850,00"), Item(0, 30, 690, u"Sale"),
          amount(214, 690, u"1.250.000,00"), Item(0, 30, 680, u"Fee"), amount(214, 680, u"7,50"),
          Item(0, 30, 670, u"Sum"), amount(150, 670, u"850,00"), amount(214, 670, u"1.250.007,50"),
          Item(216, 221, 670, u"€")},
         "Rent|850,00;Sale||1.250.000,00;Fee||7,50;Sum|850,00|1.250.007,50 €;"},
        {"a heading over notes that is the first of its row",
         {amount(150, 700, u"Remarks"), amount(190, 700, u"2025"), Item(0, 90, 690, u"Sales"), amount(150, 690, u"3"),
          amount(190, 690, u"88.00"), Item(0, 90, 680, u"Total"), amount(190, 680, u"88.00")},
         "|Remarks|2025;Sales|3|88.00;Total||88.00;"},
        {"years to the left of the amounts below them",
         {Item(0, 30, 700, u"in £"), Item(60, 80, 700, u"2025"), Item(120, 140, 700, u"2024"), Item(0, 30, 690, u"Net"),
          amount(115, 690, u"8,100"), amount(175, 690, u"9,400"), Item(0, 30, 680, u"Tax"), amount(115, 680, u"610"),
          amount(175, 680, u"(450)"), Item(0, 30, 670, u"Sum"), amount(115, 670, u"7,490"), amount(175, 670, u"8,950")},
         "in £|2025|2024;Net|8,100|9,400;Tax|610|(450);Sum|7,490|8,950;"},
        {"text to the right margin, above and below",
         {Item(0, 190, 710, u"All that was sold in 2025 and what it cost"), Item(0, 20, 700, u"a"),
          amount(150, 700, u"1"), amount(190, 700, u"20"), Item(0, 190, 690, u"12,000"), Item(0, 190, 680, u"words")},
         "All that was sold in 2025 and what it cost;a|1|20;12,000;words;"},
        {"numbers that are set to the left, and end where those of another table do",
         {Item(0, 20, 700, u"a"), amount(50, 700, u"1"), amount(90, 700, u"2"), Item(0, 50, 680, u"1234567890"),
          amount(90, 680, u"2"), Item(0, 5, 670, u"1"), amount(90, 670, u"3")},
         "a|1|2;1234567890||2;1||3;"},
        {"years over amounts whose currency stands apart",
         {amount(100, 700, u"2020"), amount(170, 700, u"2021"), Item(0, 30, 690, u"Net"), Item(50, 55, 690, u"¥"),
          amount(105, 690, u"401,559"), Item(120, 125, 690, u"¥"), amount(175, 690, u"14,395"),
          Item(0, 30, 680, u"Tax"), amount(105, 680, u"30"), amount(175, 680, u"95")},
         "|2020|2021;Net|¥ 401,559|¥ 14,395;Tax|30|95;"},
        {"two columns of text, with the number of a formula",
         {Item(0, 90, 700, u"left"), Item(110, 190, 700, u"right"), Item(0, 90, 690, u"left"),
          Item(130, 150, 690, u"E = m"), amount(190, 690, u"(3)"), Item(0, 90, 680, u"left"),
          Item(110, 190, 680, u"right")},
         "left|right;left|E = m|(3);left|right;"},
        {"lines of a text, some of which end where a column above them does",
         {Item(5, 30, 700, u"in"), Item(50, 80, 700, u"out"), Item(6.5, 30, 690, u"tea"), Item(50, 80, 690, u"cup"),
          Item(0, 80, 680, u"One line of a text"), Item(110, 190, 680, u"right"), Item(0, 78, 670, u"and another"),
          Item(110, 180, 670, u"right"), Item(0, 80.2, 660, u"and the last"), Item(110, 185, 660, u"right")},
         "in|out;tea|cup;One line of a text||right;and another||right;and the last||right;"},
        {"a minus of the currency behind it, in a row that begins with a number",
         {Item(0, 5, 700, u"2"), Item(50, 70, 700, u"Gifts"), Item(98, 101, 700, u"-"), Item(101, 107, 700, u"₹"),
          amount(115, 700, u"5"), amount(150, 700, u"-"), Item(181, 187, 700, u"₹"), amount(200, 700, u"68")},
         "2|Gifts|-₹ 5|-|₹ 68;"},
        {"the same with a blank between, beside a minus that stands for nothing",
         {Item(0, 20, 700, u"Gifts"), Item(60, 65, 700, u"$"), amount(95, 700, u"88.10"), Item(124, 129, 700, u"–"),
          Item(132, 137, 700, u"$"), amount(170, 700, u"532.34"), Item(0, 20, 690, u"Rent"), Item(60, 65, 690, u"$"),
          amount(95, 690, u"12.50"), Item(124, 129, 690, u"–"), Item(142, 147, 690, u"$"), amount(170, 690, u"7.50")},
         "Gifts|$ 88.10||– $ 532.34;Rent|$ 12.50|–|$ 7.50;"},
        {"signs that are drawn apart from the digits that they touch",
         {Item(0, 5, 700, u"3"), drawn(1, 60, 70, u"1"), drawn(2, 98, 101, u"("), drawn(3, 101, 107, u"₩"),
          drawn(4, 107, 140, u"31,288)"), drawn(5, 170, 175, u"-")},
         "3|1|(₩31,288)|-;"},
        {"hours are no sums",
         {Item(0, 25, 700, u"10.00"), Item(28, 33, 700, u"-"), Item(36, 61, 700, u"12.30")},
         "10.00 - 12.30;"},
        {"one piece for 850, and sums whose thousands are set apart, also in a typewriter's font",
         {Item(0, 5, 700, u"1"), Item(8.8, 37, 700, u"850,00"), Item(0, 5, 690, u"1"), Item(7.8, 36, 690, u"850,00"),
          Item(0, 6, 680, u"1"), Item(12, 48, 680, u"850,00")},
         "1|850,00;1 850,00;1 850,00;"},
    };
    for (const auto& [what, items, expected] : cases)
        EXPECT_EQ(Shown(tavro::ArrangeTextItems({.words = items})), expected) << what;
}

// Heading and sum begin at the left of their box, wherever the columns of the table above end.
TEST(PageLayout, ASumInABoxStandsBelowItsHeading) {
    tavro::PageTextItems page;
    const auto add = [&](double y, std::initializer_list<std::tuple<double, double, const char16_t*>> words) {
        for (const auto& [left, right, text] : words) page.words.push_back(Item(left, right, y, text));
    };
    // The numbers below these headings share their right ends, at 340, 435 and 530, and not their
    // left ones.
    add(700, {{65, 82, u"Pos"}, {148, 167, u"Text"}, {325, 340, u"Qty"}, {412, 435, u"Price"}, {508, 530, u"Total"}});
    add(686,
        {{65, 70, u"1"}, {148, 198, u"Office chair"}, {335, 340, u"2"}, {404, 435, u"189.00"}, {499, 530, u"378.00"}});
    add(672, {{65, 70, u"2"}, {148, 170, u"Lamp"}, {335, 340, u"1"}, {410, 435, u"49.90"}, {505, 530, u"49.90"}});
    // These four headings and the sums below them share their left edges instead, and those match
    // no column above except the first. "100.00" at 303 to 333 even reaches into the numbers under
    // "Qty", which begin at 335 but whose heading begins at 325. Both rows must still fill columns
    // 0 to 3 without a hole.
    add(649, {{65, 80, u"Net"}, {185, 204, u"Tax"}, {303, 323, u"Paid"}, {420, 438, u"Due"}});
    add(638, {{65, 95, u"427.90"}, {185, 210, u"81.30"}, {303, 333, u"100.00"}, {420, 451, u"409.20"}});
    // The lines run from 630 to 661, so they enclose the rows at 638 and 649 and leave the table
    // above, whose lowest row is at 672, untouched. Each pair of neighbours holds one heading with
    // its sum, such as 180 and 298 around "Tax" and "81.30".
    for (const double x : {63, 180, 298, 415, 533}) page.rules.push_back({x, 630, 661});
    EXPECT_EQ(Shown(tavro::ArrangeTextItems(page)),
              "Pos|Text|Qty|Price|Total;1|Office chair|2|189.00|378.00;2|Lamp|1|49.90|49.90;Net|Tax|Paid|Due;"
              "427.90|81.30|100.00|409.20;");
}

// In a column of its own the number would move those behind it.
TEST(PageLayout, ALabelAndItsNumberBetweenTwoLinesAreOneCell) {
    tavro::PageTextItems page;
    std::string expected;
    double y = 700;
    for (const char16_t* const label : {u"Rent", u"Food", u"Fuel", u"Post", u"Gifts", u"Fees", u"Discount"}) {
        page.words.push_back(Item(54, 94, y, label));
        // Compared as a view, since comparing the bare pointers would compare addresses and not
        // text.
        const bool isLast = std::u16string_view(label) == u"Discount";
        // The number stands 31 units behind its label, which would be a new cell without lines.
        // Both lie between the lines at 50 and 150, and so they stay together as "Discount 10%".
        // With a column of its own, "120" and "135" would move one to the right in all seven rows.
        if (isLast) page.words.push_back(Item(125, 145, y, u"10%"));
        page.words.push_back(Item(181, 196, y, u"120"));
        page.words.push_back(Item(231, 246, y, u"135"));
        expected += base::EncodeUtf8(label) + (isLast ? " 10%" : "") + "|120|135;";
        y -= 14;
    }
    // The lines reach from 600 to 712 and so past all rows, which go from 700 down to 616.
    for (const double x : {50, 150, 200, 250}) page.rules.push_back({x, 600, 712});
    EXPECT_EQ(Shown(tavro::ArrangeTextItems(page)), expected);
}

// Each item is 1 wide and 19 away from the next, so each would be a cell with its own column. The
// number of columns must stop at kMostColumns, and the text that no longer gets one must be kept.
TEST(PageLayout, AHundredThousandEdgesFitASpreadsheet) {
    std::vector<PageTextItem> items;
    for (int i = 0; i < 100'000; ++i) items.push_back(Item(i * 20.0, i * 20.0 + 1, 700, u"x"));
    const PageTextLayout layout = tavro::ArrangeTextItems({.words = items});
    ASSERT_EQ(layout.columnCount, kMostColumns);
    // Shown adds only bars and semicolons, so the count of "x" is the number of items that were
    // kept.
    EXPECT_EQ(std::ranges::count(Shown(layout), 'x'), 100'000);
}

TEST(PageLayout, ATableIsReadAsItStandsHoweverThePageIsTurned) {
    // The pieces are written out of reading order, "1.50" before "Tea", and the blanks at height
    // 290 between the two rows must not become a row.
    const std::string table = TextAt(100, 300, "Item") + TextAt(200, 300, "Price") + TextAt(150, 290, "  ") +
                              TextAt(200, 280, "1.50") + TextAt(100, 280, "Tea");
    const std::string box = "/MediaBox[0 0 612 792]";
    // The pages in turn: upright; turned by /Rotate; turned by /Rotate but drawn with the opposite
    // turn, so upright again; drawn sideways without /Rotate; cropped, so that the text at 10, 10
    // lies outside the box that begins at 50; and tilted by about 3 degrees on a turned page. All
    // must give the same table.
    const OpenedPdf pdf(SamplePdf({{table},
                                   {table, box + "/Rotate 90"},
                                   {"0 1 -1 0 612 0 cm " + table, box + "/Rotate 90"},
                                   {"0 -1 1 0 0 792 cm " + table},
                                   {table + TextAt(10, 10, "cut off"), box + "/CropBox[50 50 500 500]"},
                                   {"0.9987 0.05 -0.05 0.9987 0 0 cm " + table, box + "/Rotate 90"}}));
    for (int32_t page = 1; page <= 6; ++page) {
        EXPECT_EQ(Shown(CollectPageTextItems(pdf.document, page)), "Item|Price;Tea|1.50;") << page;
    }
    // Pages count from 1, so 7 is one past the end. It is expected to give an empty layout. The
    // check for an open page comes last, so that it covers this call too.
    EXPECT_TRUE(CollectPageTextItems(pdf.document, 7).rows.empty());
    EXPECT_EQ(tavro::pdfPageCount(pdf.document), 6);
    EXPECT_FALSE(tavro::pdfHasOpenPage(pdf.document));
}

TEST(PageLayout, ItIsWhatThePageShows) {
    // The box spans heights 290 to 312 around the baseline at 300, and begins at 195, well to the
    // right of "Name:". Its text is therefore expected as the second cell of that row.
    const std::string box = "/Annots[<</Subtype/FreeText/Rect[195 290 300 312]/DA(/Helv 10 Tf 0 g)/Contents(Ann)>>]";
    // Gaps made by word spacing, as in tables of groff; and what is typed on the page.
    // And a comma that is drawn last, into the room between its digits.
    const std::string amount = "BT/F 10 Tf 200 300 Td(2)Tj 8.34 0 Td(74)Tj -2.78 0 Td(,)Tj ET ";
    // "40 Tw" widens each blank by 40 units, so one string, "A 12.5", has to be split into two
    // cells. In the amount, each Td counts from the start of the last one: "2" is at 200, "74" at
    // 208.34 and the comma at 205.56. The text must follow these positions and not the order of
    // drawing to read "2,74".
    const OpenedPdf pdf(SamplePdf({{"40 Tw " + TextAt(100, 300, "A 12.5")},
                                   {TextAt(100, 300, "Name:"), box},
                                   {TextAt(100, 300, "Total") + amount + TextAt(240, 300, "EUR")}}));
    EXPECT_EQ(Shown(CollectPageTextItems(pdf.document, 1)), "A|12.5;");
    EXPECT_EQ(Shown(CollectPageTextItems(pdf.document, 2)), "Name:|Ann;");
    EXPECT_EQ(Shown(CollectPageTextItems(pdf.document, 3)), "Total|2,74|EUR;");
}

// Or it would move the numbers of its row into other columns.
TEST(PageLayout, AStampIsInNoRowOfATable) {
    std::string table;
    for (const int y : {300, 280, 260}) table += TextAt(100, y, "Tea") + TextAt(200, y, "2") + TextAt(300, y, "1.50");
    const std::string says = "/DA(/Helv 10 Tf 0 g)/IT/FreeTextCallout/CL[90 270 100 270]/Contents";
    // The box is 20 high, from 273 to 293, and so lies across the middle row at 280. The four
    // positions put it left of the table, into each of the two gaps between columns, and to the
    // right. Both annotations share the box, and "12" could pass for an amount of the table.
    // Wherever they are, both must come after the table as rows of their own.
    for (const int x : {40, 130, 220, 330}) {
        const std::string at = "/Rect[" + std::to_string(x) + " 273 " + std::to_string(x + 60) + " 293]";
        const OpenedPdf pdf(SamplePdf({{table, "/Annots[<</Subtype/FreeText" + at + says +
                                                   "(PAID)>><</Subtype/FreeText" + at + says + "(12)>>]"}}));
        EXPECT_EQ(Shown(CollectPageTextItems(pdf.document, 1)), "Tea|2|1.50;Tea|2|1.50;Tea|2|1.50;PAID;12;") << x;
    }
}

TEST(PageLayout, AHebrewWordThatIsWrittenOverWhereItEndsIsGone) {
    for (const std::string word : {"cba", "ba"}) {
        // The box has a white background and spans 98 to 125, over the word that begins at 100.
        // Just the typed "i" may remain there, for the longer word as for the shorter one. The
        // word at 200 lies outside and stays. It is expected first, as columns here count from the
        // right.
        const std::string typed =
            "/Annots[<</Subtype/FreeText/C[1 1 1]/DA(/Helv 10 Tf 0 g)/Contents(i)/Rect[98 295 125 312]>>]";
        const OpenedPdf pdf(SamplePdf({{TextAt(100, 300, word, "H") + TextAt(200, 300, "cba", "H"), typed}}));
        EXPECT_EQ(Shown(CollectPageTextItems(pdf.document, 1)), "\u05D0\u05D1\u05D2|i;") << word;
    }
}

TEST(PageLayout, ColumnsOfAHebrewPageBeginAtTheRight) {
    // The font "H" shows these letters as Hebrew ones, drawn from left to right, so "cba" must be
    // read backwards to give alef, bet, gimel. Latin words and digits keep their direction: "m n"
    // and "n m" stay as they are, and "3d001" is expected as "3 001".
    const std::string table = TextAt(100, 300, "cba", "H") + TextAt(200, 300, "m n") + TextAt(100, 280, "cba", "H") +
                              TextAt(200, 280, "n m") + TextAt(100, 260, "cba", "H") + TextAt(200, 260, "3d001", "H");
    const OpenedPdf pdf(SamplePdf({{table}}));
    const PageTextLayout layout = CollectPageTextItems(pdf.document, 1);
    // Column 0 is the rightmost one here, so whoever uses the layout needs this flag to put the
    // columns on the proper side. The text at 200 accordingly comes before the one at 100.
    EXPECT_TRUE(layout.isMirrored);
    EXPECT_EQ(Shown(layout), "m n|\u05D0\u05D1\u05D2;n m|\u05D0\u05D1\u05D2;3 001|\u05D0\u05D1\u05D2;");
}
