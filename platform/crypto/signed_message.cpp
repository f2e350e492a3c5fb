#include "platform/crypto/signed_message.h"

#include <openssl/cms.h>

#include <cstdio>

#include "platform/crypto/openssl_support.h"

namespace crypto {
namespace {

CMS_SignerInfo* FirstSigner(CMS_ContentInfo* message) {
    return message ? sk_CMS_SignerInfo_value(CMS_get0_SignerInfos(message), 0) : nullptr;
}

X509* CertificateOf(CMS_SignerInfo* signer) {
    X509* certificate = nullptr;
    if (signer) CMS_SignerInfo_get0_algs(signer, nullptr, &certificate, nullptr, nullptr);
    return certificate;
}

bool WriteAll(BIO* sink, std::string_view bytes) {
    constexpr size_t kMostAtOnce = 1 << 30;
    for (; !bytes.empty(); bytes.remove_prefix(std::min(bytes.size(), kMostAtOnce))) {
        const int count = static_cast<int>(std::min(bytes.size(), kMostAtOnce));
        if (BIO_write(sink, bytes.data(), count) != count) return false;
    }
    return true;
}

const char* Explanation(MessageError error) {
    switch (error) {
        case MessageError::None:
            return "No error.";
        case MessageError::HashValue:
            return "The hash value differs from the one that was signed.";
        case MessageError::UnknownAlgorithm:
            return "The signature uses an unknown algorithm.";
        case MessageError::BadSignature:
            return "The signature was not made with the certificate's key.";
        case MessageError::BadEncoding:
            return "The signature value cannot be read.";
        case MessageError::NoSigner:
            return "The signer's certificate is missing.";
    }
    return "";
}

}  // namespace

std::string CryptSignMessage(const DigitalId& id, const Digest& data) {
    constexpr unsigned kFlags = CMS_PARTIAL | CMS_DETACHED | CMS_BINARY | CMS_NOSMIMECAP;
    const ErrorScope errors;
    const Owned<CMS_ContentInfo, CMS_ContentInfo_free> message(CMS_sign(nullptr, nullptr, nullptr, nullptr, kFlags));
    if (!message || !id.key) return {};
    CMS_SignerInfo* signer =
        CMS_add1_signer(message.get(), id.certificate.Native(), id.key.get(), data.Algorithm(), kFlags);
    if (!signer) return {};
    for (const Certificate& other : id.others) CMS_add1_cert(message.get(), other.Native());  // refuses repeats

    // RFC 5652, 5.3. The signing time is added with the signature.
    const std::string digest = data.Value();
    const bool isSigned =
        CMS_signed_add1_attr_by_NID(signer, NID_pkcs9_contentType, V_ASN1_OBJECT, OBJ_nid2obj(NID_pkcs7_data), -1) &&
        CMS_signed_add1_attr_by_NID(signer, NID_pkcs9_messageDigest, V_ASN1_OCTET_STRING, digest.data(),
                                    static_cast<int>(digest.size())) &&
        CMS_SignerInfo_sign(signer) > 0;
    return isSigned ? Encoded(message.get(), i2d_CMS_ContentInfo) : "";
}

std::string FormatSystemError(MessageError error) {
    char code[16];
    std::snprintf(code, sizeof code, " (0x%08X)", static_cast<uint32_t>(error));
    return Explanation(error) + std::string(code);
}

SignedMessage::SignedMessage(std::string_view bytes) {
    const ErrorScope errors;
    const auto* next = reinterpret_cast<const unsigned char*>(bytes.data());
    if (bytes.empty()) return;
    native_.reset(d2i_CMS_ContentInfo(nullptr, &next, static_cast<long>(bytes.size())), CMS_ContentInfo_free);
    if (native_ && OBJ_obj2nid(CMS_get0_type(Native())) != NID_pkcs7_signed) native_.reset();
    if (native_) CMS_set1_signers_certs(Native(), nullptr, 0);
}

// RFC 5652, 5.6
MessageError SignedMessage::CryptVerifyDetachedMessageSignature(std::span<const std::string_view> pieces) const {
    const ErrorScope errors;
    if (!native_) return MessageError::BadEncoding;
    CMS_SignerInfo* signer = FirstSigner(Native());
    if (!CertificateOf(signer)) return MessageError::NoSigner;

    Bio sink(BIO_new(BIO_s_null()));
    const Bio digests(sink ? CMS_dataInit(Native(), sink.get()) : nullptr);
    if (!digests) return MessageError::UnknownAlgorithm;
    static_cast<void>(sink.release());  // it is the end of the chain now
    for (const std::string_view piece : pieces) {
        if (!WriteAll(digests.get(), piece)) return MessageError::UnknownAlgorithm;
    }
    const bool hasAttributes = CMS_signed_get_attr_count(signer) >= 0;
    if (hasAttributes && CMS_SignerInfo_verify(signer) <= 0) return MessageError::BadSignature;
    return CMS_SignerInfo_verify_content(signer, digests.get()) > 0 ? MessageError::None : MessageError::HashValue;
}

MessageError SignedMessage::CryptVerifyMessageSignature(std::string& content) const {
    ASN1_OCTET_STRING** held = native_ ? CMS_get0_content(Native()) : nullptr;
    if (!held || !*held) return MessageError::BadEncoding;
    const std::string_view pieces[] = {BytesOf(*held)};
    content = pieces[0];
    return CryptVerifyDetachedMessageSignature(pieces);
}

std::optional<Certificate> SignedMessage::Signer() const {
    X509* certificate = CertificateOf(FirstSigner(Native()));
    if (!certificate || !X509_up_ref(certificate)) return std::nullopt;
    return Certificate(certificate);
}

std::vector<Certificate> SignedMessage::Certificates() const {
    return AdoptList(native_ ? CMS_get1_certs(Native()) : nullptr);
}

std::optional<int64_t> SignedMessage::SigningTime() const {
    const ErrorScope errors;
    CMS_SignerInfo* signer = FirstSigner(Native());
    const int index = signer ? CMS_signed_get_attr_by_NID(signer, NID_pkcs9_signingTime, -1) : -1;
    const ASN1_TYPE* value = index < 0 ? nullptr : X509_ATTRIBUTE_get0_type(CMS_signed_get_attr(signer, index), 0);
    const bool isTime = value && (value->type == V_ASN1_UTCTIME || value->type == V_ASN1_GENERALIZEDTIME);
    return isTime ? SecondsOf(value->value.asn1_string) : std::nullopt;
}

}  // namespace crypto
