#pragma once

#include <cstdint>

namespace tavro {

// What of a page is drawn, for whoever wants what lies below its text. Labels that run up, down or aslant belong to
// what is drawn. Sheer shapes are those that one can see through.
enum class ShownInk : uint8_t { All, WithoutLevelText, WithoutText, ImagesAlone, SheerShapesAlone };

}  // namespace tavro
