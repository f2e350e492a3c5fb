#include "app/protect/saving/protected_save.h"

#include <utility>

#include "app/protect/signing/placed_fields.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/saving/agreed_replacement.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/documents/tabs/document_facts.h"
#include "app/shell/package.h"
#include "engine/api/contents.h"
#include "engine/api/documents.h"
#include "engine/api/imports.h"
#include "engine/api/signatures.h"
#include "platform/base/text.h"

namespace rireriredor::protect {
namespace {

using namespace tavro;

constexpr char16_t kEncryptedNote[] =
    u"This document is password protected.\n\nThe save keeps its encryption, the same permissions and the same open "
    u"password. Its permissions (owner) password is kept too -- use Protect > Password Security to set a new one.\n\n";

bool IsSigning(const Protection& protection) {
    return protection.signature || !protection.timeStampServer.empty();
}

// Whether what is saved can be written behind the file as it is. A file that nobody has signed yet is written anew when
// it has changes, and where it has layers: they are saved as they are shown.
UpdateAnswer CanAppend(Handle document, const Protection& protection) {
    const DocumentFacts* facts = FindDocumentFacts(document);
    const bool isSigned = pdfImportSignatureCount(document) > 0 || (facts && facts->hasLockedAttachments);
    const bool isFirst = IsSigning(protection) && !IsDocumentEdited() && !pdfLayerCount(document);
    const bool keepsProtection = !protection.encryption && !protection.isTakenOff;
    return keepsProtection && (isSigned || isFirst) ? CanSaveAsUpdate(protection.signature) : UpdateAnswer::Impossible;
}

Protection PendingFor(const PendingProtection& pending) {
    return {.encryption = pending.NewEncryption(),
            .signature = pending.signature ? &*pending.signature : nullptr,
            .signatureField = pending.signature ? pending.signature->field : 0,
            .timeStampServer = pending.timeStampServer};
}

const char16_t* FailureText(const Protection& protection) {
    const bool isStamped = !protection.timeStampServer.empty();
    if (!protection.signature) return u"The time stamp could not be obtained. Can its server be reached?";
    return isStamped ? u"The document could not be signed and time-stamped. Can the time stamp's server be reached?"
                     : u"The document could not be signed.";
}

// Giving up a server that does not answer is a failure like its own: the next save offers to do without it.
Written WriteSigned(Handle document, const std::u16string& path, const Protection& protection,
                    const TSaveOptions& options, std::u16string& error) {
    const SignatureSettings signature = protection.signature ? *protection.signature : SignatureSettings();
    TSigning signing{.certificatePath = signature.certificatePath,
                     .certificatePassword = signature.certificatePassword,
                     .reason = signature.reason,
                     .location = signature.location,
                     .contact = signature.contact,
                     .field = protection.signatureField,
                     .isOnlySigned = IsPossible(CanAppend(document, protection)),
                     .timeStampServer = base::EncodeUtf8(protection.timeStampServer)};
    bool mayReplace = true;
    const Written written = SaveInBackground(path, [&](Progress& progress) {
        if (!signing.timeStampServer.empty()) progress.Report(u"Waiting for " + protection.timeStampServer);
        signing.isCancelled = [&] { return progress.Cancelled(); };
        signing.mayReplace = [&] { return mayReplace = MayReplace(path); };
        return pdfSaveSignedCopy(document, path.c_str(), signing, &options) != 0;
    });
    if (!mayReplace) return Written::Cancelled;
    if (written == Written::Yes || (written == Written::Cancelled && signing.timeStampServer.empty())) return written;
    error = FailureText(protection) + (u'\n' + base::Utf8CStringToWide(pdfLastMessage(document)));
    return Written::No;
}

Written WritePending(Handle document, const std::u16string& path, const PendingProtection& pending,
                     std::u16string& error) {
    Protection protection = PendingFor(pending);
    std::optional<FieldsOfCopy> withoutFields;  // nobody signs them
    if (!pending.signature) withoutFields.emplace(nullptr);
    if (const std::vector<PlacedField> placed = ActivePlacements(); !placed.empty())
        protection.signatureField = placed.back().field;
    return WriteWithProtection(document, path, protection, error);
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

// Asked about each time: it was this change that was agreed to.
bool ConfirmOtherComments() {
    return Confirm(
        u"Comments that were there when this document was signed are different now, or gone. Its signatures stay "
        u"valid, but whoever validates them is told so. As they cover what the comments said, that stays in the file, "
        u"where others can find it.\n\nContinue and save?",
        u"Save", Tone::Warning, Enter::Declines);
}

std::u16string LossOfSignatures(Handle document, const Protection& protection, UpdateAnswer answer) {
    if (pdfImportSignatureCount(document) < 1 || IsPossible(answer)) return {};
    const char16_t* cause = protection.encryption               ? u"new passwords change the whole file"
                            : answer == UpdateAnswer::Forbidden ? u"its signatures allow no such changes"
                            : protection.isTakenOff             ? u"the copy has to be written as a whole"
                            : IsDocumentEdited()                ? u"it has changes that were made since"
                                                                : u"this file can only be written as a whole";
    std::u16string text =
        std::u16string(u"This document is signed, and ") + cause +
        u". In the file that is written now, the signatures that are there will be reported as invalid.";
    if (IsSigning(protection) && IsDocumentEdited() && !protection.encryption && answer == UpdateAnswer::Impossible) {
        text +=
            u"\n\nTo add yours and keep them valid, take the changes back first: choose File > Revert, and sign the "
            u"document as it is on disk.";
    }
    return text;
}

}  // namespace

Written WriteWithProtection(Handle document, const std::u16string& path, const Protection& protection,
                            std::u16string& error) {
    TProtection passwords{};
    TSaveOptions options{.keepProtection = !protection.encryption};
    if (const EncryptionSettings* settings = protection.encryption) {
        passwords = ForEngine(*settings);
        options.protection = &passwords;
    }
    return IsSigning(protection) ? WriteSigned(document, path, protection, options, error)
                                 : WriteCopy(document, path, options, &error);
}

std::u16string LossOfSignatures(Handle document, const Protection& protection) {
    return LossOfSignatures(document, protection, CanAppend(document, protection));
}

std::u16string WhoKeepsSignatures() {
    return IsActiveFileUnchanged() ? u"The file " + ActiveFileName() + u" keeps them."
                                   : u"Another program has changed or removed " + ActiveFileName() +
                                         u" since it was opened here, so that file may not have them either.";
}

bool DeclinesSave(Handle document, const std::u16string& target) {
    ProtectionHistory& history = ActiveHistory();
    const Protection protection = PendingFor(ActiveProtection());
    const UpdateAnswer answer = CanAppend(document, protection);
    std::u16string warning = ActiveLosses().signatures == target ? u"" : LossOfSignatures(document, protection, answer);
    const bool isReplaced = SameName(target, ActivePath());
    const bool isLoss = !warning.empty() && (isReplaced || !IsActiveFileUnchanged());
    if (!warning.empty()) {
        warning += isReplaced ? u"\n\nTo keep the signed file beside the new one, cancel and choose Save As.\n\n"
                              : u"\n\n" + WhoKeepsSignatures() + u"\n\n";
    }
    if (IsFileEncrypted() && !history.knowsWhatIsKept && !protection.encryption && !history.savedEncryption &&
        !IsPossible(answer)) {
        warning += kEncryptedNote;
    }
    if (warning.empty()) {
        if (answer != UpdateAnswer::ChangesSignedComments || ActiveLosses().signedComments == target) return false;
        if (!ConfirmOtherComments()) return true;
        ActiveLosses().signedComments = target;
        return false;
    }
    if (!Confirm(warning + u"Continue and save?", u"Save", Tone::Warning, isLoss ? Enter::Declines : Enter::Agrees))
        return true;
    ActiveLosses().signatures = target;
    history.knowsWhatIsKept = true;
    return false;
}

Written SaveWithPendingProtection(Handle document, const std::u16string& path, std::u16string& error,
                                  std::string& password) {
    PendingProtection& pending = ActiveProtection();
    for (Written written; (written = WritePending(document, path, pending, error)) != Written::Yes;) {
        if (written == Written::Cancelled || (!pending.signature && pending.timeStampServer.empty())) return written;
        if (!std::exchange(pending.hasFailed, true)) {
            error += u"\n\nThe next save tries again; if that fails too, the document can be saved without.";
            return written;
        }
        if (!OfferToDoWithout(pending, error)) return written;
    }
    // Nobody has agreed to lose the signature that was just made.
    if (pending.signature || !pending.timeStampServer.empty()) ActiveLosses() = {};
    if (pending.encryption) {
        ActiveHistory().savedEncryption = pending.encryption;
        password = pending.encryption->openPassword;
    }
    return Written::Yes;
}

}  // namespace rireriredor::protect
