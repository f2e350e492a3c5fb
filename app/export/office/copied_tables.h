#pragma once

#include "app/shell/services/export.h"
#include "engine/api/handles.h"

namespace rireriredor::exports {

// The lines of tables get the cells that the export to a spreadsheet gives them; the others stay as they are. Lines end
// with "\r\n"; a tab in some of them tells where a table is.
TextWithTables ArrangeCopiedTables(tavro::Handle document, const std::u16string& text,
                                   const std::vector<SelectionRect>& lines);

}  // namespace rireriredor::exports
