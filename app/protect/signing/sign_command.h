#pragma once

#include <optional>

#include "app/protect/signing/placed_fields.h"

namespace rireriredor::protect {

// Signs the document, with the page and the box of a field that is to be placed, with a field that waits, or invisibly.
void SignDocumentCommand(std::optional<SignaturePlacement> placement, int32_t waitingField = 0);
void TimeStampDocumentCommand();

}  // namespace rireriredor::protect
