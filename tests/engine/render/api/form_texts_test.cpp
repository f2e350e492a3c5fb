#include "engine/api/form_texts.h"

#include <gtest/gtest.h>

#include "engine/document/api/api_frame.h"
#include "engine/document/pages/pages.h"
#include "opened_pdf.h"
#include "small_pdf.h"

namespace tavro {
namespace {

// A page that shows a form; object 6 is a font, 7 another form without resources.
std::string PageWithForm(const std::string& page, const std::string& form, const std::string& resources) {
    return SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Contents 4 0 R/Resources<</XObject<</X 5 0 R>>>>>>",
         PdfStreamText(page), PdfStreamText(form, "/Subtype/Form/BBox[0 0 9 9]/Resources<<" + resources + ">>"),
         "<</Type/Font/Subtype/Type1/BaseFont/Courier>>",
         PdfStreamText("BT /F 10 Tf (ab) Tj ET", "/Subtype/Form/BBox[0 0 9 9]")});
}

TEST(FormTexts, ComeOntoThePageOnlyWhereTheyStayAsTheyWere) {
    const std::string font = "/Font<</F 6 0 R>>", text = "BT /F 10 Tf (ab) Tj ET";
    const auto unfolded = [](const std::string& content) {
        return "q\n1 0 0 1 0 0 cm\n0 0 9 9 re\nW\nn\n" + content + "\nQ";
    };
    const struct {
        std::string page, form, resources, expected;  // nothing: refused
    } cases[] = {
        {"/X Do", text, font, unfolded("BT /F1 10 Tf (ab) Tj ET")},
        // One name for one resource, also where it stands in the dictionary itself
        {"/X Do", "/G gs /G gs " + text + " /G gs", font + "/ExtGState<</G<</LW 2>>>>",
         unfolded("/GS1 gs /GS1 gs BT /F1 10 Tf (ab) Tj ET /GS1 gs")},
        // The page has other pieces with these numbers.
        {"/X Do", "/P <</MCID 0/Lang (en)>> BDC " + text + " EMC", font,
         unfolded("/P <</Lang (en)>> BDC BT /F1 10 Tf (ab) Tj ET EMC")},
        // Text of the page that goes on behind the form
        {"BT 1 0 0 1 0 0 Tm /X Do ET", text, font, ""},
        // Its form uses names of the form around it.
        {"/X Do", "/Y Do", font + "/XObject<</Y 7 0 R>>", ""},
        {"/X Do", text + " /X Do", font + "/XObject<</X 5 0 R>>", ""},
        {"/X Do", text, font + "/ColorSpace<</DefaultGray[/CalGray<</WhitePoint[1 1 1]>>]>>", ""},
    };
    for (const auto& c : cases) {
        const OpenedPdf file(PageWithForm(c.page, c.form, c.resources));
        EXPECT_EQ(pdfUnfoldFormAt(file.document, 1, 3, 2) != 0, !c.expected.empty()) << c.page << c.form;
        std::string content = ContentWriter(*LookupHandle<TTavroPdfDoc>(file.document)->PageAt(0)).text;
        content.erase(content.find_last_not_of('\n') + 1);
        EXPECT_EQ(content, c.expected.empty() ? c.page : c.expected);
    }
}

}  // namespace
}  // namespace tavro
