/*
 * Paints the Arrange section of the format panel: groups of arrangement buttons and, for text, the
 * buttons and the field of the rotation. Each part is placed at the pane's current height and then
 * advances it, so the calls must stay in the order seen on the panel. The tables drive the
 * buttons: a group names a run of Arrangement values, and the value itself picks the picture.
 */
#include <cmath>

#include "app/annotwriters/geometry/plane.h"
#include "app/tools/format/panel/pane.h"
#include "app/tools/settings/number_text.h"
#include "platform/base/numbers.h"

namespace rireriredor::tools {
namespace {

// In units of 96 dpi, like the other measures here; the pane scales them.
constexpr int kButtonWidth = 30, kButtonHeight = 26;

// A rectangle of a glyph, from the top left corner of its button.
struct Bar {
    // A width of 0 marks a place in the table that is not used, as when a picture has only two
    // bars.
    int x = 0, y = 0, width = 0, height = 0;
};
// The bars of the buttons' pictures, in the order of Arrangement. Those of the Match Size buttons are drawn hollow.
constexpr Bar kGlyphs[][3] = {
    {{6, 12, 18, 1}, {12, 8, 6, 9}},
    {{15, 5, 1, 16}, {10, 10, 11, 6}},
    {{15, 5, 1, 15}, {7, 12, 17, 1}, {12, 9, 7, 7}},
    {{6, 5, 2, 16}, {9, 10, 10, 6}},
    {{14, 5, 2, 16}, {10, 10, 10, 6}},
    {{22, 5, 2, 16}, {11, 10, 10, 6}},
    {{7, 5, 16, 2}, {12, 8, 6, 10}},
    {{7, 12, 16, 2}, {12, 8, 6, 10}},
    {{7, 19, 16, 2}, {12, 8, 6, 10}},
    {{6, 6, 3, 14}, {13, 6, 3, 14}, {20, 6, 3, 14}},
    {{8, 5, 14, 3}, {8, 11, 14, 3}, {8, 17, 14, 3}},
    {{5, 5, 9, 16}, {16, 9, 9, 8}},
    {{5, 8, 7, 10}, {14, 8, 11, 10}},
    {{5, 5, 13, 10}, {12, 11, 13, 10}},
};

// Both ends belong to the group. The values between them must follow one another in Arrangement,
// as each is given a button.
constexpr struct {
    const char16_t* title;
    Arrangement first, last;
} kGroups[] = {{u"Page Center", kCenterVertically, kCenterOnPage},
               {u"Alignment", kAlignLeft, kAlignBottom},
               {u"Distribute", kDistributeHorizontally, kDistributeVertically},
               {u"Match Size", kMatchWidth, kMatchBoth}};

void PaintGroupTitle(Pane& pane, const char16_t* title) {
    pane.Caption(title, pane.RestFrom(0, 18));
    pane.Advance(20);
}

void PaintArrangeButton(Pane& pane, const RECT& button, int32_t arrangement) {
    const bool enabled = CanArrange(pane.state, arrangement);
    // A disabled button is recorded as well, so it can still be found under the mouse.
    pane.Button(button, PanelControl::ArrangeButton, arrangement, enabled ? Pane::Look::Framed : Pane::Look::Disabled);
    for (const Bar& bar : kGlyphs[arrangement]) {
        if (!bar.width) continue;
        const RECT rect = pane.Within(button, bar.x, bar.y, bar.width, bar.height);
        pane.Fill(rect, enabled ? pane.colours.picture : pane.colours.disabledText);
        // Covers all but a thin edge with the background. As the bars are drawn in turn, the
        // second hides the part of the first it overlaps. The comparison needs the Match Size
        // values to be the last in Arrangement.
        if (arrangement >= kMatchWidth) pane.Fill(pane.Inset(rect, 1, 1), pane.colours.window);
    }
}

void PaintRotationGroup(Pane& pane) {
    constexpr int kStep = 32, kQuarters = 4;
    PaintGroupTitle(pane, u"Rotation");
    for (int quarter = 0; quarter < kQuarters; ++quarter) {
        const int angle = 90 * quarter;
        const RECT cell = pane.At(quarter * kStep, kButtonWidth, kButtonHeight);
        // Compares whole degrees within one turn: 89.6 rounds to 90 and marks the second button,
        // 360 marks the first, and 45 marks none.
        pane.Button(cell, PanelControl::RotationButton, angle,
                    Pane::ChosenIf(std::lround(pane.state.rotation) % 360 == angle));
        // A letter A, turned about the middle of the cell.
        const auto at = [&](double x, double y) { return RotatePoint({15 + x, 13 + y}, {15, 13}, -angle); };
        pane.Stroke(cell, {at(-4.5, 5.5), at(0, -5.5), at(4.5, 5.5)}, pane.colours.text);
        pane.Stroke(cell, {at(-2.8, 1.5), at(2.8, 1.5)}, pane.colours.text);
    }
    // Starts at 4 * 32 + 6 = 134, right of the four buttons. It shares their control, and
    // kTypedAngle in place of an angle tells the two apart.
    pane.Field(pane.At(kQuarters * kStep + 6, 80, kButtonHeight), base::FixedToWide(pane.state.rotation, 0) + u'\u00B0',
               PanelControl::RotationButton, kTypedAngle);
    pane.Advance(kButtonHeight + 10);
}

}  // namespace

void PaintArrangeSection(Pane& pane) {
    constexpr int kStep = 36;
    // In a closed section nothing below the header is painted, and so nothing there can be hit.
    if (!pane.SectionHeader(u"Arrange", ArrangeSection)) return;
    for (const auto& group : kGroups) {
        PaintGroupTitle(pane, group.title);
        // The column counts from the first of the group: the second button stands at 36, the third
        // at 72.
        for (int32_t arrangement = group.first; arrangement <= group.last; ++arrangement)
            PaintArrangeButton(pane, pane.At((arrangement - group.first) * kStep, kButtonWidth, kButtonHeight),
                               arrangement);
        pane.Advance(kButtonHeight + 6);
    }
    pane.Advance(6);
    if (pane.state.showTextStyle && !pane.state.isPicture) PaintRotationGroup(pane);
}

}  // namespace rireriredor::tools
