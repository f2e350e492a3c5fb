#pragma once

#include <string>

#include "engine/import/opened_source.h"

namespace tavro {

// Copies of what leads to a page name that page itself. Its index is right only as long as no page moves, and the name
// of a destination only within its own file: in the document it may be missing, or stand for another place.

IPtr<IPdfObj> ConvertImportDestination(OpenedSource& source, const IPtr<IPdfObj>& destination);
IPtr<IPdfObj> CopyAction(OpenedSource& source, const IPtr<IPdfObj>& action);  // with those that follow it
// One entry of an annotation or a field, whatever it is.
IPtr<IPdfObj> CopyEntry(OpenedSource& source, const std::string& key, const IPtr<IPdfObj>& value);

}  // namespace tavro
