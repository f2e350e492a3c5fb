/*
 * Searches a document on a thread of its own, in batches of pages that grow while the engine
 * answers quickly. The constructor starts Run at once, and its result goes through a promise to
 * IsFinished and TakeResult. A stop is noticed only between batches and gives the same empty
 * result as a search without a match.
 */
#include "app/rendering/text_search.h"

#include <algorithm>
#include <utility>

#include "engine/api/text.h"
#include "platform/base/system.h"

namespace rireriredor {
namespace {

// The engine holds the document while it searches. It gets as many pages at a time as take about so long.
constexpr uint64_t kBatchMilliseconds = 40;
constexpr int32_t kLargestBatch = 256;

}  // namespace

// The result is set before `finished` is called, so whoever is told finds it ready. `thread_` has
// to stay the last member: it starts when the others exist and is joined before they go.
TextSearch::TextSearch(Query query, std::function<void()> finished)
    : query_(std::move(query)),
      reached_(query_.firstPage),
      thread_([this, finished = std::move(finished)](const std::stop_token& stop) {
          promise_.set_value(Run(stop));
          finished();
      }) {}

bool TextSearch::IsFinished(std::chrono::milliseconds wait) const {
    return result_.wait_for(wait) == std::future_status::ready;
}

TextSearch::Result TextSearch::Run(const std::stop_token& stop) {
    const Query& q = query_;
    const int32_t flags = (q.matchCase ? 0 : tavro::kFindIgnoreCase) | (q.forward ? 0 : tavro::kFindBackward);
    const int32_t step = q.forward ? 1 : -1;
    int32_t page = q.firstPage, batch = 1;
    for (int32_t left = q.pageCount; left > 0 && !stop.stop_requested();) {
        // Wraps round at both ends: of 10 pages, 11 becomes 1 and 0 becomes 10.
        page = (page - 1 + q.pageCount) % q.pageCount + 1;
        reached_ = page;
        int32_t count = std::min({batch, left, q.forward ? q.pageCount - page + 1 : page});
        const uint64_t begin = base::MonotonicMilliseconds();
        const int32_t found = tavro::pdfFindPageWithText(q.document, page, flags, q.text.data(),
                                                         static_cast<int32_t>(q.text.size()), count);
        const bool wasQuick = base::MonotonicMilliseconds() - begin < kBatchMilliseconds;
        batch = std::clamp(wasQuick ? batch * 2 : batch / 2, 1, kLargestBatch);
        if (found > 0) {
            std::vector<TextPiece> matches = PageText(q.document, found).FindAll(q.text, q.matchCase);
            if (!matches.empty()) return {found, std::move(matches)};
            // FindAll saw no match where the engine did, so the search goes on behind that page:
            // from 5 with a hit on 8, 4 pages are done.
            count = (found - page) * step + 1;
        }
        page += count * step;
        left -= count;
    }
    return {};
}

}  // namespace rireriredor
