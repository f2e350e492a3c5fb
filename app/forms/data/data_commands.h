#pragma once

#include <string_view>

#include "app/shell/services/forms.h"

// The commands that move the values of the active document's form into files and out of them.
namespace rireriredor::forms {

void ExportFormDataToFile();
void ExportFormDataByMail();
void ImportFormDataCommand();
ImportedFormData ImportFormDataFdf(std::string_view file);

void AppendFormToSheet();
void CombineFormsToSheet();

}  // namespace rireriredor::forms
