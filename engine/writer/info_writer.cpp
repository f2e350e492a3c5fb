#include "engine/document/catalog.h"
#include "engine/writer/writer_parts.h"

namespace tavro {

uint32_t WriteInfo(SaveContext& save) {
    const CatalogRecords& records = save.doc.catalog;
    const IPtr<IPdfDict> info = NewPdfDict();
    for (const InfoEntry& entry : records.info) {
        const std::string key(InfoKeyName(entry.key));
        if (!key.empty() && !entry.value.empty() && !info->Has(key)) info->Set(key, NewPdfLitStr(entry.value));
    }
    for (const CustomInfoEntry& entry : records.customInfo) {
        // The one entry that is a name and not a text
        const bool isTrapped = entry.key == "Trapped";
        if (!entry.key.empty()) info->Set(entry.key, isTrapped ? NewPdfName(entry.value) : NewPdfLitStr(entry.value));
    }
    return info->Count() ? save.file.Add(info) : 0;
}

}  // namespace tavro
