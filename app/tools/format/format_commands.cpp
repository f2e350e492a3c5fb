/*
 * Takes a change reported by the format panel and carries it to the style that the next shape will
 * get and to the shapes that are selected. The panel's state holds values for many changes, so
 * each step first tests which change it was given and copies only what belongs to it.
 * OnFormatCommand picks the path: typed text, an opacity preview, an arrangement, or a restyling
 * of the tool followed by the selection. ApplyFormatChange is the step these restyling paths
 * share, so the tool and a shape read the same state in the same way. Shapes pass through Refusal
 * and EditLabel before they are edited.
 */
#include "app/tools/format/format_commands.h"

#include <algorithm>

#include "app/annotwriters/document/annot_page.h"
#include "app/annotwriters/document/read_shape.h"
#include "app/annotwriters/geometry/measuring.h"
#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/geometry/shape_frames.h"
#include "app/annotwriters/stamps/stamp_catalogue.h"
#include "app/shell/package.h"
#include "app/tools/controller/controller.h"
#include "app/tools/controller/page_view.h"
#include "app/tools/editing/preview.h"
#include "app/tools/editing/shape_edits.h"
#include "app/tools/editing/text_boxes.h"
#include "app/tools/format/arrange.h"
#include "app/tools/format/panel_window.h"
#include "app/tools/gestures/text_shapes.h"
#include "app/tools/settings/measure_scale.h"
#include "app/tools/settings/tool_settings.h"
#include "engine/api/annotation_codes.h"

namespace rireriredor::tools {
namespace {

using enum FormatChange;
using State = FormatPanelState;

// The least height ResizeMark gives a mark and the least fsSize. For FsSignType it is a threshold
// instead: a smaller size is replaced by the usual one.
constexpr double kSmallestMark = 4;

bool IsOneOf(FormatChange change, std::initializer_list<FormatChange> changes) {
    return std::ranges::count(changes, change) > 0;
}

// For a text kind such a change also sets textShapeChosen, and for a stamp it decides the label of
// the undo step.
bool IsOfBorder(FormatChange change) {
    return IsOneOf(change, {StrokeColor, FillColor, FormatChange::LineStyle, LineWidth});
}

bool IsOfFont(FormatChange change) {
    return IsOneOf(change, {FontName, FontSize, TextColor, Bold, Italic, Outline});
}

// ---- The style

void ApplyLineChange(FormatChange change, ToolKind kind, const State& state, ToolStyle& style) {
    // The kind picks which member of the style is written, so that a tool's colour does not
    // overwrite that of another kind with a field of its own.
    if (change == StrokeColor) style.*ColorFieldOf(kind) = state.lineColour;
    // A line that is given a colour has to show.
    if (change == StrokeColor && IsOutlineKind(kind) && style.lineWidth <= 0) style.lineWidth = 1;
    // The conditional yields the field itself, not a copy, so the assignment lands in boxFillColor
    // for text and in fillColor for the rest. The line style and the endings below are written in
    // the same way.
    if (change == FillColor) (IsTextKind(kind) ? style.boxFillColor : style.fillColor) = state.fillColour;
    // The panel counts opacity in percent and the style as a fraction: 40 becomes 0.4.
    if (change == Opacity) style.opacity = state.opacity / 100.0;
    if (change == FormatChange::LineStyle) (IsTextKind(kind) ? style.boxLineStyle : style.lineStyle) = state.lineStyle;
    // The style picked in the panel replaces the dashes the shape came with. Left in place, they
    // would remain beside the new line style.
    if (change == FormatChange::LineStyle) style.otherDashes.clear();
    if (change == LineWidth) style.*WidthFieldOf(kind) = state.lineWidth;
    if (change == StartEnding)
        (IsMeasureKind(kind) ? style.measureStartEnding : style.lineStartEnding) = state.startEnding;
    if (change == EndEnding) (IsMeasureKind(kind) ? style.measureEndEnding : style.lineEndEnding) = state.endEnding;
    if (change == FormatChange::MeasureUnit) ChangeMeasureUnit(style, state.unitName);
    if (change == ScaleRatio) ChangeMeasureScale(style, state.unitName, state.unitsPerInch);
    if (change == ShowMeasureLabel) style.showMeasureLabel = state.showMeasureLabel;
}

// Called for text kinds only. Outline has no line here, because it exists only in a stamp's spec.
void ApplyFontChange(FormatChange change, const State& state, ToolStyle& style) {
    if (change == FontName) style.fontName = state.fontName;
    // A size of zero or less falls back to the size a fresh ToolStyle has.
    if (change == FontSize) style.fontSize = state.fontSize > 0 ? state.fontSize : ToolStyle().fontSize;
    if (change == TextColor) style.textColor = state.textColour;
    if (change == Bold) style.bold = state.bold;
    if (change == Italic) style.italic = state.italic;
}

// Unlike the font changes, these are written for any kind of tool. Rotation gets here only for
// shapes, since RestyleTool holds it back from the tool's style.
void ApplyParagraphChange(FormatChange change, const State& state, ToolStyle& style) {
    if (change == Underline) style.underline = state.underline;
    if (change == Strikeout) style.strikeout = state.strikeout;
    if (change == Script) style.script = state.script;
    if (change == Align) style.align = state.alignment;
    if (change == Indent) style.indent = state.indent;
    if (change == ListType) style.listType = state.listType;
    if (change == LineSpacing) style.lineSpacing = state.lineSpacing;
    if (change == SpaceBefore) style.spaceBefore = state.spaceBefore;
    if (change == SpaceAfter) style.spaceAfter = state.spaceAfter;
    if (change == CharSpacing) style.charSpacing = state.charSpacing;
    if (change == WordSpacing) style.wordSpacing = state.wordSpacing;
    if (change == HorizontalScale) style.horizontalScale = state.horizontalScale;
    if (change == Rise) style.rise = state.verticalOffset;
    if (change == Rotation) style.rotation = state.rotation;
}

// ---- The selected shape

void ApplyStampChange(FormatChange change, const State& state, StampSpec& stamp) {
    if (change == Opacity) stamp.opacity = static_cast<float>(state.opacity) / 100;
    // The recoloured spec replaces the whole stamp, not just one field.
    if (change == StrokeColor) stamp = RecolorStampSpec(stamp, state.lineColour);
    if (change == LineWidth) stamp.lineWidth = static_cast<float>(state.lineWidth);
    // The panel and the stamps have different values for no colour, so the one is translated into
    // the other.
    if (change == FillColor) stamp.fillColor = state.fillColour == kNoColor ? kNoStampColor : state.fillColour;
    // Line styles beyond the last dashed one are not passed on to a stamp, which gets a solid line
    // for them.
    if (change == FormatChange::LineStyle)
        stamp.dashStyle = state.lineStyle <= kLastDashedStyle ? state.lineStyle : kLineSolid;
    if (change == FontName) stamp.fontName = state.fontName;
    if (change == FontSize) stamp.fontSize = static_cast<float>(state.fontSize);
    if (change == TextColor) stamp.textColor = state.textColour;
    if (change == Bold) stamp.bold = state.bold;
    if (change == Italic) stamp.italic = state.italic;
    if (change == Outline) stamp.outlineText = state.outline;
}

// Resizes a Fill & Sign mark about its middle, to the height that is seen. All but the square marks keep their
// proportions.
void ResizeMark(Created& shape, double size) {
    // The bounds lie on the page, but the size is meant as seen, so they are turned upright,
    // measured, and the new box is turned back. With the view at 90 degrees, a mark of 10 by 20 on
    // the page is seen as 20 by 10. A size of 30 makes that 60 by 30, which goes back to the page
    // as 30 by 60 about the same middle.
    const PdfRect bounds = ShapeBounds(shape);
    const PdfPt centre = CentreOf(bounds);
    const PdfRect old = RotationAbout(centre, -ViewRotation()).Apply(bounds);
    const bool isSquare = IsKindIn(shape.kind, ToolKind::FsCheck, ToolKind::FsDot);
    const double height = std::max(size, kSmallestMark);
    // The lower limit of 1 on both sides keeps a flat mark from dividing by zero and a thin one
    // from losing its width altogether.
    const double width = isSquare ? height : height * std::max(old.Width(), 1.0) / std::max(old.Height(), 1.0);
    const PdfRect seen{centre.x - width / 2, centre.y - height / 2, centre.x + width / 2, centre.y + height / 2};
    StretchShape(shape, bounds, RotationAbout(centre, ViewRotation()).Apply(seen));
}

// Writes the change to the style first and then does what follows from it for this sort of shape.
// The copy taken at the start is needed because the later tests compare the old colour, endings
// and inset with the new ones.
void ApplyToShape(FormatChange change, int32_t value, const State& state, Created& shape) {
    const Created before = shape;
    ApplyFormatChange(change, shape.kind, state, value, shape.style);
    // Endings are filled as the panel shows them, unless the line has open ones.
    const bool isFilledLikeLine =
        (change == StrokeColor && before.style.fillColor == before.Color()) ||
        (IsOneOf(change, {StartEnding, EndEnding}) && !HasEndsToFill(before.kind, before.style));
    // Color() already gives the new colour here. A fill that matched the old colour thus follows
    // the line, as does the fill of a line whose former endings had nothing to fill; a fill of
    // another colour stays when only the line is recoloured.
    if (tavro::IsLineType(shape.type) && isFilledLikeLine) shape.style.fillColor = shape.Color();
    if (shape.shape == ShapeType::StampShape) {
        ApplyStampChange(change, state, shape.stamp);
    } else if (shape.type == tavro::kTypeFreeText) {
        // Relies on the order of FormatChange: FontName and what comes after it count as changes
        // of layout, apart from the three listed, which leave the size of the text alone. A new
        // value placed after FontName is treated as layout too.
        const bool changesLayout = change >= FontName && !IsOneOf(change, {TextColor, Underline, Strikeout});
        // A larger inset, as a wider border may bring, leaves less room for the same text, so the
        // box is fitted again even though the change was not one of layout.
        if (changesLayout || shape.style.TextInset(shape.kind) > before.style.TextInset(shape.kind))
            KeepTextWhole(shape, before);
    } else if (change == MarkSize) {
        ResizeMark(shape, state.markSize);
    }
}

// The label of the undo step; null for a change that means nothing to such a shape.
const char16_t* EditLabel(const Created& shape, FormatChange change) {
    // Gives the label if the change is among those listed and null otherwise. The tests below run
    // from the particular kinds to the general, and the first that matches decides.
    const auto labelFor = [&](std::initializer_list<FormatChange> changes, const char16_t* label) {
        return IsOneOf(change, changes) ? label : nullptr;
    };
    if (shape.kind == ToolKind::Note) return labelFor({StrokeColor, Opacity, Icon}, u"Note properties");
    if (shape.kind == ToolKind::FileAttachment)
        return labelFor({StrokeColor, Opacity, Icon}, u"Change attachment properties");
    if (shape.kind == ToolKind::Pencil) return labelFor({StrokeColor, Opacity, LineWidth}, u"Change pencil properties");
    if (IsFillSignKind(shape.kind))
        return labelFor({StrokeColor, Opacity, LineWidth, MarkSize}, u"Change Fill & Sign properties");
    // Text takes any change, so no list is needed. The line after it does the same for what is
    // neither text, a stamp nor one of the kinds above.
    if (IsTextKind(shape.kind)) return u"Change text properties";
    if (shape.shape != ShapeType::StampShape) return u"Change properties";
    // The look of an image stamp is fixed by its picture, which leaves opacity as the only change
    // with a label.
    if (shape.stamp.style == StampStyle::Image) return labelFor({Opacity}, u"Change stamp properties");
    return IsOfFont(change)                          ? u"Change stamp text"
           : IsOfBorder(change) || change == Opacity ? u"Change stamp properties"
                                                     : nullptr;
}

// Why the shape cannot have the change; null when it can.
const char16_t* Refusal(const Created& shape, FormatChange change, const State& state) {
    // A picture can be a shape of its own, a shape marked as one, or a stamp with an image.
    const bool isPicture = shape.isPicture || shape.shape == ShapeType::PictureShape ||
                           (shape.shape == ShapeType::StampShape && shape.stamp.style == StampStyle::Image);
    // The lock is tested first, so a locked picture is reported as locked, and even its opacity
    // stays as it is.
    if (shape.locked) return kLockedWarning;
    if (isPicture && change != Opacity)
        return u"This annotation's appearance cannot be restyled. It can be moved, resized or deleted.";
    const bool losesColour = change == StrokeColor && state.lineColour == kNoColor;
    return shape.kind == ToolKind::Note && losesColour ? u"A note needs a colour." : nullptr;
}

// The panel shows the selected shape. An indent moves each of the others on from where it is.
State StateFor(const Created& shape, const Created& selected, const State& state) {
    State own = OnPageOf(shape, state);
    // With the selected shape at indent 1 and the panel now at 2, a shape at 3 goes to 3 + 2 - 1 =
    // 4, if that is not past the deepest. For the selected shape itself the sum is just the
    // panel's value. It needs the selected shape as it was before the edit, or the difference
    // would be lost.
    own.indent = std::clamp(shape.style.indent + state.indent - selected.style.indent, 0, kDeepestIndent);
    return own;
}

bool HasOtherScale(const Created& one, const Created& other) {
    return one.style.scaleRatio != other.style.scaleRatio || one.style.measureUnit != other.style.measureUnit;
}

// Edits each selected shape that can have the change, in one undo step. A refusal does not stop
// the others: the last refused shape is remembered and a single warning follows at the end. A
// shape without a label for the change is passed over silently.
void RestyleShapes(const Created& selected, FormatChange change, int32_t value, const State& state) {
    // These copies keep the shapes as they were. The comparison of scales, TellOfLinesLost and the
    // pointer to the refused shape depend on them, so they must outlive the loop.
    const std::vector<Created> shapes = SelectedShapes();
    std::optional<UndoStep> step(u"Format");
    const Created* refused = nullptr;
    for (const Created& shape : shapes) {
        if (Refusal(shape, change, state)) {
            refused = &shape;
        } else if (const char16_t* label = EditLabel(shape, change)) {
            ApplyEdit(shape, label,
                      [&](Created& edited) { ApplyToShape(change, value, StateFor(shape, selected, state), edited); });
            // The edit does not alter the copy in the list, so the shape is read again from the
            // document to see whether its scale or unit is now another. It may no longer be found,
            // hence the test.
            const std::optional<Created> now = ReadShape(ActiveDocument(), shape.Handle());
            if (now && HasOtherScale(*now, shape)) KeepScaleOf(*now);
        }
    }
    // Ends the undo step before any message is shown, so that it holds the edits alone.
    step.reset();
    TellOfLinesLost(shapes);
    if (!refused) return;
    EndPreview();
    Warn(Refusal(*refused, change, state), refused->kind == ToolKind::Note ? u"Note" : u"Format");
}

// Shows the opacity while the slider is dragged. The faded shape is a copy that goes only to the
// preview, with no undo step, and the tool's settings are not saved; both wait for the Opacity
// change at the end of the drag.
void PreviewOpacity(const std::optional<Created>& shape, const State& state) {
    CurrentToolStyle().opacity = state.opacity / 100.0;
    if (!shape || Refusal(*shape, Opacity, state)) return;
    Created faded = *shape;
    ApplyToShape(Opacity, state.opacity, state, faded);
    PreviewEdit(*shape, faded);
}

void RestyleTool(ToolKind kind, FormatChange change, int32_t value, const State& state) {
    // These two flags record that the user picked the border or the alignment himself, apart from
    // the values in the style.
    if (IsTextKind(kind) && IsOfBorder(change)) Controller().textShapeChosen = true;
    if (change == Align) Controller().alignmentChosen = true;
    ToolStyle& style = CurrentToolStyle();
    // The change has to land in the signature's values, so they trade places with those of the
    // text and go back afterwards. Without the second swap the two would be saved the wrong way
    // round.
    if (kind == ToolKind::FsSignType) SwapTextAndSignature(style);
    // A rotation belongs to the shape at hand and is not handed on to the next one.
    if (change != Rotation) ApplyFormatChange(change, kind, state, value, style);
    if (kind == ToolKind::FsSignType) SwapTextAndSignature(style);
    SaveToolSettings();
}

// The user goes on typing, in the new style.
void RestyleTypedText(FormatChange change, int32_t value, const State& state) {
    // Needs a shape that is being typed; OnFormatCommand tests for it first. A refusal here leaves
    // the tool's style alone too, whereas for a selected shape the tool is restyled before the
    // refusal is found.
    const Created shape = *TypedShape();
    if (change == OpacityPreview) return;
    if (const char16_t* refusal = Refusal(shape, change, state)) return Warn(refusal, u"Format");
    RestyleTool(shape.kind, change, value, state);
    RestyleTyping(
        [&](ToolStyle& style) { ApplyFormatChange(change, shape.kind, OnPageOf(shape, state), value, style); });
}

}  // namespace

void OnFormatCommand(FormatChange change, int32_t value, const State& state) {
    if (change == ClosePanel) {
        Controller().panelClosedByUser = true;
        return ShowFormatPanel(false);
    }
    // Arranging and rotating work on a finished shape, so for these the typing is ended by the
    // call below instead of being restyled.
    if (TypedShape() && !IsOneOf(change, {Arrange, Rotation})) return RestyleTypedText(change, value, state);
    CommitAndSelectText();
    // Read after the commit, which may change what is selected, and copied, because RestyleShapes
    // needs the shape as it was before the edits.
    const std::optional<Created> selected = Controller().selected;
    if (change == OpacityPreview) return PreviewOpacity(selected, state);
    if (change == Arrange) {
        ArrangeShapes(static_cast<Arrangement>(value));
    } else {
        RestyleTool(selected ? selected->kind : Controller().toolKind, change, value, state);
        if (selected) RestyleShapes(*selected, change, value, state);
        // With no shape to take the new scale from, it is kept for the one drawn next.
        if (!selected && IsOneOf(change, {FormatChange::MeasureUnit, ScaleRatio})) KeepScaleForNextShape();
    }
    RefreshFormatPanel();
    InvalidateWindow();
}

void ApplyFormatChange(FormatChange change, ToolKind kind, const State& state, int32_t value, ToolStyle& style) {
    constexpr double kUsualSignatureSize = 24;
    ApplyLineChange(change, kind, state, style);
    if (IsTextKind(kind)) ApplyFontChange(change, state, style);
    ApplyParagraphChange(change, state, style);
    // For Icon and MarkSize the kind decides the field. The icon comes in value, not in the state,
    // and is held within the known icons of its kind.
    if (change == Icon && kind == ToolKind::Note)
        style.noteIcon = std::clamp<int32_t>(value, tavro::kNoteComment, tavro::kNoteParagraph);
    if (change == Icon && kind == ToolKind::FileAttachment)
        style.attachIcon = std::clamp<int32_t>(value, tavro::kAttachGraph, tavro::kAttachTag);
    // A typed signature has its size as a font size. A size of 3 gives 24 here, but 4 for the
    // other marks.
    if (change == MarkSize && kind == ToolKind::FsSignType) {
        style.fontSize = state.markSize >= kSmallestMark ? state.markSize : kUsualSignatureSize;
    } else if (change == MarkSize) {
        style.fsSize = std::max(state.markSize, kSmallestMark);
    }
}

}  // namespace rireriredor::tools
