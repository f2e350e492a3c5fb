#pragma once

#include <string>
#include <string_view>

namespace rireriredor {

// The text of a page with the words whole again that a hyphen divides at the end of a line.
std::u16string JoinDividedWords(std::u16string_view text);

}  // namespace rireriredor
