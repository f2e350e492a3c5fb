#pragma once

#include <cstdint>

#include "engine/document/document.h"

namespace tavro {

// Where the record with a handle stands in its list, from 0; -1 when there is none.

int32_t FindImage(const TTavroPdfDoc& doc, int32_t handle);  // the latest one for handle 0
int32_t FindColorSpace(const TTavroPdfDoc& doc, int32_t handle);
int32_t FindExtGState(const TTavroPdfDoc& doc, int32_t handle);

}  // namespace tavro
