/*
 * Finds the tooltip for a hit region from its control and, where one control has several buttons,
 * from its value. Texts come from the same tables that the choices use, or from lists whose order
 * has to follow the values of the hits. A control without a tooltip gives an empty string.
 */
#include "app/tools/format/panel/panel_controls.h"

#include "app/tools/format/panel/text_properties.h"
#include "app/tools/settings/number_text.h"
#include "engine/api/annotation_codes.h"
#include "platform/base/numbers.h"

namespace rireriredor::tools {

std::u16string TooltipOf(const PanelHit& hit) {
    using enum PanelControl;
    const int32_t value = hit.value;
    // The value is used as an index without a check, so a list must have a name for each value its
    // control can be painted with, counted from 0.
    const auto oneOf = [value](std::initializer_list<const char16_t*> names) { return names.begin()[value]; };
    switch (hit.control) {
        case CloseButton:
            return u"Close";
        case LineColourSwatch:
        case TextColourSwatch:
            // The order matters: only values below kCustomColour, which is 10, may index the
            // palette. Of the two special values, 11 is no border and 10 the custom colour.
            return value < kCustomColour ? kPanelPalette[value].tip
                   : value == kNoBorder  ? u"No border"
                                         : u"Custom Color";
        case FillColourButton:
            return u"Fill Color";
        case LineStyleButton:
            return u"Line Style";
        case LineWidthButton:
            return u"Line Width";
        case StartEndingSwatch:
        case EndEndingSwatch:
            return oneOf({u"None", u"Butt", u"Circle", u"Closed Arrow", u"Diamond", u"Open Arrow",
                          u"Reverse Closed Arrow", u"Reverse Open Arrow", u"Slash", u"Square"});
        // The names stand in the order of the Arrangement values; a new one must be put at the
        // same place in both.
        case ArrangeButton:
            return oneOf({u"Center Vertically", u"Center Horizontally", u"Center on Page", u"Align Left",
                          u"Align Center", u"Align Right", u"Align Top", u"Align Middle", u"Align Bottom",
                          u"Distribute Horizontally", u"Distribute Vertically", u"Match Width", u"Match Height",
                          u"Match Width and Height"});
        case ThicknessButton:
            return u"Line Thickness";
        case SizePresetButton:
            return kSizePresets[value].name;
        case SizeButton:
            return u"Size";
        case FontStyleToggle:
            return oneOf({u"Bold", u"Italic", u"Outline"});
        case TextColourButton:
            return u"Text Color";
        case DecorationToggle:
            return oneOf({u"Underline", u"Strikeout"});
        case ScriptToggle:
            return value == tavro::kSuperscript ? u"Superscript" : u"Subscript";
        case AlignButton:
            return oneOf({u"Align Left", u"Center", u"Align Right", u"Justify"});
        case IndentButton:
            return value < 0 ? u"Decrease Indent" : u"Increase Indent";
        case ListToggle:
            return value == tavro::kListBullets ? u"Bulleted List" : u"Numbered List";
        case LineSpacingButton:
            return u"Line Spacing";
        case RotationButton:
            // The typed angle is -1 and has to be told apart first. A fixed one is named with its
            // degrees, such as "Rotate 90°".
            return value == kTypedAngle ? u"Rotation" : u"Rotate " + base::FixedToWide(value, 0) + u'\u00B0';
        case TextPropertyField:
            return kTextProperties[value].name;
        // Among these are the section headers, the opacity slider, the unit and scale buttons, and
        // the font's name and size.
        default:
            return {};
    }
}

}  // namespace rireriredor::tools
