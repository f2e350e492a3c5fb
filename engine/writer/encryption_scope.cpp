#include "engine/writer/encryption_scope.h"

#include "engine/cos/serialize.h"
#include "engine/cos/stream.h"

namespace tavro {

EncryptionScope::EncryptionScope(const EncryptionSettings& settings, const std::string& fileId) {
    if (!settings.encrypt) return;
    const bool isPrepared =
        settings.strength >= 4
            ? PrepareAes256Encryption(state_, settings.userPassword, settings.ownerPassword, settings.permissions, 6)
            : PrepareStandardEncryption(state_, settings.strength, settings.userPassword, settings.ownerPassword,
                                        settings.permissions, fileId);
    if (!isPrepared) throw StreamError("The document cannot be encrypted");
    SetStringEncryptor(EncryptObjectData, &state_);
}

EncryptionScope::~EncryptionScope() {
    SetStringEncryptor(nullptr, nullptr);
}

IPtr<IPdfDict> EncryptionScope::Dictionary() const {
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
    if (state_.cipher != kCipherAes128 && state_.cipher != kCipherAes256) return dict;

    const IPtr<IPdfDict> filter = NewPdfDict(), filters = NewPdfDict();
    filter->Set("AuthEvent", NewPdfName("DocOpen"));
    filter->Set("CFM", NewPdfName(state_.cipher == kCipherAes128 ? "AESV2" : "AESV3"));
    filter->Set("Length", NewPdfInt(state_.keyLength));
    filters->Set("StdCF", filter);
    dict->Set("CF", filters);
    dict->Set("StmF", NewPdfName("StdCF"));
    dict->Set("StrF", NewPdfName("StdCF"));
    return dict;
}

}  // namespace tavro
