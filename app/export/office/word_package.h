#pragma once

#include "app/export/office/office_package.h"

namespace rireriredor::exports {

// A picture of every page that can be drawn, and no text.
ExportResult WriteDocx(tavro::Handle document, const std::u16string& path);

// A paragraph for each line, on US Letter.
ExportResult WriteTextDocx(const std::vector<std::u16string>& lines, const std::u16string& path);

}  // namespace rireriredor::exports
