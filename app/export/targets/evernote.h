#pragma once

#include "app/export/office/office_package.h"
#include "app/export/targets/outside_targets.h"

namespace rireriredor::exports {

// Has the client's command-line tool make a note with the PDF file attached.
ExportResult SendToEvernote(const std::u16string& pdfPath, const std::u16string& title,
                            const KeepWaiting& keepWaiting = {},
                            const OfficeTargetAvailability& targets = ProbeOfficeTargets());

}  // namespace rireriredor::exports
