#include <utility>

#include "engine/document/pages/pages.h"

namespace tavro {
namespace {

struct ScopedFlag {
    explicit ScopedFlag(bool& target) : flag(target), before(std::exchange(target, true)) {}
    ~ScopedFlag() { flag = before; }
    bool& flag;
    const bool before;
};

}  // namespace

void ImportPendingAnnotations(TTavroPdfDoc& doc, TTavroPdfPage& page) {
    if (!std::exchange(page.annotationsPending, false)) return;
    const ScopedFlag processing(doc.import.processingPending);
    const std::shared_ptr<ImportSource> source = page.source;
    if (!page.contentPending) page.source.reset();
    source->ImportPageAnnotations(doc, page.sourcePage.index, page.Index());
}

int32_t ProcessPendingPages(TTavroPdfDoc& doc, int32_t value) {
    if (value < 0 || !doc.pendingPageCount) return doc.pendingPageCount;
    EditLock lock(doc.lock, value & kDontWait ? WhenBusy::GiveUp : WhenBusy::Wait);
    ImportRecords& import = doc.import;
    if (!lock.Owns() || import.processingPending) return doc.pendingPageCount;

    const ScopedFlag processing(import.processingPending);
    const int32_t limit = value & ~kDontWait;
    for (int32_t done = 0; import.pendingCursor < import.pendingPages.size() && (!limit || done < limit);) {
        TTavroPdfPage* page = doc.PageAt(import.pendingPages[import.pendingCursor++]);
        --doc.pendingPageCount;
        if (!page || !page->annotationsPending) continue;
        ImportPendingAnnotations(doc, *page);
        ++done;
    }
    if (import.pendingCursor == import.pendingPages.size()) {
        import.pendingPages.clear();
        import.pendingCursor = 0;
        for (const std::shared_ptr<ImportSource>& source : import.sources) source->FinishAnnotations(doc);
    }
    return doc.pendingPageCount;
}

}  // namespace tavro
