#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <future>
#include <string>
#include <thread>
#include <vector>

#include "app/rendering/page_text.h"
#include "engine/api/handles.h"

namespace rireriredor {

// Looks for the nearest page with a text, over the end of the document and round, on a thread of its own.
class TextSearch {
  public:
    struct Query {
        tavro::Handle document = nullptr;
        int32_t pageCount = 0;
        int32_t firstPage = 1;  // may lie just beyond an end
        std::u16string text;
        bool matchCase = false, forward = true;
    };
    struct Result {
        int32_t page = 0;  // 0: no page has the text
        std::vector<TextPiece> matches;
    };

    // `finished` is called on that thread. The destructor gives the search up and waits for the pages that are being
    // read.
    TextSearch(Query query, std::function<void()> finished);

    const Query& Asked() const { return query_; }
    int32_t PageReached() const { return reached_; }
    void GiveUp() { thread_.request_stop(); }  // without waiting
    bool IsFinished(std::chrono::milliseconds wait = {}) const;
    Result TakeResult() { return result_.get(); }  // once

  private:
    Result Run(const std::stop_token& stop);

    const Query query_;
    std::atomic<int32_t> reached_;
    std::promise<Result> promise_;
    std::future<Result> result_ = promise_.get_future();
    std::jthread thread_;
};

}  // namespace rireriredor
