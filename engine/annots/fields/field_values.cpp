/*
 * Sets, clears and resets the values of form fields and keeps their widgets in step. A handle is
 * led to the field that owns the value; the setters check the input against the field's type, then
 * write through SetText, SetState or SetOptions. These go through StoreValue, which first gives
 * the whole form its appearances, and they have the widgets redrawn or their states switched.
 * RememberField comes before the changes to a dictionary, so that an open step can undo them.
 */
#include "engine/annots/fields/field_values.h"

#include <algorithm>
#include <set>

#include "engine/annots/fields/field_history.h"
#include "engine/annots/fields/widget_appearance.h"
#include "engine/api/annotation_codes.h"
#include "engine/document/fields.h"
#include "engine/document/new_objects.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr std::u16string_view kOffText = u"Off";

FormFieldEntry* FindValueField(TTavroPdfDoc& doc, int32_t handle) {
    FormFieldEntry* entry = FindFieldEntry(doc, handle);
    return entry ? &FieldOf(doc, *entry) : nullptr;
}

void SetWidgetState(TTavroPdfDoc& doc, FormFieldEntry& widget, bool on) {
    const std::string state = GetOnStateName(doc, widget);
    const FieldView view = ViewOf(doc, widget);
    RememberField(doc, widget);
    // A look is drawn only where /N has no usable one for this state; /AS would otherwise name a
    // state with nothing to show.
    if (!CanBePlaced(view.source, view.source.ResolveKey(AsDict(view.NormalAppearance()), state.c_str()))) {
        UpdateStateAppearances(doc, widget.FieldDict, state);
    }
    widget.FieldDict->Set("AS", NewPdfName(on ? state : kOffState));
}

// Sets the field's /V, which no /V of a widget may hide. Null removes the value.
void StoreValue(TTavroPdfDoc& doc, FormFieldEntry& field, const IPtr<IPdfObj>& value) {
    SupplyAppearances(doc);
    doc.forms->valuesChanged = true;
    std::vector<FormFieldEntry*> family = WidgetsOf(doc, field);
    family.push_back(&field);
    for (FormFieldEntry* entry : family) {
        RememberField(doc, *entry);
        // A typed password, /RV and /I all belong to the old value, so they go with it. SetText
        // and SetOptions write theirs anew, which they can do only after this call.
        entry->TypedPassword.reset();
        for (const char* key : {"RV", "I"}) entry->FieldDict->Remove(key);
        if (entry != &field || !value) entry->FieldDict->Remove("V");
    }
    if (value) field.FieldDict->Set("V", value);
}

// With `text` the widgets show it in place of the stored value: SetText hands over a password this
// way, and SetFieldDisplay a text that is shown but not stored.
void ShowValue(TTavroPdfDoc& doc, FormFieldEntry& field, const std::optional<std::u16string>& text = {}) {
    for (FormFieldEntry* widget : WidgetsOf(doc, field)) {
        RememberField(doc, *widget);
        UpdateWidgetAppearance(doc, widget->FieldDict, text);
    }
}

// A password stays out of the dictionaries, and so out of every file (ISO 32000-2, 12.7.5.3).
void SetText(TTavroPdfDoc& doc, FormFieldEntry& field, const std::u16string& text) {
    const FieldView view = ViewOf(doc, field);
    const bool isPassword = view.Type() == kFieldText && view.Flags() & kFieldFlagPassword && !text.empty();
    // An empty text is no password and is stored like any other. StoreValue clears TypedPassword
    // in the field and its widgets, so a new one is set after it.
    StoreValue(doc, field, isPassword ? nullptr : NewTextString(text));
    if (isPassword) {
        field.TypedPassword = text;
        for (FormFieldEntry* widget : WidgetsOf(doc, field)) widget->TypedPassword = text;
    }
    ShowValue(doc, field, field.TypedPassword);
}

// All widgets go off without a `chosen` one. Check boxes with the same state go on together, radio buttons only when
// the field says so.
void SetState(TTavroPdfDoc& doc, FormFieldEntry& field, const FormFieldEntry* chosen) {
    const FieldView view = ViewOf(doc, field);
    const bool inUnison = view.Type() == kFieldCheckBox || view.Flags() & kFieldFlagRadiosInUnison;
    const std::string state = chosen ? GetOnStateName(doc, *chosen) : kOffState;
    // GetOnStateName may read a widget's own /V, which StoreValue removes, so the widgets are
    // switched first. With three check boxes of the states A, A and B, choosing the first turns
    // the first two on and stores /A.
    for (FormFieldEntry* widget : WidgetsOf(doc, field)) {
        SetWidgetState(doc, *widget, widget == chosen || (inUnison && GetOnStateName(doc, *widget) == state));
    }
    StoreValue(doc, field, NewPdfName(state));
}

std::u16string NameOfState(TTavroPdfDoc& doc, const FormFieldEntry& widget) {
    return StateText(GetOnStateName(doc, widget));
}

// `nameOf` a widget is what it exports, or its state.
bool SetStateByName(TTavroPdfDoc& doc, FormFieldEntry& field, const std::u16string& name,
                    std::u16string (*nameOf)(TTavroPdfDoc&, const FormFieldEntry&)) {
    const std::vector<FormFieldEntry*> widgets = WidgetsOf(doc, field);
    const auto chosen =
        std::ranges::find_if(widgets, [&](const FormFieldEntry* widget) { return nameOf(doc, *widget) == name; });
    // An empty name or `Off` releases all buttons, even if a widget bears that name; otherwise the
    // first match is chosen. An unknown name fails before anything is changed.
    const bool isOff = name.empty() || name == kOffText;
    if (chosen == widgets.end() && !isOff) return false;
    SetState(doc, field, isOff ? nullptr : *chosen);
    return true;
}

void SetOptions(TTavroPdfDoc& doc, FormFieldEntry& field, const std::vector<TFieldOption>& options,
                const std::set<size_t>& chosen) {
    const IPtr<IPdfArray> values = NewPdfArray(), indices = NewPdfArray();
    // The set yields its indices in ascending order, as /I requires. With options a, b and c and
    // the indices 0 and 2, /V becomes [a c] and /I [0 2]; a single choice is stored as a plain
    // string, none as an empty one.
    for (const size_t index : chosen) {
        values->Append(NewTextString(options[index].exportValue));
        indices->Append(NewPdfInt(static_cast<int64_t>(index)));
    }
    StoreValue(doc, field, chosen.empty() ? NewTextString(u"") : chosen.size() == 1 ? values->Get(0) : values);
    if (!chosen.empty()) field.FieldDict->Set("I", indices);
    ShowValue(doc, field);
}

bool SetOptionsByText(TTavroPdfDoc& doc, FormFieldEntry& field, const std::vector<std::u16string>& values) {
    const FieldView view = ViewOf(doc, field);
    const std::vector<TFieldOption> options = view.Options();
    std::set<size_t> chosen;
    const bool takesAnyText = view.Type() == kFieldComboBox && view.Flags() & kFieldFlagEdit;
    // Exports are searched before shown texts. Without multiple selection, the first value that is
    // found ends the search. An unknown text returns false here, before any change, unless an
    // editable combo box can take it.
    for (const std::u16string& value : values) {
        auto option = std::ranges::find(options, value, &TFieldOption::exportValue);
        if (option == options.end()) option = std::ranges::find(options, value, &TFieldOption::displayText);
        if (option != options.end()) {
            chosen.insert(static_cast<size_t>(option - options.begin()));
        } else if (!value.empty() && !takesAnyText) {
            return false;
        }
        if (!chosen.empty() && !(view.Flags() & kFieldFlagMultiSelect)) break;
    }
    // Nothing listed was found: the first value is typed text, or an empty one that clears the
    // field. With no `values` at all, an empty choice is stored instead.
    if (chosen.empty() && !values.empty()) {
        SetText(doc, field, values.front());
    } else {
        SetOptions(doc, field, options, chosen);
    }
    return true;
}

}  // namespace

void SupplyAppearance(TTavroPdfDoc& doc, FormFieldEntry& widget) {
    const FieldView view = ViewOf(doc, widget);
    if (view.HasStates()) {
        // Sets /AS to the state the button has now and draws the on state if that is missing. The
        // check that follows reads the changed dictionary, which `view` shares, and catches what
        // is still lacking.
        SetWidgetState(doc, widget, view.IsOn());
        if (LacksAppearance(view, true, &doc.cache))
            UpdateStateAppearances(doc, widget.FieldDict, GetOnStateName(doc, widget));
    } else if (LacksAppearance(view, true, &doc.cache)) {
        RememberField(doc, widget);
        UpdateWidgetAppearance(doc, widget.FieldDict, widget.TypedPassword);
    }
}

void SupplyAppearances(TTavroPdfDoc& doc) {
    // The flag is cleared before the loop, so later calls return at once.
    if (!std::exchange(doc.forms->defaults.needAppearances, false)) return;
    for (FormFieldEntry& entry : doc.forms->Fields) {
        if (entry.HasWidget) SupplyAppearance(doc, entry);
    }
}

FieldView ViewOf(const TTavroPdfDoc& doc, const FormFieldEntry& entry) {
    return {ObjectSource(&doc.objects), entry.FieldDict};
}

// A state that the widget itself tells comes first, then the place of a radio button in its group,
// then `Yes`. Without states of their own, the first and third kids get the names 0 and 2.
std::string GetOnStateName(TTavroPdfDoc& doc, const FormFieldEntry& widget) {
    const FieldView view = ViewOf(doc, widget);
    if (std::string state = view.OnState(); !state.empty()) return state;
    // Buttons of a group that no appearance tells apart go by their places in it.
    const FormFieldEntry* group = widget.IsKid ? doc.forms->Fields.Find(widget.ParentHandle) : nullptr;
    if (!group || view.Type() != kFieldRadioButton) return "Yes";
    return std::to_string(std::ranges::find(group->KidHandles, widget.Handle) - group->KidHandles.begin());
}

// The states of buttons are often only numbers; /Opt then has what they export, in their order (ISO
// 32000-2, 12.7.5.2.3).
std::u16string ExportOfState(TTavroPdfDoc& doc, const FormFieldEntry& widget) {
    const FieldView view = ViewOf(doc, widget);
    const std::vector<TFieldOption> options = view.Options();
    const FormFieldEntry* field = widget.IsKid ? doc.forms->Fields.Find(widget.ParentHandle) : nullptr;
    // The place among the kids picks the entry of /Opt; a widget that is no kid has place 0. With
    // /Opt [Cat Dog], the second kid exports Dog although its state may be called 1. Where the
    // list is too short or the entry is empty, the state's name is exported.
    const auto place = field ? std::ranges::find(field->KidHandles, widget.Handle) - field->KidHandles.begin() : 0;
    const bool isListed = place < std::ssize(options) && !options[static_cast<size_t>(place)].exportValue.empty();
    return isListed ? options[static_cast<size_t>(place)].exportValue : StateText(GetOnStateName(doc, widget));
}

TFieldVisibility VisibilityOf(const FieldView& widget) {
    // The order decides between flags set together: hidden beats not viewed, and both beat
    // printed.
    const int64_t flags = widget.source.IntKey(widget.dict, "F", 0);
    if (flags & kAnnotHidden) return kFieldHidden;
    if (flags & kAnnotNoView) return kFieldOnlyPrinted;
    return flags & kAnnotPrint ? kFieldVisible : kFieldNotPrinted;
}

bool SetFieldValue(TTavroPdfDoc& doc, int32_t handle, const std::vector<std::u16string>& values) {
    FormFieldEntry* field = FindValueField(doc, handle);
    if (!field) return false;
    const FieldView view = ViewOf(doc, *field);
    const std::u16string first = values.empty() ? std::u16string() : values.front();
    if (view.HasStates()) {
        // What a button exports is tried before the name of its state; the second attempt runs
        // only when the first found nothing and so changed nothing.
        return SetStateByName(doc, *field, first, ExportOfState) || SetStateByName(doc, *field, first, NameOfState);
    }
    if (view.HasOptions()) return SetOptionsByText(doc, *field, values);
    if (view.Type() == kFieldText) SetText(doc, *field, first);
    return view.Type() == kFieldText;
}

bool SetFieldDisplay(TTavroPdfDoc& doc, int32_t handle, const std::u16string& text) {
    FormFieldEntry* field = FindValueField(doc, handle);
    const TFieldType type = field ? ViewOf(doc, *field).Type() : kFieldOther;
    if (type != kFieldText && type != kFieldComboBox) return false;
    ShowValue(doc, *field, text);
    return true;
}

// Switching on chooses the first widget that the handle stands for; switching off releases the
// whole field. By the handle of a kid that is off already, switching off changes nothing, yet the
// result is true.
bool SetCheckBoxState(TTavroPdfDoc& doc, int32_t handle, bool on) {
    FormFieldEntry* entry = FindFieldEntry(doc, handle);
    const std::vector<FormFieldEntry*> meant = entry ? WidgetsOf(doc, *entry) : std::vector<FormFieldEntry*>();
    if (meant.empty() || !ViewOf(doc, *meant.front()).HasStates()) return false;
    FormFieldEntry& field = FieldOf(doc, *entry);
    // A button that is off says nothing about the others of its group.
    if (on || entry == &field || ViewOf(doc, *entry).IsOn()) SetState(doc, field, on ? meant.front() : nullptr);
    return true;
}

bool ReleaseButtonsFor(TTavroPdfDoc& doc, int32_t handle, int32_t pressed) {
    FormFieldEntry* field = FindValueField(doc, handle);
    const FormFieldEntry* other = FindValueField(doc, pressed);
    if (!field || !other || !ViewOf(doc, *field).HasStates()) return false;
    SetState(doc, *field, nullptr);
    // SetState has just stored `Off`; this puts the value of `pressed` in its place while the
    // buttons stay off. The pressed field must therefore have its new value before this is called.
    StoreValue(doc, *field, NewPdfName(ViewOf(doc, *other).source.NameKey(other->FieldDict, "V")));
    return true;
}

bool SelectFieldOptions(TTavroPdfDoc& doc, int32_t handle, const std::vector<int32_t>& indices) {
    FormFieldEntry* field = FindValueField(doc, handle);
    if (!field || !ViewOf(doc, *field).HasOptions()) return false;
    const FieldView view = ViewOf(doc, *field);
    const std::vector<TFieldOption> options = view.Options();
    std::set<size_t> chosen;
    // Indices out of range are skipped. Without multiple selection the last valid one wins: of
    // three options, 1, 7 and 2 leave 2, where a multiple choice would keep 1 and 2. If none is
    // valid the call fails, but an empty list clears the choice.
    for (const int32_t index : indices) {
        if (index < 0 || index >= std::ssize(options)) continue;
        if (!(view.Flags() & kFieldFlagMultiSelect)) chosen.clear();
        chosen.insert(static_cast<size_t>(index));
    }
    if (chosen.empty() && !indices.empty()) return false;
    SetOptions(doc, *field, options, chosen);
    return true;
}

bool OfferOptions(TTavroPdfDoc& doc, int32_t handle, const std::vector<TFieldOption>& options) {
    FormFieldEntry* field = FindValueField(doc, handle);
    if (!field || !ViewOf(doc, *field).HasOptions()) return false;
    // The old values, and whether they came from the list, have to be read before /Opt changes. If
    // b was offered and the new options are a and c, nothing is left to keep and the field is
    // cleared.
    std::vector<std::u16string> chosen = ViewOf(doc, *field).Texts("V"), still;
    const std::vector<TFieldOption> before = ViewOf(doc, *field).Options();
    const bool wasOffered = std::ranges::any_of(before, &TFieldOption::isSelected);
    for (const std::u16string& value : chosen) {
        if (std::ranges::count(options, value, &TFieldOption::exportValue)) still.push_back(value);
    }
    const IPtr<IPdfArray> listed = NewPdfArray();
    for (const auto& [shown, stored, isSelected, isDefault] : options) {
        const IPtr<IPdfArray> pair = NewPdfArray();
        pair->Append(NewTextString(stored));
        pair->Append(NewTextString(shown));
        // In a pair the exported text comes before the shown one; when both are the same, a single
        // string is enough.
        listed->Append(shown == stored ? pair->Get(0) : pair);
    }
    std::vector<FormFieldEntry*> family = WidgetsOf(doc, *field);
    family.push_back(field);
    for (FormFieldEntry* entry : family) {
        RememberField(doc, *entry);
        // A widget's own /Opt would hide the field's from a view of that widget, as Inherited
        // takes the nearest one.
        entry->FieldDict->Remove("Opt");
    }
    field->FieldDict->Set("Opt", listed);
    // What somebody has typed in place of a choice stays.
    return SetFieldValue(doc, handle, wasOffered ? still : chosen) || SetFieldValue(doc, handle, {});
}

bool SetDefaultOption(TTavroPdfDoc& doc, int32_t handle, int32_t index) {
    FormFieldEntry* field = FindValueField(doc, handle);
    if (!field) return false;
    const std::vector<TFieldOption> options = ViewOf(doc, *field).Options();
    if (index < 0 || index >= std::ssize(options)) return false;
    // The widgets do not show /DV, so nothing is redrawn.
    RememberField(doc, *field);
    field->FieldDict->Set("DV", NewTextString(options[static_cast<size_t>(index)].exportValue));
    return true;
}

bool SetFieldVisibility(TTavroPdfDoc& doc, int32_t handle, TFieldVisibility visibility) {
    FormFieldEntry* entry = FindFieldEntry(doc, handle);
    if (!entry) return false;
    const int64_t flags = visibility == kFieldVisible       ? kAnnotPrint
                          : visibility == kFieldHidden      ? kAnnotPrint | kAnnotHidden
                          : visibility == kFieldOnlyPrinted ? kAnnotPrint | kAnnotNoView
                                                            : 0;
    for (FormFieldEntry* widget : WidgetsOf(doc, *entry)) {
        // Other annotation flags are kept. With /F 132, which is print and locked, hiding gives
        // 128 | 4 | 2 = 134.
        const int64_t others = ViewOf(doc, *widget).source.IntKey(widget->FieldDict, "F", 0) &
                               ~int64_t{kAnnotPrint | kAnnotHidden | kAnnotNoView};
        RememberField(doc, *widget);
        widget->FieldDict->Set("F", NewPdfInt(others | flags));
    }
    return true;
}

bool ResetField(TTavroPdfDoc& doc, int32_t handle) {
    FormFieldEntry* field = FindValueField(doc, handle);
    if (!field) return false;
    const FieldView view = ViewOf(doc, *field);
    // The /DV of a button is compared with the names of states, not with exports. A missing /DV
    // yields an empty name or no values, and so clears the field.
    const bool isSet = view.HasStates() ? SetStateByName(doc, *field, view.Text("DV"), NameOfState)
                                        : SetFieldValue(doc, handle, view.Texts("DV"));
    return isSet || SetFieldValue(doc, handle, {});  // a default that the field does not offer leaves it empty
}

void HideTypedPassword(const TTavroPdfDoc& doc, const AnnotRecord& annot, const IPtr<IPdfDict>& widget) {
    const FieldView view(ObjectSource(&doc.objects), widget);
    if (view.Type() != kFieldText || !(view.Flags() & kFieldFlagPassword)) return;
    const bool isTyped = std::ranges::any_of(doc.forms->Fields, [&](const FormFieldEntry& entry) {
        return entry.TypedPassword && entry.WidgetAnnotHandle == annot.handle;
    });
    if (!isTyped) return;
    const IPtr<IPdfDict> appearances = NewPdfDict();
    // A new /AP with /N alone also drops the other looks, which could show the stars too.
    appearances->Set("N", EmptyWidgetAppearance(view, doc.forms->defaults));
    widget->Set("AP", appearances);
}

bool PutLooksInPlace(const ObjectSource& source, const IPtr<IPdfDict>& widget) {
    const IPtr<IPdfDict> looks = source.ResolveKeyDict(widget, "AP"), placed = CopyOfDict(looks);
    bool isElsewhere = false;
    for (uint32_t i = 0; i < placed->Count(); ++i) {
        const IPtr<IPdfDict> states = source.ResolveDict(looks->ValueAt(i));
        // Only a reference to a table of states is replaced. A single look is a stream, and a
        // stream has to stay an object of its own.
        if (!states || AsStream(states) || !RefObjNum(looks->ValueAt(i))) continue;
        placed->Set(looks->KeyAt(i), states);
        isElsewhere = true;
    }
    if (isElsewhere) widget->Set("AP", placed);
    return isElsewhere;
}

}  // namespace tavro
