#pragma once

#include "app/export/office/cell_numbers.h"
#include "app/export/office/office_package.h"
#include "app/export/office/page_layout.h"
#include "app/export/office/page_pictures.h"
#include "engine/api/handles.h"

// Spreadsheets with a sheet for each page. Cells are texts and numbers.
namespace rireriredor::exports {

std::string PageSheetName(int32_t page);

// A sheet with a picture ends with a note and refers to its drawing as "rId1".
std::string BuildXlsxWorksheetXml(const PageTextLayout& layout, const NumberReader& numbers, bool hasPicture,
                                  NumberFormats& formats);
std::string BuildXmlssWorksheetXml(const PageTextLayout& layout, const NumberReader& numbers,
                                   const std::u16string& sheetName, NumberFormats& formats);

// Writes a sheet for each page. Below its text it has a picture of the page, if there is more on that than text.
ExportResult WriteXlsx(tavro::Handle document, const std::u16string& path, const PageProgress& goOn = {});
ExportResult WriteXmlSpreadsheet2003(tavro::Handle document, const std::u16string& path, const PageProgress& goOn = {});

}  // namespace rireriredor::exports
