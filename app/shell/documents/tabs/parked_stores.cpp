#include "app/shell/documents/tabs/parked_stores.h"

#include <algorithm>
#include <chrono>
#include <future>
#include <utility>
#include <vector>

#include "app/chrome/window_numbers.h"
#include "engine/api/render.h"
#include "platform/base/loose_threads.h"
#include "platform/base/memory.h"
#include "platform/ui/window.h"

namespace rireriredor {
namespace {

struct ParkedStore {
    bool HasEnded(std::chrono::milliseconds patience = {}) const {
        return ended.wait_for(patience) == std::future_status::ready;
    }

    tavro::Handle document = nullptr;
    std::future<void> ended;
};

std::vector<ParkedStore> parked;
std::vector<WorkingDocument> closing;

void CloseIdleDocuments() {
    for (WorkingDocument& working : closing) {
        const auto reads = [&](const ParkedStore& record) { return record.document == working.document; };
        if (std::ranges::none_of(parked, reads)) CloseWorking(working);
    }
    std::erase_if(closing, [](const WorkingDocument& working) { return !working.document; });
}

}  // namespace

void ParkPageStore(std::unique_ptr<PageStore> store, tavro::Handle document, HWND window) {
    store->SetNotify({});
    store->RequestStop();
    const auto stop = [store = std::shared_ptr(std::move(store)), document]() mutable {
        store.reset();
        tavro::pdfReleaseCaches(document);
        base::ReleaseFreeMemory();
    };
    ParkReader(document, stop, window);
}

void ParkSearch(std::unique_ptr<TextSearch> search, HWND window) {
    search->GiveUp();
    const tavro::Handle document = search->Asked().document;
    ParkReader(
        document, [search = std::shared_ptr(std::move(search))]() mutable { search.reset(); }, window);
}

void ParkReader(tavro::Handle document, std::function<void()> stop, HWND window) {
    const auto ended = std::make_shared<std::promise<void>>();
    parked.push_back({document, ended->get_future()});
    base::RunLoose([ended, stop = std::move(stop), window]() mutable {
        stop();
        stop = {};
        ended->set_value();
        PostMessageW(window, StoreParkedMessage, 0, 0);
    });
}

void CloseWhenIdle(WorkingDocument document) {
    closing.push_back(std::move(document));
    ReapParkedStores();
}

void ReapParkedStores() {
    std::erase_if(parked, [](const ParkedStore& record) { return record.HasEnded(); });
    CloseIdleDocuments();
}

void JoinParkedStores(tavro::Handle document) {
    for (const ParkedStore& record : parked) {
        if (record.document == document) record.ended.wait();
    }
    std::erase_if(parked, [&](const ParkedStore& record) { return record.document == document; });
}

void JoinAllParkedStores() {
    for (const ParkedStore& record : parked) record.ended.wait();
    ReapParkedStores();
}

void LeaveParkedStores() {
    constexpr std::chrono::seconds kPatience(3);
    const auto end = std::chrono::steady_clock::now() + kPatience;
    for (const ParkedStore& record : parked) record.ended.wait_until(end);
    ReapParkedStores();
}

}  // namespace rireriredor
