#include "engine/api/save.h"

#include <limits>

#include "engine/document/api/api_frame.h"
#include "engine/document/output.h"
#include "engine/writer/save_path.h"
#include "platform/base/text.h"

namespace tavro {

int32_t pdfCloseFile(Handle document) {
    return ChangeDocument(document, [](TTavroPdfDoc& doc) { return CloseFile(doc); });
}

int32_t pdfCloseFileEx(Handle document, const char* openPassword, const char* ownerPassword, uint32_t strength,
                       int32_t deniedPermissions) {
    constexpr uint32_t kStrengths = 6, kUsualStrength = 3;
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        if (RefuseOpenPage(doc, "CloseFileEx")) return false;
        const std::string user = ByteArgument(openPassword), owner = ByteArgument(ownerPassword);
        const bool isProtected = !user.empty() || !owner.empty() || deniedPermissions != 0;
        const uint32_t known = strength < kStrengths ? strength : kUsualStrength;
        if (isProtected &&
            !SetEncryption(doc, static_cast<int32_t>(known), user, owner, static_cast<uint32_t>(deniedPermissions))) {
            doc.messages.ReportMessage(1, 0, "CloseFileEx: This document cannot be encrypted");
            return false;
        }
        return CloseFile(doc);
    });
}

const void* pdfSaveToMemory(Handle document, uint32_t* length) {
    if (!length) return nullptr;
    *length = 0;
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) -> const void* {
        const std::string* bytes = SaveToMemoryAndClose(doc);
        if (!bytes || bytes->size() > std::numeric_limits<uint32_t>::max()) return nullptr;
        *length = static_cast<uint32_t>(bytes->size());
        return bytes->data();
    });
}

int32_t pdfDecryptPDF(Handle document, const char16_t* path, int32_t, const char* password) {
    if (!path) return 0;
    return ChangeDocument(
        document, [&](TTavroPdfDoc& doc) { return DecryptPDF(doc, base::EncodeUtf8(path), ByteArgument(password)); });
}

}  // namespace tavro
