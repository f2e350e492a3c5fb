/*
 * Walks the open page for a host that is given as a table of functions: checks the table, then
 * tells the images and the content.
 */
#include "engine/api/page_walk.h"

#include <algorithm>
#include <cstring>

#include "engine/content/operators/content_walker.h"
#include "engine/document/api/api_frame.h"
#include "platform/base/system.h"

namespace tavro {

int32_t EnumPageContent(Handle document, void* user, const PageContentHost* host, int32_t) {
    if (!host) return 0;
    // Each slot of the struct is tested as a pointer, so it must hold nothing else; null slots
    // pass.
    const void* slots[sizeof(PageContentHost) / sizeof(void*)];
    std::memcpy(slots, host, sizeof slots);
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        const auto isBad = [](const void* slot) { return slot && !base::IsReadableMemory(slot); };
        if (std::any_of(std::begin(slots), std::end(slots), isBad)) return false;
        PageContent page;
        if (!PageContentOf(doc, std::max(doc.openPage, 0), page)) return false;
        if (host->image) WalkImages(page, *host, user);
        ContentWalker(page, doc.cache, *host, user);
        return true;
    });
}

}  // namespace tavro
