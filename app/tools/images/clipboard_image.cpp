#include "app/tools/images/clipboard_image.h"

#include <unistd.h>

#include "app/shell/desktop.h"
#include "app/shell/documents/foreign_file.h"
#include "app/shell/paths.h"
#include "app/tools/images/image_files.h"
#include "platform/base/files.h"
#include "platform/base/handed_over_files.h"
#include "platform/base/numbers.h"
#include "platform/base/system.h"
#include "platform/base/text.h"

namespace rireriredor::tools {
namespace {

constexpr char kClipStampsFolder[] = "clipstamps";

// The first of the copied files, when it is an image file; else empty.
std::u16string CopiedImageFile() {
    const std::vector<std::u16string> files = CopiedFiles();
    return files.empty() || !PictureFormatOf(files.front()) ? std::u16string() : files.front();
}

}  // namespace

std::optional<std::u16string> ClipboardImageToFile() {
    std::string bytes = ClipboardPicture(), extension = ".png";
    if (const std::u16string file = bytes.empty() ? CopiedImageFile() : u""; !file.empty()) {
        // A copied file keeps its format: as a PNG file a photograph would be many times as large.
        std::u16string unused;
        bytes = ReadForeignFile(file, unused).value_or("");
        extension = ExtensionOf(file);
    }
    if (bytes.empty()) return std::nullopt;
    base::RemoveOldHandOvers(kClipStampsFolder);
    const std::string name =
        "clip_" + base::FormatInt(getpid()) + '_' + std::to_string(base::MonotonicMilliseconds()) + extension;
    const std::string path = base::JoinPath(base::HandOverFolder(kClipStampsFolder, bytes.size()), name);
    if (!base::WritePrivateFile(path, bytes)) return std::nullopt;
    base::RememberAsMade(path);
    return base::DecodeUtf8(path);
}

}  // namespace rireriredor::tools
