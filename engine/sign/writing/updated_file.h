#pragma once

#include <memory>
#include <string>

#include "engine/api/signatures.h"
#include "engine/document/document.h"
#include "engine/sign/writing/later_edits.h"
#include "engine/writer/document_writer.h"

// The file that a document was opened from stays as it is as far as signatures cover it, and an update behind that
// holds what was done since. So its signatures stay valid, and nothing stays of what nobody has signed and somebody has
// deleted.
namespace tavro {

struct PreparedUpdate {
    explicit PreparedUpdate(const TTavroPdfDoc& doc);
    // Of a file that has been written anew, and holds all edits.
    PreparedUpdate(const IPtr<IPdfStream>& file, const std::string& password) : update(file, password) {}

    int64_t signedLength = 0;  // up to the last byte that a signature covers
    IncrementalUpdate update;
    LaterEdits edits{};
    uint64_t edition = 0;  // of the document, by its lock
};

// Whoever signs means what he sees: fields whose drawing the file leaves to the reader get their appearances first.
void MakeWhatIsSigned(TTavroPdfDoc& doc);
// Whether the document was opened from a file that can take an update, and still has its pages.
bool CanTakeUpdate(const TTavroPdfDoc& doc, const WriteOptions& options);
// Whether an update can hold what was done to comments and fields, and the signatures allow it. It is kept for whoever
// takes it before the document changes. All who call this or take it hold the document's lock for changing.
UpdateAnswer MayUpdate(TTavroPdfDoc& doc, const WriteOptions& options, bool isToBeSigned);
std::shared_ptr<PreparedUpdate> TakeUpdate(TTavroPdfDoc& doc);

// `isTrial` keeps what was made for it for the save that follows.
void WriteUpdatedFile(TTavroPdfDoc& doc, const IPtr<IPdfStream>& out, bool isTrial = false);

// The first bytes of the opened file.
void CopyOpenedFile(const TTavroPdfDoc& doc, const IPtr<IPdfStream>& out, int64_t length);
// The password that opens the file which these options make.
std::string PasswordOf(const TTavroPdfDoc& doc, const WriteOptions& options);

}  // namespace tavro
