#pragma once

#include <memory>
#include <optional>

#include "engine/content/operators/content_ops.h"
#include "engine/document/object_cache.h"
#include "engine/fonts/page_font.h"

namespace tavro {

// Entries that forms, patterns and shadings have in common.
Matrix ReadMatrix(const ObjectSource& source, const IPtr<IPdfDict>& dict);
std::optional<Rect> ReadBBox(const ObjectSource& source, const IPtr<IPdfDict>& dict);

// How many forms may show each other before the stack of a thread is full.
constexpr size_t kMaxFormDepth = 250;

// The operations of a form, pattern or glyph, parsed once for all that look at it.
std::shared_ptr<const PsrContent> StreamContent(ObjectCache& cache, const ObjectSource& source,
                                                const IPtr<IPdfStreamObj>& stream);

// The font behind an entry of /Font; a substitute when it is missing.
std::shared_ptr<const PageFont> LoadedFont(ObjectCache& cache, const ObjectSource& source, const IPtr<IPdfObj>& font);

}  // namespace tavro
