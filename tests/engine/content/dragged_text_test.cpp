/*
 * Lays out small pages and checks which text a drag between two points, or a highlight rectangle,
 * picks out. ReadableRuns chooses the runs of a page and JoinTextRuns makes one flowing text of
 * them. TextBodies is built from the same page text and that flow, and answers with stretches,
 * which are offsets into the flow's text. Between takes the two ends of a drag, Under the four
 * corners of a mark.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "engine/content/finding/dragged_text.h"
#include "text_page.h"

namespace tavro {
namespace {

// What a drag takes; its ends are given as x and y.
std::string Dragged(const TextPage& page, std::pair<Point, Point> way) {
    const TextFlow flow = JoinTextRuns(*page.text, ReadableRuns(*page.text));
    std::u16string text;
    // The pieces are put together with nothing between them, so a line break or blank in a result
    // stems from the flow's own text. The start of the drag is handed over first even where it
    // lies below or to the right of the end.
    for (const TextStretch& piece : TextBodies(*page.text, flow).Between(&way.first, &way.second))
        text += flow.text.substr(piece.start, piece.end - piece.start);
    return base::EncodeUtf8(text);
}

// Each letter is 5 points wide.
TEST(DraggedText, IsWhatLiesAtItsHeight) {
    // The first line has 34 characters and reaches from x 50 to 220; the second has 13 and ends at
    // 115. A drag on the second line from 220 to 71 starts far out in the white and stops 21
    // points into the line, behind four characters, which leaves "ends soon".
    const std::string paragraph = "(a line that goes to the right edge) Tj 0 -12 Td (and ends soon) Tj ";
    // Octal 267 is the middle dot, U+00B7 in the expected text. An item has 23 characters and is
    // 115 points wide.
    const std::string item = "(\\267 Bring tea to the hall) Tj ", next = "0 -12 Td " + item;
    // Five items, 12 points apart. The case with two columns goes back up by 48, which is four
    // such steps. Its drag starts at 160, before the last l of the left column, and ends at 207,
    // behind the dot of an item that begins at 200.
    const std::string items = item + next + next + next + next;
    // Two points at the same height can mean different things. In a table with a label for each
    // row just that row is taken, as in Born:1988. Beside running text or a cell of several lines
    // the rest of the left column comes first, so a drag from Cups to by takes "and pots" as well.
    const struct {
        const char* what;
        // Goes behind "BT /F1 10 Tf 50 700 Td", so the first baseline is at 700, and a Td counts
        // from the start of the line before, not from the end of its text. A case that leaves this
        // text object closes it itself and opens another, because an ET is added at the end.
        std::string content;
        // In page units, with y growing upwards. The drag from 167 to 56 runs backwards over Town
        // at 50 and Kiel at 150: 6 points pass the T and 17 points hold three letters, which gives
        // ownKie.
        std::pair<Point, Point> way;
        // Rows are expected from left to right even where a column was written late. From 160 679
        // up to 50 703 that is Tea2Cups12, without the row 24 points further down.
        const char* text;
    } cases[] = {
        {"past the end of a short line", paragraph, {{50, 691}, {220, 691}}, "and ends soon"},
        {"from the white behind it", paragraph, {{220, 691}, {71, 691}}, "ends soon"},
        {"from above into the white below",
         paragraph,
         {{60, 709}, {300, 681}},
         "line that goes to the right edge\nand ends soon"},
        {"the short end of a column, beside another one",
         paragraph + "200 12 Td (the next column) Tj 0 -12 Td (goes on) Tj",
         {{50, 691}, {222, 691}},
         "and ends soon"},
        {"past the end of a line, nearly in the next column",
         paragraph + "200 12 Td (the next column) Tj 0 -12 Td (goes on) Tj",
         {{50, 703}, {248, 703}},
         "a line that goes to the right edge"},
        {"below a column that ends first",
         "0 -12 Td " + paragraph + "200 12 Td (one line) Tj",
         {{251, 691}, {300, 678}},
         "one line"},
        {"along a row whose label was written before others",
         "(Name) Tj 0 -24 Td (Town) Tj 0 -24 Td (Born) Tj 100 48 Td (Brandt) Tj 0 -24 Td (Kiel) Tj 0 -24 Td (1988) Tj",
         {{167, 678}, {56, 680}},
         "ownKie"},
        {"along a row with two labels",
         "(Name) Tj 200 0 Td (Town) Tj -200 -48 Td (Born) Tj 200 0 Td (Rent) Tj -100 48 Td (Roth) Tj 200 0 Td (Kiel) "
         "Tj",
         {{50, 703}, {272, 703}},
         "NameRothTown"},
        {"along a row of Hebrew, which has no capitals",
         "/He 10 Tf 100 0 Td (ab) Tj 0 -24 Td (cd) Tj 0 -24 Td (ef) Tj -100 48 Td (gh) Tj 0 -24 Td (ij) Tj 0 -24 Td "
         "(kl) Tj",
         {{162, 678}, {48, 678}},
         "\u05D3\u05D2\u05D9\u05D8"},
        {"along a row whose number was written before its label",
         "100 0 Td (1988) Tj -100 0 Td (Born:) Tj 0 -24 Td (Kiel) Tj",
         {{50, 703}, {172, 704}},
         "Born:1988"},
        {"along a row whose cells end with a blank",
         "(Kiel ) Tj 0 -24 Td (Ulm ) Tj 0 -24 Td (Bonn ) Tj 100 48 Td (14 ) Tj 0 -24 Td (9 ) Tj 0 -24 Td (7 ) Tj",
         {{50, 678}, {156, 678}},
         "Ulm9"},
        {"down a table whose first column was written last",
         "100 0 Td (2) Tj 0 -24 Td (12) Tj 0 -24 Td (5) Tj -100 48 Td (Tea) Tj 0 -24 Td (Cups) Tj 0 -24 Td (Pots) Tj",
         {{160, 679}, {50, 703}},
         "Tea2Cups12"},
        {"down such a table, with letters that have no height",
         "100 0 Td (2) Tj /F1 0 Tf 0 -12 Td (x) Tj /F1 10 Tf 0 -12 Td (12) Tj -100 24 Td (Tea) Tj 0 -24 Td (Cups) Tj",
         {{160, 679}, {50, 703}},
         "Tea2xCups12"},
        {"down such a table of Hebrew",
         "/He 10 Tf (2) Tj 0 -24 Td (12) Tj 0 -24 Td (5) Tj 100 48 Td (ab) Tj 0 -24 Td (cd) Tj 0 -24 Td (ef) Tj",
         {{160, 703}, {50, 679}},
         "\u05D1\u05D02\u05D3\u05D212"},
        {"from a head that was written last",
         "(Dear) Tj 0 -12 Td (friend) Tj 0 -24 Td (Yours) Tj 0 60 Td (Roth) Tj",
         {{50, 727}, {80, 691}},
         "RothDearfriend"},
        {"from a head at the right that was written last",
         "(Dear) Tj 0 -12 Td (friend) Tj 0 -24 Td (Yours) Tj 200 60 Td (Roth) Tj",
         {{250, 727}, {80, 691}},
         "RothDearfriend"},
        {"from a head to a foot that were written first",
         "0 24 Td (Club) Tj 0 -72 Td (Page 1) Tj 0 48 Td (Dear members,) Tj 0 -12 Td (we meet at nine) Tj",
         {{50, 727}, {82, 655}},
         "ClubDear members,we meet at ninePage 1"},
        {"from such a head to a foot, over two columns",
         "0 24 Td (Club) Tj 0 -72 Td (Page 1) Tj 0 48 Td (we row and) Tj 0 -12 Td (swim and) Tj 80 12 Td (we sail) Tj "
         "0 -12 Td (at night) Tj",
         {{50, 727}, {82, 655}},
         "Clubwe row andswim andwe sailat nightPage 1"},
        {"over a table whose last heading and label were written last",
         "100 0 Td (Net) Tj -100 -12 Td (Calls) Tj 100 0 Td (3) Tj 60 0 Td (4) Tj 0 -12 Td (9) Tj 0 24 Td (Gross) Tj "
         "-160 -24 Td (Total) Tj 100 0 Td (8) Tj",
         {{149, 703}, {217, 679}},
         "NetGrossCalls34Total89"},
        {"the feet of a word, beside two lines in the middle of whose height it stands",
         "(Item) Tj 150 6 Td (Price) Tj 0 -12 Td (in all) Tj",
         {{50, 698.5}, {70, 699}},
         "Item"},
        {"past the end of a short line, where a longer one above reaches down to its letters",
         "(a longer line) Tj 0 -9 Td (short) Tj",
         {{50, 697.5}, {77, 697.5}},
         "short"},
        {"the feet of a line with a low sign at its end, which the next line reaches",
         "(one two) Tj 35 -6.5 Td (v) Tj -35 -4 Td (and three more) Tj",
         {{50, 698.5}, {83, 698.5}},
         "one two\n"},
        {"an answer on the dots of its line, and beside it",
         "(Town: ..............) Tj 40 1.5 Td (Kiel) Tj",
         {{86, 703}, {113, 703}},
         "Kiel"},
        {"from a label to the answer on the dots behind it",
         "(Town) Tj 60 0 Td (..............................) Tj 4 2 Td (Kiel) Tj",
         {{50, 703}, {134, 704}},
         "Town.....Kiel"},
        {"on in the next column of a list whose items begin with dots",
         items + "150 48 Td " + items,
         {{160, 655}, {207, 655}},
         "l\n\u00B7 Bring tea to the hall\n\u00B7 Bring tea to the hall\n\u00B7 Bring tea to the hall\n"
         "\u00B7 Bring tea to the hall\n\u00B7"},
        {"a number in a gap of its line", "(Page     of 9) Tj 30 0 Td (7) Tj", {{80, 703}, {85, 703}}, "7"},
        {"from a cell of several lines to the next",
         "(Cups) Tj 0 -12 Td (and pots) Tj 100 12 Td (by) Tj 0 -12 Td (post) Tj",
         {{50, 703}, {165, 703}},
         "Cups\nand pots\nby"},
        {"along a row with a cell of many lines in the middle of its height",
         "0 -24 Td (Noon) Tj 100 24 Td (Maths) Tj 0 -12 Td (Art) Tj 0 -12 Td (Music) Tj 0 -12 Td (Break) Tj 0 -12 Td "
         "(Lunch) Tj 100 24 Td (Chess) Tj -200 -48 Td (Night) Tj",
         {{50, 678}, {280, 678}},
         "Noon\nMaths\nArt\nMusic\nBreak\nLunch\nChess"},
        {"from one narrow column of running text to the next",
         "(Open house) Tj 0 -12 Td (for all who) Tj 0 -12 Td (like boats) Tj 0 -12 Td (and ships) Tj 0 -12 Td (at sea) "
         "Tj 100 48 Td (Closed) Tj 0 -12 Td (on Sunday) Tj",
         {{50, 703}, {180, 703}},
         "Open house\nfor all who\nlike boats\nand ships\nat sea\nClosed"},
        {"from one to the next where there are no capitals",
         "/He 10 Tf 1200 Tz 100 0 Td (a) Tj 0 -24 Td (b) Tj 0 -24 Td (c) Tj -100 48 Td (d) Tj 0 -24 Td (e) Tj",
         {{212, 703}, {48, 703}},
         "\u05D0\n\u05D1\n\u05D2\n\u05D3"},
        {"from one list to the next",
         "(Cut) Tj 40 0 Td (34) Tj -40 -48 Td (Dry) Tj 40 0 Td (21) Tj 60 48 Td (Trim) Tj 40 0 Td (12) Tj",
         {{50, 703}, {170, 703}},
         "Cut 34\nDry 21\nTrim"},
        {"from one column to the next",
         paragraph + "200 12 Td (the next column) Tj 0 -12 Td (goes on) Tj",
         {{110, 703}, {265, 703}},
         "goes to the right edge\nand ends soon\nthe"},
        {"under a heading over both columns",
         "(A heading that goes over the whole width of the page) Tj 0 -12 Td (short) Tj 0 -12 Td (a much longer line) "
         "Tj 200 12 Td (here) Tj",
         {{50, 691}, {120, 691}},
         "short"},
        {"beside a large first letter",
         "/F1 36 Tf (O) Tj /F1 10 Tf 20 24 Td (nce) Tj 0 -12 Td (upon a) Tj 0 -12 Td (time) Tj",
         {{71, 715}, {95, 703}},
         "upon a\ntime"},
        {"over upright text that is written letter by letter",
         "50 0 Td /Span<</ActualText<FEFF3042>>>BDC (a) Tj EMC 0 -10 Td /Span<</ActualText<FEFF3044>>>BDC (a) Tj EMC "
         "-15 10 Td /Span<</ActualText<FEFF3046>>>BDC (a) Tj EMC 0 -10 Td /Span<</ActualText<FEFF3048>>>BDC (a) Tj EMC",
         {{100, 695}, {90, 702}},
         "\u3044\n\u3046"},
        {"past text that is written upwards",
         paragraph + "ET BT /F1 10 Tf 0 1 -1 0 130 688 Tm (margin) Tj",
         {{50, 691}, {127, 691}},
         "and ends soon"},
        {"along that text",
         paragraph + "ET BT /F1 10 Tf 0 1 -1 0 330 688 Tm (margin) Tj",
         {{327, 688}, {327, 708}},
         "marg"},
        {"over a watermark between the lines",
         "(one) Tj ET /Artifact <</Subtype/Watermark>> BDC BT /F1 60 Tf 50 690 Td (DRAFT) Tj ET EMC BT /F1 10 Tf 50 "
         "688 "
         "Td (two) Tj",
         {{50, 703}, {200, 691}},
         "one\ntwo"},
        {"over large letters that nothing names",
         "(one) Tj 0 -12 Td (two) Tj 0 -12 Td (six) Tj ET BT /F1 60 Tf 50 670 Td (DRAFT) Tj ET BT /F1 10 Tf 50 664 Td "
         "(ten) Tj",
         {{50, 703}, {200, 667}},
         "one\ntwo\nsix\nten"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Dragged(TextPage("BT /F1 10 Tf 50 700 Td " + c.content + " ET"), c.way), c.text) << c.what;
}

// Older papers have bitmap letters that are written so.
TEST(DraggedText, GoesDownLinesWhoseLettersAMirrorSetsUpright) {
    // The font matrix and the text matrix both mirror the vertical axis, so the letters stand
    // upright. In the mirrored text space 0 12 Td goes down the page, with baselines at 700, 688
    // and 676.
    const TextPage page("/Fm Do",
                        {PdfStreamText("BT /T 1 Tf 1 0 0 -1 50 700 Tm (abab) Tj 0 12 Td (ba) Tj 0 12 Td (bb) Tj ET",
                                       "/Subtype/Form/Resources<</Font<</T 10 0 R>>>>"),
                         "<</Type/Font/Subtype/Type3/FontMatrix[1 0 0 -1 0 0]/FontBBox[0 0 1 -1]/FirstChar 97"
                         "/Widths[5 5]/Encoding<</Differences[97/a/b]>>/CharProcs<<>>>>"},
                        "/XObject<</Fm 9 0 R>>");
    // Widths of 5 at size 1 make a letter 5 points wide, so 61 lies just behind the second letter
    // of ba.
    EXPECT_EQ(Dragged(page, {{50, 699}, {61, 687}}), "abab\nba");
}

// Most recognisers write the words of a scan that lies askew level, each a little lower than the one before.
TEST(DraggedText, FollowsTheLinesOfACrookedScan) {
    // The fall over one line exceeds the 13 points between lines: the last word stands about 14.5
    // points below the start of its line, and so lower than the first word of the next one. Height
    // alone cannot tell the lines apart.
    const double slope = std::tan(3 * std::numbers::pi / 180);
    const std::string words[] = {"one",     "lighthouse", "is",       "open",  "on",
                                 "Sundays", "and",        "holidays", "alone", "there"};
    // Text in mode 3 is invisible, as it usually is over a scan, and must be found all the same.
    std::string content = "BT 3 Tr /F1 10 Tf ";
    for (int line = 0; line < 6; ++line) {
        double x = 50;
        for (const std::string& word : words) {
            const double width = 5.0 * static_cast<double>(word.size());
            // The word is lowered by the fall at its middle while its matrix stays level, so the
            // line goes down in steps.
            const double y = 700 - 13 * line - slope * (x + width / 2 - 50);
            content += "1 0 0 1 " + std::to_string(x) + ' ' + std::to_string(y) + " Tm (" + word + " ) Tj ";
            // The 5 is for the blank written behind each word, which is also why the expected line
            // ends with one.
            x += width + 5;
        }
    }
    const TextPage page(content + "ET");
    for (int line = 0; line < 6; ++line) {
        const double y = 703 - 13 * line;
        // The end lies 335 points to the right and follows the slope, about 17.6 points lower. The
        // text ends at 345, so the last 40 points lead through white.
        EXPECT_EQ(Dragged(page, {{50, y}, {385, y - slope * 335}}),
                  "one lighthouse is open on Sundays and holidays alone there ")
            << line;
    }
}

// A mark quotes its own words, whatever stands over them.
TEST(DraggedText, AMarkLiesOnTheLettersOfItsLines) {
    // At 5 points a letter from x 100, the word two covers 120 to 135, which is the width of the
    // first mark.
    const std::string lines = "(one two three) Tj 0 -12 Td (four five six) Tj 0 -12 Td (seven eight) Tj ",
                      watermark =
                          "ET /Artifact <</Subtype/Watermark>> BDC BT /F1 60 Tf 90 670 Td (DRAFT) Tj ET EMC BT ";
    const struct {
        const char* what;
        // The S at 24 points is 12 wide and rises towards the line above. It stands from 120 to
        // 132, and the blank and x behind it end at 142, the right edge of that mark.
        std::string content;
        // The last mark reaches from 686 up to 700, the baseline of the line above, and must still
        // take just the line at 688.
        Rect mark;
        const char* text;
    } cases[] = {
        {"a word", lines, {120, 698, 135, 709}, "two"},
        {"lines under a watermark", lines + watermark, {100, 685, 170, 710}, "one two three|four five six"},
        {"a line with a high sign",
         "(one two three) Tj 0 -12 Td (sum ) Tj /F1 24 Tf (S) Tj /F1 10 Tf ( x) Tj 0 -12 Td (seven eight) Tj",
         {100, 683, 142, 710},
         "sum S x"},
        {"a row whose first cell was written last",
         "100 0 Td (12) Tj -100 0 Td (Cups) Tj",
         {100, 698, 220, 709},
         "Cups|12"},
        {"a line that other programs mark up to the next", lines, {100, 686, 165, 700}, "four five six"},
    };
    for (const auto& c : cases) {
        const TextPage page("BT /F1 10 Tf 100 700 Td " + c.content + " ET");
        const TextFlow flow = JoinTextRuns(*page.text, ReadableRuns(*page.text));
        const Rect& m = c.mark;
        // Upper corners first, then the lower ones, left before right in both, so the points do
        // not go around the box.
        const Point corners[] = {{m.x0, m.y1}, {m.x1, m.y1}, {m.x0, m.y0}, {m.x1, m.y0}};
        std::u16string text;
        // The bar shows where one piece ends and the next begins: Cups|12 means that the two cells
        // are separate pieces, and two marked lines come without the line break between them.
        for (const TextStretch& piece : TextBodies(*page.text, flow).Under(corners))
            text += (text.empty() ? u"" : u"|") + flow.text.substr(piece.start, piece.end - piece.start);
        EXPECT_EQ(base::EncodeUtf8(text), c.text) << c.what;
    }
}

}  // namespace
}  // namespace tavro
