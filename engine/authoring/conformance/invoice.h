#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/authoring/conformance/xmp.h"

namespace tavro {

// A PDF/A-3 file that carries an electronic invoice as an attachment.
struct InvoiceProfile {
    std::string_view conformanceLevel, fileName;
    XmpSchema schema;
};
const InvoiceProfile* GetInvoiceProfile(int32_t level);  // null for a level that is no invoice's

// The identification of the file, the description of the invoice, and the extension schema that declares it.
std::string BuildInvoiceBlocks(const InvoiceProfile& profile, std::string_view letter);

}  // namespace tavro
