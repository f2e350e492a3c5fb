/*
 * Lets page stores end without holding up the caller. ParkPageStore puts each store in a record on
 * a shared list, whose thread stops it and then posts StoreParkedMessage. ReapParkedStores erases
 * records that have ended, while the two Join functions erase them regardless and so wait for
 * their threads.
 */
#include "app/shell/parked_stores.h"

#include <algorithm>
#include <atomic>
#include <thread>
#include <vector>

#include "platform/base/system.h"
#include "platform/ui/window.h"

namespace rireriredor {
namespace {

struct ParkedStore {
    std::unique_ptr<PageStore> store;
    tavro::Handle document;
    std::atomic<bool> stopped = false;
    std::jthread stopping;  // joins before the store goes
};

std::vector<std::unique_ptr<ParkedStore>>& Parked() {
    static std::vector<std::unique_ptr<ParkedStore>> parked;
    return parked;
}

}  // namespace

void ParkPageStore(std::unique_ptr<PageStore> store, tavro::Handle document, Parking parking, HWND window) {
    auto parked = std::make_unique<ParkedStore>();
    parked->store = std::move(store);
    parked->document = document;
    parked->store->SetNotify({});
    parked->store->RequestStop();
    // The thread keeps a plain pointer to the record, which lives on the heap and stays in place
    // when the list grows.
    parked->stopping = std::jthread([record = parked.get(), parking, window] {
        record->store->Stop();
        if (parking == Parking::PutAway) {
            tavro::pdfReleaseCaches(record->document);
            base::ReleaseFreeMemory();
        }
        // Set before the message goes out, so that a reap in answer to it finds this record ended.
        record->stopped = true;
        PostMessageW(window, StoreParkedMessage, 0, 0);
    });
    Parked().push_back(std::move(parked));
}

void ReapParkedStores() {
    std::erase_if(Parked(), [](const auto& parked) { return parked->stopped.load(); });
}

void JoinParkedStores(tavro::Handle document) {
    std::erase_if(Parked(), [&](const auto& parked) { return parked->document == document; });
}

void JoinAllParkedStores() {
    Parked().clear();
}

}  // namespace rireriredor
