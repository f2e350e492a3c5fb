#pragma once

#include <string>

#include "engine/cos/parser_context.h"
#include "engine/cos/security.h"
#include "engine/document/records/output_records.h"

namespace tavro {

// Makes the keys for writing as the settings want it, some perhaps with passwords of the opened file. False when that
// can't be.
[[nodiscard]] bool PrepareEncryption(SecurityHandlerState& state, const EncryptionSettings& settings,
                                     const std::string& fileId, const SecurityHandlerState* opened);

// While an EncryptionScope lives, everything that this thread writes as part of an object is encrypted as the settings
// want it; without them it does nothing. Throws StreamError when a protected file was asked for and can't be had.
class EncryptionScope {
  public:
    EncryptionScope(const EncryptionSettings& settings, const std::string& fileId, bool leavesMetadataPlain = false,
                    const SecurityHandlerState* opened = nullptr);
    // Encrypts as an opened file is encrypted, if it is: the same passwords open the new file, also those that were
    // never given. Where they are needed for its attachments alone and none was given, nothing is encrypted: these are
    // to be written as they are.
    EncryptionScope(PdfParserContext& opened, const std::string& fileId);
    ~EncryptionScope();
    EncryptionScope(const EncryptionScope&) = delete;
    EncryptionScope& operator=(const EncryptionScope&) = delete;

    bool IsActive() const { return state_.ready || KeepsLockedAttachments(); }
    bool KeepsLockedAttachments() const { return static_cast<bool>(kept_); }
    bool LeavesMetadataPlain() const { return !state_.encryptMetadata; }
    IPtr<IPdfDict> Dictionary() const;                       // /Encrypt; it must itself stay plain
    const std::string& FirstId() const { return firstId_; }  // of the trailer; the key depends on it

  private:
    std::string firstId_;
    SecurityHandlerState state_;
    IPtr<IPdfDict> kept_;  // /Encrypt of the opened file
};

}  // namespace tavro
