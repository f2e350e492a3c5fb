/*
 * Draws an annotation by giving the engine the painter's pixels to change, part by part.
 */
#include "app/annotwriters/painting/annot_painter.h"

#include "engine/api/loose_annotations.h"

namespace rireriredor::tools {

void PaintAnnot(const Painter& painter, const RECT& area, tavro::Handle document, int32_t handle,
                const tavro::Matrix& userToPixels) {
    painter.ChangePixels(area, [&](const RECT& part, uint32_t* pixels) {
        // The buffer begins at the part's own corner, so a part at (40, 30) shifts the drawing by
        // (-40, -30).
        return tavro::pdfDrawAnnot(document, handle, userToPixels * tavro::Matrix::Translate(-part.left, -part.top),
                                   pixels, part.right - part.left, part.bottom - part.top);
    });
}

}  // namespace rireriredor::tools
