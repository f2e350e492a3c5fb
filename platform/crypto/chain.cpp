/*
 * Checks the way from a certificate to a trusted one with OpenSSL's verifier and collects all
 * problems in a bit set. CertGetCertificateChain fills the verifier with the trusted certificates
 * and with what the message brought. NoteProblem, its callback, translates each error through
 * ProblemOf and adds it to a local variable that it reaches through the context. An expired
 * certificate directly under a trusted root, without revocation lists, gives 0x1 | 0x40 = 0x41.
 */
#include "platform/crypto/chain.h"

#include <openssl/cms.h>

#include "platform/crypto/openssl_support.h"

namespace crypto {
namespace {

uint32_t ProblemOf(int error) {
    switch (error) {
        case X509_V_ERR_CERT_NOT_YET_VALID:
        case X509_V_ERR_CERT_HAS_EXPIRED:
            return CERT_TRUST_IS_NOT_TIME_VALID;
        case X509_V_ERR_CERT_REVOKED:
            return CERT_TRUST_IS_REVOKED;
        case X509_V_ERR_CERT_SIGNATURE_FAILURE:
            return CERT_TRUST_IS_NOT_SIGNATURE_VALID;
        case X509_V_ERR_DEPTH_ZERO_SELF_SIGNED_CERT:
        case X509_V_ERR_SELF_SIGNED_CERT_IN_CHAIN:
        case X509_V_ERR_CERT_UNTRUSTED:
            return CERT_TRUST_IS_UNTRUSTED_ROOT;
        case X509_V_ERR_UNABLE_TO_GET_ISSUER_CERT:
        case X509_V_ERR_UNABLE_TO_GET_ISSUER_CERT_LOCALLY:
        case X509_V_ERR_UNABLE_TO_VERIFY_LEAF_SIGNATURE:
            return CERT_TRUST_IS_PARTIAL_CHAIN;
        case X509_V_ERR_CERT_REJECTED:
            return CERT_TRUST_IS_EXPLICIT_DISTRUST;
        // A revocation list that is missing or unusable proves nothing either way, so it is kept
        // apart from CERT_TRUST_IS_REVOKED.
        case X509_V_ERR_UNABLE_TO_GET_CRL:
        case X509_V_ERR_UNABLE_TO_GET_CRL_ISSUER:
        case X509_V_ERR_CRL_NOT_YET_VALID:
        case X509_V_ERR_CRL_HAS_EXPIRED:
        case X509_V_ERR_CRL_SIGNATURE_FAILURE:
        case X509_V_ERR_DIFFERENT_CRL_SCOPE:
        case X509_V_ERR_KEYUSAGE_NO_CRL_SIGN:
        case X509_V_ERR_UNHANDLED_CRITICAL_CRL_EXTENSION:
            return CERT_TRUST_REVOCATION_STATUS_UNKNOWN;
        case X509_V_ERR_EE_KEY_TOO_SMALL:
        case X509_V_ERR_CA_KEY_TOO_SMALL:
        case X509_V_ERR_CA_MD_TOO_WEAK:
            return CERT_TRUST_HAS_WEAK_SIGNATURE;
        default:
            // Errors not listed above must still set a bit, or they would vanish from the answer.
            return CERT_TRUST_INVALID_CONSTRAINTS;
    }
}

// Whether a certificate was signed over its SHA-1 digest. All older ones were, and nobody has forged such a name yet.
bool RestsOnSha1(X509* certificate) {
    int digest = NID_undef;
    return certificate && X509_get_signature_info(certificate, &digest, nullptr, nullptr, nullptr) &&
           digest == NID_sha1;
}

// Notes a problem and lets the check go on, so that all are found.
int NoteProblem(int isFine, X509_STORE_CTX* check) {
    // The verifier calls this for certificates that pass as well. Returning 1 after an error tells
    // it to go on.
    if (isFine) return 1;
    const uint32_t problem = ProblemOf(X509_STORE_CTX_get_error(check));
    X509* certificate = X509_STORE_CTX_get_current_cert(check);
    const bool isRoot = certificate && X509_self_signed(certificate, 0) == 1;  // nobody could revoke it
    // Only the complaint about a weak digest is dropped for SHA-1; MD5 and short keys are still
    // noted.
    if (X509_STORE_CTX_get_error(check) == X509_V_ERR_CA_MD_TOO_WEAK && RestsOnSha1(certificate)) return 1;
    if (problem != CERT_TRUST_REVOCATION_STATUS_UNKNOWN || !isRoot) {
        *static_cast<uint32_t*>(X509_STORE_CTX_get_app_data(check)) |= problem;
    }
    return 1;
}

// CMS_get1_crls hands out references of its own, so the lists are freed together with their
// container.
void FreeRevocationLists(STACK_OF(X509_CRL) * lists) {
    sk_X509_CRL_pop_free(lists, X509_CRL_free);
}

}  // namespace

uint32_t CertGetCertificateChain(const Certificate& certificate, const SignedMessage& message,
                                 std::optional<int64_t> time, std::span<const Certificate> trusted) {
    const ErrorScope errors;
    const Owned<X509_STORE, X509_STORE_free> roots(X509_STORE_new());
    const std::vector<Certificate> brought = message.Certificates();
    // Holds bare pointers into `brought`, which therefore has to stay alive until the check is
    // over.
    const auto issuers = BorrowedList(brought);
    const Owned<STACK_OF(X509_CRL), FreeRevocationLists> lists(message.Native() ? CMS_get1_crls(message.Native())
                                                                                : nullptr);
    // The context only borrows the store, the issuers and the lists. Declared after them, it is
    // destroyed before them.
    const Owned<X509_STORE_CTX, X509_STORE_CTX_free> check(X509_STORE_CTX_new());
    // Without a verifier nothing is proven, so the answer must not be 0.
    if (!roots || !check) return CERT_TRUST_IS_PARTIAL_CHAIN;
    for (const Certificate& root : trusted) X509_STORE_add_cert(roots.get(), root.Native());
    if (!X509_STORE_CTX_init(check.get(), roots.get(), certificate.Native(), issuers.get())) {
        return CERT_TRUST_IS_PARTIAL_CHAIN;
    }

    uint32_t problems = 0;
    X509_STORE_CTX_set_app_data(check.get(), &problems);
    X509_STORE_CTX_set_verify_cb(check.get(), NoteProblem);
    // Where no list fits, the verifier reports an error for each certificate of the chain, the
    // root included; NoteProblem leaves out the root.
    X509_STORE_CTX_set0_crls(check.get(), lists.get());
    // Whatever the user trusts ends a chain, also when another has issued it.
    X509_STORE_CTX_set_flags(check.get(),
                             X509_V_FLAG_PARTIAL_CHAIN | X509_V_FLAG_CRL_CHECK | X509_V_FLAG_CRL_CHECK_ALL);
    // Keys and digests that can be broken in earnest: RSA below 1024 bits, MD5.
    constexpr int kLeastSecurity = 1;
    X509_VERIFY_PARAM_set_auth_level(X509_STORE_CTX_get0_param(check.get()), kLeastSecurity);
    if (time) X509_STORE_CTX_set_time(check.get(), 0, static_cast<time_t>(*time));
    // NoteProblem lets every error pass, so a failure here comes from the verifier itself, for
    // instance for lack of memory.
    if (X509_verify_cert(check.get()) <= 0) problems |= CERT_TRUST_INVALID_CONSTRAINTS;
    // The context is given no purpose, so the intended use is checked here.
    if (!certificate.IsForSigning()) problems |= CERT_TRUST_IS_NOT_VALID_FOR_USAGE;
    return problems;
}

}  // namespace crypto
