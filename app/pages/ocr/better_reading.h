#pragma once

#include <span>

#include "app/pages/ocr/page_picture.h"
#include "app/pages/ocr/recogniser.h"

// The recogniser reads a page in one of several ways, and only the outcome tells which was right.
namespace rireriredor::pages {

// How much of the picture's ink lies in words that are clear, from 0 to 1. Boxes are in points, `zoom` pixels each.
double ReadShareOf(const GreyPicture& picture, float zoom, std::span<const OcrWord> words);

// Whether `other` goes across columns of text that `words` reads one after the other.
bool MixesColumns(std::span<const OcrWord> words, std::span<const OcrWord> other);

}  // namespace rireriredor::pages
