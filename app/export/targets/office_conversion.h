#pragma once

#include <string>

#include "app/export/office/office_package.h"
#include "app/export/targets/outside_targets.h"

namespace rireriredor::exports {

// Whether LibreOffice is here, with what it takes to write Word's files.
bool IsOfficeInstalled();

// Has LibreOffice write a .docx file in the format of Word 97-2003, within TR_OFFICE_WORD_TIMEOUT_MS or ten minutes.
ExportResult ConvertToOldWord(const std::string& document, const std::u16string& target,
                              const KeepWaiting& keepWaiting = {});

}  // namespace rireriredor::exports
