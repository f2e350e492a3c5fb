#include "app/tools/images/image_files.h"

#include <memory>

#include "app/shell/documents/foreign_file.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/package.h"
#include "app/shell/paths.h"
#include "app/shell/shown_names.h"
#include "engine/api/documents.h"
#include "engine/api/pages.h"
#include "engine/api/templates.h"
#include "platform/base/disk_answer.h"
#include "platform/base/text.h"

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
    const auto size = std::make_shared<SIZE>();
    const auto read = [size, path] {
        const tavro::Handle scratch = tavro::pdfNewPDF();
        if (!tavro::GetImageFileInfo(scratch, path.c_str(), &size->cx, &size->cy, nullptr, nullptr)) *size = {};
        tavro::pdfDeleteDocument(scratch);
    };
    const bool isRead = base::AskDisk(base::EncodeUtf8(path), read);
    return isRead && size->cx > 0 && size->cy > 0 ? std::optional(*size) : std::nullopt;
}

bool CanShowImageFile(const std::u16string& path) {
    if (std::u16string unused; !CanReadForeignFile(path, unused)) return false;
    const tavro::Handle scratch = tavro::pdfNewPDF();
    const bool isShown = tavro::pdfCreateNewPDF(scratch, nullptr) && tavro::pdfAppendPage(scratch) &&
                         tavro::PlaceImageFile(scratch, 0, 0, 9, 9, path.c_str()) > 0;
    tavro::pdfDeleteDocument(scratch);
    return isShown;
}

bool IsKeptPictureThere(const std::u16string& path, const std::u16string& thing, const char16_t* caption,
                        const std::function<void()>& forget) {
    std::u16string problem;
    const bool isRead = CanReadForeignFile(path, problem);
    if (isRead && GetImageFileSize(path)) return true;
    if (!isRead && problem.empty()) return false;  // the user has given up
    if (!isRead && problem != WhyNotOpened(OpenResult::Missing)) {
        Warn(u"The picture of this " + thing + u" can't be read now:\n" + ShownPath(path) + u"\n\n" + problem, caption);
        return false;
    }
    forget();
    Warn(u"The picture of this " + thing + u" can no longer be read:\n" + ShownPath(path) + u"\n\nThe " + thing +
             u" has left the list. Where the picture is now, a new one can be made of it.",
         caption);
    return false;
}

}  // namespace rireriredor::tools
