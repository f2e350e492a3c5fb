#pragma once

#include <string>

namespace tavro {

// The present time as PDF files hold it: "D:20260131235959+01'00'".
std::string FormatPdfDateNow();

}  // namespace tavro
