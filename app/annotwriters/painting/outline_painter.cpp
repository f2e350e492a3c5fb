#include "app/annotwriters/painting/outline_painter.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/painting/canvas.h"

namespace rireriredor::tools {
namespace {

constexpr int32_t kLabelFrame = 0xC8C8C8, kSelectionFrame = 0x606060, kWhite = 0xFFFFFF;
constexpr double kThinnestPen = 0.75, kSmallestLabel = 8;

int Rounded(double value) {
    return static_cast<int>(std::lround(value));
}

void PaintLabel(HDC dc, const ShapeOutline& outline, const tavro::Matrix& toPixels, const OutlinePaintStyle& style) {
    const double em = std::max(toPixels.MeanScale() * outline.labelSize, kSmallestLabel);
    const PdfPt along = toPixels.ApplyVector(RotatePoint({1, 0}, {}, outline.labelAngle));
    const double angle = std::atan2(-along.y, along.x) * 180 / std::numbers::pi;  // anticlockwise on the screen
    const HFONT font = CreateFontW(-Rounded(em), 0, Rounded(angle * 10), Rounded(angle * 10), FW_NORMAL, FALSE, FALSE,
                                   FALSE, DEFAULT_CHARSET, OUT_DEFAULT_PRECIS, CLIP_DEFAULT_PRECIS, CLEARTYPE_QUALITY,
                                   DEFAULT_PITCH, u"Segoe UI");
    const int saved = SaveDC(dc), length = static_cast<int>(outline.label.size());
    SelectObject(dc, font);
    SIZE size;
    GetTextExtentPoint32W(dc, outline.label.c_str(), length, &size);
    const PdfPt centre = toPixels.Apply(outline.labelAnchor);
    const tavro::Matrix place = RotationAbout({}, -angle) * tavro::Matrix::Translate(centre.x, centre.y);
    const double halfWidth = size.cx / 2.0 + std::max(em / 4, 2.0), halfHeight = size.cy / 2.0 + std::max(em / 6, 1.0);
    Canvas canvas(dc);
    canvas.AddPolyline(CornersOf({-halfWidth, -halfHeight, halfWidth, halfHeight}), true, place);
    canvas.Fill(ArgbOf(style.labelBackground)).Stroke({ArgbOf(kLabelFrame)});

    const PdfPt start = place.Apply(PdfPt{-size.cx / 2.0, -size.cy / 2.0});
    SetBkMode(dc, TRANSPARENT);
    SetTextAlign(dc, TA_LEFT | TA_TOP);
    SetTextColor(dc, static_cast<COLORREF>(style.labelColor));
    TextOutW(dc, Rounded(start.x), Rounded(start.y), outline.label.c_str(), length);
    RestoreDC(dc, saved);
    DeleteObject(font);
}

}  // namespace

void PaintShapeOutline(HDC dc, const ShapeOutline& outline, const tavro::Matrix& toPixels,
                       const OutlinePaintStyle& style) {
    const Canvas::Pen solid{ArgbOf(style.color, style.opacity),
                            std::max(toPixels.MeanScale() * style.width, kThinnestPen)};
    Canvas::Pen dashed = solid;
    dashed.dashes = DashPattern(style.lineStyle, 1);
    Canvas canvas(dc);
    for (const ShapePart& part : outline.parts) {
        const bool isBody = &part == &outline.parts.front();
        if (part.isEllipse) {
            canvas.AddEllipse(toPixels.Apply(part.box));
        } else {
            canvas.AddPolyline(part.points, part.closed, toPixels);
        }
        const int32_t fill = part.filled ? style.color : isBody && part.closed ? style.fillColor : kNoColor;
        if (fill != kNoColor) canvas.Fill(ArgbOf(fill, style.opacity));
        if (style.color != kNoColor) canvas.Stroke(isBody ? dashed : solid);
        canvas.Clear();
    }
    if (style.showLabel && !outline.label.empty()) PaintLabel(dc, outline, toPixels, style);
}

void PaintOutlineHandles(HDC dc, const ShapeOutline& outline, const tavro::Matrix& toPixels) {
    const auto onPixel = [](PdfPt point) { return PdfPt{std::floor(point.x) + 0.5, std::floor(point.y) + 0.5}; };
    Canvas canvas(dc);
    std::array<PdfPt, 4> frame = CornersOf(Grown(toPixels.Apply(outline.bounds), 2));
    std::ranges::transform(frame, frame.begin(), onPixel);
    canvas.AddPolyline(frame, true);
    canvas.Stroke({.color = ArgbOf(kSelectionFrame), .dashes = {1, 1}}).Clear();
    for (const PdfPt& handle : outline.handles) {
        const PdfPt at = onPixel(toPixels.Apply(handle));
        canvas.AddEllipse(Grown(NormalizedBox(at, at), 4.5));
        canvas.Fill(ArgbOf(kHandleColor)).Stroke({ArgbOf(kWhite)}).Clear();
    }
}

}  // namespace rireriredor::tools
