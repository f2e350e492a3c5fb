/*
 * Writes a stamp into a PDF document through the engine's drawing calls. DrawStampAppearance opens
 * the annotation's appearance template, and DrawStampToPdf works out how far the stamp's own size
 * must be stretched to fill it. PlayStamp then calls the sink with boxes, paths, texts and images
 * in the stamp's own points, and the sink scales them on their way to the document. A failed call
 * does not stop the drawing: it clears a flag in the sink, which is read once the stamp has been
 * played.
 */
#include "app/annotwriters/stamps/stamp_appearance.h"

#include <algorithm>

#include "app/annotwriters/stamps/stamp_playback.h"
#include "engine/api/annotations.h"
#include "engine/api/drawing.h"
#include "engine/api/fonts.h"
#include "engine/api/templates.h"

namespace rireriredor::tools {
namespace {

using namespace tavro;

// These painting codes close the path before they paint it, which is why Path strokes an open one
// by another call.
constexpr int32_t kCloseAndFill = 3, kCloseAndStroke = 4, kCloseFillAndStroke = 5;
constexpr int32_t kRound = 1, kFilledText = 0, kStrokedText = 1;

class PdfSink final : public StampSink {
  public:
    // A stamp of 190 by 52 stretched to 380 by 52 has the scales 2 and 1, so least_ is 1: boxes
    // get wider, while letters and lines keep their size and still fit the height.
    PdfSink(Handle document, double sx, double sy)
        : document_(document), scale_(Matrix::Scale(sx, sy)), least_(std::min(sx, sy)) {}

    bool Succeeded() const { return succeeded_; }

    void Box(const PdfRect& box, double radius, const StampPaint& paint) override {
        if (!SetPaint(paint)) return;
        // The dashes are scaled like the line's width, in a copy, since the paint belongs to the
        // caller.
        std::vector<float> dashes = paint.dashes;
        for (float& length : dashes) length *= static_cast<float>(least_);
        if (!dashes.empty()) Check(pdfSetDashArray(document_, dashes.data(), static_cast<int32_t>(dashes.size()), 0));
        const PdfRect r = scale_.Apply(box);
        // Each radius takes the scale of its own direction, so corners become elliptical under an
        // uneven stretch.
        Check(pdfRoundRect(document_, r.x0, r.y0, r.Width(), r.Height(), radius * scale_.a, radius * scale_.d,
                           PaintingCode(paint)));
        // The dash array stays set in the document, so without this the lines drawn next would be
        // dashed too.
        if (!dashes.empty()) Check(pdfSetDashArray(document_, nullptr, 0, 0));
    }

    void Path(const StampPath& path, const StampPaint& paint) override {
        if (path.empty() || !SetPaint(paint)) return;
        Check(pdfSetLineCap(document_, kRound) && pdfSetLineJoin(document_, kRound));
        for (const StampPathOp& op : path) {
            // The three points are scaled whatever the kind is. A move or a line then reads only
            // the first, and a closing step none.
            const PdfPt a = scale_.Apply(op.points[0]), b = scale_.Apply(op.points[1]), c = scale_.Apply(op.points[2]);
            if (op.kind == StampPathOp::Move) Check(pdfMoveTo(document_, a.x, a.y));
            if (op.kind == StampPathOp::Line) Check(pdfLineTo(document_, a.x, a.y));
            if (op.kind == StampPathOp::Curve) Check(pdfCurveTo(document_, a.x, a.y, b.x, b.y, c.x, c.y));
        }
        // An open path with a stroke is only stroked, even if it has a fill as well. The painting
        // codes would close it and give a checkmark a third side.
        const bool staysOpen = path.back().kind != StampPathOp::Close && paint.stroke != kNoStampColor;
        Check(staysOpen ? pdfStrokePath(document_) : pdfPaintPath(document_, PaintingCode(paint)));
    }

    // Nothing is written for an empty text or when no font could be selected; the latter counts as
    // a failure.
    void Text(PdfPt baseline, const std::u16string& text, const StampFont& font, int32_t color) override {
        constexpr double kOutlineShare = 0.06, kThinnestOutline = 0.3;
        if (text.empty() || !SelectFont(font)) return;
        Check(pdfSetFillColor(document_, color));
        if (font.outlined) {
            // An outline is 6% of the letter size, so 0.84 for 14 points at scale 1. From 5 points
            // down it stays at 0.3.
            Check(pdfSetStrokeColor(document_, color) &&
                  pdfSetLineWidth(document_, std::max(font.size * kOutlineShare * least_, kThinnestOutline)) &&
                  pdfSetTextRenderMode(document_, kStrokedText));
        }
        const PdfPt at = scale_.Apply(baseline);
        Check(pdfWriteText(document_, at.x, at.y, text.c_str()));
        // The render mode outlasts this text, so it is put back for the next one.
        if (font.outlined) Check(pdfSetTextRenderMode(document_, kFilledText));
    }

    double MeasureText(const std::u16string& text, const StampFont& font) override {
        // The font is selected at its scaled size, so the width is divided by the horizontal scale
        // to give the stamp's own points, in which the layout reckons. This changes the document's
        // current font; Text selects its own again.
        return text.empty() || !SelectFont(font) ? 0 : pdfTextWidth(document_, text.c_str()) / scale_.a;
    }

    void Image(const PdfRect& box, const std::u16string& path) override {
        const PdfRect r = scale_.Apply(box);
        Check(PlaceImageFile(document_, r.x0, r.y0, r.Width(), r.Height(), path.c_str()) > 0);
    }

  private:
    // Counts anything but zero as success. Calls that answer with a number above zero are
    // therefore compared with zero before they come here.
    void Check(int32_t answer) { succeeded_ &= answer != 0; }

    // Expects a fill or a stroke: SetPaint has turned away a paint with neither.
    static int32_t PaintingCode(const StampPaint& paint) {
        return paint.stroke == kNoStampColor ? kCloseAndFill
               : paint.fill == kNoStampColor ? kCloseAndStroke
                                             : kCloseFillAndStroke;
    }

    // False when there is nothing to paint with.
    bool SetPaint(const StampPaint& paint) {
        if (paint.fill != kNoStampColor) Check(pdfSetFillColor(document_, paint.fill));
        if (paint.stroke != kNoStampColor)
            Check(pdfSetStrokeColor(document_, paint.stroke) && pdfSetLineWidth(document_, paint.width * least_));
        return paint.fill != kNoStampColor || paint.stroke != kNoStampColor;
    }

    bool SelectFont(const StampFont& font) {
        constexpr const char16_t* kStandard[2][2] = {{u"Helvetica", u"Helvetica-Oblique"},
                                                     {u"Helvetica-Bold", u"Helvetica-BoldOblique"}};
        const uint32_t style = (font.bold ? kFontBold : 0) | (font.italic ? kFontItalic : 0);
        const double size = font.size * least_;
        // The stamp's own family is tried first, then a standard Helvetica whose name already
        // holds the style: bold without italic picks row 1, column 0. Only when both fail is the
        // stamp marked as failed.
        const bool selected =
            (!font.family.empty() && SetFont(document_, font.family.c_str(), style, size, true) > 0) ||
            SetFont(document_, kStandard[font.bold][font.italic], 0, size, false) > 0;
        Check(selected);
        return selected;
    }

    const Handle document_;
    const Matrix scale_;
    const double least_;  // of the two scales: it goes for line widths and font sizes
    bool succeeded_ = true;
};

}  // namespace

bool DrawStampToPdf(Handle document, double width, double height, const StampSpec& spec,
                    const std::u16string& dynamicLine) {
    // Put as a negation so that a size that is not a number is refused too. It also keeps the
    // division below from a zero.
    if (!(width > 0 && height > 0 && spec.width > 0 && spec.height > 0)) return false;
    PdfSink sink(document, width / spec.width, height / spec.height);
    PlayStamp(spec, dynamicLine, sink);
    return sink.Succeeded();
}

bool DrawStampAppearance(Handle document, int32_t annotation, const StampSpec& spec,
                         const std::u16string& dynamicLine) {
    const int32_t appearance = pdfCreateAnnotAP(document, annotation);
    if (appearance <= 0) return false;
    // The result is kept instead of returned at once, because the template has to be ended even
    // when a part of the stamp failed.
    const bool drawn = DrawStampToPdf(document, pdfTemplateWidth(document, appearance),
                                      pdfTemplateHeight(document, appearance), spec, dynamicLine);
    // The opacity is set only after the template was ended and the drawing succeeded.
    return pdfEndTemplate(document) && drawn && pdfSetAnnotOpacity(document, annotation, spec.opacity);
}

}  // namespace rireriredor::tools
