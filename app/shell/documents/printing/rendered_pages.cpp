/*
 * Hands the numbers of rendered pages from the threads that made them to the thread that redraws.
 * The numbers gather in a list under a lock, and one posted message stands for all that arrive
 * before it is handled.
 */
#include "app/shell/documents/printing/rendered_pages.h"

#include <algorithm>

#include "app/chrome/window_numbers.h"
#include "app/shell/navigation/view_mapping.h"
#include "app/shell/services/split_view.h"
#include "app/shell/state.h"

namespace rireriredor {

void QueueRenderedPage(int32_t page) {
    RenderedPages& rendered = App().rendered;
    {
        const std::lock_guard guard(rendered.lock);
        rendered.pages.push_back(page);
    }
    // Only the page that finds the flag down posts. The number is already in the list by then, so
    // the handler finds it.
    if (!rendered.messagePosted.exchange(true)) PostMessageW(App().window.main, PagesRenderedMessage, 0, 0);
}

void OnPagesRendered() {
    ApplicationState& app = App();
    app.rendered.messagePosted = false;  // first: a page that comes now posts again
    std::vector<int32_t> pages;
    {
        const std::lock_guard guard(app.rendered.lock);
        // Swapped out, so that redrawing does not hold up the rendering threads.
        pages.swap(app.rendered.pages);
    }
    split_view::OnPagesRendered(pages);
    for (const int32_t page : VisiblePages()) {
        if (std::ranges::count(pages, page)) InvalidatePage(page);
    }
}

}  // namespace rireriredor
