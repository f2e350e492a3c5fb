/*
 * Describes the typed numbers of a text box's style as a table, so that one loop can paint a field
 * for each. An entry ties the member of FormatPanelState that is shown to the change it stands
 * for, its wording and its limits.
 */
#pragma once

#include "app/annotwriters/records/format_change.h"
#include "app/tools/format/panel_state.h"

namespace rireriredor::tools {

// A number of a text box's style that is typed in.
struct TextProperty {
    double FormatPanelState::*field;
    FormatChange change;
    const char16_t *sign, *name, *question;
    double least, most;
};
// A painted field carries its index in this table, and even indices go in the left column, so the
// order matters.
inline constexpr TextProperty kTextProperties[] = {
    {&FormatPanelState::spaceBefore, FormatChange::SpaceBefore, u"\u2912", u"Space before",
     u"Points above the paragraph:", 0, 200},
    {&FormatPanelState::spaceAfter, FormatChange::SpaceAfter, u"\u2913", u"Space after", u"Points below the paragraph:",
     0, 200},
    {&FormatPanelState::horizontalScale, FormatChange::HorizontalScale, u"\u2194", u"Horizontal scale",
     u"Percent (100 = normal):", 1, 1000},
    {&FormatPanelState::verticalOffset, FormatChange::Rise, u"\u2195", u"Vertical offset", u"Points (+ up, - down):",
     -200, 200},
    {&FormatPanelState::charSpacing, FormatChange::CharSpacing, u"A|B", u"Character spacing", u"Points between glyphs:",
     -50, 200},
    {&FormatPanelState::wordSpacing, FormatChange::WordSpacing, u"A B", u"Word spacing", u"Points added to spaces:",
     -50, 200},
};

}  // namespace rireriredor::tools
