#pragma once

#include <optional>
#include <string>

#include "engine/content/operators/optional_content.h"
#include "engine/document/object_cache.h"
#include "engine/document/pages/page_content.h"

namespace tavro {

// The content of a page or form as the layers let it show, for good: what a layer hides is taken out, and nothing
// belongs to a layer any more. Nothing when that is how it is. The XObjects that it draws are the caller's business.
std::optional<std::string> FlattenLayers(const PageContent& page, const OptionalContent& layers, ObjectCache& cache);

}  // namespace tavro
