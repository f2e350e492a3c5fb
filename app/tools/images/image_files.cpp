#include "app/tools/images/image_files.h"

#include "app/shell/paths.h"
#include "engine/api/documents.h"
#include "engine/api/pages.h"
#include "engine/api/templates.h"

namespace rireriredor::tools {
namespace {

using tavro::PictureFormat;

constexpr std::pair<std::string_view, PictureFormat> kExtensions[] = {
    {".png", PictureFormat::Png},  {".jpg", PictureFormat::Jpeg}, {".jpeg", PictureFormat::Jpeg},
    {".bmp", PictureFormat::Bmp},  {".gif", PictureFormat::Gif},  {".tif", PictureFormat::Tiff},
    {".tiff", PictureFormat::Tiff}};

}  // namespace

std::optional<PictureFormat> PictureFormatOf(const std::u16string& path) {
    const std::string extension = ExtensionOf(path);
    for (const auto& [known, format] : kExtensions) {
        if (extension == known) return format;
    }
    return std::nullopt;
}

std::optional<SIZE> GetImageFileSize(const std::u16string& path) {
    SIZE size;
    const tavro::Handle scratch = tavro::pdfNewPDF();
    const bool isImage = tavro::GetImageFileInfo(scratch, path.c_str(), &size.cx, &size.cy, nullptr, nullptr);
    tavro::pdfDeleteDocument(scratch);
    return isImage && size.cx > 0 && size.cy > 0 ? std::optional(size) : std::nullopt;
}

bool CanShowImageFile(const std::u16string& path) {
    const tavro::Handle scratch = tavro::pdfNewPDF();
    const bool isShown = tavro::pdfCreateNewPDF(scratch, nullptr) && tavro::pdfAppendPage(scratch) &&
                         tavro::PlaceImageFile(scratch, 0, 0, 9, 9, path.c_str()) > 0;
    tavro::pdfDeleteDocument(scratch);
    return isShown;
}

}  // namespace rireriredor::tools
