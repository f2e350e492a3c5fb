/*
 * Turns the digits of a PDF date into UTC seconds by their fixed positions.
 */
#include "platform/base/pdf_date.h"

#include <chrono>

#include "platform/base/numbers.h"

namespace base {

std::optional<int64_t> PdfDateToSeconds(std::string_view text) {
    using namespace std::chrono;
    constexpr size_t kSecondDigits = 14;
    if (text.starts_with("D:")) text.remove_prefix(2);
    // With digits alone the search gives npos, which passes.
    if (text.size() < kSecondDigits || text.find_first_not_of("0123456789") < kSecondDigits) return std::nullopt;
    const auto number = [&](size_t at, size_t digits = 2) {
        return at < text.size() ? static_cast<int>(ParseInteger(text.substr(at, digits)).value_or(0)) : 0;
    };
    const year_month_day day = year(number(0, 4)) / number(4) / number(6);
    if (!day.ok()) return std::nullopt;
    const char zone = text.size() > kSecondDigits ? text[kSecondDigits] : 'Z';
    // In "20240131120000+01'30" the sign stands at 14, the hours at 15 and the minutes at 18; the
    // 90 minutes are subtracted, which gives 10:30 UTC.
    const minutes offset = (hours(number(15)) + minutes(number(18))) * (zone == '+' ? 1 : zone == '-' ? -1 : 0);
    return (sys_days(day) + hours(number(8)) + minutes(number(10)) + seconds(number(12)) - offset)
        .time_since_epoch()
        .count();
}

}  // namespace base
