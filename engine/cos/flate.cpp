#include <libdeflate.h>
#include <zlib.h>

#include <algorithm>
#include <map>
#include <memory>
#include <new>

#include "engine/cos/filters.h"
#include "platform/base/memory.h"

namespace tavro {
namespace {

constexpr size_t kMaxFeed = size_t{1} << 30;      // zlib counts in 32 bits
constexpr size_t kMostAtOnce = size_t{16} << 20;  // a larger result is not held twice

bool HasZlibHeader(std::string_view data) {
    if (data.size() < 2) return false;
    const unsigned header = static_cast<uint8_t>(data[0]) * 256u + static_cast<uint8_t>(data[1]);
    return (header & 0x8F20) == 0x0800 && header % 31 == 0;
}

// Resizes a result with a little room for what callers put before or behind it: a large one should not move for that.
void Resize(std::string& bytes, size_t size) {
    base::ReserveBlock(bytes, size + size / 64);
    bytes.resize(size);
}

// Sound data at once, several times as fast as zlib. It needs room for all of the result, and begins anew with more.
bool InflateWhole(std::string_view data, size_t limit, std::string& result) {
    thread_local const std::unique_ptr<libdeflate_decompressor, decltype(&libdeflate_free_decompressor)> decompressor(
        libdeflate_alloc_decompressor(), libdeflate_free_decompressor);
    if (!decompressor) return false;
    for (size_t room = data.size() * 6 + 4096;; room *= 4) {
        // Memory that is not written to costs nothing.
        const std::unique_ptr<char, base::FreeBlock> buffer(
            static_cast<char*>(base::AllocateBlock(std::min(room, limit))));
        if (!buffer) return false;
        size_t consumed = 0, produced = 0;
        const libdeflate_result status = libdeflate_deflate_decompress_ex(
            decompressor.get(), data.data(), data.size(), buffer.get(), std::min(room, limit), &consumed, &produced);
        if (status == LIBDEFLATE_SUCCESS) {
            base::ReserveBlock(result, produced);
            result.assign(buffer.get(), produced);
            return true;
        }
        if (status != LIBDEFLATE_INSUFFICIENT_SPACE || room >= std::min(limit, kMostAtOnce)) return false;
    }
}

// Gives what stands before damage or the limit.
bool InflateInSteps(std::string_view data, size_t limit, std::string& result) {
    z_stream zlib{};
    if (inflateInit2(&zlib, -MAX_WBITS) != Z_OK) return false;
    const std::unique_ptr<z_stream, decltype(&inflateEnd)> end(&zlib, inflateEnd);
    size_t produced = 0;
    int status = Z_OK;
    while (status == Z_OK && produced < limit) {
        if (produced == result.size()) Resize(result, std::min(limit, std::max(2 * produced, data.size() + 4096)));
        zlib.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data() + zlib.total_in));
        zlib.avail_in = static_cast<uInt>(std::min(data.size() - zlib.total_in, kMaxFeed));
        zlib.next_out = reinterpret_cast<Bytef*>(result.data() + produced);
        zlib.avail_out = static_cast<uInt>(std::min(result.size() - produced, kMaxFeed));
        status = inflate(&zlib, Z_NO_FLUSH);
        produced = zlib.total_out;
    }
    result.resize(produced);
    return status == Z_STREAM_END;
}

// Deflate data (RFC 1951) without the header before it and the checksum behind it, which is wrong too often to be worth
// its time. True when the data came to its proper end.
bool InflateRaw(std::string_view data, size_t limit, std::string& result) {
    result.clear();
    return InflateWhole(data, limit, result) || InflateInSteps(data, limit, result);
}

}  // namespace

std::string InflateBuffer(std::string_view data, size_t limit) {
    std::string result;
    // A line end too many may stand behind the keyword "stream".
    const std::string_view trimmed = data.substr(std::min(data.find_first_not_of("\r\n "), data.size()));
    if (HasZlibHeader(trimmed)) {
        InflateRaw(trimmed.substr(2), limit, result);
        return result;
    }
    // The header is damaged or missing. Any bytes inflate to something, so only what is whole counts.
    if (data.size() > 2 && (InflateRaw(data.substr(2), limit, result) || InflateRaw(data, limit, result)))
        return result;
    return {};
}

std::string DeflateBuffer(std::string_view data, int setting) {
    const int level = setting == 0 ? 0 : setting == 2 ? 1 : setting == 3 || setting == 9 ? 9 : 6;
    if (data.empty()) return {};
    // Kept, since half a megabyte for each of thousands of small streams takes longer than their compression.
    using Compressor = std::unique_ptr<libdeflate_compressor, decltype(&libdeflate_free_compressor)>;
    thread_local std::map<int, Compressor> compressors;
    Compressor& compressor = compressors.try_emplace(level, nullptr, libdeflate_free_compressor).first->second;
    if (!compressor) compressor.reset(libdeflate_alloc_compressor(level));
    if (!compressor) throw std::bad_alloc();
    const size_t room = libdeflate_zlib_compress_bound(compressor.get(), data.size());
    const std::unique_ptr<char, base::FreeBlock> buffer(static_cast<char*>(base::AllocateBlock(room)));
    if (!buffer) throw std::bad_alloc();
    return {buffer.get(), libdeflate_zlib_compress(compressor.get(), data.data(), data.size(), buffer.get(), room)};
}

}  // namespace tavro
