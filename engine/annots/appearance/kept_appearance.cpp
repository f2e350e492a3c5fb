#include "engine/annots/appearance/kept_appearance.h"

#include "engine/annots/annotation_entries.h"
#include "engine/annots/annotation_properties.h"
#include "engine/annots/free_text_entries.h"
#include "engine/content/cached_values.h"
#include "engine/document/annotations.h"
#include "engine/document/values/values.h"
#include "engine/generate/templates.h"

namespace tavro {
namespace {

constexpr char kUnfadedName[] = "Unfaded";

// The value of /AP /N, unresolved: a reference, or the form itself.
IPtr<IPdfObj> NormalAppearance(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    const IPtr<IPdfDict> appearances = source.ResolveKeyDict(annotation, "AP");
    return appearances ? appearances->Get("N") : nullptr;
}

// The rollover and down appearances go, since they would show the old look.
void SetAppearance(const IPtr<IPdfDict>& annotation, const IPtr<IPdfObj>& form) {
    const IPtr<IPdfDict> appearances = NewPdfDict();
    appearances->Set("N", form);
    annotation->Set("AP", appearances);
    annotation->Remove("AS");
}

IPtr<IPdfObj> FormNamed(const ObjectSource& source, const IPtr<IPdfObj>& form, const char* name) {
    const IPtr<IPdfDict> forms =
        source.ResolveKeyDict(source.ResolveKeyDict(source.ResolveDict(form), "Resources"), "XObject");
    return forms ? forms->Get(name) : nullptr;
}

// The appearance stream as it was before RenewOpacity wrapped it in a transparency group.
IPtr<IPdfObj> Unfaded(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    const IPtr<IPdfObj> shown = NormalAppearance(source, annotation);
    const IPtr<IPdfObj> inner = FormNamed(source, FormNamed(source, shown, kFadedName), kUnfadedName);
    return inner ? inner : shown;
}

// The area that a form XObject covers when it is shown; nothing for any other object.
std::optional<Rect> BoxOfForm(const ObjectSource& source, const IPtr<IPdfObj>& value) {
    const IPtr<IPdfStreamObj> form = AsStream(source.Resolve(value));
    const std::optional<Rect> box = ReadBBox(source, form);
    return box ? std::optional(ReadMatrix(source, form).Apply(*box)) : std::nullopt;
}

IPtr<IPdfObj> TurnedForm(const IPtr<IPdfObj>& form, const Rect& box, const Matrix& turn) {
    if (turn == Matrix{}) return form;
    const IPtr<IPdfStreamObj> turned = FormShowing("Turned", form, box);
    turned->Set("Matrix", MakeRealArray({turn.a, turn.b, turn.c, turn.d, 0.0, 0.0}));
    return turned;
}

// False when the appearance stays.
bool Regenerate(TTavroPdfDoc& doc, AnnotRecord& annot, RectFit fit) {
    const ObjectSource table(&doc.objects);
    if (const IPtr<IPdfObj> present = Unfaded(table, annot.dict)) {
        const bool isPicture = AnnotType(doc, annot) == kTypeStamp && !HasGeneratedAppearance(table, annot.dict);
        if (isPicture || present == annot.drawnAppearance) return false;
    }
    const auto generated = GenerateAnnotAppearance(doc, annot.dict, annot.page->Geometry().Rotate(), fit);
    if (!generated) return false;
    SetAppearance(annot.dict, generated->form);
    if (generated->rect != AnnotRect(table, annot.dict)) SetAnnotRects(annot.dict, generated->rect, generated->inner);
    return true;
}

}  // namespace

void RenewAppearance(TTavroPdfDoc& doc, AnnotRecord& annot, RectFit fit) {
    Regenerate(doc, annot, fit);
}

void RenewOpacity(TTavroPdfDoc& doc, AnnotRecord& annot, bool wasOpaque) {
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfObj> form = Unfaded(table, annot.dict);
    // Another program's text keeps its fonts and its lines, unless the old opacity is drawn into it.
    const bool keepsText = form && AnnotType(doc, annot) == kTypeFreeText &&
                           !HasGeneratedAppearance(table, annot.dict) &&
                           (wasOpaque || form != NormalAppearance(table, annot.dict));
    if (!keepsText && Regenerate(doc, annot, RectFit::Grow)) return;
    const std::optional<Rect> box = BoxOfForm(table, form);
    if (!box) return;
    const double opacity = AnnotOpacity(table, annot.dict);
    SetAppearance(annot.dict, opacity < 1 ? FadedForm(FormShowing(kUnfadedName, form, *box), *box, opacity) : form);
}

void TurnAppearance(const ObjectSource& source, const IPtr<IPdfDict>& annotation, const Matrix& turn) {
    const IPtr<IPdfObj> form = NormalAppearance(source, annotation);
    if (const std::optional<Rect> box = BoxOfForm(source, form))
        SetAppearance(annotation, TurnedForm(form, *box, turn));
}

bool HasGeneratedAppearance(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    const IPtr<IPdfDict> form = source.ResolveDict(NormalAppearance(source, annotation));
    return form && form->Has(kGeneratedKey);
}

int32_t CreateAnnotAP(TTavroPdfDoc& doc, int32_t handle) {
    constexpr int32_t kInvalidHandle = 40;
    constexpr uint32_t kCallersFault = 0x8000000;
    AnnotRecord* annot = FindLiveAnnotation(doc, handle);
    if (!annot) {
        doc.messages.ReportMessage(kInvalidHandle, kCallersFault, "CreateAnnotAP: Invalid handle!");
        return -1;
    }
    const ObjectSource table(&doc.objects);
    const bool isStamp = AnnotType(doc, *annot) == kTypeStamp;
    const TextFrame frame = TextFrame::OfBox(AnnotRect(table, annot->dict).value_or(Rect{}),
                                             isStamp ? annot->page->Geometry().Rotate() : 0, 0);
    const int32_t drawn = BeginTemplate(doc, frame.width, frame.height);
    if (drawn <= 0) return -1;
    const TemplateRecord& record = *FindTemplate(doc, drawn);
    annot->drawnAppearance = TurnedForm(NewPdfRef(record.object, 0), record.bbox, Rotation(frame.angle));
    SetAppearance(annot->dict, annot->drawnAppearance);
    return drawn;
}

}  // namespace tavro
