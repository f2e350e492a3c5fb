#include <zlib.h>

#include <algorithm>

#include "engine/cos/filters.h"
#include "engine/cos/inflate.h"

namespace tavro {
namespace {

constexpr size_t kMaxFeed = size_t{1} << 30;  // zlib counts in 32 bits

bool HasZlibHeader(std::string_view data) {
    if (data.size() < 2) return false;
    const unsigned header = static_cast<uint8_t>(data[0]) * 256u + static_cast<uint8_t>(data[1]);
    return (header & 0x8F20) == 0x0800 && header % 31 == 0;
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
