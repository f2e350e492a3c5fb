#pragma once

#include <cstdint>
#include <string>

#include "platform/base/geometry.h"

// What can be clicked in the format panel.
namespace rireriredor::tools {

enum PanelSection : int32_t {
    StyleSection,
    StartSection,
    EndSection,
    ArrangeSection,
    MeasureSection,
    TextSection,
    IconSection,
    kPanelSectionCount
};

// The comments say what the value of the control's hit region means.
enum class PanelControl : int32_t {
    CloseButton = 1,
    SectionHeader,     // a PanelSection
    LineColourSwatch,  // an entry of the palette, kCustomColour or kNoBorder
    OpacitySlider,
    FillColourButton,
    LineStyleButton,
    LineWidthButton,
    StartEndingSwatch,  // a LineEnding
    EndEndingSwatch,
    ArrangeButton,  // an Arrangement
    UnitButton,
    ScaleButton,
    MeasureLabelCheck,
    IconSwatch,        // the icon
    ThicknessButton,   // an index of kThicknessPresets
    SizePresetButton,  // an index of kSizePresets
    SizeButton,
    FontNameButton,
    FontSizeButton,
    TextColourSwatch,  // an entry of the palette or kCustomColour
    FontStyleToggle,   // bold, italic, outline
    TextColourButton,
    DecorationToggle,  // underline, strikeout
    ScriptToggle,      // a TFreeTextScript
    AlignButton,       // a TFreeTextAlign
    IndentButton,      // -1 or 1
    ListToggle,        // a TFreeTextList
    LineSpacingButton,
    RotationButton,    // degrees, or kTypedAngle
    TextPropertyField  // an index of kTextProperties
};
constexpr int32_t kCustomColour = 10, kNoBorder = 11, kTypedAngle = -1;

struct PanelHit {
    RECT rect;
    PanelControl control;
    int32_t value = 0;
};

struct NamedColour {
    int32_t colour;
    const char16_t *tip, *inMenu = tip;
};
inline constexpr NamedColour kPanelPalette[kCustomColour] = {
    {0x1BE0FF, u"Yellow"}, {0xF0E37F, u"Cyan"},  {0x4DE4A6, u"Light Green", u"Light green"},
    {0xCB9AF7, u"Pink"},   {0x2E20E5, u"Red"},   {0x2A9E1E, u"Green"},
    {0xE96329, u"Blue"},   {0x000000, u"Black"}, {0x9A9A9A, u"Gray", u"Grey"},
    {0xFFFFFF, u"White"}};

inline constexpr double kThicknessPresets[] = {1, 2, 3, 5};
inline constexpr struct SizePreset {
    const char16_t* name;
    double points;
} kSizePresets[] = {{u"Small", 12}, {u"Medium", 18}, {u"Large", 28}};

std::u16string TooltipOf(const PanelHit& hit);  // empty for none

}  // namespace rireriredor::tools
