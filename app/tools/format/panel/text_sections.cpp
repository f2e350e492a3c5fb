/*
 * Paints the two text sections of the format panel: PaintTextStyleSection with the full set of
 * text box controls, and PaintTextSection with a shorter set that has an outline toggle. Both
 * build their rows from the same small helpers, which draw button pictures out of letters, digits
 * and thin rules. The helpers leave pane.top alone; each row or section advances when its controls
 * are placed.
 */
#include "app/tools/format/panel/pane.h"
#include "app/tools/format/panel/text_properties.h"
#include "app/tools/settings/number_text.h"
#include "engine/api/annotation_codes.h"
#include "platform/base/numbers.h"

namespace rireriredor::tools {
namespace {

using enum PanelControl;

constexpr int kFontRow = 24, kRow = 26, kButtonWidth = 30, kButtonStep = 32;

// Columns are 32 apart and buttons 30 wide, which leaves a gap of 2. The rectangle is returned so
// that the caller can paint its picture on top of the button.
RECT AddButton(Pane& pane, int column, PanelControl control, int32_t value, bool pressed) {
    const RECT button = pane.At(column * kButtonStep, kButtonWidth, kRow);
    pane.Button(button, control, value, Pane::ChosenIf(pressed));
    return button;
}

// Paints a toggle's letter in the style that the toggle stands for.
void PaintLetter(const Pane& pane, const RECT& button, char16_t letter) {
    // Only B, I, U and S change the font; any other letter, such as T or O, comes out regular.
    const Font font{pane.Px(14), letter == u'B' ? kBold : kRegular, letter == u'I', letter == u'U', letter == u'S'};
    pane.Text({letter}, button, font, pane.colours.text, TextAlign::Centre);
}

void PaintDigit(const Pane& pane, const RECT& button, int x, int y, int digit, int size) {
    pane.Text(base::FixedToWide(digit, 0), pane.Within(button, x, y, 8, 12), ChromeFont(size, pane.view.dpi),
              pane.colours.text, TextAlign::Centre);
}

void PaintRule(const Pane& pane, const RECT& button, int from, int to, int y) {
    pane.Fill(pane.Within(button, from, y, to - from, 1), pane.colours.text);
}

void PaintFontRow(Pane& pane) {
    const FormatPanelState& state = pane.state;
    // The fallbacks are for display only: an empty name or a size of 0 stays as it is in the
    // state.
    pane.DropDown(pane.At(0, 150, kFontRow), state.fontName.empty() ? u"Helvetica" : state.fontName, FontNameButton);
    pane.DropDown(pane.At(156, 66, kFontRow), base::FixedToWide(state.fontSize > 0 ? state.fontSize : 12, 2),
                  FontSizeButton);
    const RECT colour = pane.At(228, 26, kFontRow);
    pane.Button(colour, TextColourButton);
    pane.Well(pane.Inset(colour, 3, 3), state.textColour);
    pane.Advance(kFontRow + 8);
}

void PaintLetterRow(Pane& pane) {
    const FormatPanelState& state = pane.state;
    PaintLetter(pane, AddButton(pane, 0, FontStyleToggle, 0, state.bold), u'B');
    PaintLetter(pane, AddButton(pane, 1, FontStyleToggle, 1, state.italic), u'I');
    // Values count from 0 within each control, so underline is 0 again, as bold is for the control
    // before it.
    PaintLetter(pane, AddButton(pane, 2, DecorationToggle, 0, state.underline), u'U');
    PaintLetter(pane, AddButton(pane, 3, DecorationToggle, 1, state.strikeout), u'S');
    for (const int32_t script : {tavro::kSuperscript, tavro::kSubscript}) {
        // The script code doubles as the column offset: a code of 1 lands in column 4, right after
        // the S.
        const RECT button = AddButton(pane, 3 + script, ScriptToggle, script, state.script == script);
        // The T is centred in the left 26 of the 30, which makes room for the small digit: near
        // the top for superscript, lower down for subscript.
        PaintLetter(pane, pane.Within(button, 0, 0, 26, kRow), u'T');
        PaintDigit(pane, button, 17, script == tavro::kSuperscript ? 2 : 12, 1, 9);
    }
    pane.Advance(kRow + 6);
}

void PaintParagraphRow(Pane& pane) {
    constexpr int kLines = 4, kFirstLine = 7, kLineStep = 4;
    constexpr std::pair<int, int> kShortLines[] = {{6, 17}, {10, 20}, {13, 24}, {6, 24}};  // by alignment
    int column = 0;
    for (const auto& [from, to] : kShortLines) {
        const RECT button = AddButton(pane, column, AlignButton, column, pane.state.alignment == column);
        for (int line = 0; line < kLines; ++line)
            PaintRule(pane, button, line % 2 ? from : 6, line % 2 ? to : 24, kFirstLine + line * kLineStep);
        ++column;
    }
    // column runs on from the loop above, so these two follow the four alignment buttons. The
    // middle lines start at 14 to leave room for the arrow.
    for (const int direction : {-1, 1}) {
        const RECT button = AddButton(pane, column++, IndentButton, direction, false);
        for (int line = 0; line < kLines; ++line)
            PaintRule(pane, button, line == 1 || line == 2 ? 14 : 6, 24, kFirstLine + line * kLineStep);
        // The direction swaps the two ends: 1 gives a tip at 10 and a back at 7, pointing right,
        // and -1 gives 7 and 10, pointing left.
        const double tip = 8.5 + 1.5 * direction, back = 8.5 - 1.5 * direction;
        pane.Stroke(button, {{back, 10.5}, {tip, 13.5}, {back, 16.5}}, pane.colours.text);
    }
    pane.Advance(kRow + 6);
}

void PaintListRow(Pane& pane) {
    for (const int32_t list : {tavro::kListBullets, tavro::kListNumbers}) {
        // The column is the list code less 1, so codes 1 and 2 fill the two places before the line
        // spacing, which starts at column 2.
        const RECT button = AddButton(pane, list - 1, ListToggle, list, pane.state.listType == list);
        for (int line = 0; line < 3; ++line) {
            const int y = 7 + 6 * line;
            PaintRule(pane, button, 12, 25, y);
            if (list == tavro::kListBullets) {
                // One pixel above the rule and 3 high, so the bullet is centred on its line.
                pane.Fill(pane.Within(button, 6, y - 1, 3, 3), pane.colours.text);
            } else {
                PaintDigit(pane, button, 3, y - 6, line + 1, 7);
            }
        }
    }
    const RECT spacing = pane.At(2 * kButtonStep, 96, kRow);
    pane.DropDown(spacing, {}, LineSpacingButton);
    pane.Caption(u"\u2195", pane.Within(spacing, 4, 0, 18, kRow), TextAlign::Centre);
    pane.Label(base::FixedToWide(pane.state.lineSpacing, 2), pane.Within(spacing, 24, 0, 54, kRow));
    pane.Advance(kRow + 8);
}

void PaintPropertyFields(Pane& pane) {
    constexpr int kColumnStep = 124, kSignWidth = 26;
    int index = 0;
    for (const TextProperty& property : kTextProperties) {
        const int x = index % 2 * kColumnStep;
        const double value = pane.state.*property.field;
        pane.Caption(property.sign, pane.At(x, kSignWidth - 2, kRow), TextAlign::Centre);
        pane.Field(pane.At(x + kSignWidth, 80, kRow),
                   property.change == FormatChange::HorizontalScale ? base::FixedToWide(value, 0) + u'%'
                                                                    : base::FixedToWide(value, 2),
                   TextPropertyField, index);
        // Steps down only after a right-hand field. The table therefore needs an even number of
        // entries, or the last row would not be passed.
        if (index++ % 2) pane.Advance(kRow + 6);
    }
    pane.Advance(6);
}

}  // namespace

void PaintTextStyleSection(Pane& pane) {
    if (!pane.SectionHeader(u"Text Style", TextSection)) return;
    PaintFontRow(pane);
    PaintLetterRow(pane);
    PaintParagraphRow(pane);
    PaintListRow(pane);
    PaintPropertyFields(pane);
}

void PaintTextSection(Pane& pane) {
    constexpr int kSwatch = 22, kSwatchStep = 26;
    const FormatPanelState& state = pane.state;
    if (!pane.SectionHeader(u"Text", TextSection)) return;
    pane.DropDown(pane.At(0, 150, kFontRow), state.fontName.empty() ? u"Arial (default)" : state.fontName,
                  FontNameButton);
    // A size of 0 means automatic here, unlike in PaintFontRow, which shows 12 for it.
    pane.DropDown(pane.At(158, 70, kFontRow), state.fontSize > 0 ? base::FixedToWide(state.fontSize, 0) : u"Auto",
                  FontSizeButton);
    pane.Advance(kFontRow + 8);

    PaintLetter(pane, AddButton(pane, 0, FontStyleToggle, 0, state.bold), u'B');
    PaintLetter(pane, AddButton(pane, 1, FontStyleToggle, 1, state.italic), u'I');
    const RECT outline = AddButton(pane, 2, FontStyleToggle, 2, state.outline);
    PaintLetter(pane, outline, u'O');
    pane.Frame(pane.Inset(outline, 6, 4), 2, pane.colours.text);
    pane.Caption(u"bold / italic / outline", pane.RestFrom(3 * kButtonStep + 6, kRow));
    pane.Advance(kRow + 8);

    pane.Label(u"Text colour:", pane.RestFrom(0, 20));
    pane.Advance(24);
    for (int32_t entry = 0; entry < kCustomColour; ++entry) {
        const int32_t colour = kPanelPalette[entry].colour;
        pane.Swatch(pane.At(entry * kSwatchStep, kSwatch, kSwatch), colour, colour == state.textColour,
                    TextColourSwatch, entry);
    }
    // Stands in the column after the last palette colour, set 2 further off; it moves along if the
    // palette grows.
    pane.ColourWheel(pane.At(kCustomColour * kSwatchStep + 2, kSwatch, kSwatch), TextColourSwatch);
    pane.Advance(kSwatch + 10);
}

}  // namespace rireriredor::tools
