#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "engine/api/imports.h"
#include "engine/document/document.h"

namespace tavro {

// Page numbers count from 1 in this file.

// Starts an empty document that is written to `path` at its end, or into memory when that is empty.
bool CreateNewPDF(TTavroPdfDoc& doc, const std::string& path);
bool DiscardDocument(TTavroPdfDoc& doc);

int32_t AddPage(TTavroPdfDoc& doc);  // its number; 0 while the document is not open
// Opens a page for drawing; pages that are missing up to it are added.
bool EditPage(TTavroPdfDoc& doc, int32_t page);
int32_t CloseOpenPage(TTavroPdfDoc& doc);             // 1 when one was open
TTavroPdfPage* CurrentPage(TTavroPdfDoc& doc);        // the open template's surface, else the open page
int32_t DeletePage(TTavroPdfDoc& doc, int32_t page);  // how many are left; -1 for no such page
int32_t DeletePages(TTavroPdfDoc& doc, std::span<const int32_t> pages);  // how many are left; `pages` are ascending
bool MovePage(TTavroPdfDoc& doc, int32_t from, int32_t to);

// Whether nothing is left of the pages that an inserted file has brought: they were deleted, or their insertion was
// taken back. What came with them is not saved then.
bool HasLostItsPages(const TTavroPdfDoc& doc, uint32_t source);
// Whether all pages of an opened file are here. What only those have that are not tells of pages that were left out.
bool HasAllPagesOf(const TTavroPdfDoc& doc, uint32_t source, int32_t pagesOfFile);

// The size of the open page as it is shown.
bool OpenPageSize(const TTavroPdfDoc& doc, double& width, double& height);
// The height that drawing measures from; a rotation does not count.
double OpenPageHeight(const TTavroPdfDoc& doc);
void SetPageWidth(TTavroPdfDoc& doc, double width);
void SetPageHeight(TTavroPdfDoc& doc, double height);

// The page's content as text that can be appended to: content that still stands in the page's file is copied first.
ContentStreamWriter& ContentWriter(TTavroPdfPage& page);
// The content text, wherever it stands; empty for a page without any.
bool GetPageContent(const TTavroPdfDoc& doc, int32_t pageIndex, std::string& text);

// Copies a page's content, resources and other entries out of its file. The page then no longer depends on it.
// Throws ContentTooLarge, and leaves the page as it is.
void EnsurePageContent(TTavroPdfPage& page);
// Copies the content of the pages from an index on, and of removed ones. What is too large stays in its file.
void LoadAllImportedContent(TTavroPdfDoc& doc, int32_t firstPageIndex = 0);

// Imports the annotations of pages that still wait for it. `value` is the most pages to do, 0 for all; negative only
// counts; with kDontWait it gives up when the document is in use. Returns how many still wait. Does nothing inside of
// reading the document, and nothing while it is at work already. Whoever is about to look at comments or fields calls
// it with 0. A page that has nothing but links keeps them in its file, where they are drawn, followed and saved from.
int32_t ProcessPendingPages(TTavroPdfDoc& doc, int32_t value = 0);
bool HasOnlyPendingLinks(const TTavroPdfDoc& doc, const TTavroPdfPage& page);
// Imports one page's annotations, links too, out of turn; for one who holds the lock for changing.
void ImportPendingAnnotations(TTavroPdfDoc& doc, TTavroPdfPage& page);
void ImportAllAnnotations(TTavroPdfDoc& doc);  // links too

}  // namespace tavro
