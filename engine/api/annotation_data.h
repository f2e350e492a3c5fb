#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/api/handles.h"

// A text that the application keeps with an annotation for its own use. It is saved, copied and taken back with it, and
// no reader shows it.
namespace tavro {

int32_t pdfSetAnnotPrivateText(Handle document, int32_t annotation, std::u16string_view text);
std::u16string pdfGetAnnotPrivateText(Handle document, int32_t annotation);  // empty when it has none

}  // namespace tavro
