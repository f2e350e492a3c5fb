#pragma once

#include <string>

namespace rireriredor {

// Tells screen readers what a package paints over the pages while the hands go on. Empty: it is gone.
void TellNotice(const std::u16string& text);

}  // namespace rireriredor
