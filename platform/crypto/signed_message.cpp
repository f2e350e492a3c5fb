/*
 * Makes detached CMS signatures and checks those from outside, with OpenSSL doing the ASN.1 and
 * the mathematics. Signing starts from a finished digest, so the attributes are set by hand,
 * signed, adjusted for CAdES or RSA-PSS, and verified before the message is encoded. Checking
 * starts in the constructor, which parses the bytes once and ties signers to their certificates;
 * the later questions go to the first signer of that message. Failures come back as empty values
 * or as a MessageError.
 */
#include "platform/crypto/signed_message.h"

#include <openssl/cms.h>
#include <openssl/core_names.h>
#include <openssl/params.h>

#include "platform/crypto/openssl_support.h"

namespace crypto {
namespace {

CMS_SignerInfo* FirstSigner(CMS_ContentInfo* message) {
    // A message without signers gives null too, as OpenSSL answers an index past the end of a list
    // with null.
    return message ? sk_CMS_SignerInfo_value(CMS_get0_SignerInfos(message), 0) : nullptr;
}

X509* CertificateOf(CMS_SignerInfo* signer) {
    X509* certificate = nullptr;
    // The certificate is lent by the message. It stays null until the signer has been tied to one,
    // as the constructor of SignedMessage does.
    if (signer) CMS_SignerInfo_get0_algs(signer, nullptr, &certificate, nullptr, nullptr);
    return certificate;
}

bool WriteAll(BIO* sink, std::string_view bytes) {
    // BIO_write counts in int, so longer input goes in parts: 2.5 GiB become two writes of 2^30
    // bytes and one of 2^29. Empty input writes nothing and succeeds.
    constexpr size_t kMostAtOnce = 1 << 30;
    for (; !bytes.empty(); bytes.remove_prefix(std::min(bytes.size(), kMostAtOnce))) {
        const int count = static_cast<int>(std::min(bytes.size(), kMostAtOnce));
        if (BIO_write(sink, bytes.data(), count) != count) return false;
    }
    return true;
}

int DigestOf(CMS_SignerInfo* signer) {
    X509_ALGOR* digest = nullptr;
    CMS_SignerInfo_get0_algs(signer, nullptr, nullptr, &digest, nullptr);
    return digest ? OBJ_obj2nid(digest->algorithm) : NID_undef;
}

// Whoever writes a document can make two with one digest of such a kind, and have the harmless one signed.
bool IsWeak(CMS_SignerInfo* signer) {
    const int kind = DigestOf(signer);
    // SHA-1 is not refused here; RestsOnSha1 reports it separately.
    return kind == NID_md2 || kind == NID_md4 || kind == NID_md5;
}

// OpenSSL pads as a key for RSA-PSS demands, but writes the name of the usual padding into the message. This writes the
// right one. False when it can't.
bool NamePadding(CMS_SignerInfo* signer, const EVP_PKEY* key) {
    if (!EVP_PKEY_is_a(key, "RSA-PSS")) return true;
    unsigned char bytes[256];
    OSSL_PARAM wanted[] = {OSSL_PARAM_construct_octet_string(OSSL_SIGNATURE_PARAM_ALGORITHM_ID, bytes, sizeof bytes),
                           OSSL_PARAM_construct_end()};
    // The context that signed gives its algorithm as DER, with return_size as the length used. So
    // this comes after the signing.
    if (EVP_PKEY_CTX_get_params(CMS_SignerInfo_get0_pkey_ctx(signer), wanted) <= 0) return false;
    const unsigned char* next = bytes;
    const Owned<X509_ALGOR, X509_ALGOR_free> used(
        d2i_X509_ALGOR(nullptr, &next, static_cast<long>(wanted[0].return_size)));
    X509_ALGOR* named = nullptr;
    // This points into the message, so the copy below changes what will be encoded. The signature
    // does not cover this field and stays valid.
    CMS_SignerInfo_get0_algs(signer, nullptr, nullptr, nullptr, &named);
    return used && X509_ALGOR_copy(named, used.get());
}

// OpenSSL adds the time to all that it signs.
bool SignWithoutTime(CMS_SignerInfo* signer, EVP_PKEY* key, const EVP_MD* digest) {
    if (EVP_PKEY_is_a(key, "RSA-PSS")) return true;  // its padding is chosen in there
    const int time = CMS_signed_get_attr_by_NID(signer, NID_pkcs9_signingTime, -1);
    // Deleting hands the attribute to the caller, who has to free it.
    if (time >= 0) X509_ATTRIBUTE_free(CMS_signed_delete_attr(signer, time));
    std::string attributes;  // in the order of their bytes, as they were signed with the time
    for (int i = 0; i < CMS_signed_get_attr_count(signer); ++i)
        attributes += Encoded(CMS_signed_get_attr(signer, i), i2d_X509_ATTRIBUTE);
    // The signature covers the attributes under a plain SET tag, not under the tag they have in
    // the message. For 300 bytes of attributes the header is 31 82 01 2C, and the 16 bytes are cut
    // to 4.
    std::string header(16, '\0');
    auto* end = reinterpret_cast<unsigned char*>(header.data());
    ASN1_put_object(&end, 1, static_cast<int>(attributes.size()), V_ASN1_SET, V_ASN1_UNIVERSAL);
    header.resize(static_cast<size_t>(end - reinterpret_cast<unsigned char*>(header.data())));
    const std::string text = header + attributes;
    const auto* bytes = reinterpret_cast<const unsigned char*>(text.data());

    const Owned<EVP_MD_CTX, EVP_MD_CTX_free> context(EVP_MD_CTX_new());
    size_t size = 0;
    // The first EVP_DigestSign asks for the greatest size. The second sets the true one, which can
    // be smaller for elliptic curves, so `size` and not the length of `value` is stored.
    if (!context || EVP_DigestSignInit(context.get(), nullptr, digest, nullptr, key) <= 0 ||
        EVP_DigestSign(context.get(), nullptr, &size, bytes, text.size()) <= 0) {
        return false;
    }
    std::string value(size, '\0');
    if (EVP_DigestSign(context.get(), reinterpret_cast<unsigned char*>(value.data()), &size, bytes, text.size()) <= 0)
        return false;
    return ASN1_OCTET_STRING_set(CMS_SignerInfo_get0_signature(signer),
                                 reinterpret_cast<const unsigned char*>(value.data()), static_cast<int>(size)) > 0;
}

}  // namespace

std::string CryptSignMessage(const DigitalId& id, const Digest& data, MessageKind kind) {
    // CMS_PARTIAL keeps CMS_sign from finishing a message that has no signer yet, and CMS_DETACHED
    // leaves the content out. CMS_CADES makes OpenSSL add the attribute that names the signer's
    // certificate.
    const unsigned kFlags =
        CMS_PARTIAL | CMS_DETACHED | CMS_BINARY | CMS_NOSMIMECAP | (kind == MessageKind::Cades ? CMS_CADES : 0);
    const ErrorScope errors;
    const Owned<CMS_ContentInfo, CMS_ContentInfo_free> message(CMS_sign(nullptr, nullptr, nullptr, nullptr, kFlags));
    if (!message || !id.key) return {};
    // The message owns the signer. The algorithm has to be that of `data`, because its value is
    // entered below as the message digest.
    CMS_SignerInfo* signer =
        CMS_add1_signer(message.get(), id.certificate.Native(), id.key.get(), data.Algorithm(), kFlags);
    if (!signer) return {};
    // The result is not looked at, so a certificate that is there already does not stop the
    // signing.
    for (const Certificate& other : id.others) CMS_add1_cert(message.get(), other.Native());  // refuses repeats

    // RFC 5652, 5.3. The signing time is added with the signature.
    const std::string digest = data.Value();
    // The order matters: both attributes must be there before the signing covers them,
    // SignWithoutTime replaces that signature, and the padding is named before the verification
    // reads it. The first step that fails ends the chain.
    const bool isSigned =
        CMS_signed_add1_attr_by_NID(signer, NID_pkcs9_contentType, V_ASN1_OBJECT, OBJ_nid2obj(NID_pkcs7_data), -1) &&
        CMS_signed_add1_attr_by_NID(signer, NID_pkcs9_messageDigest, V_ASN1_OCTET_STRING, digest.data(),
                                    static_cast<int>(digest.size())) &&
        CMS_SignerInfo_sign(signer) > 0 &&
        (kind != MessageKind::Cades || SignWithoutTime(signer, id.key.get(), data.Algorithm())) &&
        NamePadding(signer, id.key.get()) && CMS_SignerInfo_verify(signer) > 0;
    return isSigned ? Encoded(message.get(), i2d_CMS_ContentInfo) : "";
}

bool CanSign(const DigitalId& id) {
    // A trial signature over no data at all, so it costs as much as a real one. A missing key
    // gives false.
    return !CryptSignMessage(id, Digest(HashType::Sha256)).empty();
}

const char* Explanation(MessageError error) {
    switch (error) {
        case MessageError::None:
            return "The signature is valid.";
        case MessageError::HashValue:
            return "The document differs from what was signed.";
        case MessageError::WeakDigest:
            return "The signature rests on MD5, for which two documents can be made that share one signature. It "
                   "proves "
                   "nothing.";
        case MessageError::UnknownAlgorithm:
            return "The signature is of a kind that this reader does not know.";
        case MessageError::BadSignature:
            return "The signature was not made with the key of the certificate that it names.";
        case MessageError::BadEncoding:
            return "The signature is damaged and cannot be read.";
        case MessageError::NoSigner:
            return "The signer's certificate is missing.";
    }
    // Reached by a value outside the enumeration.
    return "";
}

SignedMessage::SignedMessage(std::string_view bytes) {
    const ErrorScope errors;
    const auto* next = reinterpret_cast<const unsigned char*>(bytes.data());
    if (bytes.empty()) return;
    native_.reset(d2i_CMS_ContentInfo(nullptr, &next, static_cast<long>(bytes.size())), CMS_ContentInfo_free);
    // The parser accepts other kinds of CMS message as well, such as encrypted ones. They are
    // dropped here and later count as BadEncoding.
    if (native_ && OBJ_obj2nid(CMS_get0_type(Native())) != NID_pkcs7_signed) native_.reset();
    // Ties each signer to its certificate among those in the message. Without this, CertificateOf
    // would find none and each check would end in NoSigner.
    if (native_) CMS_set1_signers_certs(Native(), nullptr, 0);
}

// RFC 5652, 5.6
MessageError SignedMessage::CryptVerifyDetachedMessageSignature(std::span<const std::string_view> pieces) const {
    const ErrorScope errors;
    if (!native_) return MessageError::BadEncoding;
    CMS_SignerInfo* signer = FirstSigner(Native());
    if (!CertificateOf(signer)) return MessageError::NoSigner;
    if (IsWeak(signer)) return MessageError::WeakDigest;

    // The message's own list of digests is for readers in a hurry. Nobody signs it, and some programs name others
    // there.
    const EVP_MD* kind = EVP_get_digestbynid(DigestOf(signer));
    // Bytes written to this filter are hashed and then vanish in the null sink. The pieces count
    // as one run: "ab" and "c" give the digest of "abc".
    const Bio digest(BIO_new(BIO_f_md()));
    BIO* sink = BIO_new(BIO_s_null());
    if (!kind || !digest || !sink || BIO_set_md(digest.get(), kind) <= 0) return MessageError::UnknownAlgorithm;
    BIO_push(digest.get(), sink);
    for (const std::string_view piece : pieces) {
        if (!WriteAll(digest.get(), piece)) return MessageError::UnknownAlgorithm;
    }
    // The count is -1 without signed attributes. With them, the signature covers the attributes
    // and these hold the digest, so both are checked. Without them, verify_content checks the
    // signature against the content itself.
    const bool hasAttributes = CMS_signed_get_attr_count(signer) >= 0;
    if (hasAttributes && CMS_SignerInfo_verify(signer) <= 0) return MessageError::BadSignature;
    return CMS_SignerInfo_verify_content(signer, digest.get()) > 0 ? MessageError::None : MessageError::HashValue;
}

MessageError SignedMessage::CryptVerifyMessageSignature(std::string& content) const {
    ASN1_OCTET_STRING** held = native_ ? CMS_get0_content(Native()) : nullptr;
    // A detached message has no content and ends here.
    if (!held || !*held) return MessageError::BadEncoding;
    const std::string_view pieces[] = {BytesOf(*held)};
    // Filled before the verdict, so it holds the content even when the result is an error.
    content = pieces[0];
    return CryptVerifyDetachedMessageSignature(pieces);
}

bool SignedMessage::RestsOnSha1() const {
    CMS_SignerInfo* signer = FirstSigner(Native());
    return signer && DigestOf(signer) == NID_sha1;
}

std::optional<Certificate> SignedMessage::Signer() const {
    X509* certificate = CertificateOf(FirstSigner(Native()));
    // The message only lends its certificate, so the returned object gets a reference of its own.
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
    // The attribute comes from outside and can hold a value of another type, so the type is
    // checked before it is read as a time.
    const ASN1_TYPE* value = index < 0 ? nullptr : X509_ATTRIBUTE_get0_type(CMS_signed_get_attr(signer, index), 0);
    const bool isTime = value && (value->type == V_ASN1_UTCTIME || value->type == V_ASN1_GENERALIZEDTIME);
    return isTime ? SecondsOf(value->value.asn1_string) : std::nullopt;
}

}  // namespace crypto
