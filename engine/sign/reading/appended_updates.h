#pragma once

#include <cstdint>

#include "engine/cos/parser_context.h"
#include "engine/cos/xref.h"

namespace tavro {

// Whether what stands behind the first `signedLength` bytes of a file is updates that every program reads alike (ISO
// 32000-2, 7.5.6): whole objects, each at the place where the cross-reference section of its update has it, and nothing
// beside them. Where a section is damaged, or an object is listed nowhere, some programs look for objects by
// themselves, and show another document than those that don't. `signedPlaces` is the table of those first bytes.
bool AreUpdatesOrderly(const IPtr<IPdfStream>& file, PdfParserContext& objects, int64_t signedLength,
                       const XrefTable& signedPlaces);

}  // namespace tavro
