#pragma once

#include <cstdint>
#include <memory>

#include "engine/api/imports.h"
#include "engine/document/document.h"

namespace tavro {

class OpenedSource;

// Page numbers count from 1. Gives the number of the new page, or the handle of the new template; 0 when there is no
// such page. A new page is open for drawing afterwards.
int32_t ImportPage(TTavroPdfDoc& doc, int32_t page);
// Every page of the import source, as it is or as a template on a new page; returns how many came. Starts the document
// when none is open.
int32_t ImportPDFFile(TTavroPdfDoc& doc);

// Signatures that cover another file than the document's own are lost on its pages, which keep what they show as a part
// of their content. That may not wait, or the content would change later on. Pages count from 0 here.
void BringSignatures(TTavroPdfDoc& doc, OpenedSource& source, int32_t pageIndex);

// A page as its file has it, without content and annotations; null when there is none. Pages count from 0 here.
std::unique_ptr<TTavroPdfPage> ReadPage(const ImportSource& source, int32_t sourceIndex);

}  // namespace tavro
