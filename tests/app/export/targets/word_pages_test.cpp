#include "app/export/targets/word_pages.h"

#include <gtest/gtest.h>

using namespace rireriredor::exports;

namespace {

std::string Box(const char* x, const char* y, const char* width, const char* text) {
    return std::string(
               "<draw:frame text:anchor-type=\"page\" text:anchor-page-number=\"1\" draw:z-index=\"7\" svg:width=\"") +
           width + "in\" svg:height=\"0.2in\" svg:x=\"" + x + "in\" svg:y=\"" + y +
           "in\">\n<draw:text-box>\n<text:p><text:span text:style-name=\"T1\">" + text +
           "</text:span></text:p>\n</draw:text-box>\n</draw:frame>";
}

}  // namespace

TEST(WordPages, LinesOfTextKeepTheirPlacesWithRoomForAnotherFont) {
    const std::string document =
        "<office:automatic-styles><style:font-face svg:font-family=\"TimesNewRoman\"/>"
        "<style:graphic-properties style:horizontal-rel=\"paragraph\"/></office:automatic-styles>"
        "<office:master-styles></office:master-styles><office:text>" +
        Box("2.1", "1", "1", "of words") + Box("1", "1", "1", "A<text:tab/>line") +
        "<draw:polygon text:anchor-type=\"page\" text:anchor-page-number=\"1\" svg:x=\"1in\" svg:viewBox=\"0 0 9 6\" "
        "draw:points=\"0,0 9,0 9,6\">\n<text:p/>\n</draw:polygon><text:p/></office:text>";
    const std::string pages = HangShapesOnTheirPages(document, {{}});
    for (const char* piece :
         {"<text:p text:style-name=\"PdfFirst1\"><draw:frame text:anchor-type=\"char\" draw:z-index=\"7\" "
          "svg:width=\"1.5000in\" "
          "svg:height=\"0.2in\" svg:x=\"2.1in\" svg:y=\"1in\">",
          "<draw:custom-shape text:anchor-type=\"char\" svg:x=\"1in\"><draw:enhanced-geometry svg:viewBox=\"0 0 9 6\" "
          "draw:enhanced-path=\"M 0 0 L 9 0 9 6 Z N\"/></draw:custom-shape>",
          ">A line</text:span>", "svg:font-family=\"Times New Roman\"",
          "style:wrap=\"run-through\" style:horizontal-rel=\"page\""}) {
        EXPECT_NE(pages.find(piece), std::string::npos) << piece << '\n' << pages;
    }
    EXPECT_EQ(HangShapesOnTheirPages("no document", {{}}), "");
}
