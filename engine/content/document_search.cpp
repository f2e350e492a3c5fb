/*
 * Finds the nearest page, forwards or backwards from a start page, whose text matches a pattern.
 * The first few pages are searched on the calling thread and the rest are shared among several
 * threads, which agree on the nearest match through an atomic step number. A page's own text is
 * prepared once and kept in the document's cache; text of forms placed above it is prepared on
 * each search that gets that far.
 */
#include "engine/content/document_search.h"

#include <algorithm>
#include <atomic>
#include <exception>
#include <thread>

#include "engine/content/page_text.h"
#include "engine/content/text_layout.h"

namespace tavro {

namespace {

constexpr int32_t kPagesWithoutThreads = 8;  // a match is often near
// Includes the calling thread, so at most three helpers start.
constexpr unsigned kMaxThreads = 4;

std::u16string PreparedText(const PageContent& page, std::span<const ExtraForm> above, ObjectCache& cache) {
    const auto text = CollectTextRuns(page, ParseContentOps(page.content), above, cache);
    return PrepareForSearch(FlowText(*text, ReadableRuns(*text)).text);
}

// The text of the page's own content. Pages of a file never change; a page of the document's table is known by what
// stands on it.
std::shared_ptr<const std::u16string> PreparedPage(const TTavroPdfDoc& doc, int32_t pageIndex) {
    const TTavroPdfPage& page = *doc.PageAt(pageIndex);
    IPtr<IPdfObj> key;
    uint32_t variant = 0;
    if (page.contentPending) {
        key = page.source->parser->GetPageDict(page.sourcePage.index);
    } else if (page.writer) {
        // The written text's hash is part of the key, since the same resources object can go with
        // different text.
        key = doc.objects.Get(static_cast<uint32_t>(page.resourcesObject));
        variant = static_cast<uint32_t>(std::hash<std::string>()(page.writer->text));
    }
    return doc.cache.Get<std::u16string>(
        ObjectCache::Kind::SearchText, key, variant,
        [&] {
            PageContent content;
            PageContentOf(doc, pageIndex, content);
            return std::make_shared<const std::u16string>(PreparedText(content, {}, doc.cache));
        },
        [](const std::u16string& text) { return text.size() * sizeof(char16_t); });
}

// Tries the cached page text first and asks for the forms only if that fails. The second page has
// geometry but no content, so only form text is searched, and a match can't span both.
bool HasMatch(const TTavroPdfDoc& doc, const SearchPattern& pattern, int32_t pageIndex, const FormsAbove& above) {
    if (pattern.Find(*PreparedPage(doc, pageIndex), 0)) return true;
    const std::vector<ExtraForm> forms = above(pageIndex);
    if (forms.empty()) return false;
    PageContent page;
    page.geometry = doc.PageAt(pageIndex)->Geometry();
    return pattern.Find(PreparedText(page, forms, doc.cache), 0).has_value();
}

}  // namespace

int32_t FindPageWithText(const TTavroPdfDoc& doc, const SearchPattern& pattern, int32_t first, bool backward,
                         const FormsAbove& above, int32_t mostPages) {
    if (first < 0 || first >= doc.PageCount()) return -1;
    // Distances from the start page are called steps. Going backward from page 5 gives 6 steps, to
    // pages 5 down to 0; a mostPages of 0 or less sets no limit.
    const int32_t count =
        std::min(backward ? first + 1 : doc.PageCount() - first, mostPages > 0 ? mostPages : INT32_MAX);
    const auto pageOf = [&](int32_t step) { return backward ? first - step : first + step; };
    const int32_t near = std::min(count, kPagesWithoutThreads);
    for (int32_t step = 0; step < near; ++step) {
        if (HasMatch(doc, pattern, pageOf(step), above)) return pageOf(step);
    }

    // found holds the lowest matching step, with count meaning none.
    std::atomic<int32_t> next{near}, found{count};
    std::exception_ptr failure;
    std::mutex failureLock;
    const auto work = [&] {
        try {
            // Steps are handed out in ascending order, and a thread stops once its step is no
            // longer below the best match. Lower steps already taken are still finished, so the
            // result is the nearest one.
            for (int32_t step = next++; step < found; step = next++) {
                if (!HasMatch(doc, pattern, pageOf(step), above)) continue;
                int32_t nearest = found;
                // Lowers found but never raises it: if 12 is stored and step 10 matches, 10
                // replaces it, while a late 14 is dropped.
                while (step < nearest && !found.compare_exchange_weak(nearest, step)) {
                }
            }
        } catch (...) {
            const std::lock_guard lock(failureLock);
            failure = std::current_exception();
            // No step is below 0, so the other threads stop after their current page.
            found = 0;
        }
    };
    if (near < count) {
        // The helpers join when this block ends, so failure and found are final when read below.
        std::vector<std::jthread> helpers;
        for (unsigned i = 1; i < std::min(kMaxThreads, std::thread::hardware_concurrency()); ++i) {
            helpers.emplace_back(work);
        }
        work();
    }
    if (failure) std::rethrow_exception(failure);
    return found < count ? pageOf(found) : -1;
}

}  // namespace tavro
