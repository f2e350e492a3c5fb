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

// A cell as a sheet holds it. What a spreadsheet would run has an apostrophe in front.
std::string CsvCell(std::u16string_view text, char separator = ',');
std::string CsvRow(const std::vector<std::u16string>& cells, char separator);
std::string CsvHeaderRow(const FormModel& columns);
// A row with what `values` has for the columns' names: another file of the same form, or the form itself.
std::string CsvValueRow(const FormModel& columns, const FormModel& values);

// The first record of each name that is written.
std::vector<const FormField*> WrittenFields(const FormModel& model);
bool IsAmount(const FormField& field);  // which a sheet writes in its own way; a text stays as it was typed
std::u16string CellText(const FormModel& model, const FormField& field, char16_t decimalSign);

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
