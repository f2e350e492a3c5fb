#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "engine/image/jpx_parameters.h"

namespace tavro {

// Puts the bands of a component together, resolution by resolution, within one buffer of `stride` values a row: the
// lowest resolution stands in the top left corner, and each further one's bands around what is there before.
// InverseDwt53 restores integers exactly; InverseDwt97 is the lossy one.
void InverseDwt53(int32_t* buffer, size_t stride, const std::vector<JpxResolution>& resolutions, size_t count);
void InverseDwt97(float* buffer, size_t stride, const std::vector<JpxResolution>& resolutions, size_t count);

}  // namespace tavro
