/*
 * Unfolds the form at a point of a page, whose number counts from one here and from zero in
 * PageAt; without such a page the call fails.
 */
#include "engine/api/form_texts.h"

#include "engine/document/api/api_frame.h"
#include "engine/generate/form_unfolding.h"

namespace tavro {

int32_t pdfUnfoldFormAt(Handle document, int32_t page, double x, double y) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        TTavroPdfPage* found = doc.PageAt(page - 1);
        return found && UnfoldFormAt(doc, *found, DocumentLayers(doc), {x, y});
    });
}

}  // namespace tavro
