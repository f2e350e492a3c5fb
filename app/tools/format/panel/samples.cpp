#include "app/tools/format/panel/samples.h"

#include <algorithm>
#include <cmath>

#include "app/annotwriters/geometry/measuring.h"
#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/painting/canvas.h"
#include "app/annotwriters/painting/outline_painter.h"
#include "app/chrome/painter.h"
#include "app/chrome/theme.h"

namespace rireriredor::tools {
namespace {

constexpr char16_t kSampleText[] = u"AAA";

PdfRect BoxOf(const RECT& rect) {
    const auto real = [](LONG value) { return static_cast<double>(value); };
    return {real(rect.left), real(rect.top), real(rect.right), real(rect.bottom)};
}

Canvas::Pen PanelPen(int32_t lineStyle, int32_t colour, double width) {
    return {ArgbOf(colour), std::max(width, 1.0), IsCloudyLineStyle(lineStyle), DashPattern(lineStyle, 1)};
}

// Half circles that bulge to the left of the way, as the screen shows it.
void AddCloudArcs(Canvas& canvas, PdfPt from, PdfPt to, double size) {
    constexpr double kBulge = 2.0 / 3;  // of its width, for one curve that makes half a circle
    const double count = std::max(std::round(PointDistance(from, to) / size), 1.0);
    const PdfPt step{(to.x - from.x) / count, (to.y - from.y) / count}, out{step.y * kBulge, -step.x * kBulge};
    canvas.MoveTo(from);
    for (int i = 0; i < count; ++i) {
        const PdfPt a = canvas.CurrentPoint(), b{a.x + step.x, a.y + step.y};
        canvas.CurveTo({a.x + out.x, a.y + out.y}, {b.x + out.x, b.y + out.y}, b);
    }
}

void PaintBorderPreview(HDC dc, PdfRect box, int32_t lineStyle, int32_t colour, double width) {
    Canvas canvas(dc);
    if (IsCloudyLineStyle(lineStyle)) {
        const double size =
            std::max(std::min(box.Width(), box.Height()) * (lineStyle == kLineCloudy ? 0.2 : 0.34), 4.0);
        const std::array<PdfPt, 4> corners = CornersOf(Grown(box, -size / 4));
        for (size_t i = 0; i < corners.size(); ++i)
            AddCloudArcs(canvas, corners[i], corners[(i + 1) % corners.size()], size);
    } else {
        canvas.AddPolyline(CornersOf(box), true);
    }
    canvas.Stroke(PanelPen(lineStyle, colour, width));
}

class StylePreview {
  public:
    StylePreview(const RECT& card, int dpi, const FormatPanelState& state)
        : card_(card),
          centre_(CentreOf(BoxOf(card))),
          dpi_(dpi),
          scale_(dpi / 96.0),
          state_(state),
          opacity_(state.opacity / 100.0),
          ink_(state.lineColour == kNoColor ? 0 : state.lineColour),
          pen_(std::max(scale_ * state.lineWidth, 1.0)) {}

    void Paint(HDC dc) const {
        if (state_.showTextStyle) return PaintWithOpacity(dc, card_, opacity_, [&](HDC on) { PaintTextSample(on); });
        if (IsMarkupKind(state_.markup)) return PaintMarkupSample(dc);
        if (state_.fillSignMode) return PaintFillSignSample(dc);
        if (!state_.pencilMode) return PaintShapeSample(dc);
        const int x = static_cast<int>(centre_.x), y = static_cast<int>(centre_.y),
                  reach = (card_.right - card_.left) * 22 / 100;
        PaintWavyStroke(dc, {x - reach, y - Px(22), x + reach, y + Px(22)}, ink_, opacity_, pen_);
    }

  private:
    int Px(int length) const { return ScaleToDpi(length, dpi_); }

    void PaintTextSample(HDC dc) const {
        RECT box = card_;
        InflateRect(&box, -Px(8), -Px(8));
        if (state_.fillColour != kNoColor) Painter(dc, dpi_).Fill(box, static_cast<COLORREF>(state_.fillColour));
        if (state_.lineColour != kNoColor && state_.lineWidth > 0)
            PaintBorderPreview(dc, BoxOf(box), state_.lineStyle, ink_, pen_);

        const double points = state_.fontSize > 0 ? std::min(state_.fontSize, 400.0) : 12;
        const int height = std::max(8, static_cast<int>(std::lround(scale_ * points * 1.4)));
        const HFONT font =
            CreateFontW(-height, 0, 0, 0, state_.bold ? FW_BOLD : FW_NORMAL, state_.italic, state_.underline,
                        state_.strikeout, DEFAULT_CHARSET, OUT_DEFAULT_PRECIS, CLIP_DEFAULT_PRECIS, CLEARTYPE_QUALITY,
                        DEFAULT_PITCH, state_.fontName.empty() ? u"Arial" : state_.fontName.c_str());
        const double shift = state_.script == tavro::kSuperscript ? -0.22
                             : state_.script == tavro::kSubscript ? 0.14
                                                                  : 0;
        InflateRect(&box, -Px(8), Px(8));
        OffsetRect(&box, 0, static_cast<int>(shift * height));
        const UINT align = state_.alignment == tavro::kFreeTextLeft    ? DT_LEFT
                           : state_.alignment == tavro::kFreeTextRight ? DT_RIGHT
                                                                       : DT_CENTER;
        SelectObject(dc, font);
        SetTextColor(dc, static_cast<COLORREF>(state_.textColour));
        DrawTextW(dc, kSampleText, -1, &box, align | DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
        DeleteObject(font);
    }

    void PaintMarkupSample(HDC dc) const {
        constexpr int kHalfWidth = 24, kHalfHeight = 12, kWave = 3;
        const tavro::Matrix toCard{scale_, 0, 0, scale_, centre_.x, centre_.y};
        const ToolKind kind = state_.markup;
        Canvas canvas(dc);
        if (kind == ToolKind::Highlight || kind == ToolKind::AreaHighlight) {
            canvas.AddPolyline(CornersOf({-kHalfWidth, -kHalfHeight, kHalfWidth, kHalfHeight}), true, toCard);
            canvas.Fill(ArgbOf(ink_, opacity_)).Clear();
        }
        Painter(dc, dpi_).Text(kSampleText, card_, ChromeFont(20, dpi_), RGB(0, 0, 0), TextAlign::Centre);
        std::vector<PdfPt> line;
        if (kind == ToolKind::Underline) line = {{-kHalfWidth, kHalfHeight}, {kHalfWidth, kHalfHeight}};
        if (kind == ToolKind::Strikeout || kind == ToolKind::ReplaceText) line = {{-kHalfWidth, 1}, {kHalfWidth, 1}};
        if (kind == ToolKind::InsertText) line = {{1, kHalfHeight + 6}, {7, kHalfHeight - 2}, {13, kHalfHeight + 6}};
        for (int x = -kHalfWidth; kind == ToolKind::Squiggly && x <= kHalfWidth; x += kWave)
            line.push_back({static_cast<double>(x), x % 2 ? kHalfHeight + kWave + 0.0 : kHalfHeight});
        canvas.AddPolyline(line, false, toCard);
        canvas.Stroke({ArgbOf(ink_, opacity_), 1.5 * scale_});
    }

    void PaintShapeSample(HDC dc) const {
        constexpr PdfPt kFrom{-80, 0}, kTo{80, 0};
        constexpr double kInches = 2.22, kLabelSize = 10, kLeader = 12;
        const LineEndings endings{state_.startEnding, state_.endEnding};
        const double width = state_.lineWidth;
        const ShapeOutline outline =
            state_.showMeasure    ? DistanceOutline(kFrom, kTo, width, endings,
                                                    FormatMeasureLabel(state_.unitsPerInch * kInches, state_.unitName),
                                                    kLabelSize, kLeader)
            : state_.showLineEnds ? LineOutline(kFrom, kTo, width, endings)
                                  : RectOutline({-70, -12, 70, 12}, width);
        PaintShapeOutline(
            dc, outline, {scale_, 0, 0, -scale_, centre_.x, centre_.y + (state_.showMeasure ? Px(6) : 0)},
            {state_.lineColour, state_.fillColour, width, state_.lineStyle, opacity_, state_.showMeasureLabel});
    }

    void PaintFillSignSample(HDC dc) const {
        const double size =
            std::max(6.0, std::min<double>(scale_ * state_.markSize, card_.bottom - card_.top - Px(12)));
        const double reach = 0.3 * (card_.right - card_.left), swing = 0.35 * size;
        const auto [x, y] = centre_;
        Canvas::Pen pen{ArgbOf(ink_, opacity_), pen_, state_.fillSignKind != FillSignKind::Outline};
        Canvas canvas(dc);
        if (state_.fillSignKind == FillSignKind::Outline) {
            canvas.AddPolyline(CornersOf({x - reach, y - Px(14), x + reach, y + Px(14)}), true);
        } else if (state_.fillSignKind == FillSignKind::Signature) {
            canvas.MoveTo({x - reach, y + swing});
            canvas.CurveTo({x - reach / 2, y - 2 * swing}, {x, y + 2 * swing}, {x + reach, y - swing});
        } else {
            canvas.AddPolyline(std::array<PdfPt, 3>{{{-0.5, -0.05}, {-0.15, 0.4}, {0.5, -0.45}}}, false,
                               {size, 0, 0, size, x, y});
            pen.width = std::max(0.125 * size, 1.0);
        }
        canvas.Stroke(pen);
    }

    const RECT card_;
    const PdfPt centre_;
    const int dpi_;
    const double scale_;
    const FormatPanelState& state_;
    const double opacity_;
    const int32_t ink_;
    const double pen_;
};

}  // namespace

void PaintLineStylePreview(HDC dc, const RECT& rect, int32_t lineStyle, int32_t colour, double width) {
    const PdfRect box = BoxOf(rect);
    const double y = std::round(CentreOf(box).y);
    Canvas canvas(dc);
    if (IsCloudyLineStyle(lineStyle)) {
        const double size = box.Height() * (lineStyle == kLineCloudy ? 0.42 : 0.72);
        AddCloudArcs(canvas, {box.x0 + width / 2, y + size / 4}, {box.x1 - width / 2, y + size / 4}, size);
    } else {
        canvas.AddPolyline(std::array<PdfPt, 2>{{{box.x0, y}, {box.x1, y}}}, false);
    }
    canvas.Stroke(PanelPen(lineStyle, colour, width));
}

void PaintLineEndingGlyph(HDC dc, const RECT& rect, int32_t ending, bool isStart, int32_t colour) {
    constexpr double kWidth = 1.5;
    const PdfRect box = BoxOf(rect);
    const double scale = std::max(std::min(box.Width(), box.Height()) / 24, 0.5);
    const LineEndings endings = isStart ? LineEndings{.start = ending} : LineEndings{.end = ending};
    PaintShapeOutline(dc, LineOutline({-9, 0}, {9, 0}, kWidth, endings),
                      {scale, 0, 0, -scale, CentreOf(box).x, CentreOf(box).y + 0.5},
                      {.color = colour, .width = kWidth});
}

void PaintWavyStroke(HDC dc, const RECT& rect, int32_t colour, double opacity, double width) {
    const PdfRect box = BoxOf(rect);
    const double y = CentreOf(box).y, third = box.Width() / 3;
    Canvas canvas(dc);
    canvas.MoveTo({box.x0, y});
    canvas.CurveTo({box.x0 + third, box.y0}, {box.x1 - third, box.y1}, {box.x1, y});
    canvas.Stroke({ArgbOf(colour, opacity), std::max(width, 1.0), true});
}

void PaintStylePreview(HDC dc, const RECT& card, int dpi, const FormatPanelState& state) {
    const int saved = SaveDC(dc);
    IntersectClipRect(dc, card.left + 1, card.top + 1, card.right - 1, card.bottom - 1);
    SetBkMode(dc, TRANSPARENT);
    StylePreview(card, dpi, state).Paint(dc);
    RestoreDC(dc, saved);
}

}  // namespace rireriredor::tools
