/*
 * Turns seconds since 1970 into PDF dates and text for display, and PDF dates into either. A date
 * for display is parsed and shown in local time if it names a zone; otherwise its digits are cut
 * into columns and shown as written, since their zone is unknown.
 */
#include "engine/sign/signature_dates.h"

#include <chrono>
#include <cstdio>

#include "platform/base/pdf_date.h"
#include "platform/base/system.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

using namespace std::chrono;

// Lengths without the prefix: 20260131 and 20260131235959.
constexpr size_t kDayDigits = 8, kSecondDigits = 14;

std::u16string_view WithoutPrefix(std::u16string_view date) {
    return date.substr(date.starts_with(u"D:") ? 2 : 0);
}

}  // namespace

std::string FormatPdfUtcDate(int64_t time) {
    const sys_seconds moment{seconds(time)};
    // Outside the years 0 to 9999 the year would not fit its four columns.
    if (moment < sys_days(year(0) / 1 / 1) || moment >= sys_days(year(10000) / 1 / 1)) return {};
    const year_month_day date(floor<days>(moment));
    const hh_mm_ss clock(moment - floor<days>(moment));
    char text[64];
    std::snprintf(text, sizeof text, "D:%04d%02u%02u%02d%02d%02dZ", int{date.year()}, unsigned{date.month()},
                  unsigned{date.day()}, static_cast<int>(clock.hours().count()),
                  static_cast<int>(clock.minutes().count()), static_cast<int>(clock.seconds().count()));
    return text;
}

std::optional<int64_t> PdfDateToSeconds(std::u16string_view date) {
    return base::PdfDateToSeconds(base::EncodeUtf8(date));
}

std::u16string FormatLocalTime(int64_t time) {
    const base::LocalTime local = base::LocalTimeOf(time);
    char text[80];
    std::snprintf(text, sizeof text, "%04d-%02d-%02d %02d:%02d:%02d", local.year, local.month, local.day, local.hour,
                  local.minute, local.second);
    return base::DecodeUtf8(text);
}

std::u16string FormatPdfDateForDisplay(std::u16string_view date) {
    const std::u16string digits(WithoutPrefix(date));
    // The zone has to follow the seconds directly, as in 20260131235959+01'00'.
    const bool hasZone = digits.size() > kSecondDigits &&
                         std::u16string_view(u"Z+-").find(digits[kSecondDigits]) != std::u16string_view::npos;
    if (const auto time = hasZone ? PdfDateToSeconds(date) : std::nullopt) return FormatLocalTime(*time);
    // "D:202601" is returned whole, with its prefix. "D:202601312359" lacks the seconds and shows
    // only its day, 2026-01-31.
    if (digits.size() < kDayDigits) return std::u16string(date);
    const std::u16string day = digits.substr(0, 4) + u'-' + digits.substr(4, 2) + u'-' + digits.substr(6, 2);
    if (digits.size() < kSecondDigits) return day;
    return day + u' ' + digits.substr(8, 2) + u':' + digits.substr(10, 2) + u':' + digits.substr(12, 2);
}

}  // namespace tavro
