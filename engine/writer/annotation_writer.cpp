/*
 * Gives the annotations numbers in the new file and writes their dictionaries under them.
 * NumberAnnotations has to run before WriteAnnotation, because it fills the maps from handles to
 * numbers and the list of each page; with all numbers known beforehand, annotations can refer to
 * each other whatever the order in which they are written.
 */
#include "engine/annots/annotation_dictionary.h"
#include "engine/document/structure.h"
#include "engine/writer/writer_parts.h"

namespace tavro {
namespace {

// A pop-up window to the right of its annotation.
IPtr<IPdfDict> PopupOf(uint32_t parent, const AnnotRecord& annot, const IPtr<IPdfDict>& dict) {
    double x = annot.rect.x1, y = annot.rect.y0;
    // The rectangle in the dictionary counts before that of the record. From [100 200 150 220] the
    // window becomes [150 200 330 300].
    if (const IPtr<IPdfArray> rect = AsArray(dict->Get("Rect")); rect && rect->Size() >= 4) {
        x = GetRealOr(rect->Get(2), 0);
        y = GetRealOr(rect->Get(1), 0);
    }
    const IPtr<IPdfDict> popup = NewPdfDict();
    popup->Set("Type", NewPdfName("Annot"));
    popup->Set("Subtype", NewPdfName("Popup"));
    popup->Set("Parent", Reference(parent));
    popup->Set("Open", NewPdfBool(false));
    popup->Set("Rect", MakeRealArray({x, y, x + 180, y + 100}));
    return popup;
}

// A stream has to be an object of its own.
void WriteNewAppearance(SaveContext& save, const IPtr<IPdfDict>& dict) {
    const IPtr<IPdfDict> appearances = CopyOfDict(AsDict(dict->Get("AP")));
    if (!AsStream(appearances->Get("N"))) return;
    appearances->Set("N", Reference(save.file.Add(appearances->Get("N"))));
    dict->Set("AP", appearances);
}

}  // namespace

void NumberAnnotations(SaveContext& save) {
    save.pageAnnots.resize(save.pages.size());
    for (AnnotRecord& annot : save.doc.annots) {
        const bool isWritten = annot.importedDict && save.choice.Has(annot.pageIndex);
        const uint32_t number = isWritten ? save.file.Allocate() : 0;
        // An annotation that is not written is entered with 0, so that carried references to it
        // lead to nothing instead of bringing the old object along.
        save.carried.Replace(annot.importedObject, number);
        if (!isWritten) continue;
        save.annotNumbers[annot.handle] = number;
        if (annot.pendingPopup) save.popupNumbers[annot.handle] = save.file.Allocate();
        save.pageAnnots[static_cast<size_t>(annot.pageIndex)].push_back(&annot);
    }
}

void WriteAnnotation(SaveContext& save, AnnotRecord& annot) {
    const uint32_t number = save.annotNumbers[annot.handle];
    // Entries are removed from a copy, so the document itself keeps them.
    const IPtr<IPdfDict> present = CopyOfDict(AnnotDictionary(save.doc, annot));
    // This comes before the entries are carried, since carrying a reference also queues its object
    // for writing.
    for (const char* key : {"Dest", "A"}) {
        if (save.IsLostTarget(present->Get(key))) present->Remove(key);
    }
    if (!IsInStructure(save.doc, *save.doc.PageAt(annot.pageIndex))) present->Remove("StructParent");
    const IPtr<IPdfDict> dict = save.CarryEntries(present);
    WriteNewAppearance(save, dict);
    // A page that came twice has annotations of its own.
    if (dict->Has("P")) dict->Set("P", save.PageReference(annot.pageIndex));
    if (const uint32_t layer = OptionalContentNumber(save.doc, annot.ocHandle)) dict->Set("OC", Reference(layer));
    // The annotation that this one answers is looked up, not indexed, because it may not be in the
    // new file; indexing would add an entry with number 0.
    const auto target = annot.hasInReplyTo ? save.annotNumbers.find(annot.inReplyToHandle) : save.annotNumbers.end();
    if (target != save.annotNumbers.end()) dict->Set("IRT", Reference(target->second));
    if (annot.pendingPopup) {
        // The window and its annotation point at each other, which works because both numbers were
        // allocated earlier.
        const uint32_t popup = save.popupNumbers[annot.handle];
        save.file.Write(popup, PopupOf(number, annot, dict));
        dict->Set("Popup", Reference(popup));
    }
    save.file.Write(number, dict);
}

}  // namespace tavro
