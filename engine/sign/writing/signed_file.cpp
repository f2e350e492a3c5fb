#include "engine/sign/writing/signed_file.h"

#include <algorithm>
#include <filesystem>
#include <iterator>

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
    if (isIncremental) {
        prepared_ = TakeUpdate(doc);
        CopyOpenedFile(doc, out, prepared_->update.BaseLength());
    } else {
        WriteDocument(doc, out, options);
    }
    out->Flush();
    if (!std::filesystem::is_regular_file(file_.TemporaryPath()))
        throw StreamError("Only an ordinary file can be signed");

    if (!isIncremental) {
        prepared_ = std::make_shared<PreparedUpdate>(NewFilePdfStream(file_.TemporaryPath(), kOpenToRead),
                                                     PasswordOf(doc, options));
    }
    IncrementalUpdate& update = prepared_->update;
    const int32_t field = ChooseField(doc, isIncremental);
    signature_ = update.Add(NewPdfNull());
    const IPtr<IPdfDict> signedField = update.CopyOf(field);
    signedField->Set("V", update.ReferenceTo(signature_));
    update.Replace(field, signedField);
}

int32_t SignedFile::ChooseField(TTavroPdfDoc& doc, bool isIncremental) {
    IncrementalUpdate& update = prepared_->update;
    std::vector<SignatureField> fields = EnumSignatureFields(update.File()).signatureFields;
    std::ranges::copy(prepared_->edits.newSignatureFields, std::back_inserter(fields));
    const std::optional<std::u16string> wanted = id_ ? WantedFieldName(doc, signing_.field) : std::nullopt;
    if (!wanted) return CreateSignatureField(update, isIncremental ? update.File().ObjectNumberLimit() : 1);
    for (const SignatureField& field : fields) {
        if (field.value || !field.object || field.name != *wanted) continue;
        AddToForm(update, 0);
        if (!HasOwnLook(doc, field.name)) {
            SetSignerAppearance(update, field.object, base::DecodeUtf8(id_->certificate.DisplayName()),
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
    prepared_->update.Replace(signature_, NewSignatureDictionary(signing_, room));
    std::string text;
    const IPtr<IPdfStream> out = NewSinkOutput(
        [&](const void* bytes, uint64_t length) { text.append(static_cast<const char*>(bytes), length); });
    const int64_t base = prepared_->update.BaseLength();
    const int64_t signature = prepared_->update.Write(out).at(signature_);
    out->Flush();
    const ContentsGap gap = PatchSignatureByteRange(text, static_cast<size_t>(signature - base), base);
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
