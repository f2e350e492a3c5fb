#include "engine/document/objects.h"

namespace tavro {

uint32_t AppendObjectSlot(TTavroPdfDoc& doc) {
    doc.conformance.HasImportedContent = true;
    doc.conformance.ImportedContentVerified = false;
    return doc.objects.Append(NewPdfNull());
}

IPtr<IPdfObj> ResolveObject(const TTavroPdfDoc& doc, const IPtr<IPdfObj>& object) {
    return ObjectSource(&doc.objects).Resolve(object);
}

std::vector<PagePlaceholder> PagePlaceholders(const TTavroPdfDoc& doc) {
    std::vector<PagePlaceholder> result = doc.import.closedPlaceholders;
    for (const auto& source : doc.import.sources) {
        for (const auto& [objectNumber, pageIndex] : source->importer->PagePlaceholders()) {
            result.push_back({objectNumber, {source->id, pageIndex}});
        }
    }
    return result;
}

}  // namespace tavro
