/*
 * Writes values into the engine's form fields and then brings the model's records back in line.
 * The setters for states, options and texts ask the engine to change the given field first and
 * give up when it refuses. After that, SetOtherFieldsOfName carries the change to other fields of
 * the same name and type and reads the records again. ApplyFieldValue and ChoosePlaces translate
 * texts or places into calls of those setters. The `field` passed in may itself be a record of the
 * model, so its contents can change during a call.
 */
#include "app/forms/model/field_values.h"

#include <algorithm>
#include <unordered_set>

#include "engine/api/fields.h"

namespace rireriredor::forms {
namespace {

// A careless file has several fields of one name where it should have one field with several widgets.
template <class Set>
void SetOtherFieldsOfName(FormModel& model, const FormField& field, Set set) {
    // Starting with the field's own number leaves that field out, and a field with several widgets
    // gets `set` only once.
    std::unordered_set<int32_t> done{field.field};
    for (const size_t index : Namesakes(model, field)) {
        const FormField& other = model.fields[index];
        if (other.type == field.type && done.insert(other.field).second) set(other);
    }
    // This comes after the last `set`, so the setters still see the old records. It also covers
    // records of another type, which were skipped above.
    for (const size_t index : Namesakes(model, field)) RefreshField(model, model.fields[index]);
}

// SetCheckState reads the records again, so a button that went off along with an earlier one is no
// longer on when its turn comes. Having nothing to release counts as success.
bool ReleaseButtons(FormModel& model, const FormField& field) {
    for (const size_t index : Namesakes(model, field)) {
        if (model.fields[index].isOn) SetCheckState(model, model.fields[index], false);
    }
    return true;
}

bool ApplyState(FormModel& model, const FormField& field, const std::u16string& text) {
    const std::vector<size_t>& buttons = Namesakes(model, field);
    constexpr std::u16string FormField::*kNames[] = {&FormField::onStateExport, &FormField::onState};
    // One name is tried on all buttons before the next, so an export value wins over a state name.
    // If the first button has state "1" and exports "2", and the second has state "2" and exports
    // "1", the text "1" presses the second.
    for (const auto name : kNames) {
        for (const size_t index : buttons) {
            const FormField& button = model.fields[index];
            if (button.HasStates() && button.*name == text) return SetCheckState(model, button, true);
        }
    }
    // "0" is a word for "off", but also the state of many a first button.
    if (text.empty() || text == u"Off" || text == u"0" || text == u"false") return ReleaseButtons(model, field);
    // Any other text presses a box that stands alone. Among several nobody can tell which is meant.
    const bool isAlone =
        std::ranges::all_of(buttons, [&](size_t i) { return model.fields[i].onState == field.onState; });
    // Several widgets with one state count as a single box: two with "Yes" are both fine for the
    // text "x", but "Yes" beside "No" gives false.
    return isAlone && SetCheckState(model, field, true);
}

// Either every text finds an option, or none is selected. With options "a" and "b", the texts "a"
// and "z" find only one, so the first text alone is tried as free text: an editable combo box
// takes "a", a list box refuses it. An empty text is let through for both, to clear them.
bool ApplyChoice(FormModel& model, const FormField& field, const std::vector<std::u16string>& texts) {
    std::vector<int32_t> chosen;
    for (const std::u16string& text : texts) {
        auto option = std::ranges::find(field.options, text, &tavro::TFieldOption::exportValue);
        if (option == field.options.end()) {
            option = std::ranges::find(field.options, text, &tavro::TFieldOption::displayText);
        }
        if (option != field.options.end()) chosen.push_back(static_cast<int32_t>(option - field.options.begin()));
    }
    if (!texts.empty() && chosen.size() == texts.size()) return SelectFieldOptions(model, field, chosen);
    const std::u16string text = texts.empty() ? u"" : texts.front();
    const bool takesAnyText = field.type == tavro::kFieldComboBox && field.flags & tavro::kFieldFlagEdit;
    return (takesAnyText || text.empty()) && SetFieldText(model, field, text);
}

}  // namespace

bool SetCheckState(FormModel& model, const FormField& field, bool on) {
    if (!tavro::pdfSetCheckBoxState(model.document, field.number, on ? -1 : 0)) return false;
    SetOtherFieldsOfName(model, field, [&](const FormField& other) {
        // Check boxes with the same state go on and off together. Otherwise switching one on
        // releases the other field. Switching off does so only if this button was on: `isOn` still
        // holds the state from before the call.
        if (field.type == tavro::kFieldCheckBox && other.onState == field.onState) {
            tavro::pdfSetCheckBoxState(model.document, other.number, on);
        } else if (on || field.isOn) {
            tavro::pdfReleaseButtonsFor(model.document, other.field, field.field);
        }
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

bool SetFieldOptions(FormModel& model, const FormField& field, const std::vector<tavro::TFieldOption>& options) {
    if (!tavro::pdfSetFieldOptions(model.document, field.number, options)) return false;
    SetOtherFieldsOfName(model, field, [&](const FormField& other) {
        tavro::pdfSetFieldOptions(model.document, other.number, options);
    });
    return true;
}

bool SetFieldText(FormModel& model, const FormField& field, const std::u16string& text) {
    if (!tavro::pdfSetFieldValue(model.document, field.number, text.c_str())) return false;
    SetOtherFieldsOfName(model, field, [&](const FormField& other) {
        // A password must not reach the file through another field of the same name.
        if (field.flags & ~other.flags & tavro::kFieldFlagPassword) return;
        // Reached when both fields are password fields, or when this one isn't. A plain text may
        // go into a password field, but not the other way round.
        tavro::pdfSetFieldValue(model.document, other.number, text.c_str());
    });
    // RefreshField marks only what differs. Entering "5" over "5" would leave the mark unset, and
    // the format script would not run again.
    for (const size_t index : Namesakes(model, field)) model.fields[index].changed = true;  // it is unformatted now
    return true;
}

// Choices get the whole list, buttons and text fields only its first text. For those two an empty
// list is the same as one empty text.
bool ApplyFieldValue(FormModel& model, const FormField& field, const std::vector<std::u16string>& values) {
    const std::u16string text = values.empty() ? u"" : values.front();
    if (field.HasStates()) return ApplyState(model, field, text);
    return field.IsChoice() ? ApplyChoice(model, field, values) : SetFieldText(model, field, text);
}

bool ChoosePlaces(FormModel& model, const FormField& field, const std::vector<int32_t>& places) {
    if (field.IsChoice()) return SelectFieldOptions(model, field, places);
    const std::vector<size_t>& buttons = Namesakes(model, field);
    if (!field.HasStates()) return false;
    if (places.empty()) return ReleaseButtons(model, field);
    const int32_t place = places.front();
    // For buttons only the first place counts. Among three, place 2 presses the third and place 3
    // gives false.
    return place >= 0 && place < std::ssize(buttons) &&
           SetCheckState(model, model.fields[buttons[static_cast<size_t>(place)]], true);
}

// Unlike SetOtherFieldsOfName, this includes the field itself and fields of other types.
bool SetOnFieldsOfName(FormModel& model, const FormField& field, const std::function<void(int32_t)>& set) {
    std::unordered_set<int32_t> done;
    for (const size_t index : Namesakes(model, field)) {
        if (done.insert(model.fields[index].field).second) set(model.fields[index].field);
    }
    for (const size_t index : Namesakes(model, field)) RefreshField(model, model.fields[index]);
    return true;
}

bool ResetFormField(FormModel& model, const FormField& field) {
    SetOnFieldsOfName(model, field, [&](int32_t number) { tavro::pdfResetField(model.document, number); });
    for (const size_t index : Namesakes(model, field)) model.fields[index].changed = true;  // it is unformatted now
    return true;
}

int32_t ResetFormFields(FormModel& model) {
    std::unordered_set<int32_t> done;
    int32_t count = 0;
    for (const FormField& field : model.fields) {
        // Inserting first means that a field with three widgets is reset and counted once, and
        // isn't tried again when the engine refuses.
        if (done.insert(field.field).second && tavro::pdfResetField(model.document, field.field)) ++count;
    }
    // A second pass, so that no record is read before the last field has been reset.
    for (FormField& field : model.fields) {
        RefreshField(model, field);
        field.changed = true;
    }
    return count;
}

}  // namespace rireriredor::forms
