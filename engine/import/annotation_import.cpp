/*
 * Brings the annotations of a source page into a page of the document. ImportAnnotations() lists
 * them, drops what is not wanted, draws signed widgets into the page content instead of keeping
 * them as fields, reserves an object number for each of the rest and only then copies them, so
 * that they can point to each other. The opened source remembers across pages which annotations it
 * has met and the handles of their first copies; a page that is imported again depends on both.
 */
#include <algorithm>
#include <unordered_set>

#include "engine/annots/annotation_entries.h"
#include "engine/document/annotations.h"
#include "engine/document/objects.h"
#include "engine/document/pages/pages.h"
#include "engine/generate/content_builder.h"
#include "engine/generate/page_resources.h"
#include "engine/import/field_import.h"
#include "engine/import/form_resources.h"
#include "engine/import/opened_source.h"
#include "engine/import/page_import.h"
#include "engine/import/targets.h"

namespace tavro {
namespace {

// Pages may share their annotations, so that a small file could ask for any number of them.
constexpr int32_t kMaxRepeatedAnnotations = 100000;

// ImportAnnotations() fills in the object number before anything is copied; the other members come
// from AnnotationsOf().
struct SourceAnnotation {
    int32_t objNum;  // 0 for a dictionary that stands in /Annots itself
    IPtr<IPdfDict> dict;
    uint32_t listedAt;
    uint32_t object = 0;  // its copy's number
};

std::vector<SourceAnnotation> AnnotationsOf(const ObjectSource& file, int32_t sourcePageIndex) {
    std::vector<SourceAnnotation> result;
    std::unordered_set<int32_t> seen;
    const IPtr<IPdfArray> annots = file.ResolveKeyArray(file.File()->GetPageDict(sourcePageIndex), "Annots");
    for (uint32_t i = 0; annots && i < annots->Size(); ++i) {
        const int32_t objNum = RefObjNum(annots->Get(i));
        // Dictionaries without a number can't be told apart here and all stay. Of the references
        // 5, 5 and 7 the first and the last are kept, with listedAt 0 and 2, the places in the
        // source's array.
        const bool isListedTwice = objNum && !seen.insert(objNum).second;
        const IPtr<IPdfDict> dict = file.ResolveDict(annots->Get(i));
        if (dict && !isListedTwice) result.push_back({objNum, dict, i});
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

using ObjectsOnPage = std::unordered_map<int32_t, uint32_t>;  // of the file, to their copies

// The fields above a widget are brought before its dictionary is copied, because the copy's
// references to fields lead to what the document has for them. The record can only be filled after
// AddAnnotation() has made it.
void ImportAnnotation(TTavroPdfDoc& doc, OpenedSource& source, const SourceAnnotation& annotation, TTavroPdfPage& page,
                      const ObjectsOnPage& onPage) {
    const auto& [objNum, dict, listedAt, object] = annotation;
    const bool isWidget = source.Objects().NameKey(dict, "Subtype") == "Widget";
    if (isWidget) ImportFieldsAbove(doc, source, objNum, dict);
    const IPtr<IPdfDict> copy = CopyAnnotation(doc, source, dict);
    // A page that came twice has each annotation twice, and those of one page belong together.
    for (const char* key : {"Popup", "IRT", "Parent"}) {
        // If annotation 12 was copied to object 80 for this page, a /Popup of 12 now leads to 80.
        // Entries that point to nothing on this page keep what CopyAnnotation() gave them, and so
        // does a widget, whose /Parent is a field.
        const auto here = isWidget ? onPage.end() : onPage.find(RefObjNum(dict->Get(key)));
        if (here != onPage.end()) copy->Set(key, NewPdfRef(static_cast<int32_t>(here->second), 0));
    }
    AnnotRecord& record = AddAnnotation(doc, page, copy, static_cast<int32_t>(object));
    record.imported = true;
    record.listedAt = listedAt;
    isWidget ? ImportWidget(doc, source, objNum, dict, record) : AdaptLink(doc, source, copy);
    // Keeps the handle of the first copy when the page comes again; ImportAnnotations() also looks
    // here to learn whether an annotation is new.
    if (objNum) source.annotHandles.try_emplace(objNum, record.handle);
}

bool IsSignedWidget(TTavroPdfDoc& doc, OpenedSource& source, const SourceAnnotation& annotation) {
    return source.Objects().NameKey(annotation.dict, "Subtype") == "Widget" &&
           IsSignedElsewhere(doc, source, annotation.objNum, annotation.dict);
}

void DrawSignature(TTavroPdfDoc& doc, OpenedSource& source, const IPtr<IPdfDict>& widget, TTavroPdfPage& page,
                   const Matrix& toPage) {
    const auto picture = PictureOfSignature(source.Objects(), widget, page.Geometry().Rotate());
    // Without a picture, or when its form is not copied to an object with a number, the page is
    // left as it was.
    const int32_t object = picture ? RefObjNum(CopyEntry(source, "N", picture->form)) : 0;
    const IPtr<IPdfDict> form = object ? AsDict(doc.objects.Get(static_cast<uint32_t>(object))) : nullptr;
    if (!form) return;
    // The Do operator takes the stream for a form only by its /Subtype, so the entries are set
    // whatever the source had.
    form->Set("Type", NewPdfName("XObject"));
    form->Set("Subtype", NewPdfName("Form"));
    // The picture stays tied to the optional content of the widget, and can still be shown or
    // hidden with it.
    if (picture->layer) form->Set("OC", CopyEntry(source, "OC", picture->layer));
    BeginApart(page);
    const Matrix m = picture->toUser * toPage;
    ContentStreamWriter& content = ContentWriter(page);
    // The q and Q keep the matrix from moving what is drawn on the page later.
    content({}, "q")({m.a, m.b, m.c, m.d, m.e, m.f}, "cm");
    content(ResourceName(doc, page, "XObject", "Signature", object), "Do")({}, "Q");
}

}  // namespace

// One signed widget is enough to import all that is pending for the page; otherwise the
// annotations stay pending. The index has to name a page of the document.
void BringSignatures(TTavroPdfDoc& doc, OpenedSource& source, int32_t pageIndex) {
    TTavroPdfPage& page = *doc.PageAt(pageIndex);
    const std::vector<SourceAnnotation> coming = AnnotationsOf(source.Objects(), page.sourcePage.index);
    const auto isSigned = [&](const SourceAnnotation& each) { return IsSignedWidget(doc, source, each); };
    if (std::ranges::any_of(coming, isSigned)) ImportPendingAnnotations(doc, page);
}

void OpenedSource::ImportPageAnnotations(TTavroPdfDoc& doc, int32_t sourcePageIndex, int32_t pageIndex) {
    ImportAnnotations(doc, sourcePageIndex, pageIndex, true);
}

void OpenedSource::ImportAnnotations(TTavroPdfDoc& doc, int32_t sourcePageIndex, int32_t pageIndex, bool withWidgets,
                                     const Matrix& toPage) {
    std::vector<SourceAnnotation> coming = AnnotationsOf(Objects(), sourcePageIndex);
    // The predicate counts as it goes, which works because erase_if asks it once for each element.
    // An annotation met for the first time always passes; one met before uses up the limit, and
    // once that is reached only repeated ones are dropped.
    std::erase_if(coming, [&](const SourceAnnotation& annotation) {
        if (!withWidgets && Objects().NameKey(annotation.dict, "Subtype") == "Widget") return true;
        // Known by the dictionary and not by the number, so that those standing directly in a
        // shared /Annots count as well.
        if (annotations.insert(annotation.dict.get()).second) return false;
        if (repeatedAnnotations == kMaxRepeatedAnnotations) return true;
        ++repeatedAnnotations;
        return false;
    });
    // Signed widgets leave the list before numbers are given out, so they take no object and
    // nothing on the page is pointed at them.
    std::erase_if(coming, [&](const SourceAnnotation& annotation) {
        const bool isSigned = IsSignedWidget(doc, *this, annotation);
        if (isSigned) DrawSignature(doc, *this, annotation.dict, *doc.PageAt(pageIndex), toPage);
        return isSigned;
    });
    // First the numbers, so that they can refer to each other in any order.
    ObjectsOnPage onPage;
    for (SourceAnnotation& annotation : coming) {
        // A page that comes a second time brings annotations of its own.
        const bool isFirst = annotation.objNum && !annotHandles.count(annotation.objNum);
        // A dictionary without a number can't be referred to, so it takes a fresh slot even the
        // first time.
        annotation.object = isFirst ? ReserveObject(doc, annotation.objNum) : AppendObjectSlot(doc);
        if (annotation.objNum) onPage[annotation.objNum] = annotation.object;
    }
    for (const SourceAnnotation& annotation : coming) {
        ImportAnnotation(doc, *this, annotation, *doc.PageAt(pageIndex), onPage);
    }
}

void OpenedSource::FinishAnnotations(TTavroPdfDoc& doc) {
    FinishFields(doc, *this);
}

}  // namespace tavro
