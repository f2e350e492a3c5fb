#pragma once

#include <cstdint>
#include <string>

namespace tavro {

// A text that is stamped on every page of a saved file, such as a Bates number. Colours are packed as the drawing
// functions take them; an opacity of -1 stands for `opacity`.
struct PageStampSettings {
    bool IsActive() const { return enabled && (!text.empty() || numbered); }

    bool enabled = true;
    std::u16string text;  // "[page]" and "[pages]" stand for the page's number and their count

    // A running number, where the text has "[bates]", or else on a line below it.
    bool numbered = false;
    int64_t firstNumber = 1;
    int32_t digits = 6;
    std::u16string prefix, suffix;

    // From 0 at the left or lower margin to 1 at the other one; degrees counter-clockwise.
    double across = 0.5, up = 0.5, margin = 18, rotation = 0;
    int32_t blendMode = 0;
    bool embedFont = true;
    bool hasFill = true, hasOutline = false, hasShadow = false;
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

// A header or a footer. Its texts have the same placeholders, and dates such as "[dd.mm.yyyy]".
struct RunningTextSettings {
    bool enabled = false;
    int32_t firstPage = 1;
    double fontSize = 10;
    int32_t color = 0;
    std::u16string left, centre, right;
};

}  // namespace tavro
