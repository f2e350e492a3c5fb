/*
 * Paints a ShapeOutline, given in page coordinates, through a Painter that works in pixels.
 * PaintShapeOutline draws the parts in order and the label last, so the label lies on top;
 * PaintOutlineHandles adds the selection frame and then the knobs over it. Line widths and label
 * size follow the scale of the matrix down to a smallest size, while the frame's margin and the
 * knobs keep their pixel size at every zoom.
 */
#include "app/annotwriters/painting/outline_painter.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/painting/figures.h"

namespace rireriredor::tools {
namespace {

constexpr int32_t kLabelFrame = 0xC8C8C8, kWhite = 0xFFFFFF;
constexpr COLORREF kSelectionFrame = 0x606060;
constexpr double kThinnestPen = 0.75, kSmallestLabel = 8;

int Rounded(double value) {
    return static_cast<int>(std::lround(value));
}

void PaintLabel(const Painter& painter, const ShapeOutline& outline, const tavro::Matrix& toPixels,
                const OutlinePaintStyle& style) {
    const double em = std::max(toPixels.MeanScale() * outline.labelSize, kSmallestLabel);
    // The direction goes through the matrix too, so the label turns with the page. Pixel y runs
    // down, so y is negated: a direction of (0, -1) points up the screen and gives 90 degrees.
    const PdfPt along = toPixels.ApplyVector(RotatePoint({1, 0}, {}, outline.labelAngle));
    const double angle = std::atan2(-along.y, along.x) * 180 / std::numbers::pi;  // anticlockwise on the screen
    const Font font{.pixels = Rounded(em)};
    const PdfPt half{TextWidth(outline.label, font) / 2.0, LineHeight(font) / 2.0};
    const PdfPt centre = toPixels.Apply(outline.labelAnchor);
    // Box and text are laid out around the origin, then turned, then moved to the anchor. The
    // angle changes sign again because this matrix works in pixels, with y down.
    const tavro::Matrix place = RotationAbout({}, -angle) * tavro::Matrix::Translate(centre.x, centre.y);
    // The padding grows with the letters: an em of 12 adds 3 pixels at each side and 2 above and
    // below.
    const double halfWidth = half.x + std::max(em / 4, 2.0), halfHeight = half.y + std::max(em / 6, 1.0);
    const VectorPath box = PolylinePath(CornersOf({-halfWidth, -halfHeight, halfWidth, halfHeight}), true, place);
    painter.Fill(box, static_cast<COLORREF>(style.labelBackground));
    painter.Stroke(box, PenOf(kLabelFrame));
    // The text starts at its own unpadded corner, turned by the same matrix as the box, so both
    // stay aligned.
    const PdfPt start = place.Apply(PdfPt{-half.x, -half.y});
    painter.TurnedText(outline.label, {Rounded(start.x), Rounded(start.y)}, angle, font,
                       static_cast<COLORREF>(style.labelColor));
}

}  // namespace

void PaintShapeOutline(const Painter& painter, const ShapeOutline& outline, const tavro::Matrix& toPixels,
                       const OutlinePaintStyle& style) {
    const double width = std::max(toPixels.MeanScale() * style.width, kThinnestPen);
    const Pen solid = PenOf(style.color, width, style.opacity);
    const Pen dashed = DashedPenOf(style.lineStyle, style.color, width, style.opacity);
    for (const ShapePart& part : outline.parts) {
        // The first part is the body, told by its address. It alone takes the line style and the
        // fill color; the other parts are drawn with a solid pen, so dashes do not break them up.
        const bool isBody = &part == &outline.parts.front();
        const VectorPath path =
            part.isEllipse ? EllipsePath(toPixels.Apply(part.box)) : PolylinePath(part.points, part.closed, toPixels);
        // A part marked filled takes the line color, even if it is the body. Otherwise only a
        // closed body is filled, and kNoColor means no fill.
        const int32_t fill = part.filled ? style.color : isBody && part.closed ? style.fillColor : kNoColor;
        if (fill != kNoColor) painter.Fill(path, static_cast<COLORREF>(fill), style.opacity);
        if (style.color != kNoColor) painter.Stroke(path, isBody ? dashed : solid);
    }
    if (style.showLabel && !outline.label.empty()) PaintLabel(painter, outline, toPixels, style);
}

void PaintOutlineHandles(const Painter& painter, const ShapeOutline& outline, const tavro::Matrix& toPixels,
                         COLORREF colour) {
    // Moves a point to the middle of its pixel, 10.8 to 10.5, so that a line one pixel wide does
    // not spread over two rows or columns.
    const auto onPixel = [](PdfPt point) { return PdfPt{std::floor(point.x) + 0.5, std::floor(point.y) + 0.5}; };
    // The bounds are grown after the conversion to pixels, which keeps the gap to the shape the
    // same at any zoom.
    std::array<PdfPt, 4> frame = CornersOf(Grown(toPixels.Apply(outline.bounds), 2));
    std::ranges::transform(frame, frame.begin(), onPixel);
    painter.Stroke(PolylinePath(frame, true), {.colour = kSelectionFrame, .dashes = {1, 1}});
    for (const PdfPt& handle : outline.handles) {
        const PdfPt at = onPixel(toPixels.Apply(handle));
        // Starts from a box of no size at the handle, so the knob is centred on it.
        const VectorPath knob = EllipsePath(Grown(NormalizedBox(at, at), 4.5));
        painter.Fill(knob, colour);
        painter.Stroke(knob, PenOf(kWhite));
    }
}

}  // namespace rireriredor::tools
