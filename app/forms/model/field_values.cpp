#include "app/forms/model/field_values.h"

#include <algorithm>
#include <unordered_set>

#include "engine/api/fields.h"

namespace rireriredor::forms {
namespace {

// A careless file has several fields of one name where it should have one field with several widgets.
template <class Set>
void SetOtherFieldsOfName(FormModel& model, const FormField& field, Set set) {
    std::unordered_set<int32_t> done{field.field};
    for (const size_t index : Namesakes(model, field)) {
        const FormField& other = model.fields[index];
        if (other.type == field.type && done.insert(other.field).second) set(other);
    }
    for (const size_t index : Namesakes(model, field)) RefreshField(model, model.fields[index]);
}

bool ApplyState(FormModel& model, const FormField& field, const std::u16string& text) {
    // "0" is a word for "off", but also the state of many a first button.
    if (field.onState == text) return SetCheckState(model, field, true);
    for (const size_t index : Namesakes(model, field)) {
        const FormField& other = model.fields[index];
        if (other.HasStates() && other.onState == text) return SetCheckState(model, other, true);
    }
    if (!text.empty() && text != u"Off" && text != u"0" && text != u"false") return SetCheckState(model, field, true);
    for (const size_t index : Namesakes(model, field)) {
        if (model.fields[index].isOn) SetCheckState(model, model.fields[index], false);
    }
    return true;
}

bool ApplyChoice(FormModel& model, const FormField& field, const std::u16string& text) {
    for (const auto key : {&tavro::TFieldOption::exportValue, &tavro::TFieldOption::displayText}) {
        const auto option = std::ranges::find(field.options, text, key);
        if (option == field.options.end()) continue;
        return SelectFieldOptions(model, field, {static_cast<int32_t>(option - field.options.begin())});
    }
    const bool takesAnyText = field.type == tavro::kFieldComboBox && field.flags & tavro::kFieldFlagEdit;
    return (takesAnyText || text.empty()) && SetFieldText(model, field, text);
}

}  // namespace

bool SetCheckState(FormModel& model, const FormField& field, bool on) {
    if (!tavro::pdfSetCheckBoxState(model.document, field.number, on ? -1 : 0)) return false;
    SetOtherFieldsOfName(model, field, [&](const FormField& other) {
        const bool isTwin = field.type == tavro::kFieldCheckBox && other.onState == field.onState;
        if (isTwin || on) tavro::pdfSetCheckBoxState(model.document, isTwin ? other.number : other.field, isTwin && on);
    });
    return true;
}

bool SelectFieldOptions(FormModel& model, const FormField& field, const std::vector<int32_t>& options) {
    if (!tavro::pdfSelectFieldOptions(model.document, field.number, options)) return false;
    SetOtherFieldsOfName(model, field, [&](const FormField& other) {
        tavro::pdfSelectFieldOptions(model.document, other.number, options);
    });
    return true;
}

bool SetFieldText(FormModel& model, const FormField& field, const std::u16string& text) {
    if (!tavro::pdfSetFieldValue(model.document, field.number, text.c_str())) return false;
    SetOtherFieldsOfName(model, field, [&](const FormField& other) {
        // A password must not reach the file through another field of the same name.
        if (field.flags & ~other.flags & tavro::kFieldFlagPassword) return;
        tavro::pdfSetFieldValue(model.document, other.number, text.c_str());
    });
    for (const size_t index : Namesakes(model, field)) model.fields[index].changed = true;  // it is unformatted now
    return true;
}

bool ApplyFieldValue(FormModel& model, const FormField& field, const std::u16string& text) {
    if (field.HasStates()) return ApplyState(model, field, text);
    return field.IsChoice() ? ApplyChoice(model, field, text) : SetFieldText(model, field, text);
}

int32_t ResetFormFields(FormModel& model) {
    std::unordered_set<int32_t> done;
    int32_t count = 0;
    for (const FormField& field : model.fields) {
        if (done.insert(field.field).second && tavro::pdfResetField(model.document, field.field)) ++count;
    }
    for (FormField& field : model.fields) {
        RefreshField(model, field);
        field.changed = true;
    }
    return count;
}

}  // namespace rireriredor::forms
