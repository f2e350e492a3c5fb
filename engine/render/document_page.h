#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "engine/render/annotation_appearances.h"

namespace tavro {

// What a picture of a document's page leaves out, besides what the document itself hides.
struct PageParts {
    std::vector<int32_t> hiddenLayers;  // from 1
    AppearanceOptions annotations;
    bool contentAlone = false;      // without any annotation
    bool annotationsAlone = false;  // on white paper
};

// Draws a page of a document, from 0, as it stands there now: its content, the layers that show, and the annotations
// that lie on it. `place` gets the page's geometry and says where it goes; layers and annotations are filled in here.
// The document is locked only for as long as the picture needs it. False when there is no such page, and when it was
// cancelled.
bool DrawDocumentPage(const TTavroPdfDoc& doc, int32_t pageIndex, const PageParts& parts,
                      const std::function<RenderOptions(const PageGeometry&)>& place, Bitmap& target);

// For the following functions the caller holds the document's lock.
void LiftAnnot(TTavroPdfDoc& doc, int32_t handle, bool lifted);  // DrawDocumentPage leaves it out, but for print
// Draws an annotation on a plain ground and without its page's edges. False when there is nothing to see.
bool DrawAnnotAlone(const TTavroPdfDoc& doc, int32_t handle, const Matrix& userToPixels, const IntRect& area,
                    Pixel ground, Bitmap& target);

}  // namespace tavro
