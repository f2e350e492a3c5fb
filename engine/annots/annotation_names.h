#pragma once

#include <string>
#include <vector>

#include "engine/document/document.h"
#include "engine/document/records/annotation_records.h"

namespace tavro {

// See engine/api/annotation_names.h. In the order of PageAnnotations.
std::vector<std::u16string> PageAnnotNames(const TTavroPdfDoc& doc, int32_t pageIndex);
// What an annotation without a name is called as long as nobody changes it.
std::u16string StandInNameOf(const TTavroPdfDoc& doc, const AnnotRecord& annot);

}  // namespace tavro
