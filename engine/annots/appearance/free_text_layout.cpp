/*
 * Breaks a text into lines, places them in a box and writes the operators that show them. The
 * constructor gives each part its font and measures the room for list markers; Layout turns broken
 * lines into positions, and Show picks a scale, lays the text out again and writes it stretch by
 * stretch. Widths come from StretchesOf both when lines are broken and when they are shown, so the
 * two agree. Line views must point into text_, because a line's place in the text is found by
 * subtracting pointers.
 */
#include "engine/annots/appearance/free_text_layout.h"

#include <algorithm>
#include <utility>

#include "engine/annots/annotation_entries.h"
#include "engine/api/annotation_figures.h"
#include "engine/document/values/values.h"
#include "platform/base/text.h"
#include "platform/base/text_direction.h"

namespace tavro {
namespace {

// The padding and the indent step are lengths; the others are parts of a font size. At size 10 the
// first baseline lies 8 below the line's top, and a superscript is drawn at 6.6.
constexpr double kLeastPadding = 2, kIndentStep = 18, kAscent = 0.8, kScriptScale = 0.66, kMarkerWidth = 0.9;

// The font has to know the markers too.
std::u16string AllCharacters(std::u16string_view text, const TFreeTextStyle& style) {
    return std::u16string(text) + (style.list == kListBullets   ? u"\u2022"
                                   : style.list == kListNumbers ? u"0123456789."
                                                                : u"");
}

// Direction marks and the second halves of surrogate pairs are no glyphs.
double GlyphCount(std::u16string_view line) {
    // A letter, a surrogate pair and a direction mark are four units but two glyphs, so letter
    // spacing is counted twice.
    return static_cast<double>(std::ranges::count_if(
        line, [](char16_t c) { return c != u'\u200E' && c != u'\u200F' && (c & 0xFC00) != 0xDC00; }));
}

double BlankCount(std::u16string_view line) {
    return static_cast<double>(std::ranges::count(line, u' '));
}

}  // namespace

FreeTextSetter::FreeTextSetter(const TextFonts& fonts, std::u16string_view text, const TFreeTextStyle& style,
                               const std::vector<FreeTextPart>& parts)
    : text_(text),
      style_(style),
      scale_(style.horizontalScale > 0 ? style.horizontalScale / 100 : 1),
      lineHeight_(LineHeightOf(text)) {
    // The parts have to come in ascending order of their ends, since StretchesOf searches them by
    // halves. A part keeps both sizes: the reduced one for drawing and the one in its style for
    // line heights.
    const auto add = [&](size_t end, const TFreeTextStyle& look) {
        const double size = look.size * (look.script == kScriptNone ? 1 : kScriptScale);
        parts_.push_back({end, look, size, &FontOf(fonts, look)});
    };
    // The style's own font has to be the first in fonts_, even when no part uses it, because
    // MissingLetters and Show ask the front one.
    FontOf(fonts, style);
    for (const FreeTextPart& part : parts) add(part.end, part.style);
    if (parts.empty()) add(text.size(), style);
    if (style.list == kListNone) return;
    constexpr double kMarkerGap = 0.3;
    // With endless room and no widths only paragraph ends break lines, so this counts paragraphs.
    // The added full stop makes an empty last paragraph count too, as Layout gives it a line and a
    // number.
    const size_t paragraphs =
        BreakIntoLines(std::u16string(text) + u'.', INFINITY, [](std::u16string_view) { return 0.0; }).size();
    const std::u16string widest = style.list == kListNumbers ? base::DecodeUtf8(std::to_string(paragraphs) + ".") : u"";
    const Part& first = parts_.front();
    // At size 10 a marker gets at least 9; if "12." is 14 wide, it gets 14 + 3 = 17. All
    // paragraphs share this room, so their texts begin at one edge.
    markerRoom_ = std::max(kMarkerWidth * first.size, Width(widest, first) + kMarkerGap * first.size);
}

AppearanceText& FreeTextSetter::FontOf(const TextFonts& fonts, const TFreeTextStyle& style) {
    // Size, colour and script do not matter here: parts that differ only in those share a font.
    // The pointers stay valid as fonts are added, because a deque does not move its elements when
    // it grows at the end.
    const auto known = std::ranges::find_if(fontOfStyle_, [&](const auto& each) {
        return each.first.font == style.font && each.first.bold == style.bold && each.first.italic == style.italic;
    });
    if (known != fontOfStyle_.end()) return *known->second;
    fonts_.push_back(AppearanceText::InStyle(fonts, style.font.empty() ? "Helv" : base::EncodeUtf8(style.font),
                                             AllCharacters(text_, style_), style.bold, style.italic));
    fonts_.back().SetLetterSpacing(style_.charSpacing, scale_);
    // Show returns only the first font's resource dictionary, so later fonts have to share it.
    if (fonts_.size() > 1) fonts_.back().ShareResources(fonts_.front());
    return *fontOfStyle_.emplace_back(style, &fonts_.back()).second;
}

std::vector<FreeTextSetter::Stretch> FreeTextSetter::StretchesOf(std::u16string_view line) const {
    std::vector<Stretch> stretches;
    const auto first = static_cast<size_t>(line.data() - text_.data());
    // Finds the first part that ends after the line's start: with ends 5 and 12, a line starting
    // at 5 belongs to the second part.
    auto look = std::ranges::upper_bound(parts_, first, {}, &Part::end);
    double reach = 0;
    for (size_t from = 0; from < line.size() && look != parts_.end();) {
        const bool isTab = line[from] == u'\t';
        // A stretch ends at the end of its part, before the next tab or at the end of the line,
        // whichever comes first.
        const size_t to = std::min({look->end - first, isTab ? from + 1 : line.find(u'\t', from), line.size()});
        const std::u16string_view text = line.substr(from, to - from);
        const double step = kTabStep * style_.size;
        // A tab runs to the next multiple of the step, measured from the line's start: with a step
        // of 36 and a reach of 50 it is 22 wide. Standing exactly on a stop, it goes on to the
        // next one.
        const double width = isTab ? (std::floor(reach / step) + 1) * step - reach : Width(text, *look);
        stretches.push_back({text, &*look, width, {}});
        reach += width;
        from = to;
        if (from + first == look->end) ++look;
    }
    return stretches;
}

std::vector<FreeTextSetter::Stretch> FreeTextSetter::StretchesFromLeft(const TFreeTextLine& line) const {
    // The shown text is taken from text_ rather than line.text, so that StretchesOf can work out
    // where it lies among the parts.
    const std::u16string_view shown = text_.substr(line.start, line.text.size());
    std::vector<Stretch> inOrder = StretchesOf(shown);
    if (line.levels.empty()) return inOrder;
    // One look over the whole line needs no cutting here: the font gets the levels of all its
    // letters and no width is measured again.
    if (inOrder.size() == 1) {
        inOrder[0].levels = line.levels;
        return inOrder;
    }
    std::vector<Stretch> fromLeft;
    for (const base::DirectedRun& run : base::RunsFromLeft(line.levels)) {
        std::vector<Stretch> ofRun;
        for (const Stretch& stretch : inOrder) {
            const auto start = static_cast<size_t>(stretch.text.data() - shown.data());
            // The overlap of run and stretch, in units from the line's start. A stretch that
            // crosses a run's edge is cut, and only then measured anew.
            const size_t from = std::max(start, run.start), to = std::min(start + stretch.text.size(), run.end);
            if (from >= to) continue;
            const std::u16string_view text = shown.substr(from, to - from);
            const double width = text.size() == stretch.text.size() ? stretch.width : Width(text, *stretch.part);
            ofRun.push_back({text, stretch.part, width, std::vector<uint8_t>(text.size(), run.level)});
        }
        // In a run from right to left the stretch that is read first stands rightmost, so the
        // order is turned round for drawing from the left.
        if (run.RightToLeft()) std::ranges::reverse(ofRun);
        std::ranges::move(ofRun, std::back_inserter(fromLeft));
    }
    return fromLeft;
}

double FreeTextSetter::Width(std::u16string_view text, const Part& part) const {
    // The horizontal scale narrows the spacings along with the letters, as Tz does when the text
    // is shown.
    return scale_ * (part.font->Width(text, part.size) + style_.charSpacing * GlyphCount(text) +
                     style_.wordSpacing * BlankCount(text));
}

double FreeTextSetter::Width(std::u16string_view line) const {
    double width = 0;
    for (const Stretch& stretch : StretchesOf(line)) width += stretch.width;
    return width;
}

double FreeTextSetter::LargestSize(std::u16string_view part) const {
    double size = 0;
    // The size before the reduction for scripts counts, so a line with only a superscript is as
    // high as its neighbours. An empty line takes the size of the whole text's style.
    for (const Stretch& stretch : StretchesOf(part)) size = std::max(size, stretch.part->style.size);
    return size > 0 ? size : style_.size;
}

double FreeTextSetter::LineStep(double size) const {
    return size * lineHeight_ * (style_.lineSpacing > 0 ? style_.lineSpacing : 1);
}

double FreeTextSetter::Rise(const TFreeTextStyle& style) const {
    // Measured by the full size, not the reduced one: a superscript of size 12 rises by 3.96, a
    // subscript sinks by 2.4.
    return style_.rise + style.size * (style.script == kSuperscript ? 0.33 : style.script == kSubscript ? -0.2 : 0);
}

double FreeTextSetter::Padding(double width, double height) const {
    const bool hasBorder = style_.borderColor != kNoColor && style_.borderWidth > 0;
    const double border = hasBorder ? style_.borderWidth + CloudValleyDepth(style_.cloudIntensity) : 0;
    // In a low box the padding gives way so that 4 remain for the text: a wish for 7 in a box 14
    // high becomes 5. It never falls below the least padding.
    return std::max(kLeastPadding, std::min(border + kLeastPadding, (std::min(width, height) - 4) / 2));
}

double FreeTextSetter::TextIndent() const {
    return kIndentStep * style_.indent + markerRoom_;
}

double FreeTextSetter::Room(double width, double height) const {
    // At least 1, so that breaking lines has a positive width to work with in a box narrower than
    // its padding and indent.
    return std::max(width - TextIndent() - 2 * Padding(width, height), 1.0);
}

TFreeTextLayout FreeTextSetter::Layout(double width, double height, size_t mostLines) {
    const double padding = Padding(width, height), room = Room(width, height);
    std::vector<TextLine> lines = BreakIntoLines(
        text_, room, [&](std::u16string_view line) { return Width(line); }, mostLines);
    // An empty text, or one that ends in a line break, still has a last line, which carries a
    // marker in a list and counts in the needed height.
    if (text_.empty() || text_.ends_with(u'\n') || text_.ends_with(u'\r')) lines.push_back({u"", true});

    const double share = style_.alignment == kFreeTextCenter ? 0.5 : style_.alignment == kFreeTextRight ? 1 : 0;
    TFreeTextLayout layout;
    double depth = 0, lastDepth = 0, lastSize = 0, widest = 0;  // of a line's top, from the first one's
    int32_t paragraphs = 0;
    for (TextLine& broken : lines) {
        TFreeTextLine line;
        if (layout.lines.empty() || layout.lines.back().lastInParagraph) {
            // The space before a paragraph is left out for the first one, and the same counter
            // then gives the list number.
            if (paragraphs++) depth += style_.spaceBefore;
            if (style_.list == kListBullets) line.marker = u"\u2022";
            if (style_.list == kListNumbers) line.marker = base::DecodeUtf8(std::to_string(paragraphs) + ".");
        }
        line.start = broken.source.empty() ? 0 : static_cast<size_t>(broken.source.data() - text_.data());
        line.text = std::move(broken.text);
        line.levels = std::move(broken.levels);
        line.lastInParagraph = broken.endsParagraph;
        line.width = Width(broken.source);
        const double size = LargestSize(broken.source);
        // With a room of 100, a line of 60 moves by 20 when centred and by 40 on the right. A line
        // wider than the room would move left out of the box, so it is stopped at the padding.
        line.x = std::max(padding + TextIndent() + (room - line.width) * share, padding);
        line.markerX = padding + kIndentStep * style_.indent;
        // In a box 100 high with a padding of 2, a first line of size 10 has its baseline at 90,
        // and one that is 10 deeper at 80.
        line.baseline = height - padding - depth - kAscent * size;
        widest = std::max(widest, line.width);
        // Kept before the step to the next line, so that the needed height has no line spacing or
        // paragraph space below the last line.
        lastDepth = depth;
        lastSize = size;
        depth += LineStep(size) + (line.lastInParagraph ? style_.spaceAfter : 0);
        layout.lines.push_back(std::move(line));
    }
    // The box that is asked for is large enough for the whole padding; a little more, for sizes in single precision.
    const double around = 2 * Padding(INFINITY, INFINITY) + 0.01;
    layout.neededWidth = around + TextIndent() + widest;
    layout.neededHeight = around + lastDepth + lastSize + std::max(-Rise(style_), 0.0);
    return layout;
}

// The lines that are seen: of a long text, only what the box has room for and a little more.
TFreeTextLayout FreeTextSetter::ShownLayout(double width, double height) {
    constexpr double kMostLines = 100000;
    // A box 100 high with size 10 and a step of 10 gets (100 + 20) / 10 + 1 = 13 lines.
    const double fitting = (height + std::abs(style_.rise) + 2 * style_.size) / LineStep(style_.size) + 1;
    // The comparison comes before the cast, because a step of zero makes the quotient infinite,
    // which does not fit a size_t.
    return Layout(width, height, static_cast<size_t>(fitting < kMostLines ? fitting : kMostLines));
}

// Other programs leave no room to spare, and have other fonts and margins. A word that no longer fits must not vanish.
double FreeTextSetter::FittingScale(double width, double height) {
    const size_t unscaled = ShownLayout(width, height).lines.size();
    for (const double scale : {1.0, 0.95, 0.9, 0.85, 0.8, 0.75}) {
        // Shrinking is the same as laying out in a larger box: at 0.8 a box 80 wide offers room
        // for 100.
        const std::vector<TFreeTextLine> lines = ShownLayout(width / scale, height / scale).lines;
        const bool fits = std::ranges::none_of(
            lines, [](const TFreeTextLine& line) { return line.baseline < 0 && !line.text.empty(); });
        // A smaller scale has to save lines as well as fit. A text that is too high but would
        // break just the same stays at full size, and so does one that fits at no scale.
        if (fits && (scale == 1 || lines.size() < unscaled)) return scale;
    }
    return 1;
}

IPtr<IPdfDict> FreeTextSetter::Show(ContentStreamWriter& content, double width, double height) {
    if (const double scale = FittingScale(width, height); scale != 1) {
        // From here on everything is in the enlarged box's units, and this matrix brings it back
        // to the real one.
        content({scale, 0, 0, scale, 0, 0}, "cm");
        width /= scale;
        height /= scale;
    }
    const TFreeTextLayout layout = ShownLayout(width, height);
    if (style_.charSpacing != 0) content({style_.charSpacing}, "Tc");
    if (scale_ != 1) content({100 * scale_}, "Tz");
    for (const TFreeTextLine& line : layout.lines) {
        // The letters of such a line lie wholly below the box, so nothing of them would be seen.
        if (line.baseline < -style_.size) continue;
        const bool isSpread =
            style_.alignment == kFreeTextJustified && !line.lastInParagraph && BlankCount(line.text) > 0;
        // Shares out what is left of the line: a room of 200, a width of 180 and 4 blanks give 5
        // each. isSpread also guards the division against a line without blanks.
        const double extra = isSpread ? std::max(Room(width, height) - line.width, 0.0) / BlankCount(line.text) : 0;
        if (!line.marker.empty())
            ShowStretch(content, {line.marker, &parts_.front(), 0, {}}, line.markerX, line.baseline, 0);
        double x = line.x;
        for (const Stretch& stretch : StretchesFromLeft(line)) {
            ShowStretch(content, stretch, x, line.baseline, extra);
            // The next stretch has to start after the widened blanks of this one, or the two would
            // overlap in justified lines.
            x += stretch.width + extra * BlankCount(stretch.text);
        }
    }
    return fonts_.front().Resources();
}

void FreeTextSetter::ShowStretch(ContentStreamWriter& content, const Stretch& stretch, double x, double baseline,
                                 double extra) {
    const auto& [end, style, size, font] = *stretch.part;
    const std::vector<double> color = ColorComponents(style.color);
    // The colour is written only when it changes, for filling and stroking alike, since the rules
    // below are stroked. The member carries it from one stretch and line to the next.
    if (std::exchange(shownColor_, style.color) != style.color)
        content.text += ColorOperation(color, false) + ColorOperation(color, true);
    const double y = baseline + Rise(style), width = stretch.width + extra * BlankCount(stretch.text);
    // The extra is a final width, but Tz scales word spacing too, so it is divided by the scale
    // first: 5 at a scale of 0.5 is passed as 10. A tab has no glyph to show, yet its width is
    // still underlined or struck out.
    if (stretch.text != u"\t")
        font->Show(content, stretch.text, size, x, y, style_.wordSpacing + extra / scale_, stretch.levels);
    const auto rule = [&](double level) {
        const double height = y + level * size;
        // At size 12 the line is 0.72 thick; below a size of about 6.7 it stays at 0.4 so as not
        // to fade away.
        content({std::max(0.06 * size, 0.4)}, "w")({x, height}, "m")({x + width, height}, "l")({}, "S");
    };
    // List markers come with a width of 0 and so get no rule, even when the first part is
    // underlined.
    if (style.underline && width > 0) rule(-0.14);
    if (style.strikeOut && width > 0) rule(0.26);
}

double LineHeightOf(std::u16string_view text) {
    constexpr struct {
        char16_t first, last;
        double height;
    } kScripts[] = {
        {0x0900, 0x0DFF, 1.25},  // of India
        {0x0E00, 0x0EFF, 1.35},  // Thai and Lao, with marks on marks
        {0x0F00, 0x109F, 1.4},  {0x1100, 0x11FF, 1.15},
        {0x1780, 0x17FF, 1.4},  {0x2E80, 0xD7FF, 1.15},  // Chinese, Japanese and Korean fill the whole height
        {0xF900, 0xFAFF, 1.15}, {0xFF00, 0xFFEF, 1.15},
    };
    double height = 1;
    // The highest script decides for the whole text: one Thai letter among Latin ones makes it
    // 1.35. Units outside the ranges, surrogates among them, count as 1.
    for (const char16_t unit : text) {
        for (const auto& script : kScripts) {
            if (unit >= script.first && unit <= script.last) height = std::max(height, script.height);
        }
    }
    return height;
}

}  // namespace tavro
