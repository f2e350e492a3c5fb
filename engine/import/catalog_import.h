#pragma once

#include "engine/import/opened_source.h"

namespace tavro {

// Takes over what the catalogue of the document's file holds: named destinations, labels, scripts, threads, structure,
// attachments and how the document wants to be shown. Once for each file; false when there is no file.
bool ImportCatalog(TTavroPdfDoc& doc);

// The entries of the catalogue that no record holds.
void ImportCatalogSettings(TTavroPdfDoc& doc, OpenedSource& source);

}  // namespace tavro
