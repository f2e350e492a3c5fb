#include "app/shell/documents/document_properties.h"
#include "reader/reader_test.h"

namespace rireriredor {
namespace {

using Properties = ReaderTest;

std::u16string ValueOf(const std::u16string& label) {
    for (const ui::PropertyRow& row : ReadDocumentProperties().description) {
        if (row.label == label) return row.value;
    }
    return u"no such row";
}

TEST_F(Properties, TellOfTheFileAndOfThePageAsItIsShown) {
    const std::string plain = Open(ThreePages());
    EXPECT_EQ(ValueOf(u"Fast Web View"), u"No");
    EXPECT_EQ(ValueOf(u"Page Size"), u"[8.50 * 11.00 inch]");
    Run({"command rotate-view-right"});
    EXPECT_EQ(ValueOf(u"Page Size"), u"[11.00 * 8.50 inch]");

    Judge({"qpdf", "--linearize", plain, Path("fast.pdf")});
    Open(Read("fast.pdf"), "fast.pdf");
    EXPECT_EQ(ValueOf(u"Fast Web View"), u"Yes");
    Open(Read("fast.pdf") + "% an update\n", "updated.pdf");
    EXPECT_EQ(ValueOf(u"Fast Web View"), u"No");
}

}  // namespace
}  // namespace rireriredor
