#include "engine/document/output.h"

#include "engine/cos/security.h"
#include "engine/document/pages/pages.h"
#include "engine/document/records/conformance_records.h"
#include "engine/document/records/output_records.h"

namespace tavro {

bool SetOutputFile(TTavroPdfDoc& doc, const std::string& path) {
    if (!doc.isOpen) return CreateNewPDF(doc, path);
    doc.output->path = path;
    doc.output->buffer.clear();
    return true;
}

bool SetEncryption(TTavroPdfDoc& doc, int32_t strength, const std::string& userPassword,
                   const std::string& ownerPassword, uint32_t deniedPermissions) {
    if (doc.conformance->ConformanceLevel >= 0 || strength < 0 || strength > 5) return false;
    doc.output->encryption = {true, strength, userPassword, ownerPassword,
                              MakePermissionsP(static_cast<int32_t>(deniedPermissions))};
    return true;
}

}  // namespace tavro
