#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "engine/api/handles.h"

// Adding to a document that came from a file.
namespace tavro {

// Inserts pages of another file, with their links, comments and fields, so that the first has the number `position`.
// Null `pages` means all. The document keeps its import source, and needs the other file no longer. How many pages
// came; -1 when the file cannot be opened.
int32_t pdfInsertPagesOfFile(Handle document, const char16_t* path, const char* password, const int32_t* pages,
                             int32_t pageCount, int32_t position);
// Inserts pages as pdfInsertPagesOfFile does, of a file in memory, which has no password.
int32_t pdfInsertPagesOfBuffer(Handle document, const void* bytes, uint64_t length, int32_t position,
                               const int32_t* pages = nullptr, int32_t pageCount = 0);

// Appends a page for each picture of an image file, of which TIFF files can have several: as large as the file says
// that it is, or else as a sheet of paper at most. How many pages came; 0 when one of the pictures cannot be read, all
// of them together are too large, or `goesOn` says no, which is asked before each page.
using TImagePageStep = std::function<bool(int32_t done, int32_t pages)>;
int32_t pdfAppendImagePages(Handle document, const void* bytes, uint64_t length, const TImagePageStep& goesOn = {});

}  // namespace tavro
