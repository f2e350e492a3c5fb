#pragma once

#include <string>
#include <string_view>

namespace rireriredor::comments {

// By its text a page is known in other copies of the document, wherever it stands there. Empty when it has none.
std::string PageSumOf(std::u16string_view text);
// Whether two sums are of one page whose text was changed here or there.
bool AreAlike(std::string_view sum, std::string_view other);

}  // namespace rireriredor::comments
