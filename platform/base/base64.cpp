/*
 * Converts between bytes and Base64 text through a small bit buffer: new bits are shifted in at
 * the low end, and a group is taken out as soon as `pending` says that it is complete. Old bits
 * may run off the top of the buffer, since only the lowest `pending` ones still count.
 */
#include "platform/base/base64.h"

#include <array>
#include <cstdint>

namespace base {
namespace {

constexpr std::string_view kAlphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

constexpr std::array<int8_t, 256> kValues = [] {
    std::array<int8_t, 256> values{};
    values.fill(-1);
    for (size_t i = 0; i < kAlphabet.size(); ++i) values[static_cast<uint8_t>(kAlphabet[i])] = static_cast<int8_t>(i);
    return values;
}();

}  // namespace

std::string EncodeBase64(std::string_view bytes) {
    std::string text;
    uint32_t bits = 0;
    int pending = 0;
    for (const char byte : bytes) {
        bits = bits << 8 | static_cast<uint8_t>(byte);
        for (pending += 8; pending >= 6; pending -= 6) text += kAlphabet[bits >> (pending - 6) & 63];
    }
    // Zero bits fill up the last group: "M" (0x4D) gives 19 and then 16, so "TQ", and the padding
    // makes it "TQ==".
    if (pending > 0) text += kAlphabet[bits << (6 - pending) & 63];
    return text.append((4 - text.size() % 4) % 4, '=');
}

std::string DecodeBase64(std::string_view text) {
    std::string bytes;
    uint32_t bits = 0;
    int pending = 0;
    for (const char c : text.substr(0, text.find('='))) {
        const int value = kValues[static_cast<uint8_t>(c)];
        if (value < 0) continue;
        bits = bits << 6 | static_cast<uint32_t>(value);
        pending += 6;
        // The cast drops bits already given out. Fewer than 8 bits left at the end are only
        // filling and are ignored.
        if (pending >= 8) bytes += static_cast<char>(bits >> (pending -= 8));
    }
    return bytes;
}

}  // namespace base
