#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

#include "engine/image/jpx/jpx_parameters.h"

namespace tavro {

// The rows of a band or of a resolution, from the top. A tile is put together row by row: whole planes of coefficients
// would take four times the memory of the picture, and more time to fetch than to compute.
template <class T>
class JpxRows {
  public:
    virtual ~JpxRows() = default;
    // Holds until the next call.
    virtual const T* Next() = 0;
};

// The four bands by JpxOrientation; the first is the next lower resolution.
template <class T>
using JpxBandRows = std::array<std::unique_ptr<JpxRows<T>>, 4>;

// The resolution that covers `area`, out of its four bands. InverseDwt53 restores integers exactly; InverseDwt97 is the
// lossy one.
std::unique_ptr<JpxRows<int32_t>> InverseDwt53(const JpxArea& area, JpxBandRows<int32_t> bands);
std::unique_ptr<JpxRows<float>> InverseDwt97(const JpxArea& area, JpxBandRows<float> bands);

}  // namespace tavro
