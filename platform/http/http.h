#pragma once

#include <chrono>
#include <cstddef>
#include <functional>
#include <string>

namespace http {

struct Request {
    std::string url{};  // HTTP or HTTPS, and nothing else
    std::string contentType{}, body{}, userAgent{};
    std::chrono::milliseconds timeLimit = std::chrono::seconds(20);  // for the whole exchange
    size_t sizeLimit = size_t{1} << 20;                              // of the answer
    std::function<bool()> isCancelled{};                             // asked some ten times a second
};

struct Response {
    int status = 0;
    std::string body;
    std::string error;  // in plain words when no whole answer came
};

// Blocks until the answer is there. The server's certificate is checked; the proxy is the one of the environment.
Response Post(const Request& request);

}  // namespace http
