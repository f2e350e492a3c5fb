#pragma once

#include <optional>
#include <string>

#include "engine/api/picture_files.h"
#include "platform/base/geometry.h"

namespace rireriredor::tools {

// The format that a file's name tells; nothing for a name that is not an image file's.
std::optional<tavro::PictureFormat> PictureFormatOf(const std::u16string& path);
std::optional<SIZE> GetImageFileSize(const std::u16string& path);  // in pixels; nothing when it cannot be read
// Whether the picture of a stamp or signature that was kept can be read. If not, the user is told: the file may be
// there again tomorrow.
bool CanReadKeptPicture(const std::u16string& path, const std::u16string& thing, const char16_t* caption);

}  // namespace rireriredor::tools
