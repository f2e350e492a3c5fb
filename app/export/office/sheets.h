#pragma once

#include "app/export/office/office_package.h"
#include "app/export/office/page_layout.h"

// Spreadsheets with a sheet for each page. Every cell is text.
namespace rireriredor::exports {

std::string PageSheetName(int32_t page);

// A sheet with a picture ends with a note and refers to its drawing as "rId1".
std::string BuildXlsxWorksheetXml(const PageTextLayout& layout, bool hasPicture);
std::string BuildXmlssWorksheetXml(const PageTextLayout& layout, const std::u16string& sheetName);

// Below its text each sheet has a picture of the page, unless that cannot be drawn.
ExportResult WriteXlsx(tavro::Handle document, const std::u16string& path);
ExportResult WriteXmlSpreadsheet2003(tavro::Handle document, const std::u16string& path);

}  // namespace rireriredor::exports
