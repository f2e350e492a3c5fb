#pragma once

#include <deque>
#include <string_view>
#include <vector>

#include "engine/annots/appearance_text.h"
#include "engine/annots/free_text_entries.h"
#include "engine/api/free_text.h"

namespace tavro {

// Sets a text in one style, or with parts that look different: where its lines fall in a box, and the operators that
// show them there. The text has to outlive it.
class FreeTextSetter {
  public:
    FreeTextSetter(const TextFonts& fonts, std::u16string_view text, const TFreeTextStyle& style,
                   const std::vector<FreeTextPart>& parts = {});

    TFreeTextLayout Layout(double width, double height, size_t mostLines);
    std::u16string MissingLetters() { return fonts_.front().MissingFrom(text_); }
    // Shows the text, measured from the box's lower left corner. Returns the resource dictionary.
    IPtr<IPdfDict> Show(ContentStreamWriter& content, double width, double height);

  private:
    struct Part {
        size_t end;
        TFreeTextStyle style;
        double size;
        AppearanceText* font;
    };
    // A stretch of a line in one look, where it stands on the line.
    struct Stretch {
        std::u16string_view text;
        const Part* part;
        double width;
        std::vector<uint8_t> levels;
    };

    AppearanceText& FontOf(const TextFonts& fonts, const TFreeTextStyle& style);
    TFreeTextLayout ShownLayout(double width, double height);
    double FittingScale(double width, double height);
    // The stretches of a line, which is a view into the text. Tabs are stretches by themselves.
    std::vector<Stretch> StretchesOf(std::u16string_view line) const;
    std::vector<Stretch> StretchesFromLeft(const TFreeTextLine& line) const;
    double Width(std::u16string_view text, const Part& part) const;
    double Width(std::u16string_view line) const;
    double LargestSize(std::u16string_view line) const;
    void ShowStretch(ContentStreamWriter& content, const Stretch& stretch, double x, double baseline, double extra);
    double LineStep(double size) const;
    double Rise(const TFreeTextStyle& style) const;  // over the baseline of the line
    double Padding(double width, double height) const;
    double TextIndent() const;  // from the padding
    double Room(double width, double height) const;

    const std::u16string_view text_;
    const TFreeTextStyle style_;
    const double scale_;
    std::deque<AppearanceText> fonts_;  // the first is that of the style
    std::vector<std::pair<TFreeTextStyle, AppearanceText*>> fontOfStyle_;
    std::vector<Part> parts_;  // at least one
    double markerRoom_ = 0;    // of a list
    const double lineHeight_;  // in sizes, before the line spacing
    int32_t shownColor_ = kNoColor;
};

// How high the lines of a text have to be for its letters not to touch, in sizes of the text: 1 for Latin.
double LineHeightOf(std::u16string_view text);

}  // namespace tavro
