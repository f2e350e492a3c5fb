#include "app/protect/saving/protected_save.h"

#include <utility>

#include "app/protect/signing/placed_fields.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/package.h"
#include "engine/api/documents.h"
#include "engine/api/signatures.h"
#include "platform/base/text.h"

namespace rireriredor::protect {
namespace {

using namespace tavro;

constexpr char16_t kSignedWarning[] =
    u"This document carries a digital signature.\n\nSaving rewrites the whole file, so the existing signature will no "
    u"longer verify and will be reported as invalid. The signature cannot be kept across a save; to preserve it, keep "
    u"the "
    u"original file and use Save As.\n\n";
constexpr char16_t kEncryptedNote[] =
    u"This document is password protected.\n\nThe save keeps its encryption, the same permissions and the same open "
    u"password. Its permissions (owner) password is kept too -- use Protect > Password Security to set a new one.\n\n";

bool ConfirmSave(const std::u16string& warning) {
    return Confirm(warning + u"Continue and save?", u"Save");
}

const char16_t* FailureText(const Protection& protection) {
    const bool isStamped = !protection.timeStampServer.empty();
    if (protection.signature) {
        return isStamped
                   ? u"The document could not be signed and time-stamped (pdfCloseAndSignFile). Is the TSA reachable?"
                   : u"The document could not be signed (pdfCloseAndSignFile).";
    }
    if (isStamped) return u"The time stamp could not be obtained (pdfAddDocTimeStamp). Is the TSA reachable?";
    return protection.encryption ? u"The document could not be written encrypted (pdfCloseFileEx)."
                                 : u"The document could not be written (pdfCloseFile).";
}

bool WriteSigned(Handle document, const std::u16string& path, const Protection& protection,
                 const TSaveOptions& options) {
    const SignatureSettings signature = protection.signature ? *protection.signature : SignatureSettings();
    TSigning signing{.certificatePath = signature.certificatePath,
                     .certificatePassword = signature.certificatePassword,
                     .reason = signature.reason,
                     .location = signature.location,
                     .contact = signature.contact,
                     .field = protection.signatureField,
                     .timeStampServer = base::EncodeUtf8(protection.timeStampServer)};
    if (signing.timeStampServer.empty()) return pdfSaveSignedCopy(document, path.c_str(), signing, &options);

    bool isWritten = false;
    RunWithProgress(u"Time Stamp", u"Waiting for " + protection.timeStampServer, [&](Progress& progress) {
        signing.isCancelled = [&] { return progress.Cancelled(); };
        isWritten = pdfSaveSignedCopy(document, path.c_str(), signing, &options);
    });
    return isWritten;
}

bool WritePending(Handle document, const std::u16string& path, const PendingProtection& pending,
                  std::u16string& error) {
    const std::vector<PlacedField> placed = ActivePlacements();
    const Protection protection{.encryption = pending.NewEncryption(),
                                .signature = pending.signature ? &*pending.signature : nullptr,
                                .signatureField = placed.empty() ? 0 : placed.back().field,
                                .timeStampServer = pending.timeStampServer};
    if (WriteWithProtection(document, path, protection, error)) return true;
    error += u'\n' + base::Utf8CStringToWide(pdfLastMessage(document));
    return false;
}

// Without this offer, a time-stamp server that is down or a missing certificate would keep the user's edits from ever
// being saved.
bool OfferToDoWithout(PendingProtection& pending, const std::u16string& error) {
    const bool isStamped = !pending.timeStampServer.empty();
    const std::u16string question =
        error + u"\n\nSave the document without the " + (isStamped ? u"time stamp?" : u"signature?");
    if (!Ask(question, u"Save", Tone::Warning, Enter::Declines)) return false;
    isStamped ? pending.timeStampServer.clear() : pending.signature.reset();
    return true;
}

}  // namespace

bool WriteWithProtection(Handle document, const std::u16string& path, const Protection& protection,
                         std::u16string& error) {
    const WaitCursor wait;
    TProtection passwords{};
    TSaveOptions options{.keepProtection = !protection.encryption};
    if (const EncryptionSettings* settings = protection.encryption) {
        passwords = {settings->openPassword.c_str(), settings->permissionsPassword.c_str(),
                     static_cast<uint32_t>(settings->keyStrength), settings->deniedPermissions};
        options.protection = &passwords;
    }
    const bool isSigned = protection.signature || !protection.timeStampServer.empty();
    if (isSigned ? WriteSigned(document, path, protection, options) : pdfSaveCopy(document, path.c_str(), &options))
        return true;
    error = FailureText(protection);
    return false;
}

bool PrePostSaveWarning(Handle document, const std::u16string&, std::u16string& message) {
    ProtectionHistory& history = ActiveHistory();
    if (history.saveWarningConfirmed) return true;
    std::u16string warning;
    if (pdfImportSignatureCount(document) > 0) warning += kSignedWarning;
    if (IsFileEncrypted() && !ActiveProtection().encryption && !history.savedEncryption) warning += kEncryptedNote;
    if (warning.empty()) return true;
    history.saveWarningConfirmed = ConfirmSave(warning);
    if (!history.saveWarningConfirmed) message = u"The save was stopped so the document could be left as it is.";
    return history.saveWarningConfirmed;
}

bool SaveWithPendingProtection(Handle document, const std::u16string& path, std::u16string& error,
                               std::string& password) {
    PendingProtection& pending = ActiveProtection();
    while (!WritePending(document, path, pending, error)) {
        if (!pending.signature && pending.timeStampServer.empty()) return false;
        if (!std::exchange(pending.hasFailed, true)) {
            error += u"\n\nThe next save tries again; if that fails too, the document can be saved without.";
            return false;
        }
        if (!OfferToDoWithout(pending, error)) return false;
    }
    // Nobody has agreed to lose the signature that was just made.
    if (pending.signature || !pending.timeStampServer.empty()) ActiveHistory().saveWarningConfirmed = false;
    if (pending.encryption) {
        ActiveHistory().savedEncryption = pending.encryption;
        password = pending.encryption->openPassword;
    }
    return true;
}

bool ConfirmCopyWithoutSignatures() {
    return ConfirmSave(
        u"This document carries a digital signature.\n\nThe copy has to be written as a whole new file, so in the copy "
        u"the existing signature will no longer verify and will be reported as invalid. The original file keeps "
        u"it.\n\n");
}

}  // namespace rireriredor::protect
