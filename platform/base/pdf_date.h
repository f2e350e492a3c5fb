#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace base {

// The seconds since 1970 of a date as PDF files hold it (ISO 32000-2, 7.9.4), in the time zone that it names or else in
// UTC. Nothing unless it goes down to the second.
std::optional<int64_t> PdfDateToSeconds(std::string_view date);

}  // namespace base
