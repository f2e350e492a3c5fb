#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "engine/cos/filters.h"
#include "engine/cos/object.h"

namespace tavro {

enum SecurityCipher : int32_t {
    kCipherNone = -1,  // the "Identity" crypt filter
    kCipherRc4Short = 0,
    kCipherRc4 = 1,
    kCipherAes128 = 2,
    kCipherAes256 = 3
};

// Keys and parameters of the Standard security handler: of an opened file, or of one that is being written. Any number
// of threads may use a ready state. The keys are wiped with it.
struct SecurityHandlerState {
    SecurityHandlerState() = default;
    ~SecurityHandlerState();
    SecurityHandlerState(const SecurityHandlerState&) = delete;
    SecurityHandlerState& operator=(const SecurityHandlerState&) = delete;

    bool ready = false;         // a password was accepted, or the keys for writing are made
    bool takesPassword = true;  // false for another handler than the Standard one, such as that for certificates
    int32_t cipher = kCipherRc4Short;
    int32_t V = 0, R = 0;
    int32_t keyLength = 0;  // bytes
    int32_t P = 0;
    std::string O, U;
    std::string fileKey;
    std::string password;  // that the file was opened with
    std::string id;        // of the file, at most 16 bytes
    std::string UE, OE, Perms;

    // A file can name another cipher, or none, for each of its kinds of data.
    int32_t stringCipher = kCipherRc4Short, streamCipher = kCipherRc4Short, embeddedFileCipher = kCipherRc4Short;
    std::map<std::string, int32_t> cryptFilters;  // the ciphers that single streams can ask for by name
    std::string embeddedFileFilter;               // the one of attachments that ask for none
    bool encryptMetadata = true;

    // Whether only attachments are encrypted: all else can be read without a password.
    bool PagesArePlain() const { return stringCipher == kCipherNone && streamCipher == kCipherNone; }
};

// Opens an encrypted file. `encrypt` is the trailer's resolved /Encrypt dictionary, `firstId` the first string of its
// /ID; `resolve` follows references inside the dictionary. False, with the state not ready: the password is wrong or
// the handler is unknown. The given password, in UTF-8, is tried as the user's and as the owner's.
bool OpenSecurityHandler(SecurityHandlerState& state, const IPtr<IPdfDict>& encrypt, const std::string& firstId,
                         const std::string& password, bool tryEmptyPasswordFirst, const ObjectResolver& resolve);

// Whether the password lifts the restrictions of an opened file, and whether it opens it without lifting them.
bool IsOwnerPassword(const SecurityHandlerState& state, const std::string& password);
bool IsUserPassword(const SecurityHandlerState& state, const std::string& password);

// Decrypts all strings and the stream data of one object as it was read from the file, and returns the object to use in
// its place. Only for objects that stand in the file by themselves: what comes out of an object stream is plain
// already, and so is the encryption dictionary. An encrypted attachment of a file that is read without its password
// comes out locked.
IPtr<IPdfObj> DecryptObject(const SecurityHandlerState& state, const IPtr<IPdfObj>& object, int32_t objNum,
                            uint16_t generation);

// Whether the stream's data is still encrypted. Then it names the crypt filter that it needs.
bool IsLocked(const IPdfDict& stream);
// Takes the crypt filter off a stream whose data is plain, whatever it says.
void RemoveCryptFilter(IPdfDict& stream);
// What is to be written for an object where attachments are the only encrypted data: one that is plain has to say so.
IPtr<IPdfObj> BesideLockedAttachments(const IPtr<IPdfObj>& object);

// Passwords that a new file takes over from an opened one, in place of those that are given. Nobody has to know them.
struct KeptPasswords {
    const SecurityHandlerState* opened = nullptr;
    bool user = false, owner = false;
};

// Keys for writing. `keyStrength`: 0 RC4 with 40 bits, 1 and 2 RC4 with 128 bits, 3 AES with 128 bits. False when the
// strength is another, a password can't be kept under it, or the system has no random bytes; then nothing may be
// written.
[[nodiscard]] bool PrepareStandardEncryption(SecurityHandlerState& state, int keyStrength,
                                             const std::string& userPassword, const std::string& ownerPassword, int P,
                                             const std::string& fileId, const KeptPasswords& kept = {});
// Prepares AES with 256 bits, revision 5 or 6.
[[nodiscard]] bool PrepareAes256Encryption(SecurityHandlerState& state, const std::string& userPassword,
                                           const std::string& ownerPassword, int P, int R,
                                           const KeptPasswords& kept = {});

// Whether keys of this strength take two passwords for one: only their first bytes count.
bool AreSamePasswords(int keyStrength, const std::string& one, const std::string& other);

// Random bytes for a file's identifier and for vectors. Throws StreamError when the system has none.
std::string RandomBytes16();

// The serialiser's encryption callback (StringEncryptFn); `state` is a SecurityHandlerState. Throws StreamError when
// the system has no random bytes.
std::string EncryptObjectData(void* state, std::string_view plain, uint32_t objNum, uint16_t generation);

// Data that stays as it is in an encrypted file: the /Contents of a signature, and streams that name the "Identity"
// crypt filter.
bool IsSignatureDictionary(const IPdfDict& dict);
bool HasIdentityCryptFilter(const IPdfDict& stream);

// The /P value for a set of denied rights: 4 print, 8 modify, 0x10 copy, 0x20 annotate, 0x100 fill forms, 0x200 extract
// for accessibility, 0x400 assemble, 0x800 print in high quality.
int MakePermissionsP(int deniedBits);

}  // namespace tavro
