#pragma once

#include <string>

namespace rireriredor::tools {

// Whether the user has said that the file at this path is always to be trusted.
bool IsTrustedDocument(const std::u16string& path);
// Whether the attachments of the active document may be opened; asks unless the user has said so before.
bool ConfirmDocumentTrust();

}  // namespace rireriredor::tools
