#pragma once

#include "app/export/office/office_package.h"

// Exports that go through a printer.
namespace rireriredor::exports {

// Prints every page on paper of the page's own size.
ExportResult ExportToXps(tavro::Handle document, const std::u16string& jobName, const std::u16string& path);

ExportResult PrintToOneNote(tavro::Handle document, const std::u16string& printer, const std::u16string& jobName);

}  // namespace rireriredor::exports
