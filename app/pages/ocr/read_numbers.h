#pragma once

#include <string>
#include <string_view>

#include "app/pages/ocr/page_picture.h"
#include "app/pages/ocr/read_words.h"

// The recogniser says the digits of a number; the ink says where points and commas stand.
namespace rireriredor::pages {

bool HasDigit(std::u16string_view text);

// What two readings of a number have to have in common.
std::u16string WithoutSeparators(std::u16string_view text);

// Puts the points and commas between the digits of a word that the picture has there. False where the two contradict
// each other.
bool TakeSeparators(const GreyPicture& picture, ReadWord& word);

}  // namespace rireriredor::pages
