/*
 * Carries out a click on one of the panel's controls and names the kind of change that came of it.
 * UseControl builds one Choices for the click and picks a function by the control; what it does
 * not handle itself goes on to UseTextControl. The functions that ask write straight into the
 * FormatPanelState and answer with a bool, which If turns into a FormatChange or nothing. Controls
 * that need no question go through Set or Toggle. The scale is kept as units per inch of the page,
 * though it is told per centimetre for metric units.
 */
#include "app/tools/format/panel/panel_choices.h"

#include <algorithm>
#include <cmath>

#include "app/annotwriters/geometry/measuring.h"
#include "app/shell/dialogs/dialog.h"
#include "app/shell/dialogs/popup_menu.h"
#include "app/shell/services/forms.h"
#include "app/shell/window/bands.h"
#include "app/tools/format/panel/samples.h"
#include "app/tools/format/panel/text_properties.h"
#include "app/tools/settings/number_text.h"
#include "platform/base/digits.h"
#include "platform/base/numbers.h"
#include "platform/base/system_fonts.h"
#include "platform/base/text.h"
#include "platform/base/written_numbers.h"

namespace rireriredor::tools {
namespace {

using State = FormatPanelState;
using Change = FormatChange;

constexpr int32_t kBlack = 0, kWhite = 0xFFFFFF;

// ---- Asking. Each says whether it has set its field.

bool AskColour(int32_t& field, int32_t insteadOfNone) {
    // The picker needs a real colour to start from, so a field that holds kNoColor starts it at
    // `insteadOfNone`: black for lines and text, white for fills.
    const std::optional<COLORREF> colour =
        ChooseColour(static_cast<COLORREF>(field == kNoColor ? insteadOfNone : field));
    if (colour) field = static_cast<int32_t>(*colour);
    return colour.has_value();
}

// `text` is the number as it is offered.
bool AskNumber(const char16_t* caption, const std::u16string& question, const std::u16string& text, double& field,
               double least, double most) {
    // The dialog starts from the offered text, not from the field, so a caller can offer something
    // else, such as 1 for a border whose width is 0. The field is the fallback where the text
    // cannot be read, and it is written only after the dialog was accepted.
    double value = base::ParseReal(base::EncodeUtf8(text)).value_or(field);
    Dialog dialog(caption);
    dialog.Number(question, value, least, most).LabelAbove().Id(kPromptAnswerId);
    if (!dialog.Run()) return false;
    field = value;
    return true;
}

// The menu below a control.
class Choices {
  public:
    // One object serves one click. Entries are added first, then Show runs the menu, or the
    // question alone after a double click. The entries keep `this` and references to the fields,
    // so the object must stay where it is and the state must outlive Show.
    Choices(POINT at, bool isDoubleClick) : at_(at), isDoubleClick_(isDoubleClick) {}

    // The type comes from the field alone, so a caller can pass 0 for a double or a literal for a
    // string. The value is copied into the entry, since the caller's loop variable is gone when
    // the entry is picked; the field is held by reference.
    template <class Field>
    PopupMenu& Offer(const std::u16string& text, Field& field, const std::type_identity_t<Field>& value, bool checked) {
        const auto set = [&field, value] {
            field = value;
            return true;
        };
        return Offer(text, set, checked);
    }
    // An entry's function says whether it set anything, and that answer is kept for Show. A picker
    // that was opened from the menu and then cancelled so counts as no change.
    PopupMenu& Offer(const std::u16string& text, const std::function<bool()>& set, bool checked = false) {
        return menu_.Add(
            text, [this, set] { wasSet_ = set(); }, true, checked);
    }
    void OfferNumbers(double& field, std::initializer_list<double> numbers, int decimals, const char16_t* unit = u"") {
        // Widths and spacings are doubles that may have been typed or computed, so the tick goes
        // to a number less than 0.01 away: 1.154 still ticks 1.15.
        constexpr double kSame = 0.01;
        for (const double number : numbers)
            Offer(base::FixedToWide(number, decimals) + unit, field, number, std::abs(number - field) < kSame);
    }
    // Adds the entry for a typed number below a line. After a double click the same question is
    // also kept for Show, which then asks it without opening the menu.
    void OfferNumber(const std::function<bool()>& ask) {
        menu_.Line();
        Offer(u"Custom...", ask).ForDigits();
        if (isDoubleClick_) askAtOnce_ = ask;
    }
    void Line() { menu_.Line(); }
    // With a question kept by OfferNumber the menu is skipped and the question's own answer is the
    // result. Otherwise both are needed: the menu's success and an entry that really set its
    // field.
    bool Show() { return askAtOnce_ ? askAtOnce_() : menu_.Show(MainWindow(), at_) && wasSet_; }

  private:
    const POINT at_;
    const bool isDoubleClick_;
    std::function<bool()> askAtOnce_;
    PopupMenu menu_;
    bool wasSet_ = false;
};

// Swatch values below kCustomColour are indices of the palette, so both special values must be
// dealt with before kPanelPalette is read.
bool ChooseLineColour(Choices& menu, State& state, int32_t swatch) {
    if (swatch != kCustomColour) {
        state.lineColour = swatch == kNoBorder ? kNoColor : kPanelPalette[swatch].colour;
        return true;
    }
    // Outside the text box mode the custom swatch opens the picker directly. For a text box it
    // opens a menu first, as there the border can also be taken away.
    if (!state.textBoxMode) return AskColour(state.lineColour, kBlack);
    menu.Offer(u"No border", state.lineColour, kNoColor, state.lineColour == kNoColor);
    menu.Offer(
        u"More colours...", [&] { return AskColour(state.lineColour, kBlack); }, state.lineColour != kNoColor);
    return menu.Show();
}

// Text has no entry for no colour, so the swatch must be a palette index or kCustomColour;
// kNoBorder would read past the palette's ten entries.
bool ChooseTextColour(State& state, int32_t swatch) {
    if (swatch == kCustomColour) return AskColour(state.textColour, kBlack);
    state.textColour = kPanelPalette[swatch].colour;
    return true;
}

bool ChooseFill(Choices& menu, State& state) {
    menu.Offer(u"No fill", state.fillColour, kNoColor, state.fillColour == kNoColor);
    for (const NamedColour& entry : kPanelPalette)
        menu.Offer(entry.inMenu, state.fillColour, entry.colour, state.fillColour == entry.colour);
    menu.Offer(u"Custom...", [&] { return AskColour(state.fillColour, kWhite); });
    if (!menu.Show()) return false;
    // The notice comes only after a choice that leaves a fill in place, so neither a cancelled
    // menu nor "No fill" brings it up.
    if (state.fillColour != kNoColor)
        forms::SayInPassing(u"What the fill covers stays in the file. Edit Text takes words out of it.");
    return true;
}

bool ChooseLineStyle(Choices& menu, State& state) {
    constexpr std::pair<int32_t, const char16_t*> kStyles[] = {{kLineSolid, u"Solid"},
                                                               {kLineDotted, u"Dot"},
                                                               {3, u"Short dash"},
                                                               {kLineDashed, u"Dash"},
                                                               {4, u"Dash-dot"},
                                                               {5, u"Long dash"},
                                                               {6, u"Long dash-dot"},
                                                               {kLineCloudy, u"Cloud (small)"},
                                                               {kLineCloudier, u"Cloud (big)"}};
    // The face is a small drawing of the style, 96 by 20 pixels at 96 dpi and scaled for the
    // screen.
    const SIZE size{Scaled(96), Scaled(20)};
    for (const auto& row : kStyles) {
        const int32_t style = row.first;
        // Cloudy styles are offered for text boxes only; the loop passes over them in the other
        // modes.
        if (IsCloudyLineStyle(style) && !state.textBoxMode) continue;
        // The painting function copies the style and the size, because it can be called after this
        // turn of the loop has ended.
        menu.Offer(row.second, state.lineStyle, style, style == state.lineStyle)
            .Face(size, [=](const Painter& painter) {
                PaintLineStylePreview(painter, {0, 0, size.cx, size.cy}, style, kBlack, Scaled(2));
            });
    }
    return menu.Show();
}

// Shapes get a fixed list up to 12 points. Text boxes get a shorter one and a typed width from
// 0.05 to 12, where 1 is offered if the present width is 0. No width of 0 can be picked here:
// taking the border away is the line colour's business.
bool ChooseLineWidth(Choices& menu, State& state) {
    if (!state.textBoxMode) {
        menu.OfferNumbers(state.lineWidth, {0.5, 1, 1.5, 2, 3, 4, 6, 8, 12}, 2);
        return menu.Show();
    }
    menu.OfferNumbers(state.lineWidth, {0.5, 1, 2, 3, 4, 6, 9}, 2);
    menu.OfferNumber([&] {
        return AskNumber(u"Border width", u"Points (for none, pick No border on the colour wheel):",
                         base::FixedToWide(state.lineWidth > 0 ? state.lineWidth : 1, 2), state.lineWidth, 0.05, 12);
    });
    return menu.Show();
}

// Changes the unit's name only. The number of units per inch stays as it was, so UseControl
// decides whether a scale must be asked for afterwards.
bool ChooseUnit(Choices& menu, State& state) {
    for (const MeasureUnit& unit : MeasureUnits())
        menu.Offer(unit.name, state.unitName, unit.name, state.unitName == unit.name);
    return menu.Show();
}

// The scale is told for a centimetre on the page, or for an inch: how many of these an inch has.
double ToldLengthsPerInch(const State& state) {
    // Told lengths times this give what one inch stands for: 0.5 m for a centimetre is 0.5 * 2.54
    // = 1.27 m for an inch. ScaleText divides by the same number on the way back.
    return IsMetricUnit(state.unitName) ? 2.54 : 1;
}

// "1,000" is a thousand, whichever sign stands there. Of "1,250" nobody can tell.
std::optional<double> ParseScaleNumber(const std::u16string& text) {
    std::u16string digits = base::PlainDigits(text);
    std::erase(digits, u' ');
    std::optional<double> number;
    // The text is read twice, once with each sign as the decimal point. If only one reading works,
    // it is the answer; if both work and differ, the number is refused unless it ends in "000".
    for (const char16_t point : {u'.', u','}) {
        const std::optional<base::DigitsReading> reading = base::ReadDigits(digits, point);
        // The added 0 leaves a digit behind the point when there are no decimals: "50" is parsed
        // as "50.0".
        const std::optional<double> read =
            reading ? base::ParseReal(reading->whole + '.' + reading->decimals + '0') : std::nullopt;
        if (!read) continue;
        const bool isRound = digits.ends_with(u"000");
        if (number && *number != *read && !isRound) return {};
        // For a round number such as "1,000" the readings are 1000 and 1, and the larger one wins.
        number = std::max(number.value_or(0), *read);
    }
    return number;
}

// How many units an inch of the page stands for, where a plan's scale was typed, such as "1:50".
std::optional<double> UnitsAtPlanScale(const std::u16string& text, const std::u16string& unitName) {
    const size_t colon = text.find(u':');
    const auto unit = std::ranges::find(MeasureUnits(), unitName, &MeasureUnit::name);
    if (colon == std::u16string::npos || unit == MeasureUnits().end()) return {};
    const std::optional<double> drawn = ParseScaleNumber(text.substr(0, colon));
    const std::optional<double> real = ParseScaleNumber(text.substr(colon + 1));
    if (!drawn || !real) return {};
    return *real / *drawn * 72 / unit->points;
}

// Asks for the scale and stores it as units per inch. The result is held in a local until the
// dialog is accepted, so giving up leaves the state's scale alone.
bool AskScale(State& state) {
    constexpr double kSmallestRatio = 0.000001, kLargestRatio = 1e9;
    const bool isMetric = IsMetricUnit(state.unitName);
    const std::u16string offered = ScaleText(state);
    std::u16string text = offered;
    double unitsPerInch = state.unitsPerInch;
    Dialog dialog(u"Scale Ratio");
    dialog
        .Text((isMetric ? u"1 cm on the page equals how many " : u"1 inch on the page equals how many ") +
                  state.unitName + u'?',
              text)
        .LabelAbove()
        .Id(kPromptAnswerId);
    dialog.Note(u"You can also enter the scale of the plan, such as 1:50.");
    // Runs on the typed text and works out the result as it checks it. Text that was left as
    // offered keeps the exact number from the state, not the rounded one on show.
    dialog.check = [&] {
        if (text == offered) return true;  // which may be rounded
        const std::optional<double> atScale = UnitsAtPlanScale(text, state.unitName);
        // A plan's scale is tried first and already counts per inch; a plain number is told per
        // centimetre or inch and has to be converted. What cannot be read becomes 0 and falls
        // below the smallest ratio.
        unitsPerInch = atScale ? *atScale : ParseScaleNumber(text).value_or(0) * ToldLengthsPerInch(state);
        // The bounds also stop a plan drawn at 0: "0:50" gives infinity and "0:0" gives no number
        // at all, and neither passes both comparisons.
        return (unitsPerInch >= kSmallestRatio && unitsPerInch <= kLargestRatio) ||
               dialog.Refuse(u"Enter a number above 0, such as 1250 or 1.25, or a scale such as 1:50.");
    };
    if (!dialog.Run()) return false;
    state.unitsPerInch = unitsPerInch;
    return true;
}

bool ChooseMarkSize(Choices& menu, State& state) {
    menu.OfferNumbers(state.markSize, {8, 10, 12, 14, 18, 24, 28, 36, 48, 72}, 0, u" pt");
    menu.OfferNumber([&] {
        return AskNumber(u"Size", u"Points (4 .. 400):", base::FixedToWide(state.markSize, 0), state.markSize, 4, 400);
    });
    return menu.Show();
}

// The fonts are listed and decoded once, at the first call, and kept while the program runs. A
// font that is installed later is not in the list until the next start.
const std::vector<std::u16string>& InstalledFamilies() {
    static const std::vector<std::u16string> families = [] {
        std::vector<std::u16string> result;
        for (const std::string& name : base::ListTextFamilies()) result.push_back(base::DecodeUtf8(name));
        return result;
    }();
    return families;
}

// The empty name stands for the default font. Usual families come first, if installed, and are
// listed again among all the others below the line, so the present font can be ticked in both
// places.
bool ChooseFont(Choices& menu, State& state) {
    menu.Offer(u"Default (Arial / Helvetica)", state.fontName, u"", state.fontName.empty());
    const std::vector<std::u16string>& installed = InstalledFamilies();
    const auto offer = [&](const std::u16string& family) {
        menu.Offer(family, state.fontName, family, state.fontName == family);
    };
    for (const char16_t* usual :
         {u"Arial", u"Helvetica", u"Times New Roman", u"Courier New", u"Verdana", u"Georgia", u"Calibri", u"Carlito",
          u"Liberation Sans", u"Liberation Serif", u"Liberation Mono", u"DejaVu Sans", u"DejaVu Serif"}) {
        if (std::ranges::count(installed, usual)) offer(usual);
    }
    menu.Line();
    for (const std::u16string& family : installed) offer(family);
    return menu.Show();
}

bool ChooseFontSize(Choices& menu, State& state) {
    // Only outside the text style mode can the size be automatic, which is stored as 0; sizes
    // below 1 are shown as such.
    if (!state.showTextStyle) menu.Offer(u"Auto", state.fontSize, 0, state.fontSize < 1);
    // The tick looks at whole points only, so 12.5 ticks 12. The exact size is seen in the
    // question for a typed number.
    for (const int size : {8, 9, 10, 11, 12, 14, 16, 18, 20, 24, 28, 32, 36, 48, 60, 72, 96, 144})
        menu.Offer(base::FixedToWide(size, 0), state.fontSize, size, std::trunc(state.fontSize) == size);
    if (state.showTextStyle) {
        menu.OfferNumber([&] {
            return AskNumber(u"Font size", u"Points:", base::FixedToWide(state.fontSize > 0 ? state.fontSize : 12, 2),
                             state.fontSize, 1, 400);
        });
    }
    return menu.Show();
}

bool ChooseLineSpacing(Choices& menu, State& state) {
    menu.OfferNumbers(state.lineSpacing, {1, 1.15, 1.5, 2, 2.5, 3}, 2);
    menu.OfferNumber([&] {
        return AskNumber(u"Line spacing", u"Multiple of the font size:", base::FixedToWide(state.lineSpacing, 2),
                         state.lineSpacing, 0.1, 9.9);
    });
    return menu.Show();
}

// The angle is either fixed by the button or, for kTypedAngle, asked for. It is typed into a local
// first, so the state gets it only once it has been brought into range.
bool ChooseRotation(State& state, int32_t angle) {
    double degrees = angle;
    if (angle == kTypedAngle && !AskNumber(u"Rotation", u"Degrees anticlockwise (0-359):",
                                           base::FixedToWide(state.rotation, 0), degrees, -360, 360))
        return false;
    // Brings any angle to 0 or more and below 360. The first remainder can be negative, hence the
    // added turn: -90 becomes 270, and 360 becomes 0.
    state.rotation = std::fmod(std::fmod(degrees, 360) + 360, 360);
    return true;
}

// The table's row says which member of the state is meant, through a pointer to it, and also
// brings the question and the bounds. A new property of this kind needs a row, not a function.
bool AskTextProperty(State& state, const TextProperty& property) {
    double& field = state.*property.field;
    return AskNumber(property.name, property.question, base::FixedToWide(field, 2), field, property.least,
                     property.most);
}

// ---- The controls

std::optional<Change> If(bool wasSet, Change change) {
    return wasSet ? std::optional(change) : std::nullopt;
}

// Reports the change even where the field already had this value, so clicking a chosen swatch
// again still counts as a change.
template <class Field>
Change Set(Field& field, std::type_identity_t<Field> value, Change change) {
    field = value;
    return change;
}

Change Toggle(bool& field, Change change) {
    return Set(field, !field, change);
}

std::optional<Change> UseTextControl(Choices& menu, PanelControl control, int32_t value, State& state) {
    using enum PanelControl;
    switch (control) {
        case FontNameButton:
            return If(ChooseFont(menu, state), Change::FontName);
        case FontSizeButton:
            return If(ChooseFontSize(menu, state), Change::FontSize);
        case TextColourSwatch:
            return If(ChooseTextColour(state, value), Change::TextColor);
        case TextColourButton:
            return If(ChooseTextColour(state, kCustomColour), Change::TextColor);
        case FontStyleToggle:
            return value == 0   ? Toggle(state.bold, Change::Bold)
                   : value == 1 ? Toggle(state.italic, Change::Italic)
                                : Toggle(state.outline, Change::Outline);
        case DecorationToggle:
            return value == 0 ? Toggle(state.underline, Change::Underline) : Toggle(state.strikeout, Change::Strikeout);
        case ScriptToggle:
            // A click on the script that is already on turns it off, as 0 is neither raised nor
            // lowered. The list buttons work the same way.
            return Set(state.script, state.script == value ? 0 : value, Change::Script);
        case AlignButton:
            return Set(state.alignment, value, Change::Align);
        case IndentButton:
            // A step of -1 or 1 that would leave the range from 0 to kDeepestIndent is dropped and
            // reports nothing.
            if (state.indent + value < 0 || state.indent + value > kDeepestIndent) return std::nullopt;
            return Set(state.indent, state.indent + value, Change::Indent);
        case ListToggle:
            return Set(state.listType, state.listType == value ? 0 : value, Change::ListType);
        case LineSpacingButton:
            return If(ChooseLineSpacing(menu, state), Change::LineSpacing);
        case RotationButton:
            return If(ChooseRotation(state, value), Change::Rotation);
        case TextPropertyField:
            return If(AskTextProperty(state, kTextProperties[value]), kTextProperties[value].change);
        default:
            return std::nullopt;
    }
}

}  // namespace

// An empty result means that there is nothing to apply. The change names only the kind; the new
// value is in the state, or, for an arrangement, in the hit's value.
std::optional<FormatChange> UseControl(const PanelHit& hit, POINT menuAt, bool isDoubleClick, FormatPanelState& state) {
    using enum PanelControl;
    Choices menu(menuAt, isDoubleClick);
    switch (hit.control) {
        case CloseButton:
            return Change::ClosePanel;
        case LineColourSwatch:
            return If(ChooseLineColour(menu, state, hit.value), Change::StrokeColor);
        case FillColourButton:
            return If(ChooseFill(menu, state), Change::FillColor);
        case LineStyleButton:
            return If(ChooseLineStyle(menu, state), Change::LineStyle);
        case LineWidthButton:
            return If(ChooseLineWidth(menu, state), Change::LineWidth);
        case StartEndingSwatch:
            return Set(state.startEnding, hit.value, Change::StartEnding);
        case EndEndingSwatch:
            return Set(state.endEnding, hit.value, Change::EndEnding);
        case ArrangeButton:
            // No field is set here for an arrangement: the button only reports the change, and
            // only if CanArrange allows it.
            return If(CanArrange(state, hit.value), Change::Arrange);
        case UnitButton: {
            // Must be read before ChooseUnit overwrites the name. Coming from an unknown unit, the
            // old scale tells nothing about the new one, so the scale is asked for and the change
            // is reported as a new ratio.
            const bool isKnown = IsKnownUnit(state.unitName);
            if (!ChooseUnit(menu, state)) return std::nullopt;
            return isKnown ? Change::MeasureUnit : If(AskScale(state), Change::ScaleRatio);
        }
        case ScaleButton:
            return If(AskScale(state), Change::ScaleRatio);
        case MeasureLabelCheck:
            return Toggle(state.showMeasureLabel, Change::ShowMeasureLabel);
        case IconSwatch:
            return Set(state.iconIndex, hit.value, Change::Icon);
        case ThicknessButton:
            // The presets share their field and their change with the line width menu, so both
            // ways of choosing look the same to the caller. The size presets do so with the mark
            // size.
            return Set(state.lineWidth, kThicknessPresets[hit.value], Change::LineWidth);
        case SizePresetButton:
            return Set(state.markSize, kSizePresets[hit.value].points, Change::MarkSize);
        case SizeButton:
            return If(ChooseMarkSize(menu, state), Change::MarkSize);
        default:
            // Section headers and the opacity slider end up here too and find no case there
            // either, so they give nothing.
            return UseTextControl(menu, hit.control, hit.value, state);
    }
}

// AskScale offers this text and compares the answer with it to see whether anything was typed, so
// it must come out the same for the same state.
std::u16string ScaleText(const FormatPanelState& state) {
    // Two decimals would make 0.13 m of 0.125 m, which stand for 1:12.5, and nothing of the 0.0000254 km of an inch.
    const double scale = state.unitsPerInch / ToldLengthsPerInch(state);
    return scale < 100 ? SignificantText(scale, 4) : base::FixedToWide(scale, 2);
}

}  // namespace rireriredor::tools
