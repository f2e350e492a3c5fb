#include <algorithm>

#include "engine/writer/writer_parts.h"

namespace tavro {
namespace {

// The number under which a field of the form stands in the new file; 0 when it went.
uint32_t FieldNumber(SaveContext& save, int32_t handle) {
    const FormFieldEntry* field = save.doc.forms.ImportedFields.Find(handle);
    if (!field) return 0;
    if (field->SourceObjectNumber) return save.NumberOf(field->SourceObjectNumber);
    const auto widget = save.annotNumbers.find(field->WidgetAnnotHandle);
    return widget == save.annotNumbers.end() ? 0 : widget->second;
}

IPtr<IPdfArray> Fields(SaveContext& save) {
    const IPtr<IPdfArray> fields = NewPdfArray();
    for (const ImportedFieldRef& field : save.doc.forms.ImportedFieldRefs) {
        const auto widget = field.IsObject ? save.annotNumbers.end() : save.annotNumbers.find(field.Number);
        const uint32_t number = field.IsObject                      ? save.NumberOf(field.Number)
                                : widget != save.annotNumbers.end() ? widget->second
                                                                    : 0;
        if (number) fields->Append(Reference(number));
    }
    return fields;
}

// Fields whose text the reader changes are drawn with Helvetica when they name no font of their own.
IPtr<IPdfDict> FormFonts(SaveContext& save) {
    const FormRecords& forms = save.doc.forms;
    const IPtr<IPdfDict> fonts = NewPdfDict();
    for (size_t i = 0; i < forms.DRFonts.size(); ++i) {
        const IPtr<IPdfObj> font = save.Carry(forms.DRFonts[i]);
        if (font->Type() != kPdfNull) fonts->Set(forms.DRFontNames[i], font);
    }
    if (!fonts->Has("Helv")) {
        const IPtr<IPdfDict> helvetica = NewPdfDict();
        helvetica->Set("Type", NewPdfName("Font"));
        helvetica->Set("Subtype", NewPdfName("Type1"));
        helvetica->Set("BaseFont", NewPdfName("Helvetica"));
        helvetica->Set("Encoding", NewPdfName("WinAnsiEncoding"));
        fonts->Set("Helv", Reference(save.file.Add(helvetica)));
    }
    return fonts;
}

}  // namespace

uint32_t WriteForm(SaveContext& save) {
    const IPtr<IPdfArray> fields = Fields(save);
    if (!fields->Size() && !save.doc.forms.acroForm) return 0;
    const IPtr<IPdfDict> form = save.CarryEntries(save.doc.forms.acroForm);
    form->Set("Fields", fields);

    const IPtr<IPdfArray> order = NewPdfArray();
    for (const int32_t handle : save.doc.forms.CalculationOrder) {
        if (const uint32_t number = FieldNumber(save, handle)) order->Append(Reference(number));
    }
    if (order->Size()) form->Set("CO", order);

    if (fields->Size()) {
        const IPtr<IPdfDict> resources = NewPdfDict(), old = AsDict(form->Get("DR"));
        for (uint32_t i = 0; old && i < old->Count(); ++i) resources->Set(old->KeyAt(i), old->ValueAt(i));
        resources->Set("Font", FormFonts(save));
        form->Set("DR", resources);
        if (!form->Has("DA")) form->Set("DA", NewPdfLitStr("/Helv 0 Tf 0 g"));
    }
    return save.file.Add(form);
}

}  // namespace tavro
