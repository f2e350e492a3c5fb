#pragma once

#include <cstdint>
#include <string>

#include "engine/api/handles.h"

namespace tavro {

// Takes over the XMP packet of the import source, to be written with every save. 0 when it has none that can be read.
int32_t pdfImportXmpPacket(Handle document);

// Whether the source file is laid out for showing its first page while the rest is still coming ("Fast Web View").
int32_t pdfImportIsLinearized(Handle document);

// What pdfGetImportInfo gives as bytes, decoded as a text string (ISO 32000-2, 7.9.2.2); empty when it is missing.
std::u16string pdfGetImportInfoText(Handle document, int32_t key);

}  // namespace tavro
