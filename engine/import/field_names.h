#pragma once

#include <string>
#include <vector>

#include "engine/import/opened_source.h"

namespace tavro {

// A field at the top of an inserted form may have another name here, and all below it as well. What names fields
// follows; references lead to them in any case.

// The full name of a field of the file, as the document has it.
std::u16string NameHere(const OpenedSource& source, const std::u16string& nameInFile);
// The fields that a copied value names, as the document has them: a name, a reference, or an array of them.
IPtr<IPdfObj> NamesHere(const TTavroPdfDoc& doc, const OpenedSource& source, const IPtr<IPdfObj>& fields);
// All fields of the file's form but some: with "all" it means its own, and the document has others. A name stands for
// all fields below it.
IPtr<IPdfArray> AllFieldsBut(const TTavroPdfDoc& doc, const OpenedSource& source, const IPtr<IPdfObj>& fields);

// Has the /Lock of a copied signature field protect the fields that it meant in its file.
void AdaptLock(const TTavroPdfDoc& doc, const OpenedSource& source, const IPtr<IPdfDict>& field);

}  // namespace tavro
