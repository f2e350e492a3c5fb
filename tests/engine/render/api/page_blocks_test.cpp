/*
 * Checks how pages are arranged into sections, paragraphs, tables and pictures. Tests write a
 * content stream with Line, Rule and the like, DocumentOf wraps such pages into a PDF, and
 * BlocksOf reads each page into a PageSheet, reads the tags and gives both to ArrangeSheets.
 * Described and HeadsOf turn the result into short strings, so that one comparison covers a whole
 * document; for sides, room, tabs or colours a test looks into the blocks itself. Heights in a
 * content stream count up from the lower edge of the page, those in a PageSheet down from the
 * upper one.
 */
#include "engine/api/page_blocks.h"

#include <gtest/gtest.h>

#include <numeric>

#include "engine/api/text.h"
#include "opened_pdf.h"
#include "platform/base/text.h"
#include "small_pdf.h"

namespace tavro {
namespace {

// Courier: each letter is 0.6 of its size wide.
struct Line {
    // Where the baseline of the text begins, in points from the lower left corner of the page,
    // which is 504 wide and 700 high in DocumentOf.
    double x, y;
    // Goes between the brackets of a PDF string as it is. A test has to write single brackets as
    // "\\(" and other signs by their octal code, such as "\\225". The size() of such a text is
    // then larger than the number of letters shown, which matters where a width is computed from
    // it.
    std::string text;
    // The widths that the tests compute depend on it: a letter of Courier is 6 points wide at 10
    // and 4.8 at 8, so that a line of 59 letters from 72 on ends at 426.
    double size = 10;
    // One of the names in the resources that DocumentOf gives to each page: F and B are Courier
    // and its bold face, H is Helvetica and S is OpenSymbol. Widths computed with 0.6 hold for F
    // and B alone.
    const char* font = "F";  // or B for bold

    // Each line sets its font and its place anew, so lines can be joined in any order without
    // moving each other. What is set outside of it, such as Tw, Tc, Tz or the colour, stays in
    // force for all lines behind it until it is set again; several tests rely on that.
    std::string Shown() const {
        return "BT /" + std::string(font) + ' ' + std::to_string(size) + " Tf 1 0 0 1 " + std::to_string(x) + ' ' +
               std::to_string(y) + " Tm (" + text + ") Tj ET\n";
    }
};

// A filled rectangle whose lower left corner is at x and y, not a stroked line: its thickness is
// the smaller side, and its colour the one set for filling at that moment. To draw a blue rule, a
// test puts an "rg" in front of it.
std::string Rule(double x, double y, double width, double height) {
    return std::to_string(x) + ' ' + std::to_string(y) + ' ' + std::to_string(width) + ' ' + std::to_string(height) +
           " re f\n";
}

// Keeps the order of the lines in the content stream. Some tests draw the same lines in two
// orders, row by row or column by column, and expect different blocks, so nothing may be sorted
// here.
std::string ShownLines(const std::vector<Line>& lines) {
    std::string content;
    for (const Line& line : lines) content += line.Shown();
    return content;
}

// Text of 60 letters a line, from the height `y` down, 12 points apart.
std::vector<Line> TextFrom(double y, int lines, double x = 72) {
    // Twelve words of four letters and a blank make 60 letters, and the cut to 59 takes the last
    // blank away: a line is 354 points wide, from 72 to 426. The first letter tells the lines
    // apart, from "abcd" to "zbcd" in the 26th. Longer texts are often made of two calls: 26 lines
    // from 640 end at 340, and a second call from 328 goes on 12 points below with "abcd" again.
    std::vector<Line> text;
    for (int i = 0; i < lines; ++i) {
        std::string line;
        while (line.size() < 60) line += std::string(1, static_cast<char>('a' + i)) + "bcd ";
        text.push_back({x, y - 12 * i, line.substr(0, 59)});
    }
    return text;
}

// The marks of the first page, from 0, are of elements with these roles. One that begins with "<<" is an element
// itself.
std::string DocumentOf(const std::vector<std::string>& pages, const std::vector<std::string>& roles = {},
                       const std::string& annotations = {}) {
    // Collects the references to the pages for object 2, which can be written only when all pages
    // have got their numbers.
    std::string kids;
    // An object's number is its place in this list, counted from 1: the catalog, the pages, the
    // fonts F and B, and then a page and its content by turns. The first page is thus object 5 and
    // the second one 7, numbers that the elements of the tags use. An object added in front of the
    // pages would move them.
    std::vector<std::string> objects{
        "<</Type/Catalog/Pages 2 0 R>>", "",
        "<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding<</Differences[173/sfthyphen]>>>>",
        "<</Type/Font/Subtype/Type1/BaseFont/Courier-Bold>>"};
    for (const std::string& page : pages) {
        // Nothing has been added for this page yet: with four objects in the list the page becomes
        // the fifth and its content the sixth, hence the one and the two.
        const std::string content = std::to_string(objects.size() + 2);
        kids += std::to_string(objects.size() + 1) + " 0 R ";
        objects.push_back("<</Type/Page/Parent 2 0 R/Annots[" + annotations +
                          "]/MediaBox[0 0 504 700]/Resources<</Font<</F 3 0 R/B 4 0 "
                          "R/H<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>/S<</Type/Font/Subtype/TrueType/Encoding"
                          "/WinAnsiEncoding/BaseFont/OpenSymbol>>>>>>/Contents " +
                          content + " 0 R>>");
        objects.push_back(PdfStreamText(page));
    }
    // Fills the place that was kept free at the start, so that the numbers of the other objects
    // hold.
    objects[1] = "<</Type/Pages/Count " + std::to_string(pages.size()) + "/Kids[" + kids + "]>>";
    // Without roles the document has no structure at all, and the blocks are told by the places of
    // the texts alone. With them the catalog is replaced by one that points to the tree, whose
    // number is known before it is added: it comes last.
    if (!roles.empty()) {
        objects[0] = "<</Type/Catalog/Pages 2 0 R/StructTreeRoot " + std::to_string(objects.size() + 1) + " 0 R>>";
        std::string elements;
        // A plain role becomes an element of the first page, object 5, whose only content is the
        // mark with the number of the role: the third role belongs to MCID 2. Each gets the same
        // alternate text, which the test of a figure looks for. A role that is no standard one is
        // told by the map: "Chapter" stands for H2.
        for (size_t i = 0; i < roles.size(); ++i)
            elements += roles[i].starts_with("<<")
                            ? roles[i]
                            : "<</S/" + roles[i] + "/Pg 5 0 R/Alt(Lamps)/K " + std::to_string(i) + ">>";
        objects.push_back("<</Type/StructTreeRoot/RoleMap<</Chapter/H2>>/K[" + elements + "]>>");
    }
    return SmallPdf(objects);
}

// Writes what is no plain text by signs: ^2 for the second footnote, * for a picture in the line,
// # for the page's number and ## for the number of pages. Pieces are joined without anything
// between them, so a blank in the result was one in a piece.
std::string TextOf(const ParagraphBlock& paragraph) {
    std::string text;
    for (const BlockPiece& piece : paragraph.pieces) {
        // Asked before the picture and the field, as a piece is written in one way only. Zero
        // means that no footnote hangs here, and so the first one is ^1, while it has the index 0
        // in the footnotes of the document.
        if (piece.footnote) {
            text += '^' + std::to_string(piece.footnote);
        } else if (piece.picture.page) {
            text += '*';
        } else {
            // Indexed by the value of the field, so the order has to be that of the enumeration,
            // whose first value is None. A field added there needs its sign here, or the index
            // runs past the end.
            constexpr const char* kFields[] = {"", "#", "##", "###"};
            // Numbers that aren't written in digits get an "i" in front, so that Roman ones on the
            // pages i, ii and iii are described as "i#".
            const bool isRoman = piece.format != NumberFormat::Digits;
            text += piece.field == BlockPiece::Field::None
                        ? base::EncodeUtf8(piece.text)
                        : std::string(isRoman ? "i" : "") + kFields[static_cast<size_t>(piece.field)];
        }
    }
    return text;
}

// One block becomes one line, or one line for each row of a table. A heading begins with its
// level, as "H2 ", an item with a > for each level below the first and then its mark, and any
// other paragraph with its text. Side, indent and distance are left out.
std::string Describe(const DocumentBlock& block) {
    if (const auto* paragraph = std::get_if<ParagraphBlock>(&block)) {
        std::string kind;
        if (paragraph->kind == ParagraphBlock::Kind::Heading) kind = "H" + std::to_string(paragraph->level) + ' ';
        if (paragraph->kind == ParagraphBlock::Kind::Item)
            kind = std::string(static_cast<size_t>(paragraph->level), '>') + base::EncodeUtf8(paragraph->mark) + ' ';
        return kind + TextOf(*paragraph) + '\n';
    }
    // Pictures that are blocks of their own have a line for themselves, unlike those that stand in
    // a text, which TextOf shows as a star.
    if (std::holds_alternative<PictureBlock>(block)) return "picture\n";
    std::string text;
    // What is neither paragraph nor picture has to be a table: std::get throws for anything else
    // and the test fails.
    for (const TableRowBlock& row : std::get<TableBlock>(block).rows) {
        for (const TableCellBlock& cell : row.cells) {
            // The bar stands in front of each cell, and one more ends the row, so an empty cell
            // shows as two bars side by side. Paragraphs of a cell follow each other without a
            // sign: "Bill to" and "Clara Wood" become "Bill toClara Wood". A table in a cell is
            // described by the same function, in braces.
            text += '|';
            ForEachInCell(
                cell, [&](const ParagraphBlock& paragraph) { text += TextOf(paragraph); },
                [&](const TableBlock& inner) { text += "{\n" + Describe(inner) + '}'; });
        }
        text += "|\n";
    }
    return text;
}

DocumentBlocks BlocksOf(const std::vector<std::string>& pages, const std::vector<std::string>& roles = {},
                        const std::string& annotations = {}) {
    // The document lives until this function returns, while the blocks are used after that. Sheets
    // and tags are therefore read in full before they are arranged.
    const OpenedPdf opened(DocumentOf(pages, roles, annotations));
    std::vector<PageSheet> sheets(pages.size());
    // The vector counts the pages from 0 and the API from 1.
    for (size_t i = 0; i < pages.size(); ++i)
        EXPECT_EQ(pdfReadSheet(opened.document, static_cast<int32_t>(i) + 1, &sheets[i]), -1);
    // Read for documents without roles as well, where the list is expected to come back without an
    // error.
    std::vector<ContentTag> tags;
    EXPECT_EQ(pdfReadTags(opened.document, &tags), -1);
    return ArrangeSheets(std::move(sheets), tags);
}

// What stands in the margins, for each section that has heads of its own: head, foot, and the number of its first page.
std::string HeadsOf(const DocumentBlocks& document) {
    // The head comes first, a / behind each of its lines, then _ in the place of the text, then
    // the foot with a / in front of each line: "Harbours/_/Page #" has one of each. A section that
    // has heads with nothing in them gives "_" alone, and one without heads gives no line at all.
    std::string text;
    const auto add = [&](const RunningText& running) {
        for (const ParagraphBlock& line : running.head) text += TextOf(line) + '/';
        text += '_';
        for (const ParagraphBlock& line : running.foot) text += '/' + TextOf(line);
    };
    for (const DocumentSection& section : document.sections) {
        // Such a section has no heads of its own, so a document of three sections may give fewer
        // than three lines.
        if (!section.heads) continue;
        // The number stands in front only where the section sets one. "8: _/Page # of 30" begins
        // at 8; without a number the pages count on, or count from the start of the document.
        if (section.heads->firstNumber) text += std::to_string(*section.heads->firstNumber) + ": ";
        // The comma keeps both steps under the condition: "then" is written only behind heads that
        // the first page has for itself.
        if (section.heads->isFirstOther) add(section.heads->onFirst), text += " then ";
        add(section.heads->usual);
        // Here, too, the comma joins two steps under one condition. Whether even pages differ is a
        // property of the document, so it is written for all of its sections or for none.
        if (document.areEvenOthers) text += " or ", add(section.heads->onEven);
        text += '\n';
    }
    return text;
}

// Sections follow each other without a sign, except that one with several columns begins with
// their number. A change of the paper's size or of the heads is thus not seen here; tests for
// those count the sections themselves.
std::string Described(const std::vector<std::string>& pages, const std::vector<std::string>& roles = {}) {
    std::string text;
    for (const DocumentSection& section : BlocksOf(pages, roles).sections) {
        if (section.columns > 1) text += std::to_string(section.columns) + " columns:\n";
        for (const DocumentBlock& block : section.blocks) text += Describe(block);
    }
    return text;
}

}  // namespace

// Each case is a page of its own, mostly of 10 point Courier that begins at 72. The first shows
// the rule behind many of them: its first line has 59 letters, and with " want." it would have had
// 65, so the text goes on. Behind "want." there was room for "Nobody", and as that word stands on
// the next line, a paragraph ends there.
TEST(Blocks, LinesBecomeParagraphs) {
    const struct {
        // Printed when a case fails, and the only hint at what it is about, so it names the reason
        // why its lines end or go on.
        const char* what;
        // Line breaks in the middle of a word, as "a" and "t the library", are meant: they make
        // lines exactly as long as justified ones are. The description then has a blank in that
        // place, as no hyphen was there.
        std::vector<Line> lines;
        // In the notation of Described: one line for each block, a tab where words stand at a
        // stop, and bars for the rows of a table. Lines that belong together are joined by a
        // blank, or by nothing where a divided word is made whole.
        const char* blocks;
    } cases[] = {
        {"the next word would still have fitted",
         {{72, 600, "The committee met in the library to hear what the residents"},
          {72, 588, "want."},
          {72, 576, "Nobody came, so that it closed after no more than an hour."}},
         "The committee met in the library to hear what the residents want.\n"
         "Nobody came, so that it closed after no more than an hour.\n"},
        {"several blanks between answers were typed so",
         {{72, 600, "Lamps lit:   yes   no", 10, "H"}},
         "Lamps lit:   yes   no\n"},
        {"a title of full lines is no part of the smaller text below it",
         {{72, 600, "The lamps of the harbour", 25},
          {72, 570, "and those of the library", 25},
          {72, 548, "and what the committee has learned", 17}},
         "The lamps of the harbour and those of the library\nand what the committee has learned\n"},
        {"divided words become whole, others keep their hyphens",
         {{72, 600, "The temperature of the harbour was measured by a commit-"},
          {72, 588, "tee of residents, who went there on Saturdays and by Nord-"},
          {72, 576, "Bahn, for morning- and evening trains are full of commut-"},
          {72, 564, "ers."}},
         "The temperature of the harbour was measured by a committee of residents, who went there on Saturdays and by "
         "Nord-Bahn, for morning- and evening trains are full of commuters.\n"},
        {"a divided word goes on, whatever room is left behind it",
         {{72, 600, "The temperature of the harbour was mea-"},
          {72, 588, "sured by a committee, which has measured that of the town."}},
         "The temperature of the harbour was measured by a committee, which has measured that of the town.\n"},
        {"the number of a formula ends its line, and so does a date behind a title",
         {{72, 600, "The temperature of the harbour was measured by a committee,"},
          {72, 588, "and that of the library, which nobody has measured, follows"},
          {102, 572, "a + b = c"},
          {408, 572, "\\(1\\)"},
          {72, 560, "where a is that of the harbour, and b is what the residents"},
          {72, 548, "have told the committee, which went there on many Saturdays"},
          {72, 536, "and has asked everybody who was there."}},
         "The temperature of the harbour was measured by a committee, and that of the library, which nobody has "
         "measured, follows\na + b = c\t(1)\nwhere a is that of the harbour, and b is what the residents have told "
         "the committee, which went there on many Saturdays and has asked everybody who was there.\n"},
        {"indents begin a paragraph where no room does",
         {{90, 600, "The temperature of the harbour was measured by the whole"},
          {72, 588, "committee of residents, who went there on many a Saturday."},
          {90, 576, "The temperature of the library was measured by nobody at"},
          {72, 564, "all, and so it went on until the end of the longest year."}},
         "The temperature of the harbour was measured by the whole committee of residents, who went there on many a "
         "Saturday.\nThe temperature of the library was measured by nobody at all, and so it went on until the end of "
         "the longest year.\n"},
        {"an indented line that is as short at its end is not centred",
         {{90, 600, "The temperature of the harbour was measured by others"},
          {72, 588, "that went there by trains on every Saturday of last Winter,"},
          {72, 576, "though nobody had asked them to do it and the trains had by"},
          {72, 564, "then ceased to run from the town."}},
         "The temperature of the harbour was measured by others that went there by trains on every Saturday of "
         "last Winter, though nobody had asked them to do it and the trains had by then ceased to run from the "
         "town.\n"},
        {"uneven lines that are narrower than others, and break early",
         {{72, 640, "The heading of this paper runs over the width of all of it."},
          {72, 600, "the temperature of the harbour was measured"},
          {72, 588, "by a committee of residents, who went there on"},
          {72, 576, "many a Saturday by the trains from the town"},
          {72, 564, "that went there, though nobody had ever asked"},
          {72, 552, "them to do so and there was nothing to pay"},
          {72, 540, "for it but time."}},
         "The heading of this paper runs over the width of all of it.\n"
         "the temperature of the harbour was measured by a committee of residents, who went there on many a Saturday "
         "by the trains from the town that went there, though nobody had ever asked them to do so and there was "
         "nothing to pay for it but time.\n"},
        {"a line is ended where the blank is missing that the others are wrapped at, however long the next word is",
         {{72, 640, "The harbour was measured by a committee of those residents "},
          {72, 628, "who went there on all Saturdays when the trains/ "},
          {72, 616, "Notwithstanding that, nobody measured the library of the "},
          {72, 604, "town, as it had closed by then for the whole of winter"},
          {72, 592, "Temperatures of libraries are known to nobody who has not "},
          {72, 580, "been there with a committee and its instruments, and they "},
          {72, 568, "are of no use to those who live at the harbour."},
          {72, 556, "Notwithstanding that, the trains went there for some hours "},
          {72, 544, "and came back empty."},
          {72, 532, "Nobody knows why."}},
         "The harbour was measured by a committee of those residents who went there on all Saturdays when the trains/ "
         "Notwithstanding that, nobody measured the library of the town, as it had closed by then for the whole "
         "of winter\nTemperatures of libraries are known to nobody who has not been there with a committee and its "
         "instruments, and they are of no use to those who live at the harbour.\nNotwithstanding that, the trains went "
         "there for some hours and came back empty.\nNobody knows why.\n"},
        {"lines that have tab stops, of which the first has no room for the next word",
         {{72, 640, "The heading of this paper runs over the width of all of it."},
          {72, 600, "Phone 1555 at Bristol"},
          {252, 600, "Fax 1556 or by a letter"},
          {72, 588, "Notwithstanding 1557"},
          {222, 588, "Fax 1558"},
          {330, 588, "at noon"}},
         "The heading of this paper runs over the width of all of it.\nPhone 1555 at Bristol\tFax 1556 or by a letter\n"
         "Notwithstanding 1557\tFax 1558\tat noon\n"},
        {"raised letters make room above their line",
         {{72, 640, "The fields of all of the magnets were measured by residents"},
          {72, 628, "who went there on trains, and the unit of them is a tesla."},
          {72, 614.4, "Another common unit is the gauss, of which a tesla has 10"},
          {414, 618, "4", 6},
          {72, 602.4, "and the harbour less than one."}},
         "The fields of all of the magnets were measured by residents who went there on trains, and the unit of them "
         "is "
         "a tesla. Another common unit is the gauss, of which a tesla has 104 and the harbour less than one.\n"},
        {"poems keep their lines",
         {{72, 640, "The heading of this paper runs over the width of all of it."},
          {72, 600, "The harbour lay as cold as lead and slate,"},
          {72, 588, "And nobody would measure it by night;"},
          {72, 576, "The trains had left the town a little late"},
          {72, 564, "With people who had never seen the light,"},
          {72, 552, "And so the water waited for the end"}},
         "The heading of this paper runs over the width of all of it.\n"
         "The harbour lay as cold as lead and slate,\nAnd nobody would measure it by night;\n"
         "The trains had left the town a little late\nWith people who had never seen the light,\n"
         "And so the water waited for the end\n"},
        {"a number at the right above a title",
         {{390, 600, "No. 63"},
          {198, 588, "THE HARBOUR COURT"},
          {72, 576, "The temperature of the harbour was measured by the whole ci"},
          {72, 564, "ty."}},
         "No. 63\nTHE HARBOUR COURT\nThe temperature of the harbour was measured by the whole ci ty.\n"},
        {"lines further apart than those of a table on the same page",
         {{72, 600, "The temperature of the harbour was measured by the whole"},
          {72, 582, "committee of residents, who went there on many a Saturday."},
          {72, 558, "Nobody came, so that it closed after no more than an hour,"},
          {72, 540, "and the trains went on."},
          {72, 500, "Place"},
          {200, 500, "Degrees"},
          {300, 500, "Hour"},
          {72, 488, "Harbour"},
          {200, 488, "5"},
          {300, 488, "9:30"},
          {72, 476, "Library"},
          {200, 476, "20"},
          {300, 476, "9:50"}},
         "The temperature of the harbour was measured by the whole committee of residents, who went there on many a "
         "Saturday.\nNobody came, so that it closed after no more than an hour, and the trains went on.\n"
         "|Place|Degrees|Hour|\n|Harbour|5|9:30|\n|Library|20|9:50|\n"},
        {"justified text, whose last lines may be nearly full",
         {{72, 600, "The temperature of the harbour was measured by one committee"},
          {72, 588, "of residents, who went there on the trains of a few Saturdays"},
          {72, 576, "when nobody came and the library had closed for the day."},
          {72, 564, "Measuring takes an hour at the harbour and two more of them a"},
          {72, 552, "t the library, where it is done by others who also have to be"},
          {72, 540, "there."}},
         "The temperature of the harbour was measured by one committee of residents, who went there on the trains of "
         "a few Saturdays when nobody came and the library had closed for the day.\n"
         "Measuring takes an hour at the harbour and two more of them a t the library, where it is done by others who "
         "also have to be there.\n"},
        {"an item may go on below its number",
         {{72, 600, "1."},
          {100, 600, "The temperature of the harbour is measured on Saturdays"},
          {72, 588, "by the committee. Nobody else is allowed to go there alone."},
          {72, 576, "2."},
          {100, 576, "The library is closed whenever that is done, and for an"},
          {72, 564, "hour more."}},
         "1. The temperature of the harbour is measured on Saturdays by the committee. Nobody else is allowed to go "
         "there alone.\n2. The library is closed whenever that is done, and for an hour more.\n"},
        {"lines to write on",
         {{72, 600, "Name: __________________________________________________"},
          {72, 582, "city: __________________________________________________"},
          {72, 564, "year: __________________________________________________"}},
         "Name: __________________________________________________\n"
         "city: __________________________________________________\n"
         "year: __________________________________________________\n"},
        {"hyphens that belong to their words, as other lines show",
         {{72, 600, "The self-employed have gone to the harbour, and who is self-"}, {72, 588, "employed stays."}},
         "The self-employed have gone to the harbour, and who is self-employed stays.\n"},
        {"compounds of words that a short text has",
         {{72, 600, "The value of the float is known, and there is the value-"},
          {72, 588, "constraint, which has nothing to say to it, and a double-"},
          {72, 576, "float."}},
         "The value of the float is known, and there is the value-constraint, which has nothing to say to it, and a "
         "double-float.\n"},
        {"several blanks behind the sentences of a text",
         {{72, 600, "It is cold."},
          {180, 600, "The harbour is closed, and so is all of the old"},
          {72, 588, "town."},
          {126, 588, "Nobody knows why."},
          {252, 588, "The trains had left long before it was"},
          {72, 576, "open again."}},
         "It is cold.\tThe harbour is closed, and so is all of the old town.\tNobody knows why.\tThe trains had left "
         "long before it was open again.\n"},
        {"justified text, of which an address runs into the margin",
         {{72, 600, "The committee has put the numbers of the library on"},
          {72, 588, "one page, where all of the residents may look at th"},
          {72, 576, "em: https://harbour.example.org/papers/of-committee-2026/all"},
          {72, 564, "as they have been measured by trains on most of the"},
          {72, 552, "days of last year, and by nobody else who had asked"},
          {72, 540, "for it."}},
         "The committee has put the numbers of the library on one page, where all of the residents may look at th em: "
         "https://harbour.example.org/papers/of-committee-2026/all as they have been measured by trains on most of the "
         "days of last year, and by nobody else who had asked for it.\n"},
        {"parts of an enumeration, each as long as its line",
         {{72, 600, "On Saturdays they measure:"},
          {72, 588, "the harbour with each of the libraries that belong to it;"},
          {72, 576, "the trains that leave the old town for it in the morning;"},
          {72, 564, "the town."}},
         "On Saturdays they measure:\nthe harbour with each of the libraries that belong to it;\n"
         "the trains that leave the old town for it in the morning;\nthe town.\n"},
        {"an address on a line by itself",
         {{72, 600, "The temperature of the harbour was measured by a committee,"},
          {72, 588, "whose papers are here:"},
          {72, 576, "https://harbour.example.org/papers/of-committee"},
          {72, 564, "https://harbour.example.org/papers/of-the-train"}},
         "The temperature of the harbour was measured by a committee, whose papers are here:\n"
         "https://harbour.example.org/papers/of-committee\nhttps://harbour.example.org/papers/of-the-train\n"},
        {"labels, behind which there is no room for the next one",
         {{72, 600, "Measured: at the harbour, by all of the residents of Bristol"},
          {72, 588, "Published: on the trains that leave the town in the morning"}},
         "Measured: at the harbour, by all of the residents of Bristol\n"
         "Published: on the trains that leave the town in the morning\n"},
        {"dots that lead to no number",
         {{72, 600, "It says that the city shall measure it ........!"}},
         "It says that the city shall measure it ........!\n"},
    };
    // Each case is a document for itself. What a page tells about its text, such as its usual
    // width or the words it has elsewhere, can't help the next case.
    for (const auto& [what, lines, blocks] : cases) EXPECT_EQ(Described({ShownLines(lines)}), blocks) << what;
}

// Which words end no sentence, the rest of the text tells.
TEST(Blocks, ASentenceGoesOnBehindItsSmallWords) {
    // Sixty letters wide and each ending with a full stop. They have "the" three times within a
    // sentence, but never at its end, which is what the last lines are judged by.
    std::vector<Line> lines;
    for (int i = 0; i < 8; ++i)
        lines.push_back({72, 680.0 - 12 * i, "The trains of the town go to the harbour of the city by sea."});
    for (const char* end : {"the", "inn"}) {
        std::vector<Line> page = lines;
        // With "the" this line has 46 letters, and with " residents" it would have 56, less than
        // the 60 of the others. By its room it ends a paragraph; only its last word tells that the
        // sentence goes on.
        page.push_back({72, 560, std::string("On Saturdays they have left the library to ") + end});
        page.push_back({72, 548, "residents of Bristol."});
        const std::string text = Described({ShownLines(page)});
        EXPECT_EQ(text.ends_with("the residents of Bristol.\n"), std::string(end) == "the") << text;
    }
}

// Names in programs are long, so that a line may have much room and none for the next one.
TEST(Blocks, StatementsOfProgramsKeepTheirLines) {
    // Prose in Helvetica, so that the statements, which are in Courier, stand out as another kind
    // of text on the same page.
    std::vector<Line> lines;
    for (int i = 0; i < 6; ++i)
        lines.push_back({72, 680.0 - 12 * i, "The harbour will still need all of these lamps.", 10, "H"});
    const std::vector<std::string> programs[] = {
        {"lamp.light = harbour.lights.of_the_library_at_night;", "harbour.measure_temperature();"},
        {"<lamp kind=\"harbour\" colour=\"yellow\" number=\"twelve\">", "<temperature>5</temperature>"},
        {"lamps_of_harbour/first_in_the_library_of_residents.txt", "lamps_of_harbour/last.txt"},
    };
    for (const std::vector<std::string>& program : programs) {
        // A copy for each program: the prose stays as it is for the next one, and for the
        // statement after the loop.
        std::vector<Line> page = lines;
        std::string text;
        // The expected text begins with a line break before each statement. It therefore also
        // checks that the first one is parted from the prose above it, not just that the
        // statements are parted from each other.
        for (size_t i = 0; i < program.size(); ++i) {
            page.push_back({72, 580 - 12 * static_cast<double>(i), program[i]});
            text += '\n' + program[i];
        }
        const std::string found = Described({ShownLines(page)});
        EXPECT_TRUE(found.ends_with(text + '\n')) << found;
    }
    // One that is too long goes on at the side, further out than it began.
    lines.push_back({120, 580, "harbour.lamps = days +"});
    // Begins 48 points to the left of the statement it belongs to, 72 against 120. This is the
    // only use of the prose itself, which isn't needed afterwards.
    lines.push_back({72, 568, "residents_of_the_library + all"});
    const std::string found = Described({ShownLines(lines)});
    EXPECT_TRUE(found.ends_with("days + residents_of_the_library + all\n")) << found;
}

// A narrower text has to keep its own width in the blocks. Its lines were ended at 55 and 54
// letters, while others on the page have 59: set as wide as those, its words would move up and the
// lines would break elsewhere.
TEST(Blocks, LinesEndWhereTheNextWordHadNoRoom) {
    // Others on the page are longer: there a further word would go up.
    std::vector<Line> lines = TextFrom(640, 6);
    // Ends the text above it with a short line, so that the one at 540 surely begins another
    // paragraph.
    lines.back().text = "End.";
    const std::vector<std::string> words{"The ship that came in over the bar on the last tide was",
                                         "an old one with a mast of pine and sails that had been",
                                         "in use for as long as her men could remember it all,", "they said."};
    for (size_t i = 0; i < words.size(); ++i) lines.push_back({72, 540 - 12.0 * static_cast<double>(i), words[i]});
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    const DocumentSection& section = document.sections.at(0);
    const auto& text = std::get<ParagraphBlock>(section.blocks.back());
    ASSERT_TRUE(TextOf(text).ends_with("they said.")) << TextOf(text);
    // What is left for the lines of this paragraph: the paper without the margins of the section
    // and without what the paragraph itself keeps free at its sides.
    const double room = section.width - section.start - section.end - text.start - text.end, letter = 6;
    // The first line with its 55 letters has to fit: 330 points.
    EXPECT_GT(room, letter * static_cast<double>(words[0].size()));
    // And the first word of the third line must not fit behind the second: 54 letters, a blank and
    // "in" are 57, or 342 points. The room thus has to lie between 330 and 342, though the page
    // has lines of 354.
    EXPECT_LT(room, letter * static_cast<double>(words[1].size() + 3));
}

// Whether a hyphen at the end of a line belongs to the word can't be seen from the line. The cases
// give the rest of the page different evidence: the word in another form, words that are surely
// divided, a first part that is used in compounds, or a soft hyphen.
TEST(Blocks, HyphensStayUnlessTheyDivideAWord) {
    // Four of these lines end within a word, and "temperatures" stands whole in the fifth. Put in
    // front of a case, they show that hyphens divide words on this page.
    const std::vector<Line> usual{{72, 700, "It was shown by the tempera-"}, {72, 688, "ture that there were commit-"},
                                  {72, 676, "tees for many of the resi-"},   {72, 664, "dents, in trains and by sta-"},
                                  {72, 652, "tions where the temperatures"}, {72, 640, "of all trains were measured."}};
    const struct {
        const char* what;
        // Puts the usual lines above the case. They end at 640 and the case begins at 600, so both
        // are on the page without being one paragraph.
        bool isAmongDivided;
        // The two lines of the case and what has to be found where they meet. "\\255" is octal for
        // 173, the code at which the font of DocumentOf has a soft hyphen; as an ordinary hyphen
        // the case would test something else.
        const char *first, *second, *text;
    } cases[] = {
        {"nothing tells", false, "Some of the disks are non-", "bootable.", "non-bootable."},
        {"another form of the word is there", false, "By measuring it was mea-", "sured.", "was measured."},
        {"words are divided here", true, "Some of the disks are boot-", "able.", "bootable."},
        {"an address", true, "It has been put on black-", "box.example.org.", "black-box.example.org."},
        {"an abbreviation", true, "All of that has to be TIM-", "based.", "TIM-based."},
        {"a capital", true, "We have seen a new Linux-", "System.", "Linux-System."},
        {"two words with a slash, and the number of a note", true, "All of that is measured by in-",
         "put/output1 here.", "input/output1 here."},
        {"its first part is used so", true, "A self-made and self-employed man is self-", "reliant.", "self-reliant."},
        {"a soft hyphen", false, "Some of the disks are boot\\255", "able.", "bootable."},
        {"soft hyphens that are seen", false, "Self\\255made and non\\255", "bootable.", "Self-made and non-bootable."},
    };
    for (const auto& [what, isAmongDivided, first, second, text] : cases) {
        std::vector<Line> lines = isAmongDivided ? usual : std::vector<Line>();
        lines.insert(lines.end(), {{72, 600, first}, {72, 588, second}});
        // Only the joined words are looked for, as the text around them differs with and without
        // the usual lines.
        const std::string described = Described({ShownLines(lines)});
        EXPECT_NE(described.find(text), described.npos) << what << ": " << described;
    }
    // Where a program divides words, it happens on each page.
    std::vector<Line> lines = usual;
    lines.insert(lines.end(), {{72, 600, "Some of the disks are boot-"}, {72, 588, "able."}});
    // The three further pages have 50 full lines each and no divided word among them. In a text
    // that long, four hyphens no longer show that its lines are divided, so "boot-able" keeps its
    // own.
    const std::string page = ShownLines(TextFrom(700, 50)), longText = Described({ShownLines(lines), page, page, page});
    EXPECT_NE(longText.find("boot-able"), longText.npos);
}

// "Go back" has 7 letters from 384 on and ends at 426, just where the lines above it do. It is
// short and has no full stop, so only its place at the side tells that the next page doesn't go on
// with it.
TEST(Blocks, WhatIsSetToTheEndDoesNotGoOnOnTheNextPage) {
    std::vector<Line> lines = TextFrom(640, 30);
    lines.push_back({72 + 52 * 6, 268, "Go back"});
    const std::string text = Described({ShownLines(lines), ShownLines({{72, 640, "Harbours of the north"}})});
    EXPECT_TRUE(text.ends_with("\nGo back\nHarbours of the north\n")) << text;
}

// A list of contents, say, whose page numbers would else stand beyond the text's end.
TEST(Blocks, APageThatBeginsFurtherOutKeepsItsPlaces) {
    // The entries begin at 36, all other pages at 72. The margin of the section follows the many
    // pages, and the entries have to stand out of it.
    std::vector<std::string> pages{ShownLines({{36, 640, "Harbour ........ 4"}, {36, 616, "Library ........ 5"}})};
    for (int i = 0; i < 16; ++i) {
        std::vector<Line> lines = TextFrom(640, 26);
        // Takes one line more from the top of each page, so that the pages don't begin with the
        // same words, which might be taken for a head.
        lines.erase(lines.begin(), lines.begin() + i);
        pages.push_back(ShownLines(lines));
    }
    const DocumentSection section = BlocksOf(pages).sections.at(0);
    const auto& line = std::get<ParagraphBlock>(section.blocks.at(0));
    EXPECT_EQ(TextOf(line), "Harbour\t4");
    // Only the sum is fixed: with a margin of 72 the line has to begin at -36. The two parts may
    // be shared out in another way as long as the text stays 36 points from the edge.
    EXPECT_NEAR(section.start + line.start, 36, 1);
}

// No hyphen shows it.
TEST(Blocks, WordsThatANarrowCellBreaksAreWhole) {
    // The first column is 64 points wide, from 72 to 136, and its texts begin at 76. Nine letters
    // end at 130 and a tenth would touch the line, so longer words were cut after the ninth
    // without a hyphen.
    std::vector<Line> lines;
    std::string rules;
    // The height is a variable of the lambda itself, which is why it is mutable: each call begins
    // where the last one ended and draws the line below its row 30 points further down. Four calls
    // lead from 680 to 560.
    auto addRow = [&, y = 680.0](const char* first, const char* second, const char* beside) mutable {
        lines.insert(lines.end(), {{76, y - 12, first}, {76, y - 24, second}, {140, y - 12, beside}});
        rules += Rule(72, y -= 30, 220, 0.5);
    };
    addRow("16.09.201", "8", "The compressor works");
    addRow("compresso", "r", "Graphite is there");
    // The counterexample: "graphites" has nine letters too, but "feature" below it is a word by
    // itself, so a blank has to stay between them.
    addRow("graphites", "feature", "It is none");
    addRow("10791083.", "67", "It has a sum");
    // The upright lines have to span all four rows, 120 points, so a further row needs them
    // longer. The line above the first row is drawn separately, as addRow draws only the one
    // below.
    for (const double x : {72, 136, 292}) rules += Rule(x, 560, 0.5, 120);
    EXPECT_EQ(Described({ShownLines(lines) + rules + Rule(72, 680, 220, 0.5)}),
              "|16.09.2018|The compressor works|\n|compressor|Graphite is there|\n|graphites feature|It is none|\n"
              "|10791083.67|It has a sum|\n");
}

// "Squid", "Trans" and "Proxy" have five letters each, so they share both their left and their
// right edge. Their lines alone can't tell how they are set; only the cell around them can.
TEST(Blocks, WordsThatAreEquallyLongMayStandInTheMiddle) {
    std::string rules;
    for (const double y : {560, 620, 680}) rules += Rule(72, y, 200, 0.5);
    for (const double x : {72, 172, 272}) rules += Rule(x, 560, 0.5, 120);
    std::vector<Line> lines{{76, 600, "Feature"}, {176, 600, "The lamps"}, {76, 660, "Mode"}};
    // The cell reaches from 172 to 272 and has its middle at 222. Thirty points from 207 on end at
    // 237, which is the same distance on both sides.
    for (int i = 0; i < 3; ++i) lines.push_back({207, 660.0 - 12 * i, i == 0 ? "Squid" : i == 1 ? "Trans" : "Proxy"});
    const DocumentBlocks document = BlocksOf({ShownLines(lines) + rules});
    const auto& table = std::get<TableBlock>(document.sections.at(0).blocks.at(0));
    const ParagraphBlock& text = table.rows.at(0).cells.at(1).paragraphs.at(0);
    EXPECT_EQ(TextOf(text), "Squid Trans Proxy");
    EXPECT_EQ(text.align, ParagraphBlock::Align::Center);
    // A centred text must not keep the distances to the sides as well, or it would have less room
    // than its cell and might break elsewhere.
    EXPECT_LT(text.start + text.end, 1);
}

TEST(Blocks, TextBelowALargeLetterIsNoMarkOfIt) {
    // The small words lie 20 points below the baseline of a letter that is 120 points high.
    // Measured by the size of that letter this is a small step, as that of a lowered mark.
    const DocumentBlocks document = BlocksOf({ShownLines({{72, 560, "H", 120}, {72, 540, "harbours and lakes"}})});
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        for (const BlockPiece& piece : std::get<ParagraphBlock>(block).pieces) {
            // Each piece keeps the size it was drawn with, 120 for the H and 10 for the words. The
            // limits lie one point above these.
            EXPECT_LT(piece.look.size, piece.text == u"H" ? 121 : 11) << base::EncodeUtf8(piece.text);
        }
    }
}

// Its last digit stands on the line of the other cells, which end at the bottom of their row.
TEST(Blocks, NumbersThatANarrowCellBreaksAreWhole) {
    // The same table twice: with an empty label the line at 570 has numbers alone and belongs to
    // the row of the boats below it, and with a label it is a row itself.
    const auto described = [](const std::string& label) {
        std::vector<Line> lines;
        // Draws one line of the table. An empty name isn't drawn at all, while an empty number
        // still counts its column, so that the ones behind it keep their places.
        const auto addRow = [&](double y, const std::string& name, const std::vector<std::string>& numbers) {
            if (!name.empty()) lines.push_back({72, y, name});
            for (size_t i = 0; i < numbers.size(); ++i) {
                // Numbers end at 240, 305 and 370. One with seven letters begins 42 points before
                // that, as numbers set to the right do.
                const double end = 240 + 65 * static_cast<double>(i);
                lines.push_back({end - 6 * static_cast<double>(numbers[i].size()), y, numbers[i]});
            }
        };
        addRow(600, "Lamps", {"1080.76", "418.18", "1085.32"});
        addRow(585, "Benches", {"351.65", "310.93", "356.21"});
        addRow(570, label, {"123659.7", "", "126885.1"});
        addRow(557, "Boats", {"9", "96677.74", "5"});
        addRow(542, "Harbour", {"12.50", "13.25", "14.75"});
        return Described({ShownLines(lines)});
    };
    // The lines are 15 points apart except for the two in question, which are 13 apart. These rows
    // around them have to stay as they are in both cases.
    const std::string before = "|Lamps|1080.76|418.18|1085.32|\n|Benches|351.65|310.93|356.21|\n",
                      behind = "|Harbour|12.50|13.25|14.75|\n";
    // "123659.7" and "9" become 123659.79, and the middle number, which was short enough for one
    // line, stays as it is. With a label in its line, the same digit 9 is a number of its own.
    EXPECT_EQ(described(""), before + "|Boats|123659.79|96677.74|126885.15|\n" + behind);
    EXPECT_EQ(described("Paint"), before + "|Paint|123659.7||126885.1|\n|Boats|9|96677.74|5|\n" + behind);
}

// Addresses, paths and commands have signs behind which a line may end.
TEST(Blocks, LinesEndWithinWhatHasNoBlank) {
    // A line may end behind a question mark, a backslash or a dollar within an address or a
    // command, and then no blank belongs there. The same signs also end sentences or stand alone,
    // so each kind has a case that keeps its blank or lacks it for a reason.
    const struct {
        const char *first, *second, *text;
    } cases[] = {
        {"at https://example.org/plan?", "page=7 for all to see.", "org/plan?page=7 for"},
        {"the library of the harbour?", "nobody knows where it is.", "harbour? nobody"},
        {"to C:/disks\\134", "plans of the harbour.", "disks\\plans of"},
        {"is shown by it as $", "{HARBOUR} or another one.", "${HARBOUR} or"},
        {"one begins the program with --", "help and reads.", "--help and"},
        {"one has no library, but many --", "that of the north.", "-- that"},
    };
    for (const auto& [first, second, text] : cases) {
        const std::string end = first;
        // The backslash is written as "\134", four characters for one letter, hence the three
        // less. "to C:/disks" and its backslash are 12 letters.
        const double letters = static_cast<double>(end.size()) - (end.ends_with("134") ? 3 : 0);
        // Two dashes are either the start of an option or a dash between words. How the rest of
        // the page uses them decides, so the last line of the page differs between these cases.
        const bool hasOptions = std::string_view(text).starts_with("--help");
        std::vector<Line> lines = TextFrom(624, 1);
        // All of them end at the side.
        lines.push_back({72, 612, "The committee"});
        // Sets the words to the right so that their last letter ends at 72 + 59 * 6 = 426, as the
        // full line above does. For the 12 letters of the path that is a start at 354. The line
        // then has no room left and the next one goes on.
        lines.push_back({72 + 6 * (59 - letters), 612, end});
        lines.push_back({72, 600, second});
        // Either "--quiet" and "--all", dashes that touch their words, or a sentence with dashes
        // between blanks. It stands 100 points below, so it is evidence and no part of the text.
        lines.push_back({72, 500, hasOptions ? "It knows --quiet and --all." : "The town -- it is small -- is old."});
        const std::string described = Described({ShownLines(lines)});
        EXPECT_NE(described.find(text), described.npos) << described;
    }
}

// Programs draw them by themselves, one below the other where lines are justified.
TEST(Blocks, HyphensBelowEachOtherAreNoColumn) {
    // The words "commit", "resi" and "sta" are cut without a hyphen here, as the signs are drawn
    // apart from them. The last line has two words far from each other, as a row of a table would.
    std::vector<Line> lines{{72, 600, "The committee of the town met in the library to hear commit"},
                            {72, 580, "tees that had met in all of the other towns with their resi"},
                            {72, 560, "dents and with those of all harbours about trains and a sta"},
                            {72, 540, "tion. Nobody went."},
                            {72, 440, "Harbours"},
                            {300, 440, "Trains"}};
    // The lines have 59 letters and end at 426; the hyphens stand 0.8 points behind that, at the
    // same place in three lines. Drawn after all of the text, they look like a narrow column of
    // their own.
    for (int i = 0; i < 3; ++i) lines.push_back({72 + 59 * 6 + 0.8, 600.0 - 20 * i, "-"});
    const std::string text = Described({ShownLines(lines)});
    EXPECT_NE(text.find("their residents and"), text.npos) << text;
}

// A page that is read by itself has often but one.
TEST(Blocks, OneHyphenAloneDividesAWordInJustifiedText) {
    // With one hyphen on the page there are no other divided words to compare it with. What
    // differs is whether the lines are stretched to one width: then the break can be trusted to be
    // that of a program.
    constexpr double kWidth = 360, kLetter = 6;
    const std::vector<std::string> lines{"The committee met in the library to hear what the",
                                         "residents want. Most came to see the long red cur-",
                                         "tains that had been given to the town on Saturday,",
                                         "and those who live there stayed until the evening", "came."};
    for (const bool isJustified : {true, false}) {
        std::string content;
        for (size_t i = 0; i < lines.size(); ++i) {
            const double missing = kWidth - kLetter * static_cast<double>(lines[i].size());
            // The stretch goes to the blanks: the first line has 49 letters, 66 points less than
            // 360, and 9 blanks, so each of them grows by 7.3 points. The last line of a justified
            // text isn't stretched.
            const auto blanks = static_cast<double>(std::ranges::count(lines[i], ' '));
            const double stretch = isJustified && i + 1 < lines.size() ? missing / blanks : 0;
            // The setting is written for each line, also when it is 0, since the one of the line
            // before would stay in force.
            content +=
                std::to_string(stretch) + " Tw " + Line{72, 600 - 12.0 * static_cast<double>(i), lines[i]}.Shown();
        }
        const std::string described = Described({content});
        // Justified, the word is "curtains"; otherwise the hyphen stays and "cur-tains" is found.
        // One comparison covers both directions.
        EXPECT_EQ(described.find("cur-tains") == described.npos, isJustified) << described;
    }
}

// The grounds are as wide as the words on them: 27 letters make 162 points, and 7 make 42. There
// is much room behind the first line, so "library" begins a paragraph. Were the end of a ground
// taken for the side of the text, that room would seem to be filled.
TEST(Blocks, AGroundBehindOneLineDoesNotEndItsText) {
    std::vector<Line> lines = TextFrom(600, 2);
    lines.insert(lines.end(), {{72, 560, "Measure --harbour --degrees"}, {72, 548, "library"}});
    const std::string grounds = "0.8 g 72 558 162 10 re f 72 546 42 10 re f 0 g\n";
    const std::string text = Described({grounds + ShownLines(lines)});
    EXPECT_TRUE(text.ends_with("\nMeasure --harbour --degrees\nlibrary\n")) << text;
}

// Levels follow from what is on the page: 16 points in bold is the first, 13 points the second.
// Items are told by marks that stand apart, and their level by how far these are from the side.
TEST(Blocks, HeadingsAndListsHaveTheirLevels) {
    std::vector<Line> lines{{72, 660, "Minutes", 16, "B"}};
    // Lets headings, items and text be added in the order in which they stand on the page, from
    // the top down.
    const auto add = [&](std::vector<Line> more) { lines.insert(lines.end(), more.begin(), more.end()); };
    add(TextFrom(630, 2));
    // The marks of the numbers stand at 80 and their texts at 100, where the second line of the
    // first item goes on. The bullet at 110 is further in and begins a list within the second
    // item, and "3." at 80 ends that list and counts on.
    add({{72, 590, "Present", 13, "B"},
         {80, 570, "1."},
         {100, 570, "The chairman of the committee and all of the residents who"},
         {100, 558, "live at the harbour."},
         {80, 540, "2."},
         {100, 540, "Guests"},
         {110, 522, "\\225"},
         {125, 522, "from Bristol"},
         {80, 504, "3."},
         {100, 504, "Nobody else"},
         {72, 480, "Agenda", 13, "B"}});
    add(TextFrom(460, 2));
    // The two lines of TextFrom as one paragraph: twelve words with an a and twelve with a b. It
    // is expected twice, below the first heading and below the last one.
    const std::string text =
        "abcd abcd abcd abcd abcd abcd abcd abcd abcd abcd abcd abcd bbcd bbcd bbcd bbcd bbcd bbcd bbcd bbcd "
        "bbcd bbcd bbcd bbcd\n";
    EXPECT_EQ(Described({ShownLines(lines)}),
              "H1 Minutes\n" + text +
                  "H2 Present\n1. The chairman of the committee and all of the residents who live at the harbour.\n"
                  "2. Guests\n>\u2022 from Bristol\n3. Nobody else\nH2 Agenda\n" +
                  text);
}

// Some programs count the signs of a font as they use them: the first one is then an exclamation mark.
TEST(Blocks, ASignInFrontOfItemsIsTheirMark) {
    // S is a font of symbols, so its "!" need not look like an exclamation mark. It stands in
    // front of both texts at the same distance, which makes it the mark of a list, described as a
    // bullet.
    EXPECT_EQ(Described({ShownLines(
                  {{72, 600, "!", 10, "S"}, {90, 600, "Harbours"}, {72, 580, "!", 10, "S"}, {90, 580, "Lamps"}})}),
              "\u2022 Harbours\n\u2022 Lamps\n");
}

// Bold or large letters alone make no heading. The cases give several short lines above a long
// text and differ in what stands between these lines and in their numbers.
TEST(Blocks, HeadingsAreToldFromOtherBoldAndLargeTexts) {
    // Above a long text
    const auto titlesOf = [](std::vector<Line> lines) {
        // Twelve full lines at the bottom of each page settle what the usual size and font of the
        // page are. The cases above 300 have to leave room for them.
        const std::vector<Line> text = TextFrom(300, 12);
        lines.insert(lines.end(), text.begin(), text.end());
        const std::string found = Described({ShownLines(lines)});
        // Returns only what stands above the long text, which begins with "abcd abcd". If that
        // isn't found, the whole description is returned and the comparison shows it.
        return found.substr(0, found.find("abcd abcd"));
    };
    // Those without text between them, whose levels their numbers tell, and one with another number behind it
    EXPECT_EQ(titlesOf({{72, 660, "1. Harbours", 10, "B"},
                        {72, 640, "1.1 Old harbours", 10, "B"},
                        {72, 620, "Boats lie there."},
                        {72, 600, "1.2 New ones", 10, "B"},
                        {72 + 6 * 13, 600, "[4]"},
                        {72, 580, "Ships lie there."}}),
              "H1 1.\tHarbours\nH2 1.1 Old harbours\nBoats lie there.\nH2 1.2 New ones [4]\nShips lie there.\n");
    // Texts that are a little larger, one below the other
    EXPECT_EQ(titlesOf({{72, 660, "Boats lie there.", 11},
                        {72, 640, "Ships as well.", 11},
                        {72, 620, "Lamps are lit.", 11},
                        {72, 600, "Nobody comes.", 11},
                        {72, 580, "It rains.", 11}}),
              "Boats lie there.\nShips as well.\nLamps are lit.\nNobody comes.\nIt rains.\n");
    // Formulas
    EXPECT_EQ(titlesOf({{200, 600, "f \\(x\\) = 2x + sin 3y", 14}, {72, 560, "Lamps = light", 14}}),
              "f (x) = 2x + sin 3y\nH1 Lamps = light\n");
}

// A note is a point on the page and not in the text, so it has to be given to the paragraph at its
// height. Other paragraphs must not get it, too.
TEST(Blocks, CommentsHangOnWhatTheyStandBeside) {
    // The second one has the flag 2, which hides an annotation, and lies in the same place. One
    // comment has to be left of the two.
    const char kNote[] =
        "<</Type/Annot/Subtype/Text/Rect[450 570 470 590]/T(Ann)/Contents(Which lamps?)/M(D:20260312093000+01'00')>>"
        "<</Type/Annot/Subtype/Text/Rect[450 570 470 590]/F 2/Contents(Hidden)>>";
    std::vector<Line> lines = TextFrom(660, 3);
    // The note reaches from 570 to 590 and this baseline is at 580, in the middle of it. The next
    // text is 40 points below, the last line above at 636.
    lines.push_back({72, 580, "The lamps by the harbour."});
    lines.push_back({72, 540, "The end."});
    const DocumentBlocks document = BlocksOf({ShownLines(lines)}, {}, kNote);
    ASSERT_EQ(document.comments.size(), 1u);
    EXPECT_EQ(base::EncodeUtf8(document.comments[0].author + u": " + document.comments[0].text), "Ann: Which lamps?");
    // The date is written as it stands in the file, half past nine, without its zone: turned into
    // another time zone it would be 08:30.
    EXPECT_EQ(document.comments[0].date, "2026-03-12T09:30:00");
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        const auto& text = std::get<ParagraphBlock>(block);
        // Exactly one paragraph has it. The loop goes over all blocks, so a note that was given to
        // two of them would be noticed.
        EXPECT_EQ(text.comments.size(), TextOf(text) == "The lamps by the harbour." ? 1u : 0u) << TextOf(text);
    }
    // An empty page has no text to hang a comment on, and still the document keeps it.
    EXPECT_EQ(BlocksOf({""}, {}, kNote).comments.size(), 1u);
}

// A number in a margin is the page's only if it counts with all of them, and what differs in another way is no head.
TEST(Blocks, EachPageKeepsWhatItsMarginsSay) {
    // A number becomes a field if it rises with the pages; then its start may be another than 1.
    // "Page 8 of 30" begins at 8, and its 30 stays text since the document has 3 pages, while the
    // 3 in "Page 1 of 3" becomes the number of pages. Sums and days differ from page to page in a
    // way that no field can repeat, so they must remain in the text.
    const struct {
        const char* what;
        // An empty entry gives a page without a foot. Their number is that of the pages, which the
        // cases with "of 3" need.
        std::vector<std::string> feet;  // of the pages
        // As HeadsOf writes it. "_" alone says that nothing was taken for a head or foot, and then
        // each of the feet has to be found among the blocks.
        const char* heads;
    } cases[] = {
        {"a version", {"Version 1.0", "Version 1.0", "Version 1.0"}, "_/Version 1.0\n"},
        {"a number that is the first page's", {"Sheet 1 of March", "Sheet 1 of March"}, "_/Sheet 1 of March\n"},
        {"how many pages there are", {"Page 1 of 3", "Page 2 of 3", "Page 3 of 3"}, "_/Page # of ##\n"},
        {"pages of a longer paper", {"Page 8 of 30", "Page 9 of 30", "Page 10 of 30"}, "8: _/Page # of 30\n"},
        {"small Roman numbers", {"i", "ii", "iii"}, "_/i#\n"},
        {"a title page without its number", {"", "1", "2"}, "0: _ then _/#\n"},
        {"numbers that begin anew", {"Page 1", "Page 2", "Page 1", "Page 2"}, "_/Page #\n1: _/Page #\n"},
        {"sums", {"Paid 1,457.13", "Paid 1,803.04", "Paid 697.32"}, "_\n"},
        {"days", {"3 March 2026", "4 March 2026", "5 March 2026"}, "_\n"},
        {"certificates", {"No. 2100", "No. 2101", "No. 2102"}, "_\n"},
    };
    for (const auto& [what, feet, heads] : cases) {
        std::vector<std::string> pages;
        for (size_t i = 0; i < feet.size(); ++i) {
            // Some of the pages are full.
            std::vector<Line> lines = TextFrom(640 - 3 * static_cast<double>(i), i % 2 ? 6 : 40);
            // Small letters, 40 points above the lower edge. The full pages end well above that,
            // at 172 or so, so the foot is parted from the text.
            if (!feet[i].empty()) lines.push_back({200, 40, feet[i], 8});
            pages.push_back(ShownLines(lines));
        }
        const DocumentBlocks document = BlocksOf(pages);
        EXPECT_EQ(HeadsOf(document), heads) << what;
        // Begins with the heads and goes on with all blocks, so that it holds everything the
        // document still says.
        std::string all = HeadsOf(document);
        for (const DocumentSection& section : document.sections) {
            for (const DocumentBlock& block : section.blocks) all += Describe(block);
        }
        for (const std::string& foot : feet) {
            // Checked only where no foot is expected: what wasn't taken for one must not be lost.
            // In the other cases the numbers have become fields and couldn't be found as they were
            // written.
            const bool isText = std::string(heads) == "_\n";
            EXPECT_TRUE(!isText || all.find(foot) != all.npos) << what;
        }
    }
}

// By chance it has the number of the page.
TEST(Blocks, TheLastItemOfAPageIsNoFoot) {
    // The last item has the same distance to the line above it as all the others, 20 points from
    // 60 to 40. That it says "1." on the first page is the chance that is tested.
    std::vector<Line> items, rest = TextFrom(640, 6);
    for (int i = 0; i < 30; ++i)
        items.push_back({72, 640.0 - 20 * i, std::string(30, static_cast<char>('A' + i % 26))});
    // Mark and text are drawn apart, as a number of a list is. The number of a page with words
    // behind it would look the same, at the same height.
    items.push_back({72, 40, "1."});
    items.push_back({100, 40, "Delivery of the boats"});
    EXPECT_EQ(HeadsOf(BlocksOf({ShownLines(items), ShownLines(rest)})), "_\n");
}

// On narrow margins it stands as low as the foot of a letter.
TEST(Blocks, TheLastParagraphOfAPageIsNoFoot) {
    std::vector<Line> lines, rest = TextFrom(640, 6);
    double y = 38;
    for (int i = 0; i < 36; ++i, y += i % 4 == 1 ? 20 : 12)
        lines.push_back({72, y, std::string(i % 4 == 1 ? 30 : 55, static_cast<char>('A' + i % 26))});
    EXPECT_EQ(HeadsOf(BlocksOf({ShownLines(lines), ShownLines(rest)})), "_\n");
    // Takes the five lowest lines away. The text now ends at 114, and what is put at 38 in small
    // letters is 76 points below it, far enough to be a foot. Only the first page has it, so the
    // others are without.
    lines.erase(lines.begin(), lines.begin() + 5);
    lines.push_back({72, 38, "Harbour Street 4", 8});
    EXPECT_EQ(HeadsOf(BlocksOf({ShownLines(lines), ShownLines(rest)})), "_/Harbour Street 4 then _\n");
}

// From page 10 on the number moves what stands beside it, and a plan that is shown again is no head of two pages.
TEST(Blocks, SlidesHaveOneFoot) {
    // Twelve pages, as the tenth is the first whose number has two digits. The foot is set so that
    // its end stays in place: a digit more of 8 points moves both texts 4.8 to the left.
    std::vector<std::string> pages;
    for (int i = 1; i <= 12; ++i) {
        std::vector<Line> lines{{300.0 - (i > 9 ? 4.8 : 0), 40, "Harbour talk", 8},
                                {400.0 - (i > 9 ? 4.8 : 0), 40, std::to_string(i) + " / 20", 8}};
        // The fifth and the sixth page say the same in the same places, as a plan that is shown
        // twice. Two pages alike must not make their lines a head, though they follow each other.
        const bool isPlan = i == 5 || i == 6;
        for (int k = 0; k < 9; ++k)
            lines.push_back({72, 660.0 - 60 * k,
                             std::string(3, static_cast<char>('a' + k)) +
                                 (isPlan             ? ""
                                  : pages.size() % 2 ? "x"
                                                     : "y") +
                                 std::string(isPlan ? 0 : pages.size(), 'z'),
                             k ? 10.0 : 14.0});
        pages.push_back(ShownLines(lines));
    }
    // The 20 stays text, since the document has 12 pages.
    EXPECT_EQ(HeadsOf(BlocksOf(pages)), "_/Harbour talk\t# / 20\n");
}

// Their paper is as wide as a screen.
TEST(Blocks, EachSlideBeginsAPage) {
    // Done without BlocksOf, as the sheets have to be changed between reading and arranging. The
    // two texts would make one sentence, so their words give no reason to begin a page.
    const OpenedPdf opened(
        DocumentOf({ShownLines({{72, 600, "What we have"}}), ShownLines({{72, 600, "learned so far"}})}));
    std::vector<PageSheet> sheets(2);
    for (int32_t page : {1, 2}) {
        EXPECT_EQ(pdfReadSheet(opened.document, page, &sheets[static_cast<size_t>(page) - 1]), -1);
        // The page is read as 504 by 700 and then made 378 high, which gives the shape of a
        // screen, 4 to 3. The text lies about 100 points below the upper edge and so stays on it.
        sheets[static_cast<size_t>(page) - 1].height = 378;
    }
    const DocumentBlocks document = ArrangeSheets(std::move(sheets), {});
    ASSERT_EQ(document.sections.at(0).blocks.size(), 2u);
    EXPECT_TRUE(std::get<ParagraphBlock>(document.sections[0].blocks[1]).startsPage);
}

TEST(Blocks, TextMayGoDownToTheNumberOfItsPage) {
    // Fifty lines from 640 on end at 52, and the foot at 40 is just one more line of 12 points.
    // Neither distance nor size tells it from the text, only that it comes again on each page and
    // counts.
    std::vector<std::string> pages;
    for (int i = 1; i <= 4; ++i) {
        std::vector<Line> lines = TextFrom(640, 50);
        // Without another letter at the end, all pages would have the same 50 lines, and these
        // would seem to be heads as well.
        for (Line& line : lines) line.text.back() = static_cast<char>('0' + i);
        lines.push_back({72, 40, std::to_string(i) + " - As of today"});
        pages.push_back(ShownLines(lines));
    }
    EXPECT_EQ(HeadsOf(BlocksOf(pages)), "_/# - As of today\n");
}

// Each chapter begins on a page of its own.
// As many companies have it: a form with its fields.
// As the notices of a conference do on the first page of a paper.
TEST(Blocks, NothingBelowTheNumberOfAPageIsText) {
    // The text ends at 88 and the numbers stand at 60, from 974 on. On the first page something
    // stands beside the number and below it; both have to follow the number into the foot instead
    // of ending the text.
    std::vector<std::string> pages;
    for (int i = 0; i < 4; ++i) {
        std::vector<Line> lines = TextFrom(640, 26);
        std::ranges::copy(TextFrom(328, 21), std::back_inserter(lines));
        lines.push_back({240, 60, std::to_string(974 + i), 8});
        // The first of these shares the height of the number, so it is expected in one line with
        // it, parted by a tab. The second is 9 points lower and makes a second line that the other
        // pages don't have.
        if (i == 0) lines.insert(lines.end(), {{72, 60, "1530-2075/19", 8}, {72, 51, "DOI 10.1109", 8}});
        lines.push_back({100, 600, "*", 6});
        pages.push_back(ShownLines(lines));
    }
    // The first page has a foot of its own because of its notices, and the number is counted in
    // both.
    EXPECT_EQ(HeadsOf(BlocksOf(pages)), "974: _/1530-2075/19\t#/DOI 10.1109 then _/#\n");
}

TEST(Blocks, HeadsMayHaveManyRows) {
    // Six rows on each of six pages, which is more than heads usually have. What shows their end
    // is the line at 590, where the pages begin to differ.
    std::vector<std::string> pages;
    for (int i = 0; i < 6; ++i) {
        std::vector<Line> lines;
        for (int row = 0; row < 6; ++row)
            lines.push_back({72, 680.0 - 12 * row, "Field " + std::string(1, "ABCDEF"[row])});
        // Two texts begin with the same words, and the last page is nearly empty.
        lines.push_back({72, 590, i == 2 || i == 3 ? "Purpose" : std::string(5, static_cast<char>('t' + i))});
        // The last page has no text below that line. Pages with little on them still have to give
        // the same head.
        if (i < 5) {
            for (const Line& line : TextFrom(560 - i, 30)) lines.push_back(line);
        }
        pages.push_back(ShownLines(lines));
    }
    // "Purpose" stands on two pages in the same place and isn't among the rows: the others have
    // their own word there.
    EXPECT_EQ(HeadsOf(BlocksOf(pages)), "Field A/Field B/Field C/Field D/Field E/Field F/_\n");
}

// A manual says the same of two buildings, and each time a page ends at the same word.
TEST(Blocks, ASentenceThatComesTwiceIsNoHead) {
    // Five pages, of which the third and the fourth carry the same two lines at the top. They
    // follow each other, as pages of a chapter with its own head would.
    std::vector<std::string> pages;
    for (int i = 0; i < 5; ++i) {
        // Pages 1, 3 and 5 are full down to 92, the others end at 404. That leaves the repeated
        // lines as the only thing that two pages have in common at their upper edge.
        std::vector<Line> lines = TextFrom(632, i % 2 == 0 ? 46 : 20);
        if (i == 2 || i == 3)
            lines.insert(lines.end(), {{72, 680, "be far less worth than the ports that were built in the North."},
                                       {72, 656, "They need several of these."}});
        pages.push_back(ShownLines(lines));
    }
    // Neither a head nor a foot: taken for one, the sentence would be missing once in the text.
    EXPECT_EQ(HeadsOf(BlocksOf(pages)), "_\n");
}

// A page that is full to its foot has that foot, too.
TEST(Blocks, TextMayGoDownToAFootThatOtherPagesHave) {
    // The second list has the same pages with one more line in the foot, so that a foot of two
    // lines is tested against the same texts.
    std::vector<std::string> pages, pagesWithTwo;
    for (int i = 0; i < 6; ++i) {
        // Each page has a line of its own at 80, except for the fourth, where it is at 52, just 12
        // above the foot at 40. There the foot looks like the next line of the text, and only the
        // other pages show that it isn't.
        pages.push_back(ShownLines(TextFrom(640 - i, 20)) +
                        Line{72, i == 3 ? 52.0 : 80.0, std::string(9, static_cast<char>('k' + i))}.Shown() +
                        Line{72, 40, "Harbours of the North"}.Shown());
        pagesWithTwo.push_back(pages.back() + Line{72, 28, "Second edition"}.Shown());
    }
    EXPECT_EQ(HeadsOf(BlocksOf(pages)), "_/Harbours of the North\n");
    EXPECT_EQ(HeadsOf(BlocksOf(pagesWithTwo)), "_/Harbours of the North/Second edition\n");
}

// The head names the chapter and the number begins anew with it. Both change on the same page,
// which is where the second section begins.
TEST(Blocks, HeadsMayChangeWithTheChapter) {
    std::vector<std::string> pages;
    for (int i = 0; i < 6; ++i) {
        // The third and the sixth page have but 5 lines: a chapter ends there, and the next one
        // begins on a new page.
        std::vector<Line> lines = TextFrom(620, i % 3 == 2 ? 5 : 40);
        lines.push_back({72, 670, i < 3 ? "Harbours" : "Libraries", 8});
        // The first three pages count i, ii and iii, cut from "iii", and the others 1, 2 and 3,
        // which is the index less 2. The word in front stays the same.
        lines.push_back(
            {240, 40,
             "Water " + (i < 3 ? std::string("iii").substr(0, static_cast<size_t>(i) + 1) : std::to_string(i - 2)), 8});
        pages.push_back(ShownLines(lines));
    }
    const DocumentBlocks document = BlocksOf(pages);
    EXPECT_EQ(document.sections.size(), 2u);
    // The second section sets its first number to 1; the first one needs none, since it begins
    // with the document.
    EXPECT_EQ(HeadsOf(document), "Harbours/_/Water i#\n1: Libraries/_/Water #\n");
}

// Even pages name the book and have their numbers at the left, odd ones the chapter.
TEST(Blocks, FacingPagesHaveHeadsOfTheirOwn) {
    // Twelve pages from 7 to 18, two chapters of six. Facing pages mean three kinds of heads:
    // those of the first page of a chapter, the odd and the even ones.
    std::vector<std::string> pages;
    for (int i = 0; i < 12; ++i) {
        std::vector<Line> lines = TextFrom(620, i % 6 == 5 ? 5 : 40);
        const std::string number = std::to_string(i + 7);
        // Named for the printed number and not for the index: index 1 has the number 8.
        const bool isEven = i % 2 == 1;
        // The pages with index 0 and 6 begin a chapter and have no head, only their number. Even
        // pages have theirs at 72 at the left, odd ones at the right.
        if (i % 6) lines.push_back({isEven ? 72.0 : 360.0, 670, isEven ? "On water" : i < 6 ? "Harbours" : "Lakes", 8});
        lines.push_back({isEven ? 72.0 : 420.0, 40, number, 8});
        pages.push_back(ShownLines(lines));
    }
    // The second section begins with page 13 and has no number of its own in front, since it goes
    // on from the first. The chapter's name is in the odd heads, the one of the book in the even
    // ones of both.
    EXPECT_EQ(HeadsOf(BlocksOf(pages)),
              "7: _/# then Harbours/_/# or On water/_/#\n_/# then Lakes/_/# or On water/_/#\n");
}

// As in a bound book: word processors then change the sides themselves, and text may go on on any page.
TEST(Blocks, FacingPagesChangeTheirMargins) {
    // With 60 the even pages begin at 60 and end at 414, which leaves 90 at the right, and the odd
    // ones have 90 and 60: the margins are mirrored. With 90 all pages begin at the same place,
    // and the document must not be said to have facing margins.
    for (const double outer : {60.0, 90.0}) {
        std::vector<std::string> pages;
        for (int i = 0; i < 6; ++i) {
            const bool isEven = i % 2 == 1;
            std::vector<Line> lines = TextFrom(620, 40, isEven ? outer : 90);
            // The number stands at the outer side: on an even page where its text begins, on an
            // odd one at 438, where a digit of 6 points ends at 444 as the text does.
            lines.push_back({isEven ? outer : 438, 40, std::to_string(i + 1)});
            pages.push_back(ShownLines(lines));
        }
        const DocumentBlocks document = BlocksOf(pages);
        EXPECT_EQ(document.areMarginsFacing, outer == 60);
        ASSERT_EQ(document.sections.size(), 1u);
        // The margins are those of the odd pages in both cases; for even ones they are exchanged
        // and not given again.
        EXPECT_NEAR(document.sections[0].start, 90, 1);
        EXPECT_NEAR(document.sections[0].end, 60, 2);
        // Were the margins of the even pages not exchanged, their paragraphs would begin 30 points
        // further out.
        for (const DocumentBlock& block : document.sections[0].blocks)
            EXPECT_NEAR(std::get<ParagraphBlock>(block).start, 0, 1);
        EXPECT_NEAR(document.sections[0].heads->onEven.foot.at(0).start, 0, 1);
    }
}

// Fonts of ornaments have letters that fill a part of their size alone.
TEST(Blocks, ALargeLetterBeginsItsWord) {
    // A letter of 38 points is 22.8 wide and one of 120 points 72. The taller one reaches far
    // above the first line, the other about as high as the two or three lines beside it.
    for (const double size : {38.0, 120.0}) {
        std::vector<Line> lines = TextFrom(620, 8);
        // The first three lines, at 620, 608 and 596, begin where the large letter ends. From the
        // fourth on the text is back at 72.
        for (size_t i = 0; i < 3; ++i) lines[i].x = 72 + 0.6 * size;
        // Drawn first and at 600, which is the height of none of the lines beside it.
        lines.insert(lines.begin(), {72, 600, "W", size});
        // The 15 letters are "Wabcd abcd abcd": no blank behind the W, and nothing in front of it.
        EXPECT_EQ(Described({ShownLines(lines)}).substr(0, 15), "Wabcd abcd abcd") << size;
    }
}

// Or else all pages would begin as high as the logo of the first one.
TEST(Blocks, ALogoBesideTheHeadIsNoText) {
    // The head differs on the first page, and the logo stands there alone. Both lie above the
    // text, which begins at 600 on all five pages.
    std::vector<std::string> pages;
    for (int i = 0; i < 5; ++i) {
        std::vector<Line> lines = TextFrom(600, 26);
        lines.push_back({72, 660, i ? "Lakes and harbours" : "Journal of water", 8});
        pages.push_back(ShownLines(lines));
    }
    // Thirty points wide and 40 high, from 396 and 640 on, so that it ends at 426 as the lines do
    // and at 680 above.
    pages[0] += "q 30 0 0 40 396 640 cm BI /W 1 /H 1 /CS /G /BPC 8 ID x EI Q\n";
    const DocumentBlocks document = BlocksOf(pages);
    // The text begins at 600, which is 100 below the upper edge, and its letters reach about 10
    // points higher: 90. Had the logo counted as text, the margin would be 20.
    EXPECT_NEAR(document.sections.at(0).top, 90, 5);
}

TEST(Blocks, TextBesideItsMarginStaysThere) {
    // Sixteen equal pages fix the margin at 72, so that the one page with texts further out can't
    // move it.
    std::vector<std::string> pages(16, ShownLines(TextFrom(620, 26)));
    std::vector<Line> lines = TextFrom(500, 4);
    // Thirty points apart, so each is a paragraph of its own, 32 points out of the text.
    for (int i = 0; i < 3; ++i) lines.push_back({40, 620 - 30.0 * i, "Far out"});
    pages.push_back(ShownLines(lines));
    const DocumentBlocks document = BlocksOf(pages);
    ASSERT_EQ(document.sections.size(), 1u);
    EXPECT_NEAR(document.sections[0].start, 72, 1);
    for (const DocumentBlock& block : document.sections[0].blocks) {
        const auto& text = std::get<ParagraphBlock>(block);
        // Exactly the difference of 40 and 72. A text that begins out of its section has a
        // negative start.
        EXPECT_NEAR(text.start, TextOf(text).starts_with("Far") ? -32 : 0, 1) << TextOf(text);
    }
}

// In TeX's text one that can't be divided.
TEST(Blocks, ALineThatIsTooLongLeavesTheOthersTheirSide) {
    // The usual line ends at 426. Nobody should have to set the others to a side that just one
    // line reaches.
    std::vector<Line> lines = TextFrom(620, 26);
    const std::string page = ShownLines(lines);
    lines[8].text += "-bcdefghij";
    const DocumentBlocks document = BlocksOf({page, ShownLines(lines), page, page});
    // An end of 0 says that the section's side is where most of the lines end; with the long line
    // as the measure the paragraphs would all have to keep 60 points free.
    for (const DocumentBlock& block : document.sections.at(0).blocks)
        EXPECT_NEAR(std::get<ParagraphBlock>(block).end, 0, 1);
}

// The word in the head is another one on most pages, while the number beside it counts. The two
// stand in one line, and only the number may become the head.
TEST(Blocks, HeadsOfADictionaryKeepTheirNumbers) {
    std::vector<std::string> pages;
    for (int i = 0; i < 18; ++i) {
        std::vector<Line> lines = TextFrom(620, 46);
        // The first four pages say "lamp", as the words of a dictionary may stay the same for some
        // pages, and then come "lampe" to "lampr". Four pages alike must not begin a section.
        lines.push_back({72, 670, i < 4 ? "lamp" : "lamp" + std::string(1, static_cast<char>('a' + i)), 8});
        lines.push_back({420, 670, std::to_string(i + 7), 8});
        pages.push_back(ShownLines(lines));
    }
    const DocumentBlocks document = BlocksOf(pages);
    ASSERT_EQ(document.sections.size(), 1u);
    EXPECT_EQ(HeadsOf(document), "7: #/_\n");
    // What only one page says hangs there.
    std::string beside;
    for (const DocumentBlock& block : document.sections[0].blocks) {
        const auto& text = std::get<ParagraphBlock>(block);
        if (text.margin) beside += TextOf(text) + ' ';
    }
    EXPECT_EQ(beside,
              "lamp lamp lamp lamp lampe lampf lampg lamph lampi lampj lampk lampl lampm lampn lampo lampp lampq "
              "lampr ");
}

// The middle page has short texts alone: its margins are those of the others, and so are its heads, in other places.
TEST(Blocks, APageOnItsSideHasTheSameHeadsAndMargins) {
    // The title has 12 letters, 72 points, so half of it is 36: it stands in the middle of a page
    // of the given width, 216 on upright pages and 314 on the wide one.
    const auto page = [](double right, double top, std::vector<Line> lines) {
        lines.push_back({right / 2 - 36, top, "Harbour plan"});
        return ShownLines(lines);
    };
    // All three pages are made 504 wide and 700 high. The middle one has a title placed for the
    // width of 700 that it gets below.
    const OpenedPdf opened(DocumentOf({page(504, 660, TextFrom(620, 30)), page(700, 670, {{90, 600, "The plan"}}),
                                       page(504, 660, TextFrom(620, 30))}));
    std::vector<PageSheet> sheets(3);
    for (int32_t i = 0; i < 3; ++i)
        EXPECT_EQ(pdfReadSheet(opened.document, i + 1, &sheets[static_cast<size_t>(i)]), -1);
    // Turns the paper after the words were read. They keep their places, all of them less than 504
    // points below the upper edge.
    std::swap(sheets[1].width, sheets[1].height);
    const DocumentBlocks document = ArrangeSheets(std::move(sheets));
    ASSERT_EQ(document.sections.size(), 3u);
    // The text of the middle page begins at 90 and is short, which would suggest another margin.
    // It has to take those of the pages around it.
    EXPECT_NEAR(document.sections[1].start, document.sections[0].start, 1);
    EXPECT_NEAR(document.sections[1].end, document.sections[0].end, 1);
    // Three sections but two lines: one of the sections has no heads of its own, as those before
    // it still hold.
    EXPECT_EQ(HeadsOf(document), "Harbour plan/_ then Harbour plan/_\nHarbour plan/_\n");
}

TEST(Blocks, NumbersOfLinesAreNoText) {
    // Builds the same text with and without numbers, so that the description of the plain one is
    // what the other has to give.
    const auto page = [](int first, bool isCounted) {
        std::vector<Line> lines = TextFrom(620, 20);
        // Every fifth line has its number at 450, behind the text that ends at 426: with a first
        // number of 1 these are 5, 10, 15 and 20. The condition also switches them off.
        for (int i = 4; i < 20 && isCounted; i += 5)
            lines.push_back({450, 620.0 - 12 * i, std::to_string(first + i), 8});
        return ShownLines(lines);
    };
    const std::string plain = Described({page(0, false), page(0, false)});
    for (const bool isAnew : {true, false}) {
        // The second page either begins with 1 again or goes on with 21, as the first one has 20
        // lines. This is all that differs between counting by page and counting through.
        const std::vector<std::string> pages{page(1, true), page(isAnew ? 1 : 21, true)};
        EXPECT_EQ(Described(pages), plain);
        const DocumentBlocks document = BlocksOf(pages);
        // The step is the distance of two numbers, 5, though each line is counted.
        EXPECT_EQ(document.lineNumberStep, 5);
        EXPECT_EQ(document.areLinesCountedByPage, isAnew);
    }
}

TEST(Blocks, LinesAreCountedAsTheyWere) {
    // A page whose lines are all numbered, from `first` to `first` + 12, also where nothing is
    // written. The title above them has no number.
    const auto page = [](int first) {
        // Makes more lines than are needed and takes the upper ones away, so that the letters go
        // on from the first page: for 14 they begin at 776, and without 13 of them the first is at
        // 620 again and begins with an n.
        std::vector<Line> lines = TextFrom(608 + 12 * first, first + 12);
        lines.erase(lines.begin(), lines.begin() + first - 1);
        // The seventh line is gone while its number stays, which makes it an empty line that
        // counts. The one above it and the last one get a short text, so that a paragraph ends
        // there.
        lines.erase(lines.begin() + 6);
        lines[5].text = lines.back().text = "The end.";
        // Thirteen numbers in the margin at 50, at each height that a line may have, from 620 to
        // 476.
        for (int i = 0; i < 13; ++i) lines.push_back({50, 620.0 - 12 * i, std::to_string(first + i), 7});
        lines.push_back({72, 660, first == 1 ? "Minutes" : "Harbours", 16});
        return ShownLines(lines);
    };
    // The seventh line is empty, and the title was left out.
    const DocumentBlocks document = BlocksOf({page(1), page(14)});
    EXPECT_EQ(document.lineNumberStep, 1);
    std::string counted;
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        const auto& text = std::get<ParagraphBlock>(block);
        // A dash is a paragraph that isn't counted, which has to be the title alone. The empty one
        // must be a paragraph, or all numbers behind it would be one too low.
        counted += text.isNotCounted ? "- " : text.pieces.empty() ? "empty " : "text ";
    }
    EXPECT_EQ(counted, "- text empty text - text empty text ");
}

// Below a heading, between head, foot and text, and to sign on; an underlined word has its own.
TEST(Blocks, DrawnLinesStayWhereTheyAre) {
    // The line at 655 lies close below the head at 660, and the one at 52 close above the number
    // at 40. They go with these and not with the text.
    const std::string head =
        ShownLines({{72, 660, "Harbour plan", 8}, {72, 40, "1", 8}}) + Rule(72, 655, 360, 0.5) + Rule(72, 52, 360, 0.5);
    std::string text = ShownLines(
        {{72, 610, "Lamps", 14, "B"}, {72, 560, "Done at the harbour."}, {72, 500, "Ann"}, {252, 500, "Ben"}});
    // Drawn twice, in red and in pieces
    const std::string pieces = "1 0 0 rg " + Rule(72, 604, 200, 1) + Rule(272, 604, 170, 1);
    // The two lines at 512 stand above the names at 500 and begin where these do, and are there to
    // sign on. The last one, 12 points wide and just below the letters at 560, is an underline.
    text += pieces + pieces + "0 g " + Rule(72, 512, 120, 0.5) + Rule(252, 512, 120, 0.5) + Rule(96, 558, 12, 0.5);
    const DocumentBlocks document = BlocksOf({head + text});
    const SectionHeads& heads = document.sections.at(0).heads.value();
    EXPECT_TRUE(heads.usual.head.at(0).lineBelow);
    EXPECT_TRUE(heads.usual.foot.at(0).lineAbove);
    const std::vector<DocumentBlock>& blocks = document.sections[0].blocks;
    std::string described;
    for (const DocumentBlock& block : blocks) described += Describe(block);
    // The line of three tabs is what the lines to sign on become: a paragraph without words in
    // front of the one with the names.
    EXPECT_EQ(described, "H1 Lamps\nDone at the harbour.\n\t\t\t\nAnn\tBen\n");
    // The pieces of 200 and 170 points meet at 272 and are drawn twice, yet one line below the
    // heading is expected. Its colour has red in the lowest byte, so 1 0 0 gives 0x0000FF.
    const DrawnLine below = std::get<ParagraphBlock>(blocks[0]).lineBelow.value();
    EXPECT_NEAR(below.thickness, 1, 0.1);
    EXPECT_EQ(below.color, 0x0000FF);
    const std::vector<TabStop>& tabs = std::get<ParagraphBlock>(blocks.at(2)).tabs;
    ASSERT_EQ(tabs.size(), 3u);
    // The first and the last tab draw the lines, and the one in the middle only leads over the gap
    // from 192 to 252.
    EXPECT_TRUE(tabs[0].hasLine && !tabs[1].hasLine && tabs[2].hasLine);
}

// Whoever reads them may expect that the sentence goes on.
TEST(Blocks, LinesOfATitlePageAreNoSentence) {
    // Behind "the" and "that" a sentence would go on in a running text. Here the next lines have
    // other sizes, 30, 12 and 14 points, and lie far apart, so each stays a block.
    const std::string page = ShownLines({{110, 600, "Certificate of the", 30},
                                         {187, 570, "this is to certify that", 12},
                                         {219, 400, "Ann Baker", 14},
                                         {72, 200, "harbour of Trieste", 12}});
    EXPECT_EQ(Described({page}), "H1 Certificate of the\nthis is to certify that\nH2 Ann Baker\nharbour of Trieste\n");
}

// The line below a title is as wide as the text, of which no other line reaches its side.
TEST(Blocks, LinesBelowTitlesShowHowWideTheTextIs) {
    // The longest line of text has 44 letters and ends at 336. By that, the title at 210 would be
    // set to the right of the middle.
    const std::string page = ShownLines({{210, 640, "Minutes", 20},
                                         {72, 600, "Here: Ann, Ben and the people of the harbour"},
                                         {72, 580, "Chair: Ann"}}) +
                             Rule(72, 630, 360, 1);
    const DocumentBlocks document = BlocksOf({page});
    const auto& title = std::get<ParagraphBlock>(document.sections.at(0).blocks.at(0));
    // The rule spans from 72 to 432 and has its middle at 252, which is also the middle of
    // "Minutes" with its 84 points from 210 on. So the title is centred, and the right margin is
    // 504 - 432 = 72.
    EXPECT_TRUE(title.lineBelow);
    EXPECT_EQ(title.align, ParagraphBlock::Align::Center);
    EXPECT_NEAR(document.sections[0].end, 72, 2);
}

// As menus and certificates have them.
TEST(Blocks, AFrameAroundAPageStaysThere) {
    // A stroked rectangle, 20 points from the edges, with a line of 5 points. It is neither a
    // table of one cell nor a picture, but a ground behind the paragraphs.
    const std::string frame = "0 0 1 RG 5 w 20 20 464 660 re S\n";
    const DocumentBlocks document =
        BlocksOf({frame + ShownLines({{200, 600, "Menu", 24}, {180, 560, "Fish and peas"}})});
    // Collects the grounds of all paragraphs: the frame has to hang on one of them only, or it
    // would be drawn several times.
    std::vector<BlockGround> grounds;
    for (const DocumentBlock& block : document.sections.at(0).blocks)
        std::ranges::copy(std::get<ParagraphBlock>(block).grounds, std::back_inserter(grounds));
    ASSERT_EQ(grounds.size(), 1u);
    EXPECT_NEAR(grounds[0].frame.thickness, 5, 0.1);
    // Blue is in the highest of the three bytes. The width is that of the rectangle in the file,
    // without the thickness of its line.
    EXPECT_EQ(grounds[0].frame.color, 0xFF0000u);
    EXPECT_NEAR(grounds[0].width, 464, 1);
}

// Lines that stand on each page belong to the heads, also far from their words. They may reach out of the text.
TEST(Blocks, LinesOfHeadsMayBeFarFromThem) {
    // Four pages with different amounts of text, so that the two lines are what all have in common
    // apart from the words of head and foot.
    std::vector<std::string> pages;
    for (int i = 1; i <= 4; ++i) {
        std::vector<Line> lines = TextFrom(620, i + 2);
        // The words begin at 50, 22 points out of the text, which begins at 72. Their lines are 28
        // points below the head and 34 above the foot, and they are closer to the text's first
        // line than one might expect of a head's.
        lines.insert(lines.end(), {{50, 680, "Harbour plan", 8}, {50, 40, "Page " + std::to_string(i), 8}});
        pages.push_back(ShownLines(lines) + Rule(50, 652, 400, 0.5) + Rule(50, 74, 400, 0.5));
    }
    const DocumentBlocks document = BlocksOf(pages);
    const SectionHeads& heads = document.sections.at(0).heads.value();
    EXPECT_TRUE(heads.usual.head.at(0).lineBelow);
    EXPECT_TRUE(heads.usual.foot.at(0).lineAbove);
    // 50 - 72. The head has to keep its place out of the text, together with its line.
    EXPECT_NEAR(heads.usual.head[0].start, -22, 1);
    // A line that was left in the text would be a paragraph with a tab, so a tab in any block
    // shows that one was missed.
    for (const DocumentBlock& block : document.sections[0].blocks)
        EXPECT_EQ(Describe(block).find('\t'), std::string::npos);
}

// No words at all above or below the text: head and foot each consist of an empty paragraph that
// carries the line.
TEST(Blocks, AHeadMayBeALineAlone) {
    std::vector<std::string> pages;
    // The pages have 4, 8, 12 and 16 lines. The lines drawn at 652 and 40 are at the same heights
    // on all of them.
    for (int i = 1; i <= 4; ++i)
        pages.push_back(ShownLines(TextFrom(620, 4 * i)) + Rule(72, 652, 360, 0.5) + Rule(72, 40, 360, 0.5));
    const DocumentBlocks document = BlocksOf(pages);
    const RunningText& running = document.sections.at(0).heads.value().usual;
    ASSERT_EQ(running.head.size() + running.foot.size(), 2u);
    EXPECT_TRUE(running.head[0].lineAbove && running.foot[0].lineAbove);
    // The line lies at 652 on a page of 700, so the head begins 48 points below the edge.
    EXPECT_NEAR(running.headTop, 48, 2);
    for (const DocumentSection& section : document.sections) {
        for (const DocumentBlock& block : section.blocks) EXPECT_EQ(Describe(block).find('\t'), std::string::npos);
    }
}

// In a text with changes, what was taken out touches what came for it, and the line below that goes on under the blank.
TEST(Blocks, LettersOfAWordMayBeStruckOrUnderlinedAlone) {
    // "Both " is 30 points wide, so "units" reaches from 102 to 132 and "new lamps" from 132 to
    // 186. The rule at 602.5 goes through the letters and the one at 598 below them. They meet at
    // 132 within what looks like one word, and the second ends at 192, under the blank.
    const DocumentBlocks document = BlocksOf(
        {ShownLines({{72, 600, "Both unitsnew lamps stay."}}) + Rule(102, 602.5, 30, 0.5) + Rule(132, 598, 60, 0.5)});
    std::u16string struck, underlined;
    for (const BlockPiece& piece : std::get<ParagraphBlock>(document.sections.at(0).blocks.at(0)).pieces) {
        // Pieces are told apart by their look, so the word has to be cut where the rules meet. The
        // blank behind "lamps" is expected without the underline, though the rule reaches below
        // it.
        if (piece.look.isStruck) struck += piece.text;
        if (piece.look.isUnderlined) underlined += piece.text;
    }
    EXPECT_EQ(struck, u"units");
    EXPECT_EQ(underlined, u"new lamps");
}

// Twenty-one lines each way, 12 points apart, make 400 empty cells. They look like the lines of a
// table, but a table without any text is no use to anybody.
TEST(Blocks, SquaredPaperIsAPicture) {
    std::string squares;
    for (int i = 0; i <= 20; ++i) squares += Rule(72 + 12 * i, 400, 0.5, 240) + Rule(72, 400 + 12 * i, 240, 0.5);
    const std::string text = ShownLines(TextFrom(700, 3));
    // The text above must be described as if nothing was drawn, and the paper as one picture
    // behind it.
    EXPECT_EQ(Described({text + squares}), Described({text}) + "picture\n");
}

// Behind a vector in high brackets the text goes on as it was.
TEST(Blocks, TextBehindHighBracketsIsNotRaised) {
    // Stretches a bracket to 2.4 times its height and begins it at 596, below the line at 600.
    // Such a sign changes what the height of the line seems to be. The bracket is escaped, since
    // it would end the string otherwise.
    const auto high = [](const char* x, const char* bracket) {
        return std::string("BT /F 10 Tf 1 0 0 2.4 ") + x + " 596 Tm (\\" + bracket + ") Tj ET\n";
    };
    // One above the other between the brackets stand two zeros, at 606 and 594, as in a vector.
    // What follows at 600 lies 4 points above the start of the bracket and could be taken for
    // raised.
    const std::string line = Line{72, 600, "The vector"}.Shown() + high("138", "(") + Line{144, 606, "0"}.Shown() +
                             Line{144, 594, "0"}.Shown() + high("150", ")") +
                             Line{162, 600, ", which is a unit for them."}.Shown();
    const DocumentBlocks document = BlocksOf({line});
    // Only the words behind the bracket are checked. How the zeros are arranged is left open.
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        for (const BlockPiece& piece : std::get<ParagraphBlock>(block).pieces)
            EXPECT_FALSE(piece.look.isRaised && piece.text.find(u"unit") != piece.text.npos);
    }
}

// A frame of a form, or a field that has one, is a picture beside what it is for. Frames around text are none.
TEST(Blocks, BoxesToWriteInStandBesideTheirLabels) {
    // Four rules make a box from 200 to 350 and from 590 to 608, the same as the rectangle of the
    // field below, so that both ways of drawing it can share the expected blocks.
    const std::string frame =
        Rule(200, 590, 150, 0.5) + Rule(200, 608, 150, 0.5) + Rule(200, 590, 0.5, 18) + Rule(350, 590, 0.5, 18);
    const char kField[] = "<</Type/Annot/Subtype/Widget/FT/Tx/T(a)/MK<</BC[0]>>/Rect[200 590 350 608]>>";
    const std::string label = ShownLines({{72, 620, "Harbour"}, {72, 596, "Name"}, {72, 560, "The end."}});
    // The first page draws the box, the second has a field of a form with a border and no drawing
    // at all.
    for (const DocumentBlocks& document : {BlocksOf({label + frame}), BlocksOf({label}, {}, kField)}) {
        const std::vector<DocumentBlock>& blocks = document.sections.at(0).blocks;
        ASSERT_EQ(blocks.size(), 4u);
        // The picture comes in front of the label it stands beside, and the label keeps its place
        // in the line.
        EXPECT_EQ(Describe(blocks[1]) + Describe(blocks[2]), "picture\nName\n");
        EXPECT_TRUE(std::get<PictureBlock>(blocks[1]).isBeside);
    }
    // With a text in it, the box is a frame around that text: no picture is left, and a tab leads
    // from the label to "Ann".
    EXPECT_EQ(Described({label + ShownLines({{210, 596, "Ann"}}) + frame}), "Harbour\nName\tAnn\nThe end.\n");
}

// In text and in the cells of a table. The boxes of a row for letters touch each other.
TEST(Blocks, BoxesToTickAreSignsOfTheText) {
    // A closed square of 9 points with nothing in it, stroked and not filled, about as large as a
    // letter.
    const auto box = [](double x, double y) { return std::to_string(x) + ' ' + std::to_string(y) + " 9 9 re s\n"; };
    // The x at 130.5 is a letter of its own and lies in the second box, which begins at 129:
    // together they are a ticked box. The words begin 12 to 15 points behind their boxes.
    const std::string lines = ShownLines({{84, 650, "Yes"},
                                          {144, 650, "No"},
                                          {130.5, 650.5, "x"},
                                          {72, 600, "Lamp"},
                                          {202, 600, "one"},
                                          {262, 600, "two"},
                                          {72, 540, "Code"}});
    // The last two boxes begin at 110 and 119 and touch, each being 9 wide. They are a row for the
    // letters of a code, not boxes to tick.
    std::string drawn = box(72, 649) + box(129, 649) + box(190, 599) + box(250, 599) + box(110, 539) + box(119, 539);
    // The lines of a table around the second text, with a cell for "Lamp" and one for both boxes
    // and their words.
    for (const double y : {590, 615}) drawn += Rule(66, y, 300, 0.5);
    for (const double x : {66, 186, 366}) drawn += Rule(x, 590, 0.5, 25);
    const std::string text = Described({lines + drawn + "f "});
    // The first box of the cell doesn't appear, since Describe leaves out the marks of paragraphs
    // in cells, while the second one is in the text behind a tab.
    EXPECT_EQ(text.substr(0, text.find("Code")), "☐ Yes\t☒ No\n|Lamp|one\t☐ two|\n");  // it is the mark of "one"
}

// One grey pixel that the matrix stretches to the given size, with its lower left corner at x and
// y. The q and Q around it keep that matrix from what is drawn later.
std::string Image(double x, double y, double width, double height) {
    return "q " + std::to_string(width) + " 0 0 " + std::to_string(height) + ' ' + std::to_string(x) + ' ' +
           std::to_string(y) + " cm BI /W 1 /H 1 /BPC 8 /CS /G ID 0 EI Q\n";
}

// A picture can be a sign in a line, a piece behind which a number stands, the content of a cell
// or a block. What decides is its height against that of the line and what stands beside it.
TEST(Blocks, PicturesMayBePartOfATextOrACell) {
    // The first picture is 14 points high and fills the gap between "Press", which ends at 102,
    // and the words at 130. The other is 60 high and reaches far above and below the line at 500.
    const std::string lines = ShownLines({{72, 600, "Press"}, {130, 600, "to begin."}, {72, 500, "A logo"}});
    EXPECT_EQ(Described({lines + Image(108, 597, 14, 14) + Image(115, 475, 60, 60)}),
              "Press * to begin.\npicture\nA logo\n")
        << "an icon stands in its line, a high picture beside one doesn't";
    // A formula as a picture, 32 points high, with its number behind it at 400. It has a line to
    // itself, so it becomes a text of a picture, a tab and the number.
    const std::string formula = Image(110, 586, 200, 32);
    const std::string around = ShownLines({{72, 640, "It is this:"}, {72, 540, "All lamps are lit."}});
    EXPECT_EQ(Described({around + Line{400, 598, "(1)"}.Shown() + formula}),
              "It is this:\n*\t(1)\nAll lamps are lit.\n");
    // Those in neighbouring lines may touch.
    const std::string signs =
        ShownLines({{72, 600, "Here"}, {115, 600, "is one"}, {72, 587, "Here"}, {115, 587, "is two"}});
    // Each is 13 points high, and the lower one ends at 597, where the upper one begins. Joined
    // into one picture, they would be taken from both of their lines.
    EXPECT_EQ(Described({signs + Image(99, 597, 11, 13) + Image(99, 584, 11, 13)}), "Here * is one\nHere * is two\n");

    std::string table = ShownLines({{80, 585, "Lamp"}, {80, 525, "Chair"}, {280, 585, "20.00"}, {280, 525, "30.00"}});
    // Upright lines make three columns; the middle one, from 152 to 272, has nothing but a picture
    // in each row.
    for (const double x : {72, 152, 272, 352}) table += Rule(x, 480, 1, 120);
    for (const double y : {480, 540, 600}) table += Rule(72, y, 281, 1);
    EXPECT_EQ(Described({table + Image(160, 545, 50, 50) + Image(160, 485, 50, 50)}),
              "|Lamp|*|20.00|\n|Chair|*|30.00|\n");

    // Without upright lines between the cells, pictures are the first column. Its heading is wider than they are.
    std::string list = ShownLines({{80, 605, "BUTTON"}, {130, 605, "KEY"}, {220, 605, "WHAT IT DOES"}});
    std::string rows = "|BUTTON|KEY|WHAT IT DOES|\n";
    // Three rows of 40 points, each with a picture of 30 by 34. The pictures begin at 90 and their
    // heading at 80, and the texts of the other columns don't begin below their headings either.
    for (const double y : {560, 520, 480}) {
        list += Image(90, y + 2, 30, 34) + ShownLines({{138, y + 15, "U"}, {200, y + 15, "Lights one more lamp"}});
        rows += "|*|U|Lights one more lamp|\n";
    }
    // Level lines for all rows, but upright ones at the two sides only, added below. The columns
    // have to be found from the pictures and the words.
    for (const double y : {480, 520, 560, 600, 620}) list += Rule(72, y, 281, 0.5);
    EXPECT_EQ(Described({list + Rule(72, 480, 0.5, 140) + Rule(352.5, 480, 0.5, 140)}), rows);
}

// And not above it: a page that is full would become two.
// As the buttons of a program do in its manual.
TEST(Blocks, AnIconStandsOnTheLineThatExplainsIt) {
    // Three full lines as the usual text, and below it three rows 20 points apart that are each an
    // icon and a name.
    std::string page = ShownLines(TextFrom(640, 3));
    // The icon is 12 points high and begins 2 below the baseline, so it is as high as its line. It
    // ends at 84 and the words begin at 110.
    for (const double y : {580, 560, 540}) page += Image(72, y - 2, 12, 12) + Line{110, y, "Save the plan"}.Shown();
    const std::string found = Described({page});
    // Both a line with a tab and a row of a table keep the icon beside its words; what must not
    // happen is that it stands in a line above them.
    EXPECT_TRUE(found.ends_with("*\tSave the plan\n*\tSave the plan\n*\tSave the plan\n") ||
                found.ends_with("|*|Save the plan|\n|*|Save the plan|\n|*|Save the plan|\n"))
        << found;
}

TEST(Blocks, ALogoStandsBesideATitle) {
    // The logo reaches from 600 to 650 at the left and the title stands at 620 beside it, so
    // neither is above the other.
    const std::string text = Line{140, 620, "Harbour of Lakes", 14}.Shown() + ShownLines(TextFrom(580, 26));
    const std::vector<DocumentBlock> blocks = BlocksOf({text + Image(72, 600, 50, 50)}).sections.at(0).blocks;
    EXPECT_TRUE(std::get<PictureBlock>(blocks.at(0)).isBeside);
    const auto& title = std::get<ParagraphBlock>(blocks.at(1));
    // The upper edge of the logo is where the page's text begins. The title's baseline lies 650 -
    // 620 = 30 below it, and 0.2 of its 14 points more are needed for what its line has below the
    // baseline: 32.8.
    EXPECT_NEAR(title.before + title.pitch, 650 - 620 + 0.2 * 14, 2);

    // Where it reaches into the margin, the title stays where it is.
    const std::string high = Line{140, 660, "Harbour of Lakes", 14}.Shown() + ShownLines(TextFrom(620, 26));
    // The same logo 42 points higher ends at 692, only 8 below the edge of the paper, while the
    // title is the first line of the text.
    const std::vector<DocumentBlock> raised = BlocksOf({high + Image(72, 642, 50, 50)}).sections.at(0).blocks;
    // It hangs more than 10 points above the start of the text, so that the title needs no room
    // above it. Were the logo the start of the text, the title would move down.
    EXPECT_LT(std::get<PictureBlock>(raised.at(0)).offset, -10);
    EXPECT_LT(std::get<ParagraphBlock>(raised.at(1)).before, 2);
}

// So does the room around it, above its upper edge and below its lower one.
TEST(Blocks, APictureNarrowsTheLinesNearIt) {
    // The six lines in the middle have 28 or 29 letters and end by 246, the others are up to about
    // 60 letters long. The picture covers only 586 to 608, so lines at 616 and at 580 and below
    // are short without having it beside them.
    const std::vector<std::string> texts{"The lamps of the harbour were counted again by all of those",
                                         "masters who had come there with their own ships in May, and",
                                         "who went to the long mole at",
                                         "night, when the wind was low,",
                                         "to see which ones were lit at",
                                         "the quay and which ones among",
                                         "them had gone out because the",
                                         "keepers slept, who had to be",
                                         "there until the morning came, although nobody had told them"};
    std::string shown, expected;
    for (size_t i = 0; i < texts.size(); ++i) {
        shown += Line{72, 640 - 12 * static_cast<double>(i), texts[i]}.Shown();
        expected += (i > 0 ? " " : "") + texts[i];
    }
    // The picture begins at 262, right of the short lines. One paragraph is expected in spite of
    // their ends, and the picture in front of it.
    EXPECT_EQ(Described({shown + Image(262, 586, 164, 22)}), "picture\n" + expected + "\n");
}

// As the letters of a watermark are that some programs draw.
TEST(Blocks, ADrawingBehindTheEndsOfLinesTakesNoWords) {
    // Light grey, drawn before the text and so behind it. Each shape is closed and filled by
    // itself, as the letters of a word would be.
    std::string letters = "0.9 g ";
    for (const int at : {0, 30, 60, 90}) {
        // Moves a point by the same distance to the right and upwards, so the four shapes climb
        // from 200 and 400 to 350 and 540, across the lines.
        const auto point = [&](int x, int y) { return std::to_string(x + at) + ' ' + std::to_string(y + at) + ' '; };
        letters += point(200, 400) + "m " + point(250, 450) + "l " + point(260, 420) + "l h f ";
    }
    const std::string text = ShownLines(TextFrom(640, 22));
    // The same text is expected with and without the drawing, which also says that the drawing is
    // no picture between the blocks.
    EXPECT_EQ(Described({letters + "0 g " + text}), Described({text}));
}

// They are drawn by lines, or as shapes with a ground.
TEST(Blocks, BoxesForLettersStandInOneLine) {
    // The same six boxes in two ways: stroked alone, and as a white shape with a stroke around it.
    // The second has two paths for each box, which must not count twice.
    std::string frames, shapes;
    for (int i = 0; i < 6; ++i) {
        // Each is 18 wide and they begin 27 apart, so there are 9 points between them. They don't
        // touch, and nothing is written in them.
        const std::string box = std::to_string(110 + 27 * i) + " 597 18 15.6 re ";
        frames += box + "S\n";
        shapes += "1 g " + box + "f 0 g " + box + "S\n";
    }
    for (const std::string& boxes : {frames, shapes}) {
        const std::string text = Described({ShownLines({{72, 600, "Code:"}, {72, 560, "The end."}}) + boxes});
        // All six are one picture in the line of their label, not six of them and no table.
        EXPECT_EQ(text, "Code: *\nThe end.\n");
    }
}

// Whatever a picture does to its line or its cell, the page must not grow by it. Each part of this
// test has a place where simply putting the picture into the text would take more height or width
// than the page had.
TEST(Blocks, PicturesMakeTheirPageNoHigher) {
    // Each content is a page of its own, and only the blocks of its first section are looked at.
    const auto blocksOf = [](const std::string& content) { return BlocksOf({content}).sections.at(0).blocks; };
    // One that sticks out of its cell is made to fit.
    std::string table = ShownLines({{80, 585, "Lamp"}, {80, 525, "Chair"}, {280, 585, "20.00"}, {280, 525, "30.00"}});
    // The cells that all of the first parts share: columns at 72, 152, 272 and 352, and two rows
    // of 60 points.
    for (const double x : {72, 152, 272, 352}) table += Rule(x, 480, 1, 120);
    for (const double y : {480, 540, 600}) table += Rule(72, y, 281, 1);
    // The picture is 140 points wide in a cell of 120 and reaches over its right line.
    const std::vector<DocumentBlock> cells = blocksOf(table + Image(160, 545, 140, 50));
    ASSERT_EQ(cells.size(), 1u);
    const ParagraphBlock& cell = std::get<TableBlock>(cells[0]).rows.at(0).cells.at(1).paragraphs.at(0);
    const BlockPiece& inCell = cell.pieces.at(0);
    // It begins 8 points behind the line of the cell, which leaves 112 of the 120. That is 0.8 of
    // its width, so its height goes down from 50 to 40 as well.
    EXPECT_NEAR(inCell.picture.width, 112, 1.5);
    EXPECT_NEAR(inCell.picture.height, 40, 1);
    EXPECT_NEAR(cell.widestWord, inCell.picture.width, 0.1) << "it takes no room from the texts beside it";
    // Below a text there is only the room between them.
    const std::vector<DocumentBlock> below = blocksOf(table + Image(80, 545, 50, 30));
    const ParagraphBlock& belowText = std::get<TableBlock>(below.at(0)).rows.at(0).cells.at(0).paragraphs.at(1);
    // Between the baseline of the word and the edge of the picture there are 10 points, and that
    // much at most may be put between them.
    EXPECT_LT(belowText.before, 585 - 575);
    // Those beside each other are one line, though one of them has a title.
    std::string wide = ShownLines({{80, 585, "Lamp"}, {80, 525, "Chair"}, {160, 525, "To sit on"}, {320, 587, "Lit"}});
    for (const double x : {72, 152, 432}) wide += Rule(x, 480, 1, 120);
    for (const double y : {480, 540, 600}) wide += Rule(72, y, 361, 1);
    // The pictures have different heights and lower edges, 545 and 560, and "Lit" stands above the
    // second one. They still share the heights between 560 and 580.
    const std::vector<DocumentBlock> pair = blocksOf(wide + Image(160, 545, 40, 50) + Image(320, 560, 50, 20));
    const ParagraphBlock& both = std::get<TableBlock>(pair.at(0)).rows.at(0).cells.at(1).paragraphs.back();
    // One tab means two pictures in one line. Below each other they would make the row higher.
    EXPECT_EQ(both.tabs.size(), 1u);

    // Two beside each other stay so.
    const std::string text = ShownLines(TextFrom(640, 3)) + ShownLines(TextFrom(400, 3));
    // Both begin at 550 above, and the second is 20 points longer.
    const std::vector<DocumentBlock> beside = blocksOf(text + Image(72, 450, 50, 100) + Image(370, 430, 50, 120));
    ASSERT_EQ(beside.size(), 3u);
    const auto& pictures = std::get<ParagraphBlock>(beside[1]);
    EXPECT_EQ(TextOf(pictures), "*\t*");
    // Tabs count from the side of the text, so the second picture, at 370, has its stop at 298.
    EXPECT_NEAR(pictures.tabs.at(0).position, 370 - 72, 1);
    // The pieces are the picture, the tab and the other picture. The second one has to reach 20
    // points further down than the first, for their upper edges to be level again.
    EXPECT_NEAR(pictures.pieces[2].picture.below - pictures.pieces[0].picture.below, 20, 0.1);

    // Nor does one move down that has something written above its lower edge.
    const std::vector<Line> labels{{72, 440, "Harbour"}, {72, 428, "today"}, {370, 380, "Lake"}};
    const std::vector<DocumentBlock> apart = blocksOf(ShownLines(TextFrom(640, 3)) + ShownLines(labels) +
                                                      Image(72, 450, 50, 100) + Image(370, 395, 50, 155));
    const auto& hanging = std::get<PictureBlock>(apart.at(1));
    EXPECT_TRUE(hanging.isBeside);
    // The last line of text is at 616 and reaches about 3 points below its baseline, and the
    // picture begins at 550: 63 points further down.
    EXPECT_NEAR(hanging.offset, 616 - 550 - 3, 1);
    EXPECT_FALSE(std::get<PictureBlock>(apart.at(2)).isBeside);

    // Or beside lines of text in a frame
    const std::vector<Line> notes{{80, 540, "Sketch"}, {250, 540, "Ships"}, {250, 520, "come and"}, {250, 500, "go."}};
    std::string frame = Rule(72, 430, 300, 0.5) + Rule(72, 560, 300, 0.5);
    for (const double x : {72.0, 372.0}) frame += Rule(x, 430, 0.5, 130);
    const std::vector<DocumentBlock> framed = blocksOf(ShownLines(notes) + frame + Image(140, 440, 100, 110));
    EXPECT_TRUE(std::ranges::any_of(framed, [](const DocumentBlock& block) {
        const auto* picture = std::get_if<PictureBlock>(&block);
        return picture && picture->isBeside;
    }));

    // The line of one is higher than the others, and not they as well.
    std::vector<Line> lines = TextFrom(640, 3);
    // A full stop, so that the next line begins a paragraph and the last block holds only the two
    // lines that matter here.
    lines.back().text.back() = '.';
    lines.push_back({72, 560, "Whoever wants to know more about this lamp may as well just"});
    lines.push_back({72, 540, "press"});
    // The icon is 16 high and its line lies 20 below the one before, not 12. The paragraph thus
    // has two distances to choose from.
    const std::vector<DocumentBlock> inLine = blocksOf(ShownLines(lines) + Image(108, 538, 16, 16));
    ASSERT_EQ(inLine.size(), 2u);
    // The pitch is that of the other texts. With 20 as the pitch, the first line of the paragraph
    // would move down as well.
    EXPECT_NEAR(std::get<ParagraphBlock>(inLine[1]).pitch, 12, 0.5);
}

// Its numbers say nothing without the lines.
TEST(Blocks, AChartIsAPictureWithItsAxes) {
    // The first line is a text above the chart, the second one a label within it. The chart's
    // frame reaches from 400 to 580.
    std::vector<Line> lines{{72, 640, "The harbour became warmer from year to year."}, {150, 560, "Degrees"}};
    std::string chart = "72 400 360 180 re S\n";
    // Each turn adds a number to both axes: 0 to 40 at 80 from 430 upwards, and the years from
    // 2020 on along 410. In rows and columns as they are, they could be taken for a table.
    for (int i = 0; i < 5; ++i) {
        const std::string height = std::to_string(430 + 20 * i);
        lines.push_back({80, 430.0 + 20 * i, std::to_string(10 * i)});
        lines.push_back({120.0 + 60 * i, 410, std::to_string(2020 + i)});
        // Three of the turns also draw a curve from the height of their number; the curves meet at
        // 170 and go on together.
        if (i < 3) chart += "110 " + height + " m 170 460 l 230 500 l 290 480 l 350 520 l 410 530 l S\n";
    }
    EXPECT_EQ(Described({ShownLines(lines) + chart}), "The harbour became warmer from year to year.\npicture\n");
}

// The drawing begins at 250 and the table ends at 232, and they overlap in height from 520 to 600.
// Neither may push the other down.
TEST(Blocks, PicturesMayStandBesideATable) {
    std::string drawn = "0.5 0 0 rg 300 500 m 380 560 340 580 330 600 c 250 590 l f 0 g ";
    for (const double y : {520, 560, 600}) drawn += Rule(72, y, 160, 0.5);
    for (const double x : {72, 152, 232}) drawn += Rule(x, 520, 0.5, 80);
    std::vector<Line> lines = TextFrom(680, 2);
    // Two rows with a label and a value, in cells that the rules above make 80 points wide.
    lines.insert(lines.end(), {{80, 575, "Height"}, {160, 575, "12 m"}, {80, 535, "Weight"}, {160, 535, "9 kg"}});
    lines.push_back({72, 440, "Below."});
    size_t pictures = 0;
    const DocumentBlocks document = BlocksOf({drawn + "f " + ShownLines(lines)});
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        const auto* picture = std::get_if<PictureBlock>(&block);
        // The place of the picture counts from the edge of the paper: it begins at 600 on a page
        // of 700, so 100 points down. All three conditions have to hold for one block.
        pictures += picture && picture->isBeside && picture->isOnPaper && std::abs(picture->offset - 100) < 3;
    }
    EXPECT_EQ(pictures, 1u);
}

// As in a catalogue. They would hide the texts if these stood beside them in any other way.
TEST(Blocks, PhotosAndTheTextsBesideThemAreATable) {
    // Four photos in two rows and two columns, at 72 and 260 and at 590 and 520, each with three
    // short lines to its right.
    std::string photos;
    std::vector<Line> lines = TextFrom(680, 2);
    for (int i = 0; i < 4; ++i) {
        const double x = i % 2 ? 260 : 72, y = i < 2 ? 590 : 520;
        photos += Image(x, y, 60, 50);
        // The lines are 14 points apart and end above the lower edge of their photo, which is 50
        // high: the last one is at 13. No text goes on below it.
        lines.insert(lines.end(), {{x + 70, y + 41, std::string(1, static_cast<char>('A' + i)) + " lamp", 10, "B"},
                                   {x + 70, y + 27, "It lights the quay."},
                                   {x + 70, y + 13, "12.50"}});
    }
    lines.push_back({72, 480, "Below."});
    const std::string text = Described({photos + ShownLines(lines)});
    const std::string about = " lampIt lights the quay.12.50|";
    // Each photo is a cell and so is its text, which makes four cells in a row. The three lines
    // stay paragraphs of their own and follow each other without a sign.
    EXPECT_EQ(text.substr(text.find('|')),
              "|*|A" + about + "*|B" + about + "\n|*|C" + about + "*|D" + about + "\nBelow.\n");

    // Text that goes on below a photo runs around it.
    std::vector<Line> around = TextFrom(680, 2);
    // The counterexample: four of the five lines stand at 140 beside the photo, and the fifth, 7
    // points below it, goes back to 72. A text like that isn't kept in a cell.
    for (const double y : {600, 520}) {
        for (int i = 0; i < 5; ++i)
            around.push_back({i < 4 ? 140.0 : 72.0, y + 41 - 12 * i, "The lamps light the quay"});
    }
    EXPECT_EQ(Described({Image(72, 600, 60, 50) + Image(72, 520, 60, 50) + ShownLines(around)}).find('|'),
              std::string::npos);
}

TEST(Blocks, TextGoesOnBehindAFigure) {
    // The first page is full down to 80 and its last line has no full stop. On the next page the
    // drawing and its caption come first, and the text goes on below them at 530.
    const char kDrawing[] = "100 600 m 150 680 200 560 250 650 c 300 590 l f\n";
    std::vector<Line> first = TextFrom(620, 46), next = TextFrom(530, 3);
    next.push_back({190, 550, "Figure 1: Lamps", 8});
    next.push_back({72, 482, "The end."});
    // The expected text is put together from the descriptions of its parts: the line break of the
    // first page's text becomes a blank, since the text of the next page belongs to the same
    // paragraph.
    std::string text = Described({ShownLines(first)});
    text.back() = ' ';
    text += Described({ShownLines(TextFrom(530, 3))}) + "picture\nFigure 1: Lamps\nThe end.\n";
    EXPECT_EQ(Described({ShownLines(first), kDrawing + ShownLines(next)}), text);

    // A sentence that ended is followed by the figure.
    first.back().text.back() = '.';
    // The last line of the first page now ends with a full stop. Nothing has to be joined, so the
    // picture may stay where it was, in front of the text of the second page.
    const std::string ended = Described({ShownLines(first), kDrawing + ShownLines(next)});
    EXPECT_LT(ended.find("picture"), ended.rfind("abcd")) << ended;
}

// What stood at the top of a page needs room above it once pages begin elsewhere.
TEST(Blocks, HeadingsKeepTheirRoomWhereverPagesEnd) {
    // The first heading has 42 points above it, between 452 and 410, in the middle of a page. The
    // second one stands at the top of its page, where no room above it can be seen.
    std::vector<Line> first = TextFrom(620, 15), next = TextFrom(600, 10);
    first.push_back({72, 410, "Harbours", 14, "B"});
    for (const Line& line : TextFrom(390, 28)) first.push_back(line);
    // In the same look as the first one, 14 points in bold, and also 20 points above its text.
    next.push_back({72, 620, "Lakes", 14, "B"});
    const DocumentBlocks document = BlocksOf({ShownLines(first), ShownLines(next)});
    std::vector<double> rooms;
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        const auto& text = std::get<ParagraphBlock>(block);
        if (text.kind != ParagraphBlock::Kind::Heading) continue;
        // The first page is full, so the second heading came to its top because no room was left
        // and not because chapters begin pages.
        EXPECT_FALSE(text.startsPage);
        rooms.push_back(text.before);
    }
    ASSERT_EQ(rooms.size(), 2u);
    EXPECT_GT(rooms[0], 10);
    // The second one gets the room of the first, so that it looks right when the text above it
    // ends elsewhere.
    EXPECT_EQ(rooms[1], rooms[0]);
}

// As in dictionaries, where they are short and begin with small letters.
TEST(Blocks, ParagraphsBeginWhereThoseAroundThemDo) {
    // An entry begins at 96 and goes on at 72, a paragraph whose first line is set in. Its second
    // line is nearly full, and the third begins with "2.", which is no number of a list here.
    const char* const kNames[] = {"array", "binary", "cell", "dial"};
    std::vector<Line> lines;
    std::string expected;
    // Each line goes 12 points below the last, by the number of lines so far. The expected text
    // grows with it: a line at 72 goes on behind a blank, one at 96 begins a block.
    const auto add = [&](double x, const std::string& text) {
        lines.push_back({x, 650 - 12 * static_cast<double>(lines.size()), text});
        expected += (x > 72 ? "" : " ") + text;
    };
    for (const char* name : kNames) {
        add(96, std::string(name) + " is explained here with as many words as it takes");
        add(72, "until they have gone on for one further line and then end at");
        add(72, "2. this.");
        expected += '\n';
    }
    // This one is as far from both sides.
    add(96, "engine has a line that ends, and ends as it pleases.");
    // The last two entries have one line each, so nothing at 72 shows that they are set in; the
    // entries above them do.
    expected += '\n';
    add(96, "extension has one.");
    expected += '\n';
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    std::string found;
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        found += Describe(block);
        const auto& text = std::get<ParagraphBlock>(block);
        // All blocks have to begin at the side and be set in by 24 points, also those with one
        // line, which could as well be said to begin at 24.
        EXPECT_EQ(text.start, 0);
        EXPECT_NEAR(text.indent, 24, 0.5);
    }
    EXPECT_EQ(found, expected);
}

// A long entry goes on in a second line, where its dots are. A short line is the title of the next ones.
TEST(Blocks, ListsOfContentsHaveTitlesAndLongEntries) {
    // "Pictures" has neither dots nor a number and must not be drawn into the entry below it. The
    // fourth line has none either, but it is full, and so it goes on in the fifth.
    EXPECT_EQ(Described({ShownLines({{72, 640, "Harbours of the north ................................. 4"},
                                     {72, 628, "Pictures"},
                                     {72, 616, "Lamps by night ........................................ 5"},
                                     {72, 604, "Boats of the old fishermen who have left the harbour and"},
                                     {72, 592, "never came back ....................................... 6"}})}),
              "Harbours of the north\t4\nPictures\nLamps by night\t5\n"
              "Boats of the old fishermen who have left the harbour and never came back\t6\n");
}

// Such entries have no dots, and those of an index may have many numbers.
TEST(Blocks, EntriesMayFillTheirLines) {
    // The second entry leaves no room for dots, and nothing but a blank stands in front of its 15.
    // It remains an entry of its own, and the number isn't moved to a tab.
    EXPECT_EQ(Described({ShownLines({{72, 640, "Harbours of the north ................................ 14"},
                                     {72, 628, "Pictures of the old fishermen who have left their town 15"},
                                     {72, 616, "Lamps by night ....................................... 16"}})}),
              "Harbours of the north\t14\nPictures of the old fishermen who have left their town 15\n"
              "Lamps by night\t16\n");
    // The second entry ends with a comma behind 17, so the numbers in the next line are still its
    // own. That line has no title and no dots that could make it an entry.
    EXPECT_EQ(Described({ShownLines({{72, 640, "Harbours ............. 14"},
                                     {72, 628, "Lakes ........... 14, 17,"},
                                     {72, 616, "19, 20"},
                                     {72, 604, "Libraries ............ 16"}})}),
              "Harbours\t14\nLakes\t14, 17, 19, 20\nLibraries\t16\n");
}

// The program has 16 lines of 8 points, more letters than the two lines in Helvetica. Counted by
// letters alone, the usual size would be 8.
TEST(Blocks, LongProgramsLeaveTheTextItsSize) {
    std::vector<Line> lines{{72, 650, "This text tells what the program below does, and where it ends.", 11, "H"},
                            {72, 620, "It is short.", 11, "H"}};
    for (int i = 0; i < 16; ++i) lines.push_back({72, 590.0 - 10 * i, "call(one, two);", 8});
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    // The size of the text and not of the program. Measured by 8 points, the two lines would look
    // large, as headings are.
    EXPECT_EQ(document.body.size, 11);
    EXPECT_EQ(Describe(document.sections.at(0).blocks.at(1)), "It is short.\n");
}

// It had some room above it, and none was left for both on the page before.
TEST(Blocks, WhatWentOverToANewPageDoesSoAgain) {
    // Short lines, of which one has more room above it
    const auto linesOf = [](int count, int lowered, double room, const char* text) {
        std::vector<Line> lines;
        for (int i = 0; i < count; ++i)
            lines.push_back({72, 640 - 12 * i - (i < lowered ? 0 : room), i == lowered ? text : "Lake.", 10,
                             i == lowered && room > 6 ? "B" : "F"});
        return lines;
    };
    // The third page begins with "Purpose:" in bold and has two more lines. With 0 as the number
    // of the lowered line, the text is the first one.
    std::vector<Line> last = linesOf(3, 0, 0, "Purpose:");
    last[0].font = "B";
    // The first page shows the heading with 12 points above it, so its usual room is known. The
    // second page ends at 106, where that room, the heading and a line below it no longer fit.
    const DocumentBlocks document = BlocksOf(
        {ShownLines(linesOf(46, 20, 12, "Purpose:")), ShownLines(linesOf(45, 20, 6, "Lake.")), ShownLines(last)});
    const DocumentSection& section = document.sections.at(0);
    const auto& text = std::get<ParagraphBlock>(section.blocks.end()[-3]);
    ASSERT_EQ(TextOf(text), "Purpose:");
    // No page break is written. The heading goes over by itself, since it keeps the next line with
    // it and needs more height than is left.
    EXPECT_FALSE(text.startsPage);
    EXPECT_TRUE(text.keepsNext);
    // The lowest line of the second page: 44 steps of 12 and the 6 points of its lowered part
    // below 640 give 106, and letters reach about 3 points below their baseline.
    const double end = 640 - 12 * 44 - 6, descent = 3;
    // What is needed for the heading with its room and for one line after it has to be more than
    // what remains above the lower margin. Otherwise it would stay on the second page.
    EXPECT_GT(text.before + 2 * text.pitch, end - descent - section.bottom);
}

// The paragraph between the first two items doesn't end the list, as 2 is the number after 1. The
// 4 isn't the one after 2, so it stays text.
TEST(Blocks, NumbersThatCountOnAreThoseOfAList) {
    const DocumentBlocks document = BlocksOf({ShownLines({{72, 600, "1. Open the lid."},
                                                          {72, 570, "There is a lamp in it, which is on."},
                                                          {72, 540, "2. Close the lid."},
                                                          {72, 510, "4. Is not the next one."},
                                                          {72, 480, "It may have been torn out of another text."}})});
    std::string found;
    for (const DocumentBlock& block : document.sections.at(0).blocks) found += Describe(block);
    EXPECT_EQ(found,
              "1. Open the lid.\nThere is a lamp in it, which is on.\n2. Close the lid.\n4. Is not the next one.\n"
              "It may have been torn out of another text.\n");
    // The description looks the same either way, "2. Close the lid.", so the marks are checked
    // themselves: an item has its number as a mark, a plain paragraph has it in its text.
    EXPECT_EQ(std::get<ParagraphBlock>(document.sections[0].blocks[2]).mark, u"2.");
    EXPECT_EQ(std::get<ParagraphBlock>(document.sections[0].blocks[3]).mark, u"");
}

TEST(Blocks, LinesKeepTheirDistances) {
    // Gives the paragraphs of a single page. A table or a picture among them would make std::get
    // throw, so these pages must hold text only.
    const auto blocksOf = [](std::vector<Line> lines) {
        std::vector<ParagraphBlock> texts;
        const DocumentBlocks document = BlocksOf({ShownLines(lines)});
        for (const DocumentBlock& block : document.sections.at(0).blocks)
            texts.push_back(std::get<ParagraphBlock>(block));
        return texts;
    };
    // Between texts of one size, whatever stands there
    std::vector<Line> lines = TextFrom(600, 3);
    // Larger letters between two texts of 10 points. The lines above it end at 576, those below
    // begin at 510.
    lines.push_back({72, 546, "Harbours", 20, "B"});
    for (const Line& line : TextFrom(510, 3)) lines.push_back(line);
    const std::vector<ParagraphBlock> texts = blocksOf(lines);
    ASSERT_EQ(texts.size(), 3u);
    // The distance between the two texts is 66 points. How it is shared between the heading and
    // the text below doesn't matter, as long as pitch and room of both add up to it.
    EXPECT_NEAR(texts[1].before + texts[1].pitch + texts[2].before + texts[2].pitch, 576 - 510, 0.1);
    EXPECT_FALSE(texts[2].isPitchExact);

    // To a hair: on a page of single lines it would add up to another one.
    lines.clear();
    // Twelve short lines, each a paragraph by its full stop. An error of 0.02 in each grows to
    // less than a point on a page of 40 lines.
    for (int i = 0; i < 12; ++i) lines.push_back({72, 600 - 13.6 * i, "Lake " + std::to_string(i) + "."});
    for (const ParagraphBlock& text : blocksOf(lines)) EXPECT_NEAR(text.pitch, 13.6, 0.02);

    // Closer than the font asks for
    lines = TextFrom(600, 4);
    // The lines are 9.5 points apart in letters of 10, which is less than a font asks for. The
    // pitch then has to be exact, or the lines would be set further apart.
    for (size_t i = 0; i < lines.size(); ++i) lines[i].y = 600 - 9.5 * static_cast<double>(i);
    const std::vector<ParagraphBlock> tight = blocksOf(lines);
    ASSERT_EQ(tight.size(), 1u);
    EXPECT_TRUE(tight[0].isPitchExact);
    EXPECT_NEAR(tight[0].pitch, 9.5, 0.01);
}

TEST(Blocks, LinesThatCrossOnATitlePageAreNoTable) {
    // The level line goes under the title and the upright one, 540 points long, down the page.
    // They cross at 90 and 600, but no quarter has texts that belong to those of another.
    const std::string cross = Rule(72, 600, 360, 1) + Rule(90, 100, 1, 540);
    const Line title{100, 606, "Harbours"}, name{300, 200, "by a resident"};
    EXPECT_EQ(Described({ShownLines({title, name}) + cross}), "Harbours\nby a resident\n");
    // For and against
    const std::string arguments = ShownLines({{100, 606, "For"}, {300, 606, "Against"}, {100, 580, "It is near."}});
    // The same cross with a text at both sides of the upright line, in one height above the level
    // one. These are the headings of two columns, so a table is expected.
    const std::string table = Described({arguments + Rule(72, 600, 360, 1) + Rule(250, 500, 1, 120)});
    EXPECT_TRUE(table.starts_with("|For|Against|\n")) << table;
}

// Its address stands where other pages have their margin.
TEST(Blocks, ATitlePageStaysOnePage) {
    // Three short texts far from each other, the last of them at 76. The lines of the other pages
    // end at 100, so it lies below where their text ends.
    const std::vector<std::string> title{ShownLines({{72, 640, "Harbours"}, {72, 400, "2026"}, {72, 76, "Quay 1"}})};
    std::vector<std::string> pages = title;
    // Twelve pages of 26 and 20 lines follow, from 640 without a gap to 100. They settle the
    // margins of the section.
    pages.resize(13, ShownLines(TextFrom(640, 26)) + ShownLines(TextFrom(328, 20)));
    const DocumentBlocks document = BlocksOf(pages);
    const DocumentSection& section = document.sections.at(0);
    double height = 0;
    for (size_t i = 0; i < 3; ++i) {
        const auto& text = std::get<ParagraphBlock>(section.blocks.at(i));
        // Adds up what the three paragraphs take, from the start of the text to the last baseline
        // and a little more.
        height += text.before + text.pitch;
    }
    // The address isn't allowed to lower the margin for all pages. Instead the title page has to
    // fit into the height that the section leaves, and still be nearly as high as it was: from 640
    // to 76 are 564 points.
    EXPECT_GT(section.bottom, 70);
    EXPECT_LT(height, section.height - section.top - section.bottom);
    EXPECT_GT(height, 500);
    EXPECT_EQ(TextOf(std::get<ParagraphBlock>(section.blocks.at(2))), "Quay 1");
}

// However far down it goes.
TEST(Blocks, NothingFollowsOnTheSamePageAsACover) {
    // The cover goes down to 100, as the full pages do. By its height alone it looks full, and the
    // text behind it could go on without a break.
    std::vector<std::string> pages(6, ShownLines(TextFrom(640, 26)) + ShownLines(TextFrom(328, 20)));
    pages[0] = ShownLines({{72, 640, "Harbours"}, {72, 400, "Bristol"}, {72, 100, "2026"}});
    const DocumentBlocks document = BlocksOf(pages);
    // The fourth paragraph is the first one behind the cover's three.
    EXPECT_TRUE(std::get<ParagraphBlock>(document.sections.at(0).blocks.at(3)).startsPage);
}

// Whatever room the chapter before has left.
TEST(Blocks, ChaptersBeginPages) {
    // Four chapters of one page each, and each page is full, so there is no page with room left
    // that would show that a chapter was ended on purpose.
    const std::vector<std::string> titles{"Harbours", "Lakes", "Rivers", "Springs"};
    std::vector<std::string> pages;
    for (const std::string& title : titles) {
        std::vector<Line> text = TextFrom(620, 26);
        // Goes on from 320, the last height of the 26 lines above, with 308 and ends at 80.
        std::ranges::copy(TextFrom(308, 20), std::back_inserter(text));
        // One page is a line shorter, which is the only hint at room left in front of a title.
        if (title == "Lakes") text.pop_back();
        text.insert(text.begin(), Line{72, 644, title, 14});
        pages.push_back(ShownLines(text));
    }
    const DocumentBlocks document = BlocksOf(pages);
    std::vector<std::string> found;
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        const auto& text = std::get<ParagraphBlock>(block);
        if (text.startsPage) found.push_back(TextOf(text));
    }
    // All titles but the first, which begins the document and needs no break.
    EXPECT_EQ(found, std::vector<std::string>(titles.begin() + 1, titles.end()));
}

// The first page has no head and its text begins at 660. On the others the head stands at 670 and
// the text begins at 600, so the first page isn't to be lowered for their sake.
TEST(Blocks, HeadsKeepTheTextAsFarAwayAsTheyDid) {
    std::vector<std::string> pages{ShownLines(TextFrom(660, 26))};
    for (int i = 2; i < 6; ++i) {
        const std::string head = Line{72, 670, "Yearbook of the Harbour"}.Shown();
        pages.push_back(head + ShownLines(TextFrom(600, 26)) + Line{250, 30, std::to_string(i)}.Shown());
    }
    const DocumentBlocks document = BlocksOf(pages);
    const DocumentSection& section = document.sections.at(0);
    ASSERT_TRUE(section.heads && section.heads->isFirstOther);
    // Where the text of the first page begins, and how much lower that of the others does
    EXPECT_NEAR(section.top, 700 - 660 - 9, 1.5);
    const RunningText& usual = section.heads->usual;
    // What pushes the text down on the other pages is the head itself: its distance from the edge,
    // its line and the room below it have to end 60 points below the margin, as 600 lies 60 below
    // 660.
    EXPECT_NEAR(section.heads->headTop + usual.head.at(0).before + usual.head[0].pitch + usual.belowHead,
                section.top + 60, 0.1);
    // Without a head on the first page there is nothing to keep away, and room below it would
    // lower the text.
    EXPECT_EQ(section.heads->onFirst.belowHead, 0);
}

// Two lines hardly tell whether they are justified: the long texts around them do.
TEST(Blocks, ShortTextsAreSetAsTheLongOnes) {
    constexpr double kWidth = 60;  // letters
    // Widens the blanks until a line is 60 letters wide. The first one has 55 letters and 9
    // blanks: 30 points are shared out, 3.3 to each. The setting is taken back behind the line, or
    // the next one would be stretched as well.
    const auto stretched = [](const Line& line) {
        const auto blanks = static_cast<double>(std::ranges::count(line.text, ' '));
        const double room = 6 * (kWidth - static_cast<double>(line.text.size())) / blanks;
        return std::to_string(room) + " Tw " + line.Shown() + "0 Tw ";
    };
    const std::vector<Line> text{{72, 600, "The committee met in the library to hear what residents"},
                                 {72, 588, "want. Nobody came, so that it closed after not more than one"},
                                 {72, 576, "hour. On Saturday it has counted all lamps of the harbour"},
                                 {72, 564, "instead, and found that three of them are missing."}};
    // The same two lines are tested in both pages, the first of them stretched. By themselves they
    // could be justified or just happen to be as long.
    const Line first{72, 540, "Whoever has seen one of them tells the harbour's master,"}, last{72, 528, "or us."};
    for (const bool areEven : {false, true}) {
        std::string page;
        // Stretches the lines of the long text except for the last, which is found by its address.
        // When they are even, that text is justified, and otherwise it isn't.
        for (const Line& line : text) page += areEven && &line != &text.back() ? stretched(line) : line.Shown();
        const DocumentBlocks document = BlocksOf({page + stretched(first) + last.Shown()});
        ASSERT_EQ(document.sections.at(0).blocks.size(), 2U);
        for (const DocumentBlock& block : document.sections[0].blocks)
            EXPECT_EQ(std::get<ParagraphBlock>(block).align,
                      areEven ? ParagraphBlock::Align::Justify : ParagraphBlock::Align::Start);
    }
}

// Each line of a text is as long as it was, in whatever font.
TEST(Blocks, LettersKeepTheirDistances) {
    // The settings are put in front of the first line and stay in force for the whole page, so all
    // lines have them.
    const auto spacingOf = [](const std::string& settings) {
        const DocumentBlocks document = BlocksOf({settings + ShownLines(TextFrom(600, 3))});
        return document.body.spacing;
    };
    EXPECT_EQ(spacingOf(""), 0);
    // The distance is what remains when the letters have the widths of their font. A bound of 0.06
    // on 59 letters keeps a line within 4 points of its length.
    EXPECT_NEAR(spacingOf("0.3 Tc "), 0.3, 0.06);
    EXPECT_NEAR(spacingOf("-0.2 Tc "), -0.2, 0.06);
    // Here the letters themselves are half as wide again. That isn't room between them, so no
    // spacing may be made of it.
    EXPECT_EQ(spacingOf("150 Tz "), 0);  // stretched letters

    // Far apart, they are told from those of a wider font by the narrow ones.
    const std::string apart =
        "1.5 Tc " + Line{72, 600, "Willi summons little women with million commas till", 10, "H"}.Shown();
    // One line in Helvetica, with many narrow and some wide letters. Extra room is the same behind
    // each of them, while a wider font would widen an m more than an l.
    EXPECT_NEAR(BlocksOf({apart}).body.spacing, 1.5, 0.2);

    // A title has no others to tell it by.
    for (const auto& [settings, spacing] : {std::pair{"", 0.0}, {"4 Tc ", 4.0}, {"150 Tz ", 0.0}}) {
        // The settings hold for the title alone, and behind it both are set back to their usual
        // values for the text. The text can't tell anything about the title, which has another
        // size and font.
        const DocumentBlocks document = BlocksOf(
            {settings + Line{72, 640, "Statutes", 20, "B"}.Shown() + "0 Tc 100 Tz " + ShownLines(TextFrom(600, 3))});
        const auto& title = std::get<ParagraphBlock>(document.sections.at(0).blocks.at(0));
        EXPECT_NEAR(title.pieces.at(0).look.spacing, spacing, 0.05) << settings;
    }
}

// Also when the letters are others than ours. Some typewriter fonts are an eighth narrower, and blanks are as wide as
// their font likes: word processors space them like letters.
TEST(Blocks, LinesStayAsLongInOurLetters) {
    constexpr double kSize = 10, kOurs = 0.6 * kSize;
    // The sheet is filled by hand, so that letters can have widths that no font of the test
    // documents has. Each letter is `advance` wide and each blank `blank`, whatever their font
    // says.
    const auto spacingOf = [](const std::u16string& text, double advance, double blank) {
        PageSheet sheet;
        sheet.page = 1;
        sheet.width = 595;
        sheet.height = 842;
        sheet.looks.push_back({.font = u"Courier New", .size = kSize});
        sheet.lookStarts.push_back({0, 0});
        // The width of one word. Forty of them are put in four lines of ten.
        const double width = static_cast<double>(text.size()) * advance;
        for (int i = 0; i < 40; ++i) {
            SheetWord word;
            word.start = static_cast<uint32_t>(sheet.text.size());
            sheet.text += text;
            word.end = static_cast<uint32_t>(sheet.text.size());
            // The remainder is the place in the line and the quotient the number of the line,
            // which is why the division below is one of whole numbers: word 23 is the fourth in
            // the third line.
            word.left = static_cast<float>(72 + i % 10 * (width + blank));
            word.right = static_cast<float>(word.left + width);
            word.y = static_cast<float>(100 + i / 10 * 12);
            word.size = static_cast<float>(kSize);
            // The first word of a line has none in front of it, so its count of blanks and their
            // width are 0 as well.
            word.followsBlank = i % 10 > 0;
            word.blanks = word.followsBlank;
            word.blankWidth = static_cast<float>(word.followsBlank ? blank : 0);
            sheet.words.push_back(word);
        }
        return ArrangeSheets({sheet}).body.spacing;
    };
    // Letters and blanks are both 5.25 wide, and Courier has 6, so 0.75 has to be taken from each
    // to keep the line as long as it was.
    EXPECT_NEAR(spacingOf(u"lamp", 5.25, 5.25), 5.25 - kOurs, 0.13);
    // Letters are wider than ours and blanks narrower. A word of five letters and its blank take 5
    // * 6.4 + 5 = 37 points, which is 6.17 for each of six signs, so 0.17 is added to all of them.
    EXPECT_NEAR(spacingOf(u"lamps", 6.4, 5), (5 * 6.4 + 5) / 6 - kOurs, 0.06);
}

// Also where the widest line of the text reaches a little further.
TEST(Blocks, ALineAtTheEndIsNoneThatBeginsThere) {
    // The first line has 66 letters and ends at 468. It is the only one that long.
    const std::string wide = "The quay has nine lamps, and the master counts them each night, as";
    const double right = 72 + 6 * static_cast<double>(wide.size());
    // "Plaintiff" ends half a point before the end of the widest line, and begins at 413.5. Its
    // line is empty in front of it, so it is a line set to the right and no note in the margin.
    const DocumentBlocks document = BlocksOf({ShownLines({{72, 600, wide},
                                                          {72, 588, "he always did."},
                                                          {right - 6 * 9 - 0.5, 576, "Plaintiff"},
                                                          {72, 564, "and the others."}})});
    std::string found;
    for (const DocumentBlock& block : document.sections.at(0).blocks) found += Describe(block);
    EXPECT_EQ(found, wide + " he always did.\nPlaintiff\nand the others.\n");
}

// Their blanks are wide, and some last words begin at the same place by chance.
TEST(Blocks, TheLastWordsOfJustifiedLinesAreNoNotes) {
    // Most lines have 52 letters and end at 384. The sixth and the tenth reach further and have
    // their words far apart.
    std::vector<Line> lines;
    for (int row = 0; row < 12; ++row) {
        const double y = 640 - 12 * row;
        const std::string letter(1, static_cast<char>('a' + row));
        if (row == 5 || row == 9) {
            // Ten words that begin 39 points apart, five letters each but for the last: 30 points
            // and a gap of 9. The last one, "an", begins at 423 in both lines, beyond the end of
            // the others, as notes beside a text would.
            for (int i = 0; i < 10; ++i) lines.push_back({72.0 + 39 * i, y, i < 9 ? letter + "even" : "an"});
        } else {
            std::string text;
            while (text.size() < 52) text += letter + "bcd ";
            lines.push_back({72, y, text.substr(0, 52)});
        }
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    for (const DocumentBlock& block : document.sections.at(0).blocks)
        EXPECT_FALSE(std::get<ParagraphBlock>(block).margin) << Describe(block);
}

TEST(Blocks, TwoLinesOfATitleAreSetToTheRight) {
    // The wide line settles where the text ends, at 468. The title has 24 points, 14.4 for each
    // letter, so its lines are nearly as wide as the text with few letters.
    const std::string wide = "The quay has nine lamps, and the master counts them each night, as", rest = "Coast Ports";
    const double right = 72 + 6 * static_cast<double>(wide.size());
    // Begins a line so that it ends at 468. The 23 letters of the shorter title are 331.2 wide and
    // begin at 136.8.
    const auto shown = [&](double y, const std::string& text) {
        return Line{right - 14.4 * static_cast<double>(text.size()), y, text, 24, "B"};
    };
    // The second one is as wide as the text.
    for (const std::string title : {"The Lamps and Lights of", "The Lamps and Lights of Our"}) {
        const DocumentBlocks document = BlocksOf({ShownLines({shown(640, title), shown(612, rest), {72, 580, wide}})});
        const auto& block = std::get<ParagraphBlock>(document.sections.at(0).blocks.at(0));
        EXPECT_EQ(Describe(block), "H1 " + title + " " + rest + "\n");
        // The longer title has 27 letters, 388.8 of 396 points, and begins almost at the side.
        // That line fits any way of setting; the second one, which begins far in, shows that both
        // end at the right.
        EXPECT_EQ(block.align, ParagraphBlock::Align::End) << title;
    }
}

// Wherever that is
TEST(Blocks, LinesThatAllEndAtOnePlaceAreSetToTheRight) {
    std::vector<Line> lines;
    // Each text ends at 220, about the middle of the page and far from the side of the section.
    const auto add = [&](double y, const std::string& text) {
        lines.push_back({220 - 6 * static_cast<double>(text.size()), y, text});
    };
    // Three pairs of lines, 12 points within a pair and 28 between them. The second line of each
    // is shorter and begins further in.
    for (int i = 0; i < 3; ++i) {
        add(640 - 40 * i, "Skills with ropes and");
        add(628 - 40 * i, "languages");
    }
    add(500, "Licence");
    // The second page has full lines, which give the section its width, so the texts at 220 have
    // to keep a distance from its end.
    const DocumentBlocks document = BlocksOf({ShownLines(lines), ShownLines(TextFrom(640, 12))});
    for (size_t i = 0; i < 4; ++i) {
        const auto& text = std::get<ParagraphBlock>(document.sections.at(0).blocks.at(i));
        EXPECT_EQ(TextOf(text), i < 3 ? "Skills with ropes and languages" : "Licence");
        EXPECT_EQ(text.align, ParagraphBlock::Align::End);
        // Width and both ends give back the 220 at which the lines ended on paper.
        EXPECT_NEAR(document.sections[0].width - document.sections[0].end - text.end, 220, 0.5);
    }
}

TEST(Blocks, BlanksBehindASentenceStay) {
    // In the first case three gaps have two blanks: behind the full stop and the colon they stay,
    // and between "No" and "light" one is left. Four blanks stay behind a sentence, but become a
    // tab behind a short label or between columns of words.
    const char* const kCases[][2] = {
        {"A lamp.  No  light:  night.", "A lamp.  No light:  night.\n"},
        {"It is a lamp.    It has \\(so they say.\\)  no light.",
         "It is a lamp.    It has (so they say.)  no light.\n"},
        {"D5.    The lamps have no light at all.", "D5.\tThe lamps have no light at all.\n"},
        {"The lamps    Light \\(min.\\)    Oil", "The lamps\tLight (min.)\tOil\n"},
    };
    // In Helvetica, since in Courier blanks may be there to put words below each other.
    for (const auto& [shown, text] : kCases) EXPECT_EQ(Described({Line{72, 600, shown, 10, "H"}.Shown()}), text);
}

// A full line may stand above a short one in bold letters. The last words of a sentence may be bold, too.
TEST(Blocks, ABoldLineByItselfIsNotTheEndOfTheTextAboveIt) {
    // Everything but the bold line is the same in both cases, so the difference comes from its
    // words: a heading in capitals or the end of a sentence.
    const auto found = [](const std::string& bold) {
        std::vector<Line> lines = TextFrom(660, 6);
        const size_t full = lines[0].text.size();
        // Filled with x to be as long as the lines above: 29 letters, then 59 - 32 = 27 of them,
        // then " if". The line has no room left and no full stop, so that the next one could well
        // go on.
        lines.push_back({72, 588, "The lamps are lit each night " + std::string(full - 32, 'x') + " if"});
        lines.push_back({72, 576, bold, 10, "B"});
        lines.push_back({90, 564, "How many lamps there may be."});
        const std::string text = Described({ShownLines(lines)});
        // Cuts behind " if". What comes first is then either a line break, when the bold line
        // stands alone, or a blank, when it goes on.
        return text.substr(text.find(" if") + 3);
    };
    EXPECT_EQ(found("LAMPLIMIT <number>"), "\nH1 LAMPLIMIT <number>\nHow many lamps there may be.\n");
    EXPECT_EQ(found("Hugo comes."), " Hugo comes.\nHow many lamps there may be.\n");
}

// In typewriter text blanks put words below each other. It is neither a table nor two columns.
TEST(Blocks, WordsStayWhereTypedBlanksPutThem) {
    // Each line is one text with its blanks in it, not words that were placed one by one. In
    // letters of one width the blanks put the second and third column in the same place in all
    // rows.
    const std::vector<std::string> lines{
        "Place       Lamps   Keeper",
        "Quay            9   Hugo",
        "Long mole      12   Anna",
        "int lamps;            // those that are lit at night",
        "int keepers;          // who count them in the morning",
        "string place;         // where the next ones will stand",
        "double height;        // above the water at high tide",
        "bool isLit;           // unless the moon is seen there",
        "bool isKnown;         // to the masters of most ships",
    };
    std::string shown, expected;
    for (size_t i = 0; i < lines.size(); ++i) {
        shown += Line{72, 600 - 12 * static_cast<double>(i), lines[i]}.Shown();
        // Every line comes back as it was, with all its blanks: neither cells nor tabs, and no
        // line joined to the next.
        expected += lines[i] + '\n';
    }
    EXPECT_EQ(Described({shown}), expected);
}

// Chinese has no blanks: its lines end where the next sign has no room, and a comma behind the last one stands in the
// margin.
TEST(Blocks, LinesOfIdeographsHoldAsManyAsTheyDid) {
    // Each sign takes 9 points and 0.75 of room, 9.75 in all. The sheet is filled by hand with a
    // line as a single word, since there are no blanks.
    constexpr double kSpacing = 0.75, kSize = 9, kSide = 90;
    PageSheet sheet;
    sheet.page = 1;
    sheet.width = 595;
    sheet.height = 842;
    sheet.looks.push_back({.font = u"SimSun", .size = kSize});
    sheet.lookStarts.push_back({0, 0});
    for (int i = 0; i < 12; ++i) {
        // Three paragraphs of four lines: the last line of each has 12 signs, the second 43, and
        // the others 42. The 43rd is a comma that hangs beyond the side.
        const bool isLast = i % 4 == 3, hangs = i % 4 == 1;
        const size_t count = isLast ? 12 : hangs ? 43 : 42;
        SheetWord word;
        word.start = static_cast<uint32_t>(sheet.text.size());
        // One sign is repeated through the line, another one for each line. The last sign is the
        // comma where it hangs or ends the paragraph, and an ideograph otherwise.
        sheet.text.append(count - 1, static_cast<char16_t>(0x4E00 + i))
            .append(1, hangs || isLast ? u'\uFF0C' : u'\u4E8C');
        word.end = static_cast<uint32_t>(sheet.text.size());
        word.left = static_cast<float>(kSide);
        // The room behind the last sign isn't part of the line: 42 signs are 42 * 9.75 - 0.75 =
        // 408.75 points wide.
        word.right = static_cast<float>(kSide + static_cast<double>(count) * (kSize + kSpacing) - kSpacing);
        word.y = static_cast<float>(100 + 15 * i);
        word.size = static_cast<float>(kSize);
        sheet.words.push_back(word);
    }
    const DocumentBlocks document = ArrangeSheets({sheet});
    EXPECT_NEAR(document.body.spacing, kSpacing, 0.03);
    const DocumentSection& section = document.sections.at(0);
    const double width = section.width - section.start - section.end;
    // The text has to be wider than 42 signs, or the full lines would lose their last one, and
    // narrower than the 418.5 points of 43, or the next sign would move up. The lines with the
    // comma don't count for this width.
    EXPECT_GT(width, 42 * (kSize + kSpacing) - kSpacing);
    EXPECT_LT(width, 43 * (kSize + kSpacing) - kSpacing);
}

// It isn't one that anybody has typed, and a word processor leaves it again.
TEST(Blocks, TheRoomBesideIdeographsIsNoBlank) {
    // Numbers and ideographs by turns, each 10 points wide and `room` times the size apart. The
    // sheet says for all but the first that a blank is in front of them, as the gap looks like
    // one.
    const auto textWith = [](double room) {
        PageSheet sheet;
        sheet.page = 1;
        sheet.width = 595;
        sheet.height = 842;
        sheet.looks.push_back({.font = u"SimSun", .size = 10});
        sheet.lookStarts.push_back({0, 0});
        float left = 90;
        for (const std::u16string_view text : {u"2007", u"\u5E74", u"11", u"\u6708"}) {
            SheetWord& word = sheet.words.emplace_back();
            word.start = static_cast<uint32_t>(sheet.text.size());
            sheet.text += text;
            word.end = static_cast<uint32_t>(sheet.text.size());
            word.left = left;
            word.right = left + 10;
            word.y = 100;
            word.size = 10;
            word.followsBlank = word.start > 0;
            left = word.right + static_cast<float>(10 * room);
        }
        return TextOf(std::get<ParagraphBlock>(ArrangeSheets({sheet}).sections.at(0).blocks.at(0)));
    };
    // With 2 points between them the gap is only the room that is set beside ideographs, and with
    // 3 points it is a blank. What tells them apart lies between a fifth and three tenths of the
    // size.
    EXPECT_EQ(textWith(0.2), "2007\u5E7411\u6708");
    EXPECT_EQ(textWith(0.3), "2007 \u5E74 11 \u6708");
}

TEST(Blocks, EmptyPagesAndLinesAtTheTopOfPagesStay) {
    // Writes a word for each paragraph: "line" for one without pieces, "text" for others, and
    // "page" in front of those that begin one.
    const auto textsOf = [](const std::vector<std::string>& pages) {
        std::string text;
        const DocumentBlocks document = BlocksOf(pages);
        for (const DocumentBlock& block : document.sections.at(0).blocks) {
            const auto& paragraph = std::get<ParagraphBlock>(block);
            text +=
                std::string(paragraph.startsPage ? "page, " : "") + (paragraph.pieces.empty() ? "line, " : "text, ");
        }
        return text;
    };
    // Lines from 640 down to 100, and one more at 88 below ends with a full stop, so that the page
    // is full and its text has ended.
    const std::string full = ShownLines(TextFrom(640, 26)) + ShownLines(TextFrom(328, 20));
    const std::string first = full + Line{72, 88, "Harbours."}.Shown();
    // The empty second page is kept as an empty line that begins a page, and the text behind it
    // begins the third one.
    EXPECT_EQ(textsOf({first, "", Line{72, 640, "Lakes."}.Shown()}), "text, page, line, page, text, ");
    // The second page begins at 616, 24 points lower than the first. That room is kept as an empty
    // line, without a page break, since the first page was full.
    EXPECT_EQ(textsOf({first, ShownLines(TextFrom(616, 4))}), "text, line, text, ");
    EXPECT_EQ(textsOf({""}), "line, ");  // empty paper keeps its size
}

// All eight lines look like one text, 12 points apart and of one length. Where its blocks begin
// can be known from the tags alone.
TEST(Blocks, TagsTellParagraphsAndHeadings) {
    const std::vector<Line> lines = TextFrom(660, 8);
    std::string content;
    for (size_t i = 0; i < lines.size(); ++i) {
        if (i == 0 || i == 1 || i == 4)
            content += (i ? "EMC " : "") + ("/X <</MCID " + std::to_string(i == 4 ? 2 : i)) + ">> BDC\n";
        content += lines[i].Shown();
    }
    content += "EMC /Figure <</MCID 3>> BDC 100 100 m 150 220 200 50 250 150 c 300 90 l f EMC\n";
    // Joins the lines from `first` up to `end`, which isn't included, as Described would write
    // them: blanks between the lines and a line break at the end.
    const auto text = [&](size_t first, size_t end) {
        std::string joined;
        for (size_t i = first; i < end; ++i) joined += lines[i].text + (i + 1 < end ? " " : "\n");
        return joined;
    };
    // The places in this list are the numbers of the marks. "Chapter" is no standard role and is
    // mapped to H2 by DocumentOf, and the drawing is the fourth element.
    const std::vector<std::string> roles{"Chapter", "P", "P", "Figure"};
    EXPECT_EQ(Described({content}, roles), "H2 " + text(0, 1) + text(1, 4) + text(4, 8) + "picture\n");
    // The alternate text is that which DocumentOf gives to each element made from a role.
    EXPECT_EQ(std::get<PictureBlock>(BlocksOf({content}, roles).sections.at(0).blocks.back()).alternate, u"Lamps");

    // Tags that make a paragraph of each line say nothing.
    std::string torn;
    for (size_t i = 0; i < lines.size(); ++i)
        torn += "/P <</MCID " + std::to_string(i) + ">> BDC\n" + lines[i].Shown() + "EMC\n";
    // Eight elements of a line each, all of them called paragraphs. The lines are full and go on,
    // so the text is expected as one.
    EXPECT_EQ(Described({torn}, std::vector<std::string>(8, "P")), text(0, 8));
}

// Lines in their own marked content, from the MCID `first` on.
std::string Marked(const std::vector<Line>& lines, int first = 0) {
    // The tag in the content is the same X for all lines, which says nothing about them. What a
    // line is follows from its number alone, through the element that names it.
    std::string content;
    for (const Line& line : lines)
        content += "/X <</MCID " + std::to_string(first++) + ">> BDC\n" + line.Shown() + "EMC\n";
    return content;
}

// An element, with the object of its page.
std::string Element(const std::string& role, const std::string& kids, int page = 5, const std::string& more = {}) {
    // The content of an element is a list of numbers of marks, of further elements, or of both.
    // The page is given by its object: 5 is the first one, 7 the second. Further entries, such as
    // attributes, go in front of the list.
    return "<</S/" + role + "/Pg " + std::to_string(page) + " 0 R" + more + "/K[" + kids + "]>>";
}

TEST(Blocks, TagsTellTablesWithoutLines) {
    // Builds a row whose cells each hold a paragraph. A text such as "3 4" gives the paragraph two
    // marks, and an empty one makes a cell with nothing in it.
    const auto row = [](const std::string& role, const std::vector<std::string>& cells, int page) {
        std::string kids;
        for (const std::string& cell : cells) kids += Element(role, Element("P", cell, page), page);
        return Element("TR", kids, page);
    };
    // The marks are numbered from 0 in the order of this list: 0 and 1 are the headings, 3 and 4
    // the two lines of one cell, 5 and 6 the last row. No line is drawn around any of them.
    const std::string first = Marked({{72, 660, "Name"},
                                      {150, 660, "What it is"},
                                      {72, 640, "Lamp"},
                                      {150, 640, "A thing that gives light when the sun is away and"},
                                      {150, 628, "nobody has taken it to the other"},
                                      {72, 616, "Chair"},
                                      {150, 616, "To sit on"}});
    // The headings come again on the second page without marks, so the tags don't know them. Then
    // follow the marks 0 to 2 of the table and 3 to 5 of the text below it; numbers begin anew on
    // each page.
    const std::string second =
        ShownLines({{72, 660, "Name"}, {150, 660, "What it is"}}) +
        Marked({{150, 640, "while it is dry."}, {72, 620, "Both may be lent for a day"}, {72, 600, "Bed"}}) +
        Marked(TextFrom(560, 3), 3);
    // A cell over both columns. Without the attribute, its row would have one cell less than the
    // others.
    const std::string wide = Element("TR", Element("TD", "1", 7, "/A[<</O/Table/ColSpan 2>>]"), 7);
    // The last row of the first page has a paragraph with mark 6 and, by a reference that names
    // the page, mark 0 of the second one. So "To sit on" and "while it is dry." are one sentence
    // in one cell.
    const std::string table =
        Element("Table",
                row("TH", {"0", "1"}, 5) + row("TD", {"2", "3 4"}, 5) +
                    Element("TR", Element("TD", "5") + Element("TD", Element("P", "6 <</Type/MCR/Pg 7 0 R/MCID 0>>"))) +
                    wide + row("TD", {"2", ""}, 7));
    const std::string text = Element("P", "3 4 5", 7);
    // Three full lines, which the text below the table has to keep as one paragraph.
    const std::string lines =
        TextFrom(560, 3)[0].text + " " + TextFrom(560, 3)[1].text + " " + TextFrom(560, 3)[2].text;
    EXPECT_EQ(Described({first, second}, {table, text}),
              "|Name|What it is|\n"
              "|Lamp|A thing that gives light when the sun is away and nobody has taken it to the other|\n"
              "|Chair|To sit on while it is dry.|\n"
              "|Both may be lent for a day|\n"
              "|Bed||\n" +
                  lines + "\n");
    const DocumentBlocks document = BlocksOf({first, second}, {table, text});
    // The headings are one row for the whole table, though they were drawn on both pages.
    EXPECT_EQ(std::get<TableBlock>(document.sections.at(0).blocks.at(0)).headingRows, 1);

    // Cells that stand in another order than the tags say
    const std::string turned =
        Element("Table", row("TD", {"1", "0"}, 5) + row("TD", {"3 4", "2"}, 5) + row("TD", {"6", "5"}, 5));
    EXPECT_EQ(Described({first}, {turned}), Described({first}));
}

TEST(Blocks, TagsTellItemsOfLists) {
    // All marks stand at 72 and all texts at 90, so the places show one list of one level. The
    // last line begins with the same letter as the items but is drawn as one text.
    const std::string page = Marked({{72, 660, "o"},
                                     {90, 660, "Lamps"},
                                     {72, 648, "-"},
                                     {90, 648, "with a shade"},
                                     {72, 636, "o"},
                                     {90, 636, "Chairs"},
                                     {72, 612, "o my lamp"}});
    // An item of two marks that follow each other, its sign and its text. A further element goes
    // into the body, behind the text, which is how a list comes to be within an item.
    const auto item = [](int mark, const std::string& more = {}) {
        return Element("LI", Element("Lbl", std::to_string(mark)) + Element("LBody", std::to_string(mark + 1) + more));
    };
    // The item at mark 0 holds a list with the one at 2, and the item at 4 follows on the first
    // level. Only this nesting puts the > in front of the second item.
    const std::string list = Element("L", item(0, Element("L", item(2))) + item(4));
    // "o my lamp" is tagged as a paragraph and stays one, with its first letter in the text.
    EXPECT_EQ(Described({page}, {list, Element("P", "6")}), "o Lamps\n>- with a shade\no Chairs\no my lamp\n");
}

TEST(Blocks, ATableGoesOnOnTheNextPage) {
    // Each page repeats the headings in bold and goes on with the rows from `from` up to `to`, 20
    // points apart.
    const auto page = [](int from, int to, bool isRuled) {
        std::vector<Line> lines{{80, 660, "No", 10, "B"}, {140, 660, "Thing", 10, "B"}, {340, 660, "Price", 10, "B"}};
        std::string rules;
        for (int i = from; i < to; ++i) {
            const double y = 640 - 20 * (i - from);
            lines.push_back({80, y, std::to_string(100 + i)});
            lines.push_back({140, y, "thing " + std::string(1, static_cast<char>('a' + i))});
            lines.push_back({340, y, std::to_string(i) + ".50"});
        }
        // The lowest line of the grid: three rows on a page give 594, and the top is always 80 -
        // 60 = 20 above the first row's own line, at 674. The lines and the rows share the step of
        // 20.
        const double bottom = 654 - 20 * (to - from);
        for (double y = bottom; y < 680 && isRuled; y += 20) rules += Rule(72, y, 320, 0.5);
        // Upright lines from the lowest level one up to 674. Without lines an empty string is
        // added, and the columns have to be found from the words.
        for (const double x : {72, 130, 330, 392}) rules += isRuled ? Rule(x, bottom, 0.5, 674 - bottom) : "";
        return ShownLines(lines) + rules;
    };
    for (const bool isRuled : {true, false}) {
        // The headings are there once, although both pages show them, and the rows 104 and 105
        // follow directly on 103.
        EXPECT_EQ(Described({page(1, 4, isRuled), page(4, 6, isRuled)}),
                  "|No|Thing|Price|\n|101|thing b|1.50|\n|102|thing c|2.50|\n|103|thing d|3.50|\n|104|thing e|4.50|\n"
                  "|105|thing f|5.50|\n")
            << isRuled;
    }
}

// It may have several paragraphs on both pages.
TEST(Blocks, ARowGoesOnOnTheNextPage) {
    // The same frame on all pages: a low row between 660 and 680 for the headings, and one cell
    // for each column below it down to the foot of the page.
    const auto page = [](const std::vector<Line>& lines) {
        std::string rules;
        for (const double y : {72, 660, 680}) rules += Rule(72, y, 320, 0.5);
        for (const double x : {72, 130, 392}) rules += Rule(x, 72, 0.5, 608);
        return ShownLines(lines) + rules;
    };
    // The sentence in the last row has no end when the page does. The number 1 stands in the first
    // column on this page only.
    const std::vector<Line> first{{80, 668, "No"},
                                  {140, 668, "Thing"},
                                  {80, 640, "1"},
                                  {140, 640, "A lamp that is the oldest of them all and"},
                                  {140, 628, "shines on all the ships and boats in the"}};
    // The headings again, then the rest of the sentence and a second paragraph, with nothing in
    // the first column. That makes it the rest of the row and no new one.
    const std::vector<Line> next{
        {80, 668, "No"}, {140, 668, "Thing"}, {140, 640, "harbour."}, {140, 600, "It is new."}};
    EXPECT_EQ(Described({page(first), page(next)}),
              "|No|Thing|\n|1|A lamp that is the oldest of them all and shines on all the ships and boats in the "
              "harbour.It is new.|\n");
    // So may the text in its first column, but not beside one that had ended before.
    const std::vector<Line> both{{80, 640, "Lamps on"},
                                 {140, 640, "A lamp that is the oldest of them all and"},
                                 {80, 628, "the hill"},
                                 {140, 628, "that shines on all of the ships and boats"}};
    // These pages have no words in the low row at the top, which is why the description begins
    // with a row of two empty cells. In both columns the text goes on.
    EXPECT_EQ(
        Described({page(both), page({{80, 640, "by day"}, {140, 640, "in the harbour."}})}),
        "|||\n|Lamps on the hill by day|A lamp that is the oldest of them all and that shines on all of the ships and "
        "boats in the harbour.|\n");
    // Both texts of the first page are short and had ended, so the second page begins a row of its
    // own, with an empty first cell.
    EXPECT_EQ(Described({page({{80, 640, "Hills"}, {140, 640, "One lamp"}}), page({{140, 640, "Two lamps"}})}),
              "|||\n|Hills|One lamp|\n||Two lamps|\n");
    // Where a long sentence goes on, so does its row, whatever else stands there. Texts that had ended stay apart.
    const std::vector<Line> open{{80, 640, "A"},
                                 {140, 640, "A lamp that is the oldest of them all and"},
                                 {140, 628, "that shines on all of the ships and on the"}};
    // The open sentence joins the rows, though "B" in the first column could begin a new one. "A"
    // and "B" stand side by side without a blank in the description.
    EXPECT_EQ(Described({page(open), page({{80, 640, "B"}, {140, 640, "harbour."}})}),
              "|||\n|AB|A lamp that is the oldest of them all and that shines on all of the ships and on the "
              "harbour.|\n");
    // Two rows of one line each are two, even if both begin with small letters.
    EXPECT_EQ(Described({page({{80, 640, "lampsOnHi"}, {140, 640, "They all shine."}}),
                         page({{80, 640, "lampsOnLa"}, {140, 640, "They all shine, too."}})}),
              "|||\n|lampsOnHi|They all shine.|\n|lampsOnLa|They all shine, too.|\n");
}

// Whatever its texts say: all others have one in the first column.
TEST(Blocks, RowsWithoutTheirFirstTextGoOn) {
    // Draws a grid whose rows are 40 points high, from 672 down, with as many rows as are asked
    // for. The texts stand 12 points below the upper line of their row.
    const auto page = [](std::vector<Line> lines, int rows) {
        std::string rules;
        for (int i = 0; i <= rows; ++i) rules += Rule(72, 672 - 40 * i, 320, 0.5);
        for (const double x : {72, 130, 230, 392}) rules += Rule(x, 672 - 40 * rows, 0.5, 40 * rows);
        return ShownLines(lines) + rules;
    };
    std::vector<Line> lines;
    std::string rows;
    for (int i = 0; i < 5; ++i) {
        const std::string number = std::to_string(i + 1);
        // The first row at 660, each further one 40 lower, all three cells filled. That each row
        // has its name in the first column is what the next page is measured by.
        const double y = 660 - 40 * i;
        lines.insert(lines.end(), {{80, y, "L" + number}, {140, y, "A lamp."}, {240, y, "It is new."}});
        rows += "|L" + number + "|A lamp.|It is new.|\n";
    }
    // The last two signs, the bar and the line break, are cut off the last row so that the text
    // can be expected within its last cell.
    EXPECT_EQ(Described({page(lines, 5), page({{240, 660, "Nobody has it."}}, 1)}),
              rows.substr(0, rows.size() - 2) + "Nobody has it.|\n");
    // With a name in the first column, the row on the second page is a new one, even though its
    // second cell is empty.
    EXPECT_EQ(Described({page(lines, 5), page({{80, 660, "L6"}, {240, 660, "Nobody has it."}}, 1)}),
              rows + "|L6||Nobody has it.|\n");
    // However low they are
    std::string low = ShownLines(lines);
    // The last line lies at 497 and not at 472, so the fifth row is 15 points high instead of 40.
    // Little room was left in it, and still the text of the next page belongs to it.
    for (int i = 0; i <= 5; ++i) low += Rule(72, i < 5 ? 672 - 40 * i : 497, 320, 0.5);
    for (const double x : {72, 130, 230, 392}) low += Rule(x, 497, 0.5, 175);
    EXPECT_EQ(Described({low, page({{240, 660, "Nobody has it."}}, 1)}),
              rows.substr(0, rows.size() - 2) + "Nobody has it.|\n");
}

// On many invoices only upright lines part the cells.
TEST(Blocks, RowsMayHaveNoLineBetweenThem) {
    // Four rows 14 points apart, hardly more than the lines of a text, within one frame. Read by
    // its lines alone, the table would have a single row with four lines in each cell.
    std::vector<Line> lines;
    for (int i = 0; i < 4; ++i) {
        const double y = 640 - 14 * i;
        lines.insert(lines.end(), {{80, y, std::to_string(i + 1)}, {340, y, std::to_string(i + 3) + ".50"}});
        lines.push_back({140, y, "thing " + std::string(1, static_cast<char>('a' + i))});
    }
    // One line above and one below, and the upright ones between. Nothing is drawn at the heights
    // between 590 and 654.
    std::string rules = Rule(72, 590, 320, 0.5) + Rule(72, 654, 320, 0.5);
    for (const double x : {72, 130, 330, 392}) rules += Rule(x, 590, 0.5, 64);
    EXPECT_EQ(Described({ShownLines(lines) + rules}),
              "|1|thing a|3.50|\n|2|thing b|4.50|\n|3|thing c|5.50|\n|4|thing d|6.50|\n");
    // Nor texts in all cells, as on payslips.
    lines = {{80, 640, "Pay"},    {140, 640, "160"},     {240, 640, "Tax"},    {340, 640, "412.30"},
             {80, 626, "Gifts"},  {240, 626, "Pension"}, {340, 626, "288.11"}, {240, 612, "Union"},
             {340, 612, "12.00"}, {80, 598, "All"},      {140, 598, "160"},    {340, 598, "712.41"}};
    // The payslip uses the same frame with one more upright line at 230, which makes four columns.
    // Its rows have gaps in different places, and still each height is a row.
    EXPECT_EQ(Described({ShownLines(lines) + rules + Rule(230, 590, 0.5, 64)}),
              "|Pay|160|Tax|412.30|\n|Gifts||Pension|288.11|\n|||Union|12.00|\n|All|160||712.41|\n");
}

// As rows of lists do. But days in front of sums are no numbers of items.
TEST(Blocks, RowsMayBeginWithDays) {
    // The days have a number and a full stop, as items of a list do. The sums behind them and the
    // headings above show that these are the rows of a table.
    std::vector<Line> lines{{80, 640, "Day"}, {140, 640, "What for"}, {300, 640, "Debit"}, {370, 640, "Credit"}};
    for (int i = 0; i < 4; ++i) {
        const double y = 628 - 24 * i;
        // The second line of the text lies 12 below the first and has nothing beside it, so it
        // belongs to the row above. The sums stand at 300 and 370 by turns, and the other cell
        // stays empty.
        lines.insert(lines.end(), {{80, y, "0" + std::to_string(i + 1) + ".03."}, {140, y, "Card payment"}});
        lines.insert(lines.end(), {{i % 2 == 0 ? 300.0 : 370.0, y, "1,010.50"}, {140, y - 12, "harbour"}});
    }
    EXPECT_EQ(Described({ShownLines(lines)}),
              "|Day|What for|Debit|Credit|\n|01.03.|Card payment harbour|1,010.50||\n"
              "|02.03.|Card payment harbour||1,010.50|\n|03.03.|Card payment harbour|1,010.50||\n"
              "|04.03.|Card payment harbour||1,010.50|\n");
}

// Headings stand as far from each other as the words of a stretched line, but not all alike.
TEST(Blocks, WordsFarFromEachOtherHaveTabs) {
    // The gaps are 104, 60 and 56 points wide: words that were put in their places, so tabs have
    // to lead to them.
    EXPECT_EQ(Described({ShownLines({{72, 640, "Plan"}, {200, 640, "Basic"}, {290, 640, "Plus"}, {370, 640, "Best"}})}),
              "Plan\tBasic\tPlus\tBest\n");
    // Four words of four letters, each 24 points wide, begin 70 apart. All gaps are 46 points, as
    // the blanks of a stretched line are, and so the words remain a sentence.
    EXPECT_EQ(Described({ShownLines({{72, 640, "lamp"}, {142, 640, "that"}, {212, 640, "will"}, {282, 640, "last"}})}),
              "lamp that will last\n");
}

TEST(Blocks, CellsHaveTheirHeightsAndLines) {
    // "Place" is in the middle between 590 and 640, while "Low" stands 3 points above the line at
    // 520, at the bottom of its row.
    const std::string words =
        ShownLines({{80, 646, "Name"}, {200, 646, "Harbour"}, {80, 611, "Place"}, {80, 523, "Low"}});
    // The second row is open at its end, and no line parts the third one.
    std::string rules = Rule(72, 660, 300, 0.5) + Rule(72, 640, 300, 0.5) + Rule(72, 590, 300, 0.5);
    // The line at 190 ends at 590, so the last row has no parting line, and the one at 372 goes no
    // further down than 640, so the second row has none at its end.
    rules += Rule(72, 520, 300, 0.5) + Rule(72, 520, 0.5, 140) + Rule(190, 590, 0.5, 70) + Rule(372, 640, 0.5, 20);
    const DocumentBlocks document = BlocksOf({words + rules});
    std::string found;
    for (const TableRowBlock& row : std::get<TableBlock>(document.sections.at(0).blocks.at(0)).rows) {
        // The heights follow from the level lines at 660, 640, 590 and 520: 20, 50 and 70.
        found += std::to_string(std::lround(row.height));
        for (const TableCellBlock& cell : row.cells) {
            const TableCellBlock::Lines& lines = cell.lines;
            found += ' ';
            if (lines.above) found += 'a';
            if (lines.below) found += 'b';
            if (lines.before) found += '<';
            if (lines.behind) found += '>';
            // The letters are indexed by the value of the place, so their order has to be that of
            // the enumeration: top, middle, bottom.
            found += "tmb"[static_cast<size_t>(cell.place)];
        }
        found += '\n';
    }
    // The empty second cell of the second row has no line behind it and counts as set to the top.
    // The third row is one cell over both columns.
    EXPECT_EQ(found, "20 ab<>m ab<>m\n50 ab<>m ab<t\n70 ab<b\n");
}

// Long texts behind short ones may be paragraphs with tabs, unless the short ones go on beside them. These may be set
// smaller.
TEST(Blocks, TextsThatGoOnBesideEachOtherAreCells) {
    // The labels go on beside the texts: "Built by" and "others" at the heights of the first and
    // the second line. In the second row they are set 11.5 points apart and the texts 12, so the
    // heights drift from 606 and 606 to 583 and 582.
    const std::vector<Line> lines{{72, 646, "Built by"},  {160, 646, "The office keeps the plans of all ships that"},
                                  {72, 634, "others"},    {160, 634, "have been repaired on the old quay."},
                                  {72, 606, "Sources"},   {160, 606, "Whoever wants to see them may ask for copies,"},
                                  {72, 594.5, "of this"}, {160, 594, "which are sent within a week. Large ones are"},
                                  {72, 583, "plan"},      {160, 582, "to be paid for."}};
    // Two rows are told by the gap of 28 points between 634 and 606. Words whose heights differ by
    // half a point or one still have to count as one line.
    EXPECT_EQ(Described({ShownLines(lines)}),
              "|Built by others|The office keeps the plans of all ships that have been repaired on the old quay.|\n"
              "|Sources of this plan|Whoever wants to see them may ask for copies, which are sent within a week. Large "
              "ones are to be paid for.|\n");
}

// As where a frame in one cell touches them.
TEST(Blocks, LinesCloseToEachOtherPartTheSameRows) {
    // The second line is 100 points long and lies 3.5 above the one that goes all the way. Taken
    // for lines of their own, they would make a row between them in which nothing can stand.
    std::string rules = Rule(72, 620, 300, 0.5) + Rule(72, 623.5, 100, 0.5);
    for (const double y : {600, 660}) rules += Rule(72, y, 300, 0.5);
    for (const double x : {72, 172, 372}) rules += Rule(x, 600, 0.5, 60);
    EXPECT_EQ(
        Described({ShownLines({{80, 640, "Lamp"}, {180, 640, "new"}, {80, 606, "Quay"}, {180, 606, "old"}}) + rules}),
        "|Lamp|new|\n|Quay|old|\n");
}

// In every other row each cell has one.
TEST(Blocks, BackgroundsTellTheRowsOfATable) {
    // The rows have one line or two, always 12 points apart, so the distances don't show where one
    // ends. The first and the third have a ground.
    const std::vector<Line> lines{{74, 640, "Lamps /"},  {160, 640, "The quay has nine of them, and the"},
                                  {74, 628, "lights"},   {160, 628, "bridge two."},
                                  {74, 616, "Benches"},  {160, 616, "They stand where the old trees were."},
                                  {74, 604, "Bins /"},   {160, 604, "Each of the streets has some of its"},
                                  {74, 592, "baskets"},  {160, 592, "own."},
                                  {74, 580, "Fountain"}, {160, 580, "It has been dry since the last summer."}};
    std::string grounds = "0.9 g\n";
    // Two cells for each of the two rows, from 72 to 158 and on to 398, each 24 points high for
    // two lines. What lies between two grounds has to be a row, too.
    for (const auto& [y, height] : {std::pair(625, 24), {589, 24}})
        grounds += Rule(72, y, 86, height) + Rule(158, y, 240, height);
    const DocumentBlocks document = BlocksOf({grounds + "0 g\n" + ShownLines(lines)});
    const DocumentBlock& table = document.sections.at(0).blocks.at(0);
    EXPECT_EQ(Describe(table),
              "|Lamps / lights|The quay has nine of them, and the bridge two.|\n"
              "|Benches|They stand where the old trees were.|\n"
              "|Bins / baskets|Each of the streets has some of its own.|\n"
              "|Fountain|It has been dry since the last summer.|\n");
    // A grey of 0.9 is 230 of 255, or E6, in all three parts of the colour. A cell without a
    // ground has -1, as 0 would be black.
    EXPECT_EQ(std::get<TableBlock>(table).rows.at(0).cells.at(1).color, 0xE6E6E6);
    EXPECT_EQ(std::get<TableBlock>(table).rows.at(1).cells.at(1).color, -1);
}

// One may reach up to the row before, which has none.
TEST(Blocks, ABackgroundOfOneRowLeavesTheOneAboveItAlone) {
    // Four rows 20 points apart with no lines, of which the last has a ground.
    const std::vector<Line> lines{{74, 640, "Lamps"},  {200, 640, "12"},    {270, 640, "24.50"}, {74, 620, "Ropes"},
                                  {200, 620, "7"},     {270, 620, "31.00"}, {74, 600, "Bins"},   {200, 600, "3"},
                                  {270, 600, "99.20"}, {74, 580, "All"},    {200, 580, "22"},    {270, 580, "154.70"}};
    // The ground reaches from 575 to 601, one point over the baseline of "Bins" at 600. Measured
    // by where it ends, it would touch that row, but it belongs only to the one at 580.
    const std::string grounds = "0.9 g\n" + Rule(72, 575, 120, 26) + Rule(192, 575, 120, 26) + "0 g\n";
    EXPECT_EQ(Described({grounds + ShownLines(lines)}),
              "|Lamps|12|24.50|\n|Ropes|7|31.00|\n|Bins|3|99.20|\n|All|22|154.70|\n");
}

// Four rules around a box whose lower left corner is given. The one at the right is half a point
// longer, so that it closes the upper corner, where the upper rule ends at its left edge.
std::string Frame(double x, double y, double width, double height) {
    return Rule(x, y, width, 0.5) + Rule(x, y + height, width, 0.5) + Rule(x, y, 0.5, height) +
           Rule(x + width, y, 0.5, height + 0.5);
}

// Word processors have no frames side by side but these.
TEST(Blocks, FramesSideBySideAreCells) {
    // Two texts of two and three lines, each in a frame of 160 by 60 points.
    const std::vector<Line> lines{{80, 640, "Bill to"},
                                  {80, 626, "Clara Wood"},
                                  {280, 640, "Send to"},
                                  {280, 626, "The inn"},
                                  {280, 612, "Rear door"}};
    // The frames end at 232 and begin at 272. The 40 points between them become a cell without
    // text or lines, which keeps the two apart.
    const std::string frames = Frame(72, 600, 160, 60) + Frame(272, 600, 160, 60);
    const DocumentBlocks document = BlocksOf({frames + ShownLines(lines)});
    EXPECT_EQ(Describe(document.sections.at(0).blocks.at(0)), "|Bill toClara Wood||Send toThe innRear door|\n");
    const auto& cells = std::get<TableBlock>(document.sections[0].blocks[0]).rows.at(0).cells;
    EXPECT_EQ(cells.at(0).paragraphs.size(), 2u);
    // The lines belong to the cells of the frames, and the cell between them must have none above
    // or below, or the two frames would look like one.
    EXPECT_TRUE(cells[0].lines.behind && cells[0].lines.below);
    EXPECT_FALSE(cells.at(1).lines.above || cells[1].lines.below);

    // Keys stand in a sentence.
    const std::vector<Line> keys{{72, 640, "Press"},
                                 {120, 640, "Ctrl"},
                                 {156, 640, "and"},
                                 {188, 640, "Home"},
                                 {220, 640, "to go to the first line of the text."}};
    EXPECT_EQ(Described({Frame(117, 636, 30, 14) + Frame(185, 636, 30, 14) + ShownLines(keys)}).find('|'),
              std::string::npos);
}

// One that has no lines itself
TEST(Blocks, AFrameAroundATableIsItsOwn) {
    // Three rows 16 points apart, told from the places of the words alone, as no line lies between
    // them.
    const std::vector<Line> lines{{280, 640, "Goods"},    {376, 640, "7,346.00"}, {280, 624, "Tax"},
                                  {376, 624, "1,395.74"}, {280, 608, "All"},      {376, 608, "8,741.74"}};
    const DocumentBlocks document = BlocksOf({Frame(270, 596, 170, 62) + ShownLines(lines)});
    const auto& table = std::get<TableBlock>(document.sections.at(0).blocks.at(0));
    ASSERT_EQ(table.rows.size(), 3u);
    // The columns together are as wide as the frame, 170 points, though the words reach only from
    // 280 to 424.
    EXPECT_NEAR(std::accumulate(table.widths.begin(), table.widths.end(), 0.0), 170, 1);
    const TableCellBlock &first = table.rows[0].cells.at(0), &last = table.rows[2].cells.at(1);
    // The first cell has the frame's upper left corner and the last one its lower right. Within
    // the table no cell may have a line, since none was drawn there.
    EXPECT_TRUE(first.lines.above && first.lines.before && last.lines.below && last.lines.behind);
    EXPECT_FALSE(first.lines.below || last.lines.before);
}

// As on a leaflet that is folded between them
TEST(Blocks, TextsSideBySideKeepTheGapBetweenThem) {
    // Three columns of a title and three lines each. In letters of 7 points, 4.2 wide, the longest
    // line of the first one has 21 letters and is 88 points wide.
    const char* const texts[][4] = {
        {"Garden", "The garden behind the", "station is open to all", "who like to dig."},
        {"Spring", "Learn how to prune the", "trees and how to keep", "bees in a town."},
        {"Join us", "A year costs as much as", "two books, and half of", "that for students."}};
    std::vector<Line> lines;
    for (int i = 0; i < 3; ++i) {
        // The columns begin 160 points apart. The title is at 640 and the lines begin at 616, as
        // all but the title are moved down by one more line.
        for (int k = 0; k < 4; ++k)
            lines.push_back({30.0 + 160 * i, 640.0 - 12 * k - (k > 0 ? 12 : 0), texts[i][k], 7});
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    const auto& row = std::get<TableBlock>(document.sections.at(0).blocks.at(0)).rows.at(1);
    EXPECT_EQ(TextOf(row.cells.at(0).paragraphs.at(0)),
              "The garden behind the station is open to all who like to dig.");
    // The cell is as wide as the distance of the columns, so its paragraph has to keep the rest
    // free at its end. Without that, the text would run up to the next column, and more words
    // would fit into its lines.
    EXPECT_GT(row.cells[0].paragraphs[0].end, 30);
}

// As that of a bill, whose headings are hardly wider than the prices below them.
TEST(Blocks, AGroundBehindAWholeRowIsThatOfItsCells) {
    // The sums end at 246.5 and 318. "Prize" in 10.5 points is 31.5 wide and ends at 246.5 as
    // well, but begins 1.5 before the prices do.
    const std::vector<Line> lines{{74, 640, "Goods"}, {215, 640, "Prize", 10.5}, {300, 640, "All"},
                                  {74, 620, "Lamps"}, {216.5, 620, "12.50"},     {288, 620, "25.00"},
                                  {74, 600, "Ropes"}, {216.5, 600, "31.00"},     {288, 600, "31.00"},
                                  {74, 580, "Bins"},  {216.5, 580, "99.20"},     {288, 580, "99.20"}};
    // One ground of 250 points behind the whole first row, not one for each cell. Each of its
    // cells has to get the colour.
    const DocumentBlocks document = BlocksOf({"0.9 g\n" + Rule(72, 634, 250, 18) + "0 g\n" + ShownLines(lines)});
    const auto& table = std::get<TableBlock>(document.sections.at(0).blocks.at(0));
    ASSERT_EQ(table.rows.size(), 4u);
    for (const TableCellBlock& cell : table.rows[0].cells) EXPECT_EQ(cell.color, 0xE6E6E6);
    for (const TableCellBlock& cell : table.rows[1].cells) EXPECT_EQ(cell.color, -1);
    // By their left edges the prices of the second column would fit a column set to the left, too,
    // as they are equally long. Their heading is wider, and shows that they share the right one.
    for (const TableRowBlock& row : table.rows)
        EXPECT_EQ(row.cells.at(1).paragraphs.at(0).align, ParagraphBlock::Align::End);
}

TEST(Blocks, ACellMayHoldATable) {
    // The inner table lies in the second cell of the first row, with a text above it and one
    // below.
    const std::vector<Line> lines{{80, 646, "Items"},    {200, 646, "As agreed:"}, {200, 622, "Rope"},
                                  {270, 622, "12.50"},   {200, 602, "Anchor"},     {270, 602, "99.00"},
                                  {200, 576, "Net sum"}, {80, 546, "Delivery"},    {200, 546, "In May"}};
    std::string rules;
    for (const double y : {540, 560, 660}) rules += Rule(72, y, 300, 0.5);
    for (const double x : {72, 190, 372}) rules += Rule(x, 540, 0.5, 120);
    // The inner grid begins at 195, 5 points behind the line of its cell at 190, and ends at 325,
    // well before 372. Its lines must not part the rows of the outer one.
    for (const double y : {596, 616, 636}) rules += Rule(195, y, 130, 0.5);
    for (const double x : {195, 265, 325}) rules += Rule(x, 596, 0.5, 40);
    // The inner table stands in braces between the two texts of its cell, so their order is
    // checked as well.
    EXPECT_EQ(Described({ShownLines(lines) + rules}),
              "|Items|As agreed:{\n|Rope|12.50|\n|Anchor|99.00|\n}Net sum|\n|Delivery|In May|\n");

    // Both go on, on the next page.
    const auto page = [](const std::vector<Line>& texts, const std::vector<double>& rows, double top, double bottom) {
        std::string content = ShownLines(texts);
        for (const double y : rows) content += Rule(72, y, 300, 0.5);
        for (const double x : {72, 190, 372}) content += Rule(x, rows[0], 0.5, rows.back() - rows[0]);
        for (double y = bottom; y <= top; y += 20) content += Rule(195, y, 130, 0.5);
        for (const double x : {195, 265, 325}) content += Rule(x, bottom, 0.5, top - bottom);
        return content;
    };
    // The page ends with the cell open: the inner table has its last line at 596 and the outer one
    // at 590, with nothing written in between.
    const std::string first =
        page({{80, 646, "Items"}, {200, 622, "Rope"}, {270, 622, "12.50"}, {200, 602, "Anchor"}, {270, 602, "99.00"}},
             {590, 660}, 636, 596);
    // The second page begins with one more row of the inner table, at the top of its cell, then
    // the text behind it and a further row of the outer table. "Items" isn't repeated.
    const std::string second =
        page({{200, 640, "Sail"}, {270, 640, "80.00"}, {200, 618, "Net sum"}, {80, 590, "Delivery"}, {200, 590, "May"}},
             {584, 604, 660}, 654, 634);
    // Three rows in one inner table, and one outer row for the parts from both pages.
    EXPECT_EQ(Described({first, second}),
              "|Items|{\n|Rope|12.50|\n|Anchor|99.00|\n|Sail|80.00|\n}Net sum|\n|Delivery|May|\n");
}

// Letters are 6 points wide.
TEST(Blocks, TextsInCellsKeepTheirPlaces) {
    // The columns reach from 72 to 192, to 294 and to 420. "Thing" is 30 points wide from 117 on,
    // with its middle at 132, the middle of the first column. The numbers of the second all end at
    // 288, and the texts of the third share the middle 357.
    const std::vector<Line> lines{{117, 646, "Thing"},    {225, 646, "Amount"}, {342, 646, "State"},     //
                                  {78, 626, "Lamp"},      {282, 626, "7"},      {351, 626, "ok"},        //
                                  {78, 606, "Harbour"},   {270, 606, "120"},    {348, 606, "new"},       //
                                  {98, 586, "in grey"},   {276, 586, "15"},     {333, 586, "not sure"},  //
                                  {78, 566, "All of it"}, {270, 566, "142"}};
    std::string rules;
    for (const double x : {72, 192, 294, 420}) rules += Rule(x, 560, 0.5, 100);
    for (const double y : {560, 580, 600, 620, 640, 660}) rules += Rule(72, y, 348, 0.5);
    const DocumentBlocks document = BlocksOf({ShownLines(lines) + rules});
    std::string found;
    for (const TableRowBlock& row : std::get<TableBlock>(document.sections.at(0).blocks.at(0)).rows) {
        for (const TableCellBlock& cell : row.cells) {
            for (const ParagraphBlock& text : cell.paragraphs) {
                // One sign for each side: < for the start, > for the end, | for the middle and =
                // for both. They are picked by the value of the enumeration, so their order
                // matters.
                found += "<>|="[static_cast<size_t>(text.align)];
                // A start is written only if there is one: "in grey" begins at 98 and the others
                // at 78, so it is set in by 20 and reads "<20".
                if (text.start > 0) found += std::to_string(std::lround(text.start));
            }
        }
        found += '\n';
    }
    EXPECT_EQ(found, "|||\n<>|\n<>|\n<20>|\n<>\n");
}

TEST(Blocks, UnderlinedWordsDontColorTheLinesOfATable) {
    // Black rules for the grid, and blue ones for the words that are drawn after everything else.
    std::string page = "0 g\n", underlines = "0 0.3 0.7 rg\n";
    for (const double y : {560, 600, 640}) page += Rule(72, y, 240, 0.5);
    for (const double x : {72, 192, 312}) page += Rule(x, 560, 0.5, 80);
    for (const double x : {76, 196}) {
        for (const double y : {628, 616, 604, 588, 576, 564}) {
            page += Line{x, y, "lamps in the harbour"}.Shown();
            // Twelve blue lines of 96 points, each 1.5 below its words, against six rules of the
            // table. Counted by number, blue would win, but these lines are those of words.
            underlines += Rule(x, y - 1.5, 96, 0.5);
        }
    }
    const DocumentBlocks document = BlocksOf({page + underlines});
    // The usual colour, in which nothing has to be set.
    EXPECT_EQ(std::get<TableBlock>(document.sections.at(0).blocks.at(0)).lineColor, -1);
}

// Without lines around them, too. These may have a colour, and the only full line of a text isn't stretched.
TEST(Blocks, NumbersEndWhereTheyDidInTablesWithoutUprightLines) {
    // The first cell has a second line at 634, below the one at 646. It makes the first row two
    // lines high, and the line above it is as full as the column allows.
    std::vector<Line> lines{{78, 634, "with a foot"}};
    for (int i = 0; i < 4; ++i) {
        const double y = 646 - 12 * i - (i > 0 ? 12 : 0);
        lines.insert(lines.end(), {{78, y, i == 0 ? "A lamp for the harbour" : "Benches"}, {360, y, "new"}});
        // "10.50" begins at 240 and "8.25" at 246, so both end at 270.
        lines.push_back({i % 2 == 0 ? 240.0 : 246.0, y, i % 2 == 0 ? "10.50" : "8.25"});
    }
    std::string rules = "0.2 0.4 0.8 rg ";
    for (const double y : {594, 606, 618, 630, 656}) rules += Rule(74, y, 320, 0.5);
    const DocumentBlocks document = BlocksOf({ShownLines(lines) + rules});
    const auto& table = std::get<TableBlock>(document.sections.at(0).blocks.at(0));
    // The colour 0.2 0.4 0.8 is 33, 66 and CC, and stands with the blue part first.
    EXPECT_EQ(table.lineColor, 0xCC6633);
    for (const TableRowBlock& row : table.rows) {
        const ParagraphBlock& number = row.cells.at(1).paragraphs.at(0);
        EXPECT_EQ(number.align, ParagraphBlock::Align::End);
        const double edge = table.start + table.widths[0] + table.widths[1];
        // Adds up where the number ends on the page: the section's margin, the table's start and
        // its first two columns, less the padding and what the paragraph keeps free. It has to be
        // 270 again.
        EXPECT_NEAR(document.sections[0].start + edge - table.sidePadding - number.end, 270, 2);
    }
    EXPECT_EQ(TextOf(table.rows.at(0).cells.at(0).paragraphs.at(0)), "A lamp for the harbour with a foot");
    // The only line that fills its cell is no proof of justified text.
    EXPECT_EQ(table.rows[0].cells[0].paragraphs[0].align, ParagraphBlock::Align::Start);
}

// So do amounts when as many texts begin at one place, as a heading and all but one of them do.
TEST(Blocks, AmountsEndAtOnePlace) {
    // "Debit" begins at 240, as five of the six sums do. So six texts begin at one place, and the
    // six sums end at 276: the numbers of both are equal.
    std::vector<Line> lines{{240, 646, "Debit"}};
    std::string rules = Rule(74, 656, 320, 0.5);
    for (int i = 0; i < 6; ++i) {
        const double y = 634 - 12 * i;
        // The fourth sum has a digit less and begins 6 points later, which is the only one to show
        // where the column is set.
        lines.insert(lines.end(), {{78, y, "Lamps"}, {i == 3 ? 246.0 : 240.0, y, i == 3 ? "58.17" : "358.17"}});
        rules += Rule(74, y - 4, 320, 0.5);
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines) + rules});
    const auto& table = std::get<TableBlock>(document.sections.at(0).blocks.at(0));
    // The row of the headings is left out, since its word ends at 270 and is judged for itself.
    for (size_t row = 1; row < table.rows.size(); ++row)
        EXPECT_EQ(table.rows[row].cells.at(1).paragraphs.at(0).align, ParagraphBlock::Align::End);
}

TEST(Blocks, ColumnsOfAFrameMayHaveNoLinesBetweenThem) {
    // The first row has one text over the whole width, the others a name at 80 and a text at 180.
    // The lines at 608 and 640 part the rows, and nothing parts the columns.
    const std::vector<Line> lines{{80, 646, "Lamps of all the streets"},
                                  {80, 626, "Harbour"},
                                  {180, 626, "There are twelve of them which"},
                                  {180, 614, "shine."},
                                  {80, 594, "Hill"},
                                  {180, 594, "None"}};
    std::string rules = Rule(72, 580, 0.5, 80) + Rule(372, 580, 0.5, 80);
    for (const double y : {580, 608, 640, 660}) rules += Rule(72, y, 300, 0.5);
    // One cell in the first row and two in the others. The columns come from where the texts
    // begin.
    EXPECT_EQ(Described({ShownLines(lines) + rules}),
              "|Lamps of all the streets|\n|Harbour|There are twelve of them which shine.|\n|Hill|None|\n");
}

TEST(Blocks, ATitleAboveTheLineBetweenTwoCellsIsARowOfItsOwn) {
    // The title reaches from 150 to 264 and so over the place of the line at 222, which ends at
    // 640, just below it. There is no level line between the title and the cells.
    const std::vector<Line> lines{{150, 648, "What our words mean"}, {80, 628, "Lamp"}, {230, 628, "Harbour"}};
    std::string rules = Rule(72, 600, 300, 0.5) + Rule(72, 660, 300, 0.5) + Rule(72, 600, 0.5, 60);
    rules += Rule(372, 600, 0.5, 60) + Rule(222, 600, 0.5, 40);
    // A row needs a line at 640 that nobody has drawn. It follows from where the upright one ends.
    EXPECT_EQ(Described({ShownLines(lines) + rules}), "|What our words mean|\n|Lamp|Harbour|\n");
}

// Between words and behind them, in items as well. Below several blanks one is drawn in pieces.
TEST(Blocks, LinesOfAFormAreThereToWriteOn) {
    // Writes the text and then each tab with its place, _ for one with a line and a blank for one
    // without. Marks of items aren't in it.
    const auto found = [](const std::string& page) {
        std::string text;
        const DocumentBlocks document = BlocksOf({page});
        for (const DocumentBlock& block : document.sections.at(0).blocks) {
            const auto& paragraph = std::get<ParagraphBlock>(block);
            text += TextOf(paragraph);
            for (const TabStop& tab : paragraph.tabs)
                text += (tab.hasLine ? '_' : ' ') + std::to_string(std::lround(tab.position));
            text += '\n';
        }
        return text;
    };
    // Words at 72 and 260 with room between them. The rules lie 2 points below the first two
    // lines, and the third has none.
    const std::vector<Line> lines{
        {72, 640, "Account"}, {260, 640, "at the"}, {72, 610, "Signed:"}, {72, 580, "No line"}, {260, 580, "here"}};
    // Tabs count from 72. The first goes up to "at the" at 260, which is 188; the second up to the
    // end of its line at 318, as no word follows, which is 246. The third leads to the same place
    // as the first, but without a line.
    EXPECT_EQ(found(ShownLines(lines) + Rule(118, 638, 138, 0.5) + Rule(118, 608, 200, 0.5)),
              "Account\tat the_188\nSigned:\t_246\nNo line\there 188\n");

    const std::vector<Line> items{{72, 640, "1."}, {90, 640, "Sum"}, {72, 628, "2."}, {90, 628, "Other"}};
    // Two pieces that overlap by half a point, from 112 to 197.5, are one line that ends at 126.
    // The other goes from 124 to 300, which is 228.
    EXPECT_EQ(found(ShownLines(items) + Rule(112, 638, 6, 0.5) + Rule(117.5, 638, 80, 0.5) + Rule(124, 626, 176, 0.5)),
              "Sum\t_126\nOther\t_228\n");
}

// As the headings of narrow columns do. Elsewhere it belongs to a drawing.
TEST(Blocks, TextMayRunUpOrDownInItsCell) {
    // The matrix says which way the text runs: "0 1 -1 0" upwards and "0 -1 1 0" downwards. Place
    // and letters are given as for any other line.
    const auto turned = [](const char* matrix, double x, double y, const char* text) {
        return "BT /F 10 Tf " + std::string(matrix) + ' ' + std::to_string(x) + ' ' + std::to_string(y) + " Tm (" +
               text + ") Tj ET\n";
    };
    std::string content = ShownLines({{80, 640, "Name"}, {80, 568, "Ada"}, {138, 568, "2"}, {160, 568, "3"}});
    // Both texts run up from 584, and the second one is 10 points to the right. For words that run
    // up, that is the next line, so they are one text.
    content += turned("0 1 -1 0", 144, 584, "Reads") + turned("0 1 -1 0", 154, 584, "a book");
    // The second text here stands at 400, far out of the table, which ends at 180. It has no cell
    // and is no part of what is compared.
    content += turned("0 -1 1 0", 166, 653, "Runs all day") + turned("0 1 -1 0", 400, 584, "Axis");
    for (const double x : {72, 132, 158, 180}) content += Rule(x, 560, 0.5, 94);
    for (const double y : {560, 580, 654}) content += Rule(72, y, 108, 0.5);
    const DocumentBlocks document = BlocksOf({content});
    const auto& table = std::get<TableBlock>(document.sections.at(0).blocks.at(0));
    EXPECT_EQ(Describe(table), "|Name|Reads a book|Runs all day|\n|Ada|2|3|\n");
    EXPECT_EQ(table.rows[0].cells[0].turn, TextTurn::None);
    EXPECT_EQ(table.rows[0].cells[1].turn, TextTurn::Up);
    EXPECT_EQ(table.rows[0].cells[2].turn, TextTurn::Down);
    // Twelve letters are 72 points long in a row of 74, between 580 and 654. The negative end lets
    // the text reach over its sides, so that it doesn't break in letters that are a little wider.
    EXPECT_LT(table.rows[0].cells[2].paragraphs[0].end, -3);  // it fills its cell, and stays one line in a wider font
}

// A number in it, or a dash, runs along.
TEST(Blocks, WordsInTheMarginThatRunUpAreNoText) {
    // Three texts on one upright line at 40, left of the text at 72. "Harbour" is 42 points long
    // and ends at 542, the number stands at 548 and the last word begins at 560.
    const auto up = [](double y, const char* text) {
        return "BT /F 10 Tf 0 1 -1 0 40 " + std::to_string(y) + " Tm (" + text + ") Tj ET\n";
    };
    const std::string margin = up(500, "Harbour") + up(548, "2") + up(560, "Lamps");
    const DocumentBlocks document = BlocksOf({ShownLines(TextFrom(600, 12)) + margin});
    for (const DocumentBlock& block : document.sections.at(0).blocks)
        EXPECT_EQ(Describe(block).find('2'), std::string::npos) << Describe(block);
}

// The text of other pages reaches a little further, but on this one nothing has to run around them.
TEST(Blocks, WordsThatRunUpInTheMarginTakeNoRoomFromTheText) {
    std::vector<Line> shifted = TextFrom(600, 12);
    for (Line& line : shifted) line.x += 14;
    const double right = shifted[0].x + 6 * static_cast<double>(shifted[0].text.size());
    // The words stand at 445 on the first page, 5 points behind where the second page's lines end,
    // and 19 behind those of their own page.
    const std::string margin = "BT /F 10 Tf 0 1 -1 0 " + std::to_string(right + 5) + " 500 Tm (Harbour) Tj ET\n";
    const DocumentBlocks document = BlocksOf({ShownLines(TextFrom(600, 12)) + margin, ShownLines(shifted)});
    size_t pictures = 0;
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        const auto* picture = std::get_if<PictureBlock>(&block);
        if (!picture) continue;
        ++pictures;
        // A place on the paper rather than in the text, so that nothing has to make room for it.
        EXPECT_TRUE(picture->isOnPaper);
    }
    EXPECT_EQ(pictures, 1u);
}

TEST(Blocks, WordsOfLettersThatStandApartAreNoCells) {
    // Each letter takes 2.5 points more, so 8.5 instead of 6, and the gaps between words grow in
    // the same way. Three such lines with gaps in similar places could look like columns.
    const std::string text = "BT /F 10 Tf 2.5 Tc 1 0 0 1 72 ";
    EXPECT_EQ(Described({text + "640 Tm (Lamps and people) Tj ET\n" + text + "610 Tm (Quays and houses) Tj ET\n" +
                         text + "580 Tm (Ports and lights) Tj ET\n"}),
              "Lamps and people\nQuays and houses\nPorts and lights\n");
}

// Fonts ask for more, and rows would grow.
TEST(Blocks, LinesAreNoHigherThanTheirRow) {
    // The rows are 10.5 points high and the letters 10. A font asks for more than its size, so a
    // line of the usual height would make each row higher.
    std::vector<Line> lines;
    std::string rules = Rule(72, 600, 0.5, 42) + Rule(172, 600, 0.5, 42) + Rule(272, 600, 0.5, 42);
    for (int i = 0; i < 4; ++i)
        lines.insert(lines.end(), {{80, 602.5 + 10.5 * i, "Lamp"}, {180, 602.5 + 10.5 * i, "on"}});
    for (int i = 0; i < 5; ++i) rules += Rule(72, 600 + 10.5 * i, 200, 0.5);
    const DocumentBlocks document = BlocksOf({ShownLines(lines) + rules});
    for (const TableRowBlock& row : std::get<TableBlock>(document.sections.at(0).blocks.at(0)).rows) {
        const ParagraphBlock& text = row.cells.at(0).paragraphs.at(0);
        // Exact, as otherwise the height that the font asks for would count, and no more than the
        // row has.
        EXPECT_TRUE(text.isPitchExact);
        EXPECT_LT(text.pitch, 10.6);
    }

    // The distance of the rows is none of lines.
    lines.clear();
    // The same words in rows of 20 points. There the distance from text to text is 20, but it
    // comes from the rows.
    rules = Rule(72, 600, 0.5, 80) + Rule(172, 600, 0.5, 80) + Rule(272, 600, 0.5, 80);
    for (int i = 0; i < 4; ++i) lines.insert(lines.end(), {{80, 613.0 + 20 * i, "Lamp"}, {180, 613.0 + 20 * i, "on"}});
    for (int i = 0; i < 5; ++i) rules += Rule(72, 600 + 20 * i, 200, 0.5);
    const DocumentBlocks wide = BlocksOf({ShownLines(lines) + rules});
    // The pitch of a single line in a cell has to stay that of its font, less than 12, and must
    // not be taken from the next row.
    for (const TableRowBlock& row : std::get<TableBlock>(wide.sections.at(0).blocks.at(0)).rows)
        EXPECT_LT(row.cells.at(0).paragraphs.at(0).pitch, 12);
}

// Those of the numbers in front of titles as well
TEST(Blocks, DotsOfContentsAreTabs) {
    // The number stands at 72 and the title at 93, so it is the mark of an item. Title, dots and
    // page are drawn as one text.
    std::vector<Line> lines;
    for (int i = 0; i < 4; ++i) {
        lines.push_back({72, 640.0 - 14 * i, std::to_string(i + 1) + "."});
        lines.push_back({93, 640.0 - 14 * i, "Lakes " + std::string(45, '.') + " 12"});
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        const auto& title = std::get<ParagraphBlock>(block);
        EXPECT_EQ(title.kind, ParagraphBlock::Kind::Item);
        // The dots are gone from the text, and the last tab says that they are to be drawn. The
        // number in front isn't part of the text, but of the item.
        EXPECT_EQ(TextOf(title), "Lakes\t12");
        EXPECT_TRUE(!title.tabs.empty() && title.tabs.back().hasDots);
    }
}

// Word processors draw the dots by themselves, right behind the text.
TEST(Blocks, AFullStopBeforeDotsOfContentsStays) {
    // "The harbour." is 72 points wide and ends at 144, where the dots begin, so its full stop
    // can't be told from them by a gap. The dots end at 384, where the number begins.
    std::vector<Line> lines;
    for (const double y : {640, 626, 612})
        lines.insert(lines.end(), {{72, y, "The harbour."}, {144, y, std::string(40, '.')}, {384, y, "12"}});
    // This title has no full stop. It ends at 126, and its 43 dots reach 384 as well. Nothing must
    // be added to it.
    lines.insert(lines.end(), {{72, 598, "The lakes"}, {126, 598, std::string(43, '.')}, {384, 598, "14"}});
    EXPECT_EQ(Described({ShownLines(lines)}), "The harbour.\t12\nThe harbour.\t12\nThe harbour.\t12\nThe lakes\t14\n");
}

// As the address does beside the number of a bill.
TEST(Blocks, TextBesideATableIsACellOfIt) {
    // A grid of two rows and two columns, 160 by 40 points, with its lower left corner at x and y.
    const auto grid = [](double x, double y) {
        return Rule(x, y, 160, 0.5) + Rule(x, y + 20, 160, 0.5) + Rule(x, y + 40, 160, 0.5) + Rule(x, y, 0.5, 40) +
               Rule(x + 80, y, 0.5, 40) + Rule(x + 160, y, 0.5, 40);
    };
    const std::vector<Line> bill{{290, 648, "No"}, {370, 648, "12"}, {290, 628, "Date"}, {370, 628, "1 May"}};
    // Puts the given lines on a page with the bill's table, which lies from 280 to 440 and from
    // 620 to 660.
    const auto with = [&](std::vector<Line> lines) {
        lines.insert(lines.end(), bill.begin(), bill.end());
        return ShownLines(lines) + grid(280, 620);
    };
    // The address has three lines between 650 and 626, all within the height of the table. It
    // becomes one cell in front of both rows, which is why the second row is described without it.
    EXPECT_EQ(
        Described({with({{72, 650, "Ada Miller"}, {72, 638, "1 Hill Road"}, {72, 626, "Folkham"}, {72, 560, "Hi"}})}),
        "|Ada Miller1 Hill RoadFolkham|No|12|\n|Date|1 May|\nHi\n");
    // What goes on below runs around it.
    std::vector<Line> text = TextFrom(650, 6);
    // The first three lines are cut to 30 letters and end at 252, before the table. The next three
    // are full and lie below it, so this text goes on.
    for (size_t i = 0; i < 3; ++i) text[i].text.resize(30);
    // The 24 signs are the two rows of the table and the start of the text, "abc", which therefore
    // isn't in a cell.
    EXPECT_EQ(Described({with(text)}).substr(0, 24), "|No|12|\n|Date|1 May|\nabc");
    // Two tables
    const std::vector<Line> other{{80, 648, "Sum"}, {160, 648, "9.50"}, {80, 628, "Tax"}, {160, 628, "1.50"}};
    // The second table ends at 232 and the first begins at 280. Both have the same heights, so
    // they are rows of one table with an empty cell between them.
    EXPECT_EQ(Described({with(other) + grid(72, 620)}), "|Sum|9.50||No|12|\n|Tax|1.50||Date|1 May|\n");
}

// A frame, every other row in a colour, and no line between the columns
TEST(Blocks, BackgroundsTellCells) {
    // Four rows 14 points apart in a frame, without a line between them or between the columns.
    // Where the columns part is seen from the grounds of two rows only.
    std::vector<Line> lines;
    std::string drawn = "0.8 g\n", rows;
    for (int i = 0; i < 4; ++i) {
        const double y = 640 - 14 * i;
        const std::string letter(1, static_cast<char>('a' + i));
        // Three grounds that touch: 100, 80 and 120 points wide, from 72 on. Each begins 4 points
        // below its baseline and is as high as the row.
        if (i % 2 == 0) drawn += Rule(72, y - 4, 100, 14) + Rule(172, y - 4, 80, 14) + Rule(252, y - 4, 120, 14);
        // The first column is filled only where the row has a ground, so that rows with an empty
        // first cell must not be joined to the ones above.
        if (i % 2 == 0) lines.push_back({76, y, "Lamps of kind " + letter});
        lines.insert(lines.end(), {{176, y, "harbour " + letter}, {256, y, letter + " b c"}});
        rows += (i % 2 ? "|" : "|Lamps of kind " + letter) + "|harbour " + letter + '|' + letter + " b c|\n";
    }
    drawn +=
        "f 0 g " + Rule(72, 594, 300, 0.5) + Rule(72, 650, 300, 0.5) + Rule(72, 594, 0.5, 56) + Rule(372, 594, 0.5, 56);
    EXPECT_EQ(Described({drawn + "f " + ShownLines(lines)}), rows);
}

// Settings and programs stand in columns, too, but in a font of their own.
TEST(Blocks, CodeIsNoTable) {
    // Prose in Helvetica, as a page of a manual has it around its settings.
    std::vector<Line> lines;
    for (int i = 0; i < 6; ++i)
        lines.push_back({72, 680.0 - 12 * i, "The harbour will still need all of these lamps.", 10, "H"});
    const char* const settings[][2] = {
        {"lamp", "first"}, {"kind_of_light", "12"}, {"colour", "yellow"}, {"fitted", "4"}};
    // The same names and values in both fonts. In Courier they are code, and in the font of the
    // prose a table.
    for (const char* font : {"F", "H"}) {
        std::vector<Line> page = lines;
        for (int i = 0; i < 4; ++i) {
            page.push_back({90, 590.0 - 12 * i, settings[i][0], 10, font});
            page.push_back({220, 590.0 - 12 * i, settings[i][1], 10, font});
        }
        // A bar would show a table. The comparison says that there is none in Courier and that
        // there is one in Helvetica.
        EXPECT_EQ(Described({ShownLines(page)}).find('|') == std::string::npos, *font == 'F') << font;
        // On a page of its own, too
        const std::vector<Line> alone(page.begin() + 6, page.end());
        EXPECT_EQ(Described({ShownLines(alone), ShownLines(lines)}).find('|') == std::string::npos, *font == 'F');
    }
}

// One row has a label and no sums. It has the same distance of 20 points as the others, so it is a
// row with empty cells, not a text that parts the table in two.
TEST(Blocks, LabelsStayBetweenTheRowsOfTheirTable) {
    std::vector<Line> lines = TextFrom(660, 2);
    // A label without sums is drawn alone when null is given. The last sum is used only together
    // with the first.
    const auto row = [&](double y, const char* label, const char* sum, const char* last) {
        lines.push_back({80, y, label});
        if (sum) lines.insert(lines.end(), {{300, y, sum}, {380, y, last}});
    };
    row(620, "Net profit", "233", "201");
    row(600, "Other income:", nullptr, nullptr);
    row(580, "Changes in value", "318", "644");
    row(560, "Other changes", "235", "845");
    const std::string text = Described({ShownLines(lines)});
    EXPECT_EQ(text.substr(text.find('|')),
              "|Net profit|233|201|\n|Other income:|||\n|Changes in value|318|644|\n|Other changes|235|845|\n");
}

// A list of contents has lines with dots and others without, and a bill has addresses above its sums.
TEST(Blocks, TextBetweenRowsPartsTables) {
    // In the first page lines with and without dots alternate, and all have a number at 400. In
    // the second, two columns of addresses stand 28 points above the rows of the bill.
    std::vector<Line> contents, bill;
    for (int i = 0; i < 6; ++i) {
        const double y = 640 - 14 * i;
        const std::string number = std::to_string(i + 1);
        // The lines with an even index begin with a number at 72, the others with their title at
        // 100. That gives rows of three texts and rows of two, by turns.
        if (i % 2 == 0) contents.push_back({72, y, number});
        contents.push_back({100, y, i % 2 ? "Section .........." : "Chapter"});
        contents.push_back({400, y, number + "0"});
    }
    EXPECT_EQ(Described({ShownLines(contents)}),
              "1\tChapter\t10\nSection\t20\n3\tChapter\t30\nSection\t40\n5\tChapter\t50\nSection\t60\n");
    // Four lines with two texts each at 72 and 300, as rows of two columns. The rows of the bill
    // have four texts in other places.
    for (const auto& [y, left, right] : {std::tuple{640, "From", "To"},
                                         {628, "A. Smith", "B. Jones"},
                                         {616, "Harbour 1", "Station Road 2"},
                                         {604, "Bristol", "Leeds"}}) {
        bill.push_back({72, static_cast<double>(y), left});
        bill.push_back({300, static_cast<double>(y), right});
    }
    for (int i = 0; i < 2; ++i) {
        const double y = 540 - 12 * i;
        // The entries begin at 90 and have three numbers each. They have to be a table of their
        // own, in which the addresses don't add cells.
        bill.insert(bill.end(),
                    {{90, y, i ? "Lamps" : "Two visits"}, {200, y, "2,00"}, {260, y, "37,50"}, {340, y, "75,00"}});
    }
    const std::string text = Described({ShownLines(bill)});
    // Looks only for the two rows as they should be. How the addresses are described is left open.
    EXPECT_NE(text.find("|Two visits|2,00|37,50|75,00|\n|Lamps|2,00|37,50|75,00|\n"), text.npos) << text;
}

// Also those that a chapter has, which counts like an item and comes without dots.
TEST(Blocks, NumbersOfContentsStandAtTheEnd) {
    // Full lines below the list settle the width of the text.
    std::vector<Line> lines = TextFrom(500, 6);
    for (int i = 0; i < 4; ++i) {
        const std::string number = std::to_string(i + 1);
        // The number of an item and that of its page are the same, 1 to 4. The one at 72 is the
        // mark, and the one at 394 has to stay in the text behind a tab.
        lines.push_back({72, 640.0 - 14 * i, number + "."});
        lines.push_back({98, 640.0 - 14 * i, i % 2 ? "Lakes ...................." : "Harbours"});
        lines.push_back({394, 640.0 - 14 * i, number});
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    for (size_t i = 0; i < 4; ++i) {
        const auto& text = std::get<ParagraphBlock>(document.sections.at(0).blocks.at(i));
        EXPECT_EQ(TextOf(text), (i % 2 ? "Lakes\t" : "Harbours\t") + std::to_string(i + 1));
        ASSERT_EQ(text.tabs.size(), 1u);
        // Only the second and the fourth entry have dots. The tab of the others leads to the same
        // place without any.
        EXPECT_TRUE(text.tabs[0].isRight && text.tabs[0].hasDots == (i % 2 == 1));
        // The number ends at 394 + 6 = 400, which is 328 from the side of the text at 72. For a
        // tab that sets to the right, the end of the number counts and not its start.
        EXPECT_NEAR(text.tabs[0].position, 328, 1);
    }
}

// What stands around tables may look like the rows of another one that reaches over them.
TEST(Blocks, TheLastLabelOfATableHasItsSecondLine) {
    // Each label has a second line, 12 points below the first, and the rows are 36 points apart.
    std::vector<Line> lines;
    std::string described;
    for (int i = 0; i < 4; ++i) {
        const std::string label = std::string(1, static_cast<char>('A' + i)) + "olk:";
        lines.insert(lines.end(), {{72, 640.0 - 36 * i, label, 10, "B"}, {260, 640.0 - 36 * i, "Harbour"}});
        // Nothing stands beside it, also in the last row, below which no further row shows where
        // the table ends.
        lines.push_back({72, 628.0 - 36 * i, "in grey"});
        described += '|' + label + " in grey|Harbour|\n";
    }
    EXPECT_EQ(Described({ShownLines(lines)}), described);
}

// The words of a real kind of page: texts at the top and at the foot, and between them four pairs
// of a name and a number, three close together and one 158 points below. Texts around them stand
// in places that could be columns as well.
TEST(Blocks, EachTableIsThereOnce) {
    const struct {
        // The edges of a word as they were measured, which aren't those of Courier. The loop below
        // stretches the letters until the word fits between them.
        double left, y, right;
        std::string text;
    } words[] = {
        {30, 415, 50, "5.1."},    {56, 415, 91, "Tables"},    {151, 395, 179, "table"},  {399, 395, 462, "floats"},
        {201, 297, 230, "Data2"}, {255, 297, 291, "0.67890"}, {201, 284, 230, "Data3"},  {255, 284, 291, "0.54321"},
        {201, 270, 230, "Data4"}, {255, 270, 291, "0.09876"}, {201, 112, 230, "Data5"},  {255, 112, 291, "0.11111"},
        {30, 56, 35, "a"},        {40, 56, 53, "bit"},        {58, 56, 102, "cramped."}, {110, 56, 129, "You"},
        {134, 56, 150, "can"},    {155, 56, 172, "add"},      {177, 56, 202, "extra"},   {206, 56, 232, "space"},
        {237, 56, 264, "above"},  {269, 56, 278, "or"},       {283, 56, 310, "below"},   {315, 56, 320, "a"},
        {325, 56, 342, "row"},    {347, 56, 372, "using"},    {444, 56, 462, "and"},     {388, 17, 392, "4"}};
    std::string content;
    for (const auto& [left, y, right, text] : words) {
        const double width = 6.0 * static_cast<double>(text.size());
        // The scale in percent: "Data2" would be 30 points wide and has 29 between 201 and 230, so
        // it is set at 96.7. It is set for each word, as it would stay in force for the next.
        content += std::to_string(100 * (right - left) / width) + " Tz " + Line{left, y, text}.Shown();
    }
    const std::string text = Described({content});
    // The first and the last place are the same only if the name is there once. A table that was
    // found twice, alone and as part of a larger one, would repeat it.
    EXPECT_EQ(text.find("Data4"), text.rfind("Data4")) << text;
}

// Word makes a blank in a mark's look as small as that.
TEST(Blocks, BlanksBehindMarksAreThoseOfTheText) {
    // The mark of 7 points lies 2 below the line and ends at 130.2, and the next word begins at
    // 136. The blank lies between a small sign and a large one and could be given to either.
    const DocumentBlocks document =
        BlocksOf({ShownLines({{72, 600, "the water"}, {126, 598, "0", 7}, {136, 600, "and the harbour"}})});
    std::string marks;
    for (const BlockPiece& piece : std::get<ParagraphBlock>(document.sections.at(0).blocks.at(0)).pieces) {
        if (piece.look.isLowered) marks += '[' + base::EncodeUtf8(piece.text) + ']';
    }
    // The brackets show each lowered piece by itself: the sign alone, without the blank behind it.
    EXPECT_EQ(marks, "[0]");
}

// The line below their heads is none of a fraction.
TEST(Blocks, NumbersInColumnsAreNoFormula) {
    // Three columns of short texts at 100, 140 and 180, with letters and signs like "<1" that a
    // formula might have.
    std::vector<Line> lines;
    for (int row = 0; row < 4; ++row) {
        // The first row is 16 points above the second and the others are 12 apart. The 4 points
        // more are the room for the line.
        const double y = 600 - 12 * row - (row > 0 ? 4 : 0);
        const std::string number = std::to_string(row);
        lines.push_back({100, y, row == 0 ? "x" : number + ".5"});
        lines.push_back({140, y, row == 0 ? "y" : "<" + number});
        lines.push_back({180, y, row == 0 ? "z" : number + "0"});
    }
    // The line at 594 lies between "x y z" and the numbers, as that of a fraction would. Each row
    // has to stay a line with tabs, and nothing may move above or below another.
    EXPECT_EQ(Described({ShownLines(lines) + Rule(98, 594, 96, 0.5)}),
              "x\ty\tz\n1.5\t<1\t10\n2.5\t<2\t20\n3.5\t<3\t30\n");
}

// The five rows are 12 points apart, as the lines of the text above them. Only the headings have a
// little more room, 18 points.
TEST(Blocks, RowsMayBeAsCloseAsLines) {
    std::vector<Line> lines = TextFrom(680, 2);
    lines.insert(lines.end(), {{80, 640, "Group"}, {240, 640, "Hour"}, {340, 640, "Minutes"}});
    // Names of different lengths and no sentences, one of them in three words. None may be joined
    // with the next, though each could go on below.
    const char* const groups[] = {"The Harbour Band", "Lamps", "Benches", "Two Lamps", "Nobody"};
    std::string rows = "|Group|Hour|Minutes|\n";
    for (int i = 0; i < 5; ++i) {
        const std::string hour = std::to_string(i + 11) + ":15", minutes = std::to_string(i + 40);
        lines.insert(lines.end(), {{80, 622.0 - 12 * i, groups[i]}, {240, 622.0 - 12 * i, hour}});
        lines.push_back({340, 622.0 - 12 * i, minutes});
        rows += '|' + std::string(groups[i]) + '|' + hour + '|' + minutes + "|\n";
    }
    const std::string text = Described({ShownLines(lines)});
    EXPECT_EQ(text.substr(text.find('|')), rows);
}

// As those of tasks and of bills, which have no upright lines. Their rows are no further apart than lines.
TEST(Blocks, LevelLinesTellWhereRowsBegin) {
    // "Ask three firms for their" goes on with "prices" 12 points below, and "Paint" follows after
    // another 12. The distances are all the same, so only the drawn lines tell which texts share a
    // row.
    std::vector<Line> tasks = TextFrom(680, 2);
    tasks.insert(tasks.end(), {{80, 640, "Ask three firms for their"}, {260, 640, "Ann"}, {340, 640, "March"}});
    tasks.insert(tasks.end(), {{80, 628, "prices"}, {80, 616, "Paint"}, {260, 616, "Ben"}, {340, 616, "April"}});
    tasks.insert(tasks.end(), {{80, 604, "Sweep"}, {260, 604, "Ann"}, {340, 604, "May"}});
    std::string rules;
    // The lines lie at 649, 624, 612 and 600: the first row is 25 points high and has two lines,
    // the others 12 and have one.
    for (const double y : {600, 612, 624, 649}) rules += Rule(74, y, 320, 0.5);
    std::string text = Described({ShownLines(tasks) + rules});
    EXPECT_EQ(text.substr(text.find('|')),
              "|Ask three firms for their prices|Ann|March|\n|Paint|Ben|April|\n|Sweep|Ann|May|\n");

    std::vector<Line> bill = TextFrom(680, 2);
    double y = 652;
    std::string rows;
    for (int i = 0; i < 3; ++i) {
        const std::string number = std::to_string(i + 1);
        y -= 12;
        bill.insert(bill.end(), {{80, y, number}, {110, y, "A lamp for the harbour"}, {280, y, number}});
        // The values in the braces are worked out from left to right, so the price still uses the
        // height of the first line and the text after it the lower one.
        bill.insert(bill.end(), {{340, y, number + "0.50"}, {110, y -= 12, "with a foot"}});
        rows += "|" + number + "|A lamp for the harbour with a foot|" + number + "|" + number + "0.50|\n";
    }
    // Here it is the other way round: the height is lowered for the name, and the sum behind it
    // uses the new one. These rows have nothing in the first two columns and end the bill.
    for (const char* const name : {"Net", "Tax"}) bill.insert(bill.end(), {{280, y -= 12, name}, {340, y, "40.25"}});
    text = Described({ShownLines(bill)});
    EXPECT_EQ(text.substr(text.find('|')), rows + "|||Net|40.25|\n|||Tax|40.25|\n");
}

// Neither the list above the headings of minutes nor the title of a table is a part of it, whatever gaps they have.
TEST(Blocks, ATableBeginsAboveItsFirstLine) {
    // Two lines with a label and a text at 140, which is also where the headings and the entries
    // of the table begin. They look like rows of it.
    std::vector<Line> lines{{72, 640, "Here:"}, {140, 640, "Ann Baker, Ben Meyer and the people of the harbour"}};
    lines.insert(lines.end(), {{72, 626, "Chair:"}, {140, 626, "Ann"}, {140, 600, "Item"}, {360, 600, "Who"}});
    std::string rules;
    for (int i = 0; i < 3; ++i) {
        const double y = 580 - 30 * i;
        lines.insert(lines.end(), {{72, y, std::to_string(i + 1)}, {140, y, "The lamps at the harbour have to be"}});
        lines.insert(lines.end(), {{140, y - 12, "mended before winter."}, {360, y, "Ben"}});
        // The lines lie 12 points above each entry, at 592, 562 and 532. The headings at 600 are
        // above the first of them and still belong to the table, as its columns are below them.
        rules += Rule(68, y + 12, 340, 0.5);
    }
    std::string text = Described({ShownLines(lines) + rules});
    const std::string entry = "|The lamps at the harbour have to be mended before winter.|Ben|\n";
    // The line break in front of the headings says that the table begins there and that the list
    // above isn't in it. The heading of the first column is empty.
    EXPECT_NE(text.find("\n||Item|Who|\n|1" + entry + "|2" + entry + "|3" + entry), text.npos) << text;

    std::vector<Line> table = TextFrom(680, 2);
    // The title consists of two texts in bold with a gap of 10 points, 16 above the first row. By
    // its gap it could be a row with two cells.
    table.insert(table.end(), {{72, 636, "Table 1", 10, "B"}, {124, 636, "Hedges", 10, "B"}});
    std::string rows;
    const char* const cells[][4] = {{"Last cut", "wide", "high", "all"},
                                    {"2023", "6", "5", "11"},
                                    {"2024", "9", "1", "10"},
                                    {"2025", "7", "5", "12"}};
    for (int row = 0; row < 4; ++row) {
        rows += '|';
        for (int column = 0; column < 4; ++column) {
            // The first column begins at 72 and the others at 242, 312 and 382, so there is much
            // room behind the first.
            table.push_back({72.0 + (column ? 100 + 70 * column : 0), 620.0 - 12 * row, cells[row][column]});
            rows += std::string(cells[row][column]) + '|';
        }
        rows += '\n';
    }
    text = Described({ShownLines(table)});
    // Without a table, find gives npos, at which substr would throw. The smaller of the two makes
    // the text empty instead, and the comparison fails with a message.
    EXPECT_EQ(text.substr(std::min(text.find('|'), text.size())), rows);
}

// The sums of a bill stand closer to each other than its entries do.
TEST(Blocks, EachAmountOfATableHasItsRow) {
    // The entries are 20 points apart and the sums below them 13, so the sums could be taken for
    // lines of one cell.
    std::vector<Line> lines;
    // Prices end at 300 and amounts at 400, whatever their length. "Tax of 19 percent" has 17
    // letters and begins at 198, far to the left of the other prices.
    const auto addRow = [&](double y, const std::string& name, const std::string& price, const std::string& amount) {
        if (!name.empty()) lines.push_back({72, y, name});
        lines.push_back({300 - 6.0 * static_cast<double>(price.size()), y, price});
        lines.push_back({400 - 6.0 * static_cast<double>(amount.size()), y, amount});
    };
    addRow(600, "Paint for the doors", "62.50", "1,875.00");
    addRow(580, "Paint for the windows", "28.00", "392.00");
    addRow(560, "Brushes", "4.00", "48.00");
    // The names end here, and so the first cell of the last three rows is empty. Their amounts
    // each need a row.
    addRow(540, "", "Subtotal", "2,315.00");
    addRow(527, "", "Tax of 19 percent", "439.85");
    addRow(514, "", "Total", "2,754.85");
    EXPECT_EQ(Described({ShownLines(lines)}),
              "|Paint for the doors|62.50|1,875.00|\n"
              "|Paint for the windows|28.00|392.00|\n"
              "|Brushes|4.00|48.00|\n"
              "||Subtotal|2,315.00|\n"
              "||Tax of 19 percent|439.85|\n"
              "||Total|2,754.85|\n");
}

// Where lines part but some of the columns, as in many spreadsheets, the places of the numbers tell the others.
TEST(Blocks, NumbersSideBySideAreInCellsOfTheirOwn) {
    // A frame with one upright line at 150 and one level line below the headings. Three of the
    // four columns lie in one cell by its lines, and so do all rows below the headings.
    const std::string rules = Frame(72, 580, 320, 72) + Rule(150, 580, 0.5, 72) + Rule(72, 634, 320, 0.5);
    std::vector<Line> lines{{76, 640, "Site"}, {160, 640, "2022"}, {250, 640, "2023"}, {340, 640, "2024"}};
    std::string described = "|Site|2022|2023|2024|\n";
    double y = 640;
    for (const auto& [site, one, other, last] : {std::tuple{"Harbour", "107.30", "98.10", "112.75"},
                                                 {"Station", "80.25", "81.00", "79.90"},
                                                 {"Airport", "230.00", "251.40", "199.95"}}) {
        // The height is lowered with the first text, and the others in the braces are worked out
        // after it, so the whole row is 16 points below the last one.
        lines.insert(lines.end(), {{76, y -= 16, site}, {160, y, one}, {250, y, other}, {340, y, last}});
        described += std::string("|") + site + '|' + one + '|' + other + '|' + last + "|\n";
    }
    EXPECT_EQ(Described({rules + ShownLines(lines)}), described);
}

// The lines of one cell are no closer to each other, but there a sentence seldom ends where a line does.
TEST(Blocks, RowsBelowAHeadMayBeAsCloseAsLines) {
    // The headings are at 640 and the rows follow from 616 on, 12 points apart. Nothing but this
    // distance and the full stops shows rows, as no line is drawn.
    std::vector<Line> lines = TextFrom(700, 3);
    lines.insert(lines.end(), {{72, 640, "Value"}, {190, 640, "Meaning"}});
    std::string described = "|Value|Meaning|\n";
    double y = 628;
    // Each meaning is a sentence of its own with a full stop at its end, on each line. In one cell
    // of several lines that would hardly happen.
    for (const auto& [value, meaning] : {std::pair{"MESSY", "They may not be sorted."},
                                         {"SORTED", "They may still overlap."},
                                         {"NOT_OVERLAPPING", "They are not sorted."},
                                         {"TIDY", "They are all of that."}}) {
        lines.insert(lines.end(), {{72, y -= 12, value}, {190, y, meaning}});
        described += std::string("|") + value + '|' + meaning + "|\n";
    }
    const std::string text = Described({ShownLines(lines)});
    EXPECT_EQ(text.substr(text.find('|')), described);
}

// A list of contents has no more than a label, a title and a page's number.
TEST(Blocks, RowsMayBeginWithADayOrANumber) {
    // The days look like labels of a list, and each row has four texts, more than the entry of a
    // list of contents would have.
    std::vector<Line> lines;
    std::string described;
    double y = 640;
    for (const auto& [day, home, guests, result] : {std::tuple{"03.09.", "Altdorf", "Neustadt", "2:1"},
                                                    {"10.09.", "Neustadt", "Seehausen", "0:0"},
                                                    {"11.09.", "Seehausen", "Altdorf", "3:5"}}) {
        // Rows are 14 points apart, and all four texts of a row use the height that is lowered
        // with the day.
        lines.insert(lines.end(), {{72, y -= 14, day}, {120, y, home}, {200, y, guests}, {290, y, result}});
        described += std::string("|") + day + '|' + home + '|' + guests + '|' + result + "|\n";
    }
    EXPECT_EQ(Described({ShownLines(lines)}), described);
}

// The longest line of one is no longer than it had to be: there is room up to the other one.
TEST(Blocks, AddressesSideBySideKeepTheirLines) {
    // The two lists have five lines each at the same heights. "Columbus, OH 43206" and "The Oak
    // Street Inn" are the longest with 18 letters, which end at 180, while the other column begins
    // at 300.
    const char* const bill[] = {"BILL TO", "Mrs Clara Wood", "The Oak Street Inn", "77 Oak Street",
                                "Columbus, OH 43206"};
    const char* const ship[] = {"SHIP TO", "The Oak Street Inn", "Rear entrance", "79 Oak Street",
                                "Columbus, OH 43206"};
    std::vector<Line> lines = TextFrom(680, 4);
    std::string rows;
    for (int i = 0; i < 5; ++i) {
        const double y = 620 - 12 * i - (i > 0 ? 2 : 0);
        lines.insert(lines.end(), {{72, y, bill[i]}, {300, y, ship[i]}});
        rows += '|' + std::string(bill[i]) + '|' + ship[i] + "|\n";
    }
    const std::string text = Described({ShownLines(lines)});
    EXPECT_EQ(text.substr(text.find('|')), rows);
}

// As on a page of an encyclopedia: the table parts no paragraph beside it, and has its title.
TEST(Blocks, ATableBesideTextKeepsItsTitle) {
    // The text has 12 lines in two paragraphs, the second 8 points lower and again beginning with
    // "The". It ends at 228, and the table beside it begins at 270.
    std::vector<Line> lines;
    for (int i = 0; i < 12; ++i) {
        const std::string start = i == 0 || i == 5 ? "The " : "the ";
        lines.push_back({72, 680.0 - 12 * i - (i > 4 ? 8 : 0),
                         start + "lamps of the harbour " + std::string(1, static_cast<char>('a' + i))});
    }
    // "Harbour" stands at 674, above the grid that begins at 660, and about in its middle. It is
    // expected as the first row.
    lines.insert(lines.end(), {{310, 674, "Harbour"}, {276, 646, "Lamps"}, {372, 646, "12"}});
    lines.insert(lines.end(), {{276, 626, "Keeper"}, {372, 626, "Ann"}, {276, 606, "Boats"}, {372, 606, "Two"}});
    std::string grid;
    // Three rows of 20 points and two columns, beside the lines of the text from 660 to 600. The
    // heights of text and table are mixed, so reading across the page would tear the paragraph.
    for (const int y : {600, 620, 640, 660}) grid += Rule(270, y, 180, 0.5);
    for (const int x : {270, 366, 450}) grid += Rule(x, 600, 0.5, 60);
    const std::string text = Described({ShownLines(lines) + grid});
    EXPECT_NE(text.find("|Harbour|\n|Lamps|12|\n|Keeper|Ann|\n|Boats|Two|\n"), text.npos) << text;
    // Three lines of the first paragraph in a row, with nothing of the table between them.
    EXPECT_NE(text.find("harbour a the lamps of the harbour b the lamps"), text.npos) << text;
}

// What is beside two lines stands between them.
TEST(Blocks, CellsMayStandInTheMiddleOfTheirRows) {
    // Two full lines above the table, so that its rows can be told from the usual text.
    std::vector<Line> lines = TextFrom(680, 2);
    lines.insert(lines.end(), {{72, 640, "lamps"}, {180, 640, "How many there are"}});
    // "keeper" at 620 is exactly between the lines at 626 and 614, and in the next row it is "Not
    // at night" at 594, between 600 and 588. These heights are 6 points apart, less than a line,
    // and none of them is shared.
    lines.insert(lines.end(), {{180, 626, "Who looks after them"}, {72, 620, "keeper"}, {180, 614, "in the evening"}});
    lines.insert(lines.end(), {{72, 600, "in the"}, {180, 594, "Not at night"}, {72, 588, "harbour"}});
    lines.insert(lines.end(), {{72, 574, "price"}, {180, 574, "Of one lamp"}});
    const std::string text = Described({ShownLines(lines)});
    EXPECT_EQ(text.substr(text.find('|')),
              "|lamps|How many there are|\n|keeper|Who looks after them in the evening|\n"
              "|in the harbour|Not at night|\n|price|Of one lamp|\n");
}

// As those of plans to choose from: they are no text beside another one.
TEST(Blocks, CellsInTheMiddleOfTheirRowsAreNoSender) {
    // Rows whose first cell may have two lines, while the others stand in the middle of them, and
    // with lines between the rows but no upright ones.
    std::vector<Line> lines;
    std::string rules, rows;
    // The slash shows where the text of the first cell is broken on the page. In the expected text
    // it becomes a blank.
    const std::vector<std::vector<std::string>> cells{{"Number of users", "1", "5"},
                                                      {"As many boxes for letters as/you like to have", "-", "all"},
                                                      {"Storage", "5 GB", "1 TB"},
                                                      {"Help by phone each day in the/morning", "-", "yes"},
                                                      {"Price", "free", "9 euros"}};
    double y = 640;
    for (const std::vector<std::string>& row : cells) {
        // No slash means one line and no extra height. With one, the row is 12 points higher, and
        // the other cells stand 6 below the first line.
        const size_t part = row[0].find('/');
        const double height = part == std::string::npos ? 0 : 12;
        lines.push_back({72, y, row[0].substr(0, part)});
        if (height > 0) lines.push_back({72, y - height, row[0].substr(part + 1)});
        lines.insert(lines.end(), {{260, y - height / 2, row[1]}, {340, y - height / 2, row[2]}});
        std::string text = row[0];
        std::ranges::replace(text, '/', ' ');
        rows += '|' + text + '|' + row[1] + '|' + row[2] + "|\n";
        // The next row begins 18 points below the last line of this one, and the line is drawn 11
        // above its text, so it lies between them.
        y -= height + 18;
        rules += Rule(68, y + 11, 340, 0.5);
    }
    EXPECT_EQ(Described({ShownLines(lines) + rules}), rows);
}

// Each sum is two texts, a sign and a number, so the table has five columns, while there are only
// two headings.
TEST(Blocks, HeadingsOfATableReachOverItsColumns) {
    std::vector<Line> lines = TextFrom(660, 2);
    lines.insert(lines.end(), {{176, 612, "Group equity"}, {316, 612, "Total value"}});
    // The signs stand at 180 and 320 and the numbers at 240 and 360. "Group equity" reaches from
    // 176 to 248 and so over the first pair, and "Total value" from 316 to 382 over the second.
    for (int i = 0; i < 4; ++i) {
        const double y = 590 - 20 * i;
        const std::string sum = std::to_string(i + 3);
        lines.insert(lines.end(), {{80, y, "Balance " + sum}, {180, y, "$"}, {240, y, "7" + sum + "1"}});
        lines.insert(lines.end(), {{320, y, "$"}, {360, y, "8" + sum + "1"}});
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    const auto& table = std::get<TableBlock>(document.sections.at(0).blocks.at(1));
    std::string cells;
    for (const TableCellBlock& cell : table.rows[0].cells) {
        // The number of columns that a cell covers, and then its text. The first cell is empty and
        // covers one, and the headings cover two each.
        cells += std::to_string(cell.columns) + ' ';
        if (!cell.paragraphs.empty()) cells += TextOf(cell.paragraphs[0]) + ' ';
    }
    EXPECT_EQ(cells, "1 2 Group equity 2 Total value ");
}

// Three pages with three lines each. Head and foot stand between the text of one page and that of
// the next, and once they are taken out, the text is one.
TEST(Blocks, RunningHeadsAreToldOnceAndTextGoesOnBehindThem) {
    std::vector<std::string> pages;
    for (int i = 0; i < 3; ++i) {
        std::vector<Line> lines = TextFrom(620, 3);
        lines.push_back({72, 670, "Annual report", 8});
        lines.push_back({240, 40, std::to_string(i + 7), 8});
        pages.push_back(ShownLines(lines));
    }
    const DocumentBlocks document = BlocksOf(pages);
    ASSERT_EQ(document.sections.size(), 1u);
    // One block for the nine lines: neither a head left in the text nor the end of a page may part
    // them. Pages with much room below them are no reason either, as their lines are full.
    EXPECT_EQ(document.sections[0].blocks.size(), 1u) << Described(pages);
    EXPECT_EQ(HeadsOf(document), "7: Annual report/_/#\n");
}

// The marks are raised by 4 points and set in 6, right behind their words: "The harbour" has 11
// letters and ends at 138. The notes begin with the same numbers in 5 points, below a line at 110.
TEST(Blocks, FootnotesHangOnTheirMarks) {
    std::vector<Line> lines{
        {72, 600, "The harbour"},     {138, 604, "1", 6},       {144, 600, "is cold, and so are both of its libraries"},
        {390, 604, "2", 6},           {72, 588, "everywhere."}, {72, 100, "1", 5},
        {76, 97, "Five degrees.", 8}, {72, 88, "2", 5},         {76, 85, "Nobody knows why.", 8}};
    const DocumentBlocks document = BlocksOf({ShownLines(lines) + Rule(72, 110, 100, 0.5)});
    EXPECT_EQ(Describe(document.sections.at(0).blocks.at(0)),
              "The harbour^1 is cold, and so are both of its libraries^2 everywhere.\n");
    // Numbers count from 1 in the text and from 0 in this list. The notes come without their
    // numbers.
    ASSERT_EQ(document.footnotes.size(), 2u);
    EXPECT_EQ(TextOf(document.footnotes[0].text[0]) + TextOf(document.footnotes[1].text[0]),
              "Five degrees.Nobody knows why.");
}

// An exponent that is the same number is no mark, and a page's star is none that is counted.
TEST(Blocks, EachFootnoteHasOneMark) {
    std::vector<Line> lines{{72, 600, "The harbour has 38 m"},
                            {192, 604, "1", 6},
                            {200, 600, "of water."},
                            {254, 604, "1", 6},
                            {72, 588, "It is cold."},
                            {138, 592, "*", 6},
                            {72, 100, "1", 5},
                            {76, 97, "Five degrees.", 8},
                            {72, 88, "*", 5},
                            {76, 85, "Nobody knows why.", 8}};
    const DocumentBlocks document = BlocksOf({ShownLines(lines) + Rule(72, 110, 100, 0.5)});
    std::string text;
    for (const DocumentBlock& block : document.sections.at(0).blocks) text += Describe(block);
    // The exponent stays a plain 1 in the text, and the one behind the sentence refers to the
    // note. The star is the second footnote of the document and is told by its place.
    EXPECT_EQ(text, "The harbour has 38 m1 of water.^1\nIt is cold.^2\n");
    ASSERT_EQ(document.footnotes.size(), 2u);
    // An empty mark says that the note is numbered by the word processor. A star can't be counted,
    // so it is kept as a mark of its own.
    EXPECT_EQ(document.footnotes[0].mark, u"");
    EXPECT_EQ(document.footnotes[1].mark, u"*");
}

// As authors and their addresses do.
TEST(Blocks, MarksMayStandTogether) {
    // "2,3" is one raised text that refers to two notes. The names are 24 points apart and more,
    // so there is a tab between them and the marks have to stay with their own name.
    const std::vector<Line> lines{{72, 600, "Ann Baker"}, {126, 604, "1", 6},          {150, 600, "Ben Miller"},
                                  {210, 604, "2,3", 6},   {72, 100, "1", 5},           {76, 97, "Harbour Office", 8},
                                  {72, 88, "2", 5},       {76, 85, "Town Library", 8}, {72, 76, "3", 5},
                                  {76, 73, "School", 8}};
    const DocumentBlocks document = BlocksOf({ShownLines(lines) + Rule(72, 110, 100, 0.5)});
    // The comma between the two marks is kept as text.
    EXPECT_EQ(Describe(document.sections.at(0).blocks.at(0)), "Ann Baker^1\tBen Miller^2,^3\n");
    EXPECT_EQ(document.footnotes.size(), 3u);
}

TEST(Blocks, ARaisedNumberBelongsToTheCloserWord) {
    // "(1)" ends at 90 and the raised 1 stands from 92.5 to 96.1, where the next text begins at
    // once. The gap in front of it is 2.5 points and the one behind it none, so it belongs to the
    // words after it.
    const std::vector<Line> lines{{72, 600, "\\(1\\)"},
                                  {92.5, 604, "1", 6},
                                  {96.1, 600, "It is cold."},
                                  {164.5, 604, "2", 6},
                                  {168.1, 600, "So it goes."}};
    // The blank is in front of the number. With nothing below that it could refer to, it isn't a
    // footnote but a 1.
    EXPECT_EQ(Described({ShownLines(lines)}), "(1) 1It is cold. 2So it goes.\n");
}

// A short line above text of the usual size is no footnote's, and "1.3" no mark.
TEST(Blocks, TextBelowALineStaysText) {
    // The bold line at 400 begins with a 1, which is also the number of the footnote, but goes on
    // with a full stop and a 3.
    std::vector<Line> lines{
        {72, 600, "The harbour"}, {138, 604, "1", 6}, {144, 600, "is cold."}, {72, 400, "1.3 Lakes", 10, "B"}};
    for (const Line& line : TextFrom(380, 4)) lines.push_back(line);
    lines.insert(lines.end(), {{72, 100, "1", 5}, {76, 97, "Five degrees.", 8}});
    // Two rules: the one at 110 is 100 points long and has the note below it, and the one at 500
    // is 10 points long and stands above usual text. Only the first begins the notes.
    const DocumentBlocks document = BlocksOf({ShownLines(lines) + Rule(72, 110, 100, 0.5) + Rule(70, 500, 10, 0.5)});
    ASSERT_EQ(document.footnotes.size(), 1u);
    EXPECT_EQ(TextOf(document.footnotes[0].text[0]), "Five degrees.");
}

// Small lines at the end of a page that begin with a number which is also raised somewhere.
TEST(Blocks, WhatNoMarkRefersToStaysText) {
    // The twelve lines become one paragraph, the first line of each description.
    const std::vector<Line> above = TextFrom(620, 12);
    // Cuts that first paragraph off, so the cases give only what stands at the end of the page.
    const auto endOf = [&](const std::vector<Line>& lines) {
        const std::string text = Described({ShownLines(above) + ShownLines(lines)});
        return text.substr(text.find('\n') + 1);
    };
    // The raised 2 stands within the small lines themselves, behind "Bond sp", which is 33.6
    // points wide and ends at 105.6. A number in a note can't be the mark that refers to a note.
    EXPECT_EQ(endOf({{72, 400, "2 Layers .......... 8", 8},
                     {72, 390, "Bond sp", 8},
                     {105.6, 393, "2", 5},
                     {113, 390, "of it .... 9", 8}}),
              "2 Layers\t8\nBond sp2 of it\t9\n");
    // Here the raised 2 is in the text above, but it is an exponent, and the line that begins with
    // 3 has no mark at all. So these lines are entries of a list.
    EXPECT_EQ(endOf({{72, 420, "It has 38 m"},
                     {138, 424, "2", 6},
                     {72, 400, "2 Layers .......... 8", 8},
                     {72, 390, "3 Bonds ........... 9", 8}}),
              "It has 38 m2\n2 Layers\t8\n3 Bonds\t9\n");
    // The numbers have a full stop and count from 1, while only a 2 is raised somewhere. The two
    // lines are items of a list that happen to be small.
    EXPECT_EQ(endOf({{72, 420, "Gain |S|"},
                     {110, 424, "2", 6},
                     {72, 400, "1. It is a typical value.", 8},
                     {72, 390, "2. It was measured twice.", 8}}),
              "Gain |S|2\n1. It is a typical value.\n2. It was measured twice.\n");
}

// A page that is full of text and notes is followed by the next one. One that has room was ended on purpose.
TEST(Blocks, NotesTakeRoomFromThePage) {
    // Builds a page whose text ends 12 points below `lastLine`, with a note of eight lines at its
    // foot, and tells whether the text of the next page begins a page.
    const auto startsPage = [](double lastLine) {
        std::vector<Line> lines = TextFrom(lastLine + 12 * 9, 10);
        // Thirteen letters end at 150, where the mark of the note follows. The full stop ends the
        // text, so that the next page surely begins a paragraph.
        lines.push_back({72, lastLine - 12, "Cold harbour."});
        lines.push_back({150, lastLine - 8, "1", 6});
        // The lines of the note go from 125 down to 55, and their number stands in front of the
        // first. Their room isn't room that was left free.
        for (int i = 0; i < 8; ++i) lines.push_back({76, 125.0 - 10 * i, "Five degrees and some more.", 8});
        lines.push_back({72, 128, "1", 5});
        std::vector<Line> next = TextFrom(620, 20);
        const DocumentBlocks document = BlocksOf({ShownLines(lines) + Rule(72, 138, 100, 0.5), ShownLines(next)});
        EXPECT_EQ(document.footnotes.size(), 1u);
        return std::get<ParagraphBlock>(document.sections.at(0).blocks.back()).startsPage;
    };
    // The text ends at 148 and the line of the notes is at 138, so nothing more would have fitted.
    EXPECT_FALSE(startsPage(160));
    // It ends at 388 here, 250 points above that line, so the page was left on purpose and the
    // next one has to begin anew.
    EXPECT_TRUE(startsPage(400));
}

// Programs stretch Arabic words by a sign of which they don't say what it is: "8" is only its code.
TEST(Blocks, StretchedWordsAreWhole) {
    // The meanings of the codes 1 to 6: three Arabic letters, the digit 1, the sign that stretches
    // words, and a blank. Other codes, such as 38, have none, so all that is known of them is the
    // number itself.
    const std::string meanings =
        "1 begincodespacerange <00> <FF> endcodespacerange 6 beginbfchar <01> <0628> <02> <0643> <03> <0031> "
        "<04> <0647> <05> <0640> <06> <0020> endbfchar";
    std::string widths;
    // One width for each of the 64 codes from 0 to 63 that the font lists, all 0.6 of its size as
    // in the other tests.
    for (int i = 0; i < 64; ++i) widths += "600 ";
    // The codes are written in hexadecimal, two digits for each sign, and are drawn from left to
    // right as they are given.
    const auto file = [&](const std::string& codes) {
        return SmallPdf(
            {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 504 700]/Resources<</Font<</F 4 0 R>>>>/Contents 5 0 R>>",
             "<</Type/Font/Subtype/TrueType/BaseFont/Courier/FirstChar 0/LastChar 63/Widths[" + widths +
                 "]/ToUnicode 6 0 R>>",
             PdfStreamText("BT /F 10 Tf 72 600 Td <" + codes + "> Tj ET"), PdfStreamText(meanings)});
    };
    // Reads one page without tags and gives its first block.
    const auto read = [&](const std::string& codes) {
        const OpenedPdf opened(file(codes));
        std::vector<PageSheet> sheets(1);
        EXPECT_EQ(pdfReadSheet(opened.document, 1, &sheets[0]), -1);
        const DocumentBlocks document = ArrangeSheets(std::move(sheets), {});
        return Describe(document.sections.at(0).blocks.at(0));
    };
    // From the left, as they stand on the page
    EXPECT_EQ(read("0238380102"), "\u0643\u0628\u0643\n");
    // The stretching sign is known here by its meaning, and leaves the word in the same way as the
    // codes without one. Between the letters neither of them is text.
    EXPECT_EQ(read("02050102"), "\u0643\u0628\u0643\n");
    EXPECT_EQ(read("02030102"),
              "\u0643\u0628"
              "1\u0643\n")
        << "a digit that is said to be one";
    // Codes without a meaning stand for their own letters when there is nothing Arabic beside
    // them. Dropping them in general would lose this word.
    EXPECT_EQ(read("41424243"), "ABBC\n") << "no Arabic";
    // The sign stands at the left, which is the end of an Arabic word, and isn't between two
    // letters. There it is kept.
    EXPECT_EQ(read("0504"), "\u0647\u0640\n") << "an abbreviation";

    // To find and to copy; 29 is the code of a bracket.
    const OpenedPdf opened(file("0229290102"));
    const char16_t* text = nullptr;
    uint32_t length = 0;
    ASSERT_EQ(pdfExtractShownText(opened.document, 1, &text, &length), -1);
    // The shown text keeps the length of the word: the two signs without a meaning come as
    // stretching signs between the letters.
    EXPECT_EQ(std::u16string_view(text, length).substr(0, 5), u"\u0643\u0628\u0640\u0640\u0643");
    // The search is for the three letters without any sign between them, and has to find the word
    // although it is stretched by two.
    EXPECT_EQ(pdfFindPageWithText(opened.document, 1, 0, u"\u0643\u0628\u0643", 3), 1);
}

// Two columns of twelve lines at the same heights, so that reading across would mix them. The left
// one ends at 214 and the right one begins at 260.
TEST(Blocks, ColumnsAreReadOneAfterTheOther) {
    std::vector<Line> lines{{72, 660, "A heading that runs over both of the columns below", 14, "B"}};
    for (int i = 0; i < 12; ++i) {
        lines.push_back({40, 620.0 - 12 * i, "left column of thirty letters"});
        lines.push_back({260, 620.0 - 12 * i, "the right one has thirty, too"});
    }
    std::string left, right;
    // The whole left column and then the right one, as a single paragraph: no line ends a
    // sentence, so the text goes on from one column to the next.
    for (int i = 0; i < 12; ++i) {
        left += "left column of thirty letters ";
        right += "the right one has thirty, too ";
    }
    // Each line added a blank, and the last one isn't followed by anything.
    right.pop_back();
    EXPECT_EQ(Described({ShownLines(lines)}),
              "H1 A heading that runs over both of the columns below\n2 columns:\n" + left + right + "\n");

    // The title of a figure stands close to both.
    lines[0] = {150, 632, "Harbours of the northern coast", 8};
    // The title lies 12 points above the first line, as close as a further line of the columns
    // would. It reaches over the gap between them and so has to be read first.
    EXPECT_EQ(Described({ShownLines(lines)}), "Harbours of the northern coast\n2 columns:\n" + left + right + "\n");

    // They may stand close to each other, when each is drawn by itself.
    std::vector<Line> close(lines.begin() + 1, lines.end());
    // Sorting by the place keeps the heights within each column in order, so the content now has
    // all of the left column in front of the right one.
    std::ranges::stable_sort(close, {}, &Line::x);
    // Moves the right column to 220, 6 points behind the left one, as wide as a blank. The order
    // of drawing is then what tells columns from lines.
    for (Line& line : close) line.x = std::min(line.x, 40 + 29 * 6 + 6.0);
    EXPECT_EQ(Described({ShownLines(close)}), "2 columns:\n" + left + right + "\n");

    // A column that the tags name later stands beside the text.
    lines.erase(lines.begin());
    std::string first, second;
    for (int i = 0; i < 24; i += 2) first += std::to_string(i) + ' ', second += std::to_string(i + 1) + ' ';
    left.pop_back();
    // The tags name the right column first, and its text is expected first, though it stands at
    // the right. In the case below they name them as they stand.
    EXPECT_EQ(Described({Marked(lines)}, {Element("P", second), Element("P", first)}),
              "2 columns:\n" + right + "\n" + left + "\n");
    EXPECT_EQ(Described({Marked(lines)}, {Element("P", first), Element("P", second)}),
              "2 columns:\n" + left + "\n" + right + "\n");
}

// Programs that print a part of a web page write all of it. Whoever asks for text alone gets that.
// A word processor leaves none unless it is told to.
TEST(Blocks, ColumnsMayHaveNoRoomBetweenThem) {
    // Each line of the left column ends with a blank that is drawn: 28 letters and then the blank.
    const std::string left[] = {"The lamps by the harbour are ", "lit by old Hugo, who counts ",
                                "them before the night comes."};
    const std::string right[] = {"Nobody knows how many there", "are in winter, as the ships",
                                 "are gone and he sleeps."};
    std::vector<Line> lines;
    for (size_t i = 0; i < 3; ++i) lines.push_back({72, 600 - 12.0 * static_cast<double>(i), left[i]});
    // The right column begins 0.4 points behind the 28th letter, at 240.4, on top of that blank.
    // It can't be told by a gap, but by the order in which the lines were drawn.
    for (size_t i = 0; i < 3; ++i) lines.push_back({72 + 6 * 28 + 0.4, 600 - 12.0 * static_cast<double>(i), right[i]});
    // The left text ends with a full stop, and the right one begins a sentence. Both columns are
    // filled with one text, so it remains one paragraph.
    EXPECT_EQ(Described({ShownLines(lines)}),
              "2 columns:\nThe lamps by the harbour are lit by old Hugo, who counts them before the night comes. "
              "Nobody knows how many there are in winter, as the ships are gone and he sleeps.\n");
}

TEST(Blocks, TextThatClipsHideStaysOut) {
    // The clip covers the heights from 560 to 620, so of the three lines only the one at 600 is
    // seen. The Q ends it for what follows.
    const std::string content = "q 60 560 400 60 re W n\n" +
                                ShownLines({{72, 640, "Scrolled away."}, {72, 600, "In sight."}, {72, 500, "Below."}}) +
                                "Q\n" + ShownLines({{72, 400, "Not clipped."}});
    EXPECT_EQ(Described({content}), "In sight.\nNot clipped.\n");
    const OpenedPdf opened(DocumentOf({content}));
    PageSheet sheet;
    // The last argument asks for all text, also where a clip hides it. The four texts then have 2,
    // 2, 1 and 2 words.
    EXPECT_EQ(pdfReadSheet(opened.document, 1, &sheet, true), -1);
    EXPECT_EQ(sheet.words.size(), 7u);

    // The clip of a form ends with it, also where no path follows.
    const std::string page = "/Form Do 60 560 400 60 re f\n" + ShownLines({{72, 400, "Still there."}});
    // The form sets a clip and has no path or painting that would use it. The rectangle behind it
    // on the page comes after its end and must not become that clip, or "Still there." at 400
    // would be hidden.
    const OpenedPdf withForm(SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 504 700]/Resources<</Font<</F 4 0 R>>/XObject<</Form 6 0 R>>>>"
         "/Contents 5 0 R>>",
         "<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding<</Differences[173/sfthyphen]>>>>", PdfStreamText(page),
         "<</Type/XObject/Subtype/Form/BBox[0 0 9 9]/Length 2>>stream\nW \nendstream"}));
    EXPECT_EQ(pdfReadSheet(withForm.document, 1, &sheet), -1);
    // Both words of the line are there. This read is one without hidden text, so a clip left over
    // from the form would have taken them.
    EXPECT_EQ(sheet.words.size(), 2u);
}

TEST(Blocks, SlidesKeepTheirLookAndTheirLightTextCanBeRead) {
    // A white ground and an image over the whole slide. Behind them follow a blue square and the
    // white letters, none of which would be seen on white paper.
    const std::string ground = "1 g 0 0 700 500 re f q 700 0 0 500 0 0 cm BI /W 1 /H 1 /CS /G /BPC 8 ID x EI Q\n";
    const OpenedPdf opened(
        SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 700 500]/Resources<</Font<</F 4 0 R>>>>/Contents 5 0 R>>",
                  "<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding<</Differences[173/sfthyphen]>>>>",
                  PdfStreamText(ground + "0 0 1 rg 300 100 99 99 re f 1 g " + ShownLines({{72, 400, "White", 30}}))}));
    std::vector<PageSheet> sheets(1);
    // Asserted, as nothing that follows makes sense without the sheet.
    ASSERT_EQ(pdfReadSheet(opened.document, 1, &sheets[0]), -1);
    const DocumentBlocks blocks = ArrangeSheets(std::move(sheets));
    ASSERT_EQ(blocks.sections.size(), 1u);
    ASSERT_EQ(blocks.sections[0].blocks.size(), 2u);
    // The whole slide is one picture, which keeps its look, and the text comes once more behind it
    // to be read and changed.
    EXPECT_TRUE(std::get<PictureBlock>(blocks.sections[0].blocks[0]).isWholePage);
    const BlockLook& look = std::get<ParagraphBlock>(blocks.sections[0].blocks[1]).pieces.at(0).look;
    // The letters were white for the sake of the image behind them. Below the picture they stand
    // on paper, so they are black, have no colour behind them and are no longer 30 points high.
    EXPECT_EQ(look.color, 0u);
    EXPECT_EQ(look.highlight, -1);
    EXPECT_EQ(look.size, 10);  // the picture leaves it room on its page
}

TEST(Blocks, MarginNotesStandBesideTheText) {
    // The text begins at 40 and ends at 394, which leaves room for remarks at 412.
    const std::vector<Line> text = TextFrom(640, 12, 40);
    std::string joined;
    for (const Line& line : text) joined += line.text + ' ';
    joined.back() = '\n';
    std::vector<Line> lines = text;
    lines.push_back({412, 604, "A remark for", 8});
    lines.push_back({412, 594, "patient ones", 8});
    // The note is the block in front of the paragraph it stands beside, and the text is as whole
    // as without it.
    EXPECT_EQ(Described({ShownLines(lines)}), "A remark for patient ones\n" + joined);
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    const auto& note = std::get<ParagraphBlock>(document.sections.at(0).blocks.at(0));
    ASSERT_TRUE(note.margin);
    EXPECT_NEAR(note.margin->start, 412, 1);
    // The first line of the text is at 640 and the note at 604, so it hangs 36 points below the
    // start.
    EXPECT_NEAR(note.margin->offset, 36, 3);

    // The room between paragraphs is theirs.
    std::vector<Line> parted = TextFrom(640, 6, 40);
    parted.back().text = "It ends here.";
    for (const Line& line : TextFrom(540, 6, 40)) parted.push_back(line);
    parted[6].text[0] = 'A';
    parted.insert(parted.end(), {{412, 520, "A remark for", 8}, {412, 510, "patient ones", 8}});
    const DocumentBlocks spaced = BlocksOf({ShownLines(parted)});
    const std::vector<DocumentBlock>& blocks = spaced.sections.at(0).blocks;
    ASSERT_EQ(blocks.size(), 3u);
    // The note at 520 counts from where the first paragraph has ended. The next line there would
    // be at 568, and 568 - 520 is 48.
    EXPECT_NEAR(std::get<ParagraphBlock>(blocks[1]).margin.value().offset, 48, 4);
    // The same place gives the room above the second paragraph: 40 points from line to line less
    // the 12 of a line. The note in front must not take it away.
    EXPECT_NEAR(std::get<ParagraphBlock>(blocks[2]).before, 28, 2);

    // Each has a place of its own, and a long one reaches over the edge of the others.
    lines = TextFrom(640, 12, 120);
    // The remarks stand left of the text, which begins at 120 here, and end at 116 or 110. In 8
    // points a letter takes 4.8, so "lamps,benches" is 62.4 wide and begins at 53.6.
    for (const auto& [y, remark] : {std::pair(628.0, "lamps,benches"), {604.0, "a harbour"}, {568.0, "trains"}})
        lines.push_back({(y > 620 ? 116 : 110) - 4.8 * static_cast<double>(std::string(remark).size()), y, remark, 8});
    const DocumentBlocks remarks = BlocksOf({ShownLines(lines)});
    size_t notes = 0;
    for (const DocumentBlock& block : remarks.sections.at(0).blocks) {
        const auto& paragraph = std::get<ParagraphBlock>(block);
        // Each is set to the right, towards the text. The one that ends 6 points further out is
        // counted among them, too.
        notes += paragraph.margin && paragraph.align == ParagraphBlock::Align::End;
    }
    EXPECT_EQ(notes, 3u);

    // The numbers of endnotes belong to these.
    lines = TextFrom(640, 12, 40);
    // Small numbers at 40 and sentences at 60, as notes beside a text would stand. They follow
    // each other line by line, so they number what is beside them.
    for (const char* number : {"i", "ii", "iii", "iv"}) {
        // The last line is asked for its height before the next ones are added, so each endnote
        // lies 12 points below the one before.
        const double y = lines.back().y - 12;
        lines.push_back({40, y, number, 6});
        lines.push_back({60, y, "A remark for patient ones, and for those who read on."});
    }
    const DocumentBlocks endnotes = BlocksOf({ShownLines(lines)});
    for (const DocumentBlock& block : endnotes.sections.at(0).blocks)
        EXPECT_FALSE(std::get<ParagraphBlock>(block).margin) << Describe(block);

    // The numbers of rows stay in their table.
    lines = TextFrom(640, 12, 120);
    std::string rules;
    // A short word at the left of every second line, which could be a remark, but rules above each
    // of them and upright lines make them the first column.
    for (int i = 0; i < 6; ++i) {
        lines.push_back({84, 640.0 - 24 * i, std::string(1, static_cast<char>('p' + i)) + "ow"});
        rules += Rule(80, 650 - 24 * i, 412, 0.5);
    }
    for (const double x : {80, 116, 492}) rules += Rule(x, 506, 0.5, 144.5);
    rules += Rule(80, 506, 412, 0.5);
    const std::string table = Described({ShownLines(lines) + rules});
    EXPECT_TRUE(table.starts_with("|pow|") && table.find("|uow|") != table.npos) << table;

    // Prices stand beside the things that they are for.
    lines.clear();
    // Ten things with a price at 412 each, where the notes stood above. Here each line has one, at
    // the same height.
    for (int i = 0; i < 10; ++i) {
        lines.push_back({40, 640.0 - 12 * i, "Lamp with a shade and number " + std::to_string(10 + i)});
        lines.push_back({412, 640.0 - 12 * i, std::to_string(10 + i) + " pounds"});
    }
    for (const Line& line : TextFrom(500, 12, 40)) lines.push_back(line);
    EXPECT_NE(Described({ShownLines(lines)}).find("|Lamp with a shade and number 10|10 pounds|"), std::string::npos);
}

// Papers have no lines between the rows, and cells of several lines.
TEST(Blocks, SmallPrintAtTheEndOfAColumnDoesNotPartItsText) {
    // The left column has nine lines and the right one twelve. In the room below the left one
    // there is a note in small letters.
    std::vector<Line> lines;
    std::string left, right;
    for (int i = 0; i < 12; ++i) {
        const double y = 620.0 - 12 * i;
        // The comma keeps both steps under the condition: a line that isn't drawn must not be
        // expected either.
        if (i < 9) lines.push_back({40, y, "left column of thirty letters"}), left += "left column of thirty letters ";
        lines.push_back({260, y, "the right one has thirty, too"});
        right += i < 11 ? "the right one has thirty, too " : "the right one has thirty, too\n";
    }
    // At 488, which is 36 points below the last line of its column at 524 and level with the
    // twelfth line of the right one.
    lines.push_back({40, 488, "Write to the harbour at any time.", 8});
    // The sentence goes on from the left column to the right, and the small print comes after
    // both.
    EXPECT_EQ(Described({ShownLines(lines)}), "2 columns:\n" + left + right + "Write to the harbour at any time.\n");
}

TEST(Blocks, ColumnsOfOtherPagesTellThatShortLinesAreColumnsToo) {
    // The text makes pages with two clear columns at 40 and 260. The list has short entries at the
    // same two places.
    std::vector<Line> text, list;
    for (int i = 0; i < 12; ++i) {
        const double y = 620.0 - 12 * i;
        text.insert(text.end(), {{40, y, "left column of thirty letters"}, {260, y, "the right one has thirty, too"}});
    }
    for (int i = 0; i < 6; ++i) {
        const double y = 620.0 - 12 * i;
        // The names run backwards from "Folk" to "Aolk", so the last row is the one with an A in
        // both columns.
        const std::string name = std::string(1, static_cast<char>('F' - i)) + "olk";
        list.insert(list.end(), {{40, y, name + " at a harbour"}, {260, y, name + " by train"}});
    }
    const std::string page = ShownLines(text);
    // Gives an empty text if the description ends as it should, and otherwise the whole of it, so
    // that a failure shows what was found.
    const auto endsWith = [](const std::vector<std::string>& pages, std::string_view end) {
        const std::string described = Described(pages);
        return described.ends_with(end) ? std::string() : described;
    };
    // By itself the list is a table: each row has a name at both sides. Among pages with columns
    // the same list is read down the left side and then down the right.
    EXPECT_EQ(endsWith({ShownLines(list)}, "|Aolk at a harbour|Aolk by train|\n"), "");
    EXPECT_EQ(endsWith({page, page, ShownLines(list)},
                       "Bolk at a harbour\nAolk at a harbour\nFolk by train\n"
                       "Eolk by train\nDolk by train\nColk by train\n"
                       "Bolk by train\nAolk by train\n"),
              "");
}

// Of three columns the first two hold text, and the last one small tables.
TEST(Blocks, ColumnsAreEquallyWideWhateverStandsInThem) {
    // The third column holds short names at 330 and numbers at 400, under a heading in every
    // fourth line. Taken by its gaps, the page would have four columns.
    std::vector<Line> lines;
    for (int i = 0; i < 16; ++i) {
        const double y = 640.0 - 12 * i;
        // The columns begin 150 points apart, at 30, 180 and 330. That the distances are equal
        // tells which of the gaps parts columns.
        lines.insert(lines.end(), {{30, y, "some text of a column", 8}, {180, y, "or of the next to it", 8}});
        lines.push_back({330, y, i % 4 ? "lamp" + std::to_string(i) : "Lamps", 8});
        // A heading has no number beside it, so the small tables have four rows each, one of them
        // with a single text.
        if (i % 4) lines.push_back({400, y, std::to_string(7 * i), 8});
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    ASSERT_EQ(document.sections.size(), 1u);
    EXPECT_EQ(document.sections[0].columns, 3);
}

// Each has its heights for itself, so that they are read one after the other.
TEST(Blocks, AnAddressBelowAndBehindTheSenderIsNoColumn) {
    // The sender stands at the left from 680 to 656, the address at the right from 620 to 578, and
    // the letter below at 540. No height has texts at both sides.
    std::vector<Line> lines{
        {72, 680, "The Joinery Lark"}, {72, 668, "14 Tanner Street"},  {72, 656, "Hilltown LX 697"},
        {300, 620, "Mrs Clara Wood"},  {300, 606, "The Lime Trees"},   {300, 592, "25 Station Road"},
        {300, 578, "Hilltown LX 691"}, {72, 540, "Invoice number 31"}, {72, 520, "Dear Mrs Wood,"}};
    for (const Line& line : TextFrom(500, 3)) lines.push_back(line);
    const std::string text = Described({ShownLines(lines)});
    EXPECT_EQ(text.find("columns"), text.npos) << text;
    // The order is that of the heights. The last line of the sender is followed by the first of
    // the address, and that by the number of the invoice.
    EXPECT_NE(text.find("Hilltown LX 697\nMrs Clara Wood\n"), text.npos) << text;
    EXPECT_NE(text.find("Hilltown LX 691\nInvoice number 31\n"), text.npos) << text;
}

// Its lines stand at heights of their own: read across, they would part those of the letter.
TEST(Blocks, TheSenderBesideALetterIsOneText) {
    // The address stands at 640, 626 and 612, and the lines of the sender, at 412, from 645 down
    // in steps of 15, so most heights belong to one of them only.
    std::vector<Line> lines{{40, 640, "Mrs Clara Wood"}, {40, 626, "25 Station Road"}, {40, 612, "Hilltown LX 691"}};
    for (const Line& line : TextFrom(560, 20, 40)) lines.push_back(line);
    std::string sender;
    double y = 660;
    for (const char* line : {"Harbour and lamps", "Willi Wichtig", "Harbour Street 1", "12345 Harbour",
                             "Phone 0234512345", "willi@a.example", "All days until noon", "Saturdays too"}) {
        // Lowers the height before each line, so the first is at 645 and the last at 540, beside
        // the first lines of the letter, which begins at 560.
        lines.push_back({412, y -= 15, line, 8});
        sender += line + std::string("\n");
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    ASSERT_EQ(document.sections.size(), 1u);
    // Sorts the paragraphs by where they stand: those with a margin belong to the sender and the
    // rest to the letter. Each part is compared by itself.
    std::string beside, letter;
    for (const DocumentBlock& block : document.sections[0].blocks) {
        const auto& text = std::get<ParagraphBlock>(block);
        (text.margin ? beside : letter) += Describe(block);
        if (!text.margin) continue;
        // The place counts from the edge of the paper, so that the sender stays where it is when
        // the letter is changed.
        EXPECT_TRUE(text.margin->isOnPaper);
        EXPECT_NEAR(text.margin->start, 412, 1);
        EXPECT_NEAR(text.margin->offset, 42, 4) << "all lines stand in one frame";
    }
    EXPECT_EQ(beside, sender);
    // The address and the letter come without a line of the sender between them.
    EXPECT_TRUE(letter.starts_with("Mrs Clara Wood\n25 Station Road\nHilltown LX 691\nabcd ")) << letter;

    // Below it the text has more room than beside it.
    std::vector<Line> notice = TextFrom(560, 6, 40);
    notice.insert(notice.end(), {{40, 640, "all the lamps of the harbour are lit"}, {40, 628, "when a boat comes in"}});
    for (int i = 0; i < 6; ++i) notice.push_back({284, 645.0 - 10 * i, "Keeper " + std::to_string(i), 8});
    size_t narrow = 0;
    const DocumentBlocks narrower = BlocksOf({ShownLines(notice)});
    for (const DocumentBlock& block : narrower.sections.at(0).blocks) {
        const auto& text = std::get<ParagraphBlock>(block);
        // The two short lines are one sentence, and the paragraph has to keep more than 100 points
        // free at its end: the text reaches to 394, and the keepers begin at 284.
        narrow += TextOf(text).ends_with("are lit when a boat comes in") && text.end > 100;
    }
    EXPECT_EQ(narrow, 1u);

    // A poster has columns, also for those who only read its text.
    const OpenedPdf poster(DocumentOf({"0 0 0.4 rg 0 0 612 792 re f 1 g " + ShownLines(lines)}, {}, {}));
    std::vector<PageSheet> sheets(1);
    ASSERT_EQ(pdfReadSheet(poster.document, 1, &sheets[0], true), -1);
    const DocumentBlocks text = ArrangeSheets(std::move(sheets));
    for (const DocumentBlock& block : text.sections.at(0).blocks) {
        EXPECT_FALSE(std::get<ParagraphBlock>(block).margin);
    }

    // A table of the same height stays one.
    lines.resize(3);
    for (int i = 0; i < 3; ++i) lines.push_back({300, 640.0 - 14 * i, "Room " + std::to_string(i)});
    for (const DocumentSection& section : BlocksOf({ShownLines(lines)}).sections) {
        for (const DocumentBlock& block : section.blocks) EXPECT_TRUE(std::holds_alternative<TableBlock>(block));
    }
}

// Lines of school tests and forms stay as long as they are, and gaps within their sentences.
TEST(Blocks, WhatIsThereToWriteOnStaysInItsPlace) {
    // Two full lines as usual text, so that it is known how wide a line may be.
    std::vector<Line> lines = TextFrom(680, 2);
    const char* const people[] = {"Ann", "The keeper", "We", "Ben Meyer", "You"};
    std::string sentences;
    double y = 640;
    for (const std::string name : people) {
        // Sixteen dots within a sentence, with words behind them. They lead to no number of a
        // page, so they have to be kept as they were typed.
        const std::string gap = "................", rest = "mended the lamp.";
        lines.push_back({72, y, name + " " + gap + " " + rest});
        sentences += name + " " + gap + " " + rest + "\n";
        y -= 16;
    }
    // A line of 50 underscores is nothing but a place to write on. Two of them follow each other,
    // 16 points apart.
    lines.insert(lines.end(), {{72, y, "Why did they do so?"}, {72, y - 16, std::string(50, '_')}});
    lines.push_back({72, y - 32, std::string(50, '_')});
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    std::string text;
    for (const DocumentBlock& block : document.sections.at(0).blocks) text += Describe(block);
    // The sentences keep their dots and their line breaks, though there would be room behind each
    // of them. The underscores become a tab in an empty paragraph.
    EXPECT_TRUE(text.ends_with(sentences + "Why did they do so?\n\t\n\t\n")) << text;
    // The tab draws the line, so it keeps its length when somebody writes on it.
    EXPECT_TRUE(std::get<ParagraphBlock>(document.sections[0].blocks.back()).tabs.at(0).hasLine);
}

// Whoever folds it reads one third after the other. That with the title has nothing at its side.
TEST(Blocks, ALeafletHasThreeColumns) {
    // Two columns of nine lines at 30 and 190, and at the third place four titles that are centred
    // around 420.
    std::vector<Line> lines;
    std::string text;
    for (int column = 0; column < 2; ++column) {
        for (int i = 0; i < 9; ++i) {
            const std::string line = "lamps of the harbour " + std::to_string(10 * column + i);
            lines.push_back({30.0 + 160 * column, 600.0 - 14 * i, line});
        }
    }
    const char* const titles[] = {"The Harbour Lamps", "open all days", "from nine to noon", "and for children"};
    for (int i = 0; i < 4; ++i)
        lines.push_back({420 - 3.0 * static_cast<double>(std::string(titles[i]).size()), 590.0 - 24 * i, titles[i]});
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    EXPECT_EQ(document.sections.at(0).columns, 3);
    for (const DocumentBlock& block : document.sections[0].blocks) text += Describe(block);
    // The last line of the second column comes before the title: the third column is read last,
    // though the title stands near the top.
    EXPECT_LT(text.find("harbour 18"), text.find("The Harbour Lamps")) << text;
}

TEST(Blocks, AnAddressBesideALogoStaysAtTheSide) {
    // The letter begins at 560, and above it four lines end at 432, 6 points behind the end of its
    // lines.
    std::vector<Line> lines = TextFrom(560, 10);
    double y = 670;
    // The heights go from 659 to 626 in steps of 11, beside the logo, which reaches from 620 to
    // 670 at the left.
    for (const std::string line : {"Harbour and lamps", "Harbour Street 1", "Phone 0234512345", "willi@a.example"})
        lines.push_back({432 - 6.0 * static_cast<double>(line.size()), y -= 11, line});
    int beside = 0;
    const DocumentBlocks document = BlocksOf({ShownLines(lines) + Image(72, 620, 60, 50)});
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        const auto* text = std::get_if<ParagraphBlock>(&block);
        // Each of the four lines has to be set to the right and stand in the margin, beside the
        // logo instead of below it.
        beside += text && text->margin && text->align == ParagraphBlock::Align::End;
    }
    EXPECT_EQ(beside, 4);
}

// One that reaches further has no more room than the others.
TEST(Blocks, FullPagesEndAtOnePlace) {
    // Five pages that end at 88, except for the third, which has two more lines and ends at 64.
    std::vector<std::string> pages;
    for (int i = 0; i < 5; ++i)
        pages.push_back(ShownLines(TextFrom(640, 24)) + ShownLines(TextFrom(352, i == 2 ? 25 : 23)));
    const DocumentBlocks document = BlocksOf(pages);
    for (const DocumentSection& section : document.sections) {
        // Measured by the third page, the others would all have room for two further lines and
        // seem to end on purpose. None of the paragraphs may begin a page.
        for (const DocumentBlock& block : section.blocks) EXPECT_FALSE(std::get<ParagraphBlock>(block).startsPage);
    }
}

TEST(Blocks, PagesWithoutAFootTellNothingOfTheOthers) {
    // Fifty lines down to 52, lower than the text of the pages with a foot can go.
    const std::string footless = ShownLines(TextFrom(640, 24)) + ShownLines(TextFrom(352, 26));
    std::vector<std::string> pages{footless, footless};
    // These six pages end with a short line at 148, and their number stands at 80. On the first of
    // them "Lakes" is a title of 16 points, on the others a usual line.
    for (int i = 3; i < 9; ++i)
        pages.push_back(Line{72, 640, "Lakes", i == 3 ? 16.0 : 10.0}.Shown() + ShownLines(TextFrom(616, 22)) +
                        ShownLines(TextFrom(352, 17)) + Line{72, 148, "To the end."}.Shown() +
                        Line{250, 80, "Page " + std::to_string(i)}.Shown());
    const DocumentBlocks document = BlocksOf(pages);
    size_t breaks = 0;
    for (const DocumentSection& section : document.sections) {
        // Adds one for each paragraph that begins a page, as true counts as 1.
        for (const DocumentBlock& block : section.blocks) breaks += std::get<ParagraphBlock>(block).startsPage;
    }
    EXPECT_EQ(breaks, 1u) << "before the title alone: other text runs from one page to the next";
}

// The second page has two lines and much room below them. Its last line has no full stop and the
// next page goes on in the same size, so only the room tells that the text has ended.
TEST(Blocks, ATextThatHadRoomOnItsPageEndsThere) {
    const std::vector<Line> text = TextFrom(640, 2);
    // Lines from 640 to 76, so it is known how far down a page of this document goes.
    const std::string full = ShownLines(TextFrom(640, 24)) + ShownLines(TextFrom(352, 24));
    // The third page adds a paragraph to what the first two give. The comparison would also fail
    // if it changed how those are described.
    EXPECT_EQ(Described({full, ShownLines(text), Line{72, 640, "Article seventeen"}.Shown()}),
              Described({full, ShownLines(text)}) + "Article seventeen\n");
}

// An empty line would stay on the page before.
TEST(Blocks, ATitleKeepsTheRoomAboveItAtTheTopOfItsPage) {
    // Two pages full down to 64 show where pages begin, at 640. The third begins with a title at
    // 620.
    const std::string full = ShownLines(TextFrom(640, 24)) + ShownLines(TextFrom(352, 25));
    const DocumentBlocks document =
        BlocksOf({full, full, Line{72, 620, "Lakes", 12, "B"}.Shown() + ShownLines(TextFrom(600, 26))});
    const std::vector<DocumentBlock>& blocks = document.sections.at(0).blocks;
    const auto& title = std::get<ParagraphBlock>(blocks.end()[-2]);
    ASSERT_EQ(TextOf(title), "Lakes");
    // The 20 points that the title stands lower are room above it, kept in the paragraph itself.
    EXPECT_NEAR(title.before, 20, 3);
    // The block in front of the title is the text of the pages before. An empty paragraph there
    // would have been put in for the room.
    EXPECT_FALSE(std::get<ParagraphBlock>(blocks.end()[-3]).pieces.empty());
}

// Else the second name would go over to the next line.
TEST(Blocks, SignaturesMayReachOutOfTheText) {
    // The second name has 14 letters and ends at 444, which is 18 points beyond the lines of the
    // text at 426.
    const DocumentBlocks document =
        BlocksOf({ShownLines(TextFrom(640, 20)) +
                  ShownLines({{72, 300, "The president", 10}, {360, 300, "The instructor", 10}})});
    // A negative end lets the line reach out of the text. A little more than the 18 points is
    // asked for, so that the name still fits in letters that are slightly wider.
    EXPECT_LT(std::get<ParagraphBlock>(document.sections.at(0).blocks.back()).end, -20);
}

// Without, lines would be longer than they are.
TEST(Blocks, LettersThatFitIntoEachOtherStandCloserWhereTheyDid) {
    // Eight lines that show the same text, either as one string or with a number between the T and
    // the rest. In such a list 110 moves the next letter back by 0.11 of the size, 1.1 points at
    // 10.
    const auto areKernedWith = [](const char* shown) {
        std::string page;
        for (int i = 0; i < 8; ++i)
            page += "BT /H 10 Tf 1 0 0 1 72 " + std::to_string(600 - 12 * i) + " Tm [" + shown + "] TJ ET\n";
        return BlocksOf({page}).areLettersKerned;
    };
    EXPECT_TRUE(areKernedWith("(T)110(oday we take lamps)"));
    EXPECT_FALSE(areKernedWith("(Today we take lamps)"));
}

// Or a page with a line or two would come between.
TEST(Blocks, APageHasRoomLeftBeforeATitle) {
    // The first page has 20 lines down to 412, a bold title at 370 with more room above it, and
    // text down to 94. It is full to its last lines.
    const std::string page =
        ShownLines(TextFrom(640, 20)) + Line{72, 370, "Lamps", 10, "B"}.Shown() + ShownLines(TextFrom(358, 23));
    // The size of the single line on the second page decides whether it is usual text or a title.
    // The result is the room above "Lamps", the second block of the first page.
    const auto roomWith = [&](double size) {
        const DocumentBlocks document = BlocksOf({page, Line{72, 640, "Lakes", size}.Shown()});
        return std::get<ParagraphBlock>(document.sections.at(0).blocks.at(1)).before;
    };
    // With a title behind it, the page has to give up some of the room above "Lamps", so that its
    // last lines don't go over to a page of their own. Usual text may simply follow.
    EXPECT_GT(roomWith(10), roomWith(16));
}

// Its text may take a line or more than on paper.
TEST(Blocks, ASinglePageHasRoomBelowItsText) {
    // One page with the given number of lines, 12 points apart from 628 on. Those beyond the 26th
    // come from a second call that goes on at 316.
    const auto bottomWith = [](int lines, const std::string& foot) {
        const DocumentBlocks document = BlocksOf({ShownLines(TextFrom(628, std::min(lines, 26))) +
                                                  ShownLines(TextFrom(316, std::max(lines - 26, 0))) + foot});
        return document.sections.at(0).bottom;
    };
    // Twenty lines end at 400, far above the foot of the page, so the lower margin is as wide as
    // the upper one: 700 - 628 less 9 for the height of the letters is 63.
    EXPECT_NEAR(bottomWith(20, ""), 63, 3) << "the usual margin";
    // The 46 lines end at 88. A margin below 30 leaves some lines of room under them, so that a
    // text that grows a little stays on one page.
    EXPECT_LT(bottomWith(46, ""), 30) << "a full page";
    // A number at 50 is in the way, and the room for the text ends above it.
    EXPECT_GT(bottomWith(44, Line{250, 50, "1"}.Shown()), 50) << "but not over the foot";
}

TEST(Blocks, TablesMayReachOverColumns) {
    // Three columns over the whole width, at 44, 150 and 330, on a page whose text has two columns
    // below that, at 40 and 260.
    std::vector<Line> lines{{44, 660, "Method"}, {150, 660, "Idea"}, {330, 660, "Drawback"}};
    // Draws a row: the name in one line, and the two other cells in as many as they are given, 12
    // points apart.
    const auto row = [&](double y, const char* name, std::vector<const char*> idea, std::vector<const char*> drawback) {
        lines.push_back({44, y, name});
        for (size_t i = 0; i < idea.size(); ++i) lines.push_back({150, y - 12 * static_cast<double>(i), idea[i]});
        for (size_t i = 0; i < drawback.size(); ++i)
            lines.push_back({330, y - 12 * static_cast<double>(i), drawback[i]});
    };
    // The rows are 24 points apart and have two lines, so the distance from row to row is that
    // from line to line. A row begins where a name stands at the left.
    row(640, "Wait", {"Nobody does a thing", "until it is too late"}, {"It is mostly late", "by then"});
    row(616, "Hurry", {"All do what they can", "at the same time"}, {"It is loud"});
    row(592, "Ask", {"Somebody may know it", "already"}, {"He may not say it", "to all"});
    std::string left, right;
    for (int i = 0; i < 14; ++i) {
        lines.push_back({40, 540.0 - 12 * i, "left column of thirty letters"});
        lines.push_back({260, 540.0 - 12 * i, "the right one has thirty, too"});
        left += "left column of thirty letters ";
        right += "the right one has thirty, too ";
    }
    right.pop_back();
    // Three lines, above and below the headings and at the end of the table, and none between its
    // rows.
    const std::string rules = Rule(40, 672, 400, 1) + Rule(40, 654, 400, 0.5) + Rule(40, 574, 400, 1);
    const std::string table =
        "|Method|Idea|Drawback|\n"
        "|Wait|Nobody does a thing until it is too late|It is mostly late by then|\n"
        "|Hurry|All do what they can at the same time|It is loud|\n"
        "|Ask|Somebody may know it already|He may not say it to all|\n";
    const std::string text = "2 columns:\n" + left + right + "\n";
    // The table comes before the columns as a block over the whole width, and the text below it is
    // read column by column.
    EXPECT_EQ(Described({ShownLines(lines) + rules}), table + text);
    // Lines as long may stand below its notes, too.
    lines.push_back({44, 562, "Nobody of these is anybody.", 8});
    EXPECT_EQ(Described({ShownLines(lines) + rules + Rule(40, 556, 400, 0.5)}),
              table + "Nobody of these is anybody.\n" + text);
}

// Its letters have no shapes, the height of their line, and the width that their word asks for.
TEST(Blocks, RecognisedTextIsAsLargeAsItIsWide) {
    // "3 Tr" makes letters that aren't seen, as those behind a scan. The first line has 15 points
    // at 60 percent, the second 12 at 75: in both a letter is 5.4 points wide, so they look alike
    // in width though their sizes differ.
    const std::string larger = Line{72, 600, "The temperature of the harbour was measured by a committee", 15}.Shown(),
                      smaller = Line{72, 588, "of residents.", 12}.Shown();
    const DocumentBlocks document = BlocksOf({"3 Tr 60 Tz " + larger + "75 Tz " + smaller});
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        const BlockLook& look = std::get<ParagraphBlock>(block).pieces.at(0).look;
        EXPECT_EQ(look.font, u"Arial");
        // The size follows from the width of the words and is the same for both lines, 12 points,
        // not the 15 and 12 that the file says.
        EXPECT_NEAR(look.size, 12, 0.5);
    }
}

TEST(Blocks, TextThatWasScannedAskewHasWholeLines) {
    // The lines fall by 2 in 100, so the last word of a line lies about 7 points lower than the
    // first, more than half of the 12 points between the lines.
    constexpr double kSlope = 0.02;
    std::string content, text;
    for (const Line& line : TextFrom(600, 4)) {
        // Each word is drawn by itself, lowered by its own place. The search starts behind the
        // last blank, and the end of the line counts as one, so the last word isn't missed.
        for (size_t first = 0, end = 0; end < line.text.size(); first = end + 1) {
            end = std::min(line.text.find(' ', first), line.text.size());
            const double x = line.x + 6 * static_cast<double>(first);
            content += Line{x, line.y - kSlope * x, line.text.substr(first, end - first)}.Shown();
        }
        text += line.text + ' ';
    }
    text.back() = '\n';
    // The words are joined to the lines they came from. By height alone, the end of one line is
    // closer to the start of the next than to its own.
    EXPECT_EQ(Described({content}), text);
}

// Both pages have texts side by side in nearly the same heights, which is also what a table has.
// Here all lines of a column are as long as each other, or each one is an entry with a number.
TEST(Blocks, ThreeColumnsAndThoseOfAnIndexAreNoTables) {
    std::vector<Line> lines;
    std::string columns[3];
    for (int i = 0; i < 36; ++i) {
        const std::string word(1, static_cast<char>('a' + i % 12));
        // Twelve lines in each of three columns, 150 points apart. The second column lies 1 point
        // lower than the first and the third 2 points, as columns that are set by themselves may.
        lines.push_back(
            {40.0 + 150 * (i / 12), 620.0 - 12 * (i % 12) - i / 12, word + "nd so it all goes on here,", 8});
        columns[i / 12] += lines.back().text + ' ';
    }
    std::string text = columns[0] + columns[1] + columns[2];
    text.back() = '\n';
    EXPECT_EQ(Described({ShownLines(lines)}), "3 columns:\n" + text);

    lines.clear();
    text = "2 columns:\n";
    // Eight entries at 72 and eight at 260, all at shared heights and each with a number behind a
    // word. The letters go on from the end of the left column to the start of the right one.
    for (int i = 0; i < 16; ++i) {
        const std::string entry = std::string(1, static_cast<char>('a' + i)) + "nchor " + std::to_string(90 - i);
        lines.push_back({i < 8 ? 72.0 : 260.0, 620.0 - 12 * (i % 8), entry});
        text += entry + '\n';
    }
    EXPECT_EQ(Described({ShownLines(lines)}), text);
}

// Lists with a line between them are columns, but for one that parts the cells of each row.
TEST(Blocks, AFreeLinePartsColumns) {
    // The same entries twice: as lists, where the right one is 6 points lower, and as rows at
    // equal heights.
    std::vector<Line> lists, rows;
    std::string columns[2];
    for (int i = 0; i < 40; ++i) {
        // Long and short entries by turns, so that their ends don't make an edge of their own.
        const std::string entry =
            (i % 3 ? "anchor " : "an old lamp ") + std::string(1, static_cast<char>('a' + i % 20));
        const double x = i < 20 ? 72 : 260, y = 640 - 17 * (i % 20);
        lists.push_back({x, i < 20 ? y : y - 6, entry});
        rows.push_back({x, y, entry});
        columns[i / 20] += entry + '\n';
    }
    // An upright line at 250, 360 points high, just left of the right column at 260.
    const std::string line = Rule(250, 300, 0.5, 360);
    EXPECT_EQ(Described({ShownLines(lists) + line}), "2 columns:\n" + columns[0] + columns[1]);
    const DocumentBlocks document = BlocksOf({ShownLines(lists) + line});
    // The last entry of the left column, the twentieth block, has to be followed by a break, as
    // the right column begins at its top however much room is left below the left one.
    EXPECT_TRUE(std::get<ParagraphBlock>(document.sections.at(0).blocks.at(19)).endsPage);
    EXPECT_FALSE(Described({ShownLines(rows) + line}).starts_with("2 columns"));
}

// A small table and formulas among the lines of one of them don't join the columns.
// Two columns of the page would be read one after the other. In a table the short cells stand beside the first lines of
// long ones.
TEST(Blocks, LongTextsBesideShortCellsAreATable) {
    // Names at 40, kinds at 150 and texts at 244. The first two have one line in each row, the
    // text has two or three.
    std::vector<Line> lines;
    std::string rows;
    double y = 660;
    for (int i = 0; i < 6; ++i) {
        const std::string name = "Harbour_lamps_" + std::to_string(i);
        lines.insert(lines.end(), {{40, y, name}, {150, y, "Harbour/kind"}});
        rows += '|' + name + "|Harbour/kind|";
        // The height is lowered with each line of the text, so the next row begins 12 points below
        // the last one. No room shows where a row ends.
        for (int k = 0; k < 2 + i % 2; ++k, y -= 12) {
            const std::string text =
                "The benches of quarter " + std::string(1, static_cast<char>('a' + k)) + " and more";
            lines.push_back({244, y, text});
            rows += (k ? " " : "") + text;
        }
        rows += "|\n";
    }
    // Six rows, each begun by its name. Read as columns, the names would come first and be parted
    // from their texts.
    EXPECT_EQ(Described({ShownLines(lines)}), rows);
}

// A line as high as the page parts two texts that have nothing to do with each other.
TEST(Blocks, WhatALinePartsIsReadOneAfterTheOther) {
    // The left texts are 60 points apart and the right ones 45, so after the first they seldom
    // share a height.
    std::vector<Line> lines;
    std::string left, right;
    for (int i = 0; i < 6; ++i) {
        const std::string letter(1, static_cast<char>('a' + i));
        lines.push_back({40, 650.0 - 60 * i, "My skill " + letter});
        lines.push_back({200, 650.0 - 45 * i, "A year as a sailor of harbour " + letter});
        left += "My skill " + letter + '\n';
        right += "A year as a sailor of harbour " + letter + '\n';
    }
    // The line goes from 170 to 171 while it climbs 660 points, nearly upright but not exactly,
    // and passes between the texts.
    EXPECT_EQ(Described({ShownLines(lines) + "0.5 w 170 20 m 171 680 l S "}), "2 columns:\n" + left + right);
}

// Unless names stand before it, and behind it what was filled in for each of them.
TEST(Blocks, NamesAndTheirTextsBesideALineAreRows) {
    // The same line as above, but with a name and a text at each height, 14 points apart.
    std::vector<Line> lines;
    std::string rows;
    for (const char* name : {"Surname", "Address", "Telephone", "Electronic mail", "Nationality", "Date of birth"}) {
        // Two lines are added in each turn, so half of their number is the row. The division is
        // one of whole numbers before it is turned into a height.
        const double y = 650.0 - 14 * static_cast<double>(lines.size() / 2);
        const std::string text = std::string("Filled in: ") + name;
        lines.push_back({40, y, name});
        lines.push_back({200, y, text});
        rows += "|" + std::string(name) + "|" + text + "|\n";
    }
    // The texts share all heights and each name has its own, so across the line they belong
    // together.
    EXPECT_EQ(Described({ShownLines(lines) + "0.5 w 170 20 m 171 680 l S "}), rows);
}

// Columns are written one after the other.
TEST(Blocks, NamesWithExplanationsAreRowsWhenTheyAreWrittenSo) {
    // Both pages look the same and differ in the order in which their lines are written.
    std::vector<Line> rows, columns;
    for (int i = 0; i < 5; ++i) {
        const std::string letter(1, static_cast<char>('a' + i));
        rows.push_back({72, 600.0 - 18 * i, "set_the_harbour_" + letter});
        rows.push_back({240, 600.0 - 18 * i, "- tells how " + letter + " is set"});
    }
    // Takes the lines with an even index, the names, and then those with an odd one, the
    // explanations.
    for (const size_t side : {0u, 1u}) {
        for (size_t i = side; i < rows.size(); i += 2) columns.push_back(rows[i]);
    }
    const std::string text = Described({ShownLines(rows)});
    // Written row by row, a name and its explanation are one line with a tab between them.
    EXPECT_EQ(text.substr(0, text.find('\n')), "set_the_harbour_a\t- tells how a is set");
    EXPECT_EQ(BlocksOf({ShownLines(rows)}).sections.size(), 1u);
    // Written one side after the other, they are two columns, although nothing on the page has
    // moved.
    EXPECT_EQ(BlocksOf({ShownLines(columns)}).sections.at(0).columns, 2);
}

TEST(Blocks, RowsOfSeveralLinesAreWrittenOneAfterTheOther) {
    // As above, but the left side has two lines and the right one three for each entry, so not
    // each line has another beside it.
    std::vector<Line> rows, columns;
    double y = 600;
    for (const char letter : {'a', 'b', 'c', 'd'}) {
        const std::string name(1, letter);
        rows.push_back({72, y, "--harbour-" + name + " <name>"});
        rows.push_back({72, y - 14, "(--long-name-" + name + "=<name>)"});
        rows.push_back({260, y, "(optional) Where the ships of " + name + " are to"});
        rows.push_back({260, y - 14, "go when the harbour has no room left, or"});
        rows.push_back({260, y - 28, "when the night falls."});
        // The next entry begins 48 points below, 20 below the last line of this one.
        y -= 48;
    }
    // Copies the lines at 72 and then those at 260, each in the order from top to bottom. The
    // places are compared exactly, which works since they are the same constants.
    for (const double x : {72.0, 260.0})
        std::ranges::copy_if(rows, std::back_inserter(columns), [&](const Line& line) { return line.x == x; });
    EXPECT_EQ(BlocksOf({ShownLines(rows)}).sections.at(0).columns, 1);
    EXPECT_EQ(BlocksOf({ShownLines(columns)}).sections.at(0).columns, 2);
}

// As of remarks beside a text
TEST(Blocks, ColumnsKeepTheirWidthsAndTheHeightsAtWhichTheyBegin) {
    // The letter begins at 505 and the remarks beside it at 620, so the left column begins 115
    // points lower than the right one.
    std::vector<Line> lines = TextFrom(505, 24, 40);
    for (int i = 0; i < 12; ++i) {
        // Cuts two lines in each turn to 50 letters, which end at 340, and the very last one to
        // 20, so that the text ends there. The remarks begin at 380.
        lines[2 * static_cast<size_t>(i)].text.resize(50);
        lines[2 * static_cast<size_t>(i) + 1].text.resize(i == 11 ? 20 : 50);
        lines.push_back({380, 620 - 14.0 * i, "remarks on letter " + std::to_string(i)});
    }
    // The line at 660 stands above both columns and is no part of them, so the columns are looked
    // for in the last section.
    const DocumentBlocks blocks = BlocksOf({Line{40, 660, "A letter"}.Shown() + ShownLines(lines)});
    const DocumentSection& section = blocks.sections.back();
    ASSERT_EQ(section.widths.size(), 2u);
    // The lines of the letter are 300 points wide and the longest remark 120. Equal columns would
    // be too narrow for the one and too wide for the other.
    EXPECT_GT(section.widths[0], 290);
    EXPECT_LT(section.widths[1], 150);
    // The first paragraph of the left column keeps the room above it, about the 115 points between
    // the two starts.
    EXPECT_NEAR(std::get<ParagraphBlock>(section.blocks.at(0)).before, 120, 6);
}

// Between Arabic texts an English one has its full stop at the right.
TEST(Blocks, ATextMayRunTheOtherWayThanItsPage) {
    // A sheet filled by hand for a page that is read from right to left, with three short texts
    // below each other.
    PageSheet sheet{.page = 1, .width = 500, .height = 700, .isMirrored = true};
    sheet.looks = {{.font = u"Arial", .size = 10}};
    sheet.lookStarts = {{0, 0}};
    for (const std::u16string text : {u"\u0643\u062A\u0627\u0628", u"Lamps.", u"\u0628\u0644\u062F"}) {
        SheetWord& word = sheet.words.emplace_back();
        // The Arabic words begin at 50, and the English one ends at 450, 50 before the other side
        // of a page of 500.
        word.left = text[0] == u'L' ? 400 : 50;
        word.right = word.left + 50;
        // The word itself has been added already, so the heights are 100, 200 and 300.
        word.y = static_cast<float>(100 * sheet.words.size());
        word.size = 10;
        word.start = static_cast<uint32_t>(sheet.text.size());
        sheet.text += text;
        word.end = static_cast<uint32_t>(sheet.text.size());
    }
    const std::vector<DocumentBlock> blocks = ArrangeSheets({sheet}).sections.at(0).blocks;
    ASSERT_EQ(blocks.size(), 3u);
    for (size_t i = 0; i < blocks.size(); ++i) {
        // The second paragraph reads to the right and the two others to the left. All three begin
        // at their own start, so none of them is set to the end, though they stand at opposite
        // sides.
        EXPECT_EQ(std::get<ParagraphBlock>(blocks[i]).readsLeft, i != 1);
        EXPECT_EQ(std::get<ParagraphBlock>(blocks[i]).align, ParagraphBlock::Align::Start);
    }
}

// As those of a quick reference: no word processor sets tables side by side, but in columns.
TEST(Blocks, ColumnsMayHoldNothingButTables) {
    // A table of two columns, 80 and 100 points wide, with a line above each row and one below the
    // last. The rows may have another height in each table.
    const auto table = [](double x, double top, double height, const std::vector<std::string>& names) {
        std::string content;
        double y = top;
        for (const std::string& name : names) {
            content += Rule(x, y, 180, 0.5) + Line{x + 4, y - 11, name}.Shown() + Line{x + 84, y - 11, "key"}.Shown();
            y -= height;
        }
        content += Rule(x, y, 180, 0.5);
        // The upright lines go from the top to where the loop has ended, so their length follows
        // from the number of names.
        for (const double side : {0, 80, 180}) content += Rule(x + side, y, 0.5, top - y);
        return content;
    };
    // Rows of 16 points beside rows of 22, from 640 and 644 on: the lines of the tables don't
    // meet, so they can't be rows of one. Each title goes with the table below it.
    EXPECT_EQ(Described({ShownLines({{60, 650, "Lamps", 14}, {270, 650, "Benches", 14}}) +
                         table(60, 640, 16, {"on", "off", "dim"}) + table(270, 644, 22, {"in", "out"})}),
              "2 columns:\nLamps\n|on|key|\n|off|key|\n|dim|key|\nBenches\n|in|key|\n|out|key|\n");
}

// The left column is text from top to bottom. The right one begins with eight rows of three
// numbers, and its text follows below them.
TEST(Blocks, ColumnsMayHoldSmallTables) {
    std::vector<Line> lines;
    std::string left, right;
    for (int i = 0; i < 20; ++i) {
        lines.push_back({40, 620.0 - 12 * i, "left column of thirty letters"});
        left += "left column of thirty letters ";
    }
    for (int i = 0; i < 20; ++i) {
        const double y = 620 - 12 * i;
        if (i < 8) {
            // The numbers stand 60 points apart from 260 on, and each row is level with a line of
            // the left column. A table over both columns would tear that text.
            for (int k = 0; k < 3; ++k)
                lines.push_back({260.0 + 60 * k, y, std::to_string(10 + i) + "," + std::to_string(k)});
        } else {
            lines.push_back({260, y, "The right one has thirty, too"});
            right += "The right one has thirty, too ";
        }
    }
    const std::string text = Described({ShownLines(lines)});
    // Only the two texts are looked for, each as one paragraph that ends with a line break. How
    // the numbers are described is left open.
    EXPECT_NE(text.find(left.substr(0, left.size() - 1) + '\n'), text.npos) << text;
    EXPECT_NE(text.find(right.substr(0, right.size() - 1) + '\n'), text.npos) << text;
}

}  // namespace tavro
