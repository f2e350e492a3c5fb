/*
 * Looks for a pattern page by page, moving away from a start page, and gives the nearest page that
 * matches. The first few pages are tried in order on the calling thread; the rest are shared with
 * helper threads. A page's own text is tried before that of the forms above it, as only the former
 * goes through the document's cache. The threads share one searcher, a counter that hands out
 * steps, and the nearest step found so far.
 */
#include "engine/content/finding/document_search.h"

#include <algorithm>
#include <atomic>
#include <exception>
#include <thread>

#include "engine/content/reading/text_interpreter.h"
#include "engine/content/reading/text_layout.h"
#include "engine/document/records/layer_records.h"
#include "engine/document/source/import_source.h"

namespace tavro {

namespace {

constexpr int32_t kPagesWithoutThreads = 8;  // a match is often near
constexpr unsigned kMaxThreads = 4;

std::u16string PreparedText(const PageContent& page, const TextOptions& options, ObjectCache& cache) {
    const auto text = CollectTextRuns(page, ParseContentOps(page.content), cache, options);
    return PrepareForSearch(JoinTextRuns(*text, ReadableRuns(*text)).text);
}

class DocumentSearch {
  public:
    DocumentSearch(const TTavroPdfDoc& doc, const SearchPattern& pattern, const FormsAbove& above)
        : doc_(doc), pattern_(pattern), above_(above), layers_(DocumentLayers(doc)) {
        for (const LayerRecord& layer : doc.layers->layers) {
            // Folds the state of each layer into one number, in order, as a digit to base 5. A
            // layer of state 1 followed by one with `shown` true gives (0 * 5 + 1) * 5 + 4 = 9.
            layerStates_ = layerStates_ * 5 + (layer.shown ? 3 + *layer.shown : layer.state);
        }
    }

    bool HasMatch(int32_t pageIndex) const {
        if (pattern_.Find(*PreparedPage(pageIndex), 0)) return true;
        const std::vector<ExtraForm> forms = above_(pageIndex, layers_);
        if (forms.empty()) return false;
        // The content stays empty, so this text comes from the forms alone, and no match can run
        // from the page into a form.
        PageContent page;
        page.geometry = doc_.PageAt(pageIndex)->Geometry();
        return pattern_.Find(PreparedText(page, {.above = forms, .layers = &layers_}, doc_.cache), 0).has_value();
    }

  private:
    // The text of the page's own content. Pages of a file never change; a page of the document's table is known by
    // what stands on it. Layers and the crop box say what shows of either.
    std::shared_ptr<const std::u16string> PreparedPage(int32_t pageIndex) const {
        const TTavroPdfPage& page = *doc_.PageAt(pageIndex);
        const Rect box = page.Geometry().VisibleBox();
        size_t variant = layerStates_;
        for (double side : {box.x0, box.y0, box.x1, box.y1}) variant = variant * 31 + std::hash<double>()(side);
        IPtr<IPdfObj> key;
        if (page.contentPending) {
            key = page.source->parser->GetPageDict(page.sourcePage.index);
        } else if (page.writer) {
            key = doc_.objects.Get(static_cast<uint32_t>(page.resourcesObject));
            // What was written is part of the variant, so a changed page isn't answered with its
            // former text.
            variant += std::hash<std::string>()(page.writer->text);
        }
        return doc_.cache.Get<std::u16string>(
            ObjectCache::Kind::SearchText, key, static_cast<uint32_t>(variant),
            [&] {
                PageContent content;
                PageContentOf(doc_, pageIndex, content);
                return std::make_shared<const std::u16string>(PreparedText(content, {.layers = &layers_}, doc_.cache));
            },
            [](const std::u16string& text) { return text.size() * sizeof(char16_t); });
    }

    const TTavroPdfDoc& doc_;
    const SearchPattern& pattern_;
    const FormsAbove& above_;
    const OptionalContent layers_;
    size_t layerStates_ = 0;
};

}  // namespace

int32_t FindPageWithText(const TTavroPdfDoc& doc, const SearchPattern& pattern, int32_t first, bool backward,
                         const FormsAbove& above, int32_t mostPages) {
    if (first < 0 || first >= doc.PageCount()) return -1;
    // Going backward from page 4 with at most 3 pages gives steps 0 to 2, which are pages 4, 3 and
    // 2.
    const int32_t count =
        std::min(backward ? first + 1 : doc.PageCount() - first, mostPages > 0 ? mostPages : INT32_MAX);
    const auto pageOf = [&](int32_t step) { return backward ? first - step : first + step; };
    const DocumentSearch search(doc, pattern, above);
    const int32_t near = std::min(count, kPagesWithoutThreads);
    for (int32_t step = 0; step < near; ++step) {
        if (search.HasMatch(pageOf(step))) return pageOf(step);
    }

    // Both hold steps, not pages, so that smaller is nearer in either direction. `found` equal to
    // `count` means no match.
    std::atomic<int32_t> next{near}, found{count};
    std::exception_ptr failure;
    std::mutex failureLock;
    const auto work = [&] {
        try {
            // A match ends the loop only for farther steps. If step 12 matches while another
            // thread is on step 10, that one is still finished and may win.
            for (int32_t step = next++; step < found; step = next++) {
                if (!search.HasMatch(pageOf(step))) continue;
                int32_t nearest = found;
                // A failed exchange reloads `nearest`, so a farther match never replaces a nearer
                // one.
                while (step < nearest && !found.compare_exchange_weak(nearest, step)) {
                }
            }
        } catch (...) {
            const std::lock_guard lock(failureLock);
            failure = std::current_exception();
            // An exception that left a thread would end the program. No step is below 0, so this
            // stops the other threads, too.
            found = 0;
        }
    };
    if (near < count) {
        // Joined at the end of this block, so that `failure` and `found` are final when read
        // below.
        std::vector<std::jthread> helpers;
        // Where the number of cores is unknown it is 0, and the calling thread works alone.
        for (unsigned i = 1; i < std::min(kMaxThreads, std::thread::hardware_concurrency()); ++i) {
            helpers.emplace_back(work);
        }
        work();
    }
    if (failure) std::rethrow_exception(failure);
    return found < count ? pageOf(found) : -1;
}

}  // namespace tavro
