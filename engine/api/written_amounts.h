#pragma once

#include <cstdint>
#include <string>

#include "engine/api/handles.h"

// Amounts as people and other programs write them into fields with a number format.
namespace tavro {

// "1.500,50 €" as a plain number with a point; empty when it is none, or could be two. `style` is the second argument
// of AFNumber_Format, and `currency` what may stand beside the digits.
std::u16string pdfReadAmount(const char16_t* text, int32_t style, const char16_t* currency);
// What the appearance of a text field or a drop-down says; empty where it can't be read.
std::u16string pdfGetShownFieldText(Handle document, int32_t widget);

}  // namespace tavro
