#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "engine/document/document.h"
#include "engine/document/records/layer_records.h"

namespace tavro {

// Layers count from 1. Their names are PDF text strings.
int32_t AddLayer(TTavroPdfDoc& doc, const std::string& name, bool on);
bool SetLayerState(TTavroPdfDoc& doc, int32_t layer, bool on);
// Switches a layer for who looks at the document, and switches off the layers that exclude it. The file keeps its own
// states. False for a locked layer.
bool ShowLayer(TTavroPdfDoc& doc, int32_t layer, bool on);
// The layers as the files want them listed (/Order), with the headings between them. Those of pages that were deleted,
// or that never came, are left out, as they are in a saved file.
struct LayerRow {
    std::string heading;  // a PDF text string, for a row that is no layer
    int32_t layer = 0;
    int32_t depth = 0;
};
std::vector<LayerRow> ListLayerRows(const TTavroPdfDoc& doc);
const LayerRecord* LayerAt(const TTavroPdfDoc& doc, int32_t layer);            // null when there is none
bool GetLayerName(const TTavroPdfDoc& doc, int32_t layer, std::string& name);  // in UTF-8

// An optional-content handle is the number of a layer, or what AddMembership gives.
int32_t AddMembership(TTavroPdfDoc& doc, const OCMDRecord& membership);
IPtr<IPdfDict> MembershipDictionary(const OCMDRecord& membership, const std::function<int32_t(int32_t)>& objectOfLayer);
// The object of the document's table by which content refers to it; 0 for an unknown handle.
int32_t OptionalContentObject(TTavroPdfDoc& doc, int32_t handle);
// Lets an image, a form or an annotation show only with it.
bool TieToOptionalContent(TTavroPdfDoc& doc, const IPtr<IPdfDict>& dict, int32_t handle);

}  // namespace tavro
