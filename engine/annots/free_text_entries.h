#pragma once

#include "engine/api/free_text.h"
#include "engine/cos/object_source.h"

// Where a free text's dictionary holds its style: in the standard's entries as far as they go, the rest as CSS in /DS.
namespace tavro {

TFreeTextStyle ReadFreeTextStyle(const ObjectSource& source, const IPtr<IPdfDict>& annotation);  // but for its rotation
void WriteFreeTextStyle(const ObjectSource& source, const IPtr<IPdfDict>& annotation, const TFreeTextStyle& style);
// A free text's default style string (/DS), with the style in which its rich text (/RC) begins.
std::u16string DefaultStyleText(const ObjectSource& source, const IPtr<IPdfDict>& annotation);
// Removes /RC. The style in which the rich text began becomes that of the whole text.
void DropRichText(const ObjectSource& source, const IPtr<IPdfDict>& annotation);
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
};
TextFrame ReadTextFrame(const ObjectSource& source, const IPtr<IPdfDict>& annotation);
// A callout's line stays at its anchor and follows the box.
void WriteTextFrame(const ObjectSource& source, const IPtr<IPdfDict>& annotation, const TextFrame& frame);
// For a rectangle that was stretched: a box at a slant keeps its shape and stays inside.
void ScaleSlantedTextBox(const ObjectSource& source, const IPtr<IPdfDict>& annotation, const Matrix& stretch);

}  // namespace tavro
