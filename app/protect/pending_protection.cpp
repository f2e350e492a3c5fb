#include "app/protect/pending_protection.h"

#include "app/shell/documents/tabs/document_facts.h"
#include "app/shell/package.h"

namespace rireriredor::protect {
namespace {

PerDocument<PendingProtection> pending;
PerTab<ProtectionHistory> history;
PerDocument<AgreedLosses> losses;

}  // namespace

PendingProtection& ActiveProtection() {
    return *pending;
}

bool HasPendingProtection(int32_t tab) {
    const PendingProtection& asked = pending.At(tab);
    return asked.encryption || asked.signature || !asked.timeStampServer.empty();
}

std::optional<tavro::TProtection> NewProtectionOf(int32_t tab) {
    const std::optional<EncryptionSettings>& settings = pending.At(tab).encryption;
    return settings ? std::optional(ForEngine(*settings)) : std::nullopt;
}

tavro::TProtection ForEngine(const EncryptionSettings& settings) {
    return {settings.openPassword.c_str(), settings.permissionsPassword.c_str(),
            static_cast<uint32_t>(settings.keyStrength), settings.deniedPermissions};
}

ProtectionHistory& ActiveHistory() {
    return *history;
}

AgreedLosses& ActiveLosses() {
    return *losses;
}

std::string OpenPassword() {
    const DocumentFacts* facts = FindDocumentFacts(ActiveDocument());
    return facts ? facts->password : "";
}

bool IsFileEncrypted() {
    const DocumentFacts* facts = FindDocumentFacts(ActiveDocument());
    return facts && facts->encrypted;
}

}  // namespace rireriredor::protect
