#pragma once

#include <cstdint>
#include <functional>

namespace tavro {

class TTavroPdfDoc;

// What a page number becomes after pages came, went or moved. Numbers count from 1 and 0 is no page; a page that was
// removed goes by its negated id, so that what led to it finds it again when it is put back.
using PageNumberMap = std::function<int32_t(int32_t)>;

// Brings every page number that the document's records hold in step.
void RenumberRecords(TTavroPdfDoc& doc, const PageNumberMap& newNumber);

}  // namespace tavro
