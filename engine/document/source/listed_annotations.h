#pragma once

#include <vector>

#include "engine/cos/object_source.h"

namespace tavro {

// The dictionaries in a page's /Annots. A manual has links by the ten thousand, so its file does not keep those: they
// live as long as the result.
std::vector<IPtr<IPdfDict>> ListedAnnotations(const ObjectSource& source, const IPtr<IPdfDict>& page);

inline bool IsLink(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    return source.NameKey(annotation, "Subtype") == "Link";
}

// Whether an annotation's action names fields, or finds them in a script. In another document they may have other
// names.
bool ActsOnFields(const ObjectSource& source, const IPtr<IPdfDict>& annotation);

}  // namespace tavro
