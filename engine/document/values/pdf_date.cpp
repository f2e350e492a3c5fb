/*
 * Writes one reading of the local clock in two notations, which share the order of their
 * arguments.
 */
#include "engine/document/values/pdf_date.h"

#include <cstdio>
#include <cstdlib>

#include "platform/base/system.h"

namespace tavro {
namespace {

std::string FormatNow(const char* format) {
    const base::LocalTime now = base::LocalTimeNow();
    // The sign is written apart from the amount: -210 minutes give '-', 3 and 30, not a minus in
    // both numbers.
    const int offset = std::abs(now.offsetMinutes);
    char text[64];
    std::snprintf(text, sizeof text, format, now.year, now.month, now.day, now.hour, now.minute, now.second,
                  now.offsetMinutes < 0 ? '-' : '+', offset / 60, offset % 60);
    return text;
}

}  // namespace

std::string FormatPdfDateNow() {
    return FormatNow("D:%04d%02d%02d%02d%02d%02d%c%02d'%02d'");
}

std::string FormatIsoDateNow() {
    return FormatNow("%04d-%02d-%02dT%02d:%02d:%02d%c%02d:%02d");
}

}  // namespace tavro
