#pragma once

#include <string>

#include "engine/api/signatures.h"
#include "engine/document/document.h"
#include "engine/writer/document_writer.h"

// The file that a document was opened from stays as it is, and an update behind it holds what was done since. So its
// signatures stay valid.
namespace tavro {

// Whether there is such a file, with the document's pages.
bool CanTakeUpdate(const TTavroPdfDoc& doc, const WriteOptions& options);
// The same, and whether an update can hold what was done to comments and fields, and the signatures allow it.
UpdateAnswer MayUpdate(const TTavroPdfDoc& doc, const WriteOptions& options, bool isToBeSigned);

void WriteUpdatedFile(const TTavroPdfDoc& doc, const IPtr<IPdfStream>& out);

void CopyOpenedFile(const TTavroPdfDoc& doc, const IPtr<IPdfStream>& out);
// The password that opens the file which these options make.
std::string PasswordOf(const TTavroPdfDoc& doc, const WriteOptions& options);

}  // namespace tavro
