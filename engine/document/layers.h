#pragma once

#include <cstdint>
#include <string>

#include "engine/document/document.h"

namespace tavro {

// Layers count from 1. Their names are PDF text strings.
int32_t AddLayer(TTavroPdfDoc& doc, const std::string& name, bool on);
bool SetLayerState(TTavroPdfDoc& doc, int32_t layer, bool on);
const LayerRecord* LayerAt(const TTavroPdfDoc& doc, int32_t layer);            // null when there is none
bool GetLayerName(const TTavroPdfDoc& doc, int32_t layer, std::string& name);  // in UTF-8
// The layer that a group object stands for, be the object in a file or in the document's table; 0 for none.
int32_t LayerOfGroup(const TTavroPdfDoc& doc, const ObjectSource& source, int32_t objectNumber);

}  // namespace tavro
