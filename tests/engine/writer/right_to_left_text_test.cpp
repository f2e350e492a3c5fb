#include "annotated_pdf.h"
#include "engine/api/drawing.h"
#include "engine/api/fields.h"
#include "engine/api/fonts.h"
#include "engine/api/free_text.h"
#include "engine/api/text.h"
#include "right_to_left_lines.h"

namespace tavro {
namespace {

std::u16string TextOfPage(Handle document, int32_t page) {
    const char16_t* text = nullptr;
    uint32_t length = 0;
    pdfExtractShownText(document, page, &text, &length);
    return std::u16string(text ? text : u"", length);
}

using RightToLeftText = AnnotatedPdf;

TEST_F(RightToLeftText, ComesBackFromThePageAsItWasTyped) {
    ASSERT_TRUE(EditPage(document, 2));
    SetFont(document, u"DejaVu Sans", 0, 10, 1);
    const std::vector<MixedLine> lines = RightToLeftLines();
    for (const MixedLine& line : lines) {
        const int32_t page = pdfAppendPage(document);
        pdfWriteText(document, 50, 500, line.typed.c_str());
        pdfCloseOpenPage(document);
        EXPECT_EQ(base::EncodeUtf8(TextOfPage(document, page)), base::EncodeUtf8(line.typed));
    }
}

}  // namespace
}  // namespace tavro
