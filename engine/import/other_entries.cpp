#include "engine/import/other_entries.h"

#include "engine/import/catalog_import.h"
#include "engine/import/field_import.h"
#include "engine/import/layer_import.h"

namespace tavro {

IPtr<IPdfObj> CopyDestination(OpenedSource& source, const IPtr<IPdfObj>& destination) {
    const IPtr<IPdfArray> array = AsArray(source.parser->Resolve(destination));
    const int32_t page = array && !RefObjNum(array->Get(0)) ? source.destinations.PageNumber(array->Get(0)) : 0;
    const int32_t pageObject = source.destinations.PageObject(page);
    if (!pageObject) return source.importer->DeepCopyObject(destination);
    const IPtr<IPdfArray> copy = NewPdfArray();
    copy->Append(
        NewPdfRef(static_cast<int32_t>(source.importer->MapObjectNumber(static_cast<uint32_t>(pageObject))), 0));
    for (uint32_t i = 1; i < array->Size(); ++i) copy->Append(source.importer->DeepCopyObject(array->Get(i)));
    return copy;
}

IPtr<IPdfObj> CopyAction(OpenedSource& source, const IPtr<IPdfObj>& action) {
    const IPtr<IPdfObj> copy = source.importer->DeepCopyObject(action);
    const IPtr<IPdfDict> direct = AsDict(copy), original = AsDict(action);
    if (direct && original && GetNameStr(original->Get("S")) == "GoTo") {
        direct->Set("D", CopyDestination(source, original->Get("D")));
    }
    return copy;
}

void OpenedSource::ImportOtherEntries(TTavroPdfDoc& doc) {
    if (otherEntriesImported) return;
    otherEntriesImported = true;
    ImportLayerSettings(doc, *this);
    ImportFormSettings(doc, *this);
    ImportCatalogSettings(doc, *this);
}

}  // namespace tavro
