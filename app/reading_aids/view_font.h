#pragma once

#include "app/chrome/painter.h"
#include "app/shell/window/bands.h"

namespace rireriredor::reading_aids {

inline HFONT ViewFont(int points, bool bold = false) {
    return ChromeFont((points * 96 + 36) / 72, WindowDpi(), bold ? FW_SEMIBOLD : FW_NORMAL);
}

constexpr int kLabelPoints = 8;
constexpr COLORREF kAidColour = RGB(232, 98, 12);  // of the marquee and the loupe's cross-hair

}  // namespace rireriredor::reading_aids
