#pragma once

#include "app/export/office/office_package.h"
#include "app/export/office/page_pictures.h"

namespace rireriredor::exports {

constexpr double kLeastPaper = 7.2, kMostPaper = 1584;  // points a side: Word opens no other

// A picture of every page that can be drawn, and no text.
ExportResult WriteDocx(tavro::Handle document, const std::u16string& path, const PageProgress& goOn = {});

// A paragraph for each line, on US Letter.
ExportResult WriteTextDocx(const std::vector<std::u16string>& lines, const std::u16string& path);

}  // namespace rireriredor::exports
