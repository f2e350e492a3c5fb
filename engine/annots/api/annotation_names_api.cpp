/*
 * Lists the names of a page's annotations and puts a copied annotation on a page; pages count from
 * 1 here and from 0 inside.
 */
#include "engine/api/annotation_names.h"

#include "engine/annots/annotation_copies.h"
#include "engine/annots/annotation_names.h"
#include "engine/document/api/api_frame.h"

namespace tavro {

std::vector<std::u16string> pdfGetPageAnnotNames(Handle document, int32_t page) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) { return PageAnnotNames(doc, page - 1); });
}

int32_t pdfMoveAnnotToPage(Handle document, const AnnotCopy& copy, int32_t page, double x, double y) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        // Page 0 or less, or an empty copy, gives 0 and pastes nothing.
        TTavroPdfPage* target = page > 0 ? doc.PageAt(page - 1) : nullptr;
        return copy && target ? PasteAnnot(doc, *copy, *target, {x, y}, true) : 0;
    });
}

}  // namespace tavro
