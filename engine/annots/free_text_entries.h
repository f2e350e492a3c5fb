#pragma once

#include <array>

#include "engine/api/free_text.h"
#include "engine/cos/object_source.h"

// Where a free text's dictionary holds its style: in the standard's entries as far as they go, the rest as CSS in /DS.
namespace tavro {

TFreeTextStyle ReadFreeTextStyle(const ObjectSource& source, const IPtr<IPdfDict>& annotation);  // but for its rotation
// Writes the style of a whole text: what changes for it changes for each of its parts.
void WriteFreeTextStyle(const ObjectSource& source, const IPtr<IPdfDict>& annotation, const TFreeTextStyle& style);
// A free text's default style string (/DS), with the style in which its rich text (/RC) begins.
std::u16string DefaultStyleText(const ObjectSource& source, const IPtr<IPdfDict>& annotation);

// The stretches of a text that look alike, one behind the other.
struct FreeTextPart {
    size_t end = 0;  // in the text
    TFreeTextStyle style;
};
// The parts of a free text's rich text (/RC) for its contents, or for another text: words that both have keep their
// look. None when all words look alike, or when the rich text says something else.
std::vector<FreeTextPart> ReadFreeTextParts(const ObjectSource& source, const IPtr<IPdfDict>& annotation);
std::vector<FreeTextPart> FreeTextPartsFor(const ObjectSource& source, const IPtr<IPdfDict>& annotation,
                                           std::u16string_view text);
// Replaces /RC. Without parts it goes, and the style in which it began becomes that of the whole text.
void WriteFreeTextParts(const ObjectSource& source, const IPtr<IPdfDict>& annotation,
                        const std::vector<FreeTextPart>& parts);
void SetFreeTextColor(const ObjectSource& source, const IPtr<IPdfDict>& annotation, int32_t color);

// The box of a text, a stamp or a caret as it reads, and how that lies on the page.
struct TextFrame {
    Point centre;
    double width = 0, height = 0;
    double angle = 0;  // degrees counter-clockwise in user space

    // A box as the flat API has it: upright as the page is shown, before a rotation of its own.
    static TextFrame OfBox(const Rect& box, int pageRotation, double rotation);
    Rect Box(int pageRotation) const;
    double ShownRotation(int pageRotation) const;  // above -180, up to 180

    Matrix ToPage() const;  // from its lower left corner
    Rect Bounds() const { return ToPage().Apply(Rect{0, 0, width, height}); }
    // The line of a callout, from the tip by a knee to the middle of the side that is nearest to it.
    std::array<Point, 3> CalloutLine(Point tip, double kneeOffset) const;
};
// Anticlockwise from upright on an unturned page, in degrees. Where no entry says it, the present picture does.
double TextAngle(const ObjectSource& source, const IPtr<IPdfDict>& annotation);
TextFrame ReadTextFrame(const ObjectSource& source, const IPtr<IPdfDict>& annotation);
// A callout's line stays at its tip and follows the box; one that is turned has it on another side.
void WriteTextFrame(const ObjectSource& source, const IPtr<IPdfDict>& annotation, const TextFrame& frame);
// Fits the box to a rectangle that was stretched: one at a slant keeps its shape and stays inside.
void ScaleSlantedTextBox(const ObjectSource& source, const IPtr<IPdfDict>& annotation, const Matrix& stretch);

}  // namespace tavro
