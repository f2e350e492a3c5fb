#pragma once

#include <cstdint>

#include "engine/api/handles.h"

// The passwords and rights of protected files. Passwords are UTF-8; null is an empty one.
namespace tavro {

// The rights that a protected file can deny: the bits of /P (ISO 32000-2, table 22).
enum DeniedPermission : int32_t {
    kDenyPrinting = 0x4,
    kDenyChanging = 0x8,
    kDenyCopying = 0x10,
    kDenyCommenting = 0x20,
    kDenyFormFilling = 0x100,
    kDenyAccessibility = 0x200,
    kDenyAssembly = 0x400,
    kDenyFinePrinting = 0x800,
    // No right, but TProtection and TImportEncryption have it among them: /EncryptMetadata is false. With AES only.
    kMetadataInClear = 0x1000
};

// Names the output file and how it is protected, also without any password; strengths as for pdfCloseFileEx. Refused
// for an unknown one, and for a document that claims PDF/A.
int32_t pdfSetEncryptedOutput(Handle document, const char16_t* path, const char* openPassword,
                              const char* ownerPassword, uint32_t strength, int32_t deniedPermissions);

// Whether it is the permissions password of the file that the document was opened from.
int32_t pdfImportIsOwnerPassword(Handle document, const char* password);

}  // namespace tavro
