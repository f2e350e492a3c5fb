#pragma once

#include <string>
#include <vector>

#include "app/rendering/page_text.h"
#include "app/shell/services/service.h"

namespace rireriredor::exports {

struct TextWithTables {
    std::u16string text;  // with a tab between the columns, for empty cells too
    std::string html;     // tells a spreadsheet the numbers in whatever language it runs
};
// Arranges the tables in text of the active document that was selected, with one rectangle for each line. Empty without
// a table in it.
inline Service<TextWithTables(const std::u16string& text, const std::vector<SelectionRect>& lines)> ArrangeTables;

}  // namespace rireriredor::exports
