#pragma once

#include <optional>

#include "app/protect/signing/placed_fields.h"

namespace rireriredor::protect {

// With the page and the box of a field that is to be placed, or for an invisible signature.
void SignDocumentCommand(std::optional<SignaturePlacement> placement);
void TimeStampDocumentCommand();

}  // namespace rireriredor::protect
