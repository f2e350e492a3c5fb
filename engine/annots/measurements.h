#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/api/annotations.h"
#include "engine/document/document.h"
#include "engine/document/records/annotation_records.h"

// Scales by which other readers measure a page (ISO 32000-2, 12.9). Texts are PDF text strings.
namespace tavro {

struct MeasureUnits {
    std::string x, distance, area;
};
int32_t AddViewport(TTavroPdfDoc& doc, const std::string& name, const Rect& box);  // of the open page, from 1
bool SetViewportMeasure(TTavroPdfDoc& doc, int32_t viewport, double factor, const MeasureUnits& units);

// The result of a measurement, from its points and its /Measure; empty for what is none.
std::u16string MeasuredText(const ObjectSource& source, const IPtr<IPdfDict>& annotation);
// The contents begin with the result, and follow it with what was written behind it, until somebody takes it away.
void RenewMeasuredContents(const ObjectSource& source, const IPtr<IPdfDict>& annotation, std::u16string_view before);

bool SetAnnotMeasurement(TTavroPdfDoc& doc, int32_t handle, const TAnnotMeasurement& measurement);
IPtr<IPdfDict> MeasureOf(const TAnnotMeasurement& measurement);  // a /Measure with its scale and units
bool GetAnnotMeasurement(const TTavroPdfDoc& doc, const AnnotRecord& annot, TAnnotMeasurement& measurement);
// How labels of an annotation stand that read upright, on a page with the given /Rotate.
double LabelRotation(const ObjectSource& source, const IPtr<IPdfDict>& annotation, int pageRotation);
// The size of the letters in which a measurement shows its result; 0 when it does not.
double MeasureLabelSize(const TTavroPdfDoc& doc, const IPtr<IPdfDict>& annotation);

// The viewports that were added to a page, and one around each of its measurements. The latter are marked with
// kViewportKey, by which the next save knows those that it replaces.
std::vector<IPtr<IPdfDict>> NewViewports(const TTavroPdfDoc& doc, const TTavroPdfPage& page);

}  // namespace tavro
