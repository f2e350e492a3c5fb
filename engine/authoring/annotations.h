#pragma once

#include <cstdint>
#include <string>

#include "engine/document/document.h"
#include "engine/document/records/annotation_records.h"

// New links and watermarks. Each function puts one on a page and gives its handle. Texts are PDF text strings.
namespace tavro {

// Links have no border. `view` is what follows the page in a destination; null shows the whole page.
int32_t AddPageLink(TTavroPdfDoc& doc, TTavroPdfPage& page, const Rect& rect, const TTavroPdfPage& target,
                    const DestinationTail& view = {});
int32_t AddNamedLink(TTavroPdfDoc& doc, TTavroPdfPage& page, const Rect& rect, const std::string& destination);
int32_t AddWebLink(TTavroPdfDoc& doc, TTavroPdfPage& page, const Rect& rect, const std::string& uri);
int32_t AddFileLink(TTavroPdfDoc& doc, TTavroPdfPage& page, const Rect& rect, const std::string& fileName);

int32_t AddWatermarkAnnot(TTavroPdfDoc& doc, TTavroPdfPage& page, const Rect& rect);  // CreateAnnotAP draws it
// Lets a further page show the very same annotation, for as long as its own page is there.
bool ShowAnnotOnPage(TTavroPdfDoc& doc, int32_t handle, TTavroPdfPage& page);

}  // namespace tavro
