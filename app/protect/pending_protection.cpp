#include "app/protect/pending_protection.h"

#include "app/shell/package.h"

namespace rireriredor::protect {
namespace {

PerDocument<PendingProtection> pending;
PerTab<ProtectionHistory> history;

}  // namespace

PendingProtection& ActiveProtection() {
    return *pending;
}

bool HasPendingProtection(int32_t tab) {
    const PendingProtection& asked = pending.At(tab);
    return asked.encryption || asked.signature || !asked.timeStampServer.empty();
}

ProtectionHistory& ActiveHistory() {
    return *history;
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
