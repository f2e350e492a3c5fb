#include <algorithm>
#include <unordered_set>

#include "engine/document/objects.h"
#include "engine/import/annotation_reader.h"
#include "engine/import/field_import.h"
#include "engine/import/opened_source.h"
#include "engine/import/other_entries.h"

namespace tavro {
namespace {

struct SourceAnnotation {
    int32_t position;  // in /Annots
    int32_t objNum;    // 0 for a dictionary that stands in /Annots itself
    IPtr<IPdfDict> dict;
};

std::vector<SourceAnnotation> AnnotationsOf(PdfParserContext& file, int32_t sourcePageIndex) {
    std::vector<SourceAnnotation> result;
    std::unordered_set<int32_t> seen;
    const IPtr<IPdfArray> annots = AsArray(file.ResolveKey(file.GetPageDict(sourcePageIndex), "Annots"));
    for (uint32_t i = 0; annots && i < annots->Size(); ++i) {
        const int32_t objNum = RefObjNum(annots->Get(i));
        const bool isListedTwice = objNum && !seen.insert(objNum).second;
        const IPtr<IPdfDict> dict = file.ResolveDict(annots->Get(i));
        if (dict && !isListedTwice) result.push_back({static_cast<int32_t>(i), objNum, dict});
    }
    return result;
}

// References to other annotations, fields and pages lead to what the document has in their place.
IPtr<IPdfDict> CopyAnnotation(OpenedSource& source, const IPtr<IPdfDict>& annotation) {
    const IPtr<IPdfDict> copy = NewPdfDict();
    for (uint32_t i = 0; i < annotation->Count(); ++i) {
        const std::string key = annotation->KeyAt(i);
        const IPtr<IPdfObj> value = annotation->ValueAt(i);
        copy->Set(key, key == "Dest" ? CopyDestination(source, value)
                       : key == "A"  ? CopyAction(source, value)
                                     : source.importer->DeepCopyObject(value));
    }
    return copy;
}

int32_t NextHandle(AnnotList& annots) {
    while (annots.Find(annots.nextImportedHandle)) ++annots.nextImportedHandle;
    return annots.nextImportedHandle++;
}

}  // namespace

void OpenedSource::ImportPageAnnotations(TTavroPdfDoc& doc, int32_t sourcePageIndex, int32_t pageIndex) {
    const std::vector<SourceAnnotation> annotations = AnnotationsOf(*parser, sourcePageIndex);
    // First the numbers, so that they can refer to each other in any order.
    std::vector<int32_t> numbers;
    for (const SourceAnnotation& annotation : annotations) {
        // A page that comes a second time brings annotations of its own.
        const bool isFirst = annotation.objNum && !annotHandles.count(annotation.objNum);
        numbers.push_back(
            static_cast<int32_t>(isFirst ? ReserveObject(doc, annotation.objNum) : AppendObjectSlot(doc)));
    }

    std::unordered_map<int32_t, int32_t> handles;  // of this page, by object number in the file
    for (size_t i = 0; i < annotations.size(); ++i) {
        const auto& [position, objNum, dict] = annotations[i];
        AnnotRecord record;
        record.kind = kAnnotImported;
        record.pageIndex = pageIndex;
        record.handle = NextHandle(doc.annots);
        record.subtypeName = GetNameStr(parser->ResolveKey(dict, "Subtype"));
        record.sourcePosition = position;
        record.importedObject = numbers[i];
        ReadAnnotationRecord(*parser, destinations, dict, record);
        if (record.importedDestPage.index >= 0) record.importedDestPage.source = id;
        const bool isWidget = record.subtypeName == "Widget";
        if (isWidget) ImportFieldsAbove(doc, *this, objNum, dict);
        record.importedDict = CopyAnnotation(*this, dict);
        if (isWidget) ImportWidget(doc, *this, objNum, dict, record);
        if (objNum) {
            handles[objNum] = record.handle;
            annotHandles.try_emplace(objNum, record.handle);
        }
        doc.objects.Store(static_cast<uint32_t>(record.importedObject), record.importedDict);
        doc.annots.Append(std::move(record));
    }
    doc.annots.nextHandle = std::max(doc.annots.nextHandle, doc.annots.nextImportedHandle);

    const auto handleOf = [&](const IPtr<IPdfObj>& reference) {
        const int32_t objNum = RefObjNum(reference);
        if (const auto here = handles.find(objNum); here != handles.end()) return here->second;
        const auto elsewhere = annotHandles.find(objNum);
        return elsewhere == annotHandles.end() ? -1 : elsewhere->second;
    };
    for (const auto& [position, objNum, dict] : annotations) {
        if (!objNum) continue;
        AnnotRecord& record = *doc.annots.Find(handles[objNum]);
        record.popupHandle = handleOf(dict->Get("Popup"));
        if (const int32_t target = handleOf(dict->Get("IRT")); target >= 0) {
            record.hasInReplyTo = true;
            record.inReplyToHandle = record.parentHandle = target;
        }
        if (record.subtypeName == "Popup") record.parentHandle = handleOf(dict->Get("Parent"));
    }
}

void OpenedSource::FinishAnnotations(TTavroPdfDoc& doc) {
    FinishFields(doc, *this);
}

}  // namespace tavro
