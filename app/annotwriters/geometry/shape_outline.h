#pragma once

#include <span>
#include <string>
#include <vector>

#include "app/annotwriters/records/shape.h"

// The geometry of a drawn shape, for painting it, hitting it and taking hold of it.
namespace rireriredor::tools {

struct ShapePart {
    bool isEllipse = false;
    std::vector<PdfPt> points;  // of a polyline
    PdfRect box;                // of an ellipse
    bool closed = false, filled = false;
};

constexpr int kLeaderHandle = 1000;  // added to the id of the point on which a leader stands

struct ShapeOutline {
    std::vector<ShapePart> parts;  // the shape itself, then its endings and leaders
    std::u16string label;
    PdfPt labelAnchor;  // its centre
    double labelAngle = 0, labelSize = 10;
    PdfRect labelBox;
    PdfRect bounds;  // with the label and the width of the stroke
    std::vector<PdfPt> handles;
    std::vector<int> handleIds;  // the number of a point, or of a corner as CornersOf counts
};

// Each of these outlines is empty for geometry that it cannot use. `width` is that of the stroke, and `upright` the
// angle of a label that stands upright, in degrees anticlockwise.
ShapeOutline RectOutline(const PdfRect& rect, double width);
ShapeOutline EllipseOutline(const PdfRect& rect, double width, std::u16string label = {}, double labelSize = 10,
                            double upright = 0);
ShapeOutline ArcOutline(const PdfRect& rect, double width, int turns = 0);
ShapeOutline LineOutline(PdfPt from, PdfPt to, double width, LineEndings endings);
ShapeOutline DistanceOutline(PdfPt from, PdfPt to, double width, LineEndings endings, std::u16string label,
                             double labelSize, double leaderLength, double upright = 0);
ShapeOutline PolyOutline(std::span<const PdfPt> points, bool closed, double width, LineEndings endings = {},
                         std::u16string label = {}, double labelSize = 10, double upright = 0);
ShapeOutline OutlineForKind(ToolKind kind, std::span<const PdfPt> points, std::span<const PdfRect> rects,
                            const ToolStyle& style);

double OutlineDistance(const ShapeOutline& outline, PdfPt point);  // to the nearest of its parts
bool LabelContains(const ShapeOutline& outline, PdfPt point);

}  // namespace rireriredor::tools
