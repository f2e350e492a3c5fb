#pragma once

#include <string>

namespace base {

// The decimal digits of every script as 0 to 9, which is what ParseInteger and ParseReal know.
std::u16string PlainDigits(std::u16string text);

}  // namespace base
