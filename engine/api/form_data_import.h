#pragma once

#include <cstdint>

#include "engine/api/fields.h"

namespace tavro {

// ImportFDF for a file in memory.
int32_t ImportFDFBuffer(Handle document, const void* bytes, uint64_t length, TImportedData* result = nullptr,
                        TImportOfEmptyValues emptyValues = kEmptyWhatIsFilled);

}  // namespace tavro
