/*
 * Checks digests, AES in CBC mode, block padding and RC4 against fixed results, and that input of
 * a wrong size or form is refused. Raw bytes go through Hex first, so that a failed comparison can
 * be read.
 */
#include "platform/base/ciphers.h"

#include <gtest/gtest.h>

namespace {

using namespace base;

std::string Hex(const std::string& bytes) {
    std::string result;
    for (const char c : bytes) {
        // Without the cast a byte from 0x80 up could be a negative char, and the shift would give
        // a negative index. The byte 0xD4 becomes "d4".
        result += "0123456789abcdef"[static_cast<uint8_t>(c) >> 4];
        result += "0123456789abcdef"[c & 15];
    }
    return result;
}

TEST(Ciphers, DigestsOfTheStandards) {
    EXPECT_EQ(Hex(Md5("")), "d41d8cd98f00b204e9800998ecf8427e");
    EXPECT_EQ(Hex(Md5("message digest")), "f96b697d7cb7938d525a2f31aaf161d0");
    EXPECT_EQ(Hex(Sha256("abc")), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
    // 32 digits stand for the first 16 bytes of the digest.
    EXPECT_EQ(Hex(Sha384("abc")).substr(0, 32), "cb00753f45a35e8bb5a03d699ac65007");
    EXPECT_EQ(Hex(Sha512("abc")).substr(0, 32), "ddaf35a193617abacc417349ae204131");
}

TEST(Ciphers, AesInCbcMode) {
    // NIST SP 800-38A, F.2.1
    const std::string key = "\x2b\x7e\x15\x16\x28\xae\xd2\xa6\xab\xf7\x15\x88\x09\xcf\x4f\x3c";
    const std::string plain = "\x6b\xc1\xbe\xe2\x2e\x40\x9f\x96\xe9\x3d\x7e\x11\x73\x93\x17\x2a";
    std::string vector;
    for (char c = 0; c < 20; ++c) vector += c;  // four bytes too many are ignored
    const std::string encrypted = AesCbcEncrypt(plain, key, vector);
    EXPECT_EQ(Hex(encrypted), "7649abac8119b246cee98e9b12e9197d");
    EXPECT_EQ(AesCbcDecrypt(encrypted, key, vector), plain);
    // Refused in turn: 17 bytes, which are no whole blocks, a vector of 15 bytes and a key of 20.
    EXPECT_EQ(AesCbcEncrypt(plain + "x", key, vector), "");
    EXPECT_EQ(AesCbcEncrypt(plain, key, vector.substr(0, 15)), "");
    EXPECT_EQ(AesCbcEncrypt(plain, key + "1234", vector), "");
}

TEST(Ciphers, Padding) {
    // Text that fills its block gets a whole block more, so that the last byte is a count in every
    // case.
    EXPECT_EQ(Pkcs7Pad(std::string(16, 'a')), std::string(16, 'a') + std::string(16, '\x10'));
    EXPECT_EQ(Pkcs7Pad("hello", 0), "hello" + std::string(11, '\x0B'));
    EXPECT_EQ(Pkcs7Unpad(Pkcs7Pad("hello")), "hello");
    for (const std::string& bad :
         {std::string(), std::string(16, '\0'), std::string(32, '\x11'), std::string("ab\x01\x02")}) {
        EXPECT_EQ(Pkcs7Unpad(bad), "");
    }
}

TEST(Ciphers, Rc4) {
    // The same call encrypts and decrypts.
    EXPECT_EQ(Hex(Rc4Crypt("Plaintext", "Key")), "bbf316e8d940af0ad3");
    EXPECT_EQ(Rc4Crypt(Rc4Crypt("Plaintext", "Key"), "Key"), "Plaintext");
    EXPECT_EQ(Rc4Crypt("Plaintext", ""), Rc4Crypt("Plaintext", std::string(1, '\0')));
}

}  // namespace
