#pragma once

#include <functional>

#include "engine/cos/object_source.h"

namespace tavro {

// Calls back for each pair of a name tree ("Names") or a number tree ("Nums"), in order. Keys come resolved, values as
// they stand in the file. Broken trees give what can be read of them.
void WalkTree(const ObjectSource& file, const IPtr<IPdfDict>& root, const char* pairsKey,
              const std::function<void(const IPtr<IPdfObj>& key, const IPtr<IPdfObj>& value)>& visit);

// The root of one of the catalogue's name trees; null when there is none. Not for the
// document's own table.
IPtr<IPdfDict> NameTreeRoot(const ObjectSource& file, const char* name);

}  // namespace tavro
