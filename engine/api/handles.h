#pragma once

#include <cstdint>

namespace tavro {

// The address of an engine object. Only the engine looks behind it; 0 is never valid.
using Handle = void*;

}  // namespace tavro
