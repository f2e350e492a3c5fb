#pragma once

#include <string>
#include <vector>

#include "engine/cos/object.h"

namespace tavro {

struct PdfDictEntry {
    std::string key;
    IPtr<IPdfObj> value;
};

// Entries of a dictionary that the document has no field for: kept as they were, so that a save loses nothing.
// References in them name objects of the document's table.
using OtherEntries = std::vector<PdfDictEntry>;

}  // namespace tavro
