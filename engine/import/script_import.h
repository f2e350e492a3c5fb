#pragma once

#include "engine/import/opened_source.h"

namespace tavro {

// The document-level scripts of the document's own file. Those that it has already stay.
void ImportScripts(TTavroPdfDoc& doc, OpenedSource& source);

// Adapts a copied field out of an inserted file: its actions and scripts go on meaning the fields and functions of that
// file, which may have new names here. The functions that they call come along.
void AdaptFieldActions(TTavroPdfDoc& doc, OpenedSource& source, const IPtr<IPdfDict>& field);
// Whether a script that came along names a field of the file, or one above it.
bool IsNamedByScripts(const OpenedSource& source, const std::u16string& fieldInFile);

}  // namespace tavro
