/*
 * Builds the information dictionary of the document: the known entries go in first, then the
 * carried ones. An empty result is not written but reported as number 0.
 */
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
    SetEntries(info, save.CarryEntries(records.otherInfo));
    return info->Count() ? save.file.Add(info) : 0;
}

}  // namespace tavro
