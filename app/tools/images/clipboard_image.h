#pragma once

#include <optional>
#include <string>

namespace rireriredor::tools {

// Whether the clipboard holds a picture or a copied image file.
bool ClipboardHasImage();
// Writes the clipboard's image into a private file, which is removed after a day. Returns its path.
std::optional<std::u16string> ClipboardImageToFile();

}  // namespace rireriredor::tools
