#include "engine/annots/appearance/free_text_layout.h"

#include <algorithm>

#include "engine/annots/annotation_entries.h"
#include "engine/api/annotation_figures.h"
#include "engine/document/values/values.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr double kLeastPadding = 2, kIndentStep = 18, kAscent = 0.8, kScriptScale = 0.66, kMarkerWidth = 0.9;

// The font has to know the markers too.
std::u16string AllCharacters(std::u16string_view text, const TFreeTextStyle& style) {
    return std::u16string(text) + (style.list == kListBullets   ? u"\u2022"
                                   : style.list == kListNumbers ? u"0123456789."
                                                                : u"");
}

// Direction marks and the second halves of surrogate pairs are no glyphs.
double GlyphCount(std::u16string_view line) {
    return static_cast<double>(std::ranges::count_if(
        line, [](char16_t c) { return c != u'\u200E' && c != u'\u200F' && (c & 0xFC00) != 0xDC00; }));
}

double BlankCount(std::u16string_view line) {
    return static_cast<double>(std::ranges::count(line, u' '));
}

}  // namespace

FreeTextSetter::FreeTextSetter(const TextFonts& fonts, std::u16string_view text, const TFreeTextStyle& style)
    : text_(text),
      style_(style),
      size_(style.size * (style.script == kScriptNone ? 1 : kScriptScale)),
      scale_(style.horizontalScale > 0 ? style.horizontalScale / 100 : 1),
      lineStep_(style.size * (style.lineSpacing > 0 ? style.lineSpacing : 1)),
      font_(AppearanceText::InStyle(fonts, style.font.empty() ? "Helv" : base::EncodeUtf8(style.font),
                                    AllCharacters(text, style), style.bold, style.italic)) {
    font_.SetLetterSpacing(style.charSpacing, scale_);
    if (style.list == kListNone) return;
    constexpr double kMarkerGap = 0.3;
    const size_t paragraphs =
        BreakIntoLines(std::u16string(text) + u'.', INFINITY, [](std::u16string_view) { return 0.0; }).size();
    const std::u16string widest = style.list == kListNumbers ? base::DecodeUtf8(std::to_string(paragraphs) + ".") : u"";
    markerRoom_ = std::max(kMarkerWidth * size_, Width(widest) + kMarkerGap * size_);
}

double FreeTextSetter::Width(std::u16string_view line) {
    return scale_ *
           (font_.Width(line, size_) + style_.charSpacing * GlyphCount(line) + style_.wordSpacing * BlankCount(line));
}

double FreeTextSetter::Padding(double width, double height) const {
    const bool hasBorder = style_.borderColor != kNoColor && style_.borderWidth > 0;
    const double border = hasBorder ? style_.borderWidth + CloudValleyDepth(style_.cloudIntensity) : 0;
    return std::max(kLeastPadding, std::min(border + kLeastPadding, (std::min(width, height) - 4) / 2));
}

double FreeTextSetter::TextIndent() const {
    return kIndentStep * style_.indent + markerRoom_;
}

double FreeTextSetter::Room(double width, double height) const {
    return std::max(width - TextIndent() - 2 * Padding(width, height), 1.0);
}

TFreeTextLayout FreeTextSetter::Layout(double width, double height, size_t mostLines) {
    const double padding = Padding(width, height), room = Room(width, height);
    std::vector<TextLine> lines = BreakIntoLines(
        text_, room, [&](std::u16string_view line) { return Width(line); }, mostLines);
    if (text_.empty() || text_.ends_with(u'\n') || text_.ends_with(u'\r')) lines.push_back({u"", true});

    const double shift = style_.rise + style_.size * (style_.script == kSuperscript ? 0.33
                                                      : style_.script == kSubscript ? -0.2
                                                                                    : 0);
    const double share = style_.alignment == kFreeTextCenter ? 0.5 : style_.alignment == kFreeTextRight ? 1 : 0;
    TFreeTextLayout layout;
    double depth = 0, lastDepth = 0, widest = 0;  // of a line's top, from the first one's
    int32_t paragraphs = 0;
    for (TextLine& broken : lines) {
        TFreeTextLine line;
        if (layout.lines.empty() || layout.lines.back().lastInParagraph) {
            if (paragraphs++) depth += style_.spaceBefore;
            if (style_.list == kListBullets) line.marker = u"\u2022";
            if (style_.list == kListNumbers) line.marker = base::DecodeUtf8(std::to_string(paragraphs) + ".");
        }
        line.text = std::move(broken.text);
        line.lastInParagraph = broken.endsParagraph;
        line.width = Width(line.text);
        line.x = std::max(padding + TextIndent() + (room - line.width) * share, padding);
        line.markerX = padding + kIndentStep * style_.indent;
        line.baseline = height - padding - depth - kAscent * style_.size + shift;
        widest = std::max(widest, line.width);
        lastDepth = depth;
        depth += lineStep_ + (line.lastInParagraph ? style_.spaceAfter : 0);
        layout.lines.push_back(std::move(line));
    }
    // The box that is asked for is large enough for the whole padding; a little more, for sizes in single precision.
    const double around = 2 * Padding(INFINITY, INFINITY) + 0.01;
    layout.neededWidth = around + TextIndent() + widest;
    layout.neededHeight = around + lastDepth + style_.size + std::max(-shift, 0.0);
    return layout;
}

// Of a long text, only what the box has room for and a little more.
TFreeTextLayout FreeTextSetter::ShownLayout(double width, double height) {
    constexpr double kMostLines = 100000;
    const double fitting = (height + std::abs(style_.rise) + 2 * style_.size) / lineStep_ + 1;
    return Layout(width, height, static_cast<size_t>(fitting < kMostLines ? fitting : kMostLines));
}

// Other programs leave no room to spare, and have other fonts and margins. A word that no longer fits must not vanish.
double FreeTextSetter::FittingScale(double width, double height) {
    const size_t unscaled = ShownLayout(width, height).lines.size();
    for (const double scale : {1.0, 0.95, 0.9, 0.85, 0.8, 0.75}) {
        const std::vector<TFreeTextLine> lines = ShownLayout(width / scale, height / scale).lines;
        const bool fits = std::ranges::none_of(
            lines, [](const TFreeTextLine& line) { return line.baseline < 0 && !line.text.empty(); });
        if (fits && (scale == 1 || lines.size() < unscaled)) return scale;
    }
    return 1;
}

IPtr<IPdfDict> FreeTextSetter::Show(ContentStreamWriter& content, double width, double height) {
    if (const double scale = FittingScale(width, height); scale != 1) {
        content({scale, 0, 0, scale, 0, 0}, "cm");
        width /= scale;
        height /= scale;
    }
    const TFreeTextLayout layout = ShownLayout(width, height);
    content.text +=
        ColorOperation(ColorComponents(style_.color), false) + ColorOperation(ColorComponents(style_.color), true);
    if (style_.charSpacing != 0) content({style_.charSpacing}, "Tc");
    if (scale_ != 1) content({100 * scale_}, "Tz");
    for (const TFreeTextLine& line : layout.lines) {
        if (line.baseline < -style_.size) continue;
        const bool isSpread =
            style_.alignment == kFreeTextJustified && !line.lastInParagraph && BlankCount(line.text) > 0;
        const double extra = isSpread ? std::max(Room(width, height) - line.width, 0.0) : 0;
        font_.Show(content, line.marker, size_, line.markerX, line.baseline);
        font_.Show(content, line.text, size_, line.x, line.baseline,
                   style_.wordSpacing + (isSpread ? extra / BlankCount(line.text) / scale_ : 0));
        const auto rule = [&](double level) {
            const double y = line.baseline + level * size_;
            content({std::max(0.06 * size_, 0.4)}, "w")({line.x, y}, "m")({line.x + line.width + extra, y}, "l")({},
                                                                                                                 "S");
        };
        if (style_.underline && !line.text.empty()) rule(-0.14);
        if (style_.strikeOut && !line.text.empty()) rule(0.26);
    }
    return font_.Resources();
}

}  // namespace tavro
