#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/forms/model/form_model.h"

// Sheets of text that other people and programs have written. Not a byte of them changes.
namespace rireriredor::forms {

bool IsSheetOfText(std::string_view file);  // and no workbook of a spreadsheet program, nor any other document

// The sheet with one row more, below its own headings. What it has no heading for gets one. The row is written as the
// others are: its letters, what stands between its cells, the sign before decimals. Nothing when the sheet has no such
// letters, or they aren't known.
struct GrownSheet {
    std::string text;
    std::vector<std::u16string> newHeadings = {};  // not those of an empty sheet
};
std::optional<GrownSheet> SheetWithRow(const std::string& sheet, const FormModel& form, std::u16string_view fileName);

}  // namespace rireriredor::forms
