#pragma once

#include <cstdint>

#include "engine/document/document.h"

namespace tavro {

// What an import takes (ImportRecords::flags).
constexpr uint32_t kImportOutline = 0x8;
constexpr uint32_t kImportThreads = 0x10;
constexpr uint32_t kImportPageLabels = 0x20;
constexpr uint32_t kImportStructure = 0x400;
constexpr uint32_t kImportScripts = 0x2000;
constexpr uint32_t kImportDocInfo = 0x8000;
constexpr uint32_t kImportAnnotations = 0x9F0000;  // any of these bits
constexpr uint32_t kImportEmbeddedFiles = 0x200000;
constexpr uint32_t kImportFields = 0x01000000;   // fields get handles
constexpr uint32_t kImportAsPages = 0x80000000;  // else as templates

// Page numbers count from 1. Gives the number of the new page, or the handle of the new template; 0 when there is no
// such page. A new page is open for drawing afterwards.
int32_t ImportPage(TTavroPdfDoc& doc, int32_t page);
// Every page of the import source, as it is or as a template on a new page; returns how many came. Starts the document
// when none is open.
int32_t ImportPDFFile(TTavroPdfDoc& doc);

}  // namespace tavro
