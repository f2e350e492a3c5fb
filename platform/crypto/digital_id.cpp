#include "platform/crypto/digital_id.h"

#include <openssl/pkcs12.h>
#include <openssl/provider.h>

#include "platform/crypto/openssl_support.h"

namespace crypto {
namespace {

using Pkcs12 = Owned<PKCS12, PKCS12_free>;

Pkcs12 Decode(std::string_view bytes) {
    return Pkcs12(d2i_PKCS12_bio(BioOf(bytes).get(), nullptr));
}

std::optional<DigitalId> Unlock(PKCS12& file, const std::string& password) {
    EVP_PKEY* key = nullptr;
    X509* own = nullptr;
    STACK_OF(X509)* rest = nullptr;
    const bool isRead = PKCS12_parse(&file, password.c_str(), &key, &own, &rest);
    std::shared_ptr<EVP_PKEY> ownedKey(key, EVP_PKEY_free);
    std::vector<Certificate> others = AdoptList(rest);
    if (own) return DigitalId{Certificate(own), std::move(others), std::move(ownedKey)};
    if (!isRead || others.empty()) return std::nullopt;
    return DigitalId{others.front(), {others.begin() + 1, others.end()}, nullptr};
}

}  // namespace

bool PFXIsPFXBlob(std::string_view bytes) {
    const ErrorScope errors;
    return Decode(bytes) != nullptr;
}

std::optional<DigitalId> PFXImportCertStore(std::string_view bytes, const std::string& password) {
    const ErrorScope errors;
    const Pkcs12 file = Decode(bytes);
    if (!file) return std::nullopt;
    if (std::optional<DigitalId> id = Unlock(*file, password)) return id;
    // Many files in use hold their certificates under RC2, which OpenSSL knows only on request.
    const Owned<OSSL_PROVIDER, OSSL_PROVIDER_unload> oldCiphers(OSSL_PROVIDER_try_load(nullptr, "legacy", 1));
    return oldCiphers ? Unlock(*file, password) : std::nullopt;
}

std::string PFXExportCertStoreEx(const DigitalId& id, const std::string& password) {
    constexpr int kRounds = 200000;  // against guessing
    const ErrorScope errors;
    const Pkcs12 file(PKCS12_create(password.c_str(), nullptr, id.key.get(), id.certificate.Native(),
                                    BorrowedList(id.others).get(), NID_aes_256_cbc, NID_aes_256_cbc, kRounds, kRounds,
                                    0));
    return Encoded(file.get(), i2d_PKCS12);
}

}  // namespace crypto
