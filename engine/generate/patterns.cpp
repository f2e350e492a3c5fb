#include "engine/generate/patterns.h"

#include "engine/document/values/values.h"
#include "engine/generate/color_spaces.h"
#include "engine/generate/drawing.h"

namespace tavro {
namespace {

IPtr<IPdfDict> NewShading(const Gradient& gradient, int32_t colorMode) {
    const IPtr<IPdfDict> function = NewPdfDict();
    function->Set("FunctionType", NewPdfInt(2));
    function->Set("Domain", MakeRealArray({0, 1}));
    function->Set("C0", ColorInMode(gradient.startColor, colorMode));
    function->Set("C1", ColorInMode(gradient.endColor, colorMode));
    function->Set("N", NewPdfReal(1));
    const IPtr<IPdfArray> coords = NewPdfArray(), extend = NewPdfArray();
    for (const double number : gradient.coords) coords->Append(NewPdfReal(number));
    for (const bool extends : {gradient.extendStart, gradient.extendEnd}) extend->Append(NewPdfBool(extends));

    const IPtr<IPdfDict> shading = NewPdfDict();
    shading->Set("ShadingType", NewPdfInt(gradient.radial ? 3 : 2));
    shading->Set("ColorSpace", NewPdfName(DeviceSpaceName(colorMode)));
    shading->Set("Coords", coords);
    shading->Set("Function", function);
    shading->Set("Extend", extend);
    return shading;
}

void BeginPattern(IPdfDict& pattern, int32_t type, const Matrix& m) {
    pattern.Set("Type", NewPdfName("Pattern"));
    pattern.Set("PatternType", NewPdfInt(type));
    if (m != Matrix()) pattern.Set("Matrix", MakeRealArray({m.a, m.b, m.c, m.d, m.e, m.f}));
}

}  // namespace

IPtr<IPdfDict> NewShadingPattern(const Gradient& gradient, const Matrix& matrix, int32_t colorMode) {
    const IPtr<IPdfDict> pattern = NewPdfDict();
    BeginPattern(*pattern, 2, matrix);
    pattern->Set("Shading", NewShading(gradient, colorMode));
    return pattern;
}

IPtr<IPdfStreamObj> NewTilingPattern(const std::string& cell, double width, double height, const Matrix& matrix,
                                     const IPtr<IPdfObj>& resources) {
    const IPtr<IPdfStreamObj> pattern = NewPdfStreamObj();
    BeginPattern(*pattern, 1, matrix);
    pattern->Set("PaintType", NewPdfInt(1));
    pattern->Set("TilingType", NewPdfInt(1));
    pattern->Set("BBox", MakeRectArray({0, 0, width, height}));
    pattern->Set("XStep", NewPdfReal(width));
    pattern->Set("YStep", NewPdfReal(height));
    pattern->Set("Resources", resources);
    pattern->SetData(cell.data(), cell.size());
    return pattern;
}

IPtr<IPdfStreamObj> NewHatchPattern(const Hatch& hatch) {
    const double side = hatch.cellSize, half = side / 2;
    ContentStreamWriter cell;
    if (hatch.background != -1) {
        WriteColorOperator(cell, true, kColorRgb, hatch.background);
        cell({0, 0, side, side}, "re")({}, "f");
    }
    cell({hatch.lineWidth}, "w");
    WriteColorOperator(cell, false, kColorRgb, hatch.color);
    const auto line = [&](Hatch::Style single, Hatch::Style crossed, Point from, Point to) {
        if (hatch.style == single || hatch.style == crossed) cell({from.x, from.y}, "m")({to.x, to.y}, "l")({}, "S");
    };
    line(Hatch::Horizontal, Hatch::Cross, {0, half}, {side, half});
    line(Hatch::Vertical, Hatch::Cross, {half, 0}, {half, side});
    line(Hatch::Rising, Hatch::DiagonalCross, {0, 0}, {side, side});
    line(Hatch::Falling, Hatch::DiagonalCross, {0, side}, {side, 0});
    return NewTilingPattern(cell.text, side, side, {}, NewPdfDict());
}

IPtr<IPdfDict> NewIsolatedGroup() {
    const IPtr<IPdfDict> group = NewPdfDict();
    group->Set("S", NewPdfName("Transparency"));
    group->Set("CS", NewPdfName("DeviceRGB"));
    group->Set("I", NewPdfBool(true));
    return group;
}

IPtr<IPdfDict> NewLuminosityMask(const IPtr<IPdfObj>& group) {
    const IPtr<IPdfDict> mask = NewPdfDict();
    mask->Set("Type", NewPdfName("Mask"));
    mask->Set("S", NewPdfName("Luminosity"));
    mask->Set("G", group);
    mask->Set("BC", MakeRealArray({0, 0, 0}));
    return mask;
}

}  // namespace tavro
