#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

// A client of time-stamp servers (RFC 3161). Digests are SHA-256.
namespace tavro {

// Asks for the server's certificate too. The nonce may be empty.
std::string BuildTimeStampRequest(std::string_view digest, std::string_view nonce);

struct TimeStampResponse {
    uint32_t status = 0;  // 0 and 1 grant the request
    std::string token;    // empty when there is none
};
std::optional<TimeStampResponse> ParseTimeStampResponse(std::string_view response);

// Whether a TSTInfo, the content of a token, answers the request with this digest and nonce.
bool AnswersRequest(std::string_view info, std::string_view digest, std::string_view nonce);

// A token that is whole and stamps this digest; else it throws std::runtime_error with the reason.
std::string FetchTimeStampToken(const std::string& url, std::string_view digest,
                                const std::function<bool()>& isCancelled);

}  // namespace tavro
