#include <algorithm>

#include "engine/writer/writer_parts.h"

namespace tavro {
namespace {

// What a property setter changed, written from the record's present values.
void ApplyChange(const AnnotRecord& annot, int32_t change, const IPtr<IPdfDict>& dict) {
    switch (change) {
        case 0:
            dict->Set("IC", ColorArray(annot.interiorColor));
            break;
        case 1:
            dict->Set("C", ColorArray(annot.color));
            break;
        case 2: {
            const IPtr<IPdfDict> old = AsDict(dict->Get("BS")), style = NewPdfDict();
            for (uint32_t i = 0; old && i < old->Count(); ++i) style->Set(old->KeyAt(i), old->ValueAt(i));
            style->Set("S", NewPdfName(annot.borderStyleName));
            dict->Set("BS", style);
            break;
        }
        case 3:
            dict->Set("F", NewPdfInt(annot.annotFlags));
            break;
        case 4:
            dict->Set("Open", NewPdfBool(annot.popupOpen));
            break;
        default:
            break;
    }
}

// A border style adds to the one that is there; anything else replaces it.
void ApplyExtraEntry(SaveContext& save, const PdfDictEntry& entry, const IPtr<IPdfDict>& dict) {
    const IPtr<IPdfObj> value = save.Carry(entry.value);
    const IPtr<IPdfDict> style = entry.key == "BS" ? AsDict(value) : IPtr<IPdfDict>(), old = AsDict(dict->Get("BS"));
    if (!style || !old) {
        dict->Set(entry.key, value);
        return;
    }
    const IPtr<IPdfDict> merged = NewPdfDict();
    for (const IPtr<IPdfDict>& part : {old, style}) {
        for (uint32_t i = 0; i < part->Count(); ++i) merged->Set(part->KeyAt(i), part->ValueAt(i));
    }
    dict->Set("BS", merged);
}

// A pop-up window to the right of its annotation.
IPtr<IPdfDict> PopupOf(uint32_t parent, const AnnotRecord& annot, const IPtr<IPdfDict>& dict) {
    double x = annot.rect.x1, y = annot.rect.y0;
    if (const IPtr<IPdfArray> rect = AsArray(dict->Get("Rect")); rect && rect->Size() >= 4) {
        x = GetRealOr(rect->Get(2), 0);
        y = GetRealOr(rect->Get(1), 0);
    }
    const IPtr<IPdfDict> popup = NewPdfDict();
    popup->Set("Type", NewPdfName("Annot"));
    popup->Set("Subtype", NewPdfName("Popup"));
    popup->Set("Parent", Reference(parent));
    popup->Set("Open", NewPdfBool(false));
    popup->Set("Rect", Reals({x, y, x + 180, y + 100}));
    return popup;
}

}  // namespace

void NumberAnnotations(SaveContext& save) {
    save.pageAnnots.resize(save.pages.size());
    for (AnnotRecord& annot : save.doc.annots) {
        const bool isWritten = annot.importedDict && annot.pageIndex >= 0 && annot.pageIndex < save.doc.PageCount();
        const uint32_t number = isWritten ? save.file.Allocate() : 0;
        if (annot.importedObject) save.carried.Replace(annot.importedObject, number);
        if (!isWritten) continue;
        save.annotNumbers[annot.handle] = number;
        if (annot.pendingPopup) save.popupNumbers[annot.handle] = save.file.Allocate();
        save.pageAnnots[static_cast<size_t>(annot.pageIndex)].push_back(&annot);
    }
}

void WriteAnnotation(SaveContext& save, AnnotRecord& annot) {
    const uint32_t number = save.annotNumbers[annot.handle];
    const IPtr<IPdfDict> dict = save.CarryEntries(annot.importedDict);
    // A page that came twice has annotations of its own.
    if (dict->Has("P")) dict->Set("P", save.PageReference(annot.pageIndex));
    for (const char* key : {"Dest", "A"}) {
        if (save.IsLostTarget(annot.importedDict->Get(key))) dict->Remove(key);
    }
    if (const uint32_t layer = OptionalContentNumber(save.doc, annot.ocHandle)) dict->Set("OC", Reference(layer));
    for (const int32_t change : annot.changeKeys) ApplyChange(annot, change, dict);
    for (const PdfDictEntry& entry : annot.extraEntries) ApplyExtraEntry(save, entry, dict);
    const auto target = annot.hasInReplyTo ? save.annotNumbers.find(annot.inReplyToHandle) : save.annotNumbers.end();
    if (target != save.annotNumbers.end()) dict->Set("IRT", Reference(target->second));
    if (annot.pendingPopup) {
        const uint32_t popup = save.popupNumbers[annot.handle];
        save.file.Write(popup, PopupOf(number, annot, dict));
        dict->Set("Popup", Reference(popup));
    }
    save.file.Write(number, dict);
}

}  // namespace tavro
