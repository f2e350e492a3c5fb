/*
 * Parses X.509 certificates with OpenSSL and presents their fields as text and numbers.
 * ReadCertificates wraps each parsed object in a Certificate, whose shared pointer frees it
 * together with the last copy. The accessors ask the native object again at each call and cache
 * nothing. Names pass through SimpleName or FullName, binary fields through Hex.
 */
#include "platform/crypto/certificate.h"

#include <openssl/pem.h>
#include <openssl/x509v3.h>

#include "platform/base/ciphers.h"
#include "platform/crypto/openssl_support.h"

namespace crypto {
namespace {

std::string Hex(std::string_view bytes) {
    std::string text;
    for (const char byte : bytes) {
        // The high half comes first, so the byte 0xA7 gives "A7". The mask also drops the sign
        // bits that a negative char brings along.
        for (const int shift : {4, 0}) text += "0123456789ABCDEF"[byte >> shift & 0xF];
    }
    return text;
}

std::string SimpleName(const X509_NAME* name) {
    for (const int kind : {NID_commonName, NID_organizationalUnitName, NID_organizationName, NID_pkcs9_emailAddress}) {
        // The search starts at -1, before the first entry. A kind that is missing gives index -1
        // again, for which OpenSSL answers a null entry.
        const X509_NAME_ENTRY* entry = X509_NAME_get_entry(name, X509_NAME_get_index_by_NID(name, kind, -1));
        unsigned char* bytes = nullptr;
        const int size = entry ? ASN1_STRING_to_UTF8(&bytes, X509_NAME_ENTRY_get_data(entry)) : 0;
        std::string text = size > 0 ? std::string(reinterpret_cast<char*>(bytes), static_cast<size_t>(size)) : "";
        OPENSSL_free(bytes);
        // A zero or a line break would hide the rest of the name from whoever reads it.
        std::ranges::replace_if(
            text, [](char c) { return static_cast<uint8_t>(c) < ' '; }, '?');
        if (!text.empty()) return text;
    }
    return {};
}

std::string FullName(const X509_NAME* name) {
    const Bio text(BIO_new(BIO_s_mem()));
    X509_NAME_print_ex(text.get(), name, 0, XN_FLAG_SEP_CPLUS_SPC | ASN1_STRFLGS_UTF8_CONVERT | ASN1_STRFLGS_ESC_CTRL);
    char* bytes = nullptr;
    // The bytes still belong to the memory BIO and have no closing zero, so they are copied by
    // their size before it goes.
    const long size = BIO_get_mem_data(text.get(), &bytes);
    return size > 0 ? std::string(bytes, static_cast<size_t>(size)) : "";
}

}  // namespace

Certificate::Certificate(X509* owned) : native_(owned, X509_free) {}

std::string Certificate::DisplayName() const {
    return SimpleName(X509_get_subject_name(Native()));
}
std::string Certificate::IssuerDisplayName() const {
    return SimpleName(X509_get_issuer_name(Native()));
}
std::string Certificate::Subject() const {
    return FullName(X509_get_subject_name(Native()));
}
std::string Certificate::Issuer() const {
    return FullName(X509_get_issuer_name(Native()));
}
std::string Certificate::SerialNumber() const {
    return Hex(BytesOf(X509_get0_serialNumber(Native())));
}
int64_t Certificate::NotBefore() const {
    // A time that cannot be read becomes 0; as the end of validity it makes the certificate look
    // expired.
    return SecondsOf(X509_get0_notBefore(Native())).value_or(0);
}
int64_t Certificate::NotAfter() const {
    return SecondsOf(X509_get0_notAfter(Native())).value_or(0);
}

bool Certificate::IsForSigning() const {
    const ErrorScope errors;
    // Without the key usage extension OpenSSL answers all bits set, so such a certificate passes.
    if (!(X509_get_key_usage(Native()) & (KU_DIGITAL_SIGNATURE | KU_NON_REPUDIATION))) return false;
    // Null without the extension. The count is then -1, the loop does not run and the answer is
    // true.
    const Owned<EXTENDED_KEY_USAGE, EXTENDED_KEY_USAGE_free> uses(
        static_cast<EXTENDED_KEY_USAGE*>(X509_get_ext_d2i(Native(), NID_ext_key_usage, nullptr, nullptr)));
    bool isForServers = false;
    for (int i = 0; i < sk_ASN1_OBJECT_num(uses.get()); ++i) {
        const int use = OBJ_obj2nid(sk_ASN1_OBJECT_value(uses.get(), i));
        const bool isOfServers = use == NID_server_auth || use == NID_ms_sgc || use == NID_ns_sgc;
        // To log in with it is what personal certificates are for, but those of web servers often allow it as well.
        if (!isOfServers && use != NID_client_auth) return true;
        isForServers |= isOfServers;
    }
    // Client login alone gives true, client and server login together false. With mail protection
    // added, the loop has already answered true.
    return !isForServers;
}

std::string Certificate::KeyDescription() const {
    const ErrorScope errors;
    const EVP_PKEY* key = X509_get0_pubkey(Native());
    const char* kind = key ? EVP_PKEY_get0_type_name(key) : nullptr;
    return kind ? std::string(kind) + ", " + std::to_string(EVP_PKEY_get_bits(key)) + " bits" : "unknown";
}

std::string Certificate::Fingerprint() const {
    return Hex(base::Sha256(Der()));
}
std::string Certificate::Der() const {
    return Encoded(Native(), i2d_X509);
}

std::vector<Certificate> ReadCertificates(std::string_view bytes) {
    const ErrorScope errors;
    // DER goes first, as PEM text does not parse as DER. That attempt has used up its BIO, so PEM
    // gets a new one.
    if (X509* one = d2i_X509_bio(BioOf(bytes).get(), nullptr)) return {Certificate(one)};
    std::vector<Certificate> certificates;
    const Bio text = BioOf(bytes);
    const auto noPassword = [](char*, int, int, void*) { return -1; };  // else the terminal would be asked
    while (X509* next = PEM_read_bio_X509(text.get(), nullptr, noPassword, nullptr)) certificates.emplace_back(next);
    return certificates;
}

}  // namespace crypto
