#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace base {

// Tells texts and files apart, the same in every run (64-bit FNV-1a). It protects nothing: see platform/crypto for
// that.
constexpr uint64_t HashOf(std::string_view bytes) {
    uint64_t hash = 0xCBF29CE484222325;
    for (const char c : bytes) hash = (hash ^ static_cast<uint8_t>(c)) * 0x100000001B3;
    return hash;
}

inline std::string HashText(std::string_view bytes) {  // 16 digits
    const uint64_t hash = HashOf(bytes);
    std::string text;
    for (int shift = 60; shift >= 0; shift -= 4) text += "0123456789abcdef"[hash >> shift & 15];
    return text;
}

}  // namespace base
