#pragma once

#include <string_view>

#include "engine/document/records/annotation_records.h"
#include "engine/import/destinations.h"

namespace tavro {

// Reads what an annotation dictionary of a file says about itself into the record. `subtypeName` has to be set. What
// can't be read stays at its default.
void ReadAnnotationRecord(PdfParserContext& file, Destinations& destinations, const IPtr<IPdfDict>& annotation,
                          AnnotRecord& record);

// A colour array of 1, 3 or 4 components as 0x00BBGGRR; false for anything else.
bool ReadPackedColor(PdfParserContext& file, const IPtr<IPdfObj>& value, int32_t& color);
bool IsMarkupSubtype(std::string_view subtype);
int32_t LineEndingCode(std::string_view name);

}  // namespace tavro
