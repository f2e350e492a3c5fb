#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/crypto/certificate.h"

struct evp_pkey_st;

// PKCS #12 files (RFC 7292). Passwords are UTF-8.
namespace crypto {

struct DigitalId {
    Certificate certificate;  // the one that the key belongs to; the first one in a file without a key
    std::vector<Certificate> others;
    std::shared_ptr<evp_pkey_st> key;  // null when the file has none
};

bool PFXIsPFXBlob(std::string_view bytes);
// Whether a file wants its password hashed more often than any does that people use, which would take minutes or days.
bool PFXIsTooSlow(std::string_view bytes);
// All IDs of a file, first the one to sign with. A backup has those of last year, too. None for a wrong password, for a
// file without a certificate and for one that is too slow.
std::vector<DigitalId> ReadDigitalIds(std::string_view bytes, const std::string& password);
std::optional<DigitalId> PFXImportCertStore(std::string_view bytes, const std::string& password);  // the first of them
// A file in which all is encrypted with AES; empty on failure.
std::string PFXExportCertStoreEx(const DigitalId& id, const std::string& password);

}  // namespace crypto
