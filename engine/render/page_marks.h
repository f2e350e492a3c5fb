#pragma once

#include <vector>

#include "engine/blocks/reader/sheet_reader.h"
#include "engine/document/document.h"

namespace tavro {

// What the annotations of a page, from 0, say about its text, and where others draw something.
struct PageMarks {
    std::vector<TextMark> texts;
    std::vector<Rect> drawings;          // stamps, shapes, ink, callouts
    std::vector<Rect> covers;            // callouts among them that have a ground
    std::vector<Rect> strokes;           // ink among them
    std::vector<Rect> fields;            // of a form, that have frames
    std::vector<Rect> allFields;         // with a frame or without
    std::vector<SheetComment> comments;  // what is written in any of them, and in notes
};
PageMarks MarksOfPage(const TTavroPdfDoc& doc, int32_t pageIndex);

}  // namespace tavro
