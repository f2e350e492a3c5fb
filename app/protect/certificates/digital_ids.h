#pragma once

#include <optional>
#include <string>
#include <vector>

#include "app/protect/pending_protection.h"
#include "app/shell/dialogs/pickers.h"
#include "platform/crypto/certificate_store.h"

// Certificates with their private keys, in PKCS #12 files.
namespace rireriredor::protect {

inline constexpr char16_t kDigitalIdsTitle[] = u"Digital IDs";

FileRequest Pkcs12FileRequest();
std::u16string CertDisplayName(const crypto::Certificate& certificate);  // never empty

std::u16string DateText(int64_t time);  // "2026-01-31"

// The IDs of a file that can sign, first the one to do it with. When there is none, `error` says why.
std::vector<crypto::DigitalId> ReadPkcs12File(const std::u16string& path, const std::string& password,
                                              std::u16string& error);
SignatureSettings SettingsFor(const crypto::DigitalId& id, const std::u16string& path, const std::string& password);

// The following functions ask for the password, and say what goes wrong.
std::optional<SignatureSettings> UnlockStoredId(const crypto::StoredCertificate& stored);
std::optional<crypto::Certificate> AddDigitalIdsFromFile();  // answers with the one to sign with

}  // namespace rireriredor::protect
