#pragma once

#include <optional>
#include <string>

#include "app/protect/pending_protection.h"
#include "app/shell/dialogs/pickers.h"
#include "platform/crypto/certificate_store.h"

// Certificates with their private keys, in PKCS #12 files.
namespace rireriredor::protect {

inline constexpr char16_t kDigitalIdsTitle[] = u"Digital IDs";

FileRequest Pkcs12FileRequest();
std::u16string CertDisplayName(const crypto::Certificate& certificate);  // never empty

std::u16string DateText(int64_t time);  // "2026-01-31"

// Returns nothing, and gives the reason, unless the file holds an ID that can sign.
std::optional<crypto::DigitalId> ReadPkcs12File(const std::u16string& path, const std::string& password,
                                                std::u16string& error);
SignatureSettings SettingsFor(const crypto::DigitalId& id, const std::u16string& path, const std::string& password);

// These two ask for the password, and say what goes wrong.
std::optional<SignatureSettings> UnlockStoredId(const crypto::StoredCertificate& stored);
void AddDigitalIdFromFile();

}  // namespace rireriredor::protect
