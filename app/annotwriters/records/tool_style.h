#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "app/annotwriters/records/tool_kinds.h"
#include "engine/api/annotation_codes.h"

namespace rireriredor::tools {

using tavro::kNoColor;

// Between the first and the cloudy ones stand six patterns of dashes. Only text boxes have cloudy borders.
enum LineStyle : int32_t { kLineSolid = 0, kLineDashed = 1, kLineDotted = 2, kLineCloudy = 7, kLineCloudier = 8 };
constexpr int32_t kLastDashedStyle = 6;

// What a tool draws with. Colours are 0x00BBGGRR or kNoColor, lengths are points.
struct ToolStyle {
    int32_t highlightColor = 0x00FFFF, underlineColor = 0x00B000, strikeoutColor = 0x0000FF, squigglyColor = 0xFF0000;
    int32_t areaHighlightColor = 0x00FFFF;
    int32_t strokeColor = 0x2E20E5, fillColor = kNoColor;
    int32_t inkColor = 0x0000FF;
    int32_t noteColor = 0x00FFFF, noteIcon = tavro::kNoteComment;
    int32_t attachIcon = tavro::kAttachPushPin, attachColor = 0x99FFFF;
    double lineWidth = 2, inkWidth = 2;
    int32_t fsColor = 0;
    double fsSize = 18, fsLineWidth = 2, signatureSize = 27;

    std::u16string fontName;  // empty for the default
    double fontSize = 12;
    int32_t textColor = 0;
    bool bold = false, italic = false, underline = false, strikeout = false;
    int32_t script = tavro::kScriptNone, align = tavro::kFreeTextLeft, indent = 0, listType = tavro::kListNone;
    double lineSpacing = 1, spaceBefore = 0, spaceAfter = 0, charSpacing = 0, wordSpacing = 0;
    double horizontalScale = 100, rise = 0;
    // In degrees anticlockwise from upright on the page: of a text box, a new stamp or caret, a checkmark, an arc and
    // the label of a measurement.
    double rotation = 0;

    double opacity = 1;
    std::u16string author;

    // These change together: SetMeasureUnit.
    double measureFactor = 1.0 / 72;  // units for a unit of the page
    std::u16string measureUnit = u"inch";
    double scaleRatio = 1;  // units for an inch
    double userUnit = 1;    // of the page: how many points its own unit has
    bool showMeasureLabel = true;
    double measureLabelSize = 10, leaderLength = 14;

    int32_t lineStyle = kLineSolid;
    std::vector<float> otherDashes;  // of another program, in widths of the line; they stand for the style
    int32_t measureStartEnding = tavro::kEndingOpenArrow, measureEndEnding = tavro::kEndingOpenArrow;
    int32_t lineStartEnding = tavro::kEndingNone, lineEndEnding = tavro::kEndingNone;

    int32_t boxBorderColor = kNoColor, boxFillColor = kNoColor;
    double boxLineWidth = 1;
    int32_t boxLineStyle = kLineSolid;

    double TextInset(ToolKind kind) const;  // the room that a text box's border takes
    friend bool operator==(const ToolStyle&, const ToolStyle&) = default;
};

// What the next shape is drawn with.
ToolStyle& CurrentToolStyle();
// A typed signature is a text in the colour of Fill & Sign and a size of its own, which the tools keep beside those of
// other text. Done twice, all is as it was.
void SwapTextAndSignature(ToolStyle& style);

// The fields that hold the colour and the width of a kind's line or mark; for a text box, those of its border.
int32_t ToolStyle::*ColorFieldOf(ToolKind kind);
double ToolStyle::*WidthFieldOf(ToolKind kind);

struct LineEndings {
    int32_t start = tavro::kEndingNone, end = tavro::kEndingNone;
    friend bool operator==(const LineEndings&, const LineEndings&) = default;
};
LineEndings EndingsOf(ToolKind kind, const ToolStyle& style);
bool HasEndsToFill(ToolKind kind, const ToolStyle& style);
void GiveHead(ToolStyle& arrow);  // a new one always has one, whatever lines have

std::vector<float> DashPattern(int32_t lineStyle, double width);            // none for a solid line
int32_t LineStyleOfDashes(const std::vector<float>& dashes, double width);  // kLineDashed for an unknown dash array
int32_t CloudIntensity(int32_t lineStyle);
bool IsCloudyLineStyle(int32_t lineStyle);
double CloudMargin(int32_t lineStyle, double borderWidth);

}  // namespace rireriredor::tools
