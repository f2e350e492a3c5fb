#pragma once

#include <cstdint>

// Every private message and every timer of the reader's windows, so that no number is used twice.
namespace rireriredor {

enum : uint32_t {
    PagesRenderedMessage = 0x8001,    // the page store has new pictures
    StoreParkedMessage = 0x8002,      // a page store or a search has stopped
    kSidebarRepaintMessage = 0x8003,  // the sidebar looks different
    kSearchFinishedMessage = 0x8004,
    kRunLaterMessage = 0x8005,
    DeferredInitMessage = 0x8009,
};

enum TimerId : uintptr_t {
    kTickTimer = 1,  // four times a second, for the bars and the packages
    kGlideTimer,     // smooth scrolling
    kEdgeTimer,      // a selection is dragged beyond the edge of the view
    kToolsTimer,
    kCommentsTimer,
    kLayoutTimer,
    kViewTimer,
    kReadAloudTimer,
    kPanelsTimer,
    kFormsTimer,
    kPagesTimer,
    kMiscTimer,
    kTitleTimer,  // a click on the document's name, which may become a double click
};

}  // namespace rireriredor
