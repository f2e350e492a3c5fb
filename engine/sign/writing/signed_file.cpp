/*
 * Writes a document to a temporary file, as a copy of the opened bytes or written anew, and
 * appends one incremental update for each signature. Write comes first and settles all that needs
 * the document; Finish or Trial then makes the signatures without it. The running digest takes in
 * what goes to the file, so each signature covers the earlier ones too. The prepared update, the
 * number of the signature object and the signing terms belong to the signature in progress and are
 * replaced for the next signer.
 */
#include "engine/sign/writing/signed_file.h"

#include <algorithm>
#include <filesystem>
#include <iterator>

#include "engine/api/documents.h"
#include "engine/cos/security.h"
#include "engine/document/fields.h"
#include "engine/document/held_back_fields.h"
#include "engine/document/pages/page_content.h"
#include "engine/document/source/import_source.h"
#include "engine/sign/encoding/cms.h"
#include "engine/sign/encoding/time_stamp.h"
#include "engine/sign/reading/change_rights.h"
#include "engine/sign/signature_fields.h"
#include "engine/sign/writing/later_edits.h"
#include "engine/sign/writing/placeholder.h"
#include "engine/sign/writing/signature_widget.h"
#include "engine/writer/save_path.h"
#include "platform/base/ciphers.h"
#include "platform/base/text.h"
#include "platform/crypto/signed_message.h"

namespace tavro {
namespace {

// No path gives no identity, which the constructor accepts only for the first signer, as a time
// stamp. A certificate without its private key is refused here, since it could not sign.
std::optional<crypto::DigitalId> OpenDigitalId(const TSigning& signing) {
    if (signing.certificatePath.empty()) return std::nullopt;
    const std::optional<std::string> bytes = base::ReadWholeFile(base::EncodeUtf8(signing.certificatePath));
    if (!bytes) throw StreamError("The certificate file could not be read");
    std::optional<crypto::DigitalId> id = crypto::PFXImportCertStore(*bytes, signing.certificatePassword);
    if (!id) throw StreamError("The certificate file could not be opened with that password");
    if (!id->key) throw StreamError("The certificate file holds no private key");
    return id;
}

// Zero asks for the first new signature field, and kNewInvisibleField gives no name, on which
// ChooseField creates a field. The result is a name because ChooseField searches the written file
// by it.
std::optional<std::u16string> WantedFieldName(TTavroPdfDoc& doc, int32_t field) {
    if (field == kNewInvisibleField) return std::nullopt;
    if (!field) return FirstNewSignatureField(doc);
    const FormFieldEntry* entry = FindFieldEntry(doc, field);
    if (!entry) throw StreamError("The field to be signed is not in the document");
    return FullFieldName(doc, *entry);
}

std::vector<int32_t> FieldsOf(const TSigning& signing) {
    std::vector<int32_t> fields = {signing.field};
    for (const TSigning& later : signing.later) fields.push_back(later.field);
    return fields;
}

}  // namespace

// Certificates are opened here, so a wrong password fails before Write puts out a byte. The first
// signer may do with a time-stamp server alone, but each later one needs a certificate.
SignedFile::SignedFile(const std::string& path, TSigning signing) : signing_(std::move(signing)), file_(path) {
    signers_.push_back({signing_, OpenDigitalId(signing_), {}});
    if (!signers_[0].id && signing_.timeStampServer.empty())
        throw StreamError("Neither a certificate nor a time stamp server is named");
    for (const TSigning& later : signing_.later) {
        signers_.push_back({later, OpenDigitalId(later), {}});
        if (!signers_.back().id) throw StreamError("No certificate is named");
    }
}

void SignedFile::Write(TTavroPdfDoc& doc, const WriteOptions& options) {
    if (!doc.isOpen || !doc.PageCount()) throw StreamError("There is no page to sign");
    // Has to come before the document is compared or written, as it may supply field appearances
    // that belong to the signed bytes.
    MakeWhatIsSigned(doc);
    const HeldBackFields heldBack(doc, FieldsOf(signing_));
    isIncremental_ = (signing_.isOnlySigned || (doc.flags & kDocSignIncrementally)) && CanTakeUpdate(doc, options);
    // File and digest are fed from the same block, so they cannot drift apart. A cancelled or
    // failed write leaves through an exception, which the writers above need not know of.
    const IPtr<IPdfStream> out = NewSinkOutput([this](const void* bytes, uint64_t length) {
        if (signing_.isCancelled && signing_.isCancelled()) throw StreamError("Cancelled");
        if (!file_.Write(bytes, length)) throw StreamError(file_.Error());
        digest_.Add({static_cast<const char*>(bytes), length});
    });
    if (isIncremental_) {
        prepared_ = TakeUpdate(doc);
        // Only the old bytes are copied here. The edits wait in the prepared update and are
        // written together with the first signature, as one update.
        CopyOpenedFile(doc, out, prepared_->update.BaseLength());
    } else {
        WriteDocument(doc, out, options);
    }
    // What the stream still holds must reach the file and the digest before either is used below.
    out->Flush();
    // The file is read again by its path for the updates, which a pipe or device would not allow.
    // An error in the query also counts as not ordinary.
    if (std::error_code unknown; !std::filesystem::is_regular_file(file_.TemporaryPath(), unknown))
        throw StreamError("Only an ordinary file can be signed");

    password_ = PasswordOf(doc, options);
    // Done for all signers at once, since AppendSignatures has no document to ask. A time stamp
    // keeps an empty field name and so gets a new field.
    for (Signer& signer : signers_) {
        if (signer.id) signer.field = WantedFieldName(doc, signer.signing.field);
        signer.hasOwnLook = signer.field && HasOwnLook(doc, *signer.field);
    }
    // An incremental file already has its update over the opened bytes. One written anew needs an
    // update over what was just written.
    if (!isIncremental_) BeginUpdate();
    std::vector<SignatureField> fields = EnumSignatureFields(prepared_->update.File()).signatureFields;
    // Fields that were added since opening are known to the edits but not yet to the file listed
    // above.
    std::ranges::copy(prepared_->edits.newSignatureFields, std::back_inserter(fields));
    PutIntoField(signers_[0], fields);
}

// Reads the temporary file as it now stands, so the next update goes behind everything written so
// far. Object numbers taken from the former update must not be used after this.
void SignedFile::BeginUpdate() {
    prepared_ = std::make_shared<PreparedUpdate>(NewFilePdfStream(file_.TemporaryPath(), kOpenToRead), password_);
}

// Ties the chosen field to a signature object that is still null. SignedUpdate puts the real
// dictionary in its place later.
void SignedFile::PutIntoField(const Signer& signer, const std::vector<SignatureField>& fields) {
    const int32_t field = ChooseField(signer, fields);
    terms_ = ReadSigningTerms(ObjectSource(&prepared_->update.File()), prepared_->update.CopyOf(field));
    // The rights come from the file as it stands, so a later signer of an incremental file is also
    // bound by the signatures appended just before.
    const bool isLocked =
        signer.field && isIncremental_ && !ChangeRights(prepared_->update.File()).MayFillIn(*signer.field);
    if (signer.id && isLocked) throw StreamError("The field cannot be signed: an earlier signature has locked it");
    if (signer.id && !terms_.forSigner.refusal.empty())
        throw StreamError(base::EncodeUtf8(u"The field cannot be signed. " + terms_.forSigner.refusal));
    DropUsageRights(prepared_->update);
    // Reserves a number that the field can refer to before the size of the signature is known.
    signature_ = prepared_->update.Add(NewPdfNull());
    // Some readers look for it at the box alone, where that is an object of its own.
    for (const int32_t object : {field, BoxOfField(prepared_->update, field)}) {
        const IPtr<IPdfDict> signedObject = prepared_->update.CopyOf(object);
        signedObject->Set("V", prepared_->update.ReferenceTo(signature_));
        prepared_->update.Replace(object, signedObject);
    }
}

// Without a name a field is created. Otherwise the first one passes that has the full name, an
// object of its own and no value yet, so a signed field is never signed again.
int32_t SignedFile::ChooseField(const Signer& signer, const std::vector<SignatureField>& fields) {
    if (!signer.field)
        return CreateSignatureField(prepared_->update,
                                    isIncremental_ ? prepared_->update.File().ObjectNumberLimit() : 1);
    for (const SignatureField& field : fields) {
        if (field.value || !field.object || field.name != *signer.field) continue;
        AddToForm(prepared_->update, 0);
        // The certificate can be used unchecked, because Write gives a field name only to signers
        // that have one.
        if (!signer.hasOwnLook) {
            SetSignerAppearance(prepared_->update, field.object, base::DecodeUtf8(signer.id->certificate.DisplayName()),
                                signer.signing.reason);
        }
        return field.object;
    }
    throw StreamError("The field to be signed is no empty signature field");
}

void SignedFile::Finish() {
    AppendSignatures();
    if (!file_.Commit(signing_.mayReplace)) throw StreamError(file_.Error());
}

// Goes through the same steps as Finish but never commits. Call one of the two, once, as each
// appends the signatures to the file.
std::string SignedFile::Trial() {
    AppendSignatures();
    const std::optional<std::string> bytes = base::ReadWholeFile(file_.TemporaryPath());
    if (!bytes) throw StreamError("The file cannot be read again");
    return *bytes;
}

// Write has already prepared the first signer. Each further one needs a fresh update, because its
// signature must cover the one before.
void SignedFile::AppendSignatures() {
    AppendSignature(signers_[0]);
    for (size_t i = 1; i < signers_.size(); ++i) {
        BeginUpdate();
        PutIntoField(signers_[i], EnumSignatureFields(prepared_->update.File()).signatureFields);
        AppendSignature(signers_[i]);
    }
}

void SignedFile::AppendSignature(const Signer& signer) {
    constexpr size_t kUsualRoom = 8192;
    // A signature with a time stamp inside gets 16384 bytes, any other 8192. If the value turns
    // out as 20000 bytes, SignedUpdate sets the room to 22048 for the second and last try.
    size_t room = signer.id && !signing_.timeStampServer.empty() ? 2 * kUsualRoom : kUsualRoom;
    std::optional<std::string> update = SignedUpdate(signer, room);
    if (!update) update = SignedUpdate(signer, room);
    if (!update) throw StreamError("The signature does not fit into the room that was left for it");
    if (!file_.Write(update->data(), update->size())) throw StreamError(file_.Error());
    // Added only once the update is final, so that a failed first try leaves no trace in the
    // digest of the next signer.
    digest_.Add(*update);
}

// A signature's length is known only once it is made. When it does not fit there is no update, and `room` is what it
// needs.
std::optional<std::string> SignedFile::SignedUpdate(const Signer& signer, size_t& room) {
    constexpr size_t kSpare = 2048;
    const IPtr<IPdfDict> dictionary = NewSignatureDictionary(signer.signing, room, terms_.subFilter);
    if (signer.id && terms_.lock)
        dictionary->Set("Reference", LockReference(terms_.lock, prepared_->update.File().GetTrailer()->Get("Root")));
    // A second try replaces the dictionary of the first with one that has more room, under the
    // same number.
    prepared_->update.Replace(signature_, dictionary);
    std::string text;
    const IPtr<IPdfStream> out = NewSinkOutput(
        [&](const void* bytes, uint64_t length) { text.append(static_cast<const char*>(bytes), length); });
    const int64_t base = prepared_->update.BaseLength();
    const int64_t signature = prepared_->update.Write(out).at(signature_);
    out->Flush();
    // The offset counts from the start of the file, but the text holds the update alone. With a
    // base of 5000 and the dictionary at 5300, it is at 300 in the text.
    const ContentsGap gap = PatchSignatureByteRange(text, static_cast<size_t>(signature - base), base);
    // Works on a copy, so that a retry starts from the same state. The hash runs over the file so
    // far, then the update before and after the gap; the gap is left out because a signature
    // cannot cover its own value.
    crypto::Digest digest(digest_);
    digest.Add(std::string_view(text).substr(0, gap.start));
    digest.Add(std::string_view(text).substr(gap.end));
    const std::string value = SignatureOver(signer, digest);
    if (HexIntoPlaceholder(text, gap, value)) return text;
    room = value.size() + kSpare;
    return std::nullopt;
}

// Without a certificate the token over the digest is itself the signature. Otherwise the token is
// taken over the hash of the finished signature value, so it can only be fetched after signing.
// All signers use the server of the first.
std::string SignedFile::SignatureOver(const Signer& signer, const crypto::Digest& digest) const {
    const auto stamp = [this](const std::string& hash) {
        return FetchTimeStampToken(signing_.timeStampServer, hash, signing_.isCancelled);
    };
    if (!signer.id) return stamp(digest.Value());
    const bool isCades = terms_.subFilter == "ETSI.CAdES.detached";
    std::string cms =
        CryptSignMessage(*signer.id, digest, isCades ? crypto::MessageKind::Cades : crypto::MessageKind::Plain);
    if (!cms.empty() && !signing_.timeStampServer.empty()) {
        cms = AddTimeStampToken(cms, stamp(base::Sha256(ExtractSignatureValue(cms))));
    }
    // Stands after the time stamp so that an empty result of either step is caught.
    if (cms.empty()) throw StreamError("No signature can be made with the certificate's key");
    return cms;
}

}  // namespace tavro
