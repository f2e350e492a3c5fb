#pragma once

#include <string>
#include <string_view>

#include "app/forms/model/form_model.h"

// A form's values as the bytes of a file, one for each name. Push buttons, signatures and passwords are left out.
namespace rireriredor::forms {

// `href` names the form's own file; it may be empty.
std::string WriteFormsXfdf(const FormModel& model, std::u16string_view href);
std::string WriteFormsFdf(const FormModel& model, std::u16string_view href);

std::string CsvCell(std::u16string_view text, char separator = ',');
std::string CsvHeaderRow(const FormModel& columns);
// What `values` has for the columns' names: another file of the same form, or the form itself.
std::string CsvValueRow(const FormModel& columns, const FormModel& values);
bool IsSheetOfText(std::string_view file);  // and no workbook of a spreadsheet program
// A sheet with one row more, in the sheet's own order, with its own separator and its own way to write decimals. A
// heading that it lacks is added.
std::string SheetWithRow(std::string sheet, const FormModel& values, std::u16string_view fileName);

}  // namespace rireriredor::forms
