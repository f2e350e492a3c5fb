#pragma once

#include <optional>
#include <string>

#include "engine/api/picture_files.h"
#include "platform/ui/types.h"

namespace rireriredor::tools {

// Nothing for a name that is not an image file's.
std::optional<tavro::PictureFormat> PictureFormatOf(const std::u16string& path);
std::optional<SIZE> GetImageFileSize(const std::u16string& path);  // in pixels; nothing when it cannot be read

// Whether the clipboard holds a picture or a copied image file.
bool ClipboardHasImage();
// Writes the clipboard's image into a private file, which is removed after a day. Returns its path.
std::optional<std::u16string> ClipboardImageToFile();

}  // namespace rireriredor::tools
