#include <gtest/gtest.h>

#include "engine/content/finding/dragged_text.h"
#include "engine/content/finding/text_selection.h"
#include "text_page.h"

namespace tavro {
namespace {

TEST(PageText, PlacesEachString) {
    const struct {
        const char* content;
        const char* runs;
    } cases[] = {
        {"BT /F1 12 Tf 100 700 Td (Hi) Tj ET", "Hi 100 700 12 12; "},
        {"2 0 0 2 0 0 cm BT /F1 12 Tf 100 300 Td (Hi) Tj ET", "Hi 200 600 24 12; "},
        {"BT /F1 10 Tf 50 Tz (ab) Tj (c) Tj ET", "ab 0 0 10 5; c 5 0 10 2.5; "},
        {"BT /F1 10 Tf 1 Tc 3 Tw (a b) Tj (c) Tj ET", "a b 0 0 10 21; c 21 0 10 6; "},
        {"BT /F1 10 Tf [(A) -500 (B)] TJ ET", "A 0 0 10 5; B 10 0 10 5; "},
        {"BT /F1 10 Tf 12 TL (a) Tj T* (b) Tj (c) ' 2 1 (d) \" ET",
         "a 0 0 10 5; b 0 -12 10 5; c 0 -24 10 5; d 0 -36 10 6; "},
        {"BT /F1 10 Tf 4 Ts (a) Tj ET", "a 0 4 10 5; "},
        // A size below zero with a matrix that turns it back is common.
        {"BT /F1 -10 Tf -1 0 0 -1 50 60 Tm (ab) Tj (c) Tj ET", "ab 50 60 10 10; c 60 60 10 5; "},
        {"q BT /F1 10 Tf ET Q q BT /F1 20 Tf (a) Tj ET Q BT (b) Tj ET", "a 0 0 20 10; b 0 0 0 0; "},
        {"1 0 0 cm BT /F1 10 Tf 2 Tm (a) Tj ET", "a 0 0 10 5; "},
        {"BT /F1 10 Tf 5 Tj (a) Tj ET", "a 0 0 10 5; "},
    };
    for (const auto& c : cases) EXPECT_EQ(TextPage(c.content).Runs(), c.runs) << c.content;
}

TEST(PageText, ReadsFormsWithTheirOwnFonts) {
    // The form's /F1 is another font than the page's.
    const TextPage page("BT /F1 10 Tf 0 0 Td (ab) Tj ET q /Fm Do Q BT 0 50 Td (ab) Tj ET",
                        {PdfStreamText("BT /F1 10 Tf (ab) Tj ET /Fm Do",
                                       "/Subtype/Form/BBox[0 0 9 9]/Matrix[1 0 0 1 100 200]"
                                       "/Resources<</Font<</F1 6 0 R>>/XObject<</Fm 9 0 R>>>>")},
                        "/XObject<</Fm 9 0 R>>");
    EXPECT_EQ(page.Runs(), "ab 0 0 10 10; אב 100 200 10 10; ab 0 50 10 10; ");
    EXPECT_EQ(page.text->runs[1].opIndex, -1);
    EXPECT_EQ(page.text->runs[2].opIndex, 10);
}

TEST(PageText, StandsWhereItIsDrawnInSloppyContent) {
    // The form has resources, but not the font that it names.
    const TextPage page("/Fm Do BT /F1 20 Tf /F1 Tf 0 Tz 0 50 Td (ab) Tj ET",
                        {PdfStreamText("BT /He 10 Tf (ab) Tj ET", "/Subtype/Form/Resources<</Font<<>>>>")},
                        "/XObject<</Fm 9 0 R>>");
    EXPECT_EQ(page.Runs(), "אב 0 0 10 10; ab 0 50 20 20; ");
}

TEST(PageText, HasTheLettersOneTypes) {
    const TextPage page("/Fm Do",
                        {PdfStreamText("BT /L 10 Tf (aBcD) Tj ET", "/Subtype/Form/Resources<</Font<</L 10 0 R>>>>"),
                         "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/FirstChar 32/Widths 8 0 R/ToUnicode 11 0 R>>",
                         PdfStreamText("3 beginbfchar <42> <FB03> <63> <00E9> <44> <FEFB> endbfchar")},
                        "/XObject<</Fm 9 0 R>>");
    EXPECT_EQ(page.Runs(), "affiéلا 0 0 10 20; ");  // the accent stays: it is one key on many keyboards
}

// Nobody sets words of the Ethiopic script wide: the same gaps stand between words of one letter.
TEST(PageText, LettersOfSomeScriptsStandApartOnlyWithBlanks) {
    for (const auto& [letters, read] : {std::pair{"<61> <1200> <62> <1208> <63> <1210> <64> <1218>", "ሀ ለ ሐ መ"},
                                        {"<61> <0041> <62> <0042> <63> <0043> <64> <0044>", "ABCD"}}) {
        const TextPage page(
            "/Fm Do",
            {PdfStreamText("BT /L 10 Tf 50 700 Td [(a) -300 (b) -300 (c) -300 (d)] TJ ET",
                           "/Subtype/Form/Resources<</Font<</L 10 0 R>>>>"),
             "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/FirstChar 32/Widths 8 0 R/ToUnicode 11 0 R>>",
             PdfStreamText("4 beginbfchar " + std::string(letters) + " endbfchar")},
            "/XObject<</Fm 9 0 R>>");
        EXPECT_EQ(base::EncodeUtf8(JoinTextRuns(*page.text, ReadableRuns(*page.text)).text), read);
    }
}

TEST(PageText, KnowsTheColumnsOfATable) {
    const struct {
        const char* content;
        const char* copied;
    } cases[] = {{"(Total price) Tj 90 0 Td (12) Tj 40 0 Td (24) Tj", "Total price|12|24"},
                 {"(Total ) Tj 90 0 Td (12 ) Tj", "Total|12 "},  // with a blank behind each cell
                 {"[(one) -700 (two) -900 (three) -700 (four)] TJ", "one two three four"},  // a justified line
                 {"(int  x;         // code) Tj", "int  x;         // code"},
                 {"[(one) -250 (two) -1200 (three)] TJ", "one two|three"}};
    for (const auto& c : cases) {
        const TextPage page("BT /F1 10 Tf 50 700 Td " + std::string(c.content) + " ET");
        const TextFlow flow = JoinTextRuns(*page.text, ReadableRuns(*page.text));
        std::string copied = base::EncodeUtf8(flow.text);
        for (size_t i = 0; i < copied.size(); ++i) {
            if (flow.places[i].endsColumn) copied[i] = '|';
        }
        EXPECT_EQ(copied, c.copied) << c.content;
    }
}

TEST(PageText, WritesDownwards) {
    const TextPage page("/Fm Do",
                        {PdfStreamText("BT /V 10 Tf 50 700 Td [<00410042> 500 <0041>] TJ ET",
                                       "/Subtype/Form/Resources<</Font<</V 10 0 R>>>>"),
                         "<</Type/Font/Subtype/Type0/Encoding/Identity-V/DescendantFonts[11 0 R]/ToUnicode 12 0 R>>",
                         "<</Type/Font/Subtype/CIDFontType2/BaseFont/Some/DW 500>>",
                         PdfStreamText("1 beginbfrange <0041> <0042> <0041> endbfrange")},
                        "/XObject<</Fm 9 0 R>>");
    EXPECT_EQ(page.Runs(), "AB 50 700 10 20; A 50 675 10 10; ");
    const std::vector<TextQuad> quads = QuadsOf(*page.text, std::vector<RunPart>{{0, 1, 2}});
    ASSERT_EQ(quads.size(), 1u);  // the second letter, from its top down
    EXPECT_EQ(quads[0].topLeft, (Point{55, 690}));
    EXPECT_EQ(quads[0].bottomRight, (Point{45, 680}));
}

TEST(PageText, EndsWhereFormsShowEachOtherWithoutEnd) {
    std::vector<std::string> forms;
    for (int i = 0; i < 27; ++i) {
        const std::string next = std::to_string(10 + i);
        forms.push_back(
            PdfStreamText("/X Do /X Do /X Do /X Do", "/Subtype/Form/Resources<</XObject<</X " + next + " 0 R>>>>"));
    }
    forms.push_back(PdfStreamText("BT /F1 1 Tf (a) Tj ET", "/Subtype/Form"));
    EXPECT_LT(TextPage("/X Do", forms, "/XObject<</X 9 0 R>>").text->runs.size(), 1'000'000u);

    // Few operations, but each of them with much text
    forms.back() = PdfStreamText("BT /F1 1 Tf (" + std::string(50'000, 'a') + ") Tj ET", "/Subtype/Form");
    EXPECT_LT(TextPage("/X Do", forms, "/XObject<</X 9 0 R>>").text->runs.size(), 200u);
}

TEST(PageText, ReadsAsPeopleDo) {
    const struct {
        const char* content;
        const char* text;
    } cases[] = {
        {"(Hello) Tj 0 -14 Td (World) Tj", "Hello\nWorld"},
        {"(Hello) Tj 40 0 Td (World) Tj", "Hello World"},
        {"[(Hel) 20 (lo) -300 (World)] TJ", "Hello World"},
        {"(Hello ) Tj 40 0 Td ( World) Tj", "Hello  World"},
        {"(H) Tj 5 -3 Td /F1 6 Tf (2) Tj 3 3 Td /F1 10 Tf (O) Tj", "H2O"},
        {"/F1 40 Tf (O) Tj /F1 10 Tf 22 24 Td (nce) Tj 0 -12 Td (upon) Tj", "Once\nupon"},
        {"22 24 Td (nce) Tj 0 -12 Td (upon) Tj /F1 40 Tf -22 -12 Td (O) Tj", "Once\nupon"},  // drawn last
        // Words below large figures, and indices as small
        {"/F1 48 Tf (25) Tj /F1 14 Tf 2 -14 Td (lamps) Tj /F1 48 Tf 168 14 Td (70) Tj", "25\nlamps\n70"},
        {"/F1 40 Tf (H) Tj /F1 18 Tf 20 -8 Td (2) Tj /F1 40 Tf 9 8 Td (O) Tj", "H2O"},
        // TeX lowers a closing quotation mark to open a quotation.
        {"(ist ) Tj 20 -5.9 Td (\\224) Tj 5 5.9 Td (Ja\\223) Tj", "ist „Ja“"},
        {"(\\223Ja) Tj 15 0 Td (\\224) Tj 5 4.5 Td (1) Tj", "“Ja”1"},
        // A shadow, and what lies beside the page
        {"(Bold) Tj 0.3 0 Td (Bold) Tj", "Bold"},
        {"[(a)(b)(c)(d)(e)(f)] TJ 0.3 0.3 Td [(a)(b)(c)(d)(e)(f)] TJ", "abcdef"},
        {"20 Tz [(l)(l)] TJ", "ll"},
        {"(in) Tj 900 0 Td (out) Tj", "in"},
        // Letters set apart: to look wide, for boxes of a form, or because the producer writes blanks that way
        {"2 Tc (WIDE TEXT) Tj", "WIDE TEXT"},
        {"[(W) -200 (I) -200 (D) -200 (E)] TJ", "WIDE"},
        {"(W) Tj 7 0 Td (I) Tj 7 0 Td (D) Tj 7 0 Td (E) Tj 11 0 Td (O) Tj 7 0 Td (F) Tj", "WIDE OF"},
        {"[(is) -300 (a) -300 (b) -300 (c) -300 (or)] TJ", "is a b c or"},
        {"[(x) -200 (+) -200 (y) -250 (=) -250 (1)] TJ", "x + y = 1"},
        {"[(squeezed) -90 (lines) -90 (have) -90 (narrow) -90 (blanks)] TJ", "squeezed lines have narrow blanks"},
        {"10 Tc (123) Tj", "1 2 3"},
        // Blanks in front of an amount that was written before them
        {"(Fee) Tj 90 0 Td (12.50) Tj -30 0 Td (     ) Tj 70 0 Td (EUR) Tj", "Fee 12.50 EUR"},
        // The signs of numbers, which another font draws behind the digits
        {"[(-) -500 (5.00)] TJ 5 0 Td ($) Tj 40 0 Td (7) Tj", "-$5.00 7"},
        {"[(\\(5.00) -500 (\\))] TJ 25 0 Td ($) Tj", "(5.00$)"},
        {"(5.00) Tj -10 0 Td (-$) Tj", "-$5.00"},
        {"(2) Tj 10 0 Td (74) Tj -5 0 Td (,) Tj", "2,74"},
        {"(-1) Tj -10 0 Td (-) Tj 5 0 Td (2) Tj", "-1\n-2"},
        {"(5.00) Tj /Artifact <</Subtype/Watermark>> BDC -5 0 Td (-) Tj EMC", "5.00\n-"},
        {"(12345) Tj -2 0 Td (---) Tj", "12345\n---"},  // crossed out
        {"(1463) Tj 9.9 0 Td (-) Tj", "1463-"},
        // A label that was written behind its line, and a narrow column half a letter in front of the next one
        {"( The boat) Tj -30 0 Td [(Fi) 10 (rst.)] TJ 0 -14 Td (Second.) Tj", "First. The boat\nSecond."},
        {"(of the text) Tj -35 0 Td (column) Tj", "of the text\ncolumn"},
        // The hyphen of a divided word stands a little apart in a justified line, and a dash behind a blank.
        {"(promi) Tj 26.5 0 Td (-) Tj -26.5 -14 Td (nently) Tj", "promi-\nnently"},
        {"(word) Tj 22.5 0 Td (-) Tj", "word -"},
        {"2.5 Tc [(dt) 250 (h) 250 (e)] TJ", "d the"},
        // Hebrew is drawn from its end, or letter by letter from its beginning; numbers in it go the other way.
        {"/He 10 Tf (cba) Tj", "אבג"},
        {"/He 10 Tf (a) Tj -5 0 Td (b) Tj -5 0 Td (c) Tj", "אבג"},
        {"/He 10 Tf (ba 12 dc) Tj", "גד 12 אב"},
        {"/He 10 Tf (dc 1.5% ba) Tj", "אב 1.5% גד"},
        {"/He 10 Tf (dc PD 11 ba) Tj", "אב PD 11 גד"},
        {"(say ) Tj /He 10 Tf (dc ba) Tj /F1 10 Tf ( to all) Tj", "say אב גד to all"},
        {"/He 10 Tf (ba) Tj -25 0 Td /F1 10 Tf (abc) Tj -30 0 Td /He 10 Tf (gfedc) Tj", "אב abc גדהוז"},
        // A line with as many Latin letters goes as those around it do.
        {"/He 10 Tf (cba cba cba cba) Tj 0 -14 Td (ba ) Tj /F1 10 Tf (office) Tj", "אבג אבג אבג אבג\noffice אב"},
        // So do numbers, whose full stop stands at the left.
        {"/He 10 Tf (cba cba) Tj 0 -14 Td (. 12) Tj", "אבג אבג\n12 ."},
        {"(see the office) Tj 0 -14 Td /He 10 Tf (dc ba ) Tj /F1 10 Tf (ab) Tj", "see the office\nאב גד ab"},
        // The end of a sentence that goes over with a number alone
        {"/He 10 Tf (edc ba) Tj 0 -14 Td /F1 10 Tf (,) Tj 2.5 0 Td (19) Tj", "אב גדה\n19,"},
        // Its brackets are named by their shape or by their meaning; a vowel sign is drawn before its letter.
        {"/He 10 Tf ((dc) ba) Tj", "אב (גד)"},
        {"/He 10 Tf (\\)dc\\( ba) Tj", "אב (גד)"},
        {"/He 10 Tf [(c^) 500 (ba)] TJ", "אב\u05B8ג"},
        // Accents that are glyphs of their own
        {"[(f\\250) 500 (ur)] TJ", "fu\u0308r"},
        {"[(c) 500 (\\270a \\264a)] TJ", "c\u0327a ´a"},
        {"0 1 -1 0 50 50 Tm (up) Tj 1 0 0 1 50 60 Tm (right) Tj", "up\nright"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(TextPage(std::string("BT /F1 10 Tf 100 700 Td ") + c.content + " ET").Flow(), c.text) << c.content;
    }
}

TEST(PageText, OrdersByPlace) {
    const std::string text =
        "BT /F1 10 Tf 200 400 Td (c) Tj -100 3 Td (b) Tj 0 -12 Td (d) Tj 0 60 Td /F1 40 Tf (a) Tj ET";
    for (const char* turn : {"", "0 1 -1 0 600 0 cm "}) {
        const TextPage page(turn + text);
        EXPECT_EQ(base::EncodeUtf8(JoinRunsInReadingOrder(*page.text, {0, 1, 2, 3}).text), "a\nb c\nd") << turn;
    }
    const TextPage page(text);
    EXPECT_EQ(base::EncodeUtf8(JoinTextRuns(*page.text, ReadableRunsIn(*page.text, {100, 391, 200, 400})).text),
              "c\nd");
    const TextPage figures(
        "BT /F1 48 Tf 60 620 Td (25) Tj /F1 14 Tf 2 -14 Td (lamps) Tj 170 0 Td (boats) Tj "
        "/F1 48 Tf -2 14 Td (70) Tj ET");
    EXPECT_EQ(base::EncodeUtf8(JoinRunsInReadingOrder(*figures.text, {0, 1, 2, 3}).text), "25 70\nlamps boats");
}

TEST(PageText, LeavesOutLayersThatDoNotShow) {
    const TextPage page(
        "BT /F1 10 Tf /OC /On BDC (a) Tj /OC /Off BDC /P BMC (b) Tj EMC (c) Tj /Fm Do EMC (d) Tj EMC ET /InOff Do /Fm "
        "Do",
        {"<</Type/OCG>>", "<</Type/OCG>>", PdfStreamText("BT 0 50 Td (form) Tj ET", "/Subtype/Form"),
         PdfStreamText("BT 0 90 Td (hidden) Tj ET", "/Subtype/Form/OC 9 0 R")},
        "/Properties<</Off 9 0 R/On 10 0 R>>/XObject<</Fm 11 0 R/InOff 12 0 R>>");
    EXPECT_EQ(page.Flow(), "a d\nform");
    EXPECT_EQ(page.text->runs.size(), 5u);  // hidden text moves what follows it, but its forms are not read
}

TEST(PageText, TakesTheActualTextOfMarkedContent) {
    const struct {
        const char* content;
        const char* text;
    } cases[] = {
        {"(o) Tj /Span <</ActualText (ffi)>> BDC (#) Tj EMC (ce) Tj", "office"},
        {"/Span <</ActualText <FEFF00C4>>> BDC [(A)(:)] TJ EMC (rger) Tj", "Ärger"},
        {"/Span /Named BDC (x) Tj EMC", "named"},
        {"/Span <</ActualText (Zucker)>> BDC (Zuk-) Tj 0 -12 Td (ker) Tj EMC", "Zucker"},
        {"(a) Tj /Span <</ActualText ()>> BDC (*) Tj EMC (b) Tj", "ab"},
        {"(a) Tj /Span <</ActualText ()>> BDC (17) Tj EMC (b) Tj", "ab"},
        {"/Span <</ActualText <FEFF00090009>>> BDC (Sum 17) Tj EMC", "Sum 17"},
        {"(a) Tj /Span <</ActualText ( )>> BDC (...) Tj EMC (b) Tj", "a b"},
        {"/A <</ActualText (out)>> BDC /B <</ActualText (in)>> BDC (x) Tj EMC (y) Tj EMC", "out"},
        {"/Span <</ActualText (two words)>> BDC [(two) -300 (words)] TJ EMC", "two words"},
        {"/Span <</ActualText <FEFF05D005D105D2>>> BDC (xyz) Tj EMC", "אבג"},
        {"/Figure <</ActualText (no glyphs)>> BDC EMC /Span <</ActualText (open)>> BDC (x) Tj", "open"},
    };
    for (const auto& c : cases) {
        const TextPage page(std::string("BT /F1 10 Tf 100 700 Td ") + c.content + " ET", {},
                            "/Properties<</Named<</ActualText(named)>>>>");
        EXPECT_EQ(page.Flow(), c.text) << c.content;
    }
    // What agrees keeps its place.
    const TextPage page("BT /F1 10 Tf /Span <</ActualText (a little end)>> BDC (a # end) Tj EMC ET");
    const Rect end = BoxOf(page.text->runs[0], {0, 9, 12});
    EXPECT_EQ(std::pair(end.x0, end.x1), std::pair(20.0, 35.0));
    // A letter stands at its own glyph, not at its vowel sign.
    EXPECT_EQ(
        TextPage("BT /He 10 Tf /S <</ActualText <FEFF05D005B8>>> BDC 9 4 Td (^) Tj -4 -4 Td (a) Tj EMC ET").Runs(),
        " 9 4 10 5; א\u05B8 5 0 10 5; ");
}

TEST(PageText, EndsAtTheEdgeOfThePage) {
    EXPECT_EQ(TextPage("BT /F1 10 Tf 588 700 Td (abcd) Tj -600 -20 Td (efgh) Tj ET").Flow(), "abc\ngh");
}

TEST(PageText, MeasuresType3FontsByTheirWidths) {
    // The letters are 10 points high, with a font size of 0.1.
    const TextPage page(
        "/Fm Do",
        {PdfStreamText("BT /T 0.1 Tf 100 700 Td [(a) -5000 (b) -30000 (a)] TJ 18.5 2 Td (b) Tj ET",
                       "/Subtype/Form/Resources<</Font<</T 10 0 R>>>>"),
         "<</Type/Font/Subtype/Type3/FontMatrix[1 0 0 1 0 0]/FontBBox[0 0 0 0]/FirstChar 97/Widths[50 50]"
         "/Encoding<</Differences[97/a/b]>>/CharProcs<<>>>>"},
        "/XObject<</Fm 9 0 R>>");
    EXPECT_EQ(page.Flow(), "ab ab");
    EXPECT_NEAR(LineBoxOf(page.text->runs[0]).Height(), 11, 2.5);
}

TEST(PageText, LettersOfType3FontsRiseAsTheyAreSeen) {
    const struct {
        const char *scale, *box, *mirrored;  // of the font's glyphs; of the text matrix
    } cases[] = {{".01", "0 -25 100 75", "1"}, {"-.01", "0 -25 100 75", "-1"}, {"-.01", "0 -75 100 25", "1"}};
    for (const auto& c : cases) {
        const TextPage page(
            "/Fm Do",
            {PdfStreamText("BT /T 10 Tf 1 0 0 " + std::string(c.mirrored) + " 100 700 Tm (ab) Tj ET",
                           "/Subtype/Form/Resources<</Font<</T 10 0 R>>>>"),
             "<</Type/Font/Subtype/Type3/FontMatrix[.01 0 0 " + std::string(c.scale) + " 0 0]/FontBBox[" + c.box +
                 "]/FirstChar 97/Widths[50 50]/Encoding<</Differences[97/a/b]>>/CharProcs<<>>>>"},
            "/XObject<</Fm 9 0 R>>");
        const TextRun& run = page.text->runs[0];
        const Rect seen = run.toPage.Apply(LineBoxOf(run));
        EXPECT_NEAR(seen.y0, 697.5, 0.01) << c.scale << c.box;
        EXPECT_NEAR(seen.y1, 707.5, 0.01) << c.scale << c.box;
    }
}

TEST(PageText, ReadsLettersThatAreSetOneByOne) {
    const struct {
        const char *content, *text;
    } cases[] = {
        {"(a) Tj 0 -10 Td (b) Tj -15 10 Td (c) Tj", "一丁\n丂"},   // downwards
        {"[(a) 580 (a) 580 (ab) 580 (b) 580 (bb)] TJ", "一丁丁"},  // each shown three times, to make it bold
        {"5 Tz (aabb) Tj", "一一丁丁"},                            // narrow letters, as those of recognised text may be
        {"[(~) 550 (x)] TJ", "x\u20D7"},
        {"(x) Tj 1 Tz (~) Tj 100 Tz [50 (y)] TJ", "x\u20D7y"},  // without a width, as in other programs
    };
    for (const auto& [content, text] : cases) {
        const TextPage page("/Fm Do",
                            {PdfStreamText("BT /J 10 Tf 100 700 Td " + std::string(content) + " ET",
                                           "/Subtype/Form/Resources<</Font<</J 10 0 R>>>>"),
                             "<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 11 0 R>>",
                             PdfStreamText("2 beginbfrange <61> <63> <4E00> <7E> <7E> <20D7> endbfrange")},
                            "/XObject<</Fm 9 0 R>>");
        EXPECT_EQ(page.Flow(), text) << content;
    }
}

TEST(PageText, ALetterReachesOverAllItsGlyphs) {
    // As word processors kern the letters of India: the second glyph has no characters, and a string of its own.
    const TextPage page("/Fm Do",
                        {PdfStreamText("BT /L 10 Tf 100 700 Td [(f) 10 (g) (ab)] TJ ET",
                                       "/Subtype/Form/Resources<</Font<</L 10 0 R>>>>"),
                         "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/FirstChar 32/Widths 8 0 R/ToUnicode 11 0 R>>",
                         PdfStreamText("2 beginbfchar <66> <0B950BC8> <67> <0000> endbfchar")},
                        "/XObject<</Fm 9 0 R>>");
    ASSERT_EQ(page.text->runs.size(), 3u);
    EXPECT_EQ(page.text->runs[0].text, u"\u0B95\u0BC8");
    EXPECT_NEAR(CharOffsetInRun(page.text->runs[0], 1).end, 9.9, 0.01);
    EXPECT_NEAR(CharOffsetInRun(page.text->runs[2], 0).end, 5, 0.01);
}

TEST(PageText, FindsThePlaceBetweenLettersInEitherDirection) {
    const TextPage page("BT /He 10 Tf 100 700 Td (dc 12 ba) Tj ET");
    const TextFlow flow = JoinTextRuns(*page.text, ReadableRuns(*page.text));  // אב 12 גד
    for (const auto& [x, position] : {std::pair{200.0, 0u}, {136.0, 1u}, {116.0, 3u}, {124.0, 5u}, {50.0, 8u}}) {
        EXPECT_EQ(TextBodies(*page.text, flow).PositionAt({x, 703}), position) << x;
    }
}

// What a glyph without characters stands for, actual text may only say at its end.
TEST(PageText, NoLetterGrowsIntoActualText) {
    const std::string font =
        "<</Type/Font/Subtype/Type3/FontBBox[0 0 500 700]/FontMatrix[.001 0 0 .001 0 0]/FirstChar 1/LastChar 2"
        "/Widths[500 500]/Encoding<</Differences[1/a/g1]>>/CharProcs<</a 11 0 R/g1 11 0 R>>>>";
    const auto widthOfFirst = [&](const std::string& content) {
        const TextPage page(
            "/Fm Do",
            {PdfStreamText("BT /N 10 Tf " + content + " ET", "/Subtype/Form/Resources<</Font<</N 10 0 R>>>>"), font,
             PdfStreamText("500 0 d0 0 0 400 600 re f")},
            "/XObject<</Fm 9 0 R>>");
        return CharOffsetInRun(page.text->runs.at(0), 0).end;
    };
    EXPECT_NEAR(widthOfFirst("(\\1) Tj (\\2) Tj"), 10, 0.01) << "its sign belongs to it";
    EXPECT_NEAR(widthOfFirst("(\\1) Tj /Span <</ActualText <FEFF0924>>> BDC (\\2) Tj EMC"), 5, 0.01);
}

// Design tools draw their letters as shapes, and lay a text over them.
TEST(PageText, LettersThatDrawNothingAreInvisible) {
    for (const char* drawn : {"", "0 0 400 600 re n", "0 0 400 600 re f"}) {
        const TextPage page(
            "/Fm Do",
            {PdfStreamText("BT /N 10 Tf (a) Tj ET", "/Subtype/Form/Resources<</Font<</N 10 0 R>>>>"),
             "<</Type/Font/Subtype/Type3/FontBBox[0 0 500 700]/FontMatrix[.001 0 0 .001 0 0]/FirstChar 97"
             "/Widths[500]/Encoding<</Differences[97/a]>>/CharProcs<</a 11 0 R>>>>",
             PdfStreamText("500 0 d0 " + std::string(drawn))},
            "/XObject<</Fm 9 0 R>>");
        EXPECT_EQ(page.text->runs.at(0).isInvisible, std::string(drawn).find(" f") == std::string::npos) << drawn;
    }
}

}  // namespace
}  // namespace tavro
