#include "engine/document/objects.h"

#include <algorithm>

#include "engine/cos/doc_importer.h"
#include "engine/document/records/conformance_records.h"
#include "engine/document/source/import_source.h"

namespace tavro {

uint32_t AppendObjectSlot(TTavroPdfDoc& doc) {
    doc.conformance->HasImportedContent = true;
    doc.conformance->ImportedContentVerified = false;
    return doc.objects.Append(NewPdfNull());
}

OtherEntries CopyOtherEntries(DocImporter& importer, const IPtr<IPdfDict>& dict,
                              std::initializer_list<std::string_view> modelled) {
    OtherEntries entries;
    for (uint32_t i = 0; dict && i < dict->Count(); ++i) {
        const std::string key = dict->KeyAt(i);
        if (std::find(modelled.begin(), modelled.end(), key) != modelled.end()) continue;
        if (!entries) entries = NewPdfDict();
        entries->Set(key, importer.DeepCopyObject(dict->ValueAt(i)));
    }
    return entries;
}

int32_t AddPagePlaceholder(TTavroPdfDoc& doc, const TTavroPdfPage& page) {
    constexpr uint32_t kNoFile = UINT32_MAX;  // in place of a source's id
    const uint32_t object = doc.objects.Append(NewPdfNull());
    const SourcePage name{kNoFile, static_cast<int32_t>(object)};
    doc.MapSourcePage(name, page);
    doc.import->closedPlaceholders.push_back({object, name});
    return name.index;
}

int32_t PageOfPlaceholder(const TTavroPdfDoc& doc, int32_t object) {
    const auto number = static_cast<uint32_t>(object);
    for (const auto& source : doc.import->sources) {
        const auto& pages = source->importer->PagePlaceholders();
        if (const auto page = pages.find(number); page != pages.end())
            return doc.PageOfSource({source->id, page->second});
    }
    const auto closed = std::ranges::find(doc.import->closedPlaceholders, number, &PagePlaceholder::objectNumber);
    return closed == doc.import->closedPlaceholders.end() ? -1 : doc.PageOfSource(closed->page);
}

std::vector<PagePlaceholder> PagePlaceholders(const TTavroPdfDoc& doc) {
    std::vector<PagePlaceholder> result = doc.import->closedPlaceholders;
    for (const auto& source : doc.import->sources) {
        for (const auto& [objectNumber, pageIndex] : source->importer->PagePlaceholders()) {
            result.push_back({objectNumber, {source->id, pageIndex}});
        }
    }
    return result;
}

}  // namespace tavro
