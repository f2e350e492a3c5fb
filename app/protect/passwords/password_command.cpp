/*
 * Runs the password security command: it works out the present settings and a summary of the file,
 * shows the dialog, then follows the answer. New security either waits for the next save or goes
 * into an encrypted copy at once, while removing it writes an unprotected copy. Where the file on
 * disk has restrictions, its permissions password is called for before they are replaced, and the
 * engine tests it against the active document. A password that was never given here is carried
 * along as a "keeps" flag in place of its text.
 */
#include "app/protect/passwords/password_command.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <vector>

#include "app/protect/passwords/password_dialog.h"
#include "app/protect/passwords/security_summary.h"
#include "app/protect/saving/copies.h"
#include "app/shell/dialogs/password_prompt.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/documents/tabs/file_on_disk.h"
#include "app/shell/package.h"
#include "app/shell/shown_names.h"
#include "engine/api/imports.h"
#include "platform/base/text.h"

namespace rireriredor::protect {
namespace {

constexpr char16_t kTitle[] = u"Password Security", kRemoveTitle[] = u"Remove Security";

bool IsRestricted(const FileOnDisk& file) {
    // The metadata flag shares these bits but forbids the user nothing, so it is masked out.
    return (file.deniedPermissions & ~uint32_t{tavro::kMetadataInClear}) != 0;
}

// How the file on disk is protected. Nothing when the user does not wait for it.
std::optional<std::u16string> Summary() {
    constexpr std::u16string_view kShown[] = {u"Security Method",      u"Encryption", u"Open Password",
                                              u"Permissions Password", u"Printing",   u"Changing the Document",
                                              u"Content Copying"};
    constexpr int kInLine = 3;
    const auto properties = std::make_shared<std::vector<SecurityProperty>>();
    // Path and password are taken now and by value, and the result is shared, so the reading does
    // not depend on this function's locals if the user stops waiting.
    const auto read = [properties, path = ActivePath(), password = OpenPassword()](Progress&) {
        *properties = SecurityPropertiesOfFile(path, password);
    };
    if (!RunOrLeave(kTitle, u"Reading " + ActiveFileName() + u"...", read, Appears::WhenItTakesLong)) return {};
    std::u16string text;
    int written = 0;
    for (const auto& [name, value] : *properties) {
        if (!std::ranges::count(kShown, name)) continue;
        // Three properties go on a line: the second and third follow after spaces, the fourth and
        // seventh begin a new line, and the first has nothing before it.
        if (written) text += written % kInLine ? u"    " : u"\n";
        text += name + u": " + value;
        ++written;
    }
    if (ActiveProtection().encryption)
        return text + u"\n(This changes with the next save, to the security that you have set.)";
    return IsFileEncrypted() ? text + u"\n(A save keeps all of this.)" : text;
}

bool IsOwners(const std::string& password) {
    return tavro::pdfImportIsOwnerPassword(ActiveDocument(), password.c_str());
}

// What the next save would protect the file with. Of its two passwords one may never have been given here.
EncryptionSettings CurrentSettings() {
    // The sources in order of weight: security that waits for the next save, then a file without
    // encryption, then the settings remembered from a save. Only when all of these fall through
    // are the settings deduced from the file and the password that opened it.
    if (const Protection waiting = ActiveProtection(); waiting.encryption) return *waiting.encryption;
    const FileOnDisk& file = FileOf();
    if (!file.isEncrypted) return {};  // perhaps by another program, which has taken it off
    if (ActiveHistory().savedEncryption) return *ActiveHistory().savedEncryption;
    const auto opens = [](const std::string& password) {
        return tavro::pdfImportIsOpenPassword(ActiveDocument(), password.c_str()) != 0;
    };
    // Say a file needs "usr" to open and was opened with its owner password "own". Then
    // needsPassword and isOwners are true and isOpens is false: the open password is marked as
    // kept, and "own" becomes the permissions password. A restricted file that opens without a
    // password gets no open password, and its permissions password is marked as kept.
    const bool needsPassword = !opens(""), isOpens = opens(file.password), isOwners = IsOwners(file.password);
    EncryptionSettings settings{.keyStrength = file.cipher,
                                .deniedPermissions = static_cast<int32_t>(file.deniedPermissions)};
    settings.keepsOpenPassword = needsPassword && !isOpens;
    if (needsPassword && isOpens) settings.openPassword = file.password;
    // One password for everything is the open one.
    if (isOwners && !isOpens) settings.permissionsPassword = file.password;
    // Also set when one password does both jobs on a restricted file. The password then stands as
    // the open one, and the permissions field stays empty, since the dialog refuses two equal
    // passwords.
    settings.keepsPermissionsPassword = !isOwners || (isOpens && IsRestricted(file));
    return settings;
}

std::optional<std::string> AskPermissionsPassword(const std::u16string& title) {
    std::u16string answer;
    if (!RunPromptDialog(title, u"Permissions (owner) password of the document:", true, answer)) return std::nullopt;
    return base::EncodeUtf8(answer);
}

// New security takes the place of the file's restrictions, so it is for those who may lift them.
bool MayChangeSecurity(const EncryptionSettings& before, const EncryptionSettings& wanted) {
    const FileOnDisk& file = FileOf();
    // Encryption that already waits needs no new proof, because ApplyOnSave is reached only after
    // this test. The other ways through are a file without restrictions, or the permissions
    // password having been used to open the document or being part of the old or new settings.
    if (!IsRestricted(file) || ActiveProtection().encryption || IsOwners(file.password) ||
        IsOwners(before.permissionsPassword) || IsOwners(wanted.permissionsPassword))
        return true;
    const std::optional<std::string> given = AskPermissionsPassword(kTitle);
    if (given && IsOwners(*given)) return true;
    // Cancelling the prompt is no mistake and gets no warning.
    if (given) Warn(u"That is not the permissions password of the document. Its security was not changed.", kTitle);
    return false;
}

// Before revision 5 a password has one byte for each character (ISO 32000-2, 7.6.4.3.2). What a program does with
// other characters is its own affair.
std::u16string ScriptNote(const EncryptionSettings& settings) {
    // "é" (U+00E9) passes and "ł" (U+0142) does not. The euro sign lies above 0xFF, but the PDF
    // document encoding has a byte for it.
    const auto isForeign = [](char16_t unit) { return unit > 0xFF && unit != u'€'; };
    const std::u16string passwords = base::DecodeUtf8(settings.openPassword + settings.permissionsPassword);
    if (settings.keyStrength >= kAes256 || std::ranges::none_of(passwords, isForeign)) return {};
    return u"\n\nNote: with this encryption, other programs may not accept a password with characters that are not "
           u"Western European. AES 256-bit takes any.";
}

void ApplyOnSave(const EncryptionSettings& settings) {
    // Starts from the protection that already waits, so that only its encryption is replaced and
    // the rest of it stays.
    Protection protection = ActiveProtection();
    protection.encryption = settings;
    ChangeProtection(kTitle, protection);
    Inform(
        u"Password security is set and will be applied when the document is saved.\n\nTo write a protected copy right "
        u"now, use \"Save Encrypted Copy As...\"." +
            ScriptNote(settings),
        kTitle);
}

// The copy gets these settings directly; what waits for the next save of the document is not
// touched. A cancelled file dialog leaves `error` empty, and the function ends without a word.
void SaveEncryptedCopy(const EncryptionSettings& settings) {
    const std::optional<std::u16string> path = AskCopyPath(u"Save Encrypted Copy As", u"_protected");
    std::u16string error;
    if (path && WriteProtectedCopy(*path, {.encryption = settings}, nullptr, error)) {
        Inform(u"Encrypted copy written:\n" + ShownPath(*path) + u"\n\n" +
                   EncryptionMethodName(settings.keyStrength == kAes256 ? kAes256Current : settings.keyStrength) +
                   (settings.openPassword.empty() && !settings.keepsOpenPassword ? u", no open password\n"
                                                                                 : u", open password required\n") +
                   PermissionSummary(settings.deniedPermissions) + ScriptNote(settings),
               kTitle);
    }
    if (!error.empty()) Warn(u"The encrypted copy could not be written.\n\n" + error, kTitle);
}

void RemoveSecurity() {
    // The password the document was opened with is enough if it is the owner's. Otherwise one is
    // asked for, once, and it serves only as proof: it is not passed on to the writing.
    if (!IsOwners(OpenPassword())) {
        const std::optional<std::string> given = AskPermissionsPassword(kRemoveTitle);
        if (!given) return;
        if (!IsOwners(*given)) {
            return Warn(u"That is not the permissions (owner) password of the document. Its security stays as it is.",
                        kRemoveTitle);
        }
    }
    // The result is a new file; the security of the open document is not changed here.
    const std::optional<std::u16string> path = AskCopyPath(u"Save Unprotected Copy As", u"_unprotected");
    std::u16string error;
    if (path && WriteUnprotectedCopy(*path, error))
        Inform(u"Unprotected copy written:\n" + ShownPath(*path), kRemoveTitle);
    if (!error.empty()) Warn(u"Security could not be removed.\n\n" + error, kRemoveTitle);
}

}  // namespace

void ApplyPasswordSecurity() {
    // Kept apart from `settings`, which the dialog overwrites, because MayChangeSecurity needs
    // both the old and the new passwords.
    const EncryptionSettings before = CurrentSettings();
    EncryptionSettings settings = before;
    const std::optional<std::u16string> summary = Summary();
    if (!summary) return;
    const PasswordAnswer answer = RunPasswordDialog(*summary, IsFileEncrypted(), settings);
    // Leaves before MayChangeSecurity, as RemoveSecurity makes its own, stricter test.
    if (answer == PasswordAnswer::RemoveSecurity) return RemoveSecurity();
    if (answer == PasswordAnswer::Cancel || !MayChangeSecurity(before, settings)) return;
    answer == PasswordAnswer::ApplyOnSave ? ApplyOnSave(settings) : SaveEncryptedCopy(settings);
}

}  // namespace rireriredor::protect
