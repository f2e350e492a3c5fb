#pragma once

#include <cstddef>
#include <map>

#include "engine/document/document.h"
#include "engine/document/records/authoring_records.h"

namespace tavro {

IPtr<IPdfDict> CollectionDictionary(const TTavroPdfDoc& doc);
// What the collection shows of each embedded file, by the files' positions: /CI of their specifications.
std::map<size_t, IPtr<IPdfDict>> CollectionItems(const CollectionRecords& collection);

}  // namespace tavro
