#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// Times are seconds since 1970; dates are those of ISO 32000-2, 7.9.4.
namespace tavro {

std::string FormatPdfUtcDate(int64_t time);  // "D:20260131235959Z"; empty for a year without four digits
// The seconds of a PDF date; nothing unless it goes down to the second.
std::optional<int64_t> PdfDateToSeconds(std::u16string_view date);

// "2026-01-31 23:59:59"
std::u16string FormatLocalTime(int64_t time);
std::u16string FormatPdfDateForDisplay(
    std::u16string_view date);  // local too, unless it names no zone; as it is when it is no date

}  // namespace tavro
