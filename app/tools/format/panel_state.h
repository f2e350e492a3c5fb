#pragma once

#include <cstdint>
#include <string>

#include "app/annotwriters/records/shape.h"
#include "app/annotwriters/records/tool_style.h"
#include "engine/api/annotation_codes.h"

namespace rireriredor::tools {

enum class FillSignKind { Mark, Outline, Signature };
inline constexpr int32_t kDeepestIndent = 10;

// All that the format panel shows. Colours are 0x00BBGGRR or kNoColor. Lengths are points on a page of usual size: on a
// plan they look the same, and are more there.
struct FormatPanelState {
    int32_t lineColour = 0x0000FF, fillColour = kNoColor;
    int32_t opacity = 100;  // percent
    int32_t lineStyle = kLineSolid;
    double lineWidth = 2;
    int32_t startEnding = tavro::kEndingOpenArrow, endEnding = tavro::kEndingOpenArrow;
    bool showLineEnds = true, showMeasure = true;
    std::u16string unitName = u"inch";
    double unitsPerInch = 1;
    bool showMeasureLabel = true;
    bool canAlign = false;  // something is selected
    int32_t selectionCount = 0;
    std::u16string title = u"Format";

    bool showTextSection = false;  // of a stamp
    std::u16string fontName;       // empty for the default
    double fontSize = 0;           // 0: automatic
    int32_t textColour = 0xFFFFFF;
    bool bold = true, italic = false, outline = false;

    bool isNote = false, isAttachment = false;
    int32_t iconIndex = 0;

    bool showTextStyle = false;  // of a text box
    bool underline = false, strikeout = false;
    int32_t script = 0, alignment = 0, indent = 0, listType = 0;
    double lineSpacing = 1, spaceBefore = 0, spaceAfter = 0, charSpacing = 0, wordSpacing = 0;
    double horizontalScale = 100, verticalOffset = 0, rotation = 0;

    bool isPicture = false;  // of which only the opacity can change
    bool textBoxMode = false, pencilMode = false, fillSignMode = false;
    ToolKind markup = ToolKind::None;  // the kind of a mark on text, which has only a colour and an opacity
    FillSignKind fillSignKind = FillSignKind::Mark;
    double markSize = 18;

    friend bool operator==(const FormatPanelState&, const FormatPanelState&) = default;
};

// The values that come with FormatChange::Arrange.
enum Arrangement : int32_t {
    kCenterVertically,
    kCenterHorizontally,
    kCenterOnPage,
    kAlignLeft,
    kAlignCenter,
    kAlignRight,
    kAlignTop,
    kAlignMiddle,
    kAlignBottom,
    kDistributeHorizontally,
    kDistributeVertically,
    kMatchWidth,
    kMatchHeight,
    kMatchBoth
};
bool CanArrange(const FormatPanelState& state, int32_t arrangement);

// The state with its lengths as the shape has them on its page.
FormatPanelState OnPageOf(const Created& shape, FormatPanelState state);

// Fills the state for the selected shape, or else for the tool that is chosen.
void FillFormatPanelState(FormatPanelState& state);

}  // namespace rireriredor::tools
