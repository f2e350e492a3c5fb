/*
 * Answers the calls on signatures: signing and time stamping, saving updates, reading what
 * signatures say, verifying a file and foretelling which signatures a save would spoil. Calls turn
 * a handle into a document through a wrapper and hand the work to the helpers above them. Signing
 * calls go through WithDocument to Sign, which takes the lock itself; reading calls mostly go
 * through SourceOf to the opened file. FindSpoiledSignatures makes a trial of the save and
 * compares its verification with that of the file as it was opened.
 */
#include <algorithm>
#include <iterator>

#include "engine/api/documents.h"
#include "engine/api/signatures.h"
#include "engine/document/api/api_frame.h"
#include "engine/document/fields.h"
#include "engine/document/held_back_fields.h"
#include "engine/document/output.h"
#include "engine/import/opened_source.h"
#include "engine/sign/reading/change_rights.h"
#include "engine/sign/reading/signature_info.h"
#include "engine/sign/reading/validation.h"
#include "engine/sign/signature_fields.h"
#include "engine/sign/writing/later_edits.h"
#include "engine/sign/writing/signed_file.h"
#include "engine/sign/writing/signing_terms.h"
#include "engine/sign/writing/updated_file.h"
#include "engine/writer/save_path.h"
#include "platform/base/text.h"
#include "platform/crypto/signed_message.h"

namespace tavro {
namespace {

// Makes a call that takes the document's lock itself.
template <class Call>
int32_t WithDocument(Handle document, const char* name, Call call) noexcept {
    TTavroPdfDoc* doc = DocFromHandle(document);
    // A handle without a document fails before `call` is made.
    return PlainResult(doc && Attempt(*doc, name, [&] { call(*doc); }));
}

void Sign(TTavroPdfDoc& doc, const std::string& path, const TSigning& signing, const TSaveOptions* options) {
    if (path.empty()) throw StreamError("No file is named");
    SignedFile file(path, signing);
    {
        // The lock covers only the writing. It is let go before Finish, so the document is not
        // held while the signed file is completed.
        const EditLock lock(doc.lock);
        if (!lock.Owns()) throw StreamError("The document is in use");
        WriteOptions writing = OptionsOf(doc, options);
        writing.path = path;
        file.Write(doc, writing);
    }
    file.Finish();
}

std::string Collected(const std::function<void(const IPtr<IPdfStream>& out)>& write) {
    std::string bytes;
    const IPtr<IPdfStream> out = NewSinkOutput(
        [&](const void* piece, uint64_t length) { bytes.append(static_cast<const char*>(piece), length); });
    write(out);
    // The sink appends to `bytes`, so whatever the stream still holds must arrive before they are
    // returned.
    out->Flush();
    return bytes;
}

// The file as it would be saved, but for time stamps.
std::string TrialOf(TTavroPdfDoc& doc, const TSigning& signing) {
    // Without a certificate there is only a time stamp to add, so the trial is the plain update.
    if (signing.certificatePath.empty()) {
        const HeldBackFields heldBack(doc);
        return Collected([&](const IPtr<IPdfStream>& out) { WriteUpdatedFile(doc, out, true); });
    }
    TSigning trial = signing;
    // Keeps the trial from asking the server for a stamp.
    trial.timeStampServer.clear();
    trial.isOnlySigned = true;
    // Declared before the file, so that the file is destroyed first and the folder after it.
    const base::TemporaryFolder folder;
    SignedFile file(base::JoinPath(folder.Path(), "trial.pdf"), trial);
    file.Write(doc, {.keepsProtection = true});
    return file.Trial();
}

// Null when the page is not listed. The pointer leads into the vector and holds only while that is
// unchanged.
const LaterOnPage* Find(const std::vector<LaterOnPage>& pages, int32_t page) {
    const auto found = std::ranges::find(pages, page, &LaterOnPage::page);
    return found == pages.end() ? nullptr : &*found;
}

// What the second result has beyond the things that the first tells already.
SpoiledSignature DifferenceOf(const SignatureCheckResult& before, const SignatureCheckResult& after) {
    // The verdict and the cause are taken from `after` alone; overwritten fields and covered pages
    // are compared with `before`.
    SpoiledSignature result{.fieldName = after.fieldName, .signer = after.signer};
    result.isOutdated = after.verdict == Verdict::Invalid || after.modifiedSince;
    result.cause = after.modification;
    std::ranges::copy_if(after.overwrittenSince, std::back_inserter(result.overwritten),
                         [&](const auto& field) { return !std::ranges::count(before.overwrittenSince, field); });
    for (const LaterOnPage& page : after.pagesSince) {
        const LaterOnPage* known = Find(before.pagesSince, page.page);
        // A covered page is told only if it has gained a signature: one before and two now counts,
        // one and one does not. It is also left out if it was covered before with the same words.
        const bool isSigned = page.signatures.size() > (known ? known->signatures.size() : 0);
        if (isSigned && page.isCovered && !(known && known->isCovered && known->coveredWords == page.coveredWords))
            result.covered.push_back({page.page, page.coveredWords});
    }
    return result;
}

std::vector<SpoiledSignature> FindSpoiledSignatures(TTavroPdfDoc& doc, const TSigning& signing) {
    // The trial is an update of the opened file, so where none can be written there is nothing to
    // compare.
    if (!CanTakeUpdate(doc, {.keepsProtection = true})) return {};
    const std::string password = PasswordOf(doc, {.keepsProtection = true});
    using Results = std::vector<SignatureCheckResult>;
    // The test that this returns refers to `before`, so one made from a temporary must be used up
    // in the same statement, as it is below.
    const auto isLike = [](const SignatureCheckResult& before) {
        return [&](const SignatureCheckResult& after) {
            const SpoiledSignature told = DifferenceOf(before, after);
            return !told.isOutdated && told.overwritten.empty() && told.covered.empty();
        };
    };
    const CheckDepth depth = signing.certificatePath.empty() ? CheckDepth::Changes : CheckDepth::Pages;
    Results after = VerifySignatureFields(TrialOf(doc, signing), password, depth).value_or(Results());
    std::erase_if(after, [](const SignatureCheckResult& result) { return !result.hasValue; });
    // Compared with an empty result, only signatures that have something to tell remain. If there
    // are none, the opened file need not be verified at all.
    std::erase_if(after, isLike(SignatureCheckResult()));
    if (after.empty()) return {};
    const Results before = VerifySignatureFields(Collected([&](const IPtr<IPdfStream>& out) {
                                                     const IPtr<IPdfStream> opened =
                                                         doc.import->primary->parser->FileBytes();
                                                     CopyOpenedFile(doc, out, opened->Size());
                                                 }),
                                                 password, depth)
                               .value_or(Results());
    std::vector<SpoiledSignature> spoiled;
    for (const SignatureCheckResult& now : after) {
        // An update is appended, so a signature that was there before keeps its byte range and can
        // be found by it. The new signature has no match and drops out.
        const auto old = std::ranges::find(before, now.byteRange, &SignatureCheckResult::byteRange);
        // A signature that was already invalid or changed in the opened file is not blamed on this
        // save.
        if (old != before.end() && old->verdict == Verdict::Valid && !old->modifiedSince && !isLike(*old)(now))
            spoiled.push_back(DifferenceOf(*old, now));
    }
    return spoiled;
}

void CloseAndSignFile(TTavroPdfDoc& doc, const TSigning& signing) {
    // Sign takes and releases the lock, so it must run before the one below. If it throws, the
    // document stays open and keeps its time stamp server.
    Sign(doc, doc.output->path, signing, nullptr);
    const EditLock lock(doc.lock);
    doc.signing->timeStampServerUrl.clear();
    doc.isOpen = false;
    doc.openPage = -1;
}

// The primary file goes before the current one. Null when neither is there.
const ImportSource* SourceOf(const TTavroPdfDoc& doc) {
    return doc.import->primary ? doc.import->primary.get() : doc.import->current.get();
}

std::vector<TSigFieldInfo> SignaturesIn(const ImportSource& source, const FormOutline& form) {
    std::vector<TSigFieldInfo> signatures;
    // Strays are signature fields kept apart from those of the form; their signatures count as
    // well. Fields without a value are left out.
    for (const auto* fields : {&form.signatureFields, &form.strays}) {
        for (const SignatureField& field : *fields) {
            if (field.value) signatures.push_back(ReadSignatureDictionary(source.Objects(), field.value));
        }
    }
    return signatures;
}

std::vector<TSigFieldInfo> SignaturesOf(const TTavroPdfDoc& doc) {
    const ImportSource* source = SourceOf(doc);
    if (!source) return {};
    return SignaturesIn(*source, EnumSignatureFields(*source->parser));
}

bool HandOut(const TSigFieldInfo& found, TSigFieldInfo& info) {
    info = found;
    // The signer's name is read from the signed message only if the dictionary gives none. The
    // result is always true, so that callers can return it directly.
    const auto signer = info.Name.empty() ? crypto::SignedMessage(info.Contents).Signer() : std::nullopt;
    if (signer) info.Name = base::DecodeUtf8(signer->DisplayName());
    return true;
}

}  // namespace

TSigningTerms pdfGetSigningTerms(Handle document, int32_t field) {
    // Returned as they are when the field or the opened file is not found.
    TSigningTerms terms;
    AskAnnotations(document, [&](TTavroPdfDoc& doc) {
        const FormFieldEntry* entry = FindFieldEntry(doc, field);
        const ImportSource* source = SourceOf(doc);
        if (!entry || !source) return false;
        const std::u16string name = FullFieldName(doc, *entry);
        for (const SignatureField& each : EnumSignatureFields(*source->parser).signatureFields) {
            // The field is matched by its full name, and needs an object number to be read again
            // from the file.
            if (each.name != name || !each.object) continue;
            terms = ReadSigningTerms(source->Objects(),
                                     AsDict(source->Objects().GetObject(static_cast<uint32_t>(each.object))))
                        .forSigner;
            // Must follow the assignment above, which replaces the terms as a whole and would wipe
            // the refusal.
            if (!ChangeRights(*source->parser).MayFillIn(name))
                terms.refusal = u"Somebody who has signed this document has locked it.";
        }
        return true;
    });
    return terms;
}

// Unlike pdfCloseAndSignFile, this leaves the document open. An empty path fails within Sign.
int32_t pdfSaveSignedCopy(Handle document, const char16_t* path, const TSigning& signing, const TSaveOptions* options) {
    return WithDocument(document, "Sign",
                        [&](TTavroPdfDoc& doc) { Sign(doc, base::EncodeUtf8(WideArgument(path)), signing, options); });
}

int32_t pdfCanSignIncrementally(Handle document, const TSaveOptions* options) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        return (doc.flags & kDocSignIncrementally) && CanTakeUpdate(doc, OptionsOf(doc, options));
    });
}

UpdateAnswer pdfCanUpdate(Handle document, const TSaveOptions* options, bool isToBeSigned) {
    return ChangeDocument(document,
                          [&](TTavroPdfDoc& doc) { return MayUpdate(doc, OptionsOf(doc, options), isToBeSigned); });
}

std::vector<SpoiledSignature> pdfFindSpoiledSignatures(Handle document, const TSigning& signing) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        // Declared outside the attempt, so the list is still there to return, empty, if the search
        // does not finish.
        std::vector<SpoiledSignature> spoiled;
        Attempt(doc, "FindSpoiledSignatures", [&] { spoiled = FindSpoiledSignatures(doc, signing); });
        return spoiled;
    });
}

int32_t pdfSaveUpdateTo(Handle document, TTakeBytes take, void* context) {
    const auto sink = [&](const void* bytes, uint64_t length) {
        // Throwing ends the writing at the first piece that the caller refuses.
        if (!take(context, bytes, length)) throw StreamError("The bytes were not taken");
    };
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        const HeldBackFields heldBack(doc);
        // A null callback is turned away before anything is written.
        return take && Attempt(doc, "SaveUpdate", [&] { WriteUpdatedFile(doc, NewSinkOutput(sink)); });
    });
}

int32_t pdfCloseAndSignFile(Handle document, const char* certificatePath, const char* password, const char* reason,
                            const char* location) {
    // No passwords, strength or denied permissions, so the call leaves encryption as it is set.
    return pdfCloseAndSignFileEx(document, nullptr, nullptr, 0, 0, certificatePath, password, reason, location);
}

int32_t pdfCloseAndSignFileEx(Handle document, const char* openPassword, const char* ownerPassword, uint32_t strength,
                              int32_t deniedPermissions, const char* certificatePath, const char* password,
                              const char* reason, const char* location) {
    return WithDocument(document, "CloseAndSignFile", [&](TTavroPdfDoc& doc) {
        // Checked before the encryption is set, so a call without a certificate leaves the
        // document unchanged.
        if (ByteArgument(certificatePath).empty()) throw StreamError("No certificate is named");
        // One of the four is enough to ask for encryption: denied permissions alone, without any
        // password, also do.
        const bool isProtected = openPassword || ownerPassword || strength || deniedPermissions;
        if (isProtected && !SetEncryption(doc, static_cast<int32_t>(strength), ByteArgument(openPassword),
                                          ByteArgument(ownerPassword), static_cast<uint32_t>(deniedPermissions))) {
            throw StreamError("This document cannot be encrypted");
        }
        CloseAndSignFile(doc, {.certificatePath = base::Utf8CStringToWide(certificatePath),
                               .certificatePassword = ByteArgument(password),
                               .reason = base::Utf8CStringToWide(reason),
                               .location = base::Utf8CStringToWide(location),
                               .timeStampServer = doc.signing->timeStampServerUrl});
    });
}

int32_t pdfAddDocTimeStamp(Handle document, const char* server) {
    // Leaves the certificate empty, which makes this a time stamp without a signer.
    return WithDocument(document, "AddDocTimeStamp",
                        [&](TTavroPdfDoc& doc) { CloseAndSignFile(doc, {.timeStampServer = ByteArgument(server)}); });
}

int32_t pdfAddDocTimeStamp(Handle document, const char16_t* server) {
    return pdfAddDocTimeStamp(document, base::EncodeUtf8(WideArgument(server)).c_str());
}

int32_t pdfSetTimeStampServer(Handle document, const char* server) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        doc.signing->timeStampServerUrl = ByteArgument(server);
        return true;
    });
}

int32_t pdfSetTimeStampServer(Handle document, const char16_t* server) {
    return pdfSetTimeStampServer(document, base::EncodeUtf8(WideArgument(server)).c_str());
}

int32_t pdfGetSigFieldInfo(Handle signatureOrDocument, TSigFieldInfo* info) {
    constexpr int32_t kSignatureDescriptor = 3;
    if (!info) return 0;
    // The handle may be a signature field or a document, and the field is tried first.
    if (const auto* descriptor = LookupHandle<FieldDescriptor>(signatureOrDocument)) {
        return AskAnnotations(&descriptor->doc, [&](TTavroPdfDoc& doc) {
            if (descriptor->kind != kSignatureDescriptor) return false;
            // The value may stand on a parent of the field, so it is looked up with inheritance.
            const IPtr<IPdfDict> value = AsDict(GetInheritedFieldValue(doc, descriptor->index, "V"));
            return value && HandOut(ReadSignatureDictionary(ObjectSource(&doc.objects), value), *info);
        });
    }
    return ReadDocument(signatureOrDocument, [&](const TTavroPdfDoc& doc) {
        const std::vector<TSigFieldInfo> signatures = SignaturesOf(doc);
        // For a document the first signature of the opened file answers. Failing that, a new
        // signature field gives a record with little more than the format of the signature to
        // come. `info` is left alone when there is neither.
        if (!signatures.empty()) return HandOut(signatures.front(), *info);
        TSigFieldInfo coming;
        coming.SubFilter = "adbe.pkcs7.detached";
        return FirstNewSignatureField(doc) && HandOut(coming, *info);
    });
}

int32_t pdfImportSignatureCount(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) {
        return static_cast<int32_t>(std::ranges::count_if(SignaturesOf(doc), HasSignatureValue));
    });
}

int32_t pdfImportHasSignatureField(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) {
        const ImportSource* source = SourceOf(doc);
        return source && !EnumSignatureFields(*source->parser).signatureFields.empty();
    });
}

TImportSignatures pdfImportKnownSignatures(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) {
        const ImportSource* source = SourceOf(doc);
        if (!source) return TImportSignatures();
        const bool isRead = !IsBeingRead(doc);
        // While the file is still being read, forgotten fields are left out, so a later call may
        // find more. One outline serves both answers, which therefore agree.
        const FormOutline form = EnumSignatureFields(*source->parser, isRead ? Forgotten::Wanted : Forgotten::LeftOut);
        const auto count = std::ranges::count_if(SignaturesIn(*source, form), HasSignatureValue);
        return TImportSignatures{!form.signatureFields.empty(), static_cast<int32_t>(count)};
    });
}

std::optional<std::vector<SignatureCheckResult>> pdfVerifySignatures(const char16_t* path, const char* password,
                                                                     CheckDepth depth) {
    // Works on a path without a document. An unreadable file and any exception both give an empty
    // optional, while a file that was checked gives a list.
    try {
        std::optional<std::string> bytes = base::ReadWholeFile(base::EncodeUtf8(WideArgument(path)));
        return bytes ? VerifySignatureFields(std::move(*bytes), ByteArgument(password), depth) : std::nullopt;
    } catch (...) {
        return std::nullopt;
    }
}

}  // namespace tavro
