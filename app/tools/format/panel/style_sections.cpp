/*
 * Paints the format panel from top to bottom and notes where its controls lie.
 * PaintPropertiesPanel builds one Pane and hands it to the sections that the state asks for; they
 * place their rectangles relative to pane.top and then call Advance, so the order of the calls is
 * the order on screen. The state is only read here. What the caller gets back is in PaneView: the
 * hits, the opacity track and the content height.
 */
#include <algorithm>
#include <cmath>

#include "app/annotwriters/geometry/measuring.h"
#include "app/annotwriters/painting/icon_painter.h"
#include "app/tools/format/panel/pane.h"
#include "app/tools/format/panel/panel_choices.h"
#include "app/tools/format/panel/samples.h"
#include "engine/api/annotation_codes.h"
#include "platform/base/numbers.h"

namespace rireriredor::tools {
namespace {

using enum PanelControl;
using Look = Pane::Look;

constexpr int kRow = 24, kSwatch = 22, kSwatchStep = 30;
// Lengths in the state may have been divided by a page's scale and rounded to hundredths, so an
// exact comparison would miss the preset. With a preset of 2, a width of 1.96 still chooses it and
// 2.06 does not.
constexpr double kSamePreset = 0.05;

// Samples stand on paper in the dark too: black is the commonest ink.
void PaintCard(const Pane& pane, const RECT& card) {
    pane.Rounded(card, 6, IsDarkMode() ? RGB(0xE4, 0xE4, 0xE8) : RGB(255, 255, 255), pane.colours.border);
}

void PaintTitleBand(Pane& pane) {
    constexpr int kHeight = 30;
    pane.Text(pane.state.title, pane.RestFrom(0, kHeight), ChromeFont(13, pane.view.dpi, kSemibold), pane.colours.text);
    const RECT close{pane.fullWidth - pane.Px(30), pane.top + pane.Px(6), pane.fullWidth - pane.Px(12),
                     pane.top + pane.Px(24)};
    pane.Button(close, CloseButton, 0, Look::Flat);
    pane.Stroke(close, {{5, 5}, {13, 13}}, pane.colours.secondaryText);
    pane.Stroke(close, {{13, 5}, {5, 13}}, pane.colours.secondaryText);
    pane.Advance(kHeight);
    // Advance has already moved pane.top to the end of the band, so this rule is the band's last
    // pixel row.
    pane.Fill({0, pane.top - 1, pane.fullWidth, pane.top}, pane.colours.border);
}

void PaintPreviewCard(Pane& pane) {
    pane.Advance(10);
    const RECT card = pane.RestFrom(0, 70);
    PaintCard(pane, card);
    PaintStylePreview(pane, card, pane.state);
    pane.Advance(80);
}

// The first cell is left to the caller.
void PaintColourGrid(Pane& pane) {
    constexpr int kPerRow = 5;
    const FormatPanelState& state = pane.state;
    // Colours fill columns 1 to 5 of each row. Column 0 holds the caller's picture in the first
    // row and the colour wheel in the second. Entry 7, for example, goes to column 3 of the second
    // row, at x 90 and y 30.
    for (int32_t entry = 0; entry < kCustomColour; ++entry) {
        if (entry == kPerRow) pane.ColourWheel(pane.At(0, kSwatch, kSwatch, kSwatchStep), LineColourSwatch);
        const int32_t colour = kPanelPalette[entry].colour;
        pane.Swatch(pane.At((1 + entry % kPerRow) * kSwatchStep, kSwatch, kSwatch, entry / kPerRow * kSwatchStep),
                    colour, colour == state.lineColour, LineColourSwatch, entry);
    }
    if (state.textBoxMode) {
        pane.Swatch(pane.At((1 + kPerRow) * kSwatchStep, kSwatch, kSwatch, kSwatchStep), kNoColor,
                    state.lineColour == kNoColor, LineColourSwatch, kNoBorder);
    }
    // The height is that of two rows, however many colours there are: 30 + 22 + 12 = 64. A palette
    // of more than ten would run into whatever comes next.
    pane.Advance(kSwatchStep + kSwatch + 12);
}

void PaintOpacityRow(Pane& pane) {
    constexpr int kHeight = 20;
    // track refers to the rectangle in the view, so cutting off the room for the right-hand
    // caption also shortens the track that the view keeps after painting.
    RECT& track = pane.view.opacityTrack = pane.RestFrom(82, kHeight);
    track.right -= pane.Px(32);
    pane.Label(u"Opacity:", pane.At(0, 60, kHeight));
    pane.Caption(u"0", pane.At(62, 18, kHeight));
    pane.Caption(u"100", pane.RestFrom(82, kHeight), TextAlign::Right);
    const int middle = (track.top + track.bottom) / 2, half = pane.Px(1);
    // The product comes before the whole-number division: an opacity of 25 on a track 210 wide
    // gives 52, where 25 / 100 on its own would give 0.
    const int knob = track.left + pane.state.opacity * (track.right - track.left) / 100;
    pane.Fill({track.left, middle - half, track.right, middle + half}, pane.colours.separator);
    pane.Fill({track.left, middle - half, knob, middle + half}, pane.colours.accent);
    // The target reaches 8 beyond both ends of the track, so the outer half of the knob can be
    // grabbed at 0 and at 100 too.
    const bool hot = pane.Record(pane.Inset(track, -8, 0), OpacitySlider);
    pane.Circle(knob, middle, pane.Px(hot ? 7 : 6), pane.colours.accent);
    pane.Advance(kHeight + 8);
}

void PaintIconBlock(Pane& pane) {
    constexpr int kCell = 36, kStep = 46;
    const FormatPanelState& state = pane.state;
    const auto programOf = state.isAttachment ? AttachmentIconProgram : NoteIconProgram;
    // The code of the "other" icon serves as the count, so the icons offered are the codes below
    // it.
    const int count = state.isAttachment ? int{tavro::kAttachOtherIcon} : int{tavro::kNoteOtherIcon};
    // An index outside the range still draws an icon: the first if it is negative, the last if it
    // is too high.
    const int chosen = std::clamp(state.iconIndex, 0, count - 1);
    pane.Heading(u"Preview", pane.RestFrom(14, 26));
    pane.Advance(26);
    const RECT card = pane.RestFrom(0, 100);
    PaintCard(pane, card);
    DrawIconProgram(pane, pane.Inset(card, 20, 20), programOf(chosen), state.lineColour, state.opacity / 100.0);
    pane.Advance(110);
    if (!pane.SectionHeader(state.isAttachment ? u"File Style" : u"Note Style", IconSection)) return;

    // The last cell of a row needs no gap after it, so one gap of 10 is added before dividing: a
    // width of 266 gives 276 / 46 = 6 columns, not 5. At least one column is kept, as the loop
    // divides by this number.
    const int columns = std::max((card.right - card.left + pane.Px(kStep - kCell)) / pane.Px(kStep), 1);
    for (int icon = 0; icon < count; ++icon) {
        const RECT cell = pane.At(icon % columns * kStep, kCell, kCell, icon / columns * kStep);
        pane.Button(cell, IconSwatch, icon, Pane::ChosenIf(icon == state.iconIndex, Look::Flat));
        if (IsDarkMode()) PaintCard(pane, pane.Inset(cell, 3, 3));
        DrawIconProgram(pane, pane.Inset(cell, 6, 6), programOf(icon), icon == chosen ? state.lineColour : 0xC8C8C8);
    }
    // Rows are rounded up: 14 icons in 6 columns take 19 / 6 = 3 rows.
    pane.Advance((count + columns - 1) / columns * kStep + 6);
    // The chosen icon takes the cell that PaintColourGrid leaves free. It must be drawn before the
    // grid, which advances past that row.
    DrawIconProgram(pane, pane.Inset(pane.At(0, kSwatch, kSwatch), 2, 2), programOf(chosen), state.lineColour);
    PaintColourGrid(pane);
    PaintOpacityRow(pane);
}

// The first cell of the colour grid shows what the colours are for.
void PaintLeadCell(const Pane& pane) {
    const FormatPanelState& state = pane.state;
    const RECT cell = pane.At(0, kSwatch, kSwatch);
    if (state.pencilMode || state.fillSignMode || IsMarkupKind(state.markup)) {
        pane.Stroke(cell, {{3, 19}, {4, 14}, {15, 3}, {19, 7}, {8, 18}, {3, 19}}, pane.colours.text);
        pane.Stroke(cell, {{12.5, 5.5}, {16.5, 9.5}}, pane.colours.text);
    } else if (state.textBoxMode) {
        pane.Frame(cell, 3, pane.colours.text);
        pane.Label(u"A", cell, TextAlign::Centre);
    } else {
        PaintLineEndingGlyph(pane, cell, state.showLineEnds ? tavro::kEndingOpenArrow : tavro::kEndingNone, false,
                             pane.Ink());
    }
}

// Does not advance, like the two row painters after it; PaintStyleSection does so once for
// whichever of them it picked.
void PaintThicknessRow(Pane& pane) {
    constexpr int kWidth = 44, kStep = 50;
    int index = 0;
    for (const double points : kThicknessPresets) {
        const RECT button = pane.At(index * kStep, kWidth, kRow);
        pane.Button(button, ThicknessButton, index++,
                    Pane::ChosenIf(std::abs(points - pane.state.lineWidth) < kSamePreset, Look::Flat));
        PaintWavyStroke(pane, pane.Inset(button, 7, 3), pane.Ink(), 1, points * pane.view.dpi / 96 * 0.9);
    }
    // index now equals the number of presets, so the drop-down starts one step after the last
    // button and takes the rest of the row.
    pane.DropDown(pane.RestFrom(index * kStep, kRow), base::FixedToWide(pane.state.lineWidth, 2), LineWidthButton);
}

void PaintSizeRow(Pane& pane) {
    constexpr int kWidth = 58, kStep = 64;
    int index = 0;
    for (const auto& [name, points] : kSizePresets) {
        const RECT button = pane.At(index * kStep, kWidth, kRow);
        pane.Button(button, SizePresetButton, index++,
                    Pane::ChosenIf(std::abs(points - pane.state.markSize) < kSamePreset));
        pane.Label(name, button, TextAlign::Centre);
    }
    pane.DropDown(pane.RestFrom(index * kStep, kRow), base::FixedToWide(pane.state.markSize, 0) + u" pt", SizeButton);
}

void PaintFillAndLineRow(Pane& pane) {
    const RECT fill = pane.At(0, 40, kRow), style = pane.At(48, 60, kRow), sign = pane.At(116, 22, kRow);
    pane.DropDown(fill, {}, FillColourButton);
    pane.Well(pane.Within(fill, 4, 4, 18, 16), pane.state.fillColour);
    pane.DropDown(style, {}, LineStyleButton);
    PaintLineStylePreview(pane, pane.Within(style, 6, 4, 36, 16), pane.state.lineStyle, pane.Ink(), pane.Px(2));
    // Three bars of growing thickness label the width drop-down. The first pair is spelled out
    // because the type of the list is deduced from it; bare braces alone would not compile.
    for (const auto& [y, thickness] : {std::pair{5, 1}, {10, 2}, {16, 3}})
        pane.Fill(pane.Within(sign, 2, y, 18, thickness), pane.colours.text);
    pane.DropDown(pane.RestFrom(142, kRow), base::FixedToWide(pane.state.lineWidth, 2), LineWidthButton);
}

void PaintStyleSection(Pane& pane) {
    const FormatPanelState& state = pane.state;
    const char16_t* title = state.isPicture      ? u"Picture Style"
                            : state.fillSignMode ? u"Fill & Sign Style"
                            : state.pencilMode   ? u"Pencil Style"
                                                 : u"Shape Style";
    if (!pane.SectionHeader(title, StyleSection)) return;
    if (!state.isPicture) {
        PaintLeadCell(pane);
        PaintColourGrid(pane);
    }
    PaintOpacityRow(pane);
    // Markup ends with colours and opacity, a picture with opacity alone. Neither has a last row,
    // so the closing Advance is skipped as well.
    if (IsMarkupKind(state.markup) || state.isPicture) return;
    if (state.pencilMode || (state.fillSignMode && state.fillSignKind == FillSignKind::Outline)) {
        PaintThicknessRow(pane);
    } else if (state.fillSignMode) {
        PaintSizeRow(pane);
    } else {
        PaintFillAndLineRow(pane);
    }
    pane.Advance(kRow + 12);
}

void PaintEndingSwatches(Pane& pane, PanelControl control, int32_t current) {
    using namespace tavro;
    constexpr int kPerRow = 7, kWidth = 42, kHeight = 30;
    int place = 0;
    for (const LineEnding ending :
         {kEndingNone, kEndingOpenArrow, kEndingClosedArrow, kEndingROpenArrow, kEndingDiamond, kEndingRClosedArrow,
          kEndingButt, kEndingSquare, kEndingSlash, kEndingCircle}) {
        const RECT cell = pane.At(place % kPerRow * kWidth, kWidth - 2, kHeight - 2, place / kPerRow * kHeight);
        // The button carries the code of the ending, not its place in the list, so the order of
        // the list matters only to the eye.
        pane.Button(cell, control, ending, Pane::ChosenIf(ending == current, Look::Flat));
        PaintLineEndingGlyph(pane, pane.Inset(cell, 3, 2), ending, control == StartEndingSwatch, pane.Ink());
        ++place;
    }
    // Ten endings at seven to a row make two rows. Any beyond the fourteenth would need a third
    // row counted here.
    pane.Advance(2 * kHeight + 6);
}

void PaintMeasureSection(Pane& pane) {
    const FormatPanelState& state = pane.state;
    if (!pane.SectionHeader(u"Measurement", MeasureSection)) return;
    pane.Label(u"Unit:", pane.At(0, 50, kRow));
    pane.DropDown(pane.At(52, 90, kRow), state.unitName, UnitButton);
    pane.Advance(kRow + 8);
    const bool isMetric = IsMetricUnit(state.unitName);
    pane.Label(isMetric ? u"Scale ratio:  1 cm on page =" : u"Scale ratio:  1 in on page =", pane.RestFrom(0, kRow));
    pane.Advance(kRow);
    pane.Field(pane.At(0, 90, kRow), ScaleText(state), ScaleButton);
    pane.Label(state.unitName, pane.RestFrom(96, kRow));
    pane.Advance(kRow + 10);

    const RECT box = pane.At(0, 16, 16, 3);
    // The whole row is recorded, not just the box, so the words belong to the target too. Hovering
    // changes the look of the empty box only.
    const bool hot = pane.Record(pane.RestFrom(0, 22), MeasureLabelCheck);
    if (state.showMeasureLabel) {
        pane.Rounded(box, 3, pane.colours.accent);
        pane.Stroke(box, {{4, 8.5}, {7, 11.5}, {12, 5}}, pane.colours.window, 1.8);
    } else {
        pane.Rounded(box, 3, hot ? pane.colours.hover : pane.colours.window, pane.colours.secondaryText);
    }
    pane.Label(u"Show measurement label", pane.RestFrom(24, 22));
    pane.Advance(30);
}

}  // namespace

// client has to start at 0, 0: its right edge is taken as the width of the panel, and the border
// is painted at x 0.
void PaintPropertiesPanel(const Painter& painter, const RECT& client, const FormatPanelState& state, int hovered,
                          PaneView& view) {
    Pane pane(painter, client.right, state, hovered, view);
    view.hits.clear();
    pane.Fill(client, pane.colours.window);
    PaintTitleBand(pane);
    // A picture never gets the icon block, whatever its kind; it goes on to the style section,
    // which shows it opacity alone.
    if ((state.isNote || state.isAttachment) && !state.isPicture) {
        PaintIconBlock(pane);
    } else {
        if (!state.isPicture) PaintPreviewCard(pane);
        if (state.showTextStyle && !state.isPicture) PaintTextStyleSection(pane);
        PaintStyleSection(pane);
    }
    if (state.showLineEnds) {
        if (pane.SectionHeader(u"Start of line", StartSection))
            PaintEndingSwatches(pane, StartEndingSwatch, state.startEnding);
        if (pane.SectionHeader(u"End of line", EndSection)) PaintEndingSwatches(pane, EndEndingSwatch, state.endEnding);
    }
    if (state.canAlign) PaintArrangeSection(pane);
    if (state.showTextSection) PaintTextSection(pane);
    if (state.showMeasure) PaintMeasureSection(pane);
    pane.Fill({0, 0, 1, client.bottom}, pane.colours.border);
    // Adding scrollY back to the place where painting ended gives a height that does not change as
    // the panel scrolls.
    view.contentHeight = pane.top + view.scrollY + pane.Px(8);
}

}  // namespace rireriredor::tools
