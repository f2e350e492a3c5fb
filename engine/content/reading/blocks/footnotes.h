#pragma once

#include <string>
#include <vector>

#include "engine/content/reading/blocks/paragraphs.h"

namespace tavro {

struct FoundNote {
    std::u16string mark;  // empty for what goes on from the page before
    std::vector<BlockPiece> pieces;
    double top = 0;
    bool isLinked = false;
};
// Takes the footnotes off the end of a column's lines. `bodySize` is that of the letters of the document's text, and
// `waiting` the marks of the page before that had no note there.
std::vector<FoundNote> TakeFootnotes(const PageSheet& sheet, std::vector<SheetLine>& lines, const TextColumn& column,
                                     double bodySize, const LinePitches& pitches,
                                     const std::vector<std::u16string>& waiting = {});

// The raised marks of a text that have no note yet.
std::vector<std::u16string> MarksWithoutNote(const std::vector<BlockPiece>& pieces);

// Tells the notes to which raised texts among these belong.
void FindLinkedNotes(const std::vector<BlockPiece>& pieces, std::vector<FoundNote>& notes);

// Makes marks of the notes of raised texts: the first note has the number `first`.
void LinkFootnotes(std::vector<BlockPiece>& pieces, const std::vector<FoundNote>& notes, int32_t first);

}  // namespace tavro
