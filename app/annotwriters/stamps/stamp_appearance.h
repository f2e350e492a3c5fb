#pragma once

#include <string>

#include "app/annotwriters/stamps/stamp_spec.h"
#include "engine/tavro.h"

namespace rireriredor::tools {

// Into the template that is open, stretched to its size. False when anything could not be drawn, as an image that
// cannot be read.
bool DrawStampToPdf(tavro::Handle document, double width, double height, const StampSpec& spec,
                    const std::u16string& dynamicLine);

// Makes the stamp the appearance of an annotation, and gives that the stamp's opacity.
bool DrawStampAppearance(tavro::Handle document, int32_t annotation, const StampSpec& spec,
                         const std::u16string& dynamicLine);

}  // namespace rireriredor::tools
