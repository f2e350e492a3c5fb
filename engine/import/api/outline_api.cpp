/*
 * Gives callers the outline by bookmark numbers that start at 1, one more than the place in the
 * entries. Counting and reading leave the outline alone; adding a bookmark and resolving its page
 * go through ChangeDocument.
 */
#include "engine/api/outline.h"

#include "engine/document/api/api_frame.h"
#include "engine/document/catalog.h"
#include "engine/document/records/handed_out.h"
#include "engine/document/records/outline_records.h"
#include "engine/import/outline_import.h"

namespace tavro {

int32_t pdfBookmarkCount(Handle document) {
    return ReadDocument(document,
                        [](const TTavroPdfDoc& doc) { return static_cast<int32_t>(doc.outline->entries.size()); });
}

int32_t pdfAddBookmark(Handle document, const char16_t* title, int32_t parent, int32_t page, int32_t open) {
    return ChangeDocument(
        document, [&](TTavroPdfDoc& doc) { return AddBookmark(doc, WideArgument(title), parent, page, open != 0); });
}

int32_t pdfBookmarkPage(Handle document, int32_t bookmark) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) { return ResolveBookmarkPage(doc, bookmark); });
}

int32_t pdfGetBookmark(Handle document, int32_t bookmark, TBookmarkInfo* info) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        // With 3 entries the numbers 1 to 3 pass. For others the call returns false and leaves
        // `info` as it was.
        if (!info || bookmark < 1 || static_cast<size_t>(bookmark) > doc.outline->entries.size()) return false;
        const OutlineEntry& entry = doc.outline->entries[static_cast<size_t>(bookmark) - 1];
        // The caller gets a pointer into this copy, which the next call for the same document
        // overwrites. The caller's structSize is read back into the new value, so it survives the
        // assignment.
        const std::u16string& title = doc.handedOut->bookmarkTitle = entry.title;
        *info = {info->structSize,
                 entry.color,
                 std::max(entry.page, -1),
                 {entry.destValues[0], entry.destValues[1], entry.destValues[2], entry.destValues[3]},
                 entry.destFit,
                 entry.open ? -1 : 0,
                 entry.parent,
                 entry.style,
                 title.c_str(),
                 static_cast<int32_t>(title.size())};
        return true;
    });
}

}  // namespace tavro
