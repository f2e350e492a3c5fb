/*
 * Reads and writes PKCS #12 files. ReadDigitalIds decodes the bytes, refuses files that demand too
 * many hashing rounds, and only then tries the password, since every step that uses it pays for
 * those rounds. Unlock lets OpenSSL find one key with its certificate; AllIn then searches the
 * file for further keys, pairs them with certificates and sorts the IDs. PFXExportCertStoreEx goes
 * the other way.
 */
#include "platform/crypto/digital_id.h"

#include <openssl/pkcs12.h>
#include <openssl/provider.h>

#include <tuple>

#include "platform/crypto/openssl_support.h"
#include "platform/crypto/signed_message.h"

namespace crypto {
namespace {

using Pkcs12 = Owned<PKCS12, PKCS12_free>;

// Parses only the outer structure, which needs no password. Null when the bytes are no PKCS #12
// file.
Pkcs12 Decode(std::string_view bytes) {
    return Pkcs12(d2i_PKCS12_bio(BioOf(bytes).get(), nullptr));
}

constexpr uint64_t kMostRounds = 5'000'000;  // some seconds

// A missing number is 0, an unreadable one counts as too many. The cap of 5,000,001 keeps the
// products and sums below within 64 bits, whatever the file claims.
uint64_t Number(const ASN1_INTEGER* value) {
    uint64_t number = 0;
    return !value || ASN1_INTEGER_get_uint64(&number, value) ? std::min(number, kMostRounds + 1) : kMostRounds + 1;
}

template <class T, auto Free>
Owned<T, Free> Parameters(const X509_ALGOR* algorithm, const ASN1_ITEM* type) {
    return Owned<T, Free>(static_cast<T*>(ASN1_TYPE_unpack_sequence(type, algorithm->parameter)));
}

// How often a key is hashed before it decrypts anything.
uint64_t RoundsOf(const X509_ALGOR* algorithm) {
    if (!algorithm) return 0;
    const int kind = OBJ_obj2nid(algorithm->algorithm);
    // PBES2 names a key derivation and a cipher. Only the derivation costs rounds, so the count
    // goes on with it.
    if (kind == NID_pbes2) {
        const auto both = Parameters<PBE2PARAM, PBE2PARAM_free>(algorithm, ASN1_ITEM_rptr(PBE2PARAM));
        return both ? RoundsOf(both->keyfunc) : 0;
    }
    if (kind == NID_id_pbkdf2) {
        const auto hashing = Parameters<PBKDF2PARAM, PBKDF2PARAM_free>(algorithm, ASN1_ITEM_rptr(PBKDF2PARAM));
        return hashing ? Number(hashing->iter) : 0;
    }
    if (kind == NID_id_scrypt) {
        const auto cost = Parameters<SCRYPT_PARAMS, SCRYPT_PARAMS_free>(algorithm, ASN1_ITEM_rptr(SCRYPT_PARAMS));
        if (!cost) return 0;
        // The cost of scrypt grows with the product of its three parameters. With 8, 1 and 16,384
        // it is 131,072, which passes; with 1,048,576 as the last it is 8,388,608, which is
        // refused.
        const uint64_t blocks = Number(cost->blockSize) * Number(cost->parallelizationParameter);
        return std::min(blocks, kMostRounds + 1) * Number(cost->costParameter);
    }
    // The remaining password schemes are read as a salt with an iteration count.
    const auto old = Parameters<PBEPARAM, PBEPARAM_free>(algorithm, ASN1_ITEM_rptr(PBEPARAM));
    return old ? Number(old->iter) : 0;
}

void FreeBags(STACK_OF(PKCS12_SAFEBAG) * bags) {
    sk_PKCS12_SAFEBAG_pop_free(bags, PKCS12_SAFEBAG_free);
}
void FreeSafes(STACK_OF(PKCS7) * safes) {
    sk_PKCS7_pop_free(safes, PKCS7_free);
}

uint64_t RoundsOf(const STACK_OF(PKCS12_SAFEBAG) * bags) {
    uint64_t rounds = 0;
    for (int i = 0; i < sk_PKCS12_SAFEBAG_num(bags); ++i) {
        const PKCS12_SAFEBAG* bag = sk_PKCS12_SAFEBAG_value(bags, i);
        const int kind = PKCS12_SAFEBAG_get_nid(bag);
        // Bags may hold further bags, so these are counted in the same way.
        if (kind == NID_safeContentsBag) rounds += RoundsOf(PKCS12_SAFEBAG_get0_safes(bag));
        // Only a key that is encrypted by itself adds rounds of its own; plain keys and
        // certificates add none.
        if (kind != NID_pkcs8ShroudedKeyBag) continue;
        const X509_ALGOR* algorithm = nullptr;
        X509_SIG_get0(PKCS12_SAFEBAG_get0_pkcs8(bag), &algorithm, nullptr);
        rounds += RoundsOf(algorithm);
    }
    return rounds;
}

bool IsTooSlow(const PKCS12& file) {
    const ASN1_INTEGER* sealing = nullptr;
    PKCS12_get0_mac(nullptr, nullptr, nullptr, &sealing, &file);
    // The rounds of the seal over the whole file come first; a file without one starts at 0.
    uint64_t rounds = Number(sealing);
    const Owned<STACK_OF(PKCS7), FreeSafes> safes(PKCS12_unpack_authsafes(&file));
    for (int i = 0; i < sk_PKCS7_num(safes.get()); ++i) {
        PKCS7* safe = sk_PKCS7_value(safes.get(), i);
        if (PKCS7_type_is_encrypted(safe)) {
            rounds += RoundsOf(safe->d.encrypted->enc_data->algorithm);
        } else if (PKCS7_type_is_data(safe)) {
            rounds += RoundsOf(Owned<STACK_OF(PKCS12_SAFEBAG), FreeBags>(PKCS12_unpack_p7data(safe)).get());
        }
    }
    return rounds > kMostRounds;
}

std::optional<DigitalId> Unlock(PKCS12& file, const std::string& password) {
    EVP_PKEY* key = nullptr;
    X509* own = nullptr;
    STACK_OF(X509)* rest = nullptr;
    const bool isRead = PKCS12_parse(&file, password.c_str(), &key, &own, &rest);
    // Key and certificates get their owners before any return, so every way out frees them. A file
    // without a key gives a pointer that tests as null.
    std::shared_ptr<EVP_PKEY> ownedKey(key, EVP_PKEY_free);
    std::vector<Certificate> others = AdoptList(rest);
    if (own) return DigitalId{Certificate(own), std::move(others), std::move(ownedKey)};
    // Without a certificate that matches a key, the first of the others stands for the file, and
    // the ID has no key.
    if (!isRead || others.empty()) return std::nullopt;
    return DigitalId{others.front(), {others.begin() + 1, others.end()}, nullptr};
}

using Keys = std::vector<std::shared_ptr<EVP_PKEY>>;

// An empty password may also be none at all.
Owned<PKCS8_PRIV_KEY_INFO, PKCS8_PRIV_KEY_INFO_free> Decrypted(const PKCS12_SAFEBAG* bag, const std::string& password) {
    PKCS8_PRIV_KEY_INFO* key = PKCS12_decrypt_skey(bag, password.c_str(), static_cast<int>(password.size()));
    if (!key && password.empty()) key = PKCS12_decrypt_skey(bag, nullptr, 0);
    return Owned<PKCS8_PRIV_KEY_INFO, PKCS8_PRIV_KEY_INFO_free>(key);
}

void AddKeys(const STACK_OF(PKCS12_SAFEBAG) * bags, const std::string& password, Keys& keys) {
    for (int i = 0; i < sk_PKCS12_SAFEBAG_num(bags); ++i) {
        const PKCS12_SAFEBAG* bag = sk_PKCS12_SAFEBAG_value(bags, i);
        const int kind = PKCS12_SAFEBAG_get_nid(bag);
        if (kind == NID_safeContentsBag) AddKeys(PKCS12_SAFEBAG_get0_safes(bag), password, keys);
        EVP_PKEY* key = nullptr;
        if (kind == NID_keyBag) key = EVP_PKCS82PKEY(PKCS12_SAFEBAG_get0_p8inf(bag));
        if (kind == NID_pkcs8ShroudedKeyBag) {
            const auto decrypted = Decrypted(bag, password);
            // A key that cannot be decrypted is passed over, so that the others are still found.
            if (decrypted) key = EVP_PKCS82PKEY(decrypted.get());
        }
        if (key) keys.emplace_back(key, EVP_PKEY_free);
    }
}

Keys KeysIn(const PKCS12& file, const std::string& password) {
    Keys keys;
    const Owned<STACK_OF(PKCS7), FreeSafes> safes(PKCS12_unpack_authsafes(&file));
    for (int i = 0; i < sk_PKCS7_num(safes.get()); ++i) {
        PKCS7* safe = sk_PKCS7_value(safes.get(), i);
        // Takes over the unpacked bags and frees them after the call; the keys do not depend on
        // them. Null bags add nothing.
        const auto read = [&](STACK_OF(PKCS12_SAFEBAG) * bags) {
            AddKeys(Owned<STACK_OF(PKCS12_SAFEBAG), FreeBags>(bags).get(), password, keys);
        };
        if (PKCS7_type_is_data(safe)) read(PKCS12_unpack_p7data(safe));
        if (PKCS7_type_is_encrypted(safe))
            read(PKCS12_unpack_p7encdata(safe, password.c_str(), static_cast<int>(password.size())));
    }
    return keys;
}

// The first one is the one to sign with: issued for that, valid now, and for the longest time.
auto Rank(const DigitalId& id) {
    const int64_t now = std::time(nullptr);
    // Tuples compare from left to right and false comes before true, so each test counts only
    // where the earlier ones tie. The end is negated to put the latest first: -2000 sorts before
    // -1000.
    return std::tuple(!CanSign(id), !id.certificate.IsForSigning(),
                      now < id.certificate.NotBefore() || now > id.certificate.NotAfter(), -id.certificate.NotAfter());
}

// A key of last year, or one for encryption, may come first.
std::vector<DigitalId> AllIn(const PKCS12& file, const std::string& password, DigitalId first) {
    const Keys keys = first.key ? KeysIn(file, password) : Keys();
    // With fewer than two keys, Unlock has already found the only pair there can be.
    if (keys.size() < 2) return {std::move(first)};
    std::vector<Certificate> issuers = first.others, own;
    issuers.insert(issuers.begin(), first.certificate);
    std::vector<DigitalId> ids;
    for (const auto& key : keys) {
        // A certificate belongs to a key when their public parts agree. It leaves the list once
        // taken, so no two IDs share one entry; a key without a certificate is dropped.
        const auto certificate = std::ranges::find_if(
            issuers, [&](const Certificate& each) { return X509_check_private_key(each.Native(), key.get()) == 1; });
        if (certificate == issuers.end()) continue;
        ids.push_back({*certificate, {}, key});
        issuers.erase(certificate);
    }
    // Only after the loop is it known which certificates are left over. Two keys with three
    // certificates, one of them an issuer's, give two IDs that both carry that issuer.
    for (DigitalId& id : ids) id.others = issuers;
    // IDs of equal rank keep the order of their keys in the file.
    std::ranges::stable_sort(ids, {}, Rank);
    return ids;
}

}  // namespace

bool PFXIsPFXBlob(std::string_view bytes) {
    const ErrorScope errors;
    return Decode(bytes) != nullptr;
}

bool PFXIsTooSlow(std::string_view bytes) {
    const ErrorScope errors;
    const Pkcs12 file = Decode(bytes);
    return file && IsTooSlow(*file);
}

std::vector<DigitalId> ReadDigitalIds(std::string_view bytes, const std::string& password) {
    // Declared first and so destroyed last, it also clears the errors left by the steps below,
    // such as a failed first attempt.
    const ErrorScope errors;
    const Pkcs12 file = Decode(bytes);
    // This has to come before Unlock, which would already run all the rounds.
    if (!file || IsTooSlow(*file)) return {};
    if (std::optional<DigitalId> id = Unlock(*file, password)) return AllIn(*file, password, std::move(*id));
    // Many files in use hold their certificates under RC2, which OpenSSL knows only on request.
    const Owned<OSSL_PROVIDER, OSSL_PROVIDER_unload> oldCiphers(OSSL_PROVIDER_try_load(nullptr, "legacy", 1));
    // The provider stays loaded until the function returns, because AllIn decrypts the file again
    // and needs the old ciphers too. Where it is not installed, the result is empty.
    std::optional<DigitalId> id = oldCiphers ? Unlock(*file, password) : std::nullopt;
    return id ? AllIn(*file, password, std::move(*id)) : std::vector<DigitalId>();
}

std::optional<DigitalId> PFXImportCertStore(std::string_view bytes, const std::string& password) {
    const std::vector<DigitalId> ids = ReadDigitalIds(bytes, password);
    return ids.empty() ? std::nullopt : std::optional(ids.front());
}

std::string PFXExportCertStoreEx(const DigitalId& id, const std::string& password) {
    // Applied to the key, to the certificates and to the seal. IsTooSlow thus counts 600,000 for
    // such a file, far below kMostRounds.
    constexpr int kRounds = 200000;  // against guessing
    const ErrorScope errors;
    const Pkcs12 file(PKCS12_create(password.c_str(), nullptr, id.key.get(), id.certificate.Native(),
                                    BorrowedList(id.others).get(), NID_aes_256_cbc, NID_aes_256_cbc, kRounds, kRounds,
                                    0));
    return Encoded(file.get(), i2d_PKCS12);
}

}  // namespace crypto
