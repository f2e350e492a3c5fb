#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/api/annotation_codes.h"
#include "engine/api/geometry.h"
#include "engine/api/handles.h"

// How a free-text annotation looks, and where its lines fall. All of it is saved and reads back. Letters that the font
// lacks come from another one, which is embedded.
namespace tavro {

struct TFreeTextStyle {
    std::u16string font;  // a family; empty, or one that is not there, is Helvetica
    double size = 12;
    int32_t color = 0;
    bool bold = false, italic = false, underline = false, strikeOut = false;
    TFreeTextScript script = kScriptNone;
    TFreeTextAlign alignment = kFreeTextLeft;
    int32_t indent = 0;  // levels of 18 points
    TFreeTextList list = kListNone;
    double lineSpacing = 1;                  // times the size
    double spaceBefore = 0, spaceAfter = 0;  // a paragraph, in points
    double charSpacing = 0, wordSpacing = 0, rise = 0;
    double horizontalScale = 100;  // percent

    int32_t fillColor = kNoColor, borderColor = kNoColor;
    double borderWidth = 1;
    std::vector<float> dashes;  // none for a solid border
    int32_t cloudIntensity = 0;
    // Degrees counter-clockwise about the middle of the box, from upright on the page as it is shown.
    double rotation = 0;

    friend bool operator==(const TFreeTextStyle&, const TFreeTextStyle&) = default;
};

// `box` is the text's box in the page's user space before the style's rotation; null keeps its middle and its size. The
// annotation's rectangle becomes what the turned box and a callout need.
int32_t pdfSetFreeTextStyle(Handle document, int32_t annotation, const TFreeTextStyle* style,
                            const Rect* box = nullptr);
int32_t pdfGetFreeTextStyle(Handle document, int32_t annotation, TFreeTextStyle* style, Rect* box = nullptr);

// Makes a free text a callout: a line that has `ending` at the anchor and goes by a knee, at most `kneeOffset` from the
// box, to the middle of the box's side that is nearest to the anchor. It is drawn like the border; without one, in the
// text's colour.
int32_t pdfSetFreeTextCallout(Handle document, int32_t annotation, double anchorX, double anchorY, float kneeOffset,
                              int32_t ending);

// How far the columns are apart that tabs lead to, in sizes of the text.
constexpr double kTabStep = 4;

// A line of a free text, in points from the lower left corner of the box as it reads, y up.
struct TFreeTextLine {
    std::u16string text, marker;  // the marker of a list
    size_t start = 0;             // where it begins in the whole text
    double x = 0, baseline = 0, markerX = 0;
    double width = 0;  // before it is justified
    bool lastInParagraph = false;
    std::vector<uint8_t> levels;  // of each unit of a text that runs from right to left anywhere, odd where it does
};
struct TFreeTextLayout {
    std::vector<TFreeTextLine> lines;  // at least one; those below the box too
    double neededHeight = 0;           // of a box as wide as this one that shows them all
    double neededWidth = 0;            // of a box in which none of them is broken further
};
// The lines that such an annotation would show in a box of this size, at most 1,000. A very large width measures
// unbroken text. Of an annotation whose text changes, the words that stay keep their look.
int32_t pdfLayoutFreeText(Handle document, std::u16string_view text, const TFreeTextStyle* style, double width,
                          double height, TFreeTextLayout* layout, int32_t annotation = 0);
// How far the lines of a text are apart at a line spacing of 1, in sizes of the text: more than 1 in scripts whose
// letters are higher than Latin ones.
double pdfLineHeight(std::u16string_view text);
// Whether the words of such an annotation keep their look when others of them change. Else all of its text is drawn
// anew in one style, or in another font.
int32_t pdfKeepsTextLook(Handle document, int32_t annotation);
// The characters of a text of which no installed font has an outline.
std::u16string pdfGetMissingLetters(Handle document, std::u16string_view text, const TFreeTextStyle* style);

}  // namespace tavro
