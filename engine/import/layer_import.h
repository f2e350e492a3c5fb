#pragma once

#include "engine/import/opened_source.h"

namespace tavro {

// Takes the optional-content groups of a file over as layers, once for each file. All of them: forms, images and
// annotations name groups too, and a group without a layer could never be switched.
void ImportLayers(TTavroPdfDoc& doc, OpenedSource& source);
// The order tree and whatever else the file says about its layers.
void ImportLayerSettings(TTavroPdfDoc& doc, OpenedSource& source);

}  // namespace tavro
