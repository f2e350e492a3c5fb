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
    std::string openPassword{}, permissionsPassword{};
    int32_t keyStrength = kAes256;
    int32_t deniedPermissions = 0;  // of tavro::DeniedPermission
    // The file has such a password, which nobody has given here. It stays as it is.
    bool keepsOpenPassword = false, keepsPermissionsPassword = false;
};

struct SignatureSettings {
    std::u16string certificatePath;
    std::string certificatePassword;
    std::u16string reason, location, contact, signerName;
    int32_t field = 0;      // an empty one of the document; 0 for an invisible signature
    bool isPlaced = false;  // the field was made for this signature, and goes with it
    std::u16string doubt;   // what those who check the signature will hold against its certificate
};

// What a file is written with. Without new encryption it is protected as the file was that its document came from.
struct Protection {
    std::optional<EncryptionSettings> encryption{};
    std::vector<SignatureSettings> signatures{};  // each is made over those before it
    std::u16string timeStampServer{};             // with signatures, these are what gets stamped
    bool isTakenOff = false;                      // the file's own encryption; only in copies
    bool isCopy = false;                          // which has the layers as they are shown; so has what is signed

    bool IsSigning() const { return !signatures.empty() || !timeStampServer.empty(); }
    bool IsEmpty() const { return !encryption && !IsSigning(); }
    // Adds a signature in place of the one that has the same field, if any. Returns the name of its signer.
    std::u16string Add(const SignatureSettings& signature);
};

// What waits for the active document's next save. A signature whose box is gone, perhaps with its page, waits no more.
Protection ActiveProtection();
// Makes what waits something else, as a step that can be undone. Boxes that were placed for signatures come and go with
// them. The document counts as changed for as long as something waits. Once saved, encryption is the file's own, and
// every later save keeps it.
void ChangeProtection(const std::u16string& label, const Protection& wanted);

bool HasPendingProtection(int32_t tab);
std::optional<tavro::TProtection> NewProtectionOf(int32_t tab);
tavro::TProtection ForEngine(const EncryptionSettings& settings);  // points to the passwords there
// Opens what is written with these settings; `former` opens the file that its document came from.
std::string PasswordFor(const EncryptionSettings& settings, const std::string& former);
std::string PasswordOfCopiesOf(int32_t tab);

// What a tab remembers over its saves.
struct ProtectionHistory {
    // The user's own, for the dialog to show again for as long as the file has it.
    std::optional<EncryptionSettings> savedEncryption;
    bool knowsWhatIsKept = false;  // of the passwords
    std::u16string agreedTo;       // what others will be told of the signatures of the opened file
};
ProtectionHistory& ActiveHistory();

// The password that opens the active document's file.
std::string OpenPassword();
bool IsFileEncrypted();

}  // namespace rireriredor::protect
