#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "engine/cos/file_writer.h"
#include "engine/document/document.h"
#include "engine/document/records/output_records.h"

namespace tavro {

struct WriteOptions {
    FileLayout layout = FileLayout::Classic;
    std::vector<int32_t> pages{};  // from 0, in the order of the new file; none for the whole document
    // How the file is protected: as the one that the document was opened from, else as given here, else as the
    // document's settings want it.
    bool keepsProtection = false;
    std::optional<EncryptionSettings> encryption{};
    std::string path{};                // where the file goes, if anywhere; its name can become a title
    bool leavesMetadataPlain = false;  // under new encryption with AES
    bool layersAsShown = false;        // as the reader has switched them
};

// Writes the document as one file into an empty stream. Pages that were not touched go over from their file as they
// are. Every failure is an exception, after which the stream holds part of a file. Either way the document is as it was
// before, but that it has imported what was still to come. The caller holds its lock.
void WriteDocument(TTavroPdfDoc& doc, const IPtr<IPdfStream>& out, const WriteOptions& options = {});

}  // namespace tavro
