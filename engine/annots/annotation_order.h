#pragma once

#include <cstdint>

#include "engine/api/annotation_codes.h"
#include "engine/document/document.h"
#include "engine/document/records/annotation_records.h"

namespace tavro {

// The place of an annotation in the order in which its page draws them, from 0 at the bottom; -1 for none.
int32_t AnnotPlace(const AnnotRecord& annot);
bool SetAnnotPlace(TTavroPdfDoc& doc, int32_t handle, int32_t place);
bool ArrangeAnnot(TTavroPdfDoc& doc, int32_t handle, TAnnotArrangement arrangement);

}  // namespace tavro
