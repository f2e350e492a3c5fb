/*
 * Answers which parts of a ToolStyle count for a given tool, and converts between line styles and
 * dash lengths. One ToolStyle has separate fields for groups of tools, so ColorFieldOf and
 * WidthFieldOf return pointers to members, through which a caller can read or write the right
 * field of any style. The dash and cloud functions work on the line style number alone:
 * DashPattern turns it into lengths, LineStyleOfDashes finds it again, and CloudMargin tells how
 * much room a border takes.
 */
#include "app/annotwriters/records/tool_style.h"

#include <algorithm>
#include <cmath>

#include "engine/api/annotation_figures.h"

namespace rireriredor::tools {

// Without a visible border there is no inset: the tool must be a text tool, and the border needs
// both a color and a width above 0.
double ToolStyle::TextInset(ToolKind kind) const {
    const bool hasBorder = IsTextKind(kind) && boxBorderColor != kNoColor && boxLineWidth > 0;
    return hasBorder ? CloudMargin(boxLineStyle, boxLineWidth) : 0;
}

// Every caller gets the same object, made at the first call, so a change through the reference is
// seen everywhere. Copy it to keep a style as it was.
ToolStyle& CurrentToolStyle() {
    static ToolStyle style;
    return style;
}

// A second call undoes the first, so calls have to come in pairs around the work that needs the
// swapped values.
void SwapTextAndSignature(ToolStyle& style) {
    std::swap(style.textColor, style.fsColor);
    std::swap(style.fontSize, style.signatureSize);
}

int32_t ToolStyle::*ColorFieldOf(ToolKind kind) {
    switch (kind) {
        case ToolKind::Highlight:
            return &ToolStyle::highlightColor;
        case ToolKind::Underline:
            return &ToolStyle::underlineColor;
        case ToolKind::Strikeout:
        case ToolKind::ReplaceText:
            return &ToolStyle::strikeoutColor;
        case ToolKind::Squiggly:
            return &ToolStyle::squigglyColor;
        case ToolKind::AreaHighlight:
            return &ToolStyle::areaHighlightColor;
        case ToolKind::Note:
            return &ToolStyle::noteColor;
        case ToolKind::FileAttachment:
            return &ToolStyle::attachColor;
        case ToolKind::Pencil:
            return &ToolStyle::inkColor;
        // Has to be named here: it lies in the Fill & Sign range, and the default would give it
        // fsColor.
        case ToolKind::FsSignType:
            return &ToolStyle::textColor;
        default:
            // FsText is a text tool and not in the Fill & Sign range, so its color here is that of
            // the border, not of the letters.
            if (IsTextKind(kind)) return &ToolStyle::boxBorderColor;
            return IsFillSignKind(kind) ? &ToolStyle::fsColor : &ToolStyle::strokeColor;
    }
}

double ToolStyle::*WidthFieldOf(ToolKind kind) {
    if (IsTextKind(kind)) return &ToolStyle::boxLineWidth;
    if (IsFillSignKind(kind)) return &ToolStyle::fsLineWidth;
    return kind == ToolKind::Pencil ? &ToolStyle::inkWidth : &ToolStyle::lineWidth;
}

// Measuring tools have their own pair, so changing the ends of plain lines leaves them alone. An
// Arc is drawn as a polyline but gets the default endings, like all other tools.
LineEndings EndingsOf(ToolKind kind, const ToolStyle& style) {
    const LineEndings ofLines{style.lineStartEnding, style.lineEndEnding};
    switch (kind) {
        case ToolKind::Arrow:
        case ToolKind::Line:
        case ToolKind::PolyLine:
            return ofLines;
        case ToolKind::Distance:
        case ToolKind::Perimeter:
            return {style.measureStartEnding, style.measureEndEnding};
        default:
            return {};
    }
}

bool HasEndsToFill(ToolKind kind, const ToolStyle& style) {
    const LineEndings endings = EndingsOf(kind, style);
    return tavro::HasAreaToFill(endings.start) || tavro::HasAreaToFill(endings.end);
}

void GiveHead(ToolStyle& arrow) {
    constexpr int32_t kHeads[] = {tavro::kEndingOpenArrow, tavro::kEndingClosedArrow, tavro::kEndingROpenArrow,
                                  tavro::kEndingRClosedArrow};
    // An arrow that already has a head at its start keeps a bare end. Any other start ending does
    // not count as a head, so the end then gets the open arrow.
    if (arrow.lineEndEnding == tavro::kEndingNone && !std::ranges::count(kHeads, arrow.lineStartEnding))
        arrow.lineEndEnding = tavro::kEndingOpenArrow;
}

std::vector<float> DashPattern(int32_t lineStyle, double width) {
    // Lengths of dash and gap by turns, in line widths; rows with two values are padded with
    // zeros, which the loop skips. At width 2 the first row gives 6, 4. Widths below 0.5 count as
    // 0.5, so the dashes of a hairline do not vanish.
    constexpr float kInWidths[kLastDashedStyle][4] = {{3, 2}, {1, 2}, {2, 2}, {3, 2, 1, 2}, {6, 3}, {6, 3, 1, 3}};
    std::vector<float> dashes;
    if (lineStyle < kLineDashed || lineStyle > kLastDashedStyle) return dashes;
    for (const float length : kInWidths[lineStyle - kLineDashed]) {
        if (length > 0) dashes.push_back(length * static_cast<float>(std::max(width, 0.5)));
    }
    return dashes;
}

int32_t LineStyleOfDashes(const std::vector<float>& dashes, double width) {
    // Leaves room for small rounding differences: 6.01, 4 at width 2 still matches 6, 4.
    const auto alike = [](float a, float b) { return std::abs(a - b) < 0.02f; };
    for (int32_t style = kLineSolid; style <= kLastDashedStyle; ++style) {
        // The width must be the one the dashes were made with, since the lengths are compared
        // after scaling. Dashes that match no pattern count as kLineDashed, so the line at least
        // stays dashed.
        if (std::ranges::equal(dashes, DashPattern(style, width), alike)) return style;
    }
    return kLineDashed;
}

int32_t CloudIntensity(int32_t lineStyle) {
    return lineStyle == kLineCloudy ? 1 : lineStyle == kLineCloudier ? 2 : 0;
}

bool IsCloudyLineStyle(int32_t lineStyle) {
    return CloudIntensity(lineStyle) > 0;
}

// A negative width counts as 0, so it cannot eat into the depth of the cloud's arcs.
double CloudMargin(int32_t lineStyle, double borderWidth) {
    return std::max(borderWidth, 0.0) + tavro::CloudValleyDepth(CloudIntensity(lineStyle));
}

}  // namespace rireriredor::tools
