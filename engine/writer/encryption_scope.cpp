#include "engine/writer/encryption_scope.h"

#include "engine/cos/number_format.h"
#include "engine/cos/object_source.h"
#include "engine/cos/serialize.h"
#include "engine/cos/stream.h"
#include "platform/base/ciphers.h"

namespace tavro {
namespace {

// Without an owner password the user's takes its place, and whoever can open the file may lift its restrictions.
std::string OwnerPassword(const EncryptionSettings& settings) {
    if (!settings.ownerPassword.empty() || settings.permissions == MakePermissionsP(0)) return settings.ownerPassword;
    std::string password;
    for (const char byte : RandomBytes16()) AppendHex(password, static_cast<uint8_t>(byte), 2);
    return password;
}

// The objects that references lead to stay behind in their file.
IPtr<IPdfDict> WithoutReferences(const ObjectSource& file, const IPtr<IPdfDict>& dict, int depth = 0) {
    constexpr int kDeepest = 3;  // /CF, a filter in it, and what a producer adds to that
    const IPtr<IPdfDict> copy = NewPdfDict();
    for (uint32_t i = 0; dict && depth <= kDeepest && i < dict->Count(); ++i) {
        const IPtr<IPdfObj> value = file.Resolve(dict->ValueAt(i));
        if (!value) continue;
        const IPtr<IPdfDict> inner = AsDict(value);
        copy->Set(dict->KeyAt(i), inner ? WithoutReferences(file, inner, depth + 1) : value);
    }
    return copy;
}

}  // namespace

bool PrepareEncryption(SecurityHandlerState& state, const EncryptionSettings& settings, const std::string& fileId,
                       const SecurityHandlerState* opened) {
    const KeptPasswords kept{opened, settings.keepsUserPassword, settings.keepsOwnerPassword};
    std::string ownerPassword = OwnerPassword(settings);
    const bool isPrepared =
        settings.strength >= 4
            ? PrepareAes256Encryption(state, settings.userPassword, ownerPassword, settings.permissions, 6, kept)
            : PrepareStandardEncryption(state, settings.strength, settings.userPassword, ownerPassword,
                                        settings.permissions, fileId, kept);
    base::WipeSecret(ownerPassword);
    return isPrepared;
}

EncryptionScope::EncryptionScope(const EncryptionSettings& settings, const std::string& fileId,
                                 bool leavesMetadataPlain, const SecurityHandlerState* opened)
    : firstId_(fileId) {
    if (!settings.encrypt) return;
    constexpr int32_t kFirstWithAes = 3;
    state_.encryptMetadata = !leavesMetadataPlain || settings.strength < kFirstWithAes;  // the key depends on it
    if (!PrepareEncryption(state_, settings, fileId, opened)) throw StreamError("The document cannot be encrypted");
    SetStringEncryptor(EncryptObjectData, &state_);
}

EncryptionScope::EncryptionScope(PdfParserContext& opened, const std::string& fileId) : firstId_(fileId) {
    if (!opened.isEncrypted) return;
    const SecurityHandlerState* old = opened.Security();
    const ObjectSource file(&opened);
    const IPtr<IPdfArray> ids = file.ResolveKeyArray(opened.GetTrailer(), "ID");
    firstId_ = ids ? GetStringBytes(file.Resolve(ids->Get(0))) : std::string();
    if (!old || !old->ready) {
        // The keys of the older ciphers depend on the numbers of the objects, and those change.
        if (!old || old->cipher != kCipherAes256)
            throw StreamError(
                "The attachments of the opened file are encrypted. To save changes of its pages, open it with its "
                "password");
        kept_ = WithoutReferences(file, file.ResolveKeyDict(opened.GetTrailer(), "Encrypt"));
        return;
    }
    // Of a file that had only its attachments encrypted, all is encrypted now.
    state_.cipher = state_.stringCipher = state_.streamCipher = state_.embeddedFileCipher = old->cipher;
    state_.V = old->V;
    state_.R = old->R;
    state_.P = old->P;
    state_.keyLength = old->keyLength;
    state_.encryptMetadata = old->encryptMetadata;
    for (const auto bytes : {&SecurityHandlerState::O, &SecurityHandlerState::U, &SecurityHandlerState::UE,
                             &SecurityHandlerState::OE, &SecurityHandlerState::Perms, &SecurityHandlerState::fileKey}) {
        state_.*bytes = old->*bytes;
    }
    state_.ready = true;
    SetStringEncryptor(EncryptObjectData, &state_);
}

EncryptionScope::~EncryptionScope() {
    SetStringEncryptor(nullptr, nullptr);
}

IPtr<IPdfDict> EncryptionScope::Dictionary() const {
    if (kept_) return kept_;
    const IPtr<IPdfDict> dict = NewPdfDict();
    dict->Set("Filter", NewPdfName("Standard"));
    dict->Set("V", NewPdfInt(state_.V));
    dict->Set("R", NewPdfInt(state_.R));
    dict->Set("O", NewPdfHexStr(state_.O));
    dict->Set("U", NewPdfHexStr(state_.U));
    dict->Set("P", NewPdfInt(state_.P));
    if (state_.R >= 3) dict->Set("Length", NewPdfInt(state_.keyLength * 8));
    if (state_.cipher == kCipherAes256) {
        dict->Set("UE", NewPdfHexStr(state_.UE));
        dict->Set("OE", NewPdfHexStr(state_.OE));
        dict->Set("Perms", NewPdfHexStr(state_.Perms));
    }
    constexpr int32_t kFirstWithCryptFilters = 4;
    if (state_.V < kFirstWithCryptFilters) return dict;
    if (!state_.encryptMetadata) dict->Set("EncryptMetadata", NewPdfBool(false));

    const IPtr<IPdfDict> filter = NewPdfDict(), filters = NewPdfDict();
    filter->Set("AuthEvent", NewPdfName("DocOpen"));
    filter->Set("CFM", NewPdfName(state_.cipher == kCipherAes256   ? "AESV3"
                                  : state_.cipher == kCipherAes128 ? "AESV2"
                                                                   : "V2"));
    filter->Set("Length", NewPdfInt(state_.keyLength));
    filters->Set("StdCF", filter);
    dict->Set("CF", filters);
    dict->Set("StmF", NewPdfName("StdCF"));
    dict->Set("StrF", NewPdfName("StdCF"));
    return dict;
}

}  // namespace tavro
