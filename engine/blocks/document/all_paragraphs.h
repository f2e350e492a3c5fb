/*
 * Walks the paragraphs of a document and hands each to a visitor by reference, so it can be
 * changed in place. The visitor must not add or remove blocks or paragraphs, since the loops run
 * over the very vectors that hold them.
 */
#pragma once

#include <algorithm>
#include <variant>

#include "engine/api/page_blocks.h"

namespace tavro {

// Visits each paragraph of a document, in tables, notes, drawings, heads and feet as well.
template <class Visit>
void ForEachParagraph(DocumentBlocks& document, const Visit& visit) {
    // The algorithm works on a copy of the visitor, so results have to be gathered through
    // references.
    const auto visitAll = [&](std::vector<ParagraphBlock>& paragraphs) { std::ranges::for_each(paragraphs, visit); };
    for (DocumentSection& section : document.sections) {
        for (DocumentBlock& block : section.blocks) {
            if (auto* paragraph = std::get_if<ParagraphBlock>(&block)) visit(*paragraph);
            if (auto* table = std::get_if<TableBlock>(&block)) ForEachParagraphOf(*table, visit);
        }
    }
    for (NoteBlock& note : document.footnotes) visitAll(note.text);
    for (DrawnText& text : document.drawnTexts) visitAll(text.paragraphs);
    // A second pass, so that heads and feet come after the text of all sections.
    for (DocumentSection& section : document.sections) {
        if (!section.heads) continue;
        for (RunningText* running : {&section.heads->usual, &section.heads->onEven, &section.heads->onFirst}) {
            visitAll(running->head);
            visitAll(running->foot);
        }
    }
}

// Visits the paragraphs of the text itself.
template <class Document, class Visit>
void ForEachText(Document& document, const Visit& visit) {
    for (auto& section : document.sections) {
        for (auto& block : section.blocks) {
            if (auto* text = std::get_if<ParagraphBlock>(&block)) visit(*text);
        }
    }
}

}  // namespace tavro
