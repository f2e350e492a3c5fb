#pragma once

#include "engine/api/signatures.h"
#include "engine/cos/object_source.h"

namespace tavro {

// The entries of a signature dictionary (ISO 32000-2, table 255), as they are stored.
TSigFieldInfo ReadSignatureDictionary(const ObjectSource& source, const IPtr<IPdfDict>& signature);
// Without a value in /Contents, a signature dictionary is only a placeholder.
bool HasSignatureValue(const TSigFieldInfo& info);

}  // namespace tavro
