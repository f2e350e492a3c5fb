/*
 * Checks the rows of the document properties by their labels, after opening small PDF files made
 * for each case.
 */
#include "app/shell/documents/tabs/document_properties.h"
#include "reader/reader_test.h"

namespace rireriredor {
namespace {

using Properties = ReaderTest;

// A missing label gives a text that no test expects, so the comparison fails and shows why.
std::u16string ValueOf(const std::u16string& label) {
    for (const ui::PropertyRow& row : ReadDocumentProperties().description) {
        if (row.label == label) return row.value;
    }
    return u"no such row";
}

TEST_F(Properties, TellOfTheFileAndOfThePageAsItIsShown) {
    const std::string plain = Open(ThreePages());
    // 612 / 72 = 8.5 and 792 / 72 = 11 inches; turning the view swaps them.
    EXPECT_EQ(ValueOf(u"Fast Web View"), u"No");
    EXPECT_EQ(ValueOf(u"Page Size"), u"[8.50 * 11.00 inch]");
    Run({"command rotate-view-right"});
    EXPECT_EQ(ValueOf(u"Page Size"), u"[11.00 * 8.50 inch]");

    Judge({"qpdf", "--linearize", plain, Path("fast.pdf")});
    Open(Read("fast.pdf"), "fast.pdf");
    EXPECT_EQ(ValueOf(u"Fast Web View"), u"Yes");
    // Bytes added at the end break the length that a linearized file records about itself.
    Open(Read("fast.pdf") + "% an update\n", "updated.pdf");
    EXPECT_EQ(ValueOf(u"Fast Web View"), u"No");
}

TEST_F(Properties, ReadTextStringsInEveryEncoding) {
    // Octal 205 is the en dash in PDFDocEncoding, FEFF begins UTF-16 and EFBBBF UTF-8. The zero
    // character behind the author has to be dropped.
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                   "<</Type/Page/Parent 2 0 R>>", "<</Title(1990\\2052000)/Author<FEFF04160000>/Subject<EFBBBFC3A9>>>"},
                  "/Info 4 0 R"));
    EXPECT_EQ(ValueOf(u"Title"), u"1990\u20132000");
    EXPECT_EQ(ValueOf(u"Author"), u"\u0416");
    EXPECT_EQ(ValueOf(u"Subject"), u"\u00E9");
}

}  // namespace
}  // namespace rireriredor
