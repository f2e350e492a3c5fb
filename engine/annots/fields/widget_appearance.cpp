/*
 * Draws the appearance streams of form widgets and decides when one has to be drawn. WidgetPainter
 * gathers size, colours, border and text style from the widget, writes operators into one content
 * buffer and wraps that as a form. Its frame comes first, because painting it sets how far the
 * border reaches in, and all placing of text depends on that. The Update functions store the
 * result in the document, while GenerateWidgetAppearance and EmptyWidgetAppearance only hand it
 * back. Other functions read existing appearances, to compare their text with the field's value or
 * to find the rows of a list.
 */
#include "engine/annots/fields/widget_appearance.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/annots/annotation_entries.h"
#include "engine/content/reading/characters.h"
#include "engine/content/reading/text_interpreter.h"
#include "engine/content/reading/text_layout.h"
#include "engine/document/new_objects.h"
#include "engine/document/values/pdf_text.h"
#include "engine/document/values/values.h"
#include "engine/generate/templates.h"
#include "platform/base/text_direction.h"

namespace tavro {
namespace {

// Distances in parts of the font size.
constexpr double kLeading = 1.15, kCapHeight = 0.72, kDescent = 0.22, kRowDescent = 0.25;
constexpr double kSmallestSize = 4, kLargestSize = 40, kSizeOfLines = 12;

void WriteCircle(ContentStreamWriter& content, Point centre, double r) {
    // Control points at 0.5523 of the radius make four cubic curves pass for a circle.
    const double k = 0.5523 * r, x = centre.x, y = centre.y;
    content({x + r, y}, "m");
    content({x + r, y + k, x + k, y + r, x, y + r}, "c")({x - k, y + r, x - r, y + k, x - r, y}, "c");
    content({x - r, y - k, x - k, y - r, x, y - r}, "c")({x + k, y - r, x + r, y - k, x + r, y}, "c");
}

// Starts at the top and goes clockwise, with outer and inner points in turn. Two tips with equal
// radii give four points a quarter turn apart, which is a diamond. The path is left open, since
// filling closes it.
void WriteStar(ContentStreamWriter& content, Point centre, int tips, double outer, double inner) {
    for (int i = 0; i < 2 * tips; ++i) {
        const double angle = i * std::numbers::pi / tips, r = i % 2 ? inner : outer;
        content({centre.x + r * std::sin(angle), centre.y + r * std::cos(angle)}, i ? "l" : "m");
    }
}

// The parts are views into the text, which has to outlive them. The step of the loop reads the
// part just added, so it must stay behind the push.
std::vector<std::u16string_view> CharactersOf(std::u16string_view text) {
    std::vector<std::u16string_view> characters;
    for (size_t place = 0; place < text.size(); place += characters.back().size())
        characters.push_back(text.substr(place, EndOfCharacter(text, place) - place));
    return characters;
}

// One asterisk for each character, not for each UTF-16 unit: a surrogate pair must not show as
// two.
std::u16string Masked(std::u16string_view text) {
    return std::u16string(CharactersOf(text).size(), u'*');
}

// The first selected option gives its display text, which may differ from the value stored for it.
// Without a selection, as with text typed into a combo box, the value itself is shown.
std::u16string ShownValue(const FieldView& field, std::span<const TFieldOption> options) {
    const auto selected = std::ranges::find_if(options, &TFieldOption::isSelected);
    return selected != options.end() ? selected->displayText : field.Text("V");
}

// Keeps options that a text field may carry from taking the place of its value.
std::vector<TFieldOption> OptionsOf(const FieldView& field) {
    return field.Type() == kFieldText ? std::vector<TFieldOption>() : field.Options();
}

std::u16string WithoutBlanks(std::u16string text) {
    std::erase_if(text, IsBlank);
    return text;
}

// The rows of a list as another program has drawn them; nothing when fewer than two tell.
std::optional<ListLayout> DrawnListLayout(const FieldView& widget, std::span<const TFieldOption> options) {
    const std::vector<double> box =
        widget.source.Numbers(widget.source.ResolveKey(AsStream(widget.NormalAppearance()), "BBox"));
    if (box.size() != 4) return {};
    struct Line {
        double baseline, size;
        std::u16string text;
    };
    std::vector<Line> lines;
    ObjectCache cache;
    const auto text = TextOfAppearance(widget, cache);
    for (const TextRun& run : text->runs) {
        // A run belongs to the current line while its baseline is within half its size of the
        // line's first run: at size 12, less than or up to 6 units away.
        if (lines.empty() || std::abs(lines.back().baseline - run.Y()) > run.size / 2)
            lines.push_back({run.Y(), run.size, {}});
        lines.back().text += run.text;
    }
    if (lines.size() < 2) return {};
    const Line& first = lines.front();
    // The mean distance of the rows: four lines with baselines from 100 down to 58 give 42 / 3 =
    // 14.
    const double step = (first.baseline - lines.back().baseline) / static_cast<double>(lines.size() - 1);
    // The text of the first line tells how far the list is scrolled. Of options with equal text
    // the first is taken.
    const auto top = std::ranges::find_if(options, [&](const TFieldOption& option) {
        return WithoutBlanks(option.displayText) == WithoutBlanks(first.text);
    });
    // A step that is negative or too small means that the lines do not go down the list one by
    // one, so nothing can be concluded from them.
    if (!(step > first.size / 2) || top == options.end()) return {};
    // A row reaches a quarter of the font size below its baseline. With baseline 100, step 14 and
    // size 12 the first row ends at 100 + 14 - 3 = 111; in a box with its top at 115 the inset is
    // 4.
    const double upperEdge = first.baseline + step - kRowDescent * first.size;
    return ListLayout{step, std::max(box[1], box[3]) - upperEdge, static_cast<size_t>(top - options.begin())};
}

// Whether the text of a widget's appearance is the field's value, wherever the lines break.
bool ShowsValue(const FieldView& widget, ObjectCache& cache) {
    return WithoutBlanks(ShownText(widget, cache)) == WithoutBlanks(ValueToShow(widget));
}

// Comes out empty when the normal appearance has no entry for the state.
IPtr<IPdfObj> FormOfState(const FieldView& widget, const std::string& state) {
    return widget.source.ResolveKey(AsDict(widget.NormalAppearance()), state.c_str());
}

// Whether the mark of a button's state is set in a font that the appearance does not have. Some producers write "/ 12
// Tf" and count on /NeedAppearances; without that flag, readers show a letter or nothing.
bool LacksFontOfMark(const FieldView& widget) {
    const ObjectSource& source = widget.source;
    const IPtr<IPdfStreamObj> form = AsStream(FormOfState(widget, widget.OnState()));
    if (!form) return false;
    // The stream is read as if it were a default appearance, just to learn which font it sets. A
    // mark drawn with paths sets none and so lacks none.
    const DefaultAppearance style = ParseDefaultAppearance(source.GetDecodedStream(form));
    const IPtr<IPdfDict> fonts = source.ResolveKeyDict(source.ResolveKeyDict(form, "Resources"), "Font");
    return style.hasFont && !source.ResolveKeyDict(fonts, style.font.c_str());
}

// Whether a button's frame is not to be seen while it is off. TeX gives a box appearances for "on" alone, or empty
// ones, and counts on /NeedAppearances for the rest.
bool LacksFrame(const FieldView& widget) {
    const ObjectSource& source = widget.source;
    const IPtr<IPdfObj> states = widget.NormalAppearance();
    const IPtr<IPdfArray> colour = AsArray(source.ResolveKey(source.ResolveKeyDict(widget.dict, "MK"), "BC"));
    // The states are used as a dictionary without a test for null. LacksAppearance asks this last,
    // after it has made sure that there is a normal appearance. An empty colour array means no
    // border, hence no frame to miss.
    return colour && colour->Size() > 0 && !AsStream(states) && !AsDict(states)->Has(kOffState);
}

// Draws one appearance stream, upright in a box at the origin; its matrix does the turning.
class WidgetPainter {
  public:
    WidgetPainter(const FieldView& widget, const FormDefaults& defaults, const TextFonts& fonts)
        : widget_(widget),
          fonts_(fonts),
          look_(widget.source.ResolveKeyDict(widget.dict, "MK")),
          style_(DefaultAppearanceOf(widget, defaults)),
          alignment_(AlignmentOf(widget, defaults)),
          border_(ReadAnnotBorder(widget.source, widget.dict)) {
        const Rect rect = AnnotRect(widget.source, widget.dict).value_or(Rect{});
        const Rect box = Rounded({0, 0, rect.Width(), rect.Height()});
        // A widget without extent still gets a box of one unit, so that no scale or cell width is
        // computed from nothing.
        width_ = box.x1 > 0 ? box.x1 : 1;
        height_ = box.y1 > 0 ? box.y1 : 1;
        // A widget of 20 by 100 turned by 90 degrees is painted as 100 by 20, and the matrix set
        // in Form() turns it back into its place.
        if (widget.Rotation() % 180) std::swap(width_, height_);
    }

    // Without a given text the field's value is shown; an empty text that is given shows none. A
    // list box with options ignores the text and paints its rows in either case.
    void PaintValue(const std::optional<std::u16string>& shown) {
        const TFieldType type = widget_.Type();
        if (type == kFieldSignature) return PaintSignaturePlaceholder();
        PaintFrame();
        if (type == kFieldPushButton) return PaintButtonFace();
        const std::vector<TFieldOption> options = OptionsOf(widget_);
        std::u16string text = shown ? *shown : ShownValue(widget_, options);
        // These flags have their meaning in text fields alone, so other types count as having
        // none.
        const int32_t flags = type == kFieldText ? widget_.Flags() : 0;
        if (flags & kFieldFlagPassword) text = Masked(text);
        if (HasCells()) PaintCellDividers();

        content_("Tx", "BMC")({}, "q");
        // Clips to the inside of the border, so that text too long or a row shown in part does not
        // run over it. The clip lasts until the Q below, which must come before the end of the
        // marked content.
        content_({edge_, edge_, width_ - 2 * edge_, height_ - 2 * edge_}, "re")({}, "W n");
        if (type == kFieldListBox && !options.empty()) {
            PaintList(options);
        } else if (!text.empty()) {
            content_.text += style_.FillColor();
            AppearanceText font = FontFor(text);
            if (flags & kFieldFlagMultiline) {
                // Multiline goes first, then cells. Text with more characters than the field has
                // cells is painted as a plain line.
                PaintLines(font, text);
            } else if (FitsCells(text)) {
                PaintCells(font, text);
            } else {
                PaintLine(font, text, alignment_);
            }
            resources_ = font.Resources();
        }
        content_({}, "Q")({}, "EMC");
    }

    // The marks are named by their characters in ZapfDingbats, and drawn without that font.
    void PaintState(bool on) {
        const std::string given = GetStringBytes(widget_.source.ResolveKey(look_, "CA"));
        const bool isRadio = widget_.Type() == kFieldRadioButton;
        // The last byte of the caption names the mark. Without a caption, radio buttons get the
        // disc and check boxes the tick; a character not listed below also ends as a tick.
        const char mark = !given.empty() ? given.back() : isRadio ? 'l' : '4';
        const Point centre{width_ / 2, height_ / 2};
        const double side = std::min(width_, height_), r = 0.28 * side;
        // Only a radio button with the disc has a round frame; with another mark it keeps the
        // rectangle.
        PaintFrame(isRadio && mark == 'l');
        if (!on) return;
        content_.text += style_.FillColor() + style_.StrokeColor();
        content_({std::max(0.12 * side, 0.4)}, "w")({1}, "J")({1}, "j");
        // Places points in units of r around the centre, so the marks grow with the box: a side of
        // 20 makes r 5.6.
        const auto to = [&](double x, double y, const char* op) { content_({centre.x + x * r, centre.y + y * r}, op); };
        switch (mark) {
            case 'l':
                WriteCircle(content_, centre, r);
                break;
            case 'n':
                content_({centre.x - r, centre.y - r, 2 * r, 2 * r}, "re");
                break;
            case 'u':
                WriteStar(content_, centre, 2, 1.25 * r, 1.25 * r);
                break;
            case 'H':
                WriteStar(content_, centre, 5, 1.3 * r, 0.5 * r);
                break;
            case '8':
                to(-1, -1, "m"), to(1, 1, "l"), to(-1, 1, "m"), to(1, -1, "l");
                // Cross and tick are open lines and have to be stroked; they return before the
                // fill that the other marks share.
                content_({}, "S");
                return;
            default:
                to(-1, 0.05, "m"), to(-0.3, -0.8, "l"), to(1, 0.85, "l");
                content_({}, "S");
                return;
        }
        content_({}, "f");
    }

    // Besides drawing, this sets edge_, which stays 0 without a visible border. FitsWidget and
    // ListLayoutOf call it for that alone, and whatever measures room must run after it.
    void PaintFrame(bool isRound = false) {
        const std::string ground = Color("BG", false), border = Color("BC", true);
        const auto outline = [&](double inset) {
            if (isRound) return WriteCircle(content_, {width_ / 2, height_ / 2}, std::min(width_, height_) / 2 - inset);
            content_({inset, inset, width_ - 2 * inset, height_ - 2 * inset}, "re");
        };
        if (!ground.empty()) {
            content_.text += ground;
            outline(0);
            content_({}, "f");
        }
        if (border.empty() || border_.width <= 0) return;
        edge_ = border_.width;
        content_.text += "q\n" + border;
        content_({edge_}, "w");
        if (!border_.dashes.empty()) {
            // The writer puts operands before their operator, so the opening bracket of the dash
            // array is added by hand.
            content_.text += '[';
            content_(border_.dashes, "] 0 d");
        }
        if (border_.style == kBorderUnderline) {
            content_({0, edge_ / 2}, "m")({width_, edge_ / 2}, "l");
        } else {
            // A stroke reaches half its width to either side. Drawn half a width inside, a border
            // of 2 covers exactly the outer 2 units of the box.
            outline(edge_ / 2);
        }
        content_({}, "S")({}, "Q");
        // Comes after the Q, so the dashes and colour of the border do not carry over. The bevel
        // lies inside the border and doubles edge_.
        if (!isRound && border_.style == kBorderBeveled) PaintBevel(1, 0.55686);
        if (!isRound && border_.style == kBorderInset) PaintBevel(0.5, 0.75);
    }

    // The list is scrolled as far as it takes to see the first of what is chosen.
    ListLayout LayOutList(const std::vector<TFieldOption>& options) const {
        // Needs at least one option: with none, the upper limits of the clamps below would be
        // smaller than the lower ones. Both callers check for that.
        const double step = kLeading * ListTextSize(), count = static_cast<double>(options.size());
        const auto rows = static_cast<size_t>(std::clamp((height_ - Inset() - edge_) / step, 1.0, count));
        auto top = static_cast<size_t>(std::clamp(GetRealOr(widget_.Inherited("TI"), 0), 0.0, count - 1));
        const auto chosen =
            static_cast<size_t>(std::ranges::find_if(options, &TFieldOption::isSelected) - options.begin());
        // With 4 rows and option 6 chosen, top may be from 3 to 6, so a list that starts at 0
        // moves to 3. With option 2 chosen the lower limit is 3 - 3 = 0; the inner minimum keeps
        // the unsigned subtraction from going below zero.
        if (chosen < options.size()) top = std::clamp(top, chosen + 1 - std::min(rows, chosen + 1), chosen);
        return {step, Inset(), top};
    }

    // What fits between the edges fits, even where that takes the margins. The tails of the last line may touch them.
    bool Fits(const std::u16string& text) const {
        if (FitsCells(text)) return true;
        // Text of automatic size shrinks when painted, so it fits if it does at the smallest size.
        const double size = style_.size > 0 ? style_.size : kSmallestSize;
        AppearanceText font = FontFor(text);
        if (!(widget_.Flags() & kFieldFlagMultiline)) return font.Width(text, size) <= RoomWithMargins();
        // Kept as a fraction to let descenders use the margin. At size 12, a height of 43 with
        // insets of 2 gives 39 / 13.8 + 0.22 = 3.05, so three lines fit; a height of 40 gives 2.83
        // and room for two.
        const double lines = std::max((height_ - 2 * Inset()) / (kLeading * size), 1.0) + kDescent;
        const auto whole = static_cast<size_t>(lines);
        // Wrapping stops one line past what fits, which is enough to know that the text is too
        // long.
        const size_t needed = font.Wrap(text, size, RoomOfLines(whole), whole + 1).size();
        // A line break at the end opens one more line, empty but needed.
        return static_cast<double>(needed + text.ends_with(u'\n')) <= lines;
    }

    IPtr<IPdfStreamObj> Form() const {
        // What is made anew for each drawing is not worth compressing.
        const int32_t compression = fonts_.doc ? 1 : 0;
        const IPtr<IPdfStreamObj> form =
            NewFormXObject(content_.text, {0, 0, width_, height_}, resources_, compression);
        const Matrix turn = Rotation(widget_.Rotation());
        // No shift is needed for the turned box: a viewer fits the transformed BBox of an
        // appearance into the annotation's rectangle.
        if (widget_.Rotation()) form->Set("Matrix", MakeRealArray({turn.a, turn.b, turn.c, turn.d, 0, 0}));
        return form;
    }

  private:
    // A positive maximum length is part of the condition, so the functions that divide by the
    // number of cells never meet zero.
    bool HasCells() const {
        return widget_.Type() == kFieldText && widget_.Flags() & kFieldFlagComb &&
               !(widget_.Flags() & kFieldFlagMultiline) && widget_.MaxLength() > 0;
    }
    bool FitsCells(std::u16string_view text) const {
        return HasCells() && CharactersOf(text).size() <= static_cast<size_t>(widget_.MaxLength());
    }
    AppearanceText FontFor(std::u16string_view text) const {
        return {fonts_, style_.font, text, AsDict(widget_.Inherited("DR"))};
    }
    // An empty result stands for no colour; PaintFrame relies on this to leave out the background
    // or the border.
    std::string Color(const char* key, bool stroking) const {
        return ColorOperation(widget_.source.Numbers(widget_.source.ResolveKey(look_, key)), stroking);
    }
    // Text keeps its distance from the border whether that is drawn or not.
    double Inset() const { return std::max(border_.width, edge_) + 1; }
    // One unit on each side beyond the inset. A width of 100 with a border of 1 has Inset 2, Room
    // 94 and RoomWithMargins 98.
    double Room() const { return std::max(width_ - 2 * Inset() - 2, 1.0); }
    double RoomWithMargins() const { return std::max(width_ - 2 * edge_, Room()); }
    // Nobody sees what goes over into a second line where there is room for one.
    double RoomOfLines(size_t lines) const { return lines == 1 && style_.size > 0 ? RoomWithMargins() : Room(); }

    // Two L-shaped areas between edge_ and twice that: the upper left in one grey, the lower right
    // in the other. Afterwards edge_ includes them, so text stays clear of the bevel.
    void PaintBevel(double upperGrey, double lowerGrey) {
        const double a = edge_, b = 2 * edge_, w = width_, h = height_;
        content_({upperGrey}, "g")({a, a}, "m")({a, h - a}, "l")({w - a, h - a}, "l");
        content_({w - b, h - b}, "l")({b, h - b}, "l")({b, b}, "l")({}, "f");
        content_({lowerGrey}, "g")({w - a, h - a}, "m")({w - a, a}, "l")({a, a}, "l");
        content_({b, b}, "l")({w - b, b}, "l")({w - b, h - b}, "l")({}, "f");
        edge_ = b;
    }

    // A height of 20 gives 0.72 * 16 = 11.52. Never below kSmallestSize, which lets the result
    // serve as the upper limit of other clamps.
    double SizeOfOneLine() const { return std::clamp(kCapHeight * (height_ - 4), kSmallestSize, kLargestSize); }
    // Capitals stand in the middle, as far as that leaves room for descenders.
    double Baseline(double size) const {
        const double spare = height_ - kCapHeight * size;
        // At size 12 and a border of 1, a height of 20 leaves 11.36 beside the capitals and puts
        // the baseline at half, 5.68. A height of 12 leaves 3.36; half of it would cut off
        // descenders, so the baseline rises to 2.36, where the capitals just touch the upper
        // border.
        return std::max(spare / 2, std::min(edge_ + kDescent * size, spare - edge_));
    }
    // Text that needs the margins stands in the middle.
    double AlignedTextX(double textWidth, int32_t alignment) const {
        if (textWidth > Room() && textWidth <= RoomWithMargins()) return (width_ - textWidth) / 2;
        // Alignment 0, 1 or 2 puts none, half or all of the spare room at the left. In a width of
        // 100 with a border of 1, centred text of width 40 starts at 3 + 54 / 2 = 30.
        return Inset() + 1 + std::max(Room() - textWidth, 0.0) * alignment / 2;
    }

    double ListTextSize() const { return style_.size > 0 ? style_.size : std::min(kSizeOfLines, SizeOfOneLine()); }

    void PaintLine(AppearanceText& font, std::u16string_view text, int32_t alignment) {
        const double width = font.Width(text, 1);
        // Width grows in proportion to size, so the width at size 1 gives the size that fills the
        // room: 94 / 12.5 = 7.52. The minimum of 0.1 avoids a division by zero.
        const double fitting = std::clamp(Room() / std::max(width, 0.1), kSmallestSize, SizeOfOneLine());
        const double size = style_.size > 0 ? style_.size : fitting;
        font.Show(content_, text, size, AlignedTextX(width * size, alignment), Baseline(size));
    }

    void PaintLines(AppearanceText& font, std::u16string_view text) {
        // Bounds the count before it becomes an integer, since a tiny font size would otherwise
        // make it enormous.
        constexpr double kMostLines = 10'000;
        const auto linesThatFit = [&](double size) {
            return static_cast<size_t>(std::clamp((height_ - 2 * Inset()) / (kLeading * size), 1.0, kMostLines));
        };
        double size = style_.size > 0 ? style_.size : std::min(kSizeOfLines, SizeOfOneLine());
        // One line more than fits is shown in part, which tells that the text goes on.
        std::vector<TextLine> lines = font.Wrap(text, size, RoomOfLines(linesThatFit(size)), linesThatFit(size) + 1);
        // Only automatic size shrinks, by half a unit at a time, and the text is wrapped anew for
        // each. The extra line asked of Wrap is what shows that it does not fit yet.
        while (style_.size == 0 && size > kSmallestSize && lines.size() > linesThatFit(size)) {
            size = std::max(size - 0.5, kSmallestSize);
            lines = font.Wrap(text, size, Room(), linesThatFit(size) + 1);
        }
        // The first line hangs from the upper inset. In a box too low for that it stands where a
        // single line would.
        double y = std::max(height_ - Inset() - size, Baseline(size));
        for (const TextLine& line : lines) {
            font.Show(content_, line.text, size, AlignedTextX(font.Width(line.text, size), alignment_), y, 0,
                      line.levels);
            y -= kLeading * size;
        }
    }

    void PaintCellDividers() {
        const int32_t cells = widget_.MaxLength();
        // Dividers belong to a border that was drawn. They are left out where they would crowd the
        // cells, or where a huge maximum length would fill the stream with lines.
        if (edge_ == 0 || width_ / cells < 2 * border_.width || cells > 1000) return;
        // The colour set in PaintFrame ended with its Q and has to be set again.
        content_.text += Color("BC", true);
        content_({border_.width}, "w");
        // Only the inner borders: 4 cells in a width of 100 have lines at 25, 50 and 75.
        for (int32_t i = 1; i < cells; ++i) content_({width_ * i / cells, 0}, "m")({width_ * i / cells, height_}, "l");
        content_({}, "S");
    }

    void PaintCells(AppearanceText& font, std::u16string_view text) {
        const auto cells = static_cast<size_t>(widget_.MaxLength());
        size_t count = 0, end = 0;
        for (; end < text.size() && count < cells; ++count) end = EndOfCharacter(text, end);
        const double cell = width_ / static_cast<double>(cells);
        const double size = style_.size > 0 ? style_.size : std::clamp(cell, kSmallestSize, SizeOfOneLine());
        // Text aligned to the centre or the right skips whole cells: 4 characters in 10 cells
        // start at cell 3 or 6. An odd cell left over goes to the right.
        const size_t first = (cells - count) * static_cast<size_t>(alignment_) / 2;
        size_t done = 0;
        for (const base::DirectedRun& run : base::RunsFromLeft(base::DirectionLevels(text.substr(0, end)))) {
            size_t inRun = 0, index = 0;
            // The run's characters are counted beforehand, because a run from right to left is
            // filled from its far end.
            for (size_t at = run.start; at < run.end; ++inRun) at = EndOfCharacter(text, at);
            for (size_t at = run.start; at < run.end; ++index) {
                const std::u16string_view character = text.substr(at, EndOfCharacter(text, at) - at);
                // In a run of three from right to left, index 0 goes to the third cell and index 2
                // to the first. The cells of the runs further left are in done.
                const size_t place = first + done + (run.RightToLeft() ? inRun - 1 - index : index);
                const double left = cell * static_cast<double>(place) + (cell - font.Width(character, size)) / 2;
                // Each character is shown alone, so it is given the direction level of its run,
                // once for each UTF-16 unit.
                font.Show(content_, character, size, left, Baseline(size), 0,
                          std::vector<uint8_t>(character.size(), run.level));
                at += character.size();
            }
            done += inRun;
        }
    }

    void PaintList(const std::vector<TFieldOption>& options) {
        const double size = ListTextSize();
        const auto [step, inset, top] = LayOutList(options);
        // One row more than fits, which the clip cuts off at the lower border.
        const auto rows = static_cast<size_t>(std::max((height_ - inset) / step, 1.0)) + 1;
        const auto shown = std::span(options).subspan(top, std::min(rows, options.size() - top));

        // The font is chosen for the rows on view, not for the whole list.
        std::u16string all;
        for (const TFieldOption& option : shown) all += option.displayText;
        AppearanceText font = FontFor(all);
        double y = height_ - Inset() - size;
        for (const TFieldOption& option : shown) {
            if (option.isSelected) {
                // Painted before the text, which would otherwise be covered.
                content_({0.6, 0.75, 0.85}, "rg")({Inset(), y - kRowDescent * size, width_ - 2 * Inset(), step}, "re")(
                    {}, "f");
            }
            // Set for each row, as the bar of a selected one changes the fill colour.
            content_.text += style_.FillColor();
            font.Show(content_, option.displayText, size,
                      AlignedTextX(std::min(font.Width(option.displayText, size), Room()), alignment_), y);
            y -= step;
        }
        resources_ = font.Resources();
    }

    void PaintButtonFace() {
        const IPtr<IPdfStreamObj> icon = AsStream(widget_.source.ResolveKey(look_, "I"));
        const std::vector<double> box = widget_.source.Numbers(widget_.source.ResolveKey(icon, "BBox"));
        // An icon without a box of positive width and height is not drawn; the scale below divides
        // by both.
        const bool hasIcon = box.size() == 4 && box[2] > box[0] && box[3] > box[1];
        if (hasIcon) {
            const double sx = (width_ - 2 * edge_) / (box[2] - box[0]), sy = (height_ - 2 * edge_) / (box[3] - box[1]);
            // Maps the icon's box to the inside of the border, each axis by itself. For a box from
            // 10 to 30 in a width of 102 with a border of 1, sx is 5 and the shift 1 - 50 = -49,
            // so 10 lands on 1 and 30 on 101.
            content_({}, "q")({sx, 0, 0, sy, edge_ - sx * box[0], edge_ - sy * box[1]}, "cm")("Icon", "Do")({}, "Q");
        }
        const std::u16string caption = PdfTextToWide(GetStringBytes(widget_.source.ResolveKey(look_, "CA")));
        const bool isIconOnly = hasIcon && widget_.source.IntKey(look_, "TP", 0) == 1;
        if (!caption.empty() && !isIconOnly) {
            AppearanceText font = FontFor(caption);
            content_.text += style_.FillColor();
            // Captions are centred, whatever alignment the field has.
            PaintLine(font, caption, 1);
            resources_ = font.Resources();
        }
        if (!hasIcon) return;
        const IPtr<IPdfDict> objects = NewPdfDict();
        objects->Set("Icon", look_->Get("I"));
        // Must come after the caption, whose font replaces the whole resource dictionary.
        resources_->Set("XObject", objects);
    }

    void PaintSignaturePlaceholder() {
        constexpr std::u16string_view kWord = u"Signature";
        const double size = std::clamp(0.4 * height_, 4.0, 12.0);
        AppearanceText font = FontFor(kWord);
        // The rectangle is set in by half the line width, so that the line lies within the box.
        // This takes the place of the widget's own frame.
        content_({0.6}, "G")({1}, "w")({0.5, 0.5, width_ - 1, height_ - 1}, "re")({}, "S")({0.3}, "g");
        font.Show(content_, kWord, size, 3, (height_ - size) / 2);
        resources_ = font.Resources();
    }

    // A reference: the view has to live as long as the painter.
    const FieldView& widget_;
    const TextFonts fonts_;
    const IPtr<IPdfDict> look_;
    const DefaultAppearance style_;
    const int32_t alignment_;
    const AnnotBorder border_;
    double width_, height_;
    double edge_ = 0;  // how far the border that has been drawn reaches in
    ContentStreamWriter content_;
    IPtr<IPdfDict> resources_ = NewPdfDict();
};

IPtr<IPdfObj> Keep(TTavroPdfDoc& doc, const WidgetPainter& painter) {
    return AddIndirectObject(doc, painter.Form());
}

// Replaces the whole /AP, so appearances for a pressed button or a pointer above it go too,
// instead of showing an outdated state.
void SetNormalAppearance(const IPtr<IPdfDict>& widget, const IPtr<IPdfObj>& normal) {
    const IPtr<IPdfDict> appearances = NewPdfDict();
    appearances->Set("N", normal);
    widget->Set("AP", appearances);
}

}  // namespace

FormDefaults ReadFormDefaults(const ObjectSource& source, const IPtr<IPdfDict>& acroForm) {
    return {GetStringBytes(source.ResolveKey(acroForm, "DA")), source.IntKey(acroForm, "Q", 0),
            GetBoolOr(source.ResolveKey(acroForm, "NeedAppearances"), false),
            source.ResolveKeyDict(source.ResolveKeyDict(acroForm, "DR"), "Font")};
}

DefaultAppearance DefaultAppearanceOf(const FieldView& widget, const FormDefaults& defaults) {
    const std::string own = GetStringBytes(widget.Inherited("DA"));
    const DefaultAppearance style = ParseDefaultAppearance(own);
    // The widget's own operators stand last and so override the form's. If the form says "/Helv 10
    // Tf 1 0 0 rg" and the widget "0 g", the font comes from the form and the text is black.
    return style.hasFont ? style : ParseDefaultAppearance(defaults.appearance + " " + own);
}

int32_t AlignmentOf(const FieldView& widget, const FormDefaults& defaults) {
    // Clamped before it is narrowed, so a huge number cannot wrap. Code that multiplies by the
    // alignment counts on 0 to 2, and PaintCells does so unsigned.
    return static_cast<int32_t>(std::clamp<int64_t>(GetIntOr(widget.Inherited("Q"), defaults.alignment), 0, 2));
}

// A given text, such as a formatted value, is shown in place of the field's value, which stays as
// it is.
void UpdateWidgetAppearance(TTavroPdfDoc& doc, const IPtr<IPdfDict>& widget,
                            const std::optional<std::u16string>& text) {
    const FieldView view(ObjectSource(&doc.objects), widget);
    WidgetPainter painter(view, doc.forms->defaults, doc);
    painter.PaintValue(text);
    SetNormalAppearance(widget, Keep(doc, painter));
}

// Makes one stream for each of the two states. /AS is not touched, so which of them is seen
// remains the caller's business.
void UpdateStateAppearances(TTavroPdfDoc& doc, const IPtr<IPdfDict>& widget, const std::string& onState) {
    const FieldView view(ObjectSource(&doc.objects), widget);
    const IPtr<IPdfDict> states = NewPdfDict();
    for (const bool on : {false, true}) {
        WidgetPainter painter(view, doc.forms->defaults, doc);
        painter.PaintState(on);
        states->Set(on ? onState : kOffState, Keep(doc, painter));
    }
    SetNormalAppearance(widget, states);
}

IPtr<IPdfStreamObj> EmptyWidgetAppearance(const FieldView& widget, const FormDefaults& defaults) {
    WidgetPainter painter(widget, defaults, TextFonts(widget.source));
    // An empty text, not a missing one, which would bring in the field's value.
    painter.PaintValue(u"");
    return painter.Form();
}

bool FitsWidget(const FieldView& widget, const FormDefaults& defaults, const std::u16string& text) {
    WidgetPainter painter(widget, defaults, TextFonts(widget.source, defaults.fonts));
    // Painted only to learn how far the border reaches in; the content is dropped.
    painter.PaintFrame();
    return text.empty() || painter.Fits(text);
}

ListLayout ListLayoutOf(const FieldView& widget, const FormDefaults& defaults) {
    const std::vector<TFieldOption> options = widget.Options();
    if (options.empty()) return {};
    // Rows as they are drawn come first, so that they match what is seen. Otherwise the layout is
    // the one PaintList would use.
    if (const std::optional<ListLayout> drawn = DrawnListLayout(widget, options)) return *drawn;
    WidgetPainter painter(widget, defaults, TextFonts(widget.source));
    painter.PaintFrame();
    return painter.LayOutList(options);
}

// Runs the appearance as a form on an empty page, so all text found is its own. The page reaches a
// million units each way, to hold appearances wherever their box lies.
std::shared_ptr<const PageText> TextOfAppearance(const FieldView& widget, ObjectCache& cache) {
    constexpr Rect kEverything{-1e6, -1e6, 1e6, 1e6};
    PageContent blank;
    blank.source = widget.source;
    blank.geometry = PageGeometry(kEverything, {}, 0);
    const ExtraForm form{widget.source, AsStream(widget.NormalAppearance()), {}, {}};
    return CollectTextRuns(blank, ParseContentOps(""), cache, {.above = {&form, 1}});
}

std::u16string ShownText(const FieldView& widget, ObjectCache& cache) {
    const auto text = TextOfAppearance(widget, cache);
    return JoinTextRuns(*text, ReadableRuns(*text)).text;
}

std::u16string ValueToShow(const FieldView& widget) {
    return ShownValue(widget, OptionsOf(widget));
}

// A viewer scales the BBox into the annotation's rectangle, so a stream without four numbers there
// has no place.
bool CanBePlaced(const ObjectSource& source, const IPtr<IPdfObj>& appearance) {
    const IPtr<IPdfStreamObj> form = AsStream(appearance);
    return form && source.Numbers(source.ResolveKey(form, "BBox")).size() == 4;
}

// The tests go from cheap to costly. Unless the form asks for new appearances, only a missing one
// counts; what is there is left alone, even if it does not show the value.
bool LacksAppearance(const FieldView& widget, bool formAsks, ObjectCache* cache) {
    const TFieldType type = widget.Type();
    if (type == kFieldSignature || type == kFieldOther) return false;
    if (!widget.NormalAppearance()) return true;
    if (!formAsks) return false;
    if (widget.HasStates()) {
        // The entry for the checked state has to be there even while the button is off, since it
        // is needed once it is checked.
        const bool hasMark = CanBePlaced(widget.source, FormOfState(widget, widget.OnState()));
        return !hasMark || LacksFontOfMark(widget) || LacksFrame(widget);
    }
    if (!CanBePlaced(widget.source, widget.NormalAppearance())) return true;
    const bool hasText = widget.AppearanceHasText();
    if (type == kFieldPushButton)
        return !hasText && widget.source.ResolveKey(widget.source.ResolveKeyDict(widget.dict, "MK"), "CA");
    if (type == kFieldListBox) return true;  // its text does not tell what is selected
    // An appearance without text is right for an empty value.
    if (!hasText) return !ValueToShow(widget).empty();
    // A formatted value cannot be made again.
    if (widget.source.ResolveKey(AsDict(widget.Inherited("AA")), "F")) return false;
    ObjectCache own;
    // The caller's cache is used when there is one; otherwise one that lasts for this comparison.
    return !ShowsValue(widget, cache ? *cache : own);
}

IPtr<IPdfStreamObj> GenerateWidgetAppearance(const TextFonts& fonts, const IPtr<IPdfDict>& widget,
                                             const FormDefaults& defaults) {
    const FieldView view(fonts.source, widget);
    // Returns null where the existing appearance will do. What is made here is not put into the
    // document or the widget.
    if (!LacksAppearance(view, defaults.needAppearances, fonts.cache)) {
        // Without /AS, the value says whether the box is checked.
        const bool isChecked = defaults.needAppearances && view.HasStates() && !widget->Has("AS") && view.IsOn();
        // The existing stream for the checked state is handed out, as nothing in the widget
        // selects it.
        return isChecked ? AsStream(view.source.ResolveKey(AsDict(view.NormalAppearance()), view.OnState().c_str()))
                         : nullptr;
    }
    WidgetPainter painter(view, defaults, fonts);
    if (view.HasStates()) {
        painter.PaintState(view.IsOn());
    } else {
        // Without a text, PaintValue takes the field's value.
        painter.PaintValue({});
    }
    return painter.Form();
}

}  // namespace tavro
