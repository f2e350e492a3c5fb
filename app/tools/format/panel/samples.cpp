/*
 * Paints the small samples of the format panel: the preview card, the line styles, the line
 * endings and the pencil's wave. PaintStylePreview clips to the card and lets a StylePreview
 * choose one sample by the mode of the state. Shapes and line endings go through the outline
 * functions LineOutline, RectOutline and DistanceOutline, then PaintShapeOutline; the others build
 * a path in pixels and stroke it. Screen coordinates run downward, so matrices for those outlines
 * turn the y axis over.
 */
#include "app/tools/format/panel/samples.h"

#include <algorithm>
#include <cmath>

#include "app/annotwriters/geometry/measuring.h"
#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/painting/figures.h"
#include "app/annotwriters/painting/outline_painter.h"
#include "app/chrome/theme.h"
#include "engine/api/annotation_codes.h"
#include "engine/api/geometry.h"

namespace rireriredor::tools {
namespace {

constexpr char16_t kSampleText[] = u"AAA";

PdfRect BoxOf(const RECT& rect) {
    const auto real = [](int32_t value) { return static_cast<double>(value); };
    return {real(rect.left), real(rect.top), real(rect.right), real(rect.bottom)};
}

// Lines thinner than a pixel are painted one pixel wide. Clouds get a round pen, as their arcs
// meet in sharp points.
Pen PanelPen(int32_t lineStyle, int32_t colour, double width) {
    Pen pen = DashedPenOf(lineStyle, colour, std::max(width, 1.0));
    pen.round = IsCloudyLineStyle(lineStyle);
    return pen;
}

// Half circles that bulge to the left of the way, as the screen shows it.
void AddCloudArcs(VectorPath& path, PdfPt from, PdfPt end, double size) {
    constexpr double kBulge = 2.0 / 3;  // of its width, for one curve that makes half a circle
    // At least one arc, which also keeps the division below from dividing by 0 when both points
    // are the same.
    const double count = std::max(std::round(PointDistance(from, end) / size), 1.0);
    // `out` is the step turned by a quarter. On the screen, where y grows downward, a step to the
    // right gives one that points up.
    const PdfPt step{(end.x - from.x) / count, (end.y - from.y) / count}, out{step.y * kBulge, -step.x * kBulge};
    path.MoveTo(from.x, from.y);
    for (int i = 0; i < count; ++i) {
        const PdfPt to{from.x + step.x, from.y + step.y};
        path.CurveTo(from.x + out.x, from.y + out.y, to.x + out.x, to.y + out.y, to.x, to.y);
        from = to;
    }
}

void PaintBorderPreview(const Painter& painter, PdfRect box, int32_t lineStyle, int32_t colour, double width) {
    VectorPath path;
    if (IsCloudyLineStyle(lineStyle)) {
        // An arc takes a fifth of the shorter side for the small cloud and about a third for the
        // big one, but at least 4 pixels: a side of 40 gives 8 or 13.6.
        const double size =
            std::max(std::min(box.Width(), box.Height()) * (lineStyle == kLineCloudy ? 0.2 : 0.34), 4.0);
        // Arcs bulge by about half their size, so the path is drawn in by a quarter and the
        // cloud's edge swings to both sides of the box's edge. Which side they bulge to depends on
        // the order of the corners.
        const std::array<PdfPt, 4> corners = CornersOf(Grown(box, -size / 4));
        for (size_t i = 0; i < corners.size(); ++i)
            AddCloudArcs(path, corners[i], corners[(i + 1) % corners.size()], size);
    } else {
        AddPolyline(path, CornersOf(box), true);
    }
    painter.Stroke(path, PanelPen(lineStyle, colour, width));
}

// Holds references to the painter and the state, so it is meant to live only for the one call of
// Paint. A line colour of none is replaced by black in `ink_`, for the samples that would
// otherwise show nothing.
class StylePreview {
  public:
    StylePreview(const Painter& painter, const RECT& card, const FormatPanelState& state)
        : painter_(painter),
          card_(card),
          centre_(CentreOf(BoxOf(card))),
          scale_(painter.Dpi() / 96.0),
          state_(state),
          opacity_(state.opacity / 100.0),
          ink_(state.lineColour == kNoColor ? 0 : state.lineColour),
          pen_(std::max(scale_ * state.lineWidth, 1.0)) {}

    // The first mode that fits wins, so the order counts. The text sample is painted as a whole
    // with the opacity, because its fill, border and letters overlap; the others hand the opacity
    // on to what they paint.
    void Paint() const {
        if (state_.showTextStyle)
            return painter_.WithOpacity(card_, opacity_, [&](const Painter& faint) { PaintTextSample(faint); });
        if (IsMarkupKind(state_.markup)) return PaintMarkupSample();
        if (state_.fillSignMode) return PaintFillSignSample();
        if (!state_.pencilMode) return PaintShapeSample();
        // The wave reaches 22 hundredths of the card's width to each side: 44 pixels on a card of
        // 200.
        const int x = static_cast<int>(centre_.x), y = static_cast<int>(centre_.y),
                  reach = (card_.right - card_.left) * 22 / 100;
        PaintWavyStroke(painter_, {x - reach, y - Px(22), x + reach, y + Px(22)}, ink_, opacity_, pen_);
    }

  private:
    int Px(int length) const { return painter_.Px(length); }

    void PaintTextSample(const Painter& painter) const {
        RECT box = card_;
        InflateRect(&box, -Px(8), -Px(8));
        if (state_.fillColour != kNoColor) painter.Fill(box, static_cast<COLORREF>(state_.fillColour));
        if (state_.lineColour != kNoColor && state_.lineWidth > 0)
            PaintBorderPreview(painter, BoxOf(box), state_.lineStyle, ink_, pen_);

        const double points = state_.fontSize > 0 ? std::min(state_.fontSize, 400.0) : 12;
        // 12 points at 96 dpi give 12 * 1.4 = 16.8, so 17 pixels. Small sizes stop at 8 pixels to
        // stay visible, and a size of 0 is shown as 12 points.
        const int height = std::max(8, static_cast<int>(std::lround(scale_ * points * 1.4)));
        const Font font{height,           state_.bold ? kBold : kRegular,
                        state_.italic,    state_.underline,
                        state_.strikeout, state_.fontName.empty() ? u"Arial" : state_.fontName};
        const double shift = state_.script == tavro::kSuperscript ? -0.22
                             : state_.script == tavro::kSubscript ? 0.14
                                                                  : 0;
        // Draws the sides in further but gives back the height that the first inset took, so large
        // letters have the whole card's height. The shift then raises or lowers them by a part of
        // their own height.
        InflateRect(&box, -Px(8), Px(8));
        OffsetRect(&box, 0, static_cast<int>(shift * height));
        // Whatever is neither left nor right is centred, justified text included.
        const TextAlign align = state_.alignment == tavro::kFreeTextLeft    ? TextAlign::Left
                                : state_.alignment == tavro::kFreeTextRight ? TextAlign::Right
                                                                            : TextAlign::Centre;
        painter.Text(kSampleText, box, font, static_cast<COLORREF>(state_.textColour), align, TextCut::AtEdge);
    }

    void PaintMarkupSample() const {
        constexpr int kHalfWidth = 24, kHalfHeight = 12, kWave = 3;
        // The sample is laid out around the centre of the card in pixels at 96 dpi, with y
        // downward as on the screen.
        const tavro::Matrix toCard{scale_, 0, 0, scale_, centre_.x, centre_.y};
        const ToolKind kind = state_.markup;
        if (kind == ToolKind::Highlight || kind == ToolKind::AreaHighlight) {
            painter_.Fill(PolylinePath(CornersOf({-kHalfWidth, -kHalfHeight, kHalfWidth, kHalfHeight}), true, toCard),
                          static_cast<COLORREF>(ink_), opacity_);
        }
        painter_.Text(kSampleText, card_, ChromeFont(20, painter_.Dpi()), RGB(0, 0, 0), TextAlign::Centre);
        std::vector<PdfPt> line;
        if (kind == ToolKind::Underline) line = {{-kHalfWidth, kHalfHeight}, {kHalfWidth, kHalfHeight}};
        if (kind == ToolKind::Strikeout || kind == ToolKind::ReplaceText) line = {{-kHalfWidth, 1}, {kHalfWidth, 1}};
        if (kind == ToolKind::InsertText) line = {{1, kHalfHeight + 6}, {7, kHalfHeight - 2}, {13, kHalfHeight + 6}};
        // The points lie 3 apart, so x is even and odd in turn and the line goes between 12 and 15
        // below the centre. For -21 the remainder is -1, which still counts as odd.
        for (int x = -kHalfWidth; kind == ToolKind::Squiggly && x <= kHalfWidth; x += kWave)
            line.push_back({static_cast<double>(x), x % 2 ? kHalfHeight + kWave + 0.0 : kHalfHeight});
        painter_.Stroke(PolylinePath(line, false, toCard), PenOf(ink_, 1.5 * scale_, opacity_));
    }

    void PaintShapeSample() const {
        constexpr PdfPt kFrom{-80, 0}, kTo{80, 0};
        // The line is 160 points long, and 160 / 72 is about 2.22 inches. The label so shows what
        // this length would measure at the present scale.
        constexpr double kInches = 2.22, kLabelSize = 10, kLeader = 12;
        const LineEndings endings{state_.startEnding, state_.endEnding};
        const double width = state_.lineWidth;
        // Measuring is looked at first, so a distance is drawn as one even if the state also shows
        // line ends. What has neither is shown as a rectangle.
        const ShapeOutline outline =
            state_.showMeasure    ? DistanceOutline(kFrom, kTo, width, endings,
                                                    FormatMeasureLabel(state_.unitsPerInch * kInches, state_.unitName),
                                                    kLabelSize, kLeader)
            : state_.showLineEnds ? LineOutline(kFrom, kTo, width, endings)
                                  : RectOutline({-70, -12, 70, 12}, width);
        // The outline has y upward, hence the negative scale. A measured line sits 6 pixels lower
        // to leave room for its leaders and label. The line colour goes in as it is, kNoColor
        // included, not as `ink_`.
        PaintShapeOutline(
            painter_, outline, {scale_, 0, 0, -scale_, centre_.x, centre_.y + (state_.showMeasure ? Px(6) : 0)},
            {state_.lineColour, state_.fillColour, width, state_.lineStyle, opacity_, state_.showMeasureLabel});
    }

    void PaintFillSignSample() const {
        // The mark follows the chosen size but leaves 12 pixels of the card's height free. The
        // lower bound is applied last, so even a very low card gets a size of 6.
        const double size =
            std::max(6.0, std::min<double>(scale_ * state_.markSize, card_.bottom - card_.top - Px(12)));
        const double reach = 0.3 * (card_.right - card_.left), swing = 0.35 * size;
        const auto [x, y] = centre_;
        Pen pen = PenOf(ink_, pen_, opacity_);
        pen.round = state_.fillSignKind != FillSignKind::Outline;
        VectorPath path;
        if (state_.fillSignKind == FillSignKind::Outline) {
            AddPolyline(path, CornersOf({x - reach, y - Px(14), x + reach, y + Px(14)}), true);
        } else if (state_.fillSignKind == FillSignKind::Signature) {
            // Starts below the centre at the left and ends above it at the right, as y grows
            // downward.
            path.MoveTo(x - reach, y + swing);
            path.CurveTo(x - reach / 2, y - 2 * swing, x, y + 2 * swing, x + reach, y - swing);
        } else {
            // The tick is given in parts of its size around the centre, and its pen grows with it:
            // a size of 24 gets a width of 3.
            AddPolyline(path, std::array<PdfPt, 3>{{{-0.5, -0.05}, {-0.15, 0.4}, {0.5, -0.45}}}, false,
                        {size, 0, 0, size, x, y});
            pen.width = std::max(0.125 * size, 1.0);
        }
        painter_.Stroke(path, pen);
    }

    const Painter& painter_;
    const RECT card_;
    const PdfPt centre_;
    // Must stay declared before `pen_`, which is worked out from it: members are set in the order
    // of their declaration.
    const double scale_;
    const FormatPanelState& state_;
    const double opacity_;
    const int32_t ink_;
    const double pen_;
};

}  // namespace

void PaintLineStylePreview(const Painter& painter, const RECT& rect, int32_t lineStyle, int32_t colour, double width) {
    const PdfRect box = BoxOf(rect);
    // A whole number for y keeps the line at the same place against the pixels whatever the height
    // of the face.
    const double y = std::round(CentreOf(box).y);
    VectorPath path;
    if (IsCloudyLineStyle(lineStyle)) {
        const double size = box.Height() * (lineStyle == kLineCloudy ? 0.42 : 0.72);
        // The arcs run from left to right and bulge upward by half their size, so the base lies a
        // quarter below the middle to centre them. Half the pen's width is kept free at both ends.
        AddCloudArcs(path, {box.x0 + width / 2, y + size / 4}, {box.x1 - width / 2, y + size / 4}, size);
    } else {
        AddPolyline(path, std::array<PdfPt, 2>{{{box.x0, y}, {box.x1, y}}}, false);
    }
    painter.Stroke(path, PanelPen(lineStyle, colour, width));
}

void PaintLineEndingGlyph(const Painter& painter, const RECT& rect, int32_t ending, bool isStart, int32_t colour) {
    constexpr double kWidth = 1.5;
    const PdfRect box = BoxOf(rect);
    // The glyph is laid out for 24 pixels: a line of 18 with the ending at one side. Smaller
    // places shrink it, but not below half.
    const double scale = std::max(std::min(box.Width(), box.Height()) / 24, 0.5);
    const LineEndings endings = isStart ? LineEndings{.start = ending} : LineEndings{.end = ending};
    PaintShapeOutline(painter, LineOutline({-9, 0}, {9, 0}, kWidth, endings),
                      {scale, 0, 0, -scale, CentreOf(box).x, CentreOf(box).y + 0.5},
                      {.color = colour, .width = kWidth});
}

void PaintWavyStroke(const Painter& painter, const RECT& rect, int32_t colour, double opacity, double width) {
    const PdfRect box = BoxOf(rect);
    const double y = CentreOf(box).y, third = box.Width() / 3;
    VectorPath path;
    path.MoveTo(box.x0, y);
    // One control point lies on the upper edge and the other on the lower, so the curve rises,
    // then dips, and stays inside the rectangle apart from the pen's width.
    path.CurveTo(box.x0 + third, box.y0, box.x1 - third, box.y1, box.x1, y);
    painter.Stroke(path, RoundPenOf(colour, std::max(width, 1.0), opacity));
}

void PaintStylePreview(const Painter& painter, const RECT& card, const FormatPanelState& state) {
    // Keeps the sample one pixel inside the card, so that wide lines do not paint over its edge.
    // The clipping has a name because it must last until the painting below is done.
    const Clipping clipping(painter, {card.left + 1, card.top + 1, card.right - 1, card.bottom - 1});
    StylePreview(painter, card, state).Paint();
}

}  // namespace rireriredor::tools
