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

bool HasPendingProtection() {
    return pending->encryption || pending->signature || !pending->timeStampServer.empty();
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
