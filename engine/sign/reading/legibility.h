#pragma once

#include <vector>

#include "engine/content/reading/page_text.h"
#include "engine/render/raster/bitmap.h"

// Whether what a page says can still be read, and reads as it did, with something new on top of it. People sign across
// printed labels and rules, and nobody takes that for a change. But a letter that is covered is gone, and a stroke or a
// digit in the right place makes another sum.
namespace tavro {

// What the page says without the signature.
struct PageLetter {
    IntRect box{};   // from the baseline to the height of capitals, in pixels
    IntRect full{};  // with all that belongs to its glyph
    int word = 0;
    double size = 0;  // of its font, in pixels
    bool isDigit = false, isLetter = false, isUpright = true;
    // Of the field that is signed, and that was there for it:
    bool isCaption = false;  // it says where to sign, and has done so
    bool isBelow = false;    // a part of it lies below the field, so that others write across it
};
std::vector<PageLetter> LettersOf(const PageText& text, const Matrix& toPixels, const IntRect& area);
// Marks the captions among them. `field` is where the signature goes, in pixels.
void FindCaptions(std::vector<PageLetter>& letters, const IntRect& field);

// The same part of the page as it was, with something new on it, and that alone on white paper.
struct Overlaid {
    Bitmap page, covered, alone;
};
bool CanBeReadAsBefore(const Overlaid& pictures, const std::vector<PageLetter>& letters);

}  // namespace tavro
