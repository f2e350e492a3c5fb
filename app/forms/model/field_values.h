#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "app/forms/model/form_model.h"

// Change a value in the engine and in all records of its name. No script runs. False when nothing was set.
namespace rireriredor::forms {

bool SetCheckState(FormModel& model, const FormField& field, bool on);
bool SelectFieldOptions(FormModel& model, const FormField& field, const std::vector<int32_t>& options);  // none clears
bool SetFieldText(FormModel& model, const FormField& field, const std::u16string& text);
// Sets a value of any field type from a text in the form that FieldValueText gives.
bool ApplyFieldValue(FormModel& model, const FormField& field, const std::u16string& text);
int32_t ResetFormFields(FormModel& model);  // how many fields have their default now

}  // namespace rireriredor::forms
