/*
 * Writes small PDF files as strings and turns what the engine reads from them back into short
 * strings, so that tests compare text with text. Lines, rules and pictures become content streams,
 * DocumentOf wraps one stream a page into the objects of a file, and BlocksOf opens it, reads
 * sheets and tags and arranges them into blocks. Described and HeadsOf write out these blocks or
 * their margins. Positions are in points from the lower left corner of a page of 504 by 700.
 */
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/api/page_blocks.h"
#include "opened_pdf.h"
#include "platform/base/text.h"
#include "small_pdf.h"

// Documents out of a few lines, and in a few words what is found in them.
namespace tavro {

// Courier: each letter is 0.6 of its size wide.
struct Line {
    double x, y;
    // Goes into a PDF string as it is, so brackets and backslashes need their escapes here:
    // "\\(1\\)" shows "(1)".
    std::string text;
    double size = 10;
    // Names a font resource of DocumentOf, which also has H, I, M and S.
    const char* font = "F";  // or B for bold

    // The matrix is set anew, so no line depends on the one before. Spacing, stretch and rendering
    // mode that were set earlier stay in force, as BT and ET don't reset them.
    std::string Shown() const {
        return "BT /" + std::string(font) + ' ' + std::to_string(size) + " Tf 1 0 0 1 " + std::to_string(x) + ' ' +
               std::to_string(y) + " Tm (" + text + ") Tj ET\n";
    }
};

// From the lower left corner up: a rule at 598 that is 0.5 high covers 598 to 598.5.
inline std::string Rule(double x, double y, double width, double height) {
    return std::to_string(x) + ' ' + std::to_string(y) + ' ' + std::to_string(width) + ' ' + std::to_string(height) +
           " re f\n";
}

inline std::string ShownLines(const std::vector<Line>& lines) {
    std::string content;
    for (const Line& line : lines) content += line.Shown();
    return content;
}

// Text of 60 letters a line, from the height `y` down, 12 points apart.
inline std::vector<Line> TextFrom(double y, int lines, double x = 72) {
    std::vector<Line> text;
    for (int i = 0; i < lines; ++i) {
        // Five letters are added at a time up to 60, and the last blank is cut off. That leaves 12
        // words in 59 letters, 354 points at size 10.
        std::string line;
        while (line.size() < 60) line += std::string(1, static_cast<char>('a' + i)) + "bcd ";
        text.push_back({x, y - 12 * i, line.substr(0, 59)});
    }
    return text;
}

// The marks of the first page, from 0, are of elements with these roles. One that begins with "<<" is an element
// itself.
inline std::string DocumentOf(const std::vector<std::string>& pages, const std::vector<std::string>& roles = {},
                              const std::string& annotations = {}) {
    std::string kids;
    // Object n stands at index n - 1. Object 2, the page tree, stays empty until the pages are
    // known. The first page is object 5 with its content in 6, the second 7 with 8.
    std::vector<std::string> objects{
        "<</Type/Catalog/Pages 2 0 R>>", "",
        "<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding<</Differences[173/sfthyphen]>>>>",
        "<</Type/Font/Subtype/Type1/BaseFont/Courier-Bold>>"};
    for (const std::string& page : pages) {
        const std::string content = std::to_string(objects.size() + 2);
        kids += std::to_string(objects.size() + 1) + " 0 R ";
        objects.push_back("<</Type/Page/Parent 2 0 R/Annots[" + annotations +
                          "]/MediaBox[0 0 504 700]/Resources<</Font<</F 3 0 R/B 4 0 "
                          "R/H<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"
                          "/I<</Type/Font/Subtype/Type1/BaseFont/Courier-Oblique>>/M<</Type/Font/Subtype/Type1/"
                          "BaseFont/CMSY10>>/S<</Type/Font/Subtype/TrueType/Encoding"
                          "/WinAnsiEncoding/BaseFont/OpenSymbol>>>>/ExtGState<</Sheer<</ca .2>>>>>>/Contents " +
                          content + " 0 R>>");
        objects.push_back(PdfStreamText(page));
    }
    objects[1] = "<</Type/Pages/Count " + std::to_string(pages.size()) + "/Kids[" + kids + "]>>";
    if (!roles.empty()) {
        // The structure root is added below, after its number is used here. With one page there
        // are 6 objects, so it becomes 7.
        objects[0] = "<</Type/Catalog/Pages 2 0 R/StructTreeRoot " + std::to_string(objects.size() + 1) + " 0 R>>";
        std::string elements;
        // Entries that are elements themselves count too: behind "P" and one of those, the third
        // role gets MCID 2.
        for (size_t i = 0; i < roles.size(); ++i)
            elements += roles[i].starts_with("<<")
                            ? roles[i]
                            : "<</S/" + roles[i] + "/Pg 5 0 R/Alt(Lamps)/K " + std::to_string(i) + ">>";
        // The map makes "Chapter" a heading of the second level.
        objects.push_back("<</Type/StructTreeRoot/RoleMap<</Chapter/H2>>/K[" + elements + "]>>");
    }
    return SmallPdf(objects);
}

// A note is written as ^ and its number, a picture as *, a field as one to three #, with an i
// before it if its format isn't digits.
inline std::string TextOf(const ParagraphBlock& paragraph) {
    std::string text;
    for (const BlockPiece& piece : paragraph.pieces) {
        if (piece.footnote) {
            text += '^' + std::to_string(piece.footnote);
        } else if (piece.picture.page) {
            text += '*';
        } else {
            // Indexed by the value of the field, so the entries must keep the order of the
            // enumeration.
            constexpr const char* kFields[] = {"", "#", "##", "###"};
            const bool isRoman = piece.format != NumberFormat::Digits;
            text += piece.field == BlockPiece::Field::None
                        ? base::EncodeUtf8(piece.text)
                        : std::string(isRoman ? "i" : "") + kFields[static_cast<size_t>(piece.field)];
        }
    }
    std::erase(text, '\v');  // a test of its own looks at column breaks
    return text;
}

// Headings begin with H and their level, items with as many > as their level and then their mark.
// Paragraphs of a cell follow each other with nothing between them, and an empty cell gives "||".
// A table within a cell goes through this function again.
inline std::string Describe(const DocumentBlock& block) {
    if (const auto* paragraph = std::get_if<ParagraphBlock>(&block)) {
        std::string kind;
        if (paragraph->kind == ParagraphBlock::Kind::Heading) kind = "H" + std::to_string(paragraph->level) + ' ';
        if (paragraph->kind == ParagraphBlock::Kind::Item)
            kind = std::string(static_cast<size_t>(paragraph->level), '>') + base::EncodeUtf8(paragraph->mark) + ' ';
        return kind + TextOf(*paragraph) + '\n';
    }
    if (std::holds_alternative<PictureBlock>(block)) return "picture\n";
    std::string text;
    for (const TableRowBlock& row : std::get<TableBlock>(block).rows) {
        for (const TableCellBlock& cell : row.cells) {
            text += '|';
            ForEachInCell(
                cell, [&](const ParagraphBlock& paragraph) { text += TextOf(paragraph); },
                [&](const TableBlock& inner) { text += "{\n" + Describe(inner) + '}'; });
        }
        text += "|\n";
    }
    return text;
}

// Pages count from 1 and sheets from 0. The reading calls return -1 when they succeed.
inline DocumentBlocks BlocksOf(const std::vector<std::string>& pages, const std::vector<std::string>& roles = {},
                               const std::string& annotations = {}) {
    const OpenedPdf opened(DocumentOf(pages, roles, annotations));
    std::vector<Sheet> sheets(pages.size());
    for (size_t i = 0; i < pages.size(); ++i)
        EXPECT_EQ(pdfReadSheet(opened.document, static_cast<int32_t>(i) + 1, &sheets[i]), -1);
    std::vector<ContentTag> tags;
    EXPECT_EQ(pdfReadTags(opened.document, &tags), -1);
    DocumentBlocks blocks = ArrangeSheets(std::move(sheets), tags);
    // Changes the blocks in place. Tests that call ArrangeSheets themselves see them without this
    // step.
    AdaptToWordProcessors(blocks);
    return blocks;
}

// What stands in the margins, for each section that has heads of its own: head, foot, and the number of its first page.
inline std::string HeadsOf(const DocumentBlocks& document) {
    std::string text;
    // A line "Town" in the head and "3" in the foot give "Town/_/3".
    const auto add = [&](const RunningText& running) {
        for (const ParagraphBlock& line : running.head) text += TextOf(line) + '/';
        text += '_';
        for (const ParagraphBlock& line : running.foot) text += '/' + TextOf(line);
    };
    for (const DocumentSection& section : document.sections) {
        if (!section.heads) continue;
        if (section.heads->firstNumber) text += std::to_string(*section.heads->firstNumber) + ": ";
        if (section.heads->isFirstOther) add(section.heads->onFirst), text += " then ";
        add(section.heads->usual);
        if (document.areEvenOthers) text += " or ", add(section.heads->onEven);
        text += '\n';
    }
    return text;
}

inline std::string Described(const std::vector<std::string>& pages, const std::vector<std::string>& roles = {}) {
    std::string text;
    for (const DocumentSection& section : BlocksOf(pages, roles).sections) {
        if (section.columns > 1) text += std::to_string(section.columns) + " columns:\n";
        for (const DocumentBlock& block : section.blocks) text += Describe(block);
    }
    return text;
}

// The same further down, as on a page that is full.
inline std::string Lowered(const std::string& content, int by) {
    // `by` must not be negative, as its sign is already written, and `content` must end with a
    // blank or a line break, since Q follows at once.
    return "q 1 0 0 1 0 -" + std::to_string(by) + " cm " + content + "Q\n";
}

// The matrix stretches the unit square of an image to the size asked for. Its one grey pixel is
// the single byte between ID and EI.
inline std::string Image(double x, double y, double width, double height) {
    return "q " + std::to_string(width) + " 0 0 " + std::to_string(height) + ' ' + std::to_string(x) + ' ' +
           std::to_string(y) + " cm BI /W 1 /H 1 /BPC 8 /CS /G ID 0 EI Q\n";
}

// Lines in their own marked content, from the MCID `first` on.
inline std::string Marked(const std::vector<Line>& lines, int first = 0) {
    // With `first` at 0 the third line gets MCID 2, which is also what DocumentOf gives the third
    // role.
    std::string content;
    for (const Line& line : lines)
        content += "/X <</MCID " + std::to_string(first++) + ">> BDC\n" + line.Shown() + "EMC\n";
    return content;
}

// An element, with the object of its page.
inline std::string Element(const std::string& role, const std::string& kids, int page = 5,
                           const std::string& more = {}) {
    // `page` is an object number: 5 for the first page, 7 for the second. The result begins with
    // "<<", so DocumentOf takes it unchanged.
    return "<</S/" + role + "/Pg " + std::to_string(page) + " 0 R" + more + "/K[" + kids + "]>>";
}

}  // namespace tavro
