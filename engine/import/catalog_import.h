#pragma once

#include "engine/import/opened_source.h"

namespace tavro {

// Takes over what the catalogue of the document's file holds: named destinations, labels, scripts, threads, structure,
// attachments and how the document wants to be shown. Once for each file; false when there is no file.
bool ImportCatalog(TTavroPdfDoc& doc);

// The entries of the catalogue that no record holds.
void ImportCatalogSettings(TTavroPdfDoc& doc, OpenedSource& source);
// Whether the file has a form or a structure tree, which can be taken over only after all annotations.
bool RefersToAnnotations(const OpenedSource& source);

}  // namespace tavro
