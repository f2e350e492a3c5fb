#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/api/save.h"

// What the user has asked for in the dialogs and the next save applies. Passwords are UTF-8, and only ever in memory.
namespace rireriredor::protect {

enum KeyStrength : int32_t { kRc4Short = 0, kRc4 = 1, kRc4Extended = 2, kAes128 = 3, kAes256 = 4, kAes256Current = 5 };

struct EncryptionSettings {
    std::string openPassword, permissionsPassword;
    int32_t keyStrength = kAes256;
    int32_t deniedPermissions = 0;  // of tavro::DeniedPermission
};

struct SignatureSettings {
    std::u16string certificatePath;
    std::string certificatePassword;
    std::u16string reason, location, contact, signerName;
    int32_t field = 0;     // an empty one of the file that is to be signed
    std::u16string doubt;  // what those who check the signature will hold against its certificate
};

struct PendingProtection {
    std::optional<EncryptionSettings> encryption;
    std::optional<SignatureSettings> signature;
    std::u16string timeStampServer;
    bool hasFailed = false;  // at a save, since the signature or the time stamp was asked for

    const EncryptionSettings* NewEncryption() const { return encryption ? &*encryption : nullptr; }
};

// Pending protection is an unsaved change: a save and a revert clear it, and whoever sets it marks the document dirty.
// Once saved, encryption is the file's own, and every later save keeps it.
PendingProtection& ActiveProtection();
bool HasPendingProtection(int32_t tab);
std::optional<tavro::TProtection> NewProtectionOf(int32_t tab);
tavro::TProtection ForEngine(const EncryptionSettings& settings);  // points to the passwords there

// What a tab remembers over its saves.
struct ProtectionHistory {
    std::optional<EncryptionSettings> savedEncryption;  // the user's own, for the dialog to show again
    bool knowsWhatIsKept = false;                       // of the passwords
};
ProtectionHistory& ActiveHistory();

// What the user has agreed to, and for which file. It does not hold for another, nor for one that was opened anew.
struct AgreedLosses {
    std::u16string signatures;
    std::u16string signedComments;  // they may be different from what signers saw, and Validate says so
};
AgreedLosses& ActiveLosses();

// The password that opened the active document's file.
std::string OpenPassword();
bool IsFileEncrypted();

}  // namespace rireriredor::protect
