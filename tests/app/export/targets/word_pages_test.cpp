/*
 * Feeds small hand-written OpenDocument texts to HangShapesOnTheirPages and looks for pieces of
 * the XML that it returns. The input has frames and polygons anchored to a page by number; the
 * output hangs them on characters of paragraphs instead. The pages passed along may carry the
 * words of the PDF with their places in points, and then these decide what a line says, how boxes
 * are joined and what is invisible. With {{}} there is one page without words, and the boxes are
 * handled by their own text and position.
 */
#include "app/export/targets/word_pages.h"

#include <gtest/gtest.h>

using namespace rireriredor::exports;

namespace {

// Makes one frame on page 1 with a single span of style T1. The text goes in unescaped, so that
// callers can pass tags and even close the span and open another. The sizes are in inches, while
// the words of a page are in points: 1in is 72.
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
    // The page has no words here, so the two boxes on one line stay apart.
    const std::string pages = HangShapesOnTheirPages(document, {{}});
    // The box of 1in gets 1.5in, so that a wider font does not wrap its line, while its left edge
    // stays at 2.1in. The polygon turns into a custom shape whose path closes with Z, the tab
    // becomes a blank, and the font gets the blanks in its name.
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
    // Text without the expected parts gives an empty string, not the input.
    EXPECT_EQ(HangShapesOnTheirPages("no document", {{}}), "");
}

TEST(WordPages, RecognisedTextStaysInvisibleOverThePictureOfItsPage) {
    const std::string document =
        "<office:automatic-styles></office:automatic-styles><office:master-styles></"
        "office:master-styles><office:text>" +
        Box("2", "1", "0.5", "lights") + Box("1", "1", "0.9", "harbour") + Box("1", "3", "1", "Copy") +
        "<draw:frame text:anchor-type=\"page\" text:anchor-page-number=\"1\" svg:width=\"1in\" svg:height=\"0.2in\" "
        "draw:transform=\"rotate (-1.5707963) translate (5in 5in)\"><draw:text-box><text:p><text:span "
        "text:style-name=\"T2\">down</text:span></text:p></draw:text-box></draw:frame><text:p/></office:text>";
    // The places match the boxes: 72 and 144 points are 1in and 2in. The first flag puts a blank
    // before the word, the second marks text that cannot be seen on the page.
    const std::vector<SourceWord> words = {{u"harbour", {72, 82}, {130, 82}, false, true},
                                           {u"lights", {144, 82}, {180, 82}, true, true},
                                           {u"Copy", {72, 226}, {140, 226}, false, false},
                                           {u"d<", {350, 360}, {350, 420}, false, true}};
    const std::vector<SourcePage> pages = {{.words = words}};
    const std::string kept = HangShapesOnTheirPages(document, pages);
    // The two boxes of the first line are joined from left to right although "lights" comes first
    // in the document. For the turned box the word of the page, "d<", replaces the text "down" and
    // is escaped on its way into the XML.
    for (const char* piece : {"<text:span text:style-name=\"T1\"><text:span text:style-name=\"PdfInvisible\">harbour "
                              "lights</text:span></text:span>",
                              "<text:span text:style-name=\"T2\"><text:span text:style-name=\"PdfInvisible\">d&lt;<",
                              "<text:span text:style-name=\"T1\">Copy<"}) {
        EXPECT_NE(kept.find(piece), std::string::npos) << piece << '\n' << kept;
    }
    // As a box of its own the word would stand there twice, once more beside the joined line.
    EXPECT_EQ(kept.find(">lights<"), std::string::npos);
    // For this format the invisible words are left out altogether, and the visible one stays.
    const std::string without = HangShapesOnTheirPages(document, pages, WordFormat::Doc);
    EXPECT_EQ(without.find("harbour"), std::string::npos);
    EXPECT_NE(without.find(">Copy<"), std::string::npos);
}

TEST(WordPages, ALineIsOneBoxWithTheWordsOfThePage) {
    // Six boxes for two lines. "widely" is split over two styles, a box holds nothing but a blank,
    // and the small 1 lies a little higher than its neighbours.
    const std::string document =
        "<office:automatic-styles></office:automatic-styles><office:master-styles></"
        "office:master-styles><office:text>" +
        Box("1.5", "1", "0.6", "wide</text:span><text:span text:style-name=\"T2\">ly") + Box("1", "1", "0.3", "set") +
        Box("1.35", "1", "0.1", "<text:s/>") + Box("2.2", "0.95", "0.1", "1") +
        // The brackets are turned, and the full stop stands at the wrong end.
        Box("1.6", "3", "1", "\u05D0\u05D1 )\u05D2") + Box("1", "3", "0.5", ".(") + "</office:text>";
    std::vector<SourceWord> words = {{u"set", {72, 84}, {93, 84}, false, false, 10},
                                     {u"widely", {108, 84}, {151, 84}, true, false, 10},
                                     {u"1", {158.5, 80}, {165, 80}, false, false, 6},
                                     {u"\u05D0\u05D1", {150, 228}, {180, 228}, false, false, 10},
                                     {u"(\u05D2).", {74, 228}, {146, 228}, true, false, 10}};
    // The lines list indexes of words from left to right. In the second one the Hebrew word 3
    // stands on the right and is read first, so {4, 3} comes out as word 3, a blank and word 4.
    const std::vector<SourcePage> pages = {{.words = words, .lines = {{0, 1, 2}, {4, 3}}}};
    std::vector<int32_t> outOfOrder;
    const std::string joined = HangShapesOnTheirPages(document, pages, WordFormat::Docx, &outOfOrder);
    // The styles of the boxes survive the joining: "wide" keeps T1 and "ly" keeps T2. The 1 lies
    // at 80 against 84 for the rest and so gets PdfRaised. In the second line, brackets and full
    // stop come from the words, not from the box, which has them the wrong way round.
    for (const char* piece : {"<text:p><text:span text:style-name=\"T1\">set wide</text:span><text:span "
                              "text:style-name=\"T2\">ly</text:span><text:span text:style-name=\"T1\"><text:span "
                              "text:style-name=\"PdfRaised\">1</text:span></text:span></text:p>",
                              "<text:p text:style-name=\"PdfReadsLeft\"><text:span text:style-name=\"T1\">\u05D0\u05D1 "
                              "(\u05D2).</text:span></text:p>"}) {
        EXPECT_NE(joined.find(piece), std::string::npos) << piece << '\n' << joined;
    }
    size_t boxes = 0;
    for (size_t at = 0; (at = joined.find("<draw:text-box>", at)) != std::string::npos; ++at) ++boxes;
    EXPECT_EQ(boxes, 2u);
    EXPECT_TRUE(outOfOrder.empty());
    // Without words there is nothing to set the Hebrew line right by, so page 1 is reported. With
    // them the list stayed empty.
    HangShapesOnTheirPages(document, {{}}, WordFormat::Docx, &outOfOrder);
    EXPECT_EQ(outOfOrder, std::vector<int32_t>{1});
}

TEST(WordPages, ATurnedPictureLiesOnItsPage) {
    const std::string pages = HangShapesOnTheirPages(
        "<office:automatic-styles></office:automatic-styles><office:master-styles></office:master-styles><office:text>"
        "<draw:frame text:anchor-type=\"page\" text:anchor-page-number=\"1\" svg:width=\"2in\" svg:height=\"1in\" "
        "draw:transform=\"rotate (1.5707963268) translate (4in 2in)\"><draw:image/></draw:frame></office:text>",
        {{}});
    // The picture of 2in by 1in is turned by a quarter, and its translation changes from 4in 2in
    // to 3in 3in. Copying the numbers as they are would put it elsewhere.
    EXPECT_NE(pages.find("translate (3.0000in 3.0000in)"), std::string::npos) << pages;
}

TEST(WordPages, TextUpOrDownThePageStaysSo) {
    const auto turned = [](const char* angle, const char* text) {
        return std::string(
                   "<draw:frame text:anchor-type=\"page\" text:anchor-page-number=\"1\" draw:style-name=\"gr1\" "
                   "svg:width=\"2in\" svg:height=\"0.5in\" draw:transform=\"rotate (") +
               angle + ") translate (4in 6in)\"><draw:text-box>" + text + "</draw:text-box></draw:frame>";
    };
    const std::string document =
        "<office:automatic-styles></office:automatic-styles><office:master-styles></"
        "office:master-styles><office:text>" +
        turned("0.5", "slanted") + turned("1.5707963268", "up") + turned("-1.5707963268", "down") + "</office:text>";
    const std::string pages = HangShapesOnTheirPages(document, {{}});
    // Cuts out the frame from its start to its text. A missing text gives an empty string, in
    // which no piece is found, so the checks fail instead of passing by chance.
    const auto place = [&](const std::string& text) {
        const size_t end = pages.find('>' + text + '<'), start = pages.rfind("<draw:frame", end);
        return end == std::string::npos ? "" : pages.substr(start, end - start);
    };
    // The turned frame becomes an upright box with its sides exchanged: 0.5in is the width of 36
    // points, and 2in, lengthened by half to 3in, the height of 216. Text that runs up starts at
    // the bottom, 6in or 432 points, so the top is 432 - 216 = 216.
    for (const char* piece :
         {"\"PdfUpwards\"", "svg:x=\"288.00", "svg:y=\"216.00", "svg:width=\"36.00pt", "svg:height=\"216.00pt"}) {
        EXPECT_NE(place("up").find(piece), std::string::npos) << piece << place("up");
    }
    // Text that runs down starts at the top, so y stays at 432, and the box lies to the left of
    // the turning point: 288 - 36 = 252.
    for (const char* piece : {"\"PdfDownwards\"", "svg:x=\"252.00", "svg:y=\"432.00"}) {
        EXPECT_NE(place("down").find(piece), std::string::npos) << piece << place("down");
    }
    // An angle that is not a quarter turn keeps its transform.
    EXPECT_NE(place("slanted").find("rotate (0.5)"), std::string::npos);
    // The upright boxes come before the first PdfSame paragraph and the slanted one after it.
    EXPECT_LT(pages.find(">down<"), pages.find("\"PdfSame\">"));
    EXPECT_GT(pages.find(">slanted<"), pages.find("\"PdfSame\">"));
}

TEST(WordPages, TheWordsOfAJustifiedLineAreOneBlankApart) {
    // Three blanks: a plain one and two from the element.
    const std::string wide = " <text:s text:c=\"2\"/>";
    const std::string table = "a" + wide + "12,50" + wide + "13,50" + wide + "14,50" + wide + "15,50" + wide + "16,50";
    const std::string pages = HangShapesOnTheirPages(
        "<office:automatic-styles></office:automatic-styles><office:master-styles></"
        "office:master-styles><office:text>" +
            Box("1", "1", "5",
                ("free" + wide + "from" + wide + "defects <text:s/>for" + wide + "a year or 2").c_str()) +
            Box("1", "2", "5", table.c_str()) + "</office:text>",
        {{}});
    // Gaps of two and of three blanks both shrink to one. The single number at the end does not
    // make the line a row of a table.
    EXPECT_NE(pages.find(">free from defects for a year or 2<"), std::string::npos) << pages;
    // The same gaps between a run of amounts are columns and have to stay as they are.
    EXPECT_NE(pages.find(table), std::string::npos);
}
