#pragma once

#include "engine/import/opened_source.h"

namespace tavro {

// The document-level scripts of the document's own file. Those that it has already stay.
void ImportScripts(TTavroPdfDoc& doc, OpenedSource& source);

// For a copied field out of an inserted file: its scripts go on meaning the fields and functions of that file, which
// may have new names here. The functions that they call come along.
void AdaptFieldScripts(TTavroPdfDoc& doc, OpenedSource& source, const IPtr<IPdfDict>& field);

}  // namespace tavro
