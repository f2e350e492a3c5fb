#pragma once

#include <optional>
#include <string>

#include "engine/api/picture_files.h"
#include "platform/ui/types.h"

namespace rireriredor::tools {

// Nothing for a name that is not an image file's.
std::optional<tavro::PictureFormat> PictureFormatOf(const std::u16string& path);
std::optional<SIZE> GetImageFileSize(const std::u16string& path);  // in pixels; nothing when it cannot be read

// A picture, or a copied image file.
bool ClipboardHasImage();
// Leaves it in a new file of the user's own, which is removed after a day; its path.
std::optional<std::u16string> ClipboardImageToFile();

}  // namespace rireriredor::tools
