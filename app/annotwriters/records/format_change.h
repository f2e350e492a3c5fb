#pragma once

#include <cstdint>

namespace rireriredor::tools {

// What the user changed in the format panel.
enum class FormatChange : int32_t {
    StrokeColor,
    FillColor,
    Opacity,
    LineStyle,
    LineWidth,
    StartEnding,
    EndEnding,
    MeasureUnit,
    ScaleRatio,
    ShowMeasureLabel,
    Arrange,
    Icon,
    ClosePanel,
    FontName,
    FontSize,
    TextColor,
    BoldItalic,
    OpacityPreview,  // while the slider is dragged
    UnderlineStrikeout,
    Script,
    Align,
    Indent,
    ListType,
    LineSpacing,
    ParagraphSpacing,
    CharSpacing,
    WordSpacing,
    HorizontalScale,
    Rise,
    Rotation,
    MarkSize
};

}  // namespace rireriredor::tools
