#pragma once

#include "engine/api/page_walk.h"
#include "engine/document/object_cache.h"
#include "engine/document/pages/page_content.h"

namespace tavro {

// Tells a host about a page's content, forms included.
void ContentWalker(const PageContent& page, ObjectCache& cache, const PageContentHost& host, void* user);
// Tells a host about the images that a page's resources name, decoded.
void WalkImages(const PageContent& page, const PageContentHost& host, void* user);

}  // namespace tavro
