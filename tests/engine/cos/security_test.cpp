/*
 * Checks that passwords open the standard PDF encryption, that strings and streams decrypt, and
 * that what is written can be opened again. The known files in kFiles become dictionaries through
 * EncryptDictOf, Open turns one of these and a password into a SecurityHandlerState, and
 * DecryptObject uses that state with the object's number and generation. Other tests go the
 * opposite way: a Prepare function fills a state, EncryptObjectData encrypts with it, and a second
 * state opened from its values has to read the result. The tests share kFileId and the flag
 * hasRandomBytes, which getrandom below reads.
 */
#include "engine/cos/security.h"

#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>

#include "engine/cos/filters.h"
#include "engine/cos/password.h"
#include "engine/cos/serialize.h"
#include "engine/cos/stream.h"
#include "string_stream.h"

// Shared by the whole test program: a test that clears it has to set it again, or later encryption
// gets no random bytes.
static bool hasRandomBytes = true;

// Stands in for the system's function, so that it can fail.
extern "C" ssize_t getrandom(void* target, size_t size, unsigned flags) {
    // Set ahead for the failing case. The direct system call goes past this function, where a call
    // of getrandom would call itself without end.
    errno = ENOSYS;
    return hasRandomBytes ? syscall(SYS_getrandom, target, size, flags) : -1;
}

namespace tavro {
namespace {

std::string FromHex(std::string_view hex) {
    return AsciiHexDecode(hex);
}

// These 16 bytes are also exactly one AES block, which the writing test uses as stream data.
const std::string kFileId = FromHex("31415926535897932384626433832795");

// Files with the passwords "user" and "owner" as another program writes them, and the title in object 2.
struct EncryptedFile {
    const char* name;
    // A length of 0 leaves out /Length, and a null cryptMethod leaves out the crypt filters.
    int V, R, length;
    const char* cryptMethod;
    bool encryptMetadata;
    const char *O, *U, *OE, *UE;
    // Encrypted, as hex. The 14 characters take 14 bytes with RC4 and 32 with AES: a 16-byte
    // initialization vector, then one block with 2 bytes of padding.
    const char* title;
};
// Tests pick rows by index (1, 2 and 4), so a new row belongs at the end.
const EncryptedFile kFiles[] = {
    {"RC4, 40 bits", 1, 2, 40, nullptr, true,  //
     "94e8094419662a774442fb072e3d9f19e9d130ec09a4d0061e78fe920f7ab62f",
     "2aa12f26bcf1a217c0f1ee491745f646671475ae85bddf3e3c1a45a8457391cb", "", "", "be132d106cf2fcbf2562bf244977"},
    {"RC4, 128 bits", 2, 3, 128, nullptr, true, "0ba3835f88f90388e74e54584125ce142be0de24c6b0d37746e075b891756671",
     "763f954d16622015ee88b60b3eb8f7590122456a91bae5134273a6db134c87c4", "", "", "ba81f56a61e31de039e7e4a77f38"},
    {"AES, 128 bits", 4, 4, 128, "AESV2", true, "0ba3835f88f90388e74e54584125ce142be0de24c6b0d37746e075b891756671",
     "763f954d16622015ee88b60b3eb8f7590122456a91bae5134273a6db134c87c4", "", "",
     "79a29672c237abd5a71ebc5f6de664e53301f6e86dc6aabbe2013e8b2263da59"},
    {"AES, 128 bits, no length given", 4, 4, 0, "AESV2", true,
     "0ba3835f88f90388e74e54584125ce142be0de24c6b0d37746e075b891756671",
     "763f954d16622015ee88b60b3eb8f7590122456a91bae5134273a6db134c87c4", "", "",
     "79a29672c237abd5a71ebc5f6de664e53301f6e86dc6aabbe2013e8b2263da59"},
    {"AES, 128 bits, plain metadata", 4, 4, 128, "AESV2", false,
     "0ba3835f88f90388e74e54584125ce142be0de24c6b0d37746e075b891756671",
     "fb8f3661d99bba02de37f0c770ae4d2a0122456a91bae5134273a6db134c87c4", "", "",
     "f5abc187699e3255a2fab9e64d3c330ad8d4a7deead549d545ae17ec77760a32"},
    {"AES, 256 bits, revision 5", 5, 5, 256, "AESV3", true,
     "8a4651f2c41d29ea2185d737548c904ce85afc76637fedd2cdb18316fcf74e559ca7cbd16157e92c89511fab0c6067f3",
     "683f0791e1904a648010d4525823de448feb16eea6ac70405d63d9cb0d2834f2e36ebb501132198beae60822d6f7c9b5",
     "b4baa248218ab481ce1dcdf67dd92362a32324910524620c66bd01e5a2a4246e",
     "ebdf5108993ded4b5fd95461829c661c71b12f93ac492521eaf28606788eab7d",
     "716f0fd3aa9afc4454f9e97ab3ed8ecbde2cf0871d6c8d39a1c62623e5cf80d5"},
    {"AES, 256 bits, revision 6", 5, 6, 256, "AESV3", true,
     "fc6e12d08732105ccd3b48b28d7cf887e069ae9f4df3afb0cb97df65565c4273bb7cc9e1671bffd6ace37fa2abe951a2",
     "56e7743a8ca803aad99479efc8cc7df5c27643574ee24bf86402ad3a99b0ec97857a37db357504e1f600fc6f39524f31",
     "d02968d4530c420b69def44e194f46abf6b826b1a4e3d8ffbf8bdd5e3380a741",
     "1bf25881f2f1d5a001c44bb123e15d701bd0db509a2206d4d24b8175887952f9",
     "acc85f1e6ed95f6ae0d4dc03a483ab6a843ccd0a7c10ee010c8e3bebb8e107ce"},
};

IPtr<IPdfDict> EncryptDictOf(const EncryptedFile& file) {
    const IPtr<IPdfDict> dict = NewPdfDict();
    dict->Set("Filter", NewPdfName("Standard"));
    dict->Set("V", NewPdfInt(file.V));
    dict->Set("R", NewPdfInt(file.R));
    // Goes into the key of revisions 2 to 4, so with another value those rows would refuse their
    // passwords.
    dict->Set("P", NewPdfInt(-4));
    if (file.length) dict->Set("Length", NewPdfInt(file.length));
    dict->Set("O", NewPdfLitStr(FromHex(file.O)));
    dict->Set("U", NewPdfLitStr(FromHex(file.U)));
    dict->Set("OE", NewPdfLitStr(FromHex(file.OE)));
    dict->Set("UE", NewPdfLitStr(FromHex(file.UE)));
    if (file.cryptMethod) {
        const IPtr<IPdfDict> filters = NewPdfDict(), filter = NewPdfDict();
        filter->Set("CFM", NewPdfName(file.cryptMethod));
        filters->Set("StdCF", filter);
        dict->Set("CF", filters);
        dict->Set("StmF", NewPdfName("StdCF"));
        dict->Set("StrF", NewPdfName("StdCF"));
    }
    // True is the default and needs no entry. False also changes the key of revision 4, which is
    // why the row with plain metadata has its own /U.
    if (!file.encryptMetadata) dict->Set("EncryptMetadata", NewPdfBool(false));
    return dict;
}

// The file ID is hashed into the key up to revision 4, so data made with another ID would not open
// here.
bool Open(SecurityHandlerState& state, const IPtr<IPdfDict>& dict, const std::string& password) {
    return OpenSecurityHandler(state, dict, kFileId, password, true, nullptr);
}

// `type` must not be null, as its first character is read; an empty one leaves out /Type.
IPtr<IPdfStreamObj> StreamOf(const std::string& data, const char* type = "") {
    const IPtr<IPdfStreamObj> stream = NewPdfStreamObj();
    stream->SetData(data.data(), data.size());
    if (*type) stream->Set("Type", NewPdfName(type));
    return stream;
}

// The bytes are copied while `stream` still holds the object, so the result stays valid after it
// is gone. `object` has to be a stream.
std::string DataOf(const IPtr<IPdfObj>& object) {
    const IPtr<IPdfStreamObj> stream = AsStream(object);
    return std::string(StreamBytes(stream).View());
}

TEST(Security, OpensFilesOfEveryRevisionWithBothPasswords) {
    for (const EncryptedFile& file : kFiles) {
        SCOPED_TRACE(file.name);
        for (const char* password : {"user", "owner"}) {
            SecurityHandlerState state;
            ASSERT_TRUE(Open(state, EncryptDictOf(file), password)) << password;
            // Up to V 4 the object number and generation go into the key, so they have to be the 2
            // and 0 that the title was encrypted for.
            const IPtr<IPdfObj> title = DecryptObject(state, NewPdfHexStr(FromHex(file.title)), 2, 0);
            EXPECT_EQ(GetStringBytes(title), "A secret title") << password;
        }
        // A different case or a trailing space makes a different password.
        for (const char* password : {"", "User", "owner "}) {
            SecurityHandlerState state;
            EXPECT_FALSE(Open(state, EncryptDictOf(file), password));
            // A refused password must leave neither a key nor a state that looks usable.
            EXPECT_FALSE(state.ready);
            EXPECT_TRUE(state.fileKey.empty());
        }
    }
}

// The keys of these rows have 40, 128 or 256 bits, so the 64 declared here fits none of them, and
// the files must open all the same.
TEST(Security, AWrongKeyLengthDoesNotLockAFile) {
    for (const EncryptedFile& file : kFiles) {
        const IPtr<IPdfDict> dict = EncryptDictOf(file);
        dict->Set("Length", NewPdfInt(64));
        SecurityHandlerState state;
        ASSERT_TRUE(Open(state, dict, "user")) << file.name;
        EXPECT_EQ(GetStringBytes(DecryptObject(state, NewPdfHexStr(FromHex(file.title)), 2, 0)), "A secret title");
    }
}

TEST(Security, ShortKeysOfVersion4AreFilledUp) {
    // 40 bits declared, an empty password, and data under 16 bytes of key.
    const EncryptedFile file = {"",
                                4,
                                4,
                                40,
                                "V2",
                                true,
                                "4c1029697ee358715d3a14a2add817c4b01651440de808371f78165ac90dc581",
                                "9d0bc3caf03b5e20e99449f720bc5c6d00000000000000000000000000000000",
                                "",
                                "",
                                "ee2b95aa7e4ab08615d9625f24e4"};
    SecurityHandlerState state;
    ASSERT_TRUE(Open(state, EncryptDictOf(file), ""));
    // RC4 notices no wrong key, it just gives 14 other bytes. Only the comparison with the title
    // shows that the object key is right, too.
    EXPECT_EQ(GetStringBytes(DecryptObject(state, NewPdfHexStr(FromHex(file.title)), 2, 0)), "A secret title");
}

TEST(Security, DamagedDictionariesAreRefused) {
    for (const EncryptedFile& file : kFiles) {
        for (const char* key : {"U", "Filter", "R"}) {
            const IPtr<IPdfDict> dict = EncryptDictOf(file);
            // In PDF a null value counts as a missing entry.
            dict->Set(key, NewPdfNull());
            SecurityHandlerState state;
            // Without /R either answer passes, but Open still runs and has to cope with it.
            // Without /U or /Filter it must refuse.
            EXPECT_FALSE(Open(state, dict, "user") && std::string(key) != "R") << file.name << " " << key;
        }
    }
    SecurityHandlerState state;
    EXPECT_FALSE(Open(state, IPtr<IPdfDict>(), ""));
}

TEST(Security, SomeDataStaysPlain) {
    SecurityHandlerState state;
    // This row declares its metadata plain. Here the streams are switched to Identity as well,
    // while embedded files keep the AES filter through /EFF.
    const IPtr<IPdfDict> dict = EncryptDictOf(kFiles[4]);
    dict->Set("StmF", NewPdfName("Identity"));
    dict->Set("EFF", NewPdfName("StdCF"));
    ASSERT_TRUE(Open(state, dict, "user"));
    const std::string attachment = EncryptObjectData(&state, "attached", 7, 0);
    EXPECT_EQ(DataOf(DecryptObject(state, StreamOf("page"), 7, 0)), "page");
    EXPECT_EQ(DataOf(DecryptObject(state, StreamOf(attachment, "EmbeddedFile"), 7, 0)), "attached");

    // The second state keeps StdCF for streams, so here only the type Metadata can keep the data
    // plain.
    SecurityHandlerState all;
    ASSERT_TRUE(Open(all, EncryptDictOf(kFiles[4]), "user"));
    EXPECT_EQ(DataOf(DecryptObject(all, StreamOf("<xmp>", "Metadata"), 7, 0)), "<xmp>");
    // The counterpart without a type: the same 5 bytes go through AES, are too short for an
    // initialization vector, and cannot come back unchanged.
    EXPECT_NE(DataOf(DecryptObject(all, StreamOf("<xmp>"), 7, 0)), "<xmp>");

    const IPtr<IPdfDict> signature = NewPdfDict();
    signature->Set("Type", NewPdfName("Sig"));
    // The signature value in /Contents is stored plain even in an encrypted file, while /Name
    // beside it is encrypted like other strings.
    signature->Set("Contents", NewPdfHexStr("\x30\x82"));
    signature->Set("Name", NewPdfLitStr(EncryptObjectData(&all, "me", 7, 0)));
    // The result is not used: the checks below look at `signature` itself, so its strings have to
    // be decrypted in place.
    DecryptObject(all, signature, 7, 0);
    EXPECT_EQ(GetStringBytes(signature->Get("Contents")), "\x30\x82");
    EXPECT_EQ(GetStringBytes(signature->Get("Name")), "me");
}

TEST(Security, DamagedAesDataGivesWhatCanBeRead) {
    SecurityHandlerState state;
    ASSERT_TRUE(Open(state, EncryptDictOf(kFiles[2]), "user"));
    const std::string plain(40, 'p');
    const std::string whole = EncryptObjectData(&state, plain, 7, 0);
    // 16 bytes of initialization vector, 40 of text and 8 of padding up to the next full block: 16
    // + 48 = 64.
    ASSERT_EQ(whole.size(), 64u);
    const auto decrypt = [&](size_t size) {
        return DataOf(DecryptObject(state, StreamOf(whole.substr(0, size)), 7, 0));
    };
    EXPECT_EQ(decrypt(64), plain);
    // After the vector 47 bytes are left, which is two whole blocks. The broken third one is
    // dropped, and the second ends in text, not in padding, so all 32 bytes stay.
    EXPECT_EQ(decrypt(63), plain.substr(0, 32));
    // Just the vector, with no block after it.
    EXPECT_EQ(decrypt(16), "");
    EXPECT_EQ(decrypt(0), "");
}

TEST(Security, WhatIsWrittenOpensAgain) {
    for (int strength = 0; strength <= 5; ++strength) {
        SCOPED_TRACE(strength);
        SecurityHandlerState written;
        const int P = MakePermissionsP(4);
        // Strengths 0 to 3 go to the first function. For 4 and 5, strength + 1 gives 5 and 6, the
        // two revisions with 256-bit keys.
        ASSERT_TRUE(strength < 4 ? PrepareStandardEncryption(written, strength, "u", "", P, kFileId)
                                 : PrepareAes256Encryption(written, "u", "", P, strength + 1));
        const IPtr<IPdfArray> array = NewPdfArray();
        array->Append(NewPdfInt(1));
        // 70000 is 0x11170 and needs three bytes, and the generation is not 0, so a key made from
        // fewer bytes of either would show.
        array->Append(NewPdfLitStr(EncryptObjectData(&written, "text", 70000, 3)));
        const IPtr<IPdfStreamObj> stream = StreamOf(EncryptObjectData(&written, kFileId, 70000, 3));
        // The string sits in an array in the stream's dictionary, so decryption has to reach
        // nested values as well as the data.
        stream->Set("A", array);

        const IPtr<IPdfDict> dict = NewPdfDict();
        dict->Set("Filter", NewPdfName("Standard"));
        dict->Set("V", NewPdfInt(written.V));
        dict->Set("R", NewPdfInt(written.R));
        dict->Set("P", NewPdfInt(written.P));
        // keyLength counts bytes, /Length bits.
        dict->Set("Length", NewPdfInt(written.keyLength * 8));
        // Only the first pair names its type; the list takes its element type from it.
        for (const auto& [key, value] :
             {std::pair{"O", written.O}, {"U", written.U}, {"OE", written.OE}, {"UE", written.UE}}) {
            dict->Set(key, NewPdfHexStr(value));
        }
        // Relies on the AES values coming last in the order of ciphers. RC4 files are described by
        // /V and /Length alone.
        if (written.cipher >= kCipherAes128) {
            const IPtr<IPdfDict> filters = NewPdfDict(), filter = NewPdfDict();
            filter->Set("CFM", NewPdfName(written.cipher == kCipherAes128 ? "AESV2" : "AESV3"));
            filters->Set("StdCF", filter);
            dict->Set("CF", filters);
            for (const char* key : {"StmF", "StrF"}) dict->Set(key, NewPdfName("StdCF"));
        }
        SecurityHandlerState opened;
        ASSERT_TRUE(Open(opened, dict, "u"));
        // The key has to be found again from the dictionary and the password, not just some key
        // that passes the check.
        EXPECT_EQ(opened.fileKey, written.fileKey);
        const IPtr<IPdfObj> plain = DecryptObject(opened, stream, 70000, 3);
        EXPECT_EQ(DataOf(plain), kFileId);
        EXPECT_EQ(GetStringBytes(AsArray(AsDict(plain)->Get("A"))->Get(1)), "text");
    }
    SecurityHandlerState state;
    EXPECT_FALSE(PrepareStandardEncryption(state, 7, "u", "o", -4, kFileId));
    EXPECT_FALSE(state.ready);
}

// Up to revision 4 passwords are bytes of PDFDocEncoding, where the euro sign is A0 and U+0161 is
// 9D; text without such bytes stays as typed. Revision 6 takes UTF-8 after SASLprep, which turns
// U+00AA into "a", drops the soft hyphen U+00AD, and makes a wide A and a wide space plain ones.
TEST(Security, PasswordsAreWrittenAsOtherReadersTypeThem) {
    const struct {
        int revision;
        const char *typed, *bytes;
    } cases[] = {
        {3, "p\u00E4ss", "p\xE4ss"},
        {3, "\u20AC\u0161", "\xA0\x9D"},
        {3, "\u0416", "\xD0\x96"},  // has no single byte
        {3, "p\xE4ss", "p\xE4ss"},  // was no UTF-8
        {6, "S\u00AAL\u00ADprep", "SaLprep"},
        {6, "\uFF21\u3000\u00E4", "A \u00E4"},
    };
    for (const auto& c : cases) EXPECT_EQ(PreparePassword(c.typed, c.revision), c.bytes);

    // Both forms open the file.
    SecurityHandlerState written;
    ASSERT_TRUE(PrepareStandardEncryption(written, 1, "p\u00E4ss", "", -4, kFileId));
    // Row 1 lends its version, revision, key length and permissions, which have to match strength
    // 1 and the -4 above. Only /O and /U are replaced.
    const IPtr<IPdfDict> dict = EncryptDictOf(kFiles[1]);
    dict->Set("O", NewPdfLitStr(written.O));
    dict->Set("U", NewPdfLitStr(written.U));
    for (const char* password : {"p\u00E4ss", "p\xE4ss"}) {
        SecurityHandlerState opened;
        EXPECT_TRUE(Open(opened, dict, password));
    }
}

TEST(Security, NothingIsEncryptedWithoutRandomBytes) {
    SecurityHandlerState before, after;
    // Prepared while random bytes still come, as the encryption below needs a finished state.
    ASSERT_TRUE(PrepareAes256Encryption(before, "u", "o", -4, 5));
    // Between here and the reset stand only EXPECT checks: a failing ASSERT would leave the test
    // and keep the flag cleared for those after it.
    hasRandomBytes = false;
    EXPECT_FALSE(PrepareAes256Encryption(after, "u", "o", -4, 5) || after.ready);
    // AES needs a random initialization vector for each piece of data, so a good key alone is not
    // enough.
    EXPECT_THROW(EncryptObjectData(&before, "text", 1, 0), StreamError);
    hasRandomBytes = true;
}

// The argument holds the rights to deny, as bits. 0 gives -4, all bits set but the reserved lowest
// two; denying 4 clears one more and gives -8. With -1 only the eight rights in 0xF3C are cleared,
// which makes -3904, and unknown bits stay set.
TEST(Security, PermissionsOnlyDenyKnownRights) {
    EXPECT_EQ(MakePermissionsP(0), -4);
    EXPECT_EQ(MakePermissionsP(4), -8);
    EXPECT_EQ(MakePermissionsP(-1), ~0xF3C & ~3);
}

}  // namespace
}  // namespace tavro
