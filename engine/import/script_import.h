#pragma once

#include <string>
#include <vector>

#include "engine/document/records/catalog_records.h"
#include "engine/import/opened_source.h"

namespace tavro {

// A script as UTF-8, and as a text string of as few bytes as it takes.
std::string PlainScript(const std::string& textString);
std::string ScriptTextString(const std::string& script);

std::vector<DocumentScript> ReadScripts(const ObjectSource& file);  // at the level of a document

// The document-level scripts of the document's own file. Those that it has already stay.
void ImportScripts(TTavroPdfDoc& doc, OpenedSource& source);

// Adapts a copied field out of an inserted file: its actions, scripts and lock go on meaning the fields and functions
// of that file, which may have new names here. The functions that they call come along.
void AdaptFieldActions(TTavroPdfDoc& doc, OpenedSource& source, const IPtr<IPdfDict>& field);
// Whether a script that came along names a field of the file, or one above it.
bool IsNamedByScripts(const OpenedSource& source, const std::u16string& fieldInFile);

}  // namespace tavro
