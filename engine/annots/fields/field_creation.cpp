#include "engine/annots/fields/field_creation.h"

#include <algorithm>

#include "engine/annots/annotation_entries.h"
#include "engine/annots/fields/field_values.h"
#include "engine/annots/fields/widget_appearance.h"
#include "engine/api/annotation_codes.h"
#include "engine/document/annotations.h"
#include "engine/document/fields.h"
#include "engine/document/pages/pages.h"
#include "engine/document/values/pdf_text.h"
#include "engine/document/values/values.h"
#include "engine/generate/content_builder.h"
#include "engine/generate/placed_images.h"
#include "engine/generate/templates.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr uint32_t kMadeHere = UINT32_MAX;  // in place of the file that a field came from
constexpr double kButtonGrey = 0.75294;

// By TFieldType.
constexpr struct {
    const char* type;
    int32_t flags;
} kKinds[] = {{"Btn", kFieldFlagPushButton},
              {"Btn", 0},
              {"Btn", kFieldFlagRadio | kFieldFlagNoToggleToOff},
              {"Ch", kFieldFlagCombo},
              {"Ch", 0},
              {"Tx", 0},
              {"Sig", 0}};

IPtr<IPdfObj> TextString(std::u16string_view text) {
    return NewPdfLitStr(EncodePdfText(text));
}

// A dot would make the name that of a field inside another.
std::u16string PartialName(std::u16string name) {
    std::ranges::replace(name, u'.', u'_');
    return name.empty() ? u"Field" : name;
}

FormFieldEntry* TopLevelField(TTavroPdfDoc& doc, const std::u16string& name) {
    if (!doc.forms.importedNames.contains(name)) return nullptr;
    for (FormFieldEntry& entry : doc.forms.Fields) {
        if (!entry.ParentHandle && FullFieldName(doc, entry) == name && IsFieldPresent(doc, entry)) return &entry;
    }
    return nullptr;
}

std::u16string FreeName(TTavroPdfDoc& doc, const std::u16string& wanted) {
    std::u16string name = wanted;
    for (int n = 1; TopLevelField(doc, name); ++n) name = wanted + u'_' + base::DecodeUtf8(std::to_string(n));
    doc.forms.importedNames.try_emplace(name, kMadeHere);
    return name;
}

void SetFieldEntries(TTavroPdfDoc& doc, const IPtr<IPdfDict>& dict, const TNewField& field) {
    dict->Set("FT", NewPdfName(kKinds[field.type].type));
    dict->Set("T", TextString(FreeName(doc, PartialName(field.name))));
    if (const int32_t flags = kKinds[field.type].flags | field.flags) dict->Set("Ff", NewPdfInt(flags));
    if (field.maxLength > 0) dict->Set("MaxLen", NewPdfInt(field.maxLength));
    if (field.options.empty()) return;
    const IPtr<IPdfArray> options = NewPdfArray();
    for (const TFieldOption& option : field.options) {
        const IPtr<IPdfArray> pair = NewPdfArray();
        pair->Append(TextString(option.exportValue.empty() ? option.displayText : option.exportValue));
        pair->Append(TextString(option.displayText));
        options->Append(pair);
    }
    dict->Set("Opt", options);
}

IPtr<IPdfDict> NewWidget(TFieldType type, const TTavroPdfPage& page, const Rect& rect) {
    const IPtr<IPdfDict> widget = NewPdfDict(), look = NewPdfDict();
    widget->Set("Type", NewPdfName("Annot"));
    widget->Set("Subtype", NewPdfName("Widget"));
    widget->Set("Rect", MakeRectArray(rect));
    widget->Set("F", NewPdfInt(kAnnotPrint));
    if (page.Geometry().Rotate()) look->Set("R", NewPdfInt(page.Geometry().Rotate()));  // upright as the page is seen
    if (look->Count()) widget->Set("MK", look);
    if (type == kFieldSignature) return widget;
    look->Set("BC", MakeRealArray({0, 0, 0}));
    widget->Set("MK", look);
    widget->Set("DA", NewPdfLitStr(type == kFieldPushButton ? "/Helv 10 Tf 0 g" : "/Helv 0 Tf 0 g"));
    widget->Set("H", NewPdfName("P"));
    const IPtr<IPdfDict> border = NewPdfDict();
    border->Set("W", NewPdfInt(1));
    border->Set("S", NewPdfName(type == kFieldPushButton ? "B" : "S"));
    widget->Set("BS", border);
    if (type == kFieldPushButton) look->Set("BG", MakeRealArray({kButtonGrey, kButtonGrey, kButtonGrey}));
    return widget;
}

FormFieldEntry& RadioGroup(TTavroPdfDoc& doc, const TNewField& field) {
    FormFieldEntry* known = TopLevelField(doc, PartialName(field.name));
    if (known && !known->HasWidget && ViewOf(doc, *known).Type() == kFieldRadioButton) return *known;
    FormFieldEntry group;
    group.FieldDict = NewPdfDict();
    SetFieldEntries(doc, group.FieldDict, field);
    group.SourceObjectNumber = static_cast<int32_t>(doc.objects.Append(group.FieldDict));
    doc.forms.importedNodes.push_back(group.SourceObjectNumber);
    doc.forms.ImportedFieldRefs.push_back({true, group.SourceObjectNumber, {kMadeHere, 0}});
    return *doc.forms.Fields.Find(RegisterField(doc, std::move(group)));
}

void AddKid(TTavroPdfDoc& doc, FormFieldEntry& group, const AnnotRecord& widget) {
    const IPtr<IPdfArray> old = ObjectSource(&doc.objects).ResolveKeyArray(group.FieldDict, "Kids"),
                          kids = NewPdfArray();
    for (uint32_t i = 0; old && i < old->Size(); ++i) kids->Append(old->Get(i));
    kids->Append(NewPdfRef(widget.object, 0));
    group.FieldDict->Set("Kids", kids);
    widget.dict->Set("Parent", NewPdfRef(group.SourceObjectNumber, 0));
}

// A dictionary under a key may be shared with other widgets, and with states that have been kept.
IPtr<IPdfDict> OwnCopy(TTavroPdfDoc& doc, const IPtr<IPdfDict>& widget, const char* key) {
    const IPtr<IPdfDict> copy = CopyOfDict(ObjectSource(&doc.objects).ResolveKeyDict(widget, key));
    widget->Set(key, copy);
    return copy;
}

void Redraw(TTavroPdfDoc& doc, const FormFieldEntry& widget) {
    const FieldView view = ViewOf(doc, widget);
    if (view.HasStates()) {
        UpdateStateAppearances(doc, widget.FieldDict, GetOnStateName(doc, widget));
    } else if (view.Type() != kFieldSignature) {
        UpdateWidgetAppearance(doc, widget.FieldDict, widget.TypedPassword);
    }
}

}  // namespace

int32_t AddField(TTavroPdfDoc& doc, const TNewField& field, TTavroPdfPage& page, const Rect& rect) {
    if (field.type < kFieldPushButton || field.type > kFieldSignature) return 0;
    ProcessPendingPages(doc);
    FormFieldEntry entry;
    entry.FieldDict = NewWidget(field.type, page, rect);
    entry.HasWidget = true;
    const AnnotRecord& widget = AddAnnotation(doc, page, entry.FieldDict);
    entry.WidgetAnnotHandle = widget.handle;
    if (field.type == kFieldRadioButton) {
        FormFieldEntry& group = RadioGroup(doc, field);
        AddKid(doc, group, widget);
        entry.IsKid = true;
        entry.ParentHandle = group.Handle;
    } else {
        SetFieldEntries(doc, entry.FieldDict, field);
        doc.forms.ImportedFieldRefs.push_back({false, widget.handle, {kMadeHere, 0}});
    }
    if (ViewOf(doc, entry).HasStates()) {
        entry.FieldDict->Set("AS", NewPdfName(kOffState));
        UpdateStateAppearances(doc, entry.FieldDict, field.onState.empty() ? "Yes" : base::EncodeUtf8(field.onState));
    } else if (!rect.IsEmpty()) {
        UpdateWidgetAppearance(doc, entry.FieldDict);
    }
    return RegisterField(doc, std::move(entry));
}

int32_t AddPushButton(TTavroPdfDoc& doc, const std::u16string& name, const std::u16string& caption, TTavroPdfPage& page,
                      const Rect& rect) {
    TNewField field;
    field.type = kFieldPushButton;
    field.name = name;
    const FormFieldEntry& button = *doc.forms.Fields.Find(AddField(doc, field, page, rect));
    if (!caption.empty()) {
        OwnCopy(doc, button.FieldDict, "MK")->Set("CA", TextString(caption));
        Redraw(doc, button);
    }
    return button.Handle;
}

bool SetButtonIcon(TTavroPdfDoc& doc, int32_t handle, int32_t icon, std::string_view imageFile) {
    constexpr int64_t kIconOnly = 1;
    FormFieldEntry* field = FindFieldEntry(doc, handle);
    const int32_t image = field && ViewOf(doc, *field).Type() == kFieldPushButton ? AddImage(doc, imageFile) : 0;
    if (!image) return false;
    for (const FormFieldEntry* widget : WidgetsOf(doc, *field)) {
        // An icon is a form. The image is placed in it at the size at which it will be seen.
        const Rect rect = AnnotRect(ObjectSource(&doc.objects), widget->FieldDict).value_or(Rect{});
        const int32_t form = BeginTemplate(doc, rect.Width(), rect.Height());
        if (!form) continue;
        PlaceImage(doc, image, 0, 0, rect.Width(), rect.Height());
        EndTemplate(doc);
        const char* const key = icon == kButtonIconDown ? "IX" : icon == kButtonIconRollover ? "RI" : "I";
        const IPtr<IPdfDict> look = OwnCopy(doc, widget->FieldDict, "MK"), fit = NewPdfDict();
        look->Set(key, NewPdfRef(FindTemplate(doc, form)->object, 0));
        if (key != std::string_view("I")) continue;
        fit->Set("S", NewPdfName("A"));  // stretched to the button's shape
        look->Set("IF", fit);
        look->Set("TP", NewPdfInt(kIconOnly));
        look->Remove("BG");
        Redraw(doc, *widget);
    }
    return true;
}

bool SetFieldBorderWidth(TTavroPdfDoc& doc, int32_t handle, double width) {
    FormFieldEntry* field = FindFieldEntry(doc, handle);
    if (!field || !(width >= 0)) return false;
    for (const FormFieldEntry* widget : WidgetsOf(doc, *field)) {
        OwnCopy(doc, widget->FieldDict, "BS")->Set("W", NewPdfReal(width));
        Redraw(doc, *widget);
    }
    return true;
}

bool SetFieldFlags(TTavroPdfDoc& doc, int32_t handle, int32_t flags, bool replace) {
    constexpr int32_t kOfNoEffectOnLook = kFieldFlagReadOnly | kFieldFlagRequired | kFieldFlagNoExport;
    FormFieldEntry* entry = FindFieldEntry(doc, handle);
    if (!entry) return false;
    FormFieldEntry& field = FieldOf(doc, *entry);
    const int32_t before = ViewOf(doc, field).Flags(), after = replace ? flags : before | flags;
    field.FieldDict->Set("Ff", NewPdfInt(after));
    if ((before ^ after) & ~kOfNoEffectOnLook) {
        for (const FormFieldEntry* widget : WidgetsOf(doc, field)) Redraw(doc, *widget);
    }
    return true;
}

int32_t BeginFieldAppearance(TTavroPdfDoc& doc, int32_t handle, std::u16string_view word) {
    const FormFieldEntry* field = FindFieldEntry(doc, handle);
    const std::optional<Rect> rect = field ? AnnotRect(ObjectSource(&doc.objects), field->FieldDict) : std::nullopt;
    if (!rect) return 0;
    const int32_t rotation = ViewOf(doc, *field).Rotation();
    const double width = rotation % 180 ? rect->Height() : rect->Width(),
                 height = rotation % 180 ? rect->Width() : rect->Height();
    const int32_t form = BeginTemplate(doc, width, height, {.matrix = Rotation(rotation)});
    if (!form) return 0;
    ContentBuilder target = *CurrentContentBuilder(doc);
    AppearanceText font(doc, "Helv", word);
    target.content({}, "q")({0.5, 0.5, width - 1, height - 1}, "re")({}, "S");
    font.Show(target.content, word, 10, 4, height / 2 - 4);
    target.content({}, "Q");
    target.page.resourcesObject = static_cast<int32_t>(doc.objects.Append(font.Resources()));
    const IPtr<IPdfDict> appearances = NewPdfDict();
    appearances->Set("N", NewPdfRef(FindTemplate(doc, form)->object, 0));
    field->FieldDict->Set("AP", appearances);
    return form;
}

}  // namespace tavro
