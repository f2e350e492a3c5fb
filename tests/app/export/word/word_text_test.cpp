#include "app/export/word/word_text.h"

#include <gtest/gtest.h>

#include "app/export/word/word_parts.h"

using namespace rireriredor::exports;

namespace {

struct WordTexts : testing::Test {
    static tavro::ParagraphBlock TextOf(const char16_t* words) {
        tavro::ParagraphBlock text;
        text.pieces.push_back({.text = words, .look = {}});
        return text;
    }
    static bool Has(const std::string& xml, const char* part) { return xml.find(part) != xml.npos; }

    tavro::DocumentBlocks document;
    int64_t drawings = 0;
    WordText text{document, drawings, [](const tavro::ShownPicture&) { return StoredPicture{.id = "rId1"}; }};
};

}  // namespace

// Its frame is as small as the note, and would hide them.
TEST_F(WordTexts, PicturesHangOnTheTextBehindANote) {
    tavro::PictureBlock picture;
    picture.width = picture.height = 90;
    picture.isBeside = true;
    EXPECT_EQ(text.Picture(picture), "");
    tavro::ParagraphBlock note = TextOf(u"Note");
    note.margin = tavro::MarginPlace{.start = 20, .width = 30, .offset = 0};
    EXPECT_FALSE(Has(text.Paragraph(note), "<w:drawing>"));
    EXPECT_TRUE(Has(text.Paragraph(TextOf(u"Harbours")), "<w:drawing>"));
}

// The bars of skills lie beside them: with other ends these lines would leave their places.
TEST_F(WordTexts, TextsOnAColourHaveTheRoomOfThatAlone) {
    tavro::ParagraphBlock skills = TextOf(u"Skills");
    for (const bool isOnColor : {false, true}) {
        skills.margin = tavro::MarginPlace{.start = 0, .width = 100, .offset = 0, .isOnColor = isOnColor};
        EXPECT_TRUE(Has(text.Paragraph(skills), isOnColor ? R"(w:w="1999")" : R"(w:w="2299")"));
    }
}

// As a signature on its line: all lines begin with the room between them.
TEST_F(WordTexts, WhatIsBehindATextStandsAsHighAsOnThePage) {
    tavro::ParagraphBlock line = TextOf(u"Signature: ______");
    line.pitch = 30;
    line.before = 10;
    line.grounds = {{.page = 1, .offset = 4}};
    EXPECT_TRUE(Has(text.Paragraph(line), R"(relativeFrom="paragraph"><wp:posOffset>177800<)"));
}

// Whatever text holds it.
TEST_F(WordTexts, AScanLiesBelowTheCommentsOnIt) {
    tavro::ParagraphBlock line = TextOf(u"Harbours");
    line.grounds = {{.page = 1, .start = 40, .offset = 50, .isOnPaper = true}, {.page = 1, .isOnPaper = true}};
    const std::string xml = text.Paragraph(line);
    EXPECT_TRUE(Has(xml, R"(relativeHeight="1")") && Has(xml, R"(relativeHeight="0")"));
}

// Some programs forget a break that a comment follows in its paragraph. Links lead to the new column.
TEST_F(WordTexts, ACommentLeavesTheColumnThatItStartsAlone) {
    tavro::ParagraphBlock lake = TextOf(u"Lake");
    tavro::PictureBlock picture;
    lake.startsColumn = picture.startsColumn = true;
    for (const bool isPicture : {false, true}) {
        text.Mark(1);
        text.Comment(0);
        const std::string xml = isPicture ? text.Picture(picture) : text.Paragraph(lake);
        size_t last = 0;
        for (const char* part : {R"(w:type="column")", "</w:p>", "bookmarkStart", "commentReference", "</w:p>"}) {
            const size_t next = xml.find(part, last);
            ASSERT_NE(next, xml.npos) << part << " in " << xml;
            last = next + 1;
        }
    }
}

// In a line these end some programs.
TEST_F(WordTexts, APictureWithTextsOnItHangsOnAnEmptyLine) {
    document.drawnTexts = {{.page = 1, .picture = 0, .box = {0, 0, 50, 12}, .paragraphs = {TextOf(u"Order")}}};
    WordText boxes(document, drawings,
                   [](const tavro::ShownPicture&) { return StoredPicture{.id = "rId1", .ground = "rId2"}; });
    tavro::PictureBlock picture;
    picture.page = 1;
    picture.width = picture.height = 90;
    picture.before = 10;
    for (const bool isCentered : {false, true}) {
        if (isCentered) picture.align = tavro::ParagraphBlock::Align::Center;
        const std::string xml = boxes.Picture(picture);
        EXPECT_TRUE(Has(xml, R"(w:line="2000" w:lineRule="exact")") && Has(xml, R"(behindDoc="0")")) << xml;
        EXPECT_FALSE(Has(xml, "<wp:inline")) << xml;
        EXPECT_EQ(Has(xml, "<wp:align>center</wp:align>"), isCentered) << xml;
    }
    // The room above it is left out at the top of a page.
    picture.columnStart.emplace();
    EXPECT_TRUE(Has(boxes.Picture(picture), R"(w:before="200" w:after="0" w:line="1800" w:lineRule="exact")"));
    // A break in that line would need its room in the column before.
    picture.startsColumn = true;
    const std::string xml = boxes.Picture(picture), line = xml.substr(0, xml.find("</w:p>"));
    EXPECT_TRUE(Has(line, R"(<w:br w:type="column"/>)") && Has(line, R"(w:line="20")")) << xml;
}

// A longer name is cut off in the box of a group.
TEST_F(WordTexts, TextsOfAPageThatIsAPictureGrow) {
    document.drawnTexts = {{.page = 1, .picture = 0, .box = {9, 20, 50, 32}, .paragraphs = {TextOf(u"Ann Lee")}}};
    WordText boxes(document, drawings,
                   [](const tavro::ShownPicture&) { return StoredPicture{.id = "rId1", .ground = "rId2"}; });
    tavro::PictureBlock page;
    page.page = 1;
    page.width = page.height = 900;
    page.isWholePage = true;
    const std::string xml = boxes.Picture(page), box = xml.substr(std::min(xml.find("Requires=\"wps\""), xml.size()));
    EXPECT_FALSE(Has(xml, "<wpg:wgp")) << xml;
    EXPECT_TRUE(Has(box, R"(relativeFrom="page"><wp:posOffset>114300<)") && Has(box, "<a:spAutoFit/>")) << xml;
}

// What is written behind it would take a page for each line.
TEST_F(WordTexts, NoTextInheritsTheHeightOfAPageThatIsAPicture) {
    tavro::PictureBlock page;
    page.height = 449;
    page.isWholePage = true;
    const std::string xml = text.Picture(page);
    EXPECT_TRUE(Has(xml, R"(<w:pStyle w:val="Page8000"/>)") && !Has(xml, "w:line=")) << xml;
    document.sections.resize(1);
    document.sections[0].blocks = {page, page};
    const std::string styles = BuildStylesXml(document),
                      style = styles.substr(std::min(styles.find("Page8000"), styles.size()));
    EXPECT_TRUE(Has(style, R"(<w:next w:val="Normal"/>)") && Has(style, R"(w:line="8000" w:lineRule="exact")"))
        << styles;
}

// No cell holds what lies over several, and its title stays with the table.
TEST_F(WordTexts, ALineInFrontOfATableHoldsWhatLiesOnIt) {
    tavro::TableBlock table;
    table.widths = {100};
    table.rows.resize(1);
    EXPECT_TRUE(text.Table(table).starts_with("<w:tbl>"));
    table.grounds = {{.page = 1, .offset = 4, .isInFront = true}};
    const std::string xml = text.Table(table), line = xml.substr(0, xml.find("<w:tbl>"));
    EXPECT_TRUE(Has(line, "<w:keepNext/>") && Has(line, R"(behindDoc="0")") && Has(xml, "<w:tbl>")) << xml;
}

// Else one that has no room by a hair leaves half a page empty.
TEST_F(WordTexts, HighRowsMayGoOnOnTheNextPage) {
    tavro::TableBlock table;
    table.widths = {200};
    for (const double height : {20.0, 300.0}) {
        tavro::TableRowBlock& row = table.rows.emplace_back();
        row.height = height;
        row.cells.push_back({.paragraphs = {TextOf(u"Lake")}});
    }
    const std::string xml = text.Table(table);
    EXPECT_LT(xml.find("<w:cantSplit/>"), xml.find("Lake"));
    EXPECT_EQ(xml.find("<w:cantSplit/>", xml.find("Lake")), xml.npos);
}

// A column is as wide as its texts need it, but what one of them needs is no matter of the next one's indent.
TEST_F(WordTexts, ColumnsHaveRoomForTheirWidestWord) {
    tavro::TableBlock table;
    table.widths = {108, 108};
    table.sidePadding = 4;
    tavro::ParagraphBlock item = TextOf(u"Sea"), word = TextOf(u"Lakelands");
    item.start = 40;
    item.widestWord = 20;
    word.widestWord = 90;
    table.rows.resize(1);
    table.rows[0].cells = {{.column = 0, .paragraphs = {item, word}}, {.column = 1}};
    EXPECT_TRUE(Has(text.Table(table), R"(<w:gridCol w:w="2160"/><w:gridCol w:w="2160"/>)"));
    table.rows[0].cells[0].paragraphs[0].widestWord = 93.6;
    EXPECT_TRUE(Has(text.Table(table), R"(<w:gridCol w:w="2832"/><w:gridCol w:w="1531"/>)"));
    // A text in the middle may reach over the padding on both sides.
    word.align = tavro::ParagraphBlock::Align::Center;
    word.start = word.end = -4;
    word.widestWord = 107;
    table.rows[0].cells[0] = {.column = 0, .paragraphs = {word}};
    EXPECT_TRUE(Has(text.Table(table), R"(<w:gridCol w:w="2160"/><w:gridCol w:w="2160"/>)"));
}

// A line that runs up would be cut off.
TEST_F(WordTexts, NoPaddingStandsBesideTurnedText) {
    tavro::TableBlock table;
    table.widths = {12};
    table.rows.resize(1, {.cells = {{.paragraphs = {TextOf(u"Monday")}, .turn = tavro::TextTurn::Up}}});
    EXPECT_TRUE(Has(text.Table(table), R"(<w:tcMar><w:left w:w="0" w:type="dxa"/><w:right w:w="0" w:type="dxa"/>)"));
}

// In place of a font that a desktop lacks there may be one with much wider digits.
TEST_F(WordTexts, DigitsBesideIdeographsAreAsWideAsOnThePage) {
    EXPECT_EQ(
        FontXml(u"MS PMincho"),
        R"(<w:rFonts w:hint="eastAsia" w:ascii="Times New Roman" w:hAnsi="Times New Roman" w:eastAsia="MS PMincho" w:cs="MS PMincho"/>)");
    EXPECT_TRUE(Has(FontXml(u"MS PGothic"), R"(w:ascii="Calibri")"));
    EXPECT_TRUE(Has(FontXml(u"Century Gothic"), R"(w:ascii="Century Gothic")"));
}

TEST_F(WordTexts, OnlySmallTablesWithLinesStayWhole) {
    tavro::TableBlock table;
    table.widths = {200};
    table.rows.resize(2, {.cells = {{.paragraphs = {TextOf(u"Lake")}}}, .height = 20});
    EXPECT_FALSE(Has(text.Table(table), "<w:keepNext/>"));
    table.rows[0].cells[0].lines.below = true;
    EXPECT_TRUE(Has(text.Table(table), "<w:keepNext/>"));
}

// The lines around a text stand in the room between it and its neighbours.
TEST_F(WordTexts, FramesMoveNothingDown) {
    tavro::ParagraphBlock framed = TextOf(u"Lake"), next = TextOf(u"Sea");
    framed.frame = 1;
    framed.before = next.before = 12;
    // 2 points to the line, which is 5/8 thick
    EXPECT_TRUE(Has(text.Paragraph(framed), R"(w:before="190")"));
    next.grounds = {{.page = 1}};
    const std::string below = text.Paragraph(next);
    EXPECT_TRUE(Has(below, R"(w:before="190")"));
    EXPECT_TRUE(Has(below, R"(relativeFrom="paragraph"><wp:posOffset>119062<)"));
}
