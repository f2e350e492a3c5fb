/*
 * Keeps reading marks as page numbers of the file in the settings, and as handles for pages that
 * the file lacks. Edits leave the stored numbers alone, so they still fit the file if it is never
 * saved. KeepPageMarks has to get the file's pages before their order changes; SavePageMarks turns
 * both kinds of mark into numbers of the new order.
 */
#include "app/shell/navigation/reading_bookmarks.h"

#include <algorithm>
#include <vector>

#include "app/shell/documents/tabs/active.h"
#include "app/shell/documents/tabs/tab_state.h"
#include "app/shell/settings/lost_settings.h"
#include "app/shell/settings/settings.h"
#include "engine/api/pages.h"

namespace rireriredor {
namespace {

using tavro::Handle;

struct EditedDocument {
    std::vector<Handle> filePages;    // as they lie in the file; none before the first edit
    std::vector<Handle> markedSince;  // of those that the file lacks
};
PerDocument<EditedDocument> edited;

std::vector<Handle> PagesNow() {
    std::vector<Handle> pages;
    for (int32_t page = 1; page <= PageCount(); ++page) pages.push_back(tavro::GetPageHandle(ActiveDocument(), page));
    return pages;
}

// The number of a page in the file; 0 when it is not there yet.
int32_t NumberInFile(int32_t page) {
    const std::vector<Handle>& pages = edited->filePages;
    if (pages.empty()) return page;
    // With A, B, C in the file and C moved to the front, page 1 gives 3.
    const auto found = std::ranges::find(pages, tavro::GetPageHandle(ActiveDocument(), page));
    return found == pages.end() ? 0 : static_cast<int32_t>(found - pages.begin()) + 1;
}

}  // namespace

bool IsPageMarked(int32_t page) {
    if (const int32_t number = NumberInFile(page)) return HasReadingBookmark(ActivePath(), number);
    return std::ranges::count(edited->markedSince, tavro::GetPageHandle(ActiveDocument(), page)) > 0;
}

void TogglePageMark(int32_t page) {
    if (const int32_t number = NumberInFile(page)) {
        if (ToggleReadingBookmark(ActivePath(), number)) WarnOfLostSettings();
    } else if (const Handle handle = tavro::GetPageHandle(ActiveDocument(), page);
               std::erase(edited->markedSince, handle) == 0) {
        // Nothing was erased, so the page had no mark yet.
        edited->markedSince.push_back(handle);
    }
}

void KeepPageMarks(const std::vector<Handle>& pages) {
    // Only the first list is taken: a later one would have an order that the stored numbers do not
    // follow.
    if (edited->filePages.empty()) edited->filePages = pages;
}

void SavePageMarks(const std::u16string& savedPath) {
    const std::vector<int32_t> known = ReadReadingBookmarks(ActivePath());
    const std::vector<Handle> pages = PagesNow();
    std::vector<int32_t> marked;
    if (edited->filePages.empty()) {
        marked = known;
    } else {
        std::vector<Handle> handles = edited->markedSince;
        for (const int32_t number : known) {
            // A stored number past the end of the file has no handle and is dropped.
            if (number <= std::ssize(edited->filePages))
                handles.push_back(edited->filePages[static_cast<size_t>(number) - 1]);
        }
        // With page 2 of A, B, C marked and the order now C, A, B, B is found at index 2 and
        // becomes 3. Marks of deleted pages drop out.
        for (size_t i = 0; i < pages.size(); ++i) {
            if (std::ranges::count(handles, pages[i])) marked.push_back(static_cast<int32_t>(i) + 1);
        }
        *edited = {pages, {}};
    }
    // Another path needs the list even when the numbers are the same.
    if (marked != known || savedPath != ActivePath()) WriteReadingBookmarks(savedPath, marked);
}

}  // namespace rireriredor
