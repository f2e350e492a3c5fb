#pragma once

#include <string>
#include <vector>

#include "platform/crypto/digital_id.h"

// The user's certificates, in private folders among the settings. What fails says why in `error`.
namespace crypto {

enum class Store {
    Personal,  // "MY": PKCS #12 files, each under its own password, with the public certificate beside it
    Root       // "ROOT": the system's bundle, and what the user has added
};

struct StoredCertificate {
    Certificate certificate;
    std::string path;     // empty for one of the system
    std::string keyPath;  // the PKCS #12 file of a personal one
};

// The user's own come first; each kind is in the order of its names.
std::vector<StoredCertificate> ListCertificates(Store store);
std::vector<Certificate> TrustedCertificates();

bool AddTrustedCertificate(const Certificate& certificate, std::string& error);
// Refuses an empty password, under which the key would lie in the clear.
bool AddDigitalId(const DigitalId& id, const std::string& password, std::string& error);
bool RemoveCertificate(const StoredCertificate& stored, std::string& error);

}  // namespace crypto
