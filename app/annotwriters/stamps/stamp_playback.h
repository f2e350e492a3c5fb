#pragma once

#include <string>
#include <vector>

#include "app/annotwriters/records/shape.h"

// How a stamp is laid out in its own box: from (0, 0) at the lower left corner to its width and height.
namespace rireriredor::tools {

struct StampPathOp {
    enum Kind : char { Move = 'M', Line = 'L', Curve = 'C', Close = 'Z' } kind;
    PdfPt points[3];  // a curve has all three, Close none
};
using StampPath = std::vector<StampPathOp>;

struct StampPaint {
    int32_t fill = kNoStampColor, stroke = kNoStampColor;
    double width = 0;
    std::vector<float> dashes = {};
};

struct StampFont {
    std::u16string family;  // empty for the default
    double size = 0;
    bool bold = false, italic = false, outlined = false;
};

// What a stamp is drawn on.
class StampSink {
  public:
    virtual ~StampSink() = default;
    virtual void Box(const PdfRect& box, double radius, const StampPaint& paint) = 0;
    virtual void Path(const StampPath& path, const StampPaint& paint) = 0;  // with round ends and joins
    virtual void Text(PdfPt baseline, const std::u16string& text, const StampFont& font, int32_t color) = 0;
    virtual double MeasureText(const std::u16string& text, const StampFont& font) = 0;
    virtual void Image(const PdfRect& box, const std::u16string& path) = 0;
};

// `dynamicLine` says who placed it and when, or is empty. The opacity is left to the caller.
void PlayStamp(const StampSpec& spec, const std::u16string& dynamicLine, StampSink& sink);
// Icons 1 to 12, in the square whose lower left corner is given; nothing for another code.
void DrawStampIcon(int32_t code, PdfPt corner, double size, int32_t color, StampSink& sink);

}  // namespace rireriredor::tools
