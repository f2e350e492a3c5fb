#pragma once

#include <memory>

#include "engine/content/content_ops.h"
#include "engine/document/object_cache.h"
#include "engine/fonts/page_font.h"

namespace tavro {

// An entry of a stream's resources, references followed.
IPtr<IPdfObj> FindResource(const ObjectSource& source, const IPtr<IPdfDict>& resources, const char* category,
                           std::string_view name);

// The operations of a form, pattern or glyph, parsed once for all that look at it.
std::shared_ptr<const PsrContent> StreamContent(ObjectCache& cache, const ObjectSource& source,
                                                const IPtr<IPdfStreamObj>& stream);

// The font behind an entry of /Font; a substitute when it is missing.
std::shared_ptr<const PageFont> LoadedFont(ObjectCache& cache, const ObjectSource& source, const IPtr<IPdfObj>& font);

}  // namespace tavro
