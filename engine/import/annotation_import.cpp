#include <algorithm>
#include <unordered_set>

#include "engine/document/objects.h"
#include "engine/import/annotation_reader.h"
#include "engine/import/field_import.h"
#include "engine/import/form_resources.h"
#include "engine/import/opened_source.h"
#include "engine/import/targets.h"

namespace tavro {
namespace {

// Pages may share their annotations, so that a small file could ask for any number of them.
constexpr int32_t kMaxRepeatedAnnotations = 100000;

struct SourceAnnotation {
    int32_t position;  // in /Annots
    int32_t objNum;    // 0 for a dictionary that stands in /Annots itself
    IPtr<IPdfDict> dict;
    uint32_t object = 0;  // its copy's number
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
IPtr<IPdfDict> CopyAnnotation(TTavroPdfDoc& doc, OpenedSource& source, const IPtr<IPdfDict>& annotation) {
    const IPtr<IPdfDict> copy = NewPdfDict();
    for (uint32_t i = 0; i < annotation->Count(); ++i) {
        copy->Set(annotation->KeyAt(i), CopyEntry(source, annotation->KeyAt(i), annotation->ValueAt(i)));
    }
    CopyDefaultAppearanceFont(doc, source, copy);
    return copy;
}

int32_t NextHandle(AnnotList& annots) {
    while (annots.Find(annots.nextImportedHandle)) ++annots.nextImportedHandle;
    return annots.nextImportedHandle++;
}

AnnotRecord& ImportAnnotation(TTavroPdfDoc& doc, OpenedSource& source, const SourceAnnotation& annotation,
                              int32_t pageIndex) {
    const auto& [position, objNum, dict, object] = annotation;
    AnnotRecord record;
    record.kind = kAnnotImported;
    record.pageIndex = pageIndex;
    record.handle = NextHandle(doc.annots);
    record.subtypeName = GetNameStr(source.parser->ResolveKey(dict, "Subtype"));
    record.sourcePosition = position;
    record.importedObject = static_cast<int32_t>(object);
    ReadAnnotationRecord(*source.parser, source.destinations, dict, record);
    if (record.importedDestPage.index >= 0) record.importedDestPage.source = source.id;
    const bool isWidget = record.subtypeName == "Widget";
    if (isWidget) ImportFieldsAbove(doc, source, objNum, dict);
    record.importedDict = CopyAnnotation(doc, source, dict);
    if (isWidget) ImportWidget(doc, source, objNum, dict, record);
    if (objNum) source.annotHandles.try_emplace(objNum, record.handle);
    doc.objects.Store(object, record.importedDict);
    return doc.annots.Append(std::move(record));
}

void SetReplyTarget(AnnotRecord& reply, int32_t target) {
    reply.hasInReplyTo = true;
    reply.inReplyToHandle = reply.parentHandle = target;
}

using RecordsByObject = std::unordered_map<int32_t, const AnnotRecord*>;

// Ties an annotation to its pop-up, its parent and what it answers. Those of its own page count first: a page that
// came twice has each of them twice.
void LinkAnnotation(TTavroPdfDoc& doc, OpenedSource& source, const IPtr<IPdfDict>& original, AnnotRecord& record,
                    const RecordsByObject& onPage) {
    const auto link = [&](const char* key) {
        const int32_t objNum = RefObjNum(original->Get(key));
        if (const auto here = onPage.find(objNum); here != onPage.end()) {
            record.importedDict->Set(key, NewPdfRef(here->second->importedObject, 0));
            return here->second->handle;
        }
        const auto elsewhere = source.annotHandles.find(objNum);
        return elsewhere == source.annotHandles.end() ? -1 : elsewhere->second;
    };
    if (original->Has("Popup")) record.popupHandle = link("Popup");
    if (const int32_t target = link("IRT"); target >= 0) {
        SetReplyTarget(record, target);
    } else if (const int32_t later = RefObjNum(original->Get("IRT"))) {
        source.waitingReplies[later].push_back(record.handle);
    }
    if (record.subtypeName != "Popup") return;
    record.parentHandle = link("Parent");
    // Some producers name the pop-up's parent only, and it has to go when that goes.
    AnnotRecord* parent = doc.annots.Find(record.parentHandle);
    if (parent && parent->popupHandle < 0) parent->popupHandle = record.handle;
}

void AnswerWaitingReplies(TTavroPdfDoc& doc, OpenedSource& source, const RecordsByObject& onPage) {
    for (const auto& [objNum, target] : onPage) {
        const auto waiting = source.waitingReplies.extract(objNum);
        for (size_t i = 0; waiting && i < waiting.mapped().size(); ++i) {
            if (AnnotRecord* reply = doc.annots.Find(waiting.mapped()[i])) SetReplyTarget(*reply, target->handle);
        }
    }
}

}  // namespace

void OpenedSource::ImportPageAnnotations(TTavroPdfDoc& doc, int32_t sourcePageIndex, int32_t pageIndex) {
    ImportAnnotations(doc, sourcePageIndex, pageIndex, true);
}

void OpenedSource::ImportAnnotations(TTavroPdfDoc& doc, int32_t sourcePageIndex, int32_t pageIndex, bool withWidgets) {
    std::vector<SourceAnnotation> coming = AnnotationsOf(*parser, sourcePageIndex);
    std::erase_if(coming, [&](const SourceAnnotation& annotation) {
        if (!withWidgets && GetNameStr(parser->ResolveKey(annotation.dict, "Subtype")) == "Widget") return true;
        if (annotations.insert(annotation.dict.get()).second) return false;
        if (repeatedAnnotations == kMaxRepeatedAnnotations) return true;
        ++repeatedAnnotations;
        return false;
    });
    // First the numbers, so that they can refer to each other in any order.
    for (SourceAnnotation& annotation : coming) {
        // A page that comes a second time brings annotations of its own.
        const bool isFirst = annotation.objNum && !annotHandles.count(annotation.objNum);
        annotation.object = isFirst ? ReserveObject(doc, annotation.objNum) : AppendObjectSlot(doc);
    }

    std::vector<AnnotRecord*> records;
    RecordsByObject onPage;
    for (const SourceAnnotation& annotation : coming) {
        records.push_back(&ImportAnnotation(doc, *this, annotation, pageIndex));
        if (annotation.objNum) onPage[annotation.objNum] = records.back();
    }
    doc.annots.nextHandle = std::max(doc.annots.nextHandle, doc.annots.nextImportedHandle);
    for (size_t i = 0; i < records.size(); ++i) LinkAnnotation(doc, *this, coming[i].dict, *records[i], onPage);
    AnswerWaitingReplies(doc, *this, onPage);
}

void OpenedSource::FinishAnnotations(TTavroPdfDoc& doc) {
    FinishFields(doc, *this);
}

}  // namespace tavro
