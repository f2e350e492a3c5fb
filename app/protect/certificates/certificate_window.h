#pragma once

#include <optional>

#include "platform/crypto/certificate_store.h"

// The window that lists the certificates of a store, shows them, adds and removes them.
namespace rireriredor::protect {

void ShowDigitalIds();
void ShowTrustedCertificates();
std::optional<crypto::StoredCertificate> ChooseDigitalId();
// Asks first; false when the certificate is not trusted now.
bool TrustCertificate(const crypto::Certificate& certificate);

}  // namespace rireriredor::protect
