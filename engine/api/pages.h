#pragma once

#include <cstdint>
#include <vector>

#include "engine/api/handles.h"

namespace tavro {

int32_t pdfPageCount(Handle document);
int32_t pdfAppendPage(Handle document);           // and opens it; refused while a page is open
int32_t EditPage(Handle document, int32_t page);  // opens a page for drawing; 0 when there is none
int32_t pdfCloseOpenPage(Handle document);
int32_t pdfHasOpenPage(Handle document);
int32_t pdfDeletePage(Handle document, int32_t page);  // how many are left; -1 for no such page
// Takes a deletion back. `page` is the handle that the page had; it comes back with its comments and values, and all
// that led to it does so again. Its number, which is `position` or for 0 the one that it had; 0 on failure.
int32_t pdfRestorePage(Handle document, Handle page, int32_t position = 0);
// Many pages at once take no longer than one. They come ascending.
struct TPlacedPage {
    int32_t number = 0;
    Handle page = nullptr;
};
int32_t pdfDeletePages(Handle document, const std::vector<int32_t>& pages);  // how many are left; -1 if one is missing
int32_t pdfRestorePages(Handle document, const std::vector<TPlacedPage>& pages);  // all or none
int32_t pdfHasDeletedPages(Handle document);                                      // that could be restored
int32_t pdfMovePage(Handle document, int32_t from, int32_t to);

// Sizes in points: of the open page, or those that new pages get.
double pdfPageWidth(Handle document);
double pdfPageHeight(Handle document);
int32_t pdfSetPageWidth(Handle document, double width);
int32_t pdfSetPageHeight(Handle document, double height);
int32_t pdfGetPageRotation(Handle document);  // of the open page
int32_t pdfGetOrigin(Handle document);        // 1 top left with y down, else bottom left
int32_t pdfSetOrigin(Handle document, int32_t origin);
// Content of the open page; returns its length.
int32_t GetCurrentPageContent(Handle document, const char** text);

// Keeps a page's content as it is now, to take back drawing, watermarks and edits of its objects. The snapshot's
// handle, from 1. It follows its page wherever that moves, and can be restored any number of times.
int32_t pdfSnapshotPageContent(Handle document, int32_t page);
int32_t pdfRestorePageContent(Handle document, int32_t snapshot);
int32_t pdfDeleteSnapshot(Handle document, int32_t snapshot);
uint64_t pdfSnapshotBytes(Handle document);  // what all of them take; they share what is equal

// A page keeps its handle for as long as its document lives.
Handle GetPageHandle(Handle document, int32_t page);
struct TPageBox {
    float x1, y1, x2, y2;
};
// 0 art, 1 bleed, 2 crop, 3 trim box; 0 when the page has none. Any other type gives the page's size, from 0, 0.
constexpr int32_t kMediaBox = -1;  // the sheet in user space
int32_t GetPageBox(Handle page, int32_t type, TPageBox* box);
int32_t pdfPageHandleRotation(Handle page);
int32_t pdfSetPageRotation(Handle page, int32_t angle);  // 0, 90, 180 or 270

}  // namespace tavro
