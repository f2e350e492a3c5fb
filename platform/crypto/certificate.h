#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

struct x509_st;

namespace crypto {

// An X.509 certificate (RFC 5280). Copies share it. Texts are UTF-8, times are seconds since 1970.
class Certificate {
  public:
    explicit Certificate(x509_st* owned);

    // The common name, else the unit, the organisation or the mail address; empty without any of them.
    std::string DisplayName() const;
    std::string IssuerDisplayName() const;
    std::string Subject() const;  // "CN=Ann, O=Example"
    std::string Issuer() const;
    std::string SerialNumber() const;  // hexadecimal
    int64_t NotBefore() const;
    int64_t NotAfter() const;
    // Whether the certificate was issued to sign documents, as far as it says what for. One for servers alone vouches
    // for the name of a computer.
    bool IsForSigning() const;
    std::string KeyDescription() const;  // "RSA, 2048 bits"
    std::string Fingerprint() const;     // SHA-256, hexadecimal
    std::string Der() const;

    x509_st* Native() const { return native_.get(); }

  private:
    std::shared_ptr<x509_st> native_;
};

// The certificates of a file: any number in PEM, or one in DER.
std::vector<Certificate> ReadCertificates(std::string_view bytes);

}  // namespace crypto
