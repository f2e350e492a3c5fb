/*
 * Writes mixed right-to-left lines onto pages and into a free text box, and checks that extracting
 * the shown text gives back the order in which it was typed. A last test covers the columns that
 * tabs lead to.
 */
#include "annotated_pdf.h"
#include "engine/api/drawing.h"
#include "engine/api/fonts.h"
#include "engine/api/free_text.h"
#include "engine/api/text.h"
#include "right_to_left_lines.h"

namespace tavro {
namespace {

// Returns a copy of the text that the page shows. The empty literal stands in for a null pointer,
// from which no string may be built.
std::u16string TextOfPage(Handle document, int32_t page) {
    const char16_t* text = nullptr;
    uint32_t length = 0;
    pdfExtractShownText(document, page, &text, &length);
    return std::u16string(text ? text : u"", length);
}

using RightToLeftText = AnnotatedPdf;

TEST_F(RightToLeftText, ComesBackFromThePageAsItWasTyped) {
    SetFont(document, u"DejaVu Sans", 0, 10, 1);
    const std::vector<MixedLine> lines = RightToLeftLines();
    // Each line gets a page of its own, so the page's whole text can be compared with it. UTF-8
    // makes a failure readable.
    for (const MixedLine& line : lines) {
        const int32_t page = pdfAppendPage(document);
        pdfWriteText(document, 50, 500, line.typed.c_str());
        pdfCloseOpenPage(document);
        EXPECT_EQ(base::EncodeUtf8(TextOfPage(document, page)), base::EncodeUtf8(line.typed));
    }
}

TEST_F(RightToLeftText, ComesBackFromATextBoxToo) {
    const std::vector<MixedLine> lines = RightToLeftLines();
    std::u16string all;
    for (const MixedLine& line : lines) all += line.typed + u'\n';
    const int32_t page = pdfAppendPage(document);
    const int32_t box = pdfFreeTextAnnot(document, 20, 20, 280, 700, u"", all, kFreeTextLeft);
    const TFreeTextStyle style;
    pdfSetFreeTextStyle(document, box, &style);
    pdfCloseOpenPage(document);
    const std::u16string shown = TextOfPage(document, page);
    // The box holds all lines together, so each is only searched for within the text.
    for (const MixedLine& line : lines) EXPECT_NE(shown.find(line.typed), shown.npos) << base::EncodeUtf8(line.typed);
}

// The width of 1000 rules out line breaks. "name" and "n" both end before the first tab stop, so
// "value" starts in the same column; "a long name" passes it and moves "value" one step of
// kTabStep times the font size further.
TEST_F(RightToLeftText, TabsLeadToColumns) {
    TFreeTextStyle style;
    TFreeTextLayout one, other;
    pdfLayoutFreeText(document, u"name\tvalue", &style, 1000, 100, &one);
    pdfLayoutFreeText(document, u"n\tvalue", &style, 1000, 100, &other);
    EXPECT_NEAR(one.lines.at(0).width, other.lines.at(0).width, 1e-6);
    pdfLayoutFreeText(document, u"a long name\tvalue", &style, 1000, 100, &other);
    EXPECT_NEAR(one.lines.at(0).width + kTabStep * style.size, other.lines.at(0).width, 1e-6);
}

}  // namespace
}  // namespace tavro
