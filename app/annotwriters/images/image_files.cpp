/*
 * Recognises image files by their extension, reads their size through the engine, and saves the
 * clipboard's image as a file. ClipboardImageToFile prefers PNG data and falls back on the first
 * copied file. Each helper closes the clipboard again before any file is touched.
 */
#include "app/annotwriters/images/image_files.h"

#include <unistd.h>

#include <algorithm>

#include "engine/tavro.h"
#include "platform/base/files.h"
#include "platform/base/handed_over_files.h"
#include "platform/base/numbers.h"
#include "platform/base/system.h"
#include "platform/base/text.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/shell.h"

namespace rireriredor::tools {
namespace {

using tavro::PictureFormat;

constexpr char kClipStampsFolder[] = "clipstamps";

constexpr std::pair<std::string_view, PictureFormat> kExtensions[] = {
    {".png", PictureFormat::Png},  {".jpg", PictureFormat::Jpeg}, {".jpeg", PictureFormat::Jpeg},
    {".bmp", PictureFormat::Bmp},  {".gif", PictureFormat::Gif},  {".tif", PictureFormat::Tiff},
    {".tiff", PictureFormat::Tiff}};

// The first of the files on the clipboard, when it is an image file; else empty.
std::string CopiedImageFile() {
    if (!IsClipboardFormatAvailable(CF_HDROP) || !OpenClipboard(nullptr)) return {};
    const auto files = static_cast<HDROP>(GetClipboardData(CF_HDROP));
    std::u16string path(DragQueryFileW(files, 0, nullptr, 0), u'\0');
    // The first call returns the length without the ending null, so the buffer size passed here is
    // one more; the string already has room for that null.
    DragQueryFileW(files, 0, path.data(), static_cast<UINT>(path.size() + 1));
    CloseClipboard();
    const std::string file = base::EncodeUtf8(path);
    return PictureFormatOf(path) && base::FileExists(file) ? file : std::string();
}

std::string ClipboardPng() {
    if (!OpenClipboard(nullptr)) return {};
    const HGLOBAL memory = GetClipboardData(CF_PNG);
    // The bytes are copied while the clipboard is open, because the memory belongs to it and is
    // not freed here.
    const std::string png = memory ? std::string(static_cast<const char*>(GlobalLock(memory)), GlobalSize(memory)) : "";
    GlobalUnlock(memory);
    CloseClipboard();
    return png;
}

}  // namespace

// Only the name is examined; the file need not exist or hold an image.
std::optional<PictureFormat> PictureFormatOf(const std::u16string& path) {
    const std::string extension = base::Extension(base::EncodeUtf8(path));
    for (const auto& [known, format] : kExtensions) {
        if (extension == known) return format;
    }
    return std::nullopt;
}

std::optional<SIZE> GetImageFileSize(const std::u16string& path) {
    SIZE size;
    // The engine call needs a document, so an empty one is made for it and deleted before the
    // result is returned.
    const tavro::Handle scratch = tavro::pdfNewPDF();
    const bool isImage = tavro::GetImageFileInfo(scratch, path.c_str(), &size.cx, &size.cy, nullptr, nullptr);
    tavro::pdfDeleteDocument(scratch);
    return isImage && size.cx > 0 && size.cy > 0 ? std::optional(size) : std::nullopt;
}

bool ClipboardHasImage() {
    return IsClipboardFormatAvailable(CF_PNG) || !CopiedImageFile().empty();
}

std::optional<std::u16string> ClipboardImageToFile() {
    std::string bytes = ClipboardPng(), extension = ".png";
    if (const std::string file = bytes.empty() ? CopiedImageFile() : ""; !file.empty()) {
        // A copied file keeps its format: as a PNG file a photograph would be many times as large.
        bytes = base::ReadWholeFile(file).value_or("");
        extension = base::Extension(file);
    }
    if (bytes.empty()) return std::nullopt;
    // Older files are cleared away before the new one is written.
    base::RemoveOldHandOvers(kClipStampsFolder);
    // The process id and the clock keep pastes apart, as in clip_4312_98765.png.
    const std::string name =
        "clip_" + base::FormatInt(getpid()) + '_' + std::to_string(base::MonotonicMilliseconds()) + extension;
    const std::string path = base::JoinPath(base::HandOverFolder(kClipStampsFolder), name);
    return base::WritePrivateFile(path, bytes) ? std::optional(base::DecodeUtf8(path)) : std::nullopt;
}

}  // namespace rireriredor::tools
