/*
 * Hands the end of a page store or a search to a thread of its own, so that the caller need not
 * wait. A record in `parked` names the document that its thread still reads; a document in
 * `closing` is closed once no record names it. The lists have no lock, so callers must stay on one
 * thread, and of a record the threads touch just the `stopped` flag.
 */
#include "app/shell/documents/tabs/parked_stores.h"

#include <algorithm>
#include <atomic>
#include <thread>
#include <utility>
#include <vector>

#include "app/chrome/window_numbers.h"
#include "engine/api/render.h"
#include "platform/base/memory.h"
#include "platform/ui/window.h"

namespace rireriredor {
namespace {

struct ParkedStore {
    tavro::Handle document = nullptr;
    std::atomic<bool> stopped = false;
    // The last member, so destroyed first: a jthread joins in its destructor, while `stopped`,
    // which it writes, still exists.
    std::jthread stopping;
};

std::vector<std::unique_ptr<ParkedStore>> parked;
std::vector<WorkingDocument> closing;

template <class Stop>
void Park(tavro::Handle document, HWND window, Stop stop) {
    auto record = std::make_unique<ParkedStore>();
    record->document = document;
    record->stopping = std::jthread([&stopped = record->stopped, stop = std::move(stop), window]() mutable {
        stop();
        stopped = true;
        PostMessageW(window, StoreParkedMessage, 0, 0);
    });
    parked.push_back(std::move(record));
}

void CloseIdleDocuments() {
    for (WorkingDocument& working : closing) {
        const auto reads = [&](const auto& record) { return record->document == working.document; };
        if (std::ranges::none_of(parked, reads)) CloseWorking(working);
    }
    std::erase_if(closing, [](const WorkingDocument& working) { return !working.document; });
}

}  // namespace

void ParkPageStore(std::unique_ptr<PageStore> store, tavro::Handle document, HWND window) {
    store->SetNotify({});
    store->RequestStop();
    Park(document, window, [store = std::move(store), document]() mutable {
        store.reset();
        tavro::pdfReleaseCaches(document);
        base::ReleaseFreeMemory();
    });
}

void ParkSearch(std::unique_ptr<TextSearch> search, HWND window) {
    search->GiveUp();
    // Read before the search is moved into the closure below.
    const tavro::Handle document = search->Asked().document;
    Park(document, window, [search = std::move(search)]() mutable { search.reset(); });
}

void CloseWhenIdle(WorkingDocument document) {
    closing.push_back(std::move(document));
    ReapParkedStores();
}

void ReapParkedStores() {
    std::erase_if(parked, [](const auto& record) { return record->stopped.load(); });
    CloseIdleDocuments();
}

void JoinParkedStores(tavro::Handle document) {
    // Erasing a record joins its thread, which is the wait. `closing` is left for the next reap.
    std::erase_if(parked, [&](const auto& record) { return record->document == document; });
}

void JoinAllParkedStores() {
    parked.clear();
    CloseIdleDocuments();
}

}  // namespace rireriredor
