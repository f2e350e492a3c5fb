/*
 * Checks how a selection that covers tables is copied, as text with tabs and as HTML for
 * spreadsheets. Each page is put together from texts at given places, and the order in which they
 * are written is part of the test, because a PDF has no rows or cells and may write them in any
 * order. After Open the text is selected, whole or by dragging, and then either copied to the
 * clipboard or extracted. For HTML, ArrangeCopiedTables gets the extracted text together with the
 * rectangles of the same extraction, and gives an empty result where it sees no table.
 */
#include "app/export/office/copied_tables.h"
#include "app/shell/navigation/selection.h"
#include "app/shell/package.h"
#include "samples.h"

using namespace rireriredor;

namespace {

using CopiedTables = ReaderTest;

// A row as a bank prints it: what is paid and what is received stand close together, and never in one row.
std::string Row(int y, const std::string& label, const std::string& paid, const std::string& received) {
    // An amount that is missing is not written at all, so the page itself has no sign of an empty
    // cell. It can only be found by comparing the places 160 and 205 with those used in other
    // rows.
    return TextAt(20, y, label) + (paid.empty() ? "" : TextUpTo(160, y, paid)) +
           (received.empty() ? "" : TextUpTo(205, y, received));
}

// Takes places on page 1 and turns them into points of the view, so the document has to be open
// and the page in its final position.
void Drag(float x, float y, float toX, float toY) {
    const POINT from = Reader::Point(1, x, y), to = Reader::Point(1, toX, toY);
    BeginSelection(from.x, from.y);
    MoveSelection(to.x, to.y);
}

// The text and its rectangles come from one call and describe the same selection; they have to be
// passed on as a pair.
std::string CopiedHtml() {
    std::vector<SelectionRect> lines;
    const std::u16string text = ExtractSelection(&lines);
    return exports::ArrangeCopiedTables(ActiveDocument(), text, lines).html;
}

}  // namespace

TEST_F(CopiedTables, ColumnsAndNumbersArriveInASpreadsheetAndOtherTextStaysAsItIs) {
    Open(SamplePdf({{TextAt(20, 700, "The account of the last month") + Row(680, "Rent", "1.391,98", "") +
                     Row(660, "Wages", "", "2.532,22") + Row(640, "Post", "82,87", "") + Row(620, "Tax", "", "12,50") +
                     Row(600, "Sum", "1.474,85", "2.544,72") + TextAt(20, 560, "With kind regards")}}));
    SelectAll();
    CopySelection();
    // Received amounts have two tabs before them and paid ones have one, so each lands in its own
    // column. Behind the last filled cell no tab follows, and the lines above and below the table
    // have none.
    EXPECT_EQ(base::EncodeUtf8(ClipboardText()),
              "The account of the last month\r\nRent\t1.391,98\r\nWages\t\t2.532,22\r\nPost\t82,87\r\nTax\t\t12,50\r\n"
              "Sum\t1.474,85\t2.544,72\r\nWith kind regards");
    // The cell shows what the page has, "12,50", while sdval gives the value with a point, so the
    // reader's own country does not matter. Here the empty cell has to be there as a cell of its
    // own.
    const std::string html = CopiedHtml();
    EXPECT_TRUE(Contains(html, "The account of the last month</p><table><tr><td>Rent</td><td sdval=\"1391.98\""))
        << html;
    EXPECT_TRUE(Contains(html, "<tr><td>Tax</td><td></td><td sdval=\"12.50\" sdnum=\"1033;0;0.00\">12,50</td></tr>"))
        << html;
}

// Some texts are painted as one, and others as several or not at all.
TEST_F(CopiedTables, ATableKeepsItsEmptyCellsWhateverElseStandsOnThePage) {
    // The additions are written after the three rows and are expected after them in the text too,
    // even the two at height 670, which lie between the first two rows. The large letter stands 24
    // lower than the rest of its word and is still joined with it to "In May".
    const struct {
        const char* what;
        std::string written;
        const char* copied;
    } cases[] = {
        {"texts beside each other, written from the right",
         TextAt(150, 400, "Harbour Bank") + TextAt(20, 400, "Quay 7"), "\r\nHarbour Bank\r\nQuay 7"},
        {"a tiny blank", "BT /F 0.5 Tf 20 400 Td ( ) Tj ET ", "\r\n "},
        {"a large first letter", "BT /F 40 Tf 20 400 Td (I) Tj /F 10 Tf 12 24 Td (n May) Tj ET ", "\r\nIn May"},
        {"a watermark", "/Artifact <</Subtype/Watermark>> BDC " + TextAt(60, 670, "DRAFT") + "EMC ", "\r\nDRAFT"},
        {"text that is cut off", "q 0 0 9 9 re W n " + TextAt(60, 670, "(see below)") + "Q ", "\r\n(see below)"},
    };
    for (const auto& [what, written, copied] : cases) {
        // The table is the same in all cases, so the two tabs before 2.532,22 must not depend on
        // what was added.
        Open(SamplePdf({{Row(680, "Rent", "1.391,98", "") + Row(660, "Wages", "", "2.532,22") +
                         Row(640, "Post", "82,87", "") + written}}),
             std::string(what) + ".pdf");
        SelectAll();
        CopySelection();
        // The beginning is fixed and only the end changes with the case.
        EXPECT_EQ(base::EncodeUtf8(ClipboardText()),
                  "Rent\t1.391,98\r\nWages\t\t2.532,22\r\nPost\t82,87" + std::string(copied))
            << what;
    }
}

// A spreadsheet would make the number of them that they are in its own country.
TEST_F(CopiedTables, TextsThatLookLikeNumbersStayTexts) {
    Open(SamplePdf({{TextAt(50, 700, "Smith") + TextAt(150, 700, "02139") + TextAt(250, 700, "12.400") +
                     TextAt(50, 680, "Lee") + TextAt(150, 680, "94105") + TextAt(250, 680, "14.650")}}));
    SelectAll();
    const std::string html = CopiedHtml();
    // "02139" would lose its zero as a number, and "12.400" has nothing on the page that says
    // whether its point is for thousands. Both get the text format "@" and no value.
    for (const std::string text : {"02139", "12.400"})
        EXPECT_TRUE(Contains(html, "<td sdnum=\"1033;0;@\">" + text + "</td>")) << html;
}

TEST_F(CopiedTables, AnEmptyCellHasItsTabToo) {
    // The column at 150 exists only because of the single "4". The row above needs an empty cell
    // for it, and the row with nothing but 172 needs three.
    Open(SamplePdf({{TextAt(50, 700, "Sales") + TextAt(200, 700, "482") + TextAt(280, 700, "459") +
                     TextAt(50, 680, "Costs") + TextAt(150, 680, "4") + TextAt(200, 680, "298") +
                     TextAt(280, 680, "287") + TextAt(280, 660, "172") + TextAt(50, 640, "A line below them")}}));
    SelectAll();
    CopySelection();
    // Tabs at the start of a line are kept, as without them 172 would move into the first column.
    EXPECT_EQ(base::EncodeUtf8(ClipboardText()),
              "Sales\t\t482\t459\r\nCosts\t4\t298\t287\r\n\t\t\t172\r\nA line below them");
}

// Programs write a cell with all its lines before the next one.
TEST_F(CopiedTables, CellsOfSeveralLinesStayBesideEachOther) {
    const auto row = [](int y, const std::string& item, const std::string& day, const std::string& price) {
        return TextAt(50, y, item) + TextAt(200, y, day) + TextAt(300, y, price);
    };
    // Writes both lines of a cell one after the other, so in the order of the page "desk lamp"
    // comes before "Tuesday,". Copying in that order would tear the row apart.
    const auto cell = [](int x, const std::string& first, const std::string& second) {
        return TextAt(x, 680, first) + TextAt(x, 668, second);
    };
    Open(SamplePdf(
        {{row(700, "Chair", "Monday", "85.00") + cell(50, "Delivery of a", "desk lamp") +
          cell(200, "Tuesday,", "morning") + cell(300, "12.50", "7.25") + row(648, "Binder", "Friday", "3.20")}}));
    SelectAll();
    CopySelection();
    // Each line of the cells becomes a row of its own, with its parts side by side: the two lines
    // at 680 and 668 give two rows of three cells.
    EXPECT_EQ(base::EncodeUtf8(ClipboardText()),
              "Chair\tMonday\t85.00\r\nDelivery of a\tTuesday,\t12.50\r\ndesk lamp\tmorning\t7.25\r\n"
              "Binder\tFriday\t3.20");
}

// Browsers put the other cells of a row in the middle of its height.
TEST_F(CopiedTables, TheNextRowMayBeginFurtherDown) {
    const auto row = [](int y, const std::string& day, const std::string& first, const std::string& second) {
        return TextAt(50, y, day) + TextAt(150, y + 8, first) + TextAt(150, y - 8, second) + TextUpTo(330, y, "-7.15") +
               TextUpTo(400, y, "82.40");
    };
    Open(SamplePdf({{TextAt(50, 740, "Day") + TextAt(150, 740, "Booking") + TextUpTo(330, 740, "Amount") +
                     TextUpTo(400, 740, "Balance") + row(700, "Monday", "Paper,", "all sizes") +
                     row(650, "Tuesday", "Filing", "cabinet") + row(600, "Friday", "Desk", "lamp")}}));
    SelectAll();
    CopySelection();
    // The three heights are copied as three lines from top to bottom, although the day was written
    // first. "Paper," and "all sizes" have a tab before them and stay in the column of bookings.
    EXPECT_EQ(base::EncodeUtf8(ClipboardText()),
              "Day\tBooking\tAmount\tBalance\r\n\tPaper,\r\nMonday\t\t-7.15\t82.40\r\n\tall "
              "sizes\r\n\tFiling\r\nTuesday\t\t-7.15\t82.40\r\n\tcabinet"
              "\r\n\tDesk\r\nFriday\t\t-7.15\t82.40\r\n\tlamp");
}

TEST_F(CopiedTables, TheLastRowMayHaveALabelOfSeveralLines) {
    Open(SamplePdf({{TextAt(50, 720, "Food") + TextUpTo(330, 720, "1,153.19") + TextAt(50, 700, "Training") +
                     TextUpTo(330, 700, "108.26") + TextAt(50, 680, "Garden") + TextUpTo(330, 680, "763.04") +
                     TextAt(50, 660, "Water, travel") + TextAt(50, 648, "and carpets") + TextUpTo(330, 660, "569.74") +
                     TextAt(50, 600, "With kind regards")}}));
    SelectAll();
    CopySelection();
    // The amount stands beside the first line of the label. The second line has nothing beside it,
    // so it follows without a tab and neither takes the amount nor ends up in the text below.
    EXPECT_EQ(base::EncodeUtf8(ClipboardText()),
              "Food\t1,153.19\r\nTraining\t108.26\r\nGarden\t763.04\r\nWater, travel\t569.74\r\nand carpets\r\nWith "
              "kind regards");
}

// Some programs write them so, and addresses below a table as well.
TEST_F(CopiedTables, NumbersThatAreReadBehindTheirRowsBelongToThem) {
    // The amounts at 300 are written after the label "Total", though they belong to the two rows
    // above it. The words at 660 and 648 are also written column by column, but there the order is
    // right as it is.
    Open(SamplePdf({{TextAt(50, 720, "Cables") + TextUpTo(200, 720, "2 734") + TextUpTo(400, 720, "677,58") +
                     TextAt(50, 708, "Roof") + TextUpTo(200, 708, "41") + TextUpTo(400, 708, "266,92") +
                     TextAt(50, 696, "Total") + TextUpTo(300, 720, "5 382,08") + TextUpTo(300, 708, "1 651,40") +
                     TextUpTo(400, 696, "944,50") + TextAt(50, 660, "Your bank") + TextAt(50, 648, "Main Street") +
                     TextAt(250, 660, "Telephone") + TextAt(250, 648, "Telefax")}}));
    SelectAll();
    CopySelection();
    // 5 382,08 goes between 2 734 and 677,58, where it stands on the page, and "Total" has two
    // empty cells before its amount. The address keeps the order in which it was written, instead
    // of "Telephone" being put beside "Your bank".
    EXPECT_EQ(base::EncodeUtf8(ClipboardText()),
              "Cables\t2 734\t5 382,08\t677,58\r\nRoof\t41\t1 651,40\t266,92\r\nTotal\t\t\t944,50\r\nYour bank\r\n"
              "Main Street\r\nTelephone\r\nTelefax");
}

TEST_F(CopiedTables, ARowIsCopiedByItselfAlsoWhereItsLabelWasWrittenWithAllOthers) {
    Open(SamplePdf({{TextAt(50, 700, "Name") + TextAt(50, 680, "Town") + TextAt(50, 640, "Born") +
                     TextAt(200, 700, "Brandt") + TextAt(200, 680, "Kiel") + TextAt(200, 640, "1988")}}));
    // All labels are written before all values, so "Born" and "Brandt" lie between "Town" and
    // "Kiel" in that order. A drag along one row must leave them out.
    Drag(48, 683, 250, 683);
    CopySelection();
    EXPECT_EQ(base::EncodeUtf8(ClipboardText()), "Town\tKiel");
}

TEST_F(CopiedTables, RowsArriveAsRowsAlsoWhereTheirFirstCellsWereWrittenLast) {
    Open(SamplePdf({{TextAt(200, 700, "2 ") + TextAt(200, 680, "12 ") + TextAt(200, 660, "5 ") +
                     TextAt(50, 700, "Tea ") + TextAt(50, 680, "Cups ") + TextAt(50, 660, "Pots ")}}));
    // The drag begins at "Tea", which is written later than the "12" where it ends. The rows have
    // to be put in order before the selection is cut, or start and end would be the wrong way
    // round. The third row lies below the end, and the blanks behind the words are dropped.
    Drag(48, 703, 215, 683);
    EXPECT_EQ(base::EncodeUtf8(ExtractSelection()), "Tea\t2\r\nCups\t12");
}

// The second page has nothing to pay, and only its last column shows that.
TEST_F(CopiedTables, ATableKeepsItsColumnsOverAPageBreak) {
    const auto balance = [](int y, const std::string& amount) { return TextUpTo(280, y, amount); };
    // On the second page both amounts are paid ones, so nothing there stands in the column at 205.
    // That it exists is known from the first page, where the wages are received.
    Open(SamplePdf({{Row(100, "Rent", "1.391,98", "") + balance(100, "2.000,00") + Row(80, "Wages", "", "2.532,22") +
                     balance(80, "4.532,22")},
                    {Row(700, "Post", "82,87", "") + balance(700, "4.449,35") + Row(680, "Tax", "12,50", "") +
                     balance(680, "4.436,85")}}));
    SetZoom(0.5f);
    const POINT from = Reader::Point(1, 15, 110);
    // The selection is begun on page 1 before the view moves, and the point on page 2 is worked
    // out after the move, when the page is where the drag ends.
    BeginSelection(from.x, from.y);
    GoToPage(2);
    const POINT to = Reader::Point(2, 290, 678);
    MoveSelection(to.x, to.y);
    CopySelection();
    // The rows of both pages have the same number of columns: "Post" and "Tax" get an empty cell
    // before the balance, as "Rent" does.
    EXPECT_EQ(base::EncodeUtf8(ClipboardText()),
              "Rent\t1.391,98\t\t2.000,00\r\nWages\t\t2.532,22\t4.532,22\r\nPost\t82,87\t\t4.449,35\r\n"
              "Tax\t12,50\t\t4.436,85");
}

// The first column ends with a table, and the second begins with one.
TEST_F(CopiedTables, TextThatGoesOnInASecondColumnIsReadAfterTheFirst) {
    std::string text;
    // Twelve lines from 700 down to 568 fill the first column, and "Rent" follows at 550. "Tax" is
    // again at 700, level with the first line of the other column, so going by height alone would
    // mix them.
    for (int i = 0; i < 12; ++i) text += TextAt(20, 700 - 12 * i, "one word after the other");
    text += TextAt(20, 550, "Rent") + TextAt(120, 550, "12,50") + TextAt(220, 700, "Tax") + TextAt(320, 700, "3,00");
    // Starts at 1 because the place at 700 is taken by "Tax".
    for (int i = 1; i < 12; ++i) text += TextAt(220, 700 - 12 * i, "and some more of them");
    Open(SamplePdf({{text}}));
    SelectAll();
    CopySelection();
    // The two rows follow each other in the text, but neither is drawn into the lines of the other
    // column.
    EXPECT_TRUE(Contains(base::EncodeUtf8(ClipboardText()), "other\r\nRent\t12,50\r\nTax\t3,00\r\nand"));
}

// Some journals write the foot and the head first, and both look like rows.
TEST_F(CopiedTables, TwoColumnsOfTextStayApartBetweenHeadAndFoot) {
    const auto row = [](int y) { return TextAt(20, y, "No. 4") + TextAt(200, y, "Draft") + TextAt(400, y, "1001"); };
    std::string left, right;
    // Left and right lines share their heights, nine of them, which makes them look like rows of
    // two cells.
    for (int y = 700; y > 600; y -= 12) {
        left += TextAt(20, y, "In winter the hall is open three");
        right += TextAt(300, y, "times a week, and in summer daily");
    }
    // Foot and head come first and have three places each, like a table around the text. The left
    // column is written in full before the right one.
    Open(SamplePdf({{row(40) + row(780) + left + right}}));
    SelectAll();
    CopySelection();
    // One left line has to follow the other. If the columns were taken for a table, "times a week"
    // would come behind "open three".
    EXPECT_TRUE(Contains(base::EncodeUtf8(ClipboardText()), "open three\r\nIn winter"))
        << base::EncodeUtf8(ClipboardText());
}

// A spreadsheet would push empty columns into each of them.
TEST_F(CopiedTables, SeveralTablesShareTheWidthsOfTheirColumns) {
    std::string text;
    for (int y = 640; y > 560; y -= 12) text += TextAt(20, y, "In winter the hall is open three times a week");
    // The counts stand at x and the "20" 60 further on. The upper table uses 200 and the lower
    // 100, so their columns do not begin at the same places.
    const auto row = [](int y, const std::string& label, int x, const std::string& count) {
        return TextAt(20, y, label) + TextAt(x, y, count) + TextAt(x + 60, y, "20");
    };
    Open(SamplePdf({{row(700, "Swimming in the lake", 200, "45") + row(680, "Rowing", 200, "60") + text +
                     row(520, "Monday", 100, "9") + row(500, "Friday", 100, "14")}}));
    SelectAll();
    const std::string html = CopiedHtml();
    const auto widthsOf = [&](std::string_view label) {
        std::vector<int> widths;
        // Goes back from the label to the start of its row and collects the widths up to the end
        // of that row. The compared text has 7 characters, and stoi stops at the quote behind the
        // number.
        for (size_t at = html.rfind("<tr>", html.find(label)), end = html.find("</tr>", at); at < end; ++at) {
            if (html.compare(at, 7, "width=\"") == 0) widths.push_back(std::stoi(html.substr(at + 7)));
        }
        return widths;
    };
    // Makes sure that there are widths at all, as two empty lists would be equal too.
    EXPECT_EQ(widthsOf("Swimming").size(), 3u) << html;
    EXPECT_EQ(widthsOf("Swimming"), widthsOf("Monday")) << html;
}

// Journals number the lines of what is sent to them, and write the numbers first.
TEST_F(CopiedTables, NumbersBesideTheLinesOfATextMakeNoTable) {
    std::string numbers, text;
    for (int i = 1; i < 10; ++i) {
        numbers += TextAt(20, 700 - 12 * i, std::to_string(i));
        text += TextAt(50, 700 - 12 * i, "one word after the other");
    }
    // All numbers come before all lines, yet each stands at the height of its line like a first
    // cell. Regular places alone must not be enough for a table.
    Open(SamplePdf({{numbers + text}}));
    SelectAll();
    EXPECT_EQ(CopiedHtml(), "");
}

// Mail programs and Writer would make a table of it.
TEST_F(CopiedTables, ListsAndTextThatStandsApartAreNoTable) {
    Open(SamplePdf({{TextAt(20, 760, "A. Writer") + TextAt(150, 760, "B. Reader") + TextAt(20, 700, "1.") +
                     TextAt(50, 700, "First") + TextAt(20, 686, "2.") + TextAt(50, 686, "Second") +
                     TextAt(20, 672, "3.") + TextAt(50, 672, "Third") + TextAt(20, 640, "-a") +
                     TextAt(70, 640, "says so much about it that nobody takes it for a cell") + TextAt(20, 626, "-b") +
                     TextAt(70, 626, "and this goes on in the same way for a whole line") +
                     TextAt(20, 40, "The title") + TextAt(250, 40, "12")}}));
    SelectAll();
    const std::u16string text = ExtractSelection();
    // The tabs are still there: one between the two names, three in the list, two behind "-a" and
    // "-b" and one before the 12. Only the HTML is left out, so programs that prefer it get plain
    // text instead.
    EXPECT_EQ(std::ranges::count(text, u'\t'), 7) << base::EncodeUtf8(text);
    EXPECT_EQ(CopiedHtml(), "");
}
