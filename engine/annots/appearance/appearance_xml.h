#pragma once

#include <string>
#include <string_view>

#include "engine/document/document.h"
#include "engine/document/records/annotation_records.h"

// An annotation's /AP as XFDF carries it (ISO 19444-1): the objects of the dictionary as XML elements, with all that
// they refer to in their places.
namespace tavro {

// Empty for none, for one too large, and where drawing the annotation anew gives the same.
std::string AppearanceXml(const TTavroPdfDoc& doc, const AnnotRecord& annot);
// False, and no change, for what is no appearance.
bool SetAppearanceXml(TTavroPdfDoc& doc, AnnotRecord& annot, std::string_view xml);

// The scale and the units of a measurement in the same way. Empty when a TAnnotMeasurement says all of it.
std::string MeasureXml(const TTavroPdfDoc& doc, const AnnotRecord& annot);
bool SetMeasureXml(TTavroPdfDoc& doc, AnnotRecord& annot, std::string_view xml);

}  // namespace tavro
