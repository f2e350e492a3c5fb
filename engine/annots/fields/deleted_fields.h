#pragma once

#include <map>
#include <string>

#include "engine/document/document.h"

namespace tavro {

// A form's scripts go on without the fields of deleted pages (form_objects.js), also after the file was opened anew. So
// its /AcroForm names them under a key of our own, which other readers pass over.
constexpr char kDeletedFieldsKey[] = "TavroDeletedFields";

// The deleted fields by full name, and whether each was a box to tick. Those that no script can name are left out.
std::map<std::u16string, bool> DeletedFields(const TTavroPdfDoc& doc);
IPtr<IPdfArray> DeletedFieldsEntry(const TTavroPdfDoc& doc);  // null without any
std::map<std::u16string, bool> ReadDeletedFields(const ObjectSource& file, const IPtr<IPdfDict>& acroForm);

}  // namespace tavro
