#pragma once

#include <string>

namespace tavro {

// The present time as PDF files hold it: "D:20260131235959+01'00'".
std::string FormatPdfDateNow();
// The present time as XMP holds it: "2026-01-31T23:59:59+01:00".
std::string FormatIsoDateNow();

}  // namespace tavro
