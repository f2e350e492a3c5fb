#pragma once

#include <string>

#include "app/shell/services/service.h"

namespace rireriredor::forms {

// Fills the active document's form from an FDF file, with its calculations, as one step of undo; whether it did.
inline Service<bool(const std::u16string& path)> ImportFormData;

}  // namespace rireriredor::forms
