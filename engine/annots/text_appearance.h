#pragma once

#include "engine/cos/object_source.h"

namespace tavro {

// What has been filled into a widget that came without an appearance. For looking at: the fonts are the nearest
// standard ones.
IPtr<IPdfStreamObj> GenerateTextAppearance(const ObjectSource& source, const IPtr<IPdfDict>& annotation);

}  // namespace tavro
