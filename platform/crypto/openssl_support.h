#pragma once

#include <openssl/bio.h>
#include <openssl/err.h>
#include <openssl/x509.h>

#include <algorithm>
#include <climits>
#include <cstdint>
#include <ctime>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/crypto/certificate.h"

// For the sources of this folder only.
namespace crypto {

template <class T, auto Free>
using Owned = std::unique_ptr<T, std::integral_constant<decltype(Free), Free>>;
using Bio = Owned<BIO, BIO_free_all>;

// OpenSSL queues the reasons of failures by thread. Left there, they would be taken for those of a later call.
struct ErrorScope {
    ~ErrorScope() { ERR_clear_error(); }
};

inline Bio BioOf(std::string_view bytes) {
    return Bio(
        BIO_new_mem_buf(bytes.empty() ? "" : bytes.data(), static_cast<int>(std::min<size_t>(bytes.size(), INT_MAX))));
}

// What one of the i2d functions makes of an object; empty on failure.
template <class T>
std::string Encoded(const T* object, int (*encode)(const T*, unsigned char**)) {
    unsigned char* bytes = nullptr;
    const int size = object ? encode(object, &bytes) : 0;
    std::string result = size > 0 ? std::string(reinterpret_cast<char*>(bytes), static_cast<size_t>(size)) : "";
    OPENSSL_free(bytes);
    return result;
}

inline std::string_view BytesOf(const ASN1_STRING* value) {
    return {reinterpret_cast<const char*>(ASN1_STRING_get0_data(value)),
            static_cast<size_t>(ASN1_STRING_length(value))};
}

inline std::optional<int64_t> SecondsOf(const ASN1_TIME* time) {
    std::tm parts{};
    if (!time || !ASN1_TIME_to_tm(time, &parts)) return std::nullopt;
    return timegm(&parts);
}

inline void FreeBorrowedList(STACK_OF(X509) * list) {
    sk_X509_free(list);
}
// The certificates have to outlive the list.
inline auto BorrowedList(std::span<const Certificate> certificates) {
    Owned<STACK_OF(X509), FreeBorrowedList> list(sk_X509_new_null());
    for (const Certificate& certificate : certificates) sk_X509_push(list.get(), certificate.Native());
    return list;
}

// Takes over a list, which may be null, with its certificates.
inline std::vector<Certificate> AdoptList(STACK_OF(X509) * list) {
    std::vector<Certificate> certificates;
    for (int i = 0; i < sk_X509_num(list); ++i) certificates.emplace_back(sk_X509_value(list, i));
    sk_X509_free(list);
    return certificates;
}

}  // namespace crypto
