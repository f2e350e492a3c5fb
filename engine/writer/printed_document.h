#pragma once

#include <cstdint>
#include <vector>

#include "engine/api/save.h"
#include "engine/cos/stream.h"
#include "engine/document/document.h"

namespace tavro {

// Writes pages, from 0, as they come out of a printer: comments, fields and layers are part of the page as far as they
// are printed, and nothing else goes along. Their text and drawings stay what they are. A page that is named again is
// there again; `written` goes up with each. Failures are exceptions; the caller holds the document's lock.
void WritePrintedDocument(TTavroPdfDoc& doc, const IPtr<IPdfStream>& out, const std::vector<int32_t>& pages,
                          const TPrintSheet& sheet = {}, int32_t* written = nullptr);

}  // namespace tavro
