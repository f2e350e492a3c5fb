#pragma once

#include <string>
#include <string_view>

namespace tavro {

// Deflate data (RFC 1951) without the header before it and the checksum behind it, which is wrong too often to be worth
// its time. True when the data came to its proper end; else `result` holds what stood before the damage or the limit.
bool InflateRaw(std::string_view data, size_t limit, std::string& result);

}  // namespace tavro
