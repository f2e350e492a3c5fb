#pragma once

#include <cstdint>
#include <string>
#include <vector>

// A file's protection in words.
namespace rireriredor::protect {

std::u16string EncryptionMethodName(int32_t keyStrength);
std::u16string PermissionSummary(int32_t deniedPermissions);  // one line

struct SecurityProperty {
    std::u16string name, value;
};
// The protection of a file on disk. A file that cannot be opened reads as unprotected and unsigned.
std::vector<SecurityProperty> SecurityPropertiesOfFile(const std::u16string& path, const std::string& password);

}  // namespace rireriredor::protect
