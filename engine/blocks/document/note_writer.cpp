/*
 * Turns the notes of the columns into footnotes of the document and writes their numbers at the
 * marks. For each page in turn, TakeFrom first lets a note without a mark go on with the last
 * footnote, then links the others to marks on this page or in the last texts of the joiner, and
 * puts what stays unlinked back into the text. Marks that found no note wait for the next page.
 */
#include "engine/blocks/document/note_writer.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace tavro {
namespace {

std::vector<FoundNote> NotesOf(const std::vector<FlowBand>& bands) {
    std::vector<FoundNote> notes;
    for (const FlowBand& band : bands) {
        for (const FlowColumn& column : band.columns) std::ranges::copy(column.notes, std::back_inserter(notes));
    }
    return notes;
}

std::vector<std::u16string> MarksWithoutNote(const std::vector<FlowBand>& bands, const std::vector<FoundNote>& notes) {
    std::vector<std::u16string> marks;
    ForEachBlock(bands, [&](const FlowBlock& block) {
        if (block.Text()) std::ranges::move(MarksWithoutNote(block.Text()->block.pieces), std::back_inserter(marks));
    });
    std::erase_if(marks,
                  [&](const std::u16string& mark) { return std::ranges::count(notes, mark, &FoundNote::mark) > 0; });
    return marks;
}

}  // namespace

bool NoteWriter::AreAllStray(std::vector<FlowBand>& bands) const {
    // A copy, so that the notes in the bands are still there for TakeFrom to link.
    std::vector<FoundNote> notes = NotesOf(bands);
    if (notes.empty() || (notes[0].mark.empty() && !document_.footnotes.empty())) return false;
    FindMarks(bands, notes);
    return std::ranges::none_of(notes, [](const FoundNote& note) { return note.reference != nullptr; });
}

void NoteWriter::FindMarks(std::vector<FlowBand>& bands, std::vector<FoundNote>& notes) const {
    std::vector<std::vector<BlockPiece>*> texts;
    const auto add = [&](ParagraphBlock& text) { texts.push_back(&text.pieces); };
    ForEachBlock(bands, [&](FlowBlock& block) {
        if (block.Text()) add(block.Text()->block);
        if (block.Table()) ForEachParagraphOf(block.Table()->block, add);
    });
    LinkFootnotes(texts, notes);
    // The waiting marks stand in text that has already been handed to the joiner, not in these
    // bands.
    if (!waitingMarks_.empty()) LinkFootnotes(joiner_.LastTexts(), notes);
}

void NoteWriter::TakeFrom(std::vector<FlowBand>& bands, size_t page, const PageSheet& sheet,
                          const DocumentMeasures& measures) {
    std::vector<FoundNote> notes = NotesOf(bands);
    std::vector<std::u16string> waiting = MarksWithoutNote(bands, notes);
    if (!notes.empty() && notes[0].mark.empty() && !document_.footnotes.empty()) {
        // Booked before the next line moves the pieces away.
        ledger_.Book(page, notes[0].pieces);
        JoinPieces(document_.footnotes.back().text.back().pieces, std::move(notes[0].pieces));
        notes.erase(notes.begin());
    }
    if (!notes.empty()) FindMarks(bands, notes);
    // Replaced only now: FindMarks above still needed to know whether marks of the page before
    // were waiting.
    waitingMarks_ = std::move(waiting);
    for (FoundNote& note : notes) {
        if (!note.reference) continue;
        ledger_.Book(page, note.mark);
        ledger_.Book(page, note.pieces);
        ParagraphBlock text;
        text.pieces = std::move(note.pieces);
        text.readsLeft = sheet.isMirrored;
        if (!text.pieces.empty()) text.pitch = sheet.habits->pitches.Of(text.pieces[0].look.size);
        document_.footnotes.push_back({{std::move(text)}, std::move(note.mark), sheet.page});
        // The count after adding is the number, so the first footnote has 1, not 0.
        note.reference->footnote = static_cast<int32_t>(document_.footnotes.size());
    }
    for (FoundNote& note : notes) {
        if (note.reference || note.pieces.empty()) continue;
        std::vector<FlowBlock>& rest = bands.back().columns.back().blocks;
        // There is a last band, as the notes came out of the bands. The text gets no height of its
        // own: it stands at the bottom of the last block, or at that of the page where the column
        // is empty.
        const double bottom = rest.empty() ? measures.bottom : rest.back().bottom;
        PlacedParagraph text;
        text.size = note.pieces[0].look.size;
        text.block.readsLeft = sheet.isMirrored;
        // The mark is held apart from the pieces, so it has to be put before them again, as "3 "
        // before the words of note 3.
        if (!note.mark.empty()) note.pieces.insert(note.pieces.begin(), {note.mark + u" ", note.pieces[0].look});
        text.block.pieces = std::move(note.pieces);
        text.top = text.bottom = bottom;
        rest.push_back(TextBlockOf(std::move(text)));
    }
}

}  // namespace tavro
