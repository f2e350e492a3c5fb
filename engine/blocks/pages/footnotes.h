#pragma once

#include <string>
#include <vector>

#include "engine/blocks/paragraphs/paragraphs.h"

namespace tavro {

struct FoundNote {
    std::u16string mark;  // empty for what goes on from the page before
    std::vector<BlockPiece> pieces;
    double top = 0;
    BlockPiece* reference = nullptr;  // its mark in the text
};
// Takes the footnotes off the end of a column's lines. `bodySize` is that of the letters of the document's text, and
// `waiting` the marks of the page before that had no note there.
std::vector<FoundNote> TakeFootnotes(const PageSheet& sheet, std::vector<SheetLine>& lines, const Span& column,
                                     double bodySize, const std::vector<std::u16string>& waiting = {});

// The raised marks of a text that have no note yet.
std::vector<std::u16string> MarksWithoutNote(const std::vector<BlockPiece>& pieces);

// Finds the mark of each note among the raised texts of these, which are in the order of reading. Each note has one:
// what else is raised is an exponent.
void LinkFootnotes(const std::vector<std::vector<BlockPiece>*>& texts, std::vector<FoundNote>& notes);

}  // namespace tavro
