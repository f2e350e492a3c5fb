#pragma once

#include <cstdint>
#include <functional>

namespace tavro {

class TTavroPdfDoc;

// Where a page index leads after pages came, went or moved; -1 for a page that is gone.
using PageIndexMap = std::function<int32_t(int32_t)>;

// Brings every page number that the document's records hold in step.
void RenumberRecords(TTavroPdfDoc& doc, const PageIndexMap& newIndex);

// Page labels belong to ranges and not to pages: the ranges shrink and grow.
void TakeFromPageLabels(TTavroPdfDoc& doc, int32_t index);
void InsertIntoPageLabels(TTavroPdfDoc& doc, int32_t index);

}  // namespace tavro
