#pragma once

#include <string>

namespace tavro {

constexpr char kSrgbCondition[] = "sRGB IEC61966-2.1";

// A display profile of ICC version 2 for the colours of IEC 61966-2-1.
const std::string& SrgbProfile();

}  // namespace tavro
