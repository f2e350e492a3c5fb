/*
 * Creates form fields, groups and widgets, and changes the flags, borders, icons and looks of
 * fields. A new field passes through AsParent, which readies the parent for kids, then gets its
 * dictionary and entries, is hung into the tree by Insert, and is drawn last, because its type and
 * value may come from the parent. The tree exists twice, as /Kids and /Parent in the dictionaries
 * and as records with handles, and both must change together. A new field other than a radio
 * button shares one dictionary with its widget until it needs kids; then SeparateWidget splits the
 * two.
 */
#include "engine/annots/fields/field_creation.h"

#include <algorithm>
#include <utility>

#include "engine/annots/annotation_entries.h"
#include "engine/annots/fields/field_history.h"
#include "engine/annots/fields/field_values.h"
#include "engine/annots/fields/widget_appearance.h"
#include "engine/api/annotation_codes.h"
#include "engine/document/annotations.h"
#include "engine/document/fields.h"
#include "engine/document/new_objects.h"
#include "engine/document/objects.h"
#include "engine/document/pages/pages.h"
#include "engine/document/values/pdf_text.h"
#include "engine/document/values/values.h"
#include "engine/generate/content_builder.h"
#include "engine/generate/placed_images.h"
#include "engine/generate/templates.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr double kButtonGrey = 0.75294;

// The kinds of fields, by TFieldType.
constexpr struct {
    // Indexed directly by TFieldType, so the rows must keep the order of that enumeration.
    // kFieldOther has no row and must be dealt with before the lookup.
    const char* type;
    int32_t flags;
} kKinds[] = {{"Btn", kFieldFlagPushButton},
              {"Btn", 0},
              {"Btn", kFieldFlagRadio | kFieldFlagNoToggleToOff},
              {"Ch", kFieldFlagCombo},
              {"Ch", 0},
              {"Tx", 0},
              {"Sig", 0}};

// A partial field name must have no dot, which separates parent and child.
std::u16string PartialName(std::u16string name) {
    std::ranges::replace(name, u'.', u'_');
    return name.empty() ? u"Field" : name;
}

// Directly inside the parent, or at the top of the form without one.
FormFieldEntry* FieldNamed(TTavroPdfDoc& doc, const FormFieldEntry* parent, const std::u16string& name) {
    // Fields that are no longer present don't count, so their names can be used again.
    const auto isMeant = [&](const FormFieldEntry& entry) {
        return PdfTextToWide(GetStringBytes(ObjectSource(&doc.objects).ResolveKey(entry.FieldDict, "T"))) == name &&
               IsFieldPresent(doc, entry);
    };
    // Names need to differ only among siblings, as the full name includes those of the parents.
    if (parent) {
        for (const int32_t handle : parent->KidHandles) {
            if (FormFieldEntry* kid = doc.forms->Fields.Find(handle); isMeant(*kid)) return kid;
        }
    } else {
        for (FormFieldEntry& entry : doc.forms->Fields) {
            if (!entry.ParentHandle && isMeant(entry)) return &entry;
        }
    }
    return nullptr;
}

std::u16string FreeName(TTavroPdfDoc& doc, const FormFieldEntry* parent, const std::u16string& wanted) {
    std::u16string name = wanted;
    // With "Sum" and "Sum_1" taken, the loop tries both and returns "Sum_2".
    for (int n = 1; FieldNamed(doc, parent, name); ++n) name = wanted + u'_' + base::DecodeUtf8(std::to_string(n));
    return name;
}

// A field inherits what it does not say itself (ISO 32000-2, 12.7.4.1), and a parent of another kind has flags and a
// value that would make no sense here.
void ShutOutInheritance(const IPtr<IPdfDict>& dict, TFieldType type) {
    // An explicit 0 keeps the parent's flags from applying. Flags that the field has been given
    // stay.
    if (!dict->Has("Ff")) dict->Set("Ff", NewPdfInt(0));
    // These two get no /V: a push button keeps no value, and that of a signature field is a
    // signature, not a text.
    if (type == kFieldPushButton || type == kFieldSignature) return;
    const bool hasStates = type == kFieldCheckBox || type == kFieldRadioButton;
    dict->Set("V", hasStates ? NewPdfName(kOffState) : NewTextString(u""));
}

void SetFieldEntries(TTavroPdfDoc& doc, const IPtr<IPdfDict>& dict, const TNewField& field,
                     const FormFieldEntry* parent) {
    dict->Set("T", NewTextString(FreeName(doc, parent, PartialName(field.name))));
    // A group without a type gets a name and nothing else, so its kids can be of different kinds.
    if (field.type == kFieldOther) return;
    dict->Set("FT", NewPdfName(kKinds[field.type].type));
    if (const int32_t flags = kKinds[field.type].flags | field.flags) dict->Set("Ff", NewPdfInt(flags));
    // Comes after /Ff was set, since it adds a 0 only where that entry is missing.
    if (parent && ViewOf(doc, *parent).Type() != kFieldOther) ShutOutInheritance(dict, field.type);
    if (field.maxLength > 0) dict->Set("MaxLen", NewPdfInt(field.maxLength));
    if (field.options.empty()) return;
    const IPtr<IPdfArray> options = NewPdfArray();
    for (const TFieldOption& option : field.options) {
        const IPtr<IPdfArray> pair = NewPdfArray();
        // Each option is a pair of export value and shown text. Without an export value the shown
        // text serves as both.
        pair->Append(NewTextString(option.exportValue.empty() ? option.displayText : option.exportValue));
        pair->Append(NewTextString(option.displayText));
        options->Append(pair);
    }
    dict->Set("Opt", options);
}

// Makes the widget's own entries only; name, type and value come from SetFieldEntries or from the
// parent.
IPtr<IPdfDict> NewWidget(TFieldType type, const TTavroPdfPage& page, const Rect& rect) {
    const IPtr<IPdfDict> widget = NewPdfDict(), look = NewPdfDict();
    widget->Set("Type", NewPdfName("Annot"));
    widget->Set("Subtype", NewPdfName("Widget"));
    widget->Set("Rect", MakeRectArray(Rounded(rect)));
    widget->Set("F", NewPdfInt(kAnnotPrint));
    if (page.Geometry().Rotate()) look->Set("R", NewPdfInt(page.Geometry().Rotate()));  // upright as the page is seen
    if (look->Count()) widget->Set("MK", look);
    // A signature widget has no border, font or background here, and gets /MK only for a rotation.
    if (type == kFieldSignature) return widget;
    look->Set("BC", MakeRealArray({0, 0, 0}));
    widget->Set("MK", look);
    // A font size of 0 means that the size is fitted to the field.
    widget->Set("DA", NewPdfLitStr(type == kFieldPushButton ? "/Helv 10 Tf 0 g" : "/Helv 0 Tf 0 g"));
    widget->Set("H", NewPdfName("P"));
    const IPtr<IPdfDict> border = NewPdfDict();
    border->Set("W", NewPdfInt(1));
    border->Set("S", NewPdfName(type == kFieldPushButton ? "B" : "S"));
    widget->Set("BS", border);
    if (type == kFieldPushButton) look->Set("BG", MakeRealArray({kButtonGrey, kButtonGrey, kButtonGrey}));
    return widget;
}

// Gives the number by which /Kids refers to the entry. For a widget it is in the annotation's
// record, so the annotation must have been added before.
int32_t ObjectOf(const TTavroPdfDoc& doc, const FormFieldEntry& entry) {
    return entry.HasWidget ? doc.annots->Find(entry.WidgetAnnotHandle)->object : entry.SourceObjectNumber;
}

// Sets `object` in the place of `replaced` among the parent's /Kids, or behind them all.
void SetKid(TTavroPdfDoc& doc, const FormFieldEntry& parent, int32_t object, int32_t replaced = 0) {
    // Builds a new array and leaves the old one as it was. With kids 5 and 7, putting 9 in the
    // place of 7 gives 5 and 9; without `replaced` it gives 5, 7 and 9.
    const IPtr<IPdfArray> old = ObjectSource(&doc.objects).ResolveKeyArray(parent.FieldDict, "Kids"),
                          kids = NewPdfArray();
    for (uint32_t i = 0; old && i < old->Size(); ++i) {
        kids->Append(replaced && RefObjNum(old->Get(i)) == replaced ? NewPdfRef(object, 0) : old->Get(i));
    }
    if (!replaced) kids->Append(NewPdfRef(object, 0));
    parent.FieldDict->Set("Kids", kids);
}

// Hangs the entry into the tree of fields and registers it.
FormFieldEntry& Insert(TTavroPdfDoc& doc, FormFieldEntry entry, const FormFieldEntry* parent) {
    if (parent) {
        SetKid(doc, *parent, ObjectOf(doc, entry));
        entry.FieldDict->Set("Parent", NewPdfRef(parent->SourceObjectNumber, 0));
        entry.ParentHandle = parent->Handle;
    } else {
        // A field at the top is listed by its annotation handle if it has a widget, otherwise by
        // its object number; the first member tells which.
        doc.forms->ImportedFieldRefs.push_back(
            {!entry.HasWidget, entry.HasWidget ? entry.WidgetAnnotHandle : entry.SourceObjectNumber, {kMadeHere, 0}});
    }
    return *doc.forms->Fields.Find(RegisterField(doc, std::move(entry)));
}

// A field's dictionary that is no widget's.
FormFieldEntry NewNode(TTavroPdfDoc& doc) {
    FormFieldEntry node;
    node.FieldDict = NewPdfDict();
    // The dictionary becomes an object at once, because kids refer to it by number in /Parent.
    node.SourceObjectNumber = static_cast<int32_t>(doc.objects.Append(node.FieldDict));
    doc.forms->importedNodes.push_back(node.SourceObjectNumber);
    return node;
}

FormFieldEntry NewWidgetEntry(TTavroPdfDoc& doc, TFieldType type, TTavroPdfPage& page, const Rect& rect) {
    FormFieldEntry entry;
    entry.FieldDict = NewWidget(type, page, rect);
    entry.HasWidget = true;
    entry.WidgetAnnotHandle = AddAnnotation(doc, page, entry.FieldDict).handle;
    return entry;
}

// Moves the entries that describe a field out of the dictionary that it shares with its widget.
void MoveFieldEntries(const IPtr<IPdfDict>& widget, const IPtr<IPdfDict>& field) {
    // What concerns the look, such as /Rect, /MK, /DA and /AS, stays with the widget.
    // SeparateWidget uses the same split for kept undo states.
    for (const char* key : {"T", "FT", "Ff", "MaxLen", "Opt", "V", "DV", "RV", "I", "Parent"}) {
        if (widget->Has(key)) field->Set(key, widget->Get(key));
        widget->Remove(key);
    }
}

// A widget has no /Kids. So a field that is to get some takes a dictionary of its own, and its widget is the first.
void SeparateWidget(TTavroPdfDoc& doc, FormFieldEntry& field) {
    // Read before the exchanges below, after which the field no longer leads to its widget's
    // object.
    const int32_t widgetObject = ObjectOf(doc, field);
    FormFieldEntry widget, node = NewNode(doc);
    widget.IsKid = true;
    // The field's record keeps its handle and becomes the node without a widget, so handles that
    // callers hold still mean the field. The widget moves to a new record.
    widget.HasWidget = std::exchange(field.HasWidget, false);
    widget.WidgetAnnotHandle = std::exchange(field.WidgetAnnotHandle, -1);
    widget.FieldDict = std::exchange(field.FieldDict, node.FieldDict);
    widget.TypedPassword = field.TypedPassword;
    field.SourceObjectNumber = node.SourceObjectNumber;
    // Must come before Insert: the old /Parent goes to the field here, and Insert then gives the
    // widget its new one. The other way round, the field would get itself as parent.
    MoveFieldEntries(widget.FieldDict, field.FieldDict);

    // The parent's /Kids named the widget's object so far. The new node takes the same position,
    // so the order of kids stays.
    if (const FormFieldEntry* parent = doc.forms->Fields.Find(field.ParentHandle)) {
        SetKid(doc, *parent, field.SourceObjectNumber, widgetObject);
    }
    for (ImportedFieldRef& top : doc.forms->ImportedFieldRefs) {
        // A field at the top keeps its place in the list, but is now known by object number.
        if (!top.IsObject && top.Number == widget.WidgetAnnotHandle) top = {true, field.SourceObjectNumber, top.Place};
    }
    // `field` is used again below, so registering the widget must not move existing records.
    const int32_t kid = Insert(doc, std::move(widget), &field).Handle;
    // Undo finds the states that it has kept under both handles.
    const auto separate = [&](FieldStep& step) {
        if (!step.fields.contains(field.Handle)) return;
        // The kept state is copied to the widget's handle first, then its field entries move to a
        // fresh dictionary under the field's handle.
        const FieldState& shared = step.fields[kid] = step.fields[field.Handle];
        MoveFieldEntries(shared.entries, step.fields[field.Handle].entries = NewPdfDict());
    };
    std::ranges::for_each(doc.forms->steps, separate);
    if (doc.forms->openStep) separate(*doc.forms->openStep);
}

// The group or field, ready to take kids. Null for a kid widget, and for a file's field that is its own widget.
FormFieldEntry* AsParent(TTavroPdfDoc& doc, int32_t handle) {
    FormFieldEntry* entry = FindFieldEntry(doc, handle);
    // An entry without a widget can take kids as it is, whatever its IsKid says.
    if (!entry || !entry->HasWidget) return entry;
    if (entry->IsKid || doc.annots->Find(entry->WidgetAnnotHandle)->imported) return nullptr;
    SeparateWidget(doc, *entry);
    return entry;
}

FormFieldEntry& NewGroup(TTavroPdfDoc& doc, const TNewField& field, const FormFieldEntry* parent) {
    FormFieldEntry group = NewNode(doc);
    // A group without a type is marked as a kid although it has no widget. It can still be a
    // parent, since AsParent looks at HasWidget first.
    group.IsKid = field.type == kFieldOther;
    SetFieldEntries(doc, group.FieldDict, field, parent);
    return Insert(doc, std::move(group), parent);
}

FormFieldEntry& RadioGroup(TTavroPdfDoc& doc, const TNewField& field, const FormFieldEntry* parent) {
    // Buttons with the same name under the same parent join one group. If "Pay" is already a text
    // field, a new group is made and FreeName calls it "Pay_1".
    FormFieldEntry* known = FieldNamed(doc, parent, PartialName(field.name));
    const bool isGroup = known && !known->HasWidget && ViewOf(doc, *known).Type() == kFieldRadioButton;
    return isGroup ? *known : NewGroup(doc, field, parent);
}

// Draws a new widget with the value that its field has already.
void DrawNewWidget(TTavroPdfDoc& doc, const FormFieldEntry& widget, const Rect& rect, const std::u16string& onState) {
    const FieldView view = ViewOf(doc, widget);
    if (view.HasStates()) {
        const std::string state = onState.empty() ? "Yes" : base::EncodeUtf8(onState);
        // The button starts switched on only if the group's value is its own state. With /V "A", a
        // new button "A" is on and a new button "B" is off.
        widget.FieldDict->Set("AS", NewPdfName(GetNameStr(view.Inherited("V")) == state ? state : kOffState));
        UpdateStateAppearances(doc, widget.FieldDict, state);
    } else if (!rect.IsEmpty()) {
        UpdateWidgetAppearance(doc, widget.FieldDict, widget.TypedPassword);
    }
}

// A dictionary under a key may be shared with other widgets, and with states that have been kept.
IPtr<IPdfDict> OwnCopy(TTavroPdfDoc& doc, const IPtr<IPdfDict>& widget, const char* key) {
    const IPtr<IPdfDict> copy = CopyOfDict(ObjectSource(&doc.objects).ResolveKeyDict(widget, key));
    widget->Set(key, copy);
    return copy;
}

// Unlike DrawNewWidget, leaves /AS alone, so a button keeps its current state. Signature widgets
// keep the look they have.
void Redraw(TTavroPdfDoc& doc, const FormFieldEntry& widget) {
    const FieldView view = ViewOf(doc, widget);
    if (view.HasStates()) {
        UpdateStateAppearances(doc, widget.FieldDict, GetOnStateName(doc, widget));
    } else if (view.Type() != kFieldSignature) {
        UpdateWidgetAppearance(doc, widget.FieldDict, widget.TypedPassword);
    }
}

}  // namespace

int32_t AddField(TTavroPdfDoc& doc, const TNewField& field, TTavroPdfPage& page, const Rect& rect, int32_t parent) {
    if (field.type < kFieldPushButton || field.type > kFieldSignature) return 0;
    ProcessPendingPages(doc);
    const FormFieldEntry* above = AsParent(doc, parent);
    // Returns before anything is created, so a parent that can't take kids leaves no stray widget
    // on the page.
    if (parent && !above) return 0;
    if (field.type == kFieldRadioButton) {
        // For a radio button the result is the handle of the new button, not that of its group.
        return AddWidget(doc, RadioGroup(doc, field, above).Handle, page, rect, field.onState);
    }
    FormFieldEntry entry = NewWidgetEntry(doc, field.type, page, rect);
    SetFieldEntries(doc, entry.FieldDict, field, above);
    const FormFieldEntry& added = Insert(doc, std::move(entry), above);
    // Only after Insert, because the view looks up inherited entries through the parent.
    DrawNewWidget(doc, added, rect, field.onState);
    return added.Handle;
}

int32_t AddFieldGroup(TTavroPdfDoc& doc, const TNewField& field, int32_t parent) {
    if (field.type < kFieldPushButton || field.type > kFieldOther) return 0;
    ProcessPendingPages(doc);
    const FormFieldEntry* above = AsParent(doc, parent);
    // Returns 0 if a parent was asked for but can't take kids; without one the group goes to the
    // top of the form.
    return parent && !above ? 0 : NewGroup(doc, field, above).Handle;
}

int32_t AddWidget(TTavroPdfDoc& doc, int32_t field, TTavroPdfPage& page, const Rect& rect,
                  const std::u16string& onState) {
    // May split a field that was its own widget. Its handle stays valid, and the new widget
    // becomes the second kid.
    const FormFieldEntry* parent = AsParent(doc, field);
    const TFieldType type = parent ? ViewOf(doc, *parent).Type() : kFieldOther;
    // Without a type, its own or inherited, there is no telling what kind of widget to make.
    if (type == kFieldOther) return 0;
    FormFieldEntry entry = NewWidgetEntry(doc, type, page, rect);
    entry.IsKid = true;
    // Drawing uses the widget's own record, so the password has to be copied before DrawNewWidget.
    entry.TypedPassword = parent->TypedPassword;
    const FormFieldEntry& added = Insert(doc, std::move(entry), parent);
    DrawNewWidget(doc, added, rect, onState);
    return added.Handle;
}

int32_t AddPushButton(TTavroPdfDoc& doc, const std::u16string& name, const std::u16string& caption, TTavroPdfPage& page,
                      const Rect& rect) {
    TNewField field;
    field.type = kFieldPushButton;
    field.name = name;
    const FormFieldEntry& button = *doc.forms->Fields.Find(AddField(doc, field, page, rect));
    if (!caption.empty()) {
        // AddField has already drawn the button without a caption, so it is drawn again once /CA
        // is set.
        OwnCopy(doc, button.FieldDict, "MK")->Set("CA", NewTextString(caption));
        Redraw(doc, button);
    }
    return button.Handle;
}

void SetXfaPacket(TTavroPdfDoc& doc, XfaPacket packet) {
    FormRecords& forms = *doc.forms;
    // A packet of the same name is replaced where it stands; a new name goes to the end.
    const auto known = std::ranges::find(forms.XfaPackets, packet.name, &XfaPacket::name);
    (known == forms.XfaPackets.end() ? forms.XfaPackets.emplace_back() : *known) = std::move(packet);
    forms.valuesChanged = false;
    for (FieldStep& step : forms.steps) step.valuesChanged = true;  // taking one back leads away from the packets
}

bool SetButtonIcon(TTavroPdfDoc& doc, int32_t handle, int32_t icon, std::string_view imageFile) {
    constexpr int64_t kIconOnly = 1;
    FormFieldEntry* field = FindFieldEntry(doc, handle);
    // The image is added only for a push button, so a wrong handle leaves no unused image in the
    // document.
    const int32_t image = field && ViewOf(doc, *field).Type() == kFieldPushButton ? AddImage(doc, imageFile) : 0;
    if (!image) return false;
    // Widgets of one field can differ in size, so each gets a template of its own.
    for (const FormFieldEntry* widget : WidgetsOf(doc, *field)) {
        // A button's icon is a form XObject. The image is placed in it at the size at which it will be seen.
        const Rect rect = AnnotRect(ObjectSource(&doc.objects), widget->FieldDict).value_or(Rect{});
        const int32_t form = BeginTemplate(doc, rect.Width(), rect.Height());
        // A widget for which no template can be begun is skipped, and the others still get the
        // icon.
        if (!form) continue;
        PlaceImage(doc, image, 0, 0, rect.Width(), rect.Height());
        // Closes the template before the next widget begins another.
        EndTemplate(doc);
        const char* const key = icon == kButtonIconDown ? "IX" : icon == kButtonIconRollover ? "RI" : "I";
        const IPtr<IPdfDict> look = OwnCopy(doc, widget->FieldDict, "MK"), fit = NewPdfDict();
        look->Set(key, NewPdfRef(FindTemplate(doc, form)->object, 0));
        // The icons for pressed and rollover are only entered in /MK. The fit, the layout, the
        // background and the redraw below belong to the normal icon.
        if (key != std::string_view("I")) continue;
        fit->Set("S", NewPdfName("A"));  // stretched to the button's shape
        look->Set("IF", fit);
        // The caption is no longer shown, even if /CA is still there.
        look->Set("TP", NewPdfInt(kIconOnly));
        look->Remove("BG");
        Redraw(doc, *widget);
    }
    return true;
}

bool SetFieldBorderWidth(TTavroPdfDoc& doc, int32_t handle, double width) {
    FormFieldEntry* field = FindFieldEntry(doc, handle);
    // Written as a negation so that NaN is refused along with negative widths.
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
    // Flags belong to the field, so the handle of one kid widget changes them for all its
    // siblings.
    FormFieldEntry& field = FieldOf(doc, *entry);
    // Without `replace`, flags can be added but not cleared: 2 with 1 given becomes 3, and with
    // `replace` it becomes 1.
    const int32_t before = ViewOf(doc, field).Flags(), after = replace ? flags : before | flags;
    // Has to come before the change, so that the old flags are the ones kept.
    RememberField(doc, field);
    field.FieldDict->Set("Ff", NewPdfInt(after));
    // XOR leaves the bits that changed. If only kFieldFlagRequired was added, nothing remains
    // after masking and no widget is redrawn.
    if ((before ^ after) & ~kOfNoEffectOnLook) {
        for (const FormFieldEntry* widget : WidgetsOf(doc, field)) Redraw(doc, *widget);
    }
    return true;
}

// Starts a new normal appearance with a frame and a word, and leaves its template open: the caller
// may draw more and has to end it. Returns 0 for an entry without a rectangle, such as a group.
int32_t BeginFieldAppearance(TTavroPdfDoc& doc, int32_t handle, std::u16string_view word, int32_t turn) {
    const FormFieldEntry* field = FindFieldEntry(doc, handle);
    const std::optional<Rect> rect = field ? AnnotRect(ObjectSource(&doc.objects), field->FieldDict) : std::nullopt;
    if (!rect) return 0;
    // The turn is added to the present rotation: 270 and 180 make 450, which becomes 90.
    const int32_t rotation = (ViewOf(doc, *field).Rotation() + turn) % 360;
    if (turn) OwnCopy(doc, field->FieldDict, "MK")->Set("R", NewPdfInt(rotation));
    // At 90 or 270 degrees the sides change places. A widget of 200 by 50 is drawn as 50 by 200,
    // and the matrix turns it back into its rectangle.
    const double width = rotation % 180 ? rect->Height() : rect->Width(),
                 height = rotation % 180 ? rect->Width() : rect->Height();
    const int32_t form = BeginTemplate(doc, width, height, {.matrix = Rotation(rotation)});
    if (!form) return 0;
    ContentBuilder target = *CurrentContentBuilder(doc);
    AppearanceText font(doc, "Helv", word);
    // The line is 1 wide by default, so an inset of 0.5 keeps all of it inside the box.
    target.content({}, "q")({0.5, 0.5, width - 1, height - 1}, "re")({}, "S");
    // The baseline lies 4 below the middle, which roughly centres text of size 10; at a height of
    // 20 it is at 6.
    font.Show(target.content, word, 10, 4, height / 2 - 4);
    target.content({}, "Q");
    target.page.resourcesObject = static_cast<int32_t>(doc.objects.Append(font.Resources()));
    const IPtr<IPdfDict> appearances = NewPdfDict();
    appearances->Set("N", NewPdfRef(FindTemplate(doc, form)->object, 0));
    // Replaces the whole /AP, so earlier looks for pressed and rollover are dropped too.
    field->FieldDict->Set("AP", appearances);
    return form;
}

}  // namespace tavro
