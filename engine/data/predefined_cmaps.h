#pragma once

#include <string_view>

namespace tavro {

// The text of a CMap that PDF files use by name, or of an "Adobe-*-UCS2" one. Names are exact; empty when there is
// none. Valid for the life of the process.
std::string_view LoadPredefinedCMapText(std::string_view name);

}  // namespace tavro
