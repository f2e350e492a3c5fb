/*
 * Turns small PDFs, built in memory from raw page operators, into spreadsheet, word processor,
 * slide and XPS files, and compares pieces of the written XML and the sizes of the pictures with
 * numbers worked out from the page. A test takes the PDF of the fixture or makes its own, calls a
 * writer with the target path and then reads the file back. ReadPackage holds the entries in
 * memory, so a test may write the target again and still compare with the package it read before.
 * The cell layout test calls the sheet builders directly, without a file. The last test gives five
 * writers the same failures and looks at what is left in the folder.
 */
#include <sys/resource.h>

#include "app/export/office/sheets.h"
#include "app/export/office/slides.h"
#include "app/export/office/word_package.h"
#include "app/export/targets/printer_export.h"
#include "app/export/word/word_document.h"
#include "platform/base/byte_order.h"
#include "samples.h"

using namespace rireriredor::exports;

namespace {

// The first page is text alone, the second a drawing alone, so one document covers both ways in
// which a writer may treat a page.
struct Writers : WithFolder {
    // The texts at x 300 share a column, and those at y 700 a row, which gives the cells A1, B1
    // and B2. The second page shows its crop box turned by 90 degrees, so it is 792 points wide
    // and 612 high, and the larger media box must not count.
    const OpenedPdf pdf{SamplePdf({{TextAt(72, 700, "a<b&\"c\"") + TextAt(300, 700, "x") + TextAt(300, 680, "y")},
                                   {"0 0 99 99 re f", "/MediaBox[0 0 700 900]/CropBox[0 0 612 792]/Rotate 90"}})};
    // Quotes and ]]> in the name would break the XML of a writer that put the name there
    // unescaped.
    const std::u16string target = WidePath("-out \"]]>\".file");
};

// A PNG begins with 8 bytes of signature, then the length and the type of its first chunk, 4 bytes
// each, so the width stands at byte 16 and the height behind it. The braces matter: they fix the
// order of the two reads, which the arguments of a call would not.
std::pair<uint32_t, uint32_t> PixelsOf(const std::string& png) {
    base::BigEndianReader header(png, 16);
    return {header.U32(), header.U32()};
}

#define EXPECT_HAS(text, piece) EXPECT_TRUE(Contains(text, piece)) << (text)

}  // namespace

TEST_F(Writers, AWorkbookHasTheCellsAndBelowThemThePage) {
    const ExportResult result = WriteXlsx(pdf.document, target);
    ASSERT_TRUE(result.ok);
    EXPECT_EQ(result.pages, 2);
    const ReadPackage package(target);
    const std::string& sheet = package.Part("xl/worksheets/sheet1.xml");
    EXPECT_HAS(sheet, R"(<c r="A1" t="inlineStr"><is><t xml:space="preserve">a&lt;b&amp;&quot;c&quot;</t>)");
    // The y is at 680, below the first row, and under the x of that row, hence B2. No cell A2 is
    // written for the gap.
    EXPECT_HAS(sheet, R"(<row r="2"><c r="B2" t="inlineStr"><is><t xml:space="preserve">y<)");
    EXPECT_FALSE(Contains(sheet, "<drawing"));  // a page of text is all in the cells
    EXPECT_HAS(package.Part("xl/worksheets/sheet2.xml"),
               R"(<row r="1"><c r="A1" t="inlineStr"><is><t xml:space="preserve">▼ Page image below)");
    // Drawing anchors count rows from 0, so 1 is the second row, below the note in A1.
    EXPECT_HAS(package.Part("xl/drawings/drawing2.xml"), "<xdr:row>1</xdr:row>");
    // Sizes are in EMU, 12700 to the point: 792 * 12700 = 10058400 and 612 * 12700 = 7772400, the
    // page as it is seen after turning.
    EXPECT_HAS(package.Part("xl/drawings/drawing2.xml"), R"(<xdr:ext cx="10058400" cy="7772400"/>)");
    EXPECT_HAS(package.Part("xl/workbook.xml"), R"(<sheet name="Page 2" sheetId="2" r:id="rId2"/>)");
    // 1320 pixels for 792 points, which are 11 inches, make 120 to the inch.
    EXPECT_EQ(PixelsOf(package.Part("xl/media/image2.png")), std::pair(1320u, 1020u));
}

TEST_F(Writers, AWordDocumentHasHeadingsListsTablesAndDrawings) {
    // The title is set in 20 points and TextAt writes 10, and this difference in size is what
    // marks it as a heading.
    std::string content = "BT/F 20 Tf 72 740 Td(Minutes)Tj ET\n" +
                          TextAt(72, 700, "The committee met in the library at noon.") + TextAt(80, 680, "1.") +
                          TextAt(100, 680, "Lamps") + TextAt(80, 664, "2.") + TextAt(100, 664, "Benches");
    for (const int row : {0, 1, 2}) {
        const int y = 620 - 20 * row;
        content += TextAt(80, y, "thing " + std::to_string(row)) + TextAt(250, y, std::to_string(row + 10)) +
                   TextAt(400, y, std::to_string(row + 20));
    }
    // The four rules bound three rows of text at 620, 600 and 580. The uprights below start at 575
    // and are 60.5 high, so they reach the upper edge of the top rule at 635.5.
    for (const int y : {635, 615, 595, 575}) content += "72 " + std::to_string(y) + " 400 0.5 re f\n";
    for (const int x : {72, 240, 390, 472}) content += std::to_string(x) + " 575 0.5 60.5 re f\n";
    const OpenedPdf minutes(SamplePdf({{content + "100 300 m 150 500 250 500 300 300 c h 0 0 1 rg f"}}));
    const ExportResult result = WriteWordDocument(minutes.document, target);
    ASSERT_TRUE(result.ok);
    const ReadPackage package(target);
    const std::string& text = package.Part("word/document.xml");
    EXPECT_HAS(text, R"(<w:pStyle w:val="Heading1"/>)");
    EXPECT_HAS(text, R"(<w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr>)");
    EXPECT_HAS(text, ">Benches</w:t>");
    EXPECT_FALSE(Contains(text, "2."));  // Word counts
    // The first and the last row must be different ones. Without a table both searches give npos,
    // and the check fails as well.
    EXPECT_NE(text.find("<w:tr>"), text.rfind("<w:tr>"));
    EXPECT_HAS(text, R"(<a:blip r:embed="rIdImg1"/>)");
    const auto [width, height] = PixelsOf(package.Part("word/media/image1.png"));
    // The shape is 200 points wide, and 220 pixels to the inch make that about 611.
    EXPECT_NEAR(width, 200 * 220 / 72.0, 10);
    // The curve itself rises only to y 450, but its control points lie at 500, so the box is 200
    // points high like its width.
    EXPECT_NEAR(height, width, 2);  // with the points that the curve is drawn to
    EXPECT_HAS(package.Part("word/fontTable.xml"),
               R"(<w:font w:name="Arial"><w:altName w:val="Liberation Sans"/><w:panose1 w:val="020B0604020202020204"/>)"
               R"(<w:family w:val="swiss"/><w:pitch w:val="variable"/></w:font>)");
}

// Word processors make one table of two that touch, and put a picture that hangs in a cell where that stands.
TEST_F(Writers, APictureBesideTablesHangsBetweenThem) {
    // The last "0 g" sets the fill back to black, or the texts and rules that follow would be blue
    // like the picture. The picture lies to the right of the tables, from y 500 up to about 612,
    // and so beside the first table's end and the gap below it.
    std::string content = "300 500 m 350 650 450 650 500 500 c h 0 0 1 rg f 0 g\n";
    // Twelve rows of 12 points take 144, so the tables reach from 700 to 556 and from 480 to 336.
    for (const int top : {700, 480}) {
        constexpr int kRows = 12, kHeight = 12;
        for (int row = 0; row < kRows; ++row) {
            for (const int x : {76, 136})
                content += TextAt(x, top - kHeight * row - 10, std::to_string(x + row + (x + top) % 7));
        }
        // One rule more than there are rows, as the last row needs its lower edge.
        for (int row = 0; row <= kRows; ++row)
            content += "72 " + std::to_string(top - kHeight * row) + " 120 0.5 re f\n";
        // The 144 in the rectangles is kRows * kHeight written out, and has to change with them.
        for (const int x : {72, 132, 192})
            content += std::to_string(x) + ' ' + std::to_string(top - kRows * kHeight) + " 0.5 144 re f\n";
    }
    const OpenedPdf document(SamplePdf({{content}}));
    ASSERT_TRUE(WriteWordDocument(document.document, target).ok);
    const ReadPackage package(target);
    const std::string& text = package.Part("word/document.xml");
    const size_t end = text.find("</w:tbl>"), next = text.find("<w:tbl>", end), picture = text.find("<wp:anchor");
    // This also covers a document without a table: end is npos then, and a search from there finds
    // nothing.
    ASSERT_NE(next, text.npos);
    // A missing picture gives npos, which is not below next, so it fails here too.
    EXPECT_TRUE(picture > end && picture < next);
    // The lines between the rows take no room from the page.
    EXPECT_HAS(text, R"(w:line="230")");
}

// Two tables fill a cell: they don't touch, and no cell ends with one.
TEST_F(Writers, TablesInACellHaveParagraphsBetweenAndBehindThem) {
    std::string content = TextAt(76, 680, "Prices");
    // Draws three uprights and two level rules, which is a table of one row and two columns of
    // equal width.
    const auto addGrid = [&](int left, int bottom, int width, int height) {
        for (const int x : {left, left + width / 2, left + width})
            content += std::to_string(x) + ' ' + std::to_string(bottom) + " 0.5 " + std::to_string(height) + " re f\n";
        for (const int y : {bottom, bottom + height})
            content += std::to_string(left) + ' ' + std::to_string(y) + ' ' + std::to_string(width) + " 0.5 re f\n";
    };
    // The middle upright is at 272, so the right cell reaches from there to 472.
    addGrid(72, 600, 400, 100);
    // Both small tables, from 280 to 440, lie within the right cell. They take 620 to 640 and 660
    // to 680, which leaves 20 points between them.
    for (const int y : {620, 660}) {
        addGrid(280, y, 160, 20);
        content += TextAt(285, y + 6, "Rope") + TextAt(365, y + 6, "12.50");
    }
    const OpenedPdf document(SamplePdf({{content}}));
    ASSERT_TRUE(WriteWordDocument(document.document, target).ok);
    const std::string text = ReadPackage(target).Part("word/document.xml");
    size_t tables = 0;
    // The step of 8 is the length of the closing tag, and the same 8 leads to what follows the
    // table.
    for (size_t i = 0; (i = text.find("</w:tbl>", i)) != text.npos; i += 8) {
        EXPECT_EQ(text.substr(i + 8, 4), "<w:p");
        ++tables;
    }
    // The two small tables and the one around them.
    EXPECT_EQ(tables, 3u);
}

TEST_F(Writers, LinksWithinAWordDocumentLeadToTheTextThatTheyNamed) {
    // The clickable box reaches from 3 points below the baseline to 10 above it, around one line
    // of 10 point text. Object 6 has to be the second page, so its number depends on how PagesPdf
    // counts.
    const auto link = [](int y, const char* destination) {
        return "<</Type/Annot/Subtype/Link/Rect[70 " + std::to_string(y - 3) + " 300 " + std::to_string(y + 10) +
               "]/Dest[6 0 R" + destination + "]>>";
    };
    const std::string contents = TextAt(72, 700, "To the lamps.") + TextAt(72, 660, "To the next page.");
    const std::string things =
        TextAt(72, 700, "Here are benches.") + TextAt(72, 600, "Here are lamps.") + TextAt(72, 500, "Here is nothing.");
    // The first link names the height 612, and the line next below it is the one at 600, about
    // lamps. The second shows the whole page, so it leads to the first text there, about benches.
    const OpenedPdf document(
        SamplePdf({{contents, "/Annots[" + link(700, "/XYZ 72 612 0") + link(660, "/Fit") + "]"}, {things}}));
    ASSERT_TRUE(WriteWordDocument(document.document, target).ok);
    const ReadPackage package(target);
    const std::string& text = package.Part("word/document.xml");
    // Gives the text of the first run behind the mark, or nothing where the mark is missing. The
    // search for "<w:t" would also stop at a tab or a table, so the run has to come before those.
    const auto textBehind = [&](const std::string& mark) {
        const size_t start = text.find("<w:t", text.find(mark)), end = text.find("</w:t>", start);
        return text.find(mark) == std::string::npos
                   ? ""
                   : text.substr(text.find('>', start) + 1, end - text.find('>', start) - 1);
    };
    for (const std::string place : {"1", "2"}) {
        EXPECT_EQ(textBehind("w:anchor=\"_Place" + place + '"'), place == "1" ? "To the lamps." : "To the next page.");
        EXPECT_EQ(textBehind("w:name=\"_Place" + place + '"'), place == "1" ? "Here are lamps." : "Here are benches.");
    }
}

TEST_F(Writers, AWordDocumentCountsItsPagesAndHasNoIdTwice) {
    std::vector<rireriredor::TestPage> pages;
    for (int i = 1; i <= 3; ++i) {
        std::string content = TextAt(250, 40, "Page " + std::to_string(i) + " of 3") + TextAt(72, 760, "Version 1");
        for (int line = 0; line < 20; ++line)
            content += TextAt(72, 700 - 14 * line,
                              "the lamps of page " + std::to_string(i) + " are in the harbour, and so are others");
        // A logo on all pages, and a drawing on each
        content += "300 740 m 320 770 340 770 360 740 c h 0 0 1 rg f\n100 160 m 150 " + std::to_string(300 + 5 * i) +
                   " 250 300 300 160 c h f 0 g\n" + TextAt(180, 190, "boat");
        // The doubled escapes leave one backslash in the address. It becomes %5C and the space
        // %20, while the %20 that is already there must not be encoded again to %2520.
        pages.push_back({content, i == 1 ? "/Annots[<</Type/Annot/Subtype/Link/Rect[70 697 300 710]"
                                           "/A<</S/URI/URI(http://a.example/3D plans\\\\b%20c)>>>>]"
                                         : ""});
    }
    const OpenedPdf document(SamplePdf(pages));
    ASSERT_TRUE(WriteWordDocument(document.document, target).ok);
    const ReadPackage package(target);
    // The numbers on the page become fields, so that the word processor counts for itself.
    EXPECT_HAS(package.Part("word/footer2.xml"), R"(w:instr=" PAGE ")");
    EXPECT_HAS(package.Part("word/footer2.xml"), R"(w:instr=" NUMPAGES ")");
    EXPECT_HAS(package.Part("word/header1.xml"), ">Version 1</w:t>");
    EXPECT_HAS(package.Part("word/_rels/document.xml.rels"), R"(Target="http://a.example/3D%20plans%5Cb%20c")");
    // The word lies inside the drawing and must still come out as text, not only as part of the
    // picture.
    EXPECT_HAS(package.Part("word/document.xml"), ">boat</w:t>");
    std::multiset<std::string> ids;
    // Ids must be unique across the parts of a document, so those of the header go into the same
    // set. A multiset keeps duplicates, which a set would hide.
    for (const char* part : {"word/document.xml", "word/header1.xml"}) {
        const std::string& text = package.Part(part);
        const std::string_view mark = "<wp:docPr id=";
        for (size_t at = text.find(mark); at != text.npos; at = text.find(mark, at + 1))
            ids.insert(text.substr(at + mark.size(), text.find(' ', at + mark.size()) - at - mark.size()));
    }
    // With one id or none the loop below would prove nothing.
    EXPECT_GT(ids.size(), 1u);
    for (const std::string& id : ids) EXPECT_EQ(ids.count(id), 1u) << id;
}

// Pages are told by that. An outline would leave half of them empty.
TEST_F(Writers, HeadingsStayWithTheNextOneButInOutlines) {
    const auto heading = [](int y) { return "BT/F 18 Tf 72 " + std::to_string(y) + " Td(Harbour)Tj ET\n"; };
    std::string chapters;
    // Chapters start every 48 points from 740 down to 116, which makes 14 headings, each with a
    // line of text 20 points below.
    for (int y = 740; y > 80; y -= 48)
        chapters += heading(y) + TextAt(72, y - 20, "The lamps of all ships are in the harbour, and so are others.");
    // Two headings in a row are a title and its subtitle at most, but twelve look like an outline.
    // The twelfth is at 344 and still above the text at 280.
    for (const int headings : {2, 12}) {
        std::string page = TextAt(72, 280, "The lamps are lit.");
        for (int i = 0; i < headings; ++i) page += heading(740 - 36 * i);
        const OpenedPdf document(SamplePdf({{chapters}, {page}}));
        ASSERT_TRUE(WriteWordDocument(document.document, target).ok);
        const std::string text = ReadPackage(target).Part("word/document.xml");
        const size_t last = text.rfind(R"(<w:pStyle w:val="Heading1"/>)"),
                     free = text.rfind(R"(<w:keepNext w:val="0"/>)");
        ASSERT_NE(last, text.npos) << text;
        // npos is the largest value there is, so a document without any keepNext of 0 makes the
        // left side false, as two headings require. With twelve, one must stand before the last
        // heading.
        EXPECT_EQ(free<last, headings> 2) << text;
    }
}

// Some programs leave out an empty paragraph that ends a section.
TEST_F(Writers, AnEmptyPageStaysInFrontOfAnotherPaper) {
    const OpenedPdf document(
        SamplePdf({{TextAt(72, 700, "The harbour")}, {""}, {TextAt(72, 500, "The plan"), "/MediaBox[0 0 792 612]"}}));
    ASSERT_TRUE(WriteWordDocument(document.document, target).ok);
    const std::string text = ReadPackage(target).Part("word/document.xml");
    const size_t page = text.find("<w:pageBreakBefore/>");
    ASSERT_NE(page, text.npos) << text;
    // The section's properties sit inside its last paragraph. A paragraph that closes before them
    // is therefore another one, and the empty page does not rest on the paragraph that ends the
    // section.
    EXPECT_LT(text.find("</w:p>", page), text.find("<w:sectPr>", page)) << text;
}

// The same of columns that end with a table: the next text would begin a page.
TEST_F(Writers, ColumnsThatEndWithATableHaveALineBehindIt) {
    std::string content = "BT/F 14 Tf 60 700 Td(Lamps)Tj ET BT/F 14 Tf 270 700 Td(Benches)Tj ET\n";
    // The left table ends at 690 - 3 * 16 = 642 and the right one at 694 - 2 * 22 = 650, so both
    // columns end with a table above the wide text at 600.
    for (const auto& [x, top, height, rows] : {std::array{60, 690, 16, 3}, std::array{270, 694, 22, 2}}) {
        const int bottom = top - height * rows;
        for (int y = top; y > bottom; y -= height)
            content += TextAt(x + 4, y - 11, "on") + TextAt(x + 84, y - 11, "key");
        // Here y reaches bottom as well, unlike in the loop above, for the lower edge of the last
        // row.
        for (int y = top; y >= bottom; y -= height)
            content += std::to_string(x) + ' ' + std::to_string(y) + " 180 0.5 re f\n";
        for (const int side : {0, 80, 180})
            content += std::to_string(x + side) + ' ' + std::to_string(bottom) + " 0.5 " +
                       std::to_string(top - bottom) + " re f\n";
    }
    for (int y = 600; y > 500; y -= 14)
        content += TextAt(60, y, "The lamps of all ships are in the harbour, and so are the benches.");
    const OpenedPdf document(SamplePdf({{content}}));
    ASSERT_TRUE(WriteWordDocument(document.document, target).ok);
    const std::string text = ReadPackage(target).Part("word/document.xml");
    // The first section is the one with the columns, and the table sought is the last before its
    // end.
    const size_t end = text.find("<w:sectPr>"), table = text.rfind("</w:tbl>", end);
    ASSERT_LT(text.find(R"(<w:cols w:num="2")"), text.find("The lamps of")) << text;
    // As with the empty page, the paragraph that closes before the section's properties is one of
    // its own behind the table.
    EXPECT_LT(text.find("</w:p>", table), end) << text;
}

// As one text the mark would come twice in programs that write it themselves.
TEST_F(Writers, ANoteHasItsOwnMarkAsSigns) {
    const auto text = [](int size, int x, int y, const std::string& words) {
        return "BT/F " + std::to_string(size) + " Tf " + std::to_string(x) + ' ' + std::to_string(y) + " Td(" + words +
               ")Tj ET\n";
    };
    // The mark is 7 points and raised by 4 above a line of 12. The note below the rule repeats it
    // in 5 points, raised by 3 above its text of 8.
    const OpenedPdf document(
        SamplePdf({{text(12, 72, 700, "The harbour is cold in spring.") + text(7, 227, 704, "10") +
                    "72 112 100 0.5 re f\n" + text(5, 72, 103, "10") + text(8, 80, 100, "Five degrees.")}}));
    ASSERT_TRUE(WriteWordDocument(document.document, target).ok);
    const ReadPackage package(target);
    // The id counts the notes and is 1, while the mark shown is 10 and is written as two texts of
    // one sign each.
    EXPECT_HAS(package.Part("word/document.xml"),
               R"(<w:footnoteReference w:customMarkFollows="1" w:id="1"/>)"
               R"(<w:t xml:space="preserve">1</w:t><w:t xml:space="preserve">0</w:t></w:r>)");
    EXPECT_HAS(package.Part("word/footnotes.xml"), R"(<w:sym w:font="Times New Roman" w:char="0031"/>)");
    // Sizes are in half points, so 16 is the 8 points of the note's text.
    EXPECT_HAS(package.Part("word/styles.xml"), R"(<w:basedOn w:val="Normal"/><w:rPr><w:sz w:val="16"/>)");
}

TEST_F(Writers, BulletsOfWordProcessorsAreBulletsInSheets) {
    const OpenedPdf list(SamplePdf({{TextAt(72, 700, "b", "P") + TextAt(82, 700, "Lamps")}}));
    ASSERT_TRUE(WriteXlsx(list.document, target).ok);
    // The font P gives the code "b" as a sign of the private use area, and the cell must hold the
    // common bullet instead.
    EXPECT_HAS(ReadPackage(target).Part("xl/worksheets/sheet1.xml"), "\u2022");
}

TEST(Sheets, CellsKeepTheirColumnsAndStayWithinTheLimits) {
    // The first row sets the widths: 30 signs give 32, a short text still gets 10, and 40000 signs
    // stop at 80. The 60 spaces before "centred" must not widen the first column beyond 32.
    PageTextLayout layout{.rows = {{.cells = {{.text = std::u16string(30, u'a')},
                                              {.text = u"  b\f", .column = 1},
                                              {.text = std::u16string(40000, u'c'), .column = 27}}},
                                   {.cells = {{.text = std::u16string(60, u' ') + u"centred"}}}},
                          .columnCount = 28};
    // A cell of Excel takes 32767 signs, so the rest of the 40000 is cut off.
    const std::string longest = ">" + std::string(32767, 'c') + "<";
    NumberFormats formats;
    const NumberReader numbers(layout);
    const std::string sheet = BuildXlsxWorksheetXml(layout, numbers, false, formats);
    // Column 27 counted from 0 is AB, as Z is 25 and AA is 26.
    for (const std::string piece :
         {R"(max="1" width="32")", R"(max="2" width="10")", R"(max="28" width="80")", "r=\"AB1\""}) {
        EXPECT_TRUE(Contains(sheet, piece)) << piece;
    }
    EXPECT_TRUE(Contains(sheet, longest) && !Contains(sheet, "<drawing"));
    // The form feed is dropped, since XML 1.0 does not allow it. The Index counts from 1 and is
    // needed only behind a gap, so the cell in column 28 has one and the second cell has none.
    EXPECT_TRUE(Contains(BuildXmlssWorksheetXml(layout, numbers, u"Page 1", formats),
                         R"(</Cell><Cell><Data ss:Type="String" xml:space="preserve">  b</Data></Cell>)"
                         R"(<Cell ss:Index="28"><Data ss:Type="String")" +
                             longest));
}

TEST_F(Writers, NamesTheAmountsThatSumsLeaveOut) {
    // The payment at 685 falls between the amounts at 700 and 670, so below the title row and one
    // purchase it is B3.
    const auto bill = [](const std::string& payment) {
        std::string page = TextAt(72, 720, "Item") + TextUpTo(300, 720, "Amount") + TextAt(72, 685, "Payment") +
                           TextUpTo(300, 685, payment);
        for (const auto& [y, amount] : {std::pair(700, "45.20"), std::pair(670, "61.00"), std::pair(655, "23.10")})
            page += TextAt(72, y, "Grocery store") + TextUpTo(300, y, amount);
        return page;
    };
    const OpenedPdf card(SamplePdf({{bill("500.00")}, {bill("500.00 CR")}}));
    // Default arguments are lost in a call through a pointer, so the empty progress function is
    // passed here.
    for (const auto write : {WriteXlsx, WriteXmlSpreadsheet2003}) {
        const ExportResult result = write(card.document, target, {});
        ASSERT_TRUE(result.ok);
        // The colon right before B3 shows that page 1 is not named: its 500.00 is a number, while
        // the CR on page 2 keeps that amount out of the sums.
        EXPECT_HAS(base::EncodeUtf8(result.advice), ": B3 on page 2.");
    }
    const OpenedPdf cash(SamplePdf({{bill("500.00")}}));
    EXPECT_EQ(WriteXlsx(cash.document, target, {}).advice, u"");
}

TEST_F(Writers, NumbersAreNumbersInTheFormatOfThePage) {
    const OpenedPdf bill(SamplePdf({{TextAt(72, 700, "1,200.50") + TextAt(72, 680, "3") + TextAt(72, 660, "4.25")}}));
    ASSERT_TRUE(WriteXlsx(bill.document, target).ok);
    const ReadPackage package(target);
    // The comma goes and the zero at the end stays. Style 0 is the default, so the three formats
    // on the page have the styles 1 to 3.
    EXPECT_HAS(package.Part("xl/worksheets/sheet1.xml"),
               R"(<row r="1"><c r="A1" s="1"><v>1200.50</v></c></row><row r="2"><c r="A2" s="2"><v>3</v></c></row>)");
    EXPECT_HAS(package.Part("xl/styles.xml"), R"(<numFmt numFmtId="164" formatCode="#,##0.00"/>)");
    // Own formats start at 164 in a workbook, so the third, of 4.25, has 166 and closes the list.
    EXPECT_HAS(package.Part("xl/styles.xml"), R"(<xf numFmtId="166" xfId="0" applyNumberFormat="1"/></cellXfs>)");

    ASSERT_TRUE(WriteXmlSpreadsheet2003(bill.document, target).ok);
    EXPECT_HAS(Read(target), R"(<Style ss:ID="n1"><NumberFormat ss:Format="#,##0.00"/></Style>)");
    EXPECT_HAS(Read(target), R"(<Row><Cell ss:StyleID="n1"><Data ss:Type="Number">1200.50</Data></Cell></Row>)");
}

TEST_F(Writers, AnXmlSpreadsheetHasASheetForEveryPage) {
    EXPECT_EQ(WriteXmlSpreadsheet2003(pdf.document, target).pages, 2);
    const std::string xml = Read(target);
    ASSERT_TRUE(base::ParseXml(xml));
    // The exact place pins everything written before the first sheet, so a change to that head has
    // to change this number.
    EXPECT_EQ(xml.find("<Worksheet ss:Name=\"Page 1\">"), 343u);
    EXPECT_HAS(xml, R"(<Row><Cell ss:Index="2"><Data ss:Type="String">y</Data></Cell></Row>)");
    // This format gets no picture of a page, so a page with only a drawing leaves an empty table.
    EXPECT_HAS(xml, R"(<Worksheet ss:Name="Page 2"><Table></Table></Worksheet></Workbook>)");
}

TEST_F(Writers, SlidesHaveTheFirstPagesSizeAndOthersAreFittedIn) {
    ASSERT_EQ(WritePptx(pdf.document, target, 10).pages, 2);
    const ReadPackage package(target);
    EXPECT_HAS(package.Part("ppt/presentation.xml"),
               R"(<p:sldId id="257" r:id="rId3"/></p:sldIdLst><p:sldSz cx="7772400" cy="10058400"/>)");
    EXPECT_HAS(package.Part("ppt/slides/slide1.xml"), "descr=\"a&lt;b&amp;&quot;c&quot; x\ny\n\"");
    // The second page is 792 by 612 and is scaled to the slide's width: 7772400 * 612 / 792 =
    // 6005945. The height left over is halved, (10058400 - 6005945) / 2 = 2026227, which puts the
    // picture in the middle.
    EXPECT_HAS(package.Part("ppt/slides/slide2.xml"),
               R"(<a:off x="0" y="2026227"/><a:ext cx="7772400" cy="6005945"/>)");
    EXPECT_EQ(PixelsOf(package.Part("ppt/media/image1.png")), std::pair(306u, 396u));
}

TEST_F(Writers, WhatASlideShowsIsToldWithoutIndents) {
    const OpenedPdf title(SamplePdf({{TextAt(72, 700, "Between:") + TextAt(250, 680, "the owner")}}));
    ASSERT_TRUE(WritePptx(title.document, target, 10).ok);
    // The second line starts far to the right on the page, but no spaces stand before it in the
    // description.
    EXPECT_HAS(ReadPackage(target).Part("ppt/slides/slide1.xml"), "descr=\"Between:\nthe owner\n\"");
}

TEST_F(Writers, StampsAndBannersGetASlideAndAPaperThatTheFormatsAllow) {
    // Slides are in EMU and their sides must stay within 914400 and 51206400. The stamp, 457200 by
    // 228600, grows fourfold and keeps its shape, while the banner is held at both limits. Paper
    // is in twentieths of a point: 36 gives 720, but 14400 is held at 31680 and 4, which would
    // give 80, is raised to 144.
    const struct {
        const char *box, *slide, *paper;
    } cases[] = {{"36 18", R"(cx="1828800" cy="914400")", R"(w:w="720" w:h="360")"},
                 {"14400 4", R"(cx="51206400" cy="914400")", R"(w:w="31680" w:h="144")"}};
    for (const auto& [box, slide, paper] : cases) {
        const OpenedPdf odd(SamplePdf({{"", "/MediaBox[0 0 " + std::string(box) + "]"}}));
        ASSERT_TRUE(WritePptx(odd.document, target, 150).ok) << box;
        EXPECT_HAS(ReadPackage(target).Part("ppt/presentation.xml"), slide);
        ASSERT_TRUE(WriteDocx(odd.document, target).ok) << box;
        EXPECT_HAS(ReadPackage(target).Part("word/document.xml"), paper);
    }
}

TEST_F(Writers, AWordDocumentHasAPictureOfEveryPage) {
    ASSERT_EQ(WriteDocx(pdf.document, target).pages, 2);
    const ReadPackage package(target);
    EXPECT_EQ(package.Names(),
              (std::vector<std::string>{"word/media/image1.png", "word/media/image2.png", "[Content_Types].xml",
                                        "_rels/.rels", "word/_rels/document.xml.rels", "word/document.xml"}));
    // The picture is 776 points high, 16 less than the paper, and its width shrinks in proportion:
    // 776 * 612 / 792 * 12700 = 7615381.
    EXPECT_HAS(package.Part("word/document.xml"), R"(<wp:extent cx="7615381" cy="9855200"/>)");
    EXPECT_HAS(package.Part("word/document.xml"), R"(<w:pgSz w:w="12240" w:h="15840"/>)");
}

TEST_F(Writers, EveryXpsPageHasItsOwnPaper) {
    ASSERT_EQ(ExportToXps(pdf.document, u"job", target).pages, 2);
    const ReadPackage package(target);
    // XPS counts 96 units to the inch, so 612 points are 816 and 792 are 1056. The second page has
    // them the other way round because it is turned.
    EXPECT_HAS(package.Part("Documents/1/Pages/1.fpage"), R"(Width="816.00" Height="1056.00")");
    EXPECT_HAS(package.Part("Documents/1/Pages/2.fpage"), R"(Width="1056.00" Height="816.00")");
    EXPECT_EQ(PixelsOf(package.Part("Resources/Images/2.png")), std::pair(1650u, 1275u));

    const OpenedPdf blank(SamplePdf({{}}));
    ASSERT_TRUE(ExportToXps(blank.document, u"job", target).ok);
    // Two pages of one size could have pictures of one size, so the bytes are compared: the text
    // of the first page must show in its picture.
    EXPECT_FALSE(ReadPackage(target).Part("Resources/Images/1.png") == package.Part("Resources/Images/1.png"));
}

TEST_F(Writers, AFailureIsToldAndLeavesTheOldFile) {
    using Writer = ExportResult (*)(tavro::Handle, const std::u16string&, const PageProgress&);
    // The functions without a capture give the last two writers the common signature and fill in
    // the arguments that the others lack.
    const Writer writers[] = {WriteXlsx, WriteXmlSpreadsheet2003, WriteDocx,
                              [](tavro::Handle document, const std::u16string& path, const PageProgress& goOn) {
                                  return WritePptx(document, path, 72, goOn);
                              },
                              [](tavro::Handle document, const std::u16string& path, const PageProgress& goOn) {
                                  return ExportToXps(document, u"", path, goOn);
                              }};
    const std::u16string old = Write("old", "precious");
    for (const Writer write : writers) {
        EXPECT_EQ(write(nullptr, old, {}).error, u"No document.");
        EXPECT_TRUE(write(pdf.document, WidePath("no/such"), {}).error.ends_with(u": No such file or directory"));

        rlimit before, full;
        getrlimit(RLIMIT_FSIZE, &before);
        // Only the soft limit is lowered, as a process without privileges could not raise the hard
        // one again. A write beyond 500 bytes then fails with "File too large", provided that
        // SIGXFSZ is ignored, since by default it ends the process.
        full = {500, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &full);
        const ExportResult result = write(pdf.document, old, {});
        // The old limit must be back before the checks, or it would hold for whatever the test
        // program writes from here on.
        setrlimit(RLIMIT_FSIZE, &before);
        EXPECT_FALSE(result.ok);
        EXPECT_EQ(result.error, u"The file could not be written: File too large");
        EXPECT_EQ(Read(old), "precious");
        // Goes on at page 1 and stops at page 2, so the writer has already begun its work when it
        // is cancelled.
        const auto stopAtTheSecond = [](int32_t page, int32_t) { return page < 2; };
        EXPECT_TRUE(write(pdf.document, old, stopAtTheSecond).cancelled);
        EXPECT_EQ(Read(old), "precious");
        // The old file is the only entry, so neither the failed nor the cancelled write has left a
        // partial file beside it.
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(Path("")), {}), 1);
    }
}
