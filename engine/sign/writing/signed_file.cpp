#include "engine/sign/writing/signed_file.h"

#include <filesystem>

#include "engine/api/documents.h"
#include "engine/cos/security.h"
#include "engine/document/fields.h"
#include "engine/document/pages/page_content.h"
#include "engine/document/source/import_source.h"
#include "engine/sign/encoding/cms.h"
#include "engine/sign/encoding/time_stamp.h"
#include "engine/sign/signature_fields.h"
#include "engine/sign/writing/later_edits.h"
#include "engine/sign/writing/placeholder.h"
#include "engine/sign/writing/signature_widget.h"
#include "engine/sign/writing/updated_file.h"
#include "engine/writer/save_path.h"
#include "platform/base/ciphers.h"
#include "platform/base/text.h"
#include "platform/crypto/signed_message.h"

namespace tavro {
namespace {

std::optional<crypto::DigitalId> OpenDigitalId(const TSigning& signing) {
    if (signing.certificatePath.empty()) return std::nullopt;
    const std::optional<std::string> bytes = base::ReadWholeFile(base::EncodeUtf8(signing.certificatePath));
    if (!bytes) throw StreamError("The certificate file could not be read");
    std::optional<crypto::DigitalId> id = crypto::PFXImportCertStore(*bytes, signing.certificatePassword);
    if (!id) throw StreamError("The certificate file could not be opened with that password");
    if (!id->key) throw StreamError("The certificate file holds no private key");
    return id;
}

std::optional<std::u16string> WantedFieldName(TTavroPdfDoc& doc, int32_t field) {
    if (!field) return FirstNewSignatureField(doc);
    const FormFieldEntry* entry = FindFieldEntry(doc, field);
    if (!entry) throw StreamError("The field to be signed is not in the document");
    return FullFieldName(doc, *entry);
}

}  // namespace

SignedFile::SignedFile(const std::string& path, TSigning signing)
    : signing_(std::move(signing)), id_(OpenDigitalId(signing_)), file_(path) {
    if (!id_ && signing_.timeStampServer.empty())
        throw StreamError("Neither a certificate nor a time stamp server is named");
}

void SignedFile::Write(TTavroPdfDoc& doc, const WriteOptions& options) {
    if (!doc.isOpen || !doc.PageCount()) throw StreamError("There is no page to sign");
    const bool isIncremental =
        (signing_.isOnlySigned || (doc.flags & kDocSignIncrementally)) && CanTakeUpdate(doc, options);
    const IPtr<IPdfStream> out = NewSinkOutput([this](const void* bytes, uint64_t length) {
        if (signing_.isCancelled && signing_.isCancelled()) throw StreamError("Cancelled");
        if (!file_.Write(bytes, length)) throw StreamError(file_.Error());
        digest_.Add({static_cast<const char*>(bytes), length});
    });
    isIncremental ? CopyOpenedFile(doc, out) : WriteDocument(doc, out, options);
    out->Flush();
    if (!std::filesystem::is_regular_file(file_.TemporaryPath()))
        throw StreamError("Only an ordinary file can be signed");

    update_.emplace(NewFilePdfStream(file_.TemporaryPath(), kOpenToRead), PasswordOf(doc, options));
    const int32_t field = ChooseField(doc, isIncremental);
    signature_ = update_->Add(NewPdfNull());
    const IPtr<IPdfDict> signedField = update_->CopyOf(field);
    signedField->Set("V", update_->ReferenceTo(signature_));
    update_->Replace(field, signedField);
}

int32_t SignedFile::ChooseField(TTavroPdfDoc& doc, bool isIncremental) {
    std::vector<SignatureField> fields = EnumSignatureFields(update_->File()).signatureFields;
    if (isIncremental) {
        for (SignatureField& added : AddLaterEdits(doc, *update_).newSignatureFields)
            fields.push_back(std::move(added));
    }
    const std::optional<std::u16string> wanted = id_ ? WantedFieldName(doc, signing_.field) : std::nullopt;
    if (!wanted) return CreateSignatureField(*update_, isIncremental ? update_->File().ObjectNumberLimit() : 1);
    for (const SignatureField& field : fields) {
        if (field.value || !field.object || field.name != *wanted) continue;
        AddToForm(*update_, 0);
        if (!HasOwnLook(doc, field.name)) {
            SetSignerAppearance(*update_, field.object, base::DecodeUtf8(id_->certificate.DisplayName()),
                                signing_.reason);
        }
        return field.object;
    }
    throw StreamError("The field to be signed is no empty signature field");
}

void SignedFile::Finish() {
    constexpr size_t kUsualRoom = 8192;
    size_t room = id_ && !signing_.timeStampServer.empty() ? 2 * kUsualRoom : kUsualRoom;
    std::optional<std::string> update = SignedUpdate(room);
    if (!update) update = SignedUpdate(room);
    if (!update) throw StreamError("The signature does not fit into the room that was left for it");
    if (!file_.Write(update->data(), update->size()) || !file_.Commit(signing_.mayReplace))
        throw StreamError(file_.Error());
}

// A signature's length is known only once it is made. When it does not fit there is no update, and `room` is what it
// needs.
std::optional<std::string> SignedFile::SignedUpdate(size_t& room) {
    constexpr size_t kSpare = 2048;
    update_->Replace(signature_, NewSignatureDictionary(signing_, room));
    auto [text, offsets] = update_->Write();
    const ContentsGap gap = PatchSignatureByteRange(text, offsets.at(signature_), update_->BaseLength());
    crypto::Digest digest(digest_);
    digest.Add(std::string_view(text).substr(0, gap.start));
    digest.Add(std::string_view(text).substr(gap.end));
    const std::string value = SignatureOver(digest);
    if (HexIntoPlaceholder(text, gap, value)) return text;
    room = value.size() + kSpare;
    return std::nullopt;
}

std::string SignedFile::SignatureOver(const crypto::Digest& digest) const {
    const auto stamp = [this](const std::string& hash) {
        return FetchTimeStampToken(signing_.timeStampServer, hash, signing_.isCancelled);
    };
    if (!id_) return stamp(digest.Value());
    std::string cms = CryptSignMessage(*id_, digest);
    if (!cms.empty() && !signing_.timeStampServer.empty()) {
        cms = AddTimeStampToken(cms, stamp(base::Sha256(ExtractSignatureValue(cms))));
    }
    if (cms.empty()) throw StreamError("No signature can be made with the certificate's key");
    return cms;
}

}  // namespace tavro
