#pragma once

#include <cstdint>
#include <unordered_set>

#include "engine/import/opened_source.h"

namespace tavro {

// Makes a form of its own of what comes from an inserted file. Where a name of its fields is in use here, or one that
// its scripts ask for, one new field stands above them all, so that nobody takes two people's answers for one form's.
// `fields` are all of the file's, by their object numbers.
void SetFormApart(TTavroPdfDoc& doc, OpenedSource& source, const std::unordered_set<int32_t>& fields);

}  // namespace tavro
