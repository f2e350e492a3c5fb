/*
 * Gives pages ids that outlast moves, by matching page handles from before and after an edit.
 * Until the first edit both lists are empty and a page's number serves as its id. Every lookup and
 * change goes through Ids(), which goes back to the ids of the file once the tab holds another
 * document serial.
 */
#include "app/shell/navigation/page_ids.h"

#include <algorithm>
#include <unordered_map>

#include "app/shell/documents/tabs/active.h"
#include "app/shell/documents/tabs/tab_state.h"

namespace rireriredor {
namespace {

struct PageIds {
    std::vector<PageId> inFile, now;  // in the order of the pages; none before the first edit: then it is their number
    std::unordered_map<tavro::Handle, PageId> deleted;
    uint64_t document = 0;
    PageId last = 0;

    void Cover(size_t pages) {
        last = std::max(last, static_cast<PageId>(pages));
        while (now.size() < pages) now.push_back(static_cast<PageId>(now.size()) + 1);
    }
};
PerTab<PageIds> kept;

PageIds& Ids() {
    PageIds& ids = *kept;
    // `last` is not reset here, so an id given out before is not given to a new page.
    if (ids.document != DocumentSerial()) {
        ids.document = DocumentSerial();
        ids.now = ids.inFile;
        ids.deleted.clear();
    }
    return ids;
}

}  // namespace

PageId IdOfPage(int32_t page) {
    const std::vector<PageId>& now = Ids().now;
    return now.empty() || page < 1 || page > std::ssize(now) ? page : now[static_cast<size_t>(page) - 1];
}

int32_t PageWithId(PageId id) {
    const std::vector<PageId>& now = Ids().now;
    if (now.empty()) return id;
    const auto found = std::ranges::find(now, id);
    return found == now.end() ? 0 : static_cast<int32_t>(found - now.begin()) + 1;
}

void FollowPageIds(const std::vector<tavro::Handle>& before, const std::vector<tavro::Handle>& now) {
    PageIds& ids = Ids();
    ids.Cover(before.size());
    if (ids.inFile.empty()) ids.inFile = ids.now;
    // All old pages count as deleted until found again below. From A, B, C with ids 1, 2, 3 to A,
    // X, C gives 1, 4, 3; B waits with 2 for an undo.
    for (size_t i = 0; i < before.size(); ++i) ids.deleted[before[i]] = ids.now[i];
    ids.now.clear();
    for (const tavro::Handle page : now) {
        const auto known = ids.deleted.find(page);
        ids.now.push_back(known == ids.deleted.end() ? ++ids.last : known->second);
        if (known != ids.deleted.end()) ids.deleted.erase(known);
    }
}

void KeepPageIdsOfFile() {
    PageIds& ids = Ids();
    ids.inFile = ids.now;
}

}  // namespace rireriredor
