#pragma once

#include "engine/document/document.h"

namespace tavro {

// Lists the actions that stand in a field's copied dictionary, so that its scripts are found by the field's handle.
void RegisterFieldActions(TTavroPdfDoc& doc, const IPtr<IPdfDict>& field, int32_t handle);

}  // namespace tavro
