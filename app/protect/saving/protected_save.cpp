/*
 * Writes the active document with its waiting encryption, signatures and time stamp, and asks the
 * user beforehand about what the write would do to signatures already there. CanAppend decides
 * whether the result can go behind the existing file as an update, and the questions and the
 * signing both follow its answer. ConfirmCopy and DeclinesSave only ask, while WriteWithProtection
 * picks the signing or the plain write. SaveWithPendingProtection wraps that in a loop which can
 * drop a time stamp or signatures that keep failing, and records new encryption once the file is
 * written.
 */
#include "app/protect/saving/protected_save.h"

#include <utility>

#include "app/protect/saving/spoiled_signatures.h"
#include "app/protect/signing/placed_fields.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/saving/agreed_replacement.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/documents/tabs/document_facts.h"
#include "app/shell/documents/tabs/file_on_disk.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/package.h"
#include "app/shell/shown_names.h"
#include "engine/api/contents.h"
#include "engine/api/documents.h"
#include "engine/api/imports.h"
#include "engine/api/listings.h"
#include "engine/api/signatures.h"
#include "platform/base/text.h"

namespace rireriredor::protect {
namespace {

using namespace tavro;

constexpr char16_t kEncryptedNote[] =
    u"This document is password protected.\n\nThe save keeps its encryption, the same permissions and the same open "
    u"password. Its permissions (owner) password is kept too -- use Protect > Password Security to set a new one.\n\n";

// Whether what is saved can be written behind the file as it is. A file that nobody has signed yet, or whose signatures
// are broken, is written anew when it has changes, and where it has layers: they are saved as they are shown.
UpdateAnswer CanAppend(Handle document, const Protection& protection) {
    const bool isSigned = HoldingSignatures();
    const bool isFirst = protection.IsSigning() && !IsDocumentEdited() && !pdfLayerCount(document);
    // New or removed encryption affects the whole file, so either one rules out an update before
    // CanSaveAsUpdate is asked.
    const bool keepsProtection = !protection.encryption && !protection.isTakenOff;
    return keepsProtection && (isSigned || isFirst) ? CanSaveAsUpdate(!protection.signatures.empty())
                                                    : UpdateAnswer::Impossible;
}

const char16_t* FailureText(const Protection& protection) {
    const bool isStamped = !protection.timeStampServer.empty();
    if (protection.signatures.empty()) return u"The time stamp could not be obtained. Can its server be reached?";
    return isStamped ? u"The document could not be signed and time-stamped. Can the time stamp's server be reached?"
                     : u"The document could not be signed.";
}

TSigning SigningFor(const SignatureSettings& signature) {
    return {.certificatePath = signature.certificatePath,
            .certificatePassword = signature.certificatePassword,
            .reason = signature.reason,
            .location = signature.location,
            .contact = signature.contact,
            .field = signature.field ? signature.field : kNewInvisibleField};
}

// The first signature fills the result itself and the others queue in `later`, in order: A, B, C
// becomes A with later {B, C}. An empty certificate path marks the first place as still free, so
// each signature needs a path. With a time stamp alone, no certificate is filled in.
TSigning SigningOf(const Protection& protection) {
    TSigning signing;
    for (const SignatureSettings& signature : protection.signatures) {
        signing.certificatePath.empty() ? void(signing = SigningFor(signature))
                                        : signing.later.push_back(SigningFor(signature));
    }
    return signing;
}

// Giving up a server that does not answer is a failure like its own: the next save offers to do without it.
Written WriteSigned(Handle document, const std::u16string& path, const Protection& protection,
                    const TSaveOptions& options, std::u16string& error) {
    TSigning signing = SigningOf(protection);
    // Judged by the same rule as the questions put to the user, so that what is written matches
    // what they were told.
    signing.isOnlySigned = IsPossible(CanAppend(document, protection));
    signing.timeStampServer = base::EncodeUtf8(protection.timeStampServer);
    bool mayReplace = true;
    const Written written = SaveInBackground(path, [&](Progress& progress) {
        if (!signing.timeStampServer.empty()) progress.Report(u"Waiting for " + protection.timeStampServer);
        signing.isCancelled = [&] { return progress.Cancelled(); };
        // The answer is kept outside the callback because a refused replacement must end as
        // Cancelled. Taken for a failed signing, it would lead to the offer to save without the
        // signatures. After a cancel the question is not asked at all.
        signing.mayReplace = [&] { return !progress.Cancelled() && (mayReplace = MayReplace(path)); };
        return pdfSaveSignedCopy(document, path.c_str(), signing, &options) != 0;
    });
    if (!mayReplace) return Written::Cancelled;
    // A cancel counts as the user's own only when no time stamp was wanted. With a server set, it
    // falls through and gets an error text, so the caller can count it as a failure.
    if (written == Written::Yes || (written == Written::Cancelled && signing.timeStampServer.empty())) return written;
    error = FailureText(protection) + (u'\n' + EngineLastMessage(document));
    return Written::No;
}

PerDocument<bool> hasFailedToSign;  // at an earlier save

// Without this offer, a time-stamp server that is down or a missing certificate would keep the user's edits from ever
// being saved.
bool OfferToDoWithout(Protection& protection, const std::u16string& error) {
    const bool isStamped = !protection.timeStampServer.empty();
    const char16_t* const what = isStamped                           ? u"time stamp?"
                                 : protection.signatures.size() == 1 ? u"signature?"
                                                                     : u"signatures?";
    if (!Ask(error + u"\n\nSave the document without the " + what, u"Save", Tone::Warning, Enter::Declines))
        return false;
    // One thing is given up at a time. With both a signature and a time stamp waiting, the stamp
    // goes first and the signature gets another try without it; only if that fails too is the
    // signature offered up.
    isStamped ? protection.timeStampServer.clear() : protection.signatures.clear();
    return true;
}

bool ConfirmOtherComments(const char16_t* title) {
    return Confirm(
        u"Comments that were there when this document was signed are different now, or gone. Its signatures stay "
        u"valid, but whoever validates them is told so. As they cover what the comments said, that stays in the file, "
        u"where others can find it.\n\nContinue and save?",
        title, Tone::Warning, Enter::Declines);
}

// What is signed has its layers as they are shown, but for a file that has signatures already.
bool ConfirmLayers(Handle document, const Protection& protection, UpdateAnswer answer, const char16_t* title) {
    // Only an update leaves the old layer states in the file, so a full rewrite needs no question.
    // A first signature is no concern either, as CanAppend allows it as an update only for a
    // document without layers.
    if (!IsPossible(answer) || !protection.IsSigning() || !pdfHasSwitchedLayers(document)) return true;
    return Confirm(
        u"This document is signed already, and what was signed stays as it is. The layers that you have hidden or "
        u"shown "
        u"here are in the file as they were before, not as you see them now.\n\nContinue and save?",
        title, Tone::Warning, Enter::Declines);
}

// Which signatures that the file has by now a save under any name ends, as a text for the user.
std::u16string LossOfSignatures(const Protection& protection, UpdateAnswer answer) {
    if (IsPossible(answer) || !HoldingSignatures()) return {};
    // The first cause that holds is named. New encryption leads because it forces a rewrite
    // whatever else is true, and taking changes back would not help against it.
    const char16_t* cause = protection.encryption               ? u"new passwords change the whole file"
                            : answer == UpdateAnswer::Forbidden ? u"its signatures allow no such changes"
                            : protection.isTakenOff             ? u"the copy has to be written as a whole"
                            : IsDocumentEdited()                ? u"it has changes that were made since"
                                                                : u"this file can only be written as a whole";
    std::u16string text =
        std::u16string(u"This document is signed, and ") + cause +
        u". In the file that is written now, the signatures that are there will be reported as invalid.";
    // Reverting is suggested only where the user's edits stand in the way of adding a signature as
    // an update.
    if (protection.IsSigning() && IsDocumentEdited() && !protection.encryption && answer == UpdateAnswer::Impossible) {
        text +=
            u"\n\nTo add yours and keep them valid, take the changes back first: choose File > Revert, and sign the "
            u"document as it is on disk.";
    }
    return text;
}

// What others will be told of the signatures that stay valid. The box of a copy is there only while it is looked at.
bool ConfirmChangesToldOf(Handle document, Protection protection, UpdateAnswer answer, const char16_t* title,
                          const SignaturePlacement* placement = nullptr) {
    // Signatures that a rewrite ends are the business of LossOfSignatures; here it is only about
    // those that survive an update.
    if (!IsPossible(answer) || !HoldingSignatures()) return true;
    std::optional<SpoiledSignatures> spoiled;
    {
        // The block ends the life of the temporary box before the user is asked. `protection` is a
        // copy, so the number of this box does not reach the caller, and the write makes a box of
        // its own.
        std::optional<FieldOfCopy> field;
        if (placement) protection.signatures.back().field = field.emplace(*placement).Number();
        spoiled = FindSpoiledSignatures(document, SigningOf(protection));
    }
    // Without a result from the search the answer is no, and the write does not go ahead.
    return spoiled && ConfirmSpoiledSignatures(*spoiled, title);
}

// Comments are written without a word about passwords then.
bool OnlyAttachmentsAreEncrypted(Handle document) {
    return FindDocumentFacts(document)->hasLockedAttachments && IsPossible(CanSaveAsUpdate());
}

// Whether the signatures are still to be had from the active document's file.
std::u16string WhoKeepsSignatures() {
    return IsActiveFileUnchanged() ? u"The file " + ShownName(ActivePath()) + u" keeps them."
                                   : u"Another program has changed or removed " + ShownName(ActivePath()) +
                                         u" since it was opened here, so that file may not have them either.";
}

}  // namespace

Written WriteWithProtection(Handle document, const std::u16string& path, const Protection& protection,
                            std::u16string& error) {
    // Declared out here because `options` keeps a pointer to it until the write is done. It points
    // in turn to the strings in `protection`, which must not change meanwhile.
    TProtection passwords{};
    TSaveOptions options{.keepProtection = !protection.encryption,
                         .layersAsShown = protection.isCopy || protection.IsSigning()};
    if (protection.encryption) {
        passwords = ForEngine(*protection.encryption);
        options.protection = &passwords;
    }
    return protection.IsSigning() ? WriteSigned(document, path, protection, options, error)
                                  : WriteCopy(document, path, options, &error);
}

bool ConfirmCopy(Handle document, const Protection& protection, const SignaturePlacement* placement) {
    const char16_t* const title = u"Save Copy";
    if (!JudgeSignatures()) return false;
    const UpdateAnswer answer = CanAppend(document, protection);
    const std::u16string loss = LossOfSignatures(protection, answer);
    // When the signatures are lost this is the only question, since the ones below speak of
    // signatures that stay valid.
    if (!loss.empty()) return Confirm(loss + u"\n\n" + WhoKeepsSignatures() + u"\n\nWrite the copy?", title);
    return (answer != UpdateAnswer::ChangesSignedComments || ConfirmOtherComments(title)) &&
           ConfirmLayers(document, protection, answer, title) &&
           ConfirmChangesToldOf(document, protection, answer, title, placement);
}

// True means stop, the opposite sense of ConfirmCopy.
bool DeclinesSave(Handle document, const std::u16string& target) {
    ProtectionHistory& history = ActiveHistory();
    const Protection protection = ActiveProtection();
    const UpdateAnswer answer = CanAppend(document, protection);
    std::u16string warning = LossOfSignatures(protection, answer);
    const bool isReplaced = SameName(target, ActivePath());
    // The loss is final when the signed file itself is overwritten, or when it has changed on disk
    // and may no longer hold the signatures. Enter then declines. Saving under another name beside
    // an unchanged file leaves the signatures there, so Enter agrees.
    const bool isLoss = !warning.empty() && (isReplaced || !IsActiveFileUnchanged());
    if (!warning.empty()) {
        warning += isReplaced ? u"\n\nTo keep the signed file beside the new one, cancel and choose Save As.\n\n"
                              : u"\n\n" + WhoKeepsSignatures() + u"\n\n";
    }
    // The note is for a file whose encryption came with it and is about to be written anew. It is
    // left out once the user has agreed to a warning in this tab, or has set encryption here,
    // waiting or already saved.
    if (IsFileEncrypted() && !history.knowsWhatIsKept && !protection.encryption && !history.savedEncryption &&
        !IsPossible(answer) && !OnlyAttachmentsAreEncrypted(document)) {
        warning += kEncryptedNote;
    }
    // The loss text and the encryption note both arise only when no update is possible.
    // ConfirmLayers and ConfirmChangesToldOf have nothing to ask in that case, so they are needed
    // only here.
    if (warning.empty()) {
        return (answer == UpdateAnswer::ChangesSignedComments && !ConfirmOtherComments(u"Save")) ||
               !ConfirmLayers(document, protection, answer, u"Save") ||
               !ConfirmChangesToldOf(document, protection, answer, u"Save");
    }
    if (!Confirm(warning + u"Continue and save?", u"Save", Tone::Warning, isLoss ? Enter::Declines : Enter::Agrees))
        return true;
    // Set only after agreement, so that a declined save brings the note again next time.
    history.knowsWhatIsKept = true;
    return false;
}

Written SaveWithPendingProtection(Handle document, const std::u16string& path, std::u16string& error,
                                  std::string& password) {
    // A local copy: what the user agrees to do without is dropped for this save, and the waiting
    // protection itself is not edited here.
    Protection protection = ActiveProtection();
    // Each further turn needs the user's consent and has one thing less to sign or stamp. Once
    // nothing is left of these, a failure returns at once, so the loop ends.
    for (Written written; (written = WriteWithProtection(document, path, protection, error)) != Written::Yes;) {
        if (written == Written::Cancelled || !protection.IsSigning()) return written;
        // The exchange sets the mark and returns its old value. The first failure therefore only
        // reports and returns, and a failure at a later save leads to the offer.
        if (!std::exchange(*hasFailedToSign, true)) {
            error += u"\n\nThe next save tries again; if that fails too, the document can be saved without.";
            return written;
        }
        if (!OfferToDoWithout(protection, error)) return written;
    }
    // Reached only after a successful write, so a failed save changes neither the history nor the
    // password. On entry `password` opens the former file; on return it opens the new one.
    if (protection.encryption) {
        ActiveHistory().savedEncryption = protection.encryption;
        password = PasswordFor(*protection.encryption, password);
    }
    return Written::Yes;
}

}  // namespace rireriredor::protect
