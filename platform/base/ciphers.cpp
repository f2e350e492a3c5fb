/*
 * Computes digests and AES in CBC mode with OpenSSL, and RC4 and PKCS #7 padding by itself, all on
 * whole strings in memory. Failures give an empty string and no exception. AesCbc neither adds nor
 * removes padding, so data of other lengths has to go through Pkcs7Pad before encryption and
 * through Pkcs7Unpad after decryption.
 */
#include "platform/base/ciphers.h"

#include <openssl/evp.h>

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <memory>
#include <numeric>
#include <utility>

namespace base {
namespace {

constexpr size_t kBlock = 16;
// It has to stay a multiple of the block size, so that every portion ends on a block and comes out
// at its full length.
constexpr size_t kMaxFeed = size_t{1} << 30;  // the library counts in int

std::string Digest(const EVP_MD* kind, std::string_view data) {
    std::string result(EVP_MAX_MD_SIZE, '\0');
    unsigned size = 0;
    // The buffer has room for the longest digest; a size of 0 turns a failure into the empty
    // string.
    if (!EVP_Digest(data.data(), data.size(), reinterpret_cast<uint8_t*>(result.data()), &size, kind, nullptr))
        size = 0;
    result.resize(size);
    return result;
}

std::string AesCbc(std::string_view data, std::string_view key, std::string_view vector, bool encrypt) {
    const EVP_CIPHER* cipher = key.size() == 16   ? EVP_aes_128_cbc()
                               : key.size() == 24 ? EVP_aes_192_cbc()
                               : key.size() == 32 ? EVP_aes_256_cbc()
                                                  : nullptr;
    // The key's length in bytes has chosen the cipher, and any other length ends here. Of a longer
    // vector only the first 16 bytes are used.
    if (!cipher || data.empty() || data.size() % kBlock != 0 || vector.size() < kBlock) return {};
    const std::unique_ptr<EVP_CIPHER_CTX, void (*)(EVP_CIPHER_CTX*)> context(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    const auto bytes = [](std::string_view text) { return reinterpret_cast<const uint8_t*>(text.data()); };
    if (!context || !EVP_CipherInit_ex(context.get(), cipher, nullptr, bytes(key), bytes(vector), encrypt)) return {};
    // With padding on, decryption would hold back the last block and the length check below would
    // fail. Without it, whole blocks leave nothing behind, so no final call is needed.
    EVP_CIPHER_CTX_set_padding(context.get(), 0);

    std::string result(data.size(), '\0');
    for (size_t at = 0; at < data.size(); at += kMaxFeed) {
        const int size = static_cast<int>(std::min(data.size() - at, kMaxFeed));
        int written = 0;
        uint8_t* target = reinterpret_cast<uint8_t*>(result.data()) + at;
        if (!EVP_CipherUpdate(context.get(), target, &written, bytes(data) + at, size) || written != size) return {};
    }
    return result;
}

}  // namespace

std::string Md5(std::string_view data) {
    return Digest(EVP_md5(), data);
}
std::string Sha256(std::string_view data) {
    return Digest(EVP_sha256(), data);
}
std::string Sha384(std::string_view data) {
    return Digest(EVP_sha384(), data);
}
std::string Sha512(std::string_view data) {
    return Digest(EVP_sha512(), data);
}

std::string AesCbcEncrypt(std::string_view data, std::string_view key, std::string_view vector) {
    return AesCbc(data, key, vector, true);
}

std::string AesCbcDecrypt(std::string_view data, std::string_view key, std::string_view vector) {
    return AesCbc(data, key, vector, false);
}

std::string Pkcs7Pad(std::string_view data, int blockSize) {
    const size_t block = blockSize > 0 ? static_cast<size_t>(blockSize) : kBlock;
    // The count is from 1 to `block`, never 0: with blocks of 16, 13 bytes get three bytes of
    // value 3, and 16 bytes get a whole block of value 16.
    const size_t count = block - data.size() % block;
    std::string result;
    result.reserve(data.size() + count);
    result = data;
    result.append(count, static_cast<char>(count));
    return result;
}

// Takes counts up to 16, whatever block size the data was padded with. An empty answer stands for
// bad padding and also for data that was nothing but padding.
std::string Pkcs7Unpad(std::string_view data) {
    const size_t count = data.empty() ? 0 : static_cast<uint8_t>(data.back());
    if (count < 1 || count > kBlock || count > data.size()) return {};
    const std::string_view padding = data.substr(data.size() - count);
    if (padding.find_first_not_of(data.back()) != std::string_view::npos) return {};
    return std::string(data.substr(0, data.size() - count));
}

// Encrypts and decrypts alike, since the key stream is combined by exclusive or.
std::string Rc4Crypt(std::string_view data, std::string_view key) {
    // An empty key would make `i % key.size()` below divide by zero.
    if (key.empty()) key = std::string_view("\0", 1);
    uint8_t state[256];
    std::iota(std::begin(state), std::end(state), uint8_t{0});
    uint8_t j = 0;
    for (size_t i = 0; i < 256; ++i) {
        // The casts to a byte are the arithmetic modulo 256 that the cipher is defined with.
        j = static_cast<uint8_t>(j + state[i] + static_cast<uint8_t>(key[i % key.size()]));
        std::swap(state[i], state[j]);
    }
    std::string result(data);
    uint8_t i = 0;
    j = 0;
    for (char& c : result) {
        // The index is raised before its use, so the stream begins at state[1]; after 255 it wraps
        // to 0.
        const uint8_t a = state[++i];
        j = static_cast<uint8_t>(j + a);
        const uint8_t b = state[j];
        state[i] = b;
        state[j] = a;
        c = static_cast<char>(c ^ state[static_cast<uint8_t>(a + b)]);
    }
    // The compiler could leave out a plain memset here, as nothing reads the state afterwards.
    explicit_bzero(state, sizeof state);
    return result;
}

void WipeSecret(std::string& secret) {
    // This must come before clear(), which sets the length to 0 and would leave the characters in
    // the buffer.
    explicit_bzero(secret.data(), secret.size());
    secret.clear();
}

}  // namespace base
