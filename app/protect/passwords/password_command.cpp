#include "app/protect/passwords/password_command.h"

#include <algorithm>

#include "app/protect/passwords/password_dialog.h"
#include "app/protect/passwords/security_summary.h"
#include "app/protect/saving/copies.h"
#include "app/shell/dialogs/password_prompt.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/documents/tabs/document_facts.h"
#include "app/shell/package.h"
#include "engine/api/imports.h"
#include "platform/base/text.h"

namespace rireriredor::protect {
namespace {

constexpr char16_t kTitle[] = u"Password Security", kRemoveTitle[] = u"Remove Security";

std::u16string Summary() {
    constexpr std::u16string_view kShown[] = {u"Security Method",      u"Encryption", u"Open Password",
                                              u"Permissions Password", u"Printing",   u"Changing the Document",
                                              u"Content Copying"};
    constexpr int kInLine = 3;
    std::u16string text;
    int written = 0;
    for (const auto& [name, value] : SecurityPropertiesOfFile(ActivePath(), OpenPassword())) {
        if (!std::ranges::count(kShown, name)) continue;
        if (written) text += written % kInLine ? u"    " : u"\n";
        text += name + u": " + value;
        ++written;
    }
    if (ActiveProtection().NewEncryption()) return text + u"\n(pending: the security you set will be applied on Save)";
    return IsFileEncrypted() ? text + u"\n(the document's own encryption and permissions will be re-applied on Save)"
                             : text;
}

// What the next save would write. A file does not tell its permissions password.
EncryptionSettings CurrentSettings() {
    if (ActiveProtection().encryption) return *ActiveProtection().encryption;
    if (ActiveHistory().savedEncryption) return *ActiveHistory().savedEncryption;
    const DocumentFacts* facts = FindDocumentFacts(ActiveDocument());
    if (!facts || !facts->encrypted) return {};
    const bool isOwners = tavro::pdfImportIsOwnerPassword(ActiveDocument(), facts->password.c_str());
    const bool isRestricted = facts->deniedPermissions & ~uint32_t{tavro::kMetadataInClear};
    EncryptionSettings settings{"", "", facts->cipher, static_cast<int32_t>(facts->deniedPermissions)};
    (isOwners && isRestricted ? settings.permissionsPassword : settings.openPassword) = facts->password;
    return settings;
}

std::optional<std::string> AskPermissionsPassword(const std::u16string& title) {
    std::u16string answer;
    if (!RunPromptDialog(title, u"Permissions (owner) password of the document:", true, answer)) return std::nullopt;
    return base::EncodeUtf8(answer);
}

// New security takes the place of the file's restrictions, so it is for those who may lift them.
bool MayChangeSecurity(const EncryptionSettings& before, const EncryptionSettings& wanted) {
    const DocumentFacts* facts = FindDocumentFacts(ActiveDocument());
    if (!facts || !(facts->deniedPermissions & ~uint32_t{tavro::kMetadataInClear}) ||
        ActiveProtection().NewEncryption())
        return true;
    const auto isOwners = [](const std::string& password) {
        return tavro::pdfImportIsOwnerPassword(ActiveDocument(), password.c_str());
    };
    if (isOwners(facts->password) || isOwners(before.permissionsPassword) || isOwners(wanted.permissionsPassword))
        return true;
    const std::optional<std::string> given = AskPermissionsPassword(kTitle);
    if (given && isOwners(*given)) return true;
    if (given) Warn(u"That is not the permissions password of the document. Its security was not changed.", kTitle);
    return false;
}

// Before revision 5 a password has one byte for each character (ISO 32000-2, 7.6.4.3.2). What a program does with
// other characters is its own affair.
std::u16string ScriptNote(const EncryptionSettings& settings) {
    const auto isForeign = [](char16_t unit) { return unit > 0xFF && unit != u'€'; };
    const std::u16string passwords = base::DecodeUtf8(settings.openPassword + settings.permissionsPassword);
    if (settings.keyStrength >= kAes256 || std::ranges::none_of(passwords, isForeign)) return {};
    return u"\n\nNote: with this encryption, other programs may not accept a password with characters that are not "
           u"Western European. AES 256-bit takes any.";
}

void ApplyOnSave(const EncryptionSettings& settings) {
    ActiveProtection().encryption = settings;
    MarkDocumentDirty();
    Inform(
        u"Password security is set and will be applied when the document is saved.\n\nTo write a protected copy right "
        u"now, use \"Save Encrypted Copy As...\"." +
            ScriptNote(settings),
        kTitle);
}

void SaveEncryptedCopy(const EncryptionSettings& settings) {
    const std::optional<std::u16string> path = AskCopyPath(u"Save Encrypted Copy As", u"_protected");
    std::u16string error;
    if (path && WriteProtectedCopy(*path, {.encryption = &settings}, nullptr, error)) {
        Inform(u"Encrypted copy written:\n" + *path + u"\n\n" +
                   EncryptionMethodName(settings.keyStrength == kAes256 ? kAes256Current : settings.keyStrength) +
                   (settings.openPassword.empty() ? u", no open password\n" : u", open password required\n") +
                   PermissionSummary(settings.deniedPermissions) + ScriptNote(settings),
               kTitle);
    }
    if (!error.empty()) Warn(u"The encrypted copy could not be written.\n\n" + error, kTitle);
}

// A file with one password for everything was opened with the permissions password.
void RemoveSecurity() {
    const DocumentFacts* facts = FindDocumentFacts(ActiveDocument());
    const bool isGiven = facts && tavro::pdfImportIsOwnerPassword(ActiveDocument(), facts->password.c_str());
    const std::optional<std::string> password = isGiven ? facts->password : AskPermissionsPassword(kRemoveTitle);
    const auto path = password ? AskCopyPath(u"Save Unprotected Copy As", u"_unprotected") : std::nullopt;
    std::u16string error;
    if (path && WriteUnprotectedCopy(*path, *password, error))
        Inform(u"Unprotected copy written:\n" + *path, kRemoveTitle);
    if (!error.empty()) Warn(u"Security could not be removed.\n\n" + error, kRemoveTitle);
}

}  // namespace

void ApplyPasswordSecurity() {
    const EncryptionSettings before = CurrentSettings();
    EncryptionSettings settings = before;
    const PasswordAnswer answer = RunPasswordDialog(Summary(), IsFileEncrypted(), settings);
    if (answer == PasswordAnswer::RemoveSecurity) return RemoveSecurity();
    if (answer == PasswordAnswer::Cancel || !MayChangeSecurity(before, settings)) return;
    answer == PasswordAnswer::ApplyOnSave ? ApplyOnSave(settings) : SaveEncryptedCopy(settings);
}

}  // namespace rireriredor::protect
