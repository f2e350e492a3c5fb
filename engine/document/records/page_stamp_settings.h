#pragma once

#include <cstdint>
#include <string>

namespace tavro {

// A text that is stamped on every page of a saved file, such as a Bates number. Colours are packed as the drawing
// functions take them; an opacity of -1 stands for `opacity`.
struct PageStampSettings {
    bool IsActive() const { return enabled && (!text.empty() || numbered); }

    bool enabled = true;
    bool numbered = false;  // there is a running number even without a text
    std::u16string text;    // "[page]" and "[pages]" stand for the page's number and their count
    std::u16string fontName = u"Helvetica";
    double fontSize = 48;
    int32_t alignment = 1;  // 1 centred, 2 right, else left
    double opacity = 1;

    struct Paint {
        int32_t colorMode = 0;  // -1 keeps the document's
        int32_t color = 0;
    };
    Paint fill{-1, 0};
    double fillOpacity = -1;

    Paint outline;
    double outlineOpacity = -1, outlineWidth = 0, miterLimit = 10;
    int32_t lineCap = 0, lineJoin = 0;
    std::u16string dashPattern;

    Paint shadow{0, 0x808080};
    double shadowOpacity = -1, shadowAngle = 315, shadowDistance = 2, shadowSpread = 0;

    int32_t shape = 0;  // behind the text: 1 rectangle, 2 rounded, 3 circle, 4 ellipse
    bool shapeIsFilled = true, shapeHasBorder = true;
    Paint shapeFill{0, 0xFFFFFF}, shapeBorder;
    double shapeOpacity = -1, borderWidth = 1, cornerRadius = 6;
};

}  // namespace tavro
