#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/api/handles.h"
#include "engine/api/save.h"

// Digital signatures and document time stamps (ISO 32000-2, 12.8). Paths, passwords and addresses in bytes are UTF-8.
namespace tavro {

// ---- Signing. A failure is reported to the document's messages, and leaves the document and the target as they were.

constexpr int32_t kNewInvisibleField = -1;
struct TSigning {
    std::u16string certificatePath{};  // a PKCS #12 file; without one the file gets a document time stamp
    std::string certificatePassword{};
    std::u16string reason{}, location{}, contact{};
    // The empty signature field that is signed. Without one: the first that was made in this document, else a new
    // invisible one, since an empty field of the file waits for somebody. A time stamp always gets an invisible one.
    int32_t field = 0;
    // Further signatures, each behind the one before it and over all of it. They have a certificate, texts and a field;
    // the rest is said once, for all.
    std::vector<TSigning> later{};
    bool isOnlySigned = false;            // kDocSignIncrementally, for this once
    std::string timeStampServer{};        // RFC 3161; a signature carries its token
    std::function<bool()> isCancelled{};  // asked while the file is written and while the server is awaited
    std::function<bool()> mayReplace{};   // asked last, right before the signed file takes the target's place
};

// What an empty signature field asks of its signature.
struct TSigningTerms {
    std::vector<std::u16string> reasons{};  // of which the signer chooses one; an empty one stands for none
    std::u16string refusal{};               // why it can't be signed here, in a sentence for the user
};
TSigningTerms pdfGetSigningTerms(Handle document, int32_t field);

// pdfSaveCopy with a signature. The document's lock is not held while the server is awaited.
int32_t pdfSaveSignedCopy(Handle document, const char16_t* path, const TSigning& signing,
                          const TSaveOptions* options = nullptr);

// With the document flag kDocSignIncrementally the signed file is the opened one with an update behind it, so that its
// signatures stay valid. The update holds what was done to comments and fields. This says whether nothing else was
// changed; else the file is written anew.
int32_t pdfCanSignIncrementally(Handle document, const TSaveOptions* options = nullptr);

// Whether an update behind the opened file can hold all that was changed since, and a signature besides. What was made
// for the answer is kept for the save, if that is the next to change the document.
enum class UpdateAnswer : int32_t {
    Impossible,
    Forbidden,              // by a signature of the file, which would count as broken
    ChangesSignedComments,  // possible, but what signers saw of comments is different then, or gone
    Possible
};
inline bool IsPossible(UpdateAnswer answer) {
    return answer >= UpdateAnswer::ChangesSignedComments;
}
UpdateAnswer pdfCanUpdate(Handle document, const TSaveOptions* options = nullptr, bool isToBeSigned = false);
// The opened file with its update, as pdfSaveCopyTo hands it out. Passwords and rights stay. Nothing is left in it of
// what earlier updates had, no signature covers and was deleted.
int32_t pdfSaveUpdateTo(Handle document, TTakeBytes take, void* context);

// What validation will say once an update is written behind the opened file, with these signatures if there are any:
// the signatures of that file that hold now, and of which it will say more than that something was added. The update is
// made and judged for that, which may take seconds.
struct SpoiledSignature {
    std::u16string fieldName{}, signer{};
    bool isOutdated = false;                    // it will count as one of an earlier state
    std::u16string cause{};                     // a sentence for the user; may be empty
    std::vector<std::u16string> overwritten{};  // fields that had another value when it was made
    // What the boxes of the new signatures will cover of the document that it was made for.
    struct Covered {
        int32_t page = 0;      // from 1
        std::u16string words;  // empty for a line or a picture
    };
    std::vector<Covered> covered{};
};
std::vector<SpoiledSignature> pdfFindSpoiledSignatures(Handle document, const TSigning& signing = {});

// The following functions write to the document's output file and close it.
int32_t pdfCloseAndSignFile(Handle document, const char* certificatePath, const char* password, const char* reason,
                            const char* location);
int32_t pdfCloseAndSignFileEx(Handle document, const char* openPassword, const char* ownerPassword, uint32_t strength,
                              int32_t deniedPermissions, const char* certificatePath, const char* password,
                              const char* reason, const char* location);
int32_t pdfAddDocTimeStamp(Handle document, const char* server);
int32_t pdfAddDocTimeStamp(Handle document, const char16_t* server);
// The server for the next signature of pdfCloseAndSignFile; null or empty for none.
int32_t pdfSetTimeStampServer(Handle document, const char* server);
int32_t pdfSetTimeStampServer(Handle document, const char16_t* server);

// ---- What the import source says of its signatures; nothing of it is verified.

struct TSigFieldInfo {
    std::string Filter, SubFilter, PropAuthType;
    std::u16string Name;  // else that of the signer's certificate
    std::u16string Reason, Location, ContactInfo;
    std::u16string SigningTime;  // a PDF date
    std::vector<int64_t> ByteRange;
    std::string Contents, Cert;
    std::array<int32_t, 3> Changes{};
    int32_t Revision = -1, Version = 0, PropAuthTime = 0;
};
// What a field's signature (TFieldInfo::signature) says, or the first one of a document. Where a field has only just
// been made for it, it has no more than its sub-filter.
int32_t pdfGetSigFieldInfo(Handle signatureOrDocument, TSigFieldInfo* info);
// The signatures that writing the file anew would break. An empty field is none.
int32_t pdfImportSignatureCount(Handle document);
int32_t pdfImportHasSignatureField(Handle document);  // signed or not
// What is known of signatures without waiting for the disk: some signers forget to tell the form, and their signatures
// are found only once the file was read to its end (pdfImportIsBeingRead).
struct TImportSignatures {
    bool hasField = false;
    int32_t count = 0;
};
TImportSignatures pdfImportKnownSignatures(Handle document);

// ---- Validation

enum class Verdict { Invalid = -1, Unknown = 0, Valid = 1 };

// What came to a page after a signature, and is seen there.
struct LaterOnPage {
    struct Signature {
        std::u16string fieldName;
        std::vector<std::u16string> lines;  // of the page's text, in which its picture stands
    };
    int32_t page = 0;  // from 1
    std::vector<Signature> signatures;
    std::vector<std::u16string> fields;
    int32_t comments = 0;
    bool isCovered = false;       // a part of what was signed, below any of them
    std::u16string coveredWords;  // empty when that was a line or a picture
};

// A field that counts as empty, since it still had its default value. But a signer has read that.
struct PresetChange {
    std::u16string fieldName, before, now;
};

struct SignatureCheckResult {
    std::u16string fieldName, signer, subFilter, reason, location;
    std::u16string signingTime;  // "2026-01-31 12:00:00"; may be empty
    bool hasValue = false;
    // Whether the signed revision is as the owner of the certificate signed it, and whether that certificate is
    // trusted.
    Verdict verdict = Verdict::Unknown, chainVerdict = Verdict::Unknown;
    // What later revisions have changed, besides time stamps and validation data. These the signature leaves to others.
    std::vector<std::u16string> filledInSince, overwrittenSince;  // fields that were empty, and fields that were not
    std::vector<PresetChange> presetSince;                        // of those that were filled in
    bool commentedSince = false;
    bool otherCommentsSince = false;          // comments that were there are different, or gone
    std::vector<std::u16string> signedSince;  // the fields of later signatures
    std::vector<LaterOnPage> pagesSince;      // where all this is seen
    bool modifiedSince = false;               // by anything else
    std::u16string modification;              // says what that is
    // The signer's, in DER, when all that speaks against it is that nobody vouches for it whom this computer trusts.
    std::string unknownCertificate;
    std::u16string details;  // sentences for the user
    std::array<int64_t, 4> byteRange{};
    int64_t fileSize = 0;
};
// How much is found out. Each takes longer than the one before it.
enum class CheckDepth {
    Signatures,  // whether they hold
    Changes,     // what was changed since, all but pagesSince
    Pages        // and where that is seen, and what it covers
};
// Every signature field of a file as it lies on disk, in the order of its form. Nothing when it cannot be opened.
std::optional<std::vector<SignatureCheckResult>> pdfVerifySignatures(const char16_t* path, const char* password,
                                                                     CheckDepth depth = CheckDepth::Pages);

}  // namespace tavro
