#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/image/color/color_math.h"
#include "engine/image/color/color_space.h"
#include "engine/image/functions/pdf_function.h"

namespace tavro {

using ColorSpacePtr = std::shared_ptr<const ColorSpace>;

ColorSpacePtr NewDeviceSpace(int components);
// CalGray with one exponent, CalRGB with three; the matrix leads to XYZ.
ColorSpacePtr NewCalibratedSpace(const Vec3& white, const std::vector<double>& gamma, const Matrix3& toXyz);
// `range` holds the limits of a* and b*.
ColorSpacePtr NewLabSpace(const Vec3& white, const std::vector<double>& range);
// Null when the profile cannot be used. `unpack` gives the profile when that is not as it is stored.
ColorSpacePtr NewIccSpace(std::string_view stored, const std::function<std::string()>& unpack = {});
ColorSpacePtr NewIndexedSpace(const ColorSpacePtr& base, int highest, const std::string& table);
// Separation and DeviceN: a function leads to the colours of another space. Where it is missing or has no result,
// the inks show as greys.
ColorSpacePtr NewTintSpace(ColorSpace::Kind kind, const std::vector<std::string>& colorants,
                           const ColorSpacePtr& alternate, const std::shared_ptr<const PdfFunction>& tint);
ColorSpacePtr NewPatternSpace(const ColorSpacePtr& underlying);

}  // namespace tavro
