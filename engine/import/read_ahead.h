#pragma once

#include <thread>

#include "engine/cos/parser_context.h"
#include "engine/import/watched_file.h"

namespace tavro {

// Reads a file once beside the work on it, for its digest. With `keepsCopy` its reader then goes on with the bytes in
// memory, or with the file when that fails. Joining the thread waits for the end; destroying it gives up.
std::jthread ReadAhead(IPtr<WatchedFile> file, PdfParserContext& reader, bool keepsCopy);

}  // namespace tavro
