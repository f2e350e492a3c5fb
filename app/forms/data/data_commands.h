#pragma once

#include <string>

// The commands that move the values of the active document's form into files and out of them.
namespace rireriredor::forms {

void ExportFormDataToFile();
void ExportFormDataByMail();
void ImportFormDataCommand();
bool ImportFormDataFdf(const std::u16string& path);  // one step of undo; says nothing when it fails

void AppendFormToSheet();
void CombineFormsToSheet();

}  // namespace rireriredor::forms
