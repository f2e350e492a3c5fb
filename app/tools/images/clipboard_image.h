#pragma once

#include <optional>
#include <string>

namespace rireriredor::tools {

// Writes the clipboard's picture, or a copied image file, into a private file, which is removed after a day. Returns
// its path.
std::optional<std::u16string> ClipboardImageToFile();

}  // namespace rireriredor::tools
