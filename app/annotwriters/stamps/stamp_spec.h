#pragma once

#include <cstdint>
#include <string>

namespace rireriredor::tools {

enum class StampStyle : int32_t { Dynamic, Standard, SignHere, CustomText, Image };

constexpr int32_t kNoStampColor = -1;

// All that it takes to draw a stamp. Colours are 0x00BBGGRR, lengths are points.
struct StampSpec {
    std::u16string text;
    StampStyle style = StampStyle::Standard;
    int32_t fillColor = 0xB46D2E, borderColor = 0x8A4F1F, textColor = 0xFFFFFF;
    int32_t icon = 0;
    float width = 160, height = 44;
    int32_t stampNameIndex = -1;  // a TStampName
    std::u16string imagePath;
    bool dynamic = false;  // a second line tells who placed it and when
    float opacity = 1;
    float lineWidth = 0;  // 0: that of the style
    int32_t dashStyle = 0;
    std::u16string fontName;
    float fontSize = 0;  // 0: that of the style
    bool bold = true, italic = false, outlineText = false;

    friend bool operator==(const StampSpec&, const StampSpec&) = default;
};

}  // namespace rireriredor::tools
