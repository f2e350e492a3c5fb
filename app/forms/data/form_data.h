#pragma once

#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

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
bool IsSheetOfText(std::string_view file);  // and no workbook of a spreadsheet program, nor any other document
// A sheet with one row more, in the sheet's own order, with its own separator and its own way to write decimals. A
// heading that it lacks is added.
std::string SheetWithRow(std::string sheet, const FormModel& values, std::u16string_view fileName);

// A row for each of several forms, headed by their files' names, and a column for each name that one of them has.
class CombinedSheet {
  public:
    std::vector<std::u16string> Add(std::u16string_view fileName,
                                    const FormModel& form);  // the columns that came with it
    std::string Text() const;

  private:
    struct Column {
        std::u16string name;
        std::u16string cellWithout;  // of forms that don't have it
    };
    std::vector<Column> columns_;
    std::unordered_set<std::u16string> names_;
    std::vector<std::vector<std::u16string>> rows_;
};

}  // namespace rireriredor::forms
