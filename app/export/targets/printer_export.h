#pragma once

#include "app/export/office/office_package.h"
#include "app/export/office/page_pictures.h"

// Exports that go through a printer. They run on the thread of the windows.
namespace rireriredor::exports {

// Prints every page on paper of the page's own size.
ExportResult ExportToXps(tavro::Handle document, const std::u16string& jobName, const std::u16string& path,
                         const PageProgress& goOn = {});

ExportResult PrintToOneNote(tavro::Handle document, const std::u16string& printer, const std::u16string& jobName,
                            const PageProgress& goOn = {});

}  // namespace rireriredor::exports
