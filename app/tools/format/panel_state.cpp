/*
 * Gathers what the format panel shows into a FormatPanelState and converts its lengths to and from
 * the scale of a page. FillFormatPanelState takes the shape being typed, else the selected one,
 * else the style the current tool would give a new shape. FillLine sets the common values first,
 * and the fillers for stamps, text and fill-and-sign marks then replace some of them, so their
 * order matters. The lengths are converted last, when they have their final values.
 */
#include "app/tools/format/panel_state.h"

#include <algorithm>
#include <cmath>

#include "app/annotwriters/geometry/shape_frames.h"
#include "app/annotwriters/stamps/stamp_catalogue.h"
#include "app/shell/package.h"
#include "app/tools/controller/controller.h"
#include "app/tools/controller/page_view.h"
#include "app/tools/editing/preview.h"
#include "app/tools/gestures/text_shapes.h"

namespace rireriredor::tools {
namespace {

using enum ToolKind;

void FillLine(FormatPanelState& state, ToolKind kind, const ToolStyle& style) {
    state.lineColour = style.*ColorFieldOf(kind);
    state.fillColour = style.fillColor;
    // Rounded, not cut off: 0.29 times 100 can come out just below 29 and would otherwise show as
    // 28.
    state.opacity = static_cast<int32_t>(std::lround(style.opacity * 100));
    state.lineStyle = style.lineStyle;
    state.lineWidth = style.*WidthFieldOf(kind);
    state.startEnding = EndingsOf(kind, style).start;
    state.endEnding = EndingsOf(kind, style).end;
    // With no kind at all, the line ends and the measurement are both shown.
    state.showLineEnds = kind == None || IsKindIn(kind, Arrow, PolyLine) || kind == Distance || kind == Perimeter;
    state.showMeasure = kind == None || IsMeasureKind(kind);
    state.unitName = style.measureUnit;
    state.unitsPerInch = style.scaleRatio;
    state.showMeasureLabel = style.showMeasureLabel;
}

void FillStamp(FormatPanelState& state, const StampSpec& stamp) {
    // Stamps have their own code for "no colour", which the panel would otherwise take for a real
    // one.
    const auto colour = [](int32_t ofStamp) { return ofStamp == kNoStampColor ? kNoColor : ofStamp; };
    state.showTextSection = true;
    state.fontName = stamp.fontName;
    state.fontSize = stamp.fontSize;
    state.bold = stamp.bold;
    state.italic = stamp.italic;
    state.outline = stamp.outlineText;
    state.fillColour = colour(stamp.fillColor);
    state.lineColour = colour(stamp.borderColor);
    state.textColour = stamp.textColor;
    state.lineStyle = stamp.dashStyle;
    state.lineWidth = StampBorderWidth(stamp);
}

// Runs after FillLine and replaces its fill and line style with those of the box; line colour,
// width and opacity stay as FillLine set them.
void FillText(FormatPanelState& state, const ToolStyle& style) {
    state.showTextStyle = state.textBoxMode = true;
    state.fillColour = style.boxFillColor;
    state.lineStyle = style.boxLineStyle;
    state.fontName = style.fontName;
    state.fontSize = style.fontSize;
    state.textColour = style.textColor;
    state.bold = style.bold;
    state.italic = style.italic;
    state.underline = style.underline;
    state.strikeout = style.strikeout;
    state.script = style.script;
    state.alignment = style.align;
    state.indent = style.indent;
    state.listType = style.listType;
    state.lineSpacing = style.lineSpacing;
    state.spaceBefore = style.spaceBefore;
    state.spaceAfter = style.spaceAfter;
    state.charSpacing = style.charSpacing;
    state.wordSpacing = style.wordSpacing;
    state.horizontalScale = style.horizontalScale;
    state.verticalOffset = style.rise;
    state.rotation = style.rotation;
}

// On a view turned by 90 or 270 degrees the width of the box is what stands upright: a box 200
// wide and 50 high is seen as 200 high.
double SeenHeight(const PdfRect& box) {
    return ViewRotation() % 180 ? box.Width() : box.Height();
}

void FillMark(FormatPanelState& state, ToolKind kind, const ToolStyle& style, const Created* shape) {
    state.fillSignMode = true;
    state.fillSignKind = IsKindIn(kind, FsCheck, FsDot)        ? FillSignKind::Mark
                         : IsKindIn(kind, FsLine, FsRoundRect) ? FillSignKind::Outline
                                                               : FillSignKind::Signature;
    // Typed signatures go by their font size. Other shapes go by their height as seen, at least 1,
    // and without a shape the tool's own size counts.
    state.markSize = kind == FsSignType ? style.fontSize
                     : shape            ? std::max(SeenHeight(ShapeBounds(*shape)), 1.0)
                                        : style.fsSize;
}

// The members that follow the scale of the page, in one list so that both conversions cover the
// same ones. horizontalScale is a percentage and stays out.
constexpr double FormatPanelState::*kLengths[] = {&FormatPanelState::fontSize,    &FormatPanelState::markSize,
                                                  &FormatPanelState::lineWidth,   &FormatPanelState::spaceBefore,
                                                  &FormatPanelState::spaceAfter,  &FormatPanelState::charSpacing,
                                                  &FormatPanelState::wordSpacing, &FormatPanelState::verticalOffset};

}  // namespace

// The way back from FillFormatPanelState, made on a copy; a stamp's lengths are left alone in both
// directions.
FormatPanelState OnPageOf(const Created& shape, FormatPanelState state) {
    for (double FormatPanelState::*length : kLengths) {
        if (shape.shape != ShapeType::StampShape) state.*length = LengthOn(shape.page, state.*length);
    }
    return state;
}

// Relies on the order of the arrangement codes, testing the highest group first. Two selected
// shapes can be matched in size, but distributing takes three; the rest depends on canAlign alone.
bool CanArrange(const FormatPanelState& state, int32_t arrangement) {
    if (arrangement >= kMatchWidth) return state.selectionCount >= 2;
    return arrangement >= kDistributeHorizontally ? state.selectionCount >= 3 : state.canAlign;
}

// Several flags, such as textBoxMode and fillSignMode, are only ever switched on here, and markup
// is left alone for other kinds, so the state should come in fresh.
void FillFormatPanelState(FormatPanelState& state) {
    const ToolController& tools = Controller();
    const Created* shape = TypedShape();
    if (!shape && tools.selected) shape = &AsShown(*tools.selected);
    const ToolKind kind = shape ? shape->kind : tools.toolKind;
    ToolStyle style = shape ? shape->style : NewShape(kind, 0, CurrentToolStyle()).style;
    if (!shape && kind == FsSignType) SwapTextAndSignature(style);
    FillLine(state, kind, style);
    state.canAlign = shape && !LiesOnText(*shape);
    state.selectionCount = static_cast<int32_t>(tools.multiSelection.size());
    state.isNote = kind == Note;
    state.isAttachment = kind == FileAttachment;
    state.iconIndex = state.isAttachment ? style.attachIcon : style.noteIcon;
    state.pencilMode = kind == Pencil;
    if (IsMarkupKind(kind)) state.markup = kind;
    if (shape && shape->shape == ShapeType::PictureShape) state.showLineEnds = state.showMeasure = false;
    if (shape && shape->shape == ShapeType::StampShape) FillStamp(state, shape->stamp);
    state.isPicture = shape && (shape->isPicture || shape->shape == ShapeType::PictureShape ||
                                (shape->shape == ShapeType::StampShape && shape->stamp.style == StampStyle::Image));
    // Has to follow FillStamp, which switches the text section on for image stamps too.
    if (state.isPicture) state.showTextSection = state.showLineEnds = state.showMeasure = false;
    if (IsTextKind(kind)) FillText(state, style);
    if (IsFillSignKind(kind)) FillMark(state, kind, style, shape);
    // A stamp grows with its box.
    const double scale = shape && shape->shape != ShapeType::StampShape ? UsualScaleOn(shape->page) : 1;
    // Turns lengths on the page into the usual ones, to the hundredth: 3 at a scale of 2 shows as
    // 1.5, and 1 at a scale of 3 as 0.33. At a scale of 1 the values are not even rounded.
    for (double FormatPanelState::*length : kLengths) {
        if (scale != 1) state.*length = std::round(state.*length / scale * 100) / 100;
    }
}

}  // namespace rireriredor::tools
