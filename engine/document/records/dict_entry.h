#pragma once

#include <string>
#include <vector>

#include "engine/cos/object.h"

namespace tavro {

struct PdfDictEntry {
    std::string key;
    IPtr<IPdfObj> value;
};

// What a dictionary of a file held that the document has no field for: copied, so that a save loses nothing. References
// name objects of the document's table. Null when nothing was copied.
using OtherEntries = IPtr<IPdfDict>;

}  // namespace tavro
