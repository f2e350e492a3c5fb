/*
 * Keeps, for each document, the encryption and signatures that its next save is to apply, and for
 * each tab what it remembers over its saves. Changes go through Replace, which swaps the waiting
 * protection and the form fields placed for its signatures in one edit, and undo and redo call it
 * again with the two states exchanged. Readers get a filtered copy without the signatures whose
 * field no longer exists. The rest turns settings into the engine's form and works out which
 * password opens a written file.
 */
#include "app/protect/pending_protection.h"

#include <algorithm>

#include "app/shell/documents/saving/saving.h"
#include "app/shell/documents/tabs/file_on_disk.h"
#include "app/shell/package.h"
#include "engine/api/fields.h"

namespace rireriredor::protect {
namespace {

PerDocument<Protection> pending;
PerTab<ProtectionHistory> history;

tavro::Handle DocumentOf(int32_t tab) {
    if (tab == ActiveTab()) return ActiveDocument();
    return tab >= 0 && tab < TabCount() ? Tabs()[static_cast<size_t>(tab)].document : nullptr;
}

int32_t PageOf(tavro::Handle document, int32_t field) {
    tavro::TFieldInfo info;
    return tavro::pdfGetFieldInfo(document, field, &info) ? info.page : 0;
}

// Filters a copy and leaves the stored protection alone, so a signature counts again once its
// deleted field is restored. Field 0 stands for an invisible signature and is never looked up.
Protection ProtectionOf(int32_t tab) {
    Protection waiting = pending.At(tab);
    std::erase_if(waiting.signatures, [document = DocumentOf(tab)](const SignatureSettings& signature) {
        tavro::TFieldInfo info;
        return signature.field && !tavro::pdfGetFieldInfo(document, signature.field, &info);
    });
    return waiting;
}

std::vector<int32_t> PlacedFields(const Protection& protection) {
    std::vector<int32_t> fields;
    for (const SignatureSettings& signature : protection.signatures) {
        if (signature.isPlaced) fields.push_back(signature.field);
    }
    return fields;
}

// Only the difference between the two states touches the document: with placed fields {7} before
// and {7, 9} after, 7 is left alone and 9 is restored. If the edit cannot be opened, nothing
// changes and the result is false.
bool Replace(const std::u16string& label, int32_t page, const Protection& before, const Protection& after) {
    const std::vector<int32_t> gone = PlacedFields(before), back = PlacedFields(after);
    const tavro::Handle document = ActiveDocument();
    EditScope scope(label, page);
    if (!scope.IsOpen()) return false;
    scope.KeepClean();
    for (const int32_t field : gone) {
        if (std::ranges::count(back, field)) continue;
        // The page has to be asked for while the field exists, so before deleting here and after
        // restoring below.
        scope.AddPage(PageOf(document, field));
        tavro::pdfDeleteField(document, field);
    }
    for (const int32_t field : back) {
        if (std::ranges::count(gone, field)) continue;
        tavro::pdfRestoreField(document, field);  // not when it has only just been made
        scope.AddPage(PageOf(document, field));
    }
    *pending = after;
    UpdateDirty();
    return true;
}

}  // namespace

// The new signature goes to the end even when it replaces one, and the order counts in signing:
// with fields 5 and 8, adding 5 again gives 8, 5. Invisible signatures share field 0, so a second
// one replaces the first.
std::u16string Protection::Add(const SignatureSettings& signature) {
    std::u16string former;
    const auto same = std::ranges::find(signatures, signature.field, &SignatureSettings::field);
    if (same != signatures.end()) {
        former = same->signerName;
        signatures.erase(same);
    }
    signatures.push_back(signature);
    return former;
}

Protection ActiveProtection() {
    return ProtectionOf(ActiveTab());
}

void ChangeProtection(const std::u16string& label, const Protection& wanted) {
    // Taken unfiltered, so that undo puts back exactly what was stored.
    const Protection before = *pending;
    const int32_t page = CurrentPage();
    EditScope scope(label, page);
    scope.KeepClean();
    if (!Replace(label, page, before, wanted)) return;
    PushUndo({.label = label,
              .undo = [=] { return Replace(label, page, wanted, before); },
              .redo = [=] { return Replace(label, page, before, wanted); },
              .page = page,
              .keepsClean = true});
}

bool HasPendingProtection(int32_t tab) {
    return !ProtectionOf(tab).IsEmpty();
}

std::optional<tavro::TProtection> NewProtectionOf(int32_t tab) {
    const std::optional<EncryptionSettings>& settings = pending.At(tab).encryption;
    return settings ? std::optional(ForEngine(*settings)) : std::nullopt;
}

// The result borrows the password strings, so `settings` must stay alive and unchanged for as long
// as the engine uses it.
tavro::TProtection ForEngine(const EncryptionSettings& settings) {
    return {.openPassword = settings.openPassword.c_str(),
            .ownerPassword = settings.permissionsPassword.c_str(),
            .strength = static_cast<uint32_t>(settings.keyStrength),
            .deniedPermissions = settings.deniedPermissions,
            .keepsOpenPassword = settings.keepsOpenPassword,
            .keepsOwnerPassword = settings.keepsPermissionsPassword};
}

std::string PasswordFor(const EncryptionSettings& settings, const std::string& former) {
    // A new open password may be empty, and then the file opens without one. When the old one is
    // kept, a new permissions password is preferred, because `former` may be the permissions
    // password that it replaces.
    if (!settings.keepsOpenPassword) return settings.openPassword;
    return settings.permissionsPassword.empty() ? former : settings.permissionsPassword;
}

std::string PasswordOfCopiesOf(int32_t tab) {
    const std::string former = FileOf(tab).password;
    const std::optional<EncryptionSettings>& settings = pending.At(tab).encryption;
    return settings ? PasswordFor(*settings, former) : former;
}

ProtectionHistory& ActiveHistory() {
    return *history;
}

std::string OpenPassword() {
    return HasDocument() ? FileOf().password : "";
}

bool IsFileEncrypted() {
    return HasDocument() && FileOf().isEncrypted;
}

}  // namespace rireriredor::protect
