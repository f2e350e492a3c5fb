#pragma once

#include <string>

#include "app/export/office/office_package.h"
#include "app/export/targets/outside_targets.h"
#include "app/export/targets/word_pages.h"

namespace rireriredor::exports {

// Whether LibreOffice is here, with what it takes to read PDF files and write Word's.
bool IsOfficeInstalled();

// Has LibreOffice convert a PDF file, within TR_OFFICE_WORD_TIMEOUT_MS or ten minutes: page by page, each line of text
// at its place. It cannot read a file that takes a password to open.
ExportResult ConvertWithOffice(const std::u16string& source, const std::u16string& target, WordFormat format,
                               const KeepWaiting& keepWaiting = {});

}  // namespace rireriredor::exports
