#pragma once

#include <cstdint>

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

}  // namespace tavro
