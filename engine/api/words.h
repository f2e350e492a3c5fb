#pragma once

#include <cstdint>

#include "engine/api/handles.h"

// The words of pages, for whoever lays them out anew. Pages count from 1. Any number of threads may ask at once.
namespace tavro {

// A word as a reader sees it: on one line, without blanks. A row of dots that leads to a number is a word of its own.
struct TShownWord {
    const char16_t* text;  // in the order in which it is read; good during the call
    int32_t length;
    int32_t followsBlank;               // 1 when it stands on a line behind another word
    double startX, startY, endX, endY;  // its baseline in the page's user space, the way its glyphs are written
    double size;                        // of its letters
    int32_t isInvisible;                // 1 for text that is only there to be found, as over the picture of a scan
};
using WordCallback = void (*)(void* userData, const TShownWord* word);

struct TShownPage {
    int32_t glyphs;       // blanks are not counted
    int32_t unreadable;   // those of them for which the file names no character
    int32_t hasGraphics;  // 1 when there is more than text and level or upright lines
};
// Whether so many letters of a text say nothing outside the file that the rest is of little use.
constexpr bool LacksCharacters(int64_t glyphs, int64_t unreadable) {
    return unreadable > 0 && 10 * unreadable >= glyphs;
}

// What a page shows, annotations and fields included, in the order of reading. The callback may be null.
int32_t pdfReadShownPage(Handle document, int32_t page, TShownPage* facts, WordCallback callback, void* userData);

// Takes a page's invisible text out of its content, and what lies below its pictures. 0 when there is none.
int32_t pdfDeleteInvisibleText(Handle document, int32_t page);

}  // namespace tavro
