#pragma once

#include <string_view>

#include "engine/annots/appearance_text.h"
#include "engine/api/free_text.h"

namespace tavro {

// Sets one text in one style: where its lines fall in a box, and the operators that show them there. The text has to
// outlive it.
class FreeTextSetter {
  public:
    FreeTextSetter(const TextFonts& fonts, std::u16string_view text, const TFreeTextStyle& style);

    TFreeTextLayout Layout(double width, double height, size_t mostLines);
    std::u16string MissingLetters() { return font_.MissingFrom(text_); }
    // Shows the text, measured from the box's lower left corner. Returns the resource dictionary.
    IPtr<IPdfDict> Show(ContentStreamWriter& content, double width, double height);

  private:
    TFreeTextLayout ShownLayout(double width, double height);
    double FittingScale(double width, double height);
    double Width(std::u16string_view line);
    double Padding(double width, double height) const;
    double TextIndent() const;  // from the padding
    double Room(double width, double height) const;

    const std::u16string_view text_;
    const TFreeTextStyle style_;
    const double size_, scale_, lineStep_;
    AppearanceText font_;
    double markerRoom_ = 0;  // of a list
};

}  // namespace tavro
