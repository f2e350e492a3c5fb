/*
 * Takes changes of field values back and brings them again. BeginFieldChanges opens a step,
 * RememberField has to run before a field changes and puts its first state into the step, and
 * EndFieldChanges files the step under a number from 1 up. SetFieldChangesUndone then swaps the
 * kept states with the present ones, so one routine serves both directions.
 */
#include "engine/annots/fields/field_history.h"

#include <algorithm>
#include <utility>

#include "engine/document/values/values.h"

namespace tavro {
namespace {

FieldState StateOf(const FormFieldEntry& entry) {
    return {CopyOfDict(entry.FieldDict), entry.TypedPassword};
}

// The entries get their old order too. Those that filling does not touch stay as they are now.
void SetState(FormFieldEntry& entry, const FieldState& state) {
    const IPtr<IPdfDict>& dict = entry.FieldDict;
    const IPtr<IPdfDict> others = NewPdfDict();
    // Counting down keeps the remaining indexes valid while entries are removed.
    for (auto i = static_cast<uint32_t>(dict->Count()); i-- > 0;) {
        if (!ChangesWithValue(dict->KeyAt(i))) others->Set(dict->KeyAt(i), dict->ValueAt(i));
        dict->Remove(dict->KeyAt(i));
    }
    for (uint32_t i = 0; i < state.entries->Count(); ++i) {
        const std::string key = state.entries->KeyAt(i);
        // Another entry gets its old value here only to take its old place; the present one from
        // `others` follows below. One that has been removed since does not come back.
        if (ChangesWithValue(key) || others->Has(key)) dict->Set(key, state.entries->ValueAt(i));
    }
    SetEntries(dict, others);
    entry.TypedPassword = state.typedPassword;
}

}  // namespace

bool ChangesWithValue(std::string_view key) {
    constexpr std::string_view kKeys[] = {"V", "DV", "RV", "I", "AS", "AP", "F", "Ff", "Opt"};
    return std::ranges::find(kKeys, key) != std::end(kKeys);
}

void BeginFieldChanges(TTavroPdfDoc& doc) {
    doc.forms->openStep = FieldStep{{}, doc.forms->defaults.needAppearances, doc.forms->valuesChanged};
}

int32_t EndFieldChanges(TTavroPdfDoc& doc) {
    std::optional<FieldStep> step = std::exchange(doc.forms->openStep, std::nullopt);
    if (!step || step->fields.empty()) return 0;
    doc.forms->steps.push_back(std::move(*step));
    return static_cast<int32_t>(doc.forms->steps.size());
}

void RememberField(TTavroPdfDoc& doc, const FormFieldEntry& entry) {
    std::optional<FieldStep>& step = doc.forms->openStep;
    if (step && !step->fields.contains(entry.Handle)) step->fields.emplace(entry.Handle, StateOf(entry));
}

bool SetFieldChangesUndone(TTavroPdfDoc& doc, int32_t number, bool undone) {
    FormRecords& forms = *doc.forms;
    if (number < 1 || static_cast<size_t>(number) > forms.steps.size()) return false;
    FieldStep& step = forms.steps[static_cast<size_t>(number) - 1];
    if (std::exchange(step.isUndone, undone) == undone) return false;
    for (auto& [handle, state] : step.fields) {
        FormFieldEntry& entry = *forms.Fields.Find(handle);
        // StateOf copies the present state before the old one is put back, which leaves the step
        // ready for the opposite direction.
        SetState(entry, std::exchange(state, StateOf(entry)));
    }
    std::swap(forms.defaults.needAppearances, step.needAppearances);
    std::swap(forms.valuesChanged, step.valuesChanged);
    return true;
}

}  // namespace tavro
