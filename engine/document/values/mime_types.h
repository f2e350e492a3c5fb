#pragma once

#include <string>

namespace tavro {

// The /Subtype of an embedded file, by the extension of its name.
const char* MimeTypeForFileName(const std::string& name);

}  // namespace tavro
