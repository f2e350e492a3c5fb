#pragma once

#include <functional>
#include <optional>
#include <string>

#include "engine/document/document.h"
#include "engine/document/pages/page_choice.h"

namespace tavro {

// Many producers give all pages one resource dictionary, through which the pictures and forms of a page that is left
// out, or of an object that was deleted, would get into the saved file after all, and so would the names of its layers.

// False when the file will have exactly the pages of the opened one, with their content untouched.
bool MayHaveUnusedResources(const TTavroPdfDoc& doc, const PageChoice& pages);

// The resources without the XObjects, patterns, shadings and property lists that the content does not name; the value
// itself when it needs all of them. `content` is asked only when there is something to choose from, and answers nothing
// when it is too large to be read whole.
IPtr<IPdfObj> UsedResources(const ObjectSource& from, const IPtr<IPdfObj>& resources,
                            const std::function<std::optional<std::string>()>& content);
// The used /Resources of a form, a tiling pattern or a Type 3 font; any other dictionary keeps them.
IPtr<IPdfObj> UsedResourcesOf(const ObjectSource& from, const IPtr<IPdfDict>& owner);

}  // namespace tavro
