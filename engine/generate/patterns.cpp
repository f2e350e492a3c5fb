/*
 * Builds the PDF objects for gradients, tilings, hatches and soft masks, and sets patterns as the
 * current colour of the open content. The builders return objects that are not yet in the
 * document. AddPattern puts one into the table and hands out a handle, which SetPattern later
 * turns into resource names and colour operators. A hatch is a tiling whose cell is drawn here,
 * while AddTilingPattern takes its cell from a template.
 */
#include "engine/generate/patterns.h"

#include "engine/document/records/drawing_state.h"
#include "engine/document/records/output_records.h"
#include "engine/document/values/values.h"
#include "engine/generate/color_spaces.h"
#include "engine/generate/drawing.h"
#include "engine/generate/page_resources.h"
#include "engine/generate/templates.h"

namespace tavro {
namespace {

IPtr<IPdfDict> NewShading(const Gradient& gradient, int32_t colorMode) {
    const IPtr<IPdfDict> function = NewPdfDict();
    // Type 2 interpolates between C0 and C1 by the power N. With N at 1 the run is even: halfway
    // along, a component going from 0.2 to 0.8 is 0.5.
    function->Set("FunctionType", NewPdfInt(2));
    function->Set("Domain", MakeRealArray({0, 1}));
    function->Set("C0", ColorInMode(gradient.startColor, colorMode));
    function->Set("C1", ColorInMode(gradient.endColor, colorMode));
    function->Set("N", NewPdfReal(1));
    const IPtr<IPdfArray> coords = NewPdfArray(), extend = NewPdfArray();
    for (const double number : gradient.coords) coords->Append(NewPdfReal(number));
    for (const bool extends : {gradient.extendStart, gradient.extendEnd}) extend->Append(NewPdfBool(extends));

    const IPtr<IPdfDict> shading = NewPdfDict();
    // Type 3 is a radial shading and takes six coordinates, type 2 an axial one with four. The
    // caller's coords must have the count that fits `radial`.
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
    // Identity is the default for Matrix, so it can be left out.
    if (m != Matrix()) pattern.Set("Matrix", MakeRealArray({m.a, m.b, m.c, m.d, m.e, m.f}));
}

// The colour space in which an uncoloured pattern is given a colour of that device space.
int32_t PatternSpace(TTavroPdfDoc& doc, int32_t colorMode) {
    // A reference into the document's record: 0 means not made yet, and the assignment below
    // stores the number, so each mode's array is appended just once.
    int32_t& object = doc.resources->patternSpaces[colorMode];
    const std::string names[] = {"Pattern", DeviceSpaceName(colorMode)};
    if (!object) object = static_cast<int32_t>(doc.objects.Append(MakeNameArray(names)));
    return object;
}

}  // namespace

IPtr<IPdfDict> NewShadingPattern(const Gradient& gradient, const Matrix& matrix, int32_t colorMode) {
    const IPtr<IPdfDict> pattern = NewPdfDict();
    BeginPattern(*pattern, 2, matrix);
    pattern->Set("Shading", NewShading(gradient, colorMode));
    return pattern;
}

IPtr<IPdfStreamObj> NewTilingPattern(const std::string& cell, double width, double height, const Matrix& matrix,
                                     const IPtr<IPdfObj>& resources, const Tiling& tiling, int32_t compression) {
    const IPtr<IPdfStreamObj> pattern = NewDataStream(cell, compression);
    BeginPattern(*pattern, 1, matrix);
    pattern->Set("PaintType", NewPdfInt(tiling.paintType));
    pattern->Set("TilingType", NewPdfInt(tiling.tilingType));
    pattern->Set("BBox", MakeRectArray({0, 0, width, height}));
    // Steps as large as the cell make neighbours touch without gap or overlap.
    pattern->Set("XStep", NewPdfReal(width));
    pattern->Set("YStep", NewPdfReal(height));
    pattern->Set("Resources", resources);
    return pattern;
}

IPtr<IPdfStreamObj> NewHatchPattern(const Hatch& hatch) {
    const double side = hatch.cellSize, half = side / 2;
    ContentStreamWriter cell;
    // The background is painted first, because later marks cover earlier ones.
    if (hatch.background != -1) {
        WriteColorOperator(cell, true, kColorRgb, hatch.background);
        cell({0, 0, side, side}, "re")({}, "f");
    }
    cell({hatch.lineWidth}, "w");
    WriteColorOperator(cell, false, kColorRgb, hatch.color);
    const auto line = [&](Hatch::Style single, Hatch::Style crossed, Point from, Point to) {
        // A line is drawn for its own style and for the crossed one that includes it, so Cross
        // gets the first two lines below and DiagonalCross the last two.
        if (hatch.style == single || hatch.style == crossed) cell({from.x, from.y}, "m")({to.x, to.y}, "l")({}, "S");
    };
    // Lines run from edge to edge to continue in the next cell. With a cell of 8 this one goes
    // from (0, 4) to (8, 4).
    line(Hatch::Horizontal, Hatch::Cross, {0, half}, {side, half});
    line(Hatch::Vertical, Hatch::Cross, {half, 0}, {half, side});
    line(Hatch::Rising, Hatch::DiagonalCross, {0, 0}, {side, side});
    line(Hatch::Falling, Hatch::DiagonalCross, {0, side}, {side, 0});
    // The cell uses no fonts, images or other named objects, so an empty resource dictionary is
    // enough.
    return NewTilingPattern(cell.text, side, side, {}, NewPdfDict());
}

int32_t AddPattern(TTavroPdfDoc& doc, const IPtr<IPdfDict>& pattern) {
    doc.resources->patterns.push_back({static_cast<int32_t>(doc.objects.Append(pattern))});
    // The new size is the handle of the entry just added: the first pattern gets 1, and 0 stays
    // free to mean failure.
    return static_cast<int32_t>(doc.resources->patterns.size());
}

int32_t AddTilingPattern(TTavroPdfDoc& doc, int32_t cellTemplate, const Tiling& tiling) {
    const TemplateRecord* cell = FindTemplate(doc, cellTemplate);
    const IPtr<IPdfStreamObj> form = cell ? AsStream(doc.objects.Get(static_cast<uint32_t>(cell->object))) : nullptr;
    if (!form) return 0;
    // The template's data is decoded first, as NewTilingPattern packs what it is given by itself.
    const IPtr<IPdfStreamObj> pattern =
        NewTilingPattern(ObjectSource(&doc.objects).GetDecodedStream(form), cell->bbox.Width(), cell->bbox.Height(),
                         cell->options.matrix, form->Get("Resources"), tiling, doc.output->compression);
    // Replaces the box from 0 that NewTilingPattern has set. The steps still fit: a box from 10 to
    // 110 is 100 wide.
    pattern->Set("BBox", MakeRectArray(cell->bbox));  // a page of a file need not begin at the origin
    return AddPattern(doc, pattern);
}

bool SetPattern(TTavroPdfDoc& doc, int32_t handle, bool fill, int32_t color) {
    std::optional<ContentBuilder> target = CurrentContentBuilder(doc);
    if (!target || handle < 1 || handle > std::ssize(doc.resources->patterns)) return false;
    const int32_t object = doc.resources->patterns[static_cast<size_t>(handle) - 1].object;
    const IPtr<IPdfDict> pattern = AsDict(doc.objects.Get(static_cast<uint32_t>(object)));
    // A shading pattern has no PaintType and so counts as coloured, which is right, as its colours
    // are its own.
    const bool isColored = GetIntOr(pattern->Get("PaintType"), Tiling::Colored) == Tiling::Colored;
    const int32_t given = fill ? doc.drawing->fillColorMode : doc.drawing->strokeColorMode;
    // The colour of an uncoloured pattern is written in a device space, so any mode other than
    // CMYK and gray is taken as RGB.
    const int32_t mode = given == kColorCmyk || given == kColorGray ? given : kColorRgb;
    // Coloured patterns use the built-in name Pattern. An uncoloured one needs an array that also
    // names the device space, and content can reach that only through a resource name.
    const std::string space =
        isColored ? "Pattern" : ResourceName(doc, target->page, "ColorSpace", "CS", PatternSpace(doc, mode));
    const std::string name = ResourceName(doc, target->page, "Pattern", "Pt", object);
    // The space must be set before the colour, since scn reads its operands in the current space.
    target->content(space, fill ? "cs" : "CS");
    // The pattern's name follows the numbers and is therefore passed along with the operator. An
    // uncoloured fill in RGB gives three components and then "/Pt1 scn", a coloured one just "/Pt1
    // scn".
    target->content(isColored ? std::vector<double>() : DeviceComponents(mode, color),
                    "/" + name + (fill ? " scn" : " SCN"));
    return true;
}

IPtr<IPdfDict> NewIsolatedGroup() {
    const IPtr<IPdfDict> group = NewPdfDict();
    group->Set("S", NewPdfName("Transparency"));
    group->Set("CS", NewPdfName("DeviceRGB"));
    // Isolated: the group is composited on a transparent backdrop, so what lies beneath on the
    // page doesn't affect its result.
    group->Set("I", NewPdfBool(true));
    return group;
}

IPtr<IPdfDict> NewLuminosityMask(const IPtr<IPdfObj>& group) {
    const IPtr<IPdfDict> mask = NewPdfDict();
    mask->Set("Type", NewPdfName("Mask"));
    mask->Set("S", NewPdfName("Luminosity"));
    mask->Set("G", group);
    // Black has no luminosity, so whatever the group leaves unpainted is hidden. The three numbers
    // fit the DeviceRGB of NewIsolatedGroup.
    mask->Set("BC", MakeRealArray({0, 0, 0}));
    return mask;
}

}  // namespace tavro
