#include "app/tools/images/clipboard_image.h"

#include <unistd.h>

#include "app/shell/desktop.h"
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
std::string CopiedImageFile() {
    const std::vector<std::u16string> files = CopiedFiles();
    if (files.empty() || !PictureFormatOf(files.front())) return {};
    const std::string file = base::EncodeUtf8(files.front());
    return base::FileExists(file) ? file : std::string();
}

}  // namespace

std::optional<std::u16string> ClipboardImageToFile() {
    std::string bytes = ClipboardPicture(), extension = ".png";
    if (const std::string file = bytes.empty() ? CopiedImageFile() : ""; !file.empty()) {
        // A copied file keeps its format: as a PNG file a photograph would be many times as large.
        bytes = base::ReadWholeFile(file).value_or("");
        extension = base::Extension(file);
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
