#pragma once

#include "app/export/office/office_package.h"
#include "app/export/targets/outside_targets.h"

namespace rireriredor::exports {

// Has the word processor convert a PDF file. It is stopped after ten minutes, or after TR_OFFICE_WORD_TIMEOUT_MS. A
// file at `target` is replaced only by a complete result.
ExportResult ExportViaWord(const std::u16string& pdfPath, const std::u16string& target, bool word97,
                           const KeepWaiting& keepWaiting = {});

}  // namespace rireriredor::exports
