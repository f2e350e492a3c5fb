/*
 * Writes one-page PDFs and checks into which rows and columns their texts fall. Document puts page
 * content and structure elements into a file; Cells reads its tags and text items, arranges them
 * and prints the rows as one string, which the tests compare. The cases differ in what tells the
 * cells, drawn lines or tags, and in whether a watermark is drawn.
 */
#include <gtest/gtest.h>

#include "engine/api/page_blocks.h"
#include "engine/api/page_tables.h"
#include "opened_pdf.h"
#include "platform/base/text.h"
#include "small_pdf.h"

// Cells that lines or tags tell are the same in a spreadsheet, on the clipboard and in Word.
namespace tavro {
namespace {

// A box from 72 to 330 and from 686 to 726, parted at height 706 and at x 200. Td counts from the
// start of the line before, so -128 -20 leads from Price at 208, 712 to Tea at 80, 692.
constexpr char kLines[] =
    "72 726 258 -40 re S 72 706 m 330 706 l S 200 726 m 200 686 l S BT/F 10 Tf 80 712 Td(Item)Tj 128 0 Td(Price)Tj "
    "-128 -20 Td(Tea)Tj 128 0 Td(1.50)Tj ET ";

// Objects are referred to by their place in this list, from 1: the content is 5 and the form 6,
// which shows only if the content says /W Do. A new object has to go to the end, or the references
// break.
std::string Document(const std::string& content, const std::string& elements = {}) {
    return SmallPdf({"<</Type/Catalog/Pages 2 0 R/StructTreeRoot<</Type/StructTreeRoot/K[" + elements + "]>>>>",
                     "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                     "<</Type/Page/Parent 2 0 R/MediaBox[0 0 504 800]/Contents 5 0 R/Resources<</Font<</F 4 0 R>>"
                     "/XObject<</W 6 0 R>>>>>>",
                     "<</Type/Font/Subtype/Type1/BaseFont/Courier>>", PdfStreamText(content),
                     PdfStreamText("BT/F 40 Tf 0.7 0.7 -0.7 0.7 130 670 Tm(SECRET)Tj ET",
                                   "/Type/XObject/Subtype/Form/BBox[0 0 504 800]/Resources<</Font<</F 4 0 R>>>>"
                                   "/PieceInfo<</ADBE_CompoundType<</Private/Watermark>>>>")});
}

std::string Cells(const std::string& file) {
    const OpenedPdf pdf(file);
    std::vector<ContentTag> tags;
    pdfReadTags(pdf.document, &tags);
    PageTextItems items;
    EXPECT_TRUE(pdfReadTextItems(pdf.document, 1, &items, &tags));
    std::string result;
    for (const PageTextRow& row : ArrangeTextItems(std::move(items)).rows) {
        int32_t column = 0;
        for (const PageTextCell& cell : row.cells) {
            // One bar for each column passed, empty ones too: a lone text in column 1 gives |1.50;
            // and a skipped column gives 4.50||9.00.
            for (; column < cell.column; ++column) result += '|';
            result += base::EncodeUtf8(cell.text);
        }
        result += ';';
    }
    return result;
}

TEST(KnownCells, AreWhatLinesTell) {
    const std::string above = "BT/F 10 Tf 60 740 Td(1.)Tj 70 0 Td(Choose)Tj ET ";
    EXPECT_EQ(Cells(Document(above + kLines)), "1.|Choose;Item|Price;Tea|1.50;") << "a list above the table";
    EXPECT_EQ(Cells(Document(std::string(kLines) + "BT/F 10 Tf 208 672 Td(1.50)Tj ET")), "Item|Price;Tea|1.50;|1.50;")
        << "a sum below it";
    // The upright line is at 320, right of both columns, so nothing drawn parts Item from Price.
    EXPECT_EQ(Cells(Document("72 726 258 -40 re S 72 706 m 330 706 l S 320 726 m 320 686 l S BT/F 10 Tf 80 712 Td"
                             "(Item)Tj 128 0 Td(Price)Tj -128 -20 Td(Tea)Tj 128 0 Td(1.50)Tj ET")),
              "Item|Price;Tea|1.50;")
        << "lines around several columns";
    EXPECT_EQ(
        Cells(Document("72 726 258 -80 re S 200 726 m 200 646 l S BT/F 10 Tf 80 712 Td(Lamp that)Tj 128 0 Td(4.50)Tj "
                       "-128 -12 Td(shines)Tj 0 -14 Td(Rope)Tj 128 0 Td(9.25)Tj -128 -14 Td(Bell)Tj 128 0 Td"
                       "(7.00)Tj ET")),
        "Lamp that|4.50;shines;Rope|9.25;Bell|7.00;")
        << "rows without lines";
    EXPECT_EQ(
        Cells(Document("72 726 60 -20 re 132 726 60 -20 re 192 726 80 -20 re 272 726 60 -20 re 72 706 260 -46 re S "
                       "BT/F 10 Tf 76 712 Td(Item)Tj 60 0 Td(Price)Tj 60 0 Td(Discount)Tj 80 0 Td(Amount)Tj "
                       "-200 -20 Td(Lamp)Tj 60 0 Td(4.50)Tj 140 0 Td(9.00)Tj "
                       "-200 -14 Td(Rope)Tj 60 0 Td(9.25)Tj 140 0 Td(9.25)Tj ET")),
        "Item|Price|Discount|Amount;Lamp|4.50||9.00;Rope|9.25||9.25;")
        << "headings in boxes, above a column without a text";
}

TEST(KnownCells, AreWhatTagsTell) {
    std::string content, rows;
    int mark = 0, y = 700;
    for (const auto& [name, town] :
         {std::pair{"Ann Smith", "Bern"}, std::pair{"Cara Long", "Ulm"}, std::pair{"Bo", "Rome"}}) {
        rows += "<</S/TR/K[";
        // In Courier, Ann Smith ends at 50 + 9 * 6 = 104 and Bern begins at 108, less than a blank
        // away, so the gap hardly parts them.
        for (const auto& [x, text] : {std::pair{"50 ", name}, std::pair{"108 ", town}}) {
            content += "/TD<</MCID " + std::to_string(mark) + ">>BDC BT/F 10 Tf " + x + std::to_string(y) + " Td(" +
                       text + ")Tj ET EMC ";
            // The mark is counted up only here, after the content has used it, so that both sides
            // name the same number.
            rows += "<</S/TD/Pg 3 0 R/K " + std::to_string(mark++) + ">>";
        }
        rows += "]>>";
        y -= 14;
    }
    EXPECT_EQ(Cells(Document(content, "<</S/Table/K[" + rows + "]>>")), "Ann Smith|Bern;Cara Long|Ulm;Bo|Rome;");
}

TEST(KnownCells, HaveNoWatermarks) {
    EXPECT_EQ(Cells(Document(std::string(kLines) + "/W Do")), "Item|Price;Tea|1.50;");
    EXPECT_EQ(Cells(Document("/W Do")), "SECRET;") << "but it may be all that a page says";
}

}  // namespace
}  // namespace tavro
