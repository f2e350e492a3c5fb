#pragma once

#include "platform/base/geometry.h"

namespace rireriredor::comments {

constexpr COLORREF kSelectionAccent = 0x0C62E8;

// A comment's colour as a ground for text and icons.
inline COLORREF TintColor(int32_t color, bool dark) {
    const auto tint = [&](int shift) {
        const int channel = color >> shift & 0xFF;
        return static_cast<COLORREF>(dark ? channel / 3 + 30 : 255 - (255 - channel) / 3) << shift;
    };
    return tint(0) | tint(8) | tint(16);
}

}  // namespace rireriredor::comments
