#pragma once

#include <string>
#include <string_view>

namespace base {

std::string Md5(std::string_view data);  // RFC 1321
// FIPS 180-4
std::string Sha256(std::string_view data);
std::string Sha384(std::string_view data);
std::string Sha512(std::string_view data);

// AES (FIPS 197) in CBC mode (NIST SP 800-38A, 6.2) with a key of 16, 24 or 32 bytes, without padding: the data has to
// be whole blocks of 16 bytes, the vector at least one. Anything else gives an empty result.
std::string AesCbcEncrypt(std::string_view data, std::string_view key, std::string_view vector);
std::string AesCbcDecrypt(std::string_view data, std::string_view key, std::string_view vector);

// RFC 5652, 6.3
std::string Pkcs7Pad(std::string_view data, int blockSize = 16);
// Empty when the padding is not valid.
std::string Pkcs7Unpad(std::string_view data);

// RC4 (ISO 32000-2, 7.6.3; test vectors in RFC 6229) encrypts and decrypts. An empty key is one zero byte.
std::string Rc4Crypt(std::string_view data, std::string_view key);

// Overwrites a secret before its memory is given back.
void WipeSecret(std::string& secret);

}  // namespace base
