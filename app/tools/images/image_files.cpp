/*
 * Tells an image file's format by its name and its size by its content, and checks whether a kept
 * picture can still be used. Reading goes through AskDisk or ReadForeignFile, and both can end
 * without a result.
 */
#include "app/tools/images/image_files.h"

#include <memory>

#include "app/shell/documents/foreign_file.h"
#include "app/shell/documents/pictures.h"
#include "app/shell/package.h"
#include "app/shell/paths.h"
#include "app/shell/shown_names.h"
#include "platform/base/disk_answer.h"
#include "platform/base/files.h"
#include "platform/base/text.h"

namespace rireriredor::tools {
namespace {

using tavro::PictureFormat;

// Several endings share a format: ".jpg" and ".jpeg" both give Jpeg. An ending that is not listed
// gives nothing.
constexpr std::pair<std::string_view, PictureFormat> kExtensions[] = {
    {".png", PictureFormat::Png},  {".jpg", PictureFormat::Jpeg}, {".jpeg", PictureFormat::Jpeg},
    {".bmp", PictureFormat::Bmp},  {".gif", PictureFormat::Gif},  {".tif", PictureFormat::Tiff},
    {".tiff", PictureFormat::Tiff}};

std::optional<SIZE> SizeOfPicture(std::string_view file) {
    SIZE size;
    return tavro::pdfGetPictureSize(file, &size.cx, &size.cy) ? std::optional(size) : std::nullopt;
}

}  // namespace

std::optional<PictureFormat> PictureFormatOf(const std::u16string& path) {
    const std::string extension = ExtensionOf(path);
    for (const auto& [known, format] : kExtensions) {
        if (extension == known) return format;
    }
    return std::nullopt;
}

std::optional<SIZE> GetImageFileSize(const std::u16string& path) {
    // The reading function shares this result and has its own copy of the name, so it depends on
    // no local variable here.
    const auto size = std::make_shared<std::optional<SIZE>>();
    const auto read = [size, name = base::EncodeUtf8(path)] {
        if (const std::optional<std::string> file = base::ReadWholeFile(name)) *size = SizeOfPicture(*file);
    };
    return base::AskDisk(base::EncodeUtf8(path), read) ? *size : std::nullopt;
}

bool CanReadKeptPicture(const std::u16string& path, const std::u16string& thing, const char16_t* caption) {
    std::u16string problem;
    const std::optional<std::string> file = ReadForeignFile(path, problem);
    // The bytes must be a picture with a size, and CanShowPicture must agree.
    if (file && SizeOfPicture(*file) && CanShowPicture(path)) return true;
    if (!file && problem.empty()) return false;  // the user has given up
    // With the bytes at hand the fault lies in the picture; without them, the text from
    // ReadForeignFile says what went wrong.
    Warn(u"The picture of this " + thing + u" can't be read now:\n" + ShownPath(path) + u"\n\n" +
             (file ? u"The file is damaged, or no picture." : problem),
         caption);
    return false;
}

}  // namespace rireriredor::tools
