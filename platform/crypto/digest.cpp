/*
 * Computes SHA digests of data in pieces with OpenSSL. Each Digest owns one context made by
 * NewState, and Check turns failures into exceptions. Value finishes a copy, because finishing
 * ends a context and Add may still follow.
 */
#include "platform/crypto/digest.h"

#include <openssl/evp.h>

#include <stdexcept>

namespace crypto {
namespace {

void Check(bool succeeded) {
    if (!succeeded) throw std::runtime_error("The system cannot compute a digest");
}

template <class Prepare>
EVP_MD_CTX* NewState(Prepare prepare) {
    // Check may throw, so the pointer owns the context until it is ready.
    std::unique_ptr<EVP_MD_CTX, void (*)(EVP_MD_CTX*)> state(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    Check(state && prepare(state.get()));
    return state.release();
}

// Indexed by HashType and so bound to its order: Sha384 is 1.
constexpr const EVP_MD* (*kAlgorithms[])() = {EVP_sha256, EVP_sha384, EVP_sha512, EVP_sha1};

}  // namespace

Digest::Digest(HashType type)
    : state_(
          NewState([&](EVP_MD_CTX* state) { return EVP_DigestInit(state, kAlgorithms[static_cast<int>(type)]()); })) {}

Digest::Digest(const Digest& other)
    : state_(NewState([&](EVP_MD_CTX* state) { return EVP_MD_CTX_copy_ex(state, other.state_); })) {}

Digest::~Digest() {
    EVP_MD_CTX_free(state_);
}

void Digest::Add(std::string_view bytes) {
    Check(EVP_DigestUpdate(state_, bytes.data(), bytes.size()));
}

std::string Digest::Value() const {
    unsigned char value[EVP_MAX_MD_SIZE];
    unsigned size = 0;
    Check(EVP_DigestFinal_ex(Digest(*this).state_, value, &size));
    return {reinterpret_cast<char*>(value), size};
}

const EVP_MD* Digest::Algorithm() const {
    return EVP_MD_CTX_get0_md(state_);
}

}  // namespace crypto
