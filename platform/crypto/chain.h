#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "platform/crypto/signed_message.h"

namespace crypto {

// What is wrong with the way from a certificate to a trusted one.
enum ChainProblem : uint32_t {
    CERT_TRUST_IS_NOT_TIME_VALID = 0x1,
    CERT_TRUST_IS_REVOKED = 0x4,
    CERT_TRUST_IS_NOT_SIGNATURE_VALID = 0x8,
    CERT_TRUST_IS_NOT_VALID_FOR_USAGE = 0x10,
    CERT_TRUST_IS_UNTRUSTED_ROOT = 0x20,
    CERT_TRUST_REVOCATION_STATUS_UNKNOWN = 0x40,
    CERT_TRUST_INVALID_CONSTRAINTS = 0x400,  // an issuer may not issue it, or anything else
    CERT_TRUST_IS_PARTIAL_CHAIN = 0x10000,
    CERT_TRUST_HAS_WEAK_SIGNATURE = 0x100000,  // a link or a key that others can make as well
    CERT_TRUST_IS_EXPLICIT_DISTRUST = 0x4000000
};

// RFC 5280, 6, at the given time or now; answers a set of ChainProblem. Issuers and revocation lists are taken from the
// message: nothing is fetched.
uint32_t CertGetCertificateChain(const Certificate& certificate, const SignedMessage& message,
                                 std::optional<int64_t> time, std::span<const Certificate> trusted);

}  // namespace crypto
