#pragma once

#include <memory>
#include <optional>
#include <string>

#include "engine/api/signatures.h"
#include "engine/sign/writing/updated_file.h"
#include "engine/writer/document_writer.h"
#include "platform/base/files.h"
#include "platform/crypto/digest.h"
#include "platform/crypto/digital_id.h"

namespace tavro {

// A signed file while it is made. It has two parts: the document, either written anew or as the bytes of the opened
// file, and an update with the signature. So the writer knows nothing of signatures, the document never holds one that
// is half made, and no file is kept in memory.
//
// Every failure is an exception, and the target is replaced only by a finished file.
class SignedFile {
  public:
    SignedFile(const std::string& path, TSigning signing);

    void Write(TTavroPdfDoc& doc, const WriteOptions& options);  // the caller holds the document's lock
    void Finish();                                               // may wait for the time-stamp server

  private:
    int32_t ChooseField(TTavroPdfDoc& doc, bool isIncremental);
    std::optional<std::string> SignedUpdate(size_t& room);
    std::string SignatureOver(const crypto::Digest& digest) const;

    const TSigning signing_;
    const std::optional<crypto::DigitalId> id_;  // none for a time stamp
    base::SafeFileWriter file_;
    crypto::Digest digest_{crypto::HashType::Sha256};  // of the first part
    std::shared_ptr<PreparedUpdate> prepared_;
    int32_t signature_ = 0;  // the number of its dictionary
};

}  // namespace tavro
