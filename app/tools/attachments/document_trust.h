#pragma once

#include <functional>
#include <string>

namespace rireriredor::tools {

// Whether the user has said that this file is always to be trusted. Another one in its place is not, nor is one that
// has changed since.
bool IsTrustedDocument(const std::u16string& path);
// Whether the attachments of the active document may be opened; asks unless the user has said so before.
bool ConfirmDocumentTrust();
// The service TrustBeyondSave of services/tools.h.
std::function<void(const std::u16string& path)> TrustBeyondSave();

}  // namespace rireriredor::tools
