#include <zlib.h>

#include <algorithm>
#include <memory>

#include "engine/cos/filters.h"

namespace tavro {
namespace {

constexpr size_t kMaxFeed = size_t{1} << 30;  // zlib counts in 32 bits

// Room for the rest of the output, judged by how far the input has grown so far. Most streams need one or two steps.
size_t NextSize(size_t produced, size_t consumed, size_t inputSize) {
    if (consumed == 0) return produced + 65536;
    const double ratio = static_cast<double>(produced) / static_cast<double>(consumed);
    const double expected = ratio * static_cast<double>(inputSize) * 1.1;
    const size_t least = produced + produced / 4 + 65536;
    const size_t most = produced * 4 + 65536;
    return std::clamp(static_cast<size_t>(expected), least, most);
}

bool HasZlibHeader(std::string_view data) {
    if (data.size() < 2) return false;
    const unsigned header = static_cast<uint8_t>(data[0]) * 256u + static_cast<uint8_t>(data[1]);
    return (header & 0x8F20) == 0x0800 && header % 31 == 0;
}

// Deflate data without the header before it and the checksum behind it, which is wrong too often to be worth its time.
// True when the data came to its proper end.
bool InflateRaw(std::string_view data, size_t limit, std::string& result) {
    z_stream zlib{};
    if (inflateInit2(&zlib, -MAX_WBITS) != Z_OK) return false;
    const std::unique_ptr<z_stream, decltype(&inflateEnd)> ending(&zlib, inflateEnd);

    result.resize(std::min(std::max<size_t>(data.size() * 4, 1024), limit));
    size_t consumed = 0, produced = 0;
    int status = Z_OK;
    while (status == Z_OK) {
        if (produced == result.size()) {
            if (produced >= limit) break;
            const size_t size = std::min(NextSize(produced, consumed, data.size()), limit);
            // Growing copies: near the limit that would take twice the limit.
            if (size > kMaxDecodedSize / 4) result.reserve(limit);
            result.resize(size);
        }
        const size_t fed = std::min(data.size() - consumed, kMaxFeed);
        const size_t room = result.size() - produced;
        zlib.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data() + consumed));
        zlib.avail_in = static_cast<uInt>(fed);
        zlib.next_out = reinterpret_cast<Bytef*>(result.data() + produced);
        zlib.avail_out = static_cast<uInt>(room);
        status = inflate(&zlib, Z_NO_FLUSH);
        consumed += fed - zlib.avail_in;
        produced += room - zlib.avail_out;
        if (consumed == data.size() && zlib.avail_out > 0) break;
    }
    result.resize(produced);
    // Streams stay in caches: do not keep room for several times their size.
    if (result.capacity() / 2 > result.size()) result.shrink_to_fit();
    return status == Z_STREAM_END;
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
    std::string result;
    z_stream zlib{};
    if (data.empty() || deflateInit(&zlib, level) != Z_OK) return result;

    result.resize(data.size() / 2 + 1024);
    size_t consumed = 0, produced = 0;
    int status = Z_OK;
    while (status == Z_OK) {
        if (produced == result.size()) result.resize(produced + produced / 2);
        const size_t fed = std::min(data.size() - consumed, kMaxFeed);
        const size_t room = std::min(result.size() - produced, kMaxFeed);
        zlib.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data() + consumed));
        zlib.avail_in = static_cast<uInt>(fed);
        zlib.next_out = reinterpret_cast<Bytef*>(result.data() + produced);
        zlib.avail_out = static_cast<uInt>(room);
        status = deflate(&zlib, consumed + fed == data.size() ? Z_FINISH : Z_NO_FLUSH);
        consumed += fed - zlib.avail_in;
        produced += room - zlib.avail_out;
    }
    deflateEnd(&zlib);
    result.resize(status == Z_STREAM_END ? produced : 0);
    if (result.capacity() / 2 > result.size()) result.shrink_to_fit();
    return result;
}

}  // namespace tavro
