#pragma once

#include <string>

#include "app/shell/services/forms.h"

// The commands that move the values of the active document's form into files and out of them.
namespace rireriredor::forms {

void ExportFormDataToFile();
void ExportFormDataByMail();
void ImportFormDataCommand();
ImportedFormData ImportFormDataFdf(const std::u16string& path);

void AppendFormToSheet();
void CombineFormsToSheet();

}  // namespace rireriredor::forms
