#include "engine/api/loose_annotations.h"

#include "engine/document/api/api_frame.h"
#include "engine/document/records/annotation_records.h"
#include "engine/render/document_page.h"
#include "engine/render/raster/pixel_ops.h"

namespace tavro {

int32_t pdfLiftAnnot(Handle document, int32_t annotation, int32_t lifted) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        LiftAnnot(doc, annotation, lifted);
        return doc.annots->Find(annotation) != nullptr;
    });
}

int32_t pdfHideComments(Handle document, int32_t hidden) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        doc.annots->hidesComments = hidden != 0;
        return true;
    });
}

int32_t pdfDrawAnnot(Handle document, int32_t annotation, const Matrix& userToPixels, void* pixels, int32_t width,
                     int32_t height) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        // What it makes of black and of white tells what it makes of every colour between, be it translucent or
        // multiplied with what lies below.
        const IntRect area{0, 0, width, height};
        Bitmap onBlack, onWhite;
        if (!pixels || area.IsEmpty() || !DrawAnnotAlone(doc, annotation, userToPixels, area, 0xFF000000, onBlack) ||
            !DrawAnnotAlone(doc, annotation, userToPixels, area, 0xFFFFFFFF, onWhite))
            return false;
        auto* target = static_cast<uint8_t*>(pixels);
        for (size_t i = 0; i < area.PixelCount(); ++i, target += 4) {
            const Pixel dark = onBlack.pixels[i], light = onWhite.pixels[i];
            if (dark == 0xFF000000 && light == 0xFFFFFFFF) continue;
            for (int channel = 0; channel < 3; ++channel) {
                uint8_t& below = target[2 - channel];
                below = static_cast<uint8_t>(MulShare(Channel(dark, channel), 255u - below) +
                                             MulShare(Channel(light, channel), below));
            }
        }
        return true;
    });
}

}  // namespace tavro
