/*
 * Numbers and writes the annotations of the chosen pages, and builds the viewports of a page.
 * NumberAnnotations has to run before pages are written: it collects the annotations of each page
 * and gives them the numbers that the pages refer to. WriteAnnotation later writes each dictionary
 * under its number, after adapting a copy of the entries to the pages that are saved.
 */
#include "engine/annots/annotation_entries.h"
#include "engine/annots/fields/field_values.h"
#include "engine/annots/measurements.h"
#include "engine/document/annotations.h"
#include "engine/document/fields.h"
#include "engine/document/source/import_source.h"
#include "engine/document/structure.h"
#include "engine/writer/writer_parts.h"

namespace tavro {
namespace {

// A stream has to be an indirect object. Those of new appearances are still direct values of their dictionaries.
IPtr<IPdfObj> WithStreamsWritten(SaveContext& save, const IPtr<IPdfObj>& value) {
    const IPtr<IPdfDict> dict = AsDict(value);
    // Anything that is neither a dictionary nor a stream is returned as it is, so the search goes
    // down through nested dictionaries only.
    if (!dict) return value;
    const IPtr<IPdfStreamObj> stream = AsStream(value);
    IPtr<IPdfDict> copy = NewPdfDict();
    // Data with a Filter is already encoded and is shared unchanged, while the Filter entry is
    // copied below and still describes it. Other data is put into a stream of its own by
    // DataStream.
    if (stream && stream->Has("Filter")) {
        const IPtr<IPdfStreamObj> packed = NewPdfStreamObj();
        packed->ShareDataOf(*stream);
        copy = packed;
    } else if (stream) {
        copy = save.DataStream(ObjectSource(&save.doc.objects).GetDecodedStream(stream));
    }
    for (uint32_t i = 0; i < dict->Count(); ++i) {
        const std::string key = dict->KeyAt(i);
        // The old Length is not copied, since the data may be stored differently in the new
        // stream.
        if (!stream || key != "Length") copy->Set(key, WithStreamsWritten(save, dict->ValueAt(i)));
    }
    return stream ? Reference(save.file.Add(copy)) : copy;
}

}  // namespace

void NumberAnnotations(SaveContext& save) {
    save.pageAnnots.resize(save.pages.size());
    // At first every annotation has 0 in place of its object. This must come before the loop
    // below, which gives a real number only to those that are kept.
    for (const AnnotRecord& annot : *save.doc.annots) save.carried.Replace(annot.object, 0);
    for (const int32_t page : save.choice.Order()) {
        for (const int32_t handle : save.doc.PageAt(page)->annotations) {
            AnnotRecord& annot = *save.doc.annots->Find(handle);
            if (!save.choice.Has(annot.PageIndex()) || IsLeftAsPicture(save.doc, annot, save.choice)) continue;
            // The map creates a missing number as 0, so a handle that turns up again keeps the
            // number it got first.
            uint32_t& number = save.annotNumbers[handle];
            if (!number) save.carried.Replace(annot.object, number = save.file.Allocate());
            save.pageAnnots[static_cast<size_t>(page)].push_back(&annot);
        }
    }
}

void WriteAnnotation(SaveContext& save, AnnotRecord& annot) {
    // Entries are removed from the copy before CarryEntries sees them, so that nothing they refer
    // to is brought into the file on their account.
    const IPtr<IPdfDict> present = CopyOfDict(annot.dict);
    for (const char* key : {"Dest", "A"}) {
        if (save.IsLostTarget(present->Get(key))) present->Remove(key);
    }
    NameFieldsOfActions(save.doc, present);
    if (!IsInStructure(save.doc, *annot.page)) present->Remove("StructParent");
    if (AnnotType(save.doc, annot) == kTypeWidget) HideTypedPassword(save.doc, annot, present);
    PutLooksInPlace(ObjectSource(&save.doc.objects), present);
    const IPtr<IPdfDict> dict = save.CarryEntries(present);
    if (dict->Has("AP")) dict->Set("AP", WithStreamsWritten(save, dict->Get("AP")));
    // A page that came twice has annotations of its own.
    if (dict->Has("P") || !annot.imported) dict->Set("P", save.PageReference(annot.PageIndex()));
    save.file.Write(save.annotNumbers[annot.handle], dict);
}

void SetViewports(SaveContext& save, const TTavroPdfPage& page, const IPtr<IPdfDict>& dict) {
    // As long as the content is pending, the viewports are still in the page of the source file;
    // later they are in otherEntries. References in them make sense only with the objects they
    // belong to, so both choices must go together.
    const ObjectSource from = page.contentPending ? page.source->Objects() : ObjectSource(&save.doc.objects);
    const IPtr<IPdfDict> entries =
        page.contentPending ? from.File()->GetPageDict(page.sourcePage.index) : page.otherEntries;
    const IPtr<IPdfArray> old = from.ResolveKeyArray(entries, "VP"), viewports = NewPdfArray();
    for (uint32_t i = 0; old && i < old->Size(); ++i) {
        const IPtr<IPdfDict> viewport = from.ResolveDict(old->Get(i));
        // The viewports of measurements are made anew, but only from annotations that have been imported.
        const bool isKept = viewport && (page.annotationsPending || !viewport->Has(kViewportKey));
        if (isKept) viewports->Append(save.carried.Carry(from, old->Get(i)));
    }
    for (const IPtr<IPdfDict>& viewport : NewViewports(save.doc, page)) viewports->Append(save.Carry(viewport));
    // Runs after the other page entries are set, because these may have brought an old VP, which
    // is replaced here or removed when no viewport is left.
    SetOrRemove(dict, "VP", viewports->Size() ? viewports : nullptr);
}

}  // namespace tavro
