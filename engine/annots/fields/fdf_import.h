#pragma once

#include <string_view>

#include "engine/api/fields.h"
#include "engine/document/document.h"

namespace tavro {

// Gives the fields the values that a file in the Forms Data Format, or in its XML form, has for their names (ISO
// 32000-2, 12.7.8; ISO 19444-1). Nothing else of it is used: no script, no action, no other file. False, and nothing
// changed, when it is no such file or is cut short. An FDF file may hold something else than values.
bool ImportFormData(TTavroPdfDoc& doc, std::string_view file, TImportedData* result = nullptr,
                    TImportOfEmptyValues emptyValues = kEmptyWhatIsFilled);

}  // namespace tavro
