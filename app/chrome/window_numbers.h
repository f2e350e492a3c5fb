#pragma once

#include <cstdint>

// Every private message of the reader's windows, so that no number is used twice.
namespace rireriredor {

enum : uint32_t {
    PagesRenderedMessage = 0x8001,    // the page store has new pictures
    StoreParkedMessage = 0x8002,      // a page store or a search has stopped
    kSidebarRepaintMessage = 0x8003,  // the sidebar looks different
    kSearchFinishedMessage = 0x8004,
    kRunLaterMessage = 0x8005,
    DeferredInitMessage = 0x8009,
};

}  // namespace rireriredor
