/*
 * Font names are collected from page resources, inherited ones included, and from forms, even from
 * a form that lists itself among its own resources.
 */
#include "engine/import/source_fonts.h"

#include "opened_document.h"

namespace tavro {
namespace {

TEST(SourceFonts, AreFoundInPagesAndInFormsThatHoldEachOther) {
    const OpenedDocument doc(SmallPdf({
        "<</Type/Catalog/Pages 2 0 R>>",
        "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 9 9]/Resources<</Font<</A 5 0 R>>>>>>",
        "<</Type/Page/Parent 2 0 R>>",
        "<</Type/Page/Parent 2 0 R/Resources<</Font<</A<</BaseFont/GHIJKL+Times>>/B<</Subtype/Type3>>>>"
        "/XObject<</X 6 0 R>>>>>>",
        "<</Type/Font/BaseFont/ABCDEF+Times>>",
        PdfStreamText("", "/Subtype/Form/Resources<</XObject<</X 6 0 R>>/Font<</C<</BaseFont/C++#0ASans>>>>>>"),
    }));
    // The tags ABCDEF+ and GHIJKL+ are dropped, leaving one Times; C++ is no such tag and stays,
    // while the line break #0A goes.
    EXPECT_EQ(SourceFontNames(doc, 400), (std::vector<std::string>{"C++Sans", "Times"}));
    EXPECT_EQ(SourceFontNames(doc, 1), std::vector<std::string>{"Times"});
}

}  // namespace
}  // namespace tavro
