#pragma once

#include <string>

#include "app/annotwriters/stamps/stamp_spec.h"
#include "engine/api/handles.h"

namespace rireriredor::tools {

// Draws the stamp into the open template, stretched to the template's size. False when a part could not be drawn, such
// as an image that cannot be read.
bool DrawStampToPdf(tavro::Handle document, double width, double height, const StampSpec& spec,
                    const std::u16string& dynamicLine);

// Makes the stamp an annotation's appearance stream, and gives the annotation the stamp's opacity.
bool DrawStampAppearance(tavro::Handle document, int32_t annotation, const StampSpec& spec,
                         const std::u16string& dynamicLine);

}  // namespace rireriredor::tools
