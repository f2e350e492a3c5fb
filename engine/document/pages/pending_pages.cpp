/*
 * Imports page annotations late, from a queue that a cursor walks. ProcessPendingPages does it in
 * portions and goes on where the last call stopped; ImportAllAnnotations takes the pages directly
 * first and then lets it empty the queue. A flag in the import records is up meanwhile, so that a
 * nested call returns at once.
 */
#include <algorithm>
#include <utility>

#include "engine/document/pages/pages.h"
#include "engine/document/source/import_source.h"
#include "engine/document/source/listed_annotations.h"

namespace tavro {
namespace {

// Puts back the earlier value, not false: an import inside ProcessPendingPages must leave the flag
// up for the rest of the loop.
struct ScopedFlag {
    explicit ScopedFlag(bool& target) : flag(target), before(std::exchange(target, true)) {}
    ~ScopedFlag() { flag = before; }
    bool& flag;
    const bool before;
};

}  // namespace

bool HasOnlyPendingLinks(const TTavroPdfDoc& doc, const TTavroPdfPage& page) {
    if (!page.annotationsPending) return false;
    if (!doc.pendingPageCount) return true;  // or it would have had its turn
    const ObjectSource file = page.source->Objects();
    const auto listed = ListedAnnotations(file, file.File()->GetPageDict(page.sourcePage.index));
    const bool isOwn = page.source == doc.import->primary;
    // all_of is true for an empty list, but such a page has to be imported to stop waiting.
    return !listed.empty() && std::ranges::all_of(listed, [&](const auto& one) {
        return IsLink(file, one) && (isOwn || !ActsOnFields(file, one));
    });
}

void ImportPendingAnnotations(TTavroPdfDoc& doc, TTavroPdfPage& page) {
    if (!std::exchange(page.annotationsPending, false)) return;
    const ScopedFlag processing(doc.import->processingPending);
    // Keeps the source alive through the import, as the page may drop its own reference next.
    const std::shared_ptr<ImportSource> source = page.source;
    if (!page.contentPending) page.source.reset();
    source->ImportPageAnnotations(doc, page.sourcePage.index, page.Index());
}

int32_t ProcessPendingPages(TTavroPdfDoc& doc, int32_t value) {
    if (value < 0 || !doc.pendingPageCount) return doc.pendingPageCount;
    EditLock lock(doc.lock, value & kDontWait ? WhenBusy::GiveUp : WhenBusy::Wait);
    ImportRecords& import = *doc.import;
    if (!lock.Owns() || import.processingPending) return doc.pendingPageCount;

    const ScopedFlag processing(import.processingPending);
    const int32_t limit = value & ~kDontWait;
    for (int32_t done = 0; import.pendingCursor < import.pendingPages.size() && (!limit || done < limit);) {
        TTavroPdfPage* page = doc.PageAt(import.pendingPages[import.pendingCursor++]);
        // Asked before the count goes down: at 0 HasOnlyPendingLinks returns true without reading
        // the file, and the last page would be passed over unread.
        const bool isDue = page && page->annotationsPending, isPassedOver = isDue && HasOnlyPendingLinks(doc, *page);
        --doc.pendingPageCount;
        if (isDue && !isPassedOver) ImportPendingAnnotations(doc, *page);
        // Pages passed over count toward the limit; those deleted or imported already do not.
        done += isDue;
    }
    if (import.pendingCursor == import.pendingPages.size()) {
        import.pendingPages.clear();
        import.pendingCursor = 0;
        for (const std::shared_ptr<ImportSource>& source : import.sources) source->FinishAnnotations(doc);
    }
    return doc.pendingPageCount;
}

void ImportAllAnnotations(TTavroPdfDoc& doc) {
    const EditLock lock(doc.lock, WhenBusy::Wait);
    if (!lock.Owns() || doc.import->processingPending) return;
    for (int32_t i = 0; i < doc.PageCount(); ++i) ImportPendingAnnotations(doc, *doc.PageAt(i));
    ProcessPendingPages(doc);
}

}  // namespace tavro
