#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "engine/api/save.h"
#include "engine/document/document.h"
#include "engine/writer/document_writer.h"

namespace tavro {

// Ways for a document to leave the engine. A failure is reported to the document's messages; the document then stays
// open as it was, and a file that is already there stays too.

// False when `write` throws; the reason is reported under the name of the call.
bool Attempt(TTavroPdfDoc& doc, const char* call, const std::function<void()>& write);

WriteOptions OptionsOf(const TTavroPdfDoc& doc, const TSaveOptions* given);
FileLayout LayoutOf(const TTavroPdfDoc& doc);  // the smallest that the document's settings allow
// All ways to save a copy leave the document open. In memory, the bytes stand in its output buffer.
bool SaveCopy(TTavroPdfDoc& doc, const std::string& path, const WriteOptions& options);
using ByteSink = std::function<void(const void* bytes, uint64_t length)>;  // throws to give up
IPtr<IPdfStream> NewSinkOutput(ByteSink sink);                             // holds bytes back until Flush
bool SaveCopyTo(TTavroPdfDoc& doc, const ByteSink& sink, const WriteOptions& options);
const std::string* SaveCopyToMemory(TTavroPdfDoc& doc, const WriteOptions& options);

// Writes the document to its output file, or into its output buffer when it has none, and closes it.
bool CloseFile(TTavroPdfDoc& doc, const std::optional<EncryptionSettings>& encryption = {});
// Writes the document into its output buffer and closes it. Null, with nothing written, when it has an output file.
const std::string* SaveToMemoryAndClose(TTavroPdfDoc& doc);
// Opens the import source's file again and writes it to `path` without its protection. Returns its number of pages; 0
// on failure, and then the document has lost what it held.
int32_t DecryptPDF(TTavroPdfDoc& doc, const std::string& path, const std::string& password);

}  // namespace tavro
