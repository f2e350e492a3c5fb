/*
 * Finds built-in SVG pictures by name in a packed block inside the program and renders them to
 * bitmaps, from which the program icon is made.
 */
#include "app/chrome/pictures.h"

#include "engine/api/pictures.h"
#include "platform/base/packed_files.h"
#include "platform/ui/window.h"

EMBED_FILE(packedIcons, PACKED_FILES);

namespace rireriredor {

std::string_view BuiltInPicture(std::string_view name) {
    static base::PackedFiles pictures(packedIconsBegin, packedIconsEnd);
    return pictures.Find(name);
}

HBITMAP DrawPicture(std::string_view svg, int size, COLORREF colour) {
    BITMAPINFO info;
    info.bmiHeader.biWidth = size;
    // Negative, so that the first row in memory is the top one.
    info.bmiHeader.biHeight = -size;
    void* bits = nullptr;
    const HBITMAP bitmap = CreateDIBSection(nullptr, &info, DIB_RGB_COLORS, &bits, nullptr, 0);
    if (!bitmap) return nullptr;
    if (tavro::RenderSvgPicture(svg.data(), svg.size(), colour, size, size, static_cast<uint32_t*>(bits)))
        return bitmap;
    DeleteObject(bitmap);
    return nullptr;
}

HICON CreateProgramIcon(int size) {
    ICONINFO info;
    info.hbmColor = DrawPicture(BuiltInPicture("program"), size, 0);
    const HICON icon = CreateIconIndirect(&info);
    // The icon holds copies of the bitmap, so this one is still ours to delete.
    if (info.hbmColor) DeleteObject(info.hbmColor);
    return icon;
}

}  // namespace rireriredor
