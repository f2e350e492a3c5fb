#pragma once

#include "engine/fonts/page_font.h"

namespace tavro {

// Whether letters and digits are bars or squares: the font draws codes for machines.
bool AreBars(const PageFont& font);

// How much `other` is to be scaled so that a letter is as high as it would be in `font`: by letters of the same
// kind that both have. 1 when there are none.
double ScaleToMatch(const PageFont& font, const SubstituteFont& other, char16_t letter);

// Whether what a font has at the codes of Latin letters are these: old fonts of Indian and other scripts have their own
// there. Latin letters have one stroke or two a little above the line, in nearly all fonts. True where there are few.
bool AreLatin(const PageFont& font);

}  // namespace tavro
