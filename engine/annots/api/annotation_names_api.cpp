#include "engine/api/annotation_names.h"

#include "engine/annots/annotation_names.h"
#include "engine/document/api/api_frame.h"

namespace tavro {

std::vector<std::u16string> pdfGetPageAnnotNames(Handle document, int32_t page) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) { return PageAnnotNames(doc, page - 1); });
}

}  // namespace tavro
