#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "app/annotwriters/document/annot_page.h"
#include "engine/api/handles.h"

// Annotations as shapes, whoever made them. Links, pop-ups, form fields and replies are none.
namespace rireriredor::tools {

// Returns nothing also for an annotation that is deleted or lies on a deleted page.
std::optional<Created> ReadShape(tavro::Handle document, int32_t handle);
std::vector<Created> ReadPageShapes(const AnnotPage& page);  // from the bottom to the top

}  // namespace rireriredor::tools
