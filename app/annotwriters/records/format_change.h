#pragma once

#include <cstdint>

namespace rireriredor::tools {

// What the user changed in the format panel: one thing each, since all else stays as each selected shape has it.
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
    Bold,
    Italic,
    Outline,         // of a stamp's letters
    OpacityPreview,  // while the slider is dragged
    Underline,
    Strikeout,
    Script,
    Align,
    Indent,
    ListType,
    LineSpacing,
    SpaceBefore,
    SpaceAfter,
    CharSpacing,
    WordSpacing,
    HorizontalScale,
    Rise,
    Rotation,
    MarkSize
};

}  // namespace rireriredor::tools
