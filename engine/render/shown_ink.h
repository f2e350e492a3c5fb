#pragma once

#include <cstdint>

namespace tavro {

// What of a page is drawn, for whoever wants what lies below its text.
enum class ShownInk : uint8_t { All, WithoutText, ImagesAlone };

}  // namespace tavro
