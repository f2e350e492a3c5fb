#pragma once

#include "engine/import/opened_source.h"

namespace tavro {

// Takes optional-content groups over as layers. With the first page come all that the file lists: forms, images and
// annotations name groups too, and a group without a layer could never be switched. Each page adds those that only its
// resources know.
void ImportPageLayers(TTavroPdfDoc& doc, OpenedSource& source, int32_t sourcePageIndex);
// The order tree and whatever else the document's own file says about its layers.
void ImportLayerSettings(TTavroPdfDoc& doc, OpenedSource& source);

}  // namespace tavro
