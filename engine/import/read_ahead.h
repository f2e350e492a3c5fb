#pragma once

#include <thread>

#include "engine/cos/parser_context.h"

namespace tavro {

// Reads a file into memory beside the work on it, and hands the copy to its reader. `file` is a stream of its own on
// that file. Joining the thread waits for the copy; destroying it gives up. When reading fails, the reader goes on
// with the file.
std::jthread ReadAhead(IPtr<IPdfStream> file, PdfParserContext& reader);

}  // namespace tavro
