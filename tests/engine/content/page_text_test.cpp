#include <gtest/gtest.h>

#include "engine/content/text_selection.h"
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
        {"BT /F1 10 Tf 1 Tc 3 Tw (a b) Tj (c) Tj ET", "a b 0 0 10 20; c 21 0 10 5; "},
        {"BT /F1 10 Tf [(A) -500 (B)] TJ ET", "A 0 0 10 5; B 10 0 10 5; "},
        {"BT /F1 10 Tf 12 TL (a) Tj T* (b) Tj (c) ' 2 1 (d) \" ET",
         "a 0 0 10 5; b 0 -12 10 5; c 0 -24 10 5; d 0 -36 10 5; "},
        {"BT /F1 10 Tf 4 Ts (a) Tj ET", "a 0 4 10 5; "},
        // A size below zero with a matrix that turns it back is common.
        {"BT /F1 -10 Tf -1 0 0 -1 50 60 Tm (ab) Tj (c) Tj ET", "ab 50 60 10 10; c 60 60 10 5; "},
        {"q BT /F1 10 Tf ET Q q BT /F1 20 Tf (a) Tj ET Q BT (b) Tj ET", "a 0 0 20 10; b 0 0 0 0; "},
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
    TextPage("/X Do", forms, "/XObject<</X 9 0 R>>");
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
        // A shadow, and what lies beside the page
        {"(Bold) Tj 0.3 0 Td (Bold) Tj", "Bold"},
        {"(in) Tj 900 0 Td (out) Tj", "in"},
        // Letters set apart: to look wide, for boxes of a form, or because the producer writes blanks that way
        {"2 Tc (WIDE TEXT) Tj", "WIDE TEXT"},
        {"[(W) -200 (I) -200 (D) -200 (E)] TJ", "WIDE"},
        {"10 Tc (123) Tj", "1 2 3"},
        {"2.5 Tc [(dt) 250 (h) 250 (e)] TJ", "d the"},
        // Hebrew is drawn from its end, or letter by letter from its beginning; numbers in it go the other way.
        {"/He 10 Tf (cba) Tj", "אבג"},
        {"/He 10 Tf (a) Tj -5 0 Td (b) Tj -5 0 Td (c) Tj", "אבג"},
        {"/He 10 Tf (ba 12 dc) Tj", "גד 12 אב"},
        {"0 1 -1 0 50 50 Tm (up) Tj 1 0 0 1 50 60 Tm (right) Tj", "up\nright"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(TextPage(std::string("BT /F1 10 Tf 100 700 Td ") + c.content + " ET").Flow(), c.text) << c.content;
    }
}

TEST(PageText, OrdersByPlace) {
    const TextPage page("BT /F1 10 Tf 200 700 Td (c) Tj -100 3 Td (b) Tj 0 -40 Td (d) Tj 0 60 Td (a) Tj ET");
    EXPECT_EQ(base::EncodeUtf8(FlowText(*page.text, InReadingOrder(*page.text, {0, 1, 2, 3})).text), "a\nb c\nd");
    const Rect edge{100, 663, 200, 700};
    EXPECT_EQ(base::EncodeUtf8(FlowText(*page.text, ReadableRunsIn(*page.text, edge)).text), "c\nd");
}

}  // namespace
}  // namespace tavro
