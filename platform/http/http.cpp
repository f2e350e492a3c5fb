/*
 * Sends one POST with libcurl and blocks until it ends. Post sets up the handles, Describe fills
 * in the request, Run drives the transfer in short slices so that it can be cancelled, and Receive
 * gathers the answer up to its limit. libcurl keeps pointers into the request, the headers and the
 * answer, so these have to outlive the transfer. A failed transfer gives status 0 and a text,
 * while an HTTP error such as 404 counts as an answer.
 */
#include "platform/http/http.h"

#include <curl/curl.h>

#include <memory>
#include <optional>

#include "platform/base/numbers.h"

namespace http {
namespace {

struct Answer {
    std::string body;
    size_t limit;
};

size_t Receive(char* bytes, size_t, size_t count, void* target) noexcept {
    Answer& answer = *static_cast<Answer*>(target);
    // The body never exceeds the limit, so the subtraction cannot wrap. With 1,048,000 of
    // 1,048,576 bytes held, 576 more fit and 577 are refused. Returning less than `count` makes
    // libcurl stop with CURLE_WRITE_ERROR.
    if (count > answer.limit - answer.body.size()) return 0;
    answer.body.append(bytes, count);
    return count;
}

void Describe(CURL* transfer, const Request& request, curl_slist* headers, Answer& answer) {
    const bool isSecure = base::ToLowerAscii(request.url).starts_with("https:");
    curl_easy_setopt(transfer, CURLOPT_URL, request.url.c_str());
    curl_easy_setopt(transfer, CURLOPT_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(transfer, CURLOPT_FOLLOWLOCATION, 1L);
    curl_easy_setopt(transfer, CURLOPT_MAXREDIRS, 5L);
    // A request that began encrypted must not be redirected to plain HTTP, where its body could be
    // read.
    curl_easy_setopt(transfer, CURLOPT_REDIR_PROTOCOLS_STR, isSecure ? "https" : "http,https");
    // Otherwise libcurl turns the POST into a GET on redirects such as 301 and 302.
    curl_easy_setopt(transfer, CURLOPT_POSTREDIR, long{CURL_REDIR_POST_ALL});
    curl_easy_setopt(transfer, CURLOPT_USERAGENT, request.userAgent.c_str());
    curl_easy_setopt(transfer, CURLOPT_HTTPHEADER, headers);
    // The body is not copied. Its size is given apart, so it may contain zero bytes.
    curl_easy_setopt(transfer, CURLOPT_POSTFIELDS, request.body.data());
    curl_easy_setopt(transfer, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request.body.size()));
    curl_easy_setopt(transfer, CURLOPT_TIMEOUT_MS, static_cast<long>(request.timeLimit.count()));
    curl_easy_setopt(transfer, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(transfer, CURLOPT_WRITEFUNCTION, Receive);
    curl_easy_setopt(transfer, CURLOPT_WRITEDATA, &answer);
}

// Runs a request; nothing when it was cancelled.
std::optional<CURLcode> Run(CURLM* loop, const Request& request) {
    constexpr int kSliceMs = 100;
    // Also ends when the loop itself fails. Then there is no message to read below, and the result
    // is CURLE_FAILED_INIT.
    for (int running = 0; curl_multi_perform(loop, &running) == CURLM_OK && running;) {
        if (request.isCancelled && request.isCancelled()) return std::nullopt;
        curl_multi_poll(loop, nullptr, 0, kSliceMs, nullptr);
    }
    int left = 0;
    const CURLMsg* end = curl_multi_info_read(loop, &left);
    return end ? end->data.result : CURLE_FAILED_INIT;
}

std::string Explanation(CURLcode result) {
    if (result == CURLE_OPERATION_TIMEDOUT) return "The server did not answer in time";
    return result == CURLE_WRITE_ERROR ? "The server's answer is too large" : curl_easy_strerror(result);
}

}  // namespace

Response Post(const Request& request) {
    // Runs once, at the first call; later calls reuse its result.
    static const CURLcode start = curl_global_init(CURL_GLOBAL_DEFAULT);
    const std::unique_ptr<curl_slist, void (*)(curl_slist*)> headers(
        curl_slist_append(nullptr, ("Content-Type: " + request.contentType).c_str()), curl_slist_free_all);
    const std::unique_ptr<CURLM, CURLMcode (*)(CURLM*)> loop(curl_multi_init(), curl_multi_cleanup);
    const std::unique_ptr<CURL, void (*)(CURL*)> transfer(curl_easy_init(), curl_easy_cleanup);
    if (start != CURLE_OK || !loop || !transfer) return {0, "", Explanation(CURLE_FAILED_INIT)};

    Answer answer{"", request.sizeLimit};
    Describe(transfer.get(), request, headers.get(), answer);
    curl_multi_add_handle(loop.get(), transfer.get());
    const std::optional<CURLcode> result = Run(loop.get(), request);
    curl_multi_remove_handle(loop.get(), transfer.get());
    // An empty result, from a cancelled request, is unequal to CURLE_OK as well.
    if (result != CURLE_OK) return {0, "", result ? Explanation(*result) : "The request was cancelled"};

    long status = 0;
    curl_easy_getinfo(transfer.get(), CURLINFO_RESPONSE_CODE, &status);
    return {static_cast<int>(status), std::move(answer.body), ""};
}

}  // namespace http
