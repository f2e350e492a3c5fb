/*
 * Reads a PDF page by page, has its contents arranged as blocks and prints them as plain text,
 * mostly one line for each paragraph, table row or picture. BlocksOf does the reading and
 * arranging, and paragraph_ends.cpp calls it too. Blocks walks the result by sections and lets the
 * type of a block choose the Print overload, then lists texts drawn in pictures and the footnotes.
 * The TextOf functions flatten a paragraph or a row, with the tables nested in it, into one line.
 * Pictures skips the arranging and looks at the sheets themselves.
 */
#include <cstdio>
#include <string>
#include <vector>

#include "document_blocks.h"
#include "engine/api/page_blocks.h"
#include "engine/api/pages.h"
#include "opened_file.h"
#include "platform/base/text.h"
#include "verbs.h"

using namespace tavro;

namespace {

// Puts the mark first and then the pieces in order, with a tag for what is not plain text: the
// mark "1." and the text "Sum", tab, "4" give "1. | Sum<tab>4".
std::string TextOf(const ParagraphBlock& paragraph) {
    std::string text;
    if (!paragraph.mark.empty()) text = base::Utf16ToUtf8(paragraph.mark.data(), paragraph.mark.size()) + " | ";
    for (const BlockPiece& piece : paragraph.pieces) {
        // The order of the cases matters: a piece with a footnote number shows only that, and a
        // formula shows its text even if it has a picture's page as well. Zero stands for no
        // footnote and no page.
        if (piece.footnote) {
            text += "<note " + std::to_string(piece.footnote) + ">";
        } else if (piece.picture.formula) {
            text += "<formula " + base::EncodeUtf8(piece.text) + ">";
        } else if (piece.picture.page) {
            text += "<picture>";
        } else if (piece.field != BlockPiece::Field::None) {
            // Indexed by the value of the enum, so the names must stay in the order of
            // BlockPiece::Field.
            constexpr const char* kFields[] = {"", "page", "pages", "pages of the section"};
            text += std::string("<") + kFields[static_cast<size_t>(piece.field)] + ">";
        } else {
            text += base::Utf16ToUtf8(piece.text.data(), piece.text.size());
        }
    }
    // Keeps a paragraph on one line of output, the mark included. The names hold neither of the
    // two signs, so each search comes to an end.
    for (const auto& [sign, name] : {std::pair{'\t', "<tab>"}, {'\n', "<line>"}}) {
        for (size_t i; (i = text.find(sign)) != std::string::npos;) text.replace(i, 1, name);
    }
    return text;
}

void Print(const ParagraphBlock& paragraph) {
    using Kind = ParagraphBlock::Kind;
    // In the order of ParagraphBlock::Align, whose value is the index.
    constexpr const char* kAligns[] = {"", " at the end", " centred", " justified"};
    // The margin goes before the kind: a heading that stands there is printed as "beside", without
    // its level.
    const std::string kind = paragraph.margin                  ? "beside"
                             : paragraph.kind == Kind::Heading ? "heading " + std::to_string(paragraph.level)
                             : paragraph.kind == Kind::Item    ? "item " + std::to_string(paragraph.level)
                                                               : "text";
    // A centred heading may read "heading 2 centred, 0.0 in, first +12.0, 6.0 above: Title". The
    // indent of the first line has its sign printed even when it is positive.
    std::printf("%s%s%s%s%s%s%s, %.1f in, first %+.1f, %.1f above: %s\n", paragraph.startsPage ? "[page] " : "",
                kind.c_str(), kAligns[static_cast<size_t>(paragraph.align)], paragraph.color >= 0 ? " on a colour" : "",
                paragraph.frame > 0 ? " in a frame" : "", paragraph.lineAbove ? " below a line" : "",
                paragraph.lineBelow ? " above a line" : "", paragraph.start, paragraph.indent, paragraph.before,
                TextOf(paragraph).c_str());
}

// Ends each paragraph with a pilcrow, as a cell can have several: two cells give " | Name ¶ | 12
// ¶". A table inside a cell goes in braces with " //" after each row, by a call of this same
// function, so nesting may go to any depth.
std::string TextOf(const TableRowBlock& row) {
    std::string text;
    const auto addTable = [&](const TableBlock& inner) {
        text += " {";
        for (const TableRowBlock& one : inner.rows) text += TextOf(one) + " //";
        text += " }";
    };
    for (const TableCellBlock& cell : row.cells) {
        text += " |";
        ForEachInCell(
            cell, [&](const ParagraphBlock& paragraph) { text += " " + TextOf(paragraph) + " ¶"; }, addTable);
    }
    return text;
}

void Print(const TableBlock& table) {
    std::printf("%stable of %zu columns, %d heading rows\n", table.startsPage ? "[page] " : "", table.widths.size(),
                table.headingRows);
    for (const TableRowBlock& row : table.rows) std::printf("   %s\n", TextOf(row).c_str());
}

void Print(const PictureBlock& picture) {
    using Align = ParagraphBlock::Align;
    // The first case that holds wins, so a picture across or on the paper does not tell its
    // alignment.
    const std::string place = picture.isAcross                 ? " across the paper"
                              : picture.isOnPaper              ? " on the paper"
                              : picture.align == Align::Center ? " centred"
                              : picture.align == Align::End    ? " at the end"
                                                               : "";
    // The number before "above" is the offset for a picture with text beside it, and the space
    // before it for the others.
    std::printf("%spicture of %.0f x %.0f on page %d%s, %.1f in, %.1f above%s%s\n", picture.startsPage ? "[page] " : "",
                picture.width, picture.height, picture.page, place.c_str(), picture.start,
                picture.isBeside ? picture.offset : picture.before, picture.isBeside ? ", text beside it" : "",
                picture.isWholePage ? ", the whole page" : "");
}

void Print(const char* name, const RunningText& running) {
    for (const ParagraphBlock& line : running.head) std::printf("%s, head: %s\n", name, TextOf(line).c_str());
    for (const ParagraphBlock& line : running.foot) std::printf("%s, foot: %s\n", name, TextOf(line).c_str());
    for (const PictureBlock& picture : running.pictures)
        std::printf("%s, picture of %.0f x %.0f\n", name, picture.width, picture.height);
}

// The usual heads are those of odd pages only where even pages have their own. Otherwise they are
// printed for all pages, and onEven is left out.
void Print(const SectionHeads& heads, bool areEvenOthers) {
    if (heads.firstNumber) std::printf("pages count from %d\n", *heads.firstNumber);
    if (heads.isFirstOther) Print("first page", heads.onFirst);
    Print(areEvenOthers ? "odd pages" : "pages", heads.usual);
    if (areEvenOthers) Print("even pages", heads.onEven);
}

}  // namespace

// Throws ToolError if the file does not open; the password may be null. The document is closed on
// return, so callers work with the blocks alone.
DocumentBlocks BlocksOf(const char* path, const char* password) {
    const OpenedFile file(path, password);
    std::vector<Sheet> sheets(static_cast<size_t>(pdfPageCount(file.document)));
    // The engine counts pages from 1, the vector from 0.
    for (size_t i = 0; i < sheets.size(); ++i) pdfReadSheet(file.document, static_cast<int32_t>(i) + 1, &sheets[i]);
    std::vector<ContentTag> tags;
    pdfReadTags(file.document, &tags);
    DocumentBlocks blocks = ArrangeSheets(std::move(sheets), tags);
    // Changes the blocks in place, so callers get the adapted form and not the one that
    // ArrangeSheets gave.
    AdaptToWordProcessors(blocks);
    return blocks;
}

void Blocks(Arguments arguments) {
    const DocumentBlocks document = BlocksOf(arguments[0], arguments.size() > 1 ? arguments[1] : nullptr);
    if (document.areMarginsFacing) std::printf("margins of facing pages\n");
    for (const int32_t page : document.flawedPages) std::printf("page %d lacks words, or has some twice\n", page);
    for (const DocumentSection& section : document.sections) {
        std::printf("section of %.0f x %.0f, %d columns, margins %.0f %.0f %.0f %.0f%s\n", section.width,
                    section.height, section.columns, section.start, section.top, section.end, section.bottom,
                    section.startsPage ? ", on a new page" : "");
        if (section.heads) Print(*section.heads, document.areEvenOthers);
        // A new type of block in DocumentBlock needs a Print overload above, or this does not
        // compile.
        for (const DocumentBlock& block : section.blocks) std::visit([](const auto& one) { Print(one); }, block);
    }
    // The picture's index counts from 0 and is printed from 1, while the page is printed as it is.
    for (const DrawnText& drawn : document.drawnTexts) {
        for (const ParagraphBlock& text : drawn.paragraphs)
            std::printf("in picture %d of page %d, at %.0f %.0f: %s\n", drawn.picture + 1, drawn.page, drawn.box.x0,
                        drawn.box.y0, TextOf(text).c_str());
    }
    // A note with several paragraphs gets a line for each, all with the same number.
    for (size_t i = 0; i < document.footnotes.size(); ++i) {
        const std::u16string& mark = document.footnotes[i].mark;
        for (const ParagraphBlock& text : document.footnotes[i].text)
            std::printf("note %zu%s%s: %s\n", i + 1, mark.empty() ? "" : ", marked ",
                        base::Utf16ToUtf8(mark.data(), mark.size()).c_str(), TextOf(text).c_str());
    }
}

// Unlike BlocksOf, holds only one sheet at a time, as no page has to be seen together with the
// others.
void Pictures(Arguments arguments) {
    const OpenedFile file(arguments[0], arguments.size() > 1 ? arguments[1] : nullptr);
    for (int32_t page = 1; page <= pdfPageCount(file.document); ++page) {
        Sheet sheet;
        pdfReadSheet(file.document, page, &sheet);
        for (const SheetPicture& picture : sheet.pictures) {
            // Leaves pictures that have words of their own and neither of the two flags for texts.
            if (picture.words.empty() || picture.hasTexts || picture.hasTextsBelow) continue;
            std::printf("page %d, %.0f x %.0f at %.0f %.0f: %s\n", page, picture.box.Width(), picture.box.Height(),
                        picture.box.x0, picture.box.y0, base::EncodeUtf8(picture.words).c_str());
        }
    }
}
