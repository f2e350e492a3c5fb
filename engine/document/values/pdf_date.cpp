#include "engine/document/values/pdf_date.h"

#include <cstdio>
#include <cstdlib>

#include "platform/base/system.h"

namespace tavro {

std::string FormatPdfDateNow() {
    const base::LocalTime now = base::LocalTimeNow();
    const int offset = std::abs(now.offsetMinutes);
    char text[64];
    std::snprintf(text, sizeof text, "D:%04d%02d%02d%02d%02d%02d%c%02d'%02d'", now.year, now.month, now.day, now.hour,
                  now.minute, now.second, now.offsetMinutes < 0 ? '-' : '+', offset / 60, offset % 60);
    return text;
}

}  // namespace tavro
