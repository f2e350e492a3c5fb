#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/api/signatures.h"
#include "engine/sign/signature_fields.h"
#include "engine/sign/writing/signing_terms.h"
#include "engine/sign/writing/updated_file.h"
#include "engine/writer/document_writer.h"
#include "platform/base/files.h"
#include "platform/crypto/digest.h"
#include "platform/crypto/digital_id.h"

namespace tavro {

// A signed file while it is made. It begins with the document, either written anew or as the bytes of the opened file,
// and has an update behind it for each signature. So the writer knows nothing of signatures, the document never holds
// one that is half made, and no file is kept in memory.
//
// Every failure is an exception, and the target is replaced only by a finished file.
class SignedFile {
  public:
    SignedFile(const std::string& path, TSigning signing);

    void Write(TTavroPdfDoc& doc, const WriteOptions& options);  // the caller holds the document's lock
    void Finish();                                               // may wait for the time-stamp server
    std::string Trial();                                         // in place of Finish: the file, which is not kept

  private:
    struct Signer {
        TSigning signing;
        std::optional<crypto::DigitalId> id;  // none for a time stamp
        std::optional<std::u16string> field;  // that waits for the signature; none for a new one
        bool hasOwnLook = false;
    };
    void AppendSignatures();
    void BeginUpdate();
    void PutIntoField(const Signer& signer, const std::vector<SignatureField>& fields);
    int32_t ChooseField(const Signer& signer, const std::vector<SignatureField>& fields);
    void AppendSignature(const Signer& signer);
    std::optional<std::string> SignedUpdate(const Signer& signer, size_t& room);
    std::string SignatureOver(const Signer& signer, const crypto::Digest& digest) const;

    const TSigning signing_;
    std::vector<Signer> signers_;
    base::SafeFileWriter file_;
    std::string password_;  // that opens the file
    bool isIncremental_ = false;
    crypto::Digest digest_{crypto::HashType::Sha256};  // of what is written
    std::shared_ptr<PreparedUpdate> prepared_;
    int32_t signature_ = 0;  // the number of its dictionary
    SigningTerms terms_;     // of its field
};

}  // namespace tavro
