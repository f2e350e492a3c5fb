#pragma once

#include "engine/document/document.h"
#include "engine/writer/file_writer.h"

namespace tavro {

// Writes the whole document as one file into an empty stream, protected as the document's settings want it. Pages that
// were not touched go over from their file as they are. Every failure is
// an exception, after which the stream holds part of a file and the document is as good as before. The caller holds the
// document's lock.
void WriteDocument(TTavroPdfDoc& doc, const IPtr<IPdfStream>& out, FileLayout layout = FileLayout::Classic);

}  // namespace tavro
