#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "app/forms/model/form_model.h"

// Change a value in the engine and in all records of its name. No script runs. False when nothing was set.
namespace rireriredor::forms {

bool SetCheckState(FormModel& model, const FormField& field, bool on);
bool SelectFieldOptions(FormModel& model, const FormField& field, const std::vector<int32_t>& options);  // none clears
// Sets what can be chosen from now on. What was chosen goes when it isn't offered any more.
bool SetFieldOptions(FormModel& model, const FormField& field, const std::vector<tavro::TFieldOption>& options);
bool SetFieldText(FormModel& model, const FormField& field, const std::u16string& text);
// Sets a value of any field type from texts as FieldValueList gives them.
bool ApplyFieldValue(FormModel& model, const FormField& field, const std::vector<std::u16string>& values);
// Chooses options by their places in the list, or a button by its place among those of its name; none leaves it empty.
bool ChoosePlaces(FormModel& model, const FormField& field, const std::vector<int32_t>& places);
// Calls `set` for each field of that name, by its number, and reads their records again.
bool SetOnFieldsOfName(FormModel& model, const FormField& field, const std::function<void(int32_t)>& set);
bool ResetFormField(FormModel& model, const FormField& field);  // to its default
int32_t ResetFormFields(FormModel& model);                      // how many fields have their default now

}  // namespace rireriredor::forms
