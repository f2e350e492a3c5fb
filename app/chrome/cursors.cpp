#include "app/chrome/cursors.h"

#include <map>

#include "app/chrome/pictures.h"

namespace rireriredor {
namespace {

constexpr struct {
    int id;
    const char* picture;
    int hotX, hotY;  // in 32nds of its size
    int size = 32;   // in 32nds of the usual one
} kCursors[] = {{kHandCursor, "hand-cursor", 16, 16},
                {kTextCursor, "text-cursor", 16, 16},
                {kLinkCursor, "link-cursor", 13, 4},
                {kGrabCursor, "grab-cursor", 16, 16},
                {kTypewriterCursor, "typewriter-cursor", 3, 3},
                {kTextboxCursor, "textbox-cursor", 7, 16},
                {kHighlightCursor, "highlight-cursor", 7, 16},
                {kUnderlineCursor, "underline-cursor", 7, 16},
                {kStrikeoutCursor, "strikeout-cursor", 7, 16},
                {kSquigglyCursor, "squiggly-cursor", 7, 16},
                {kReplaceTextCursor, "replace-text-cursor", 7, 16},
                {kInsertTextCursor, "insert-text-cursor", 7, 16},
                {kNoteCursor, "note-cursor", 3, 3},
                {kAttachmentCursor, "attachment-cursor", 4, 3},
                {kFrameCursor, "frame-cursor", 10, 10},
                {kPencilCursor, "pencil-cursor", 3, 29},
                {kEraserCursor, "eraser-cursor", 8, 25},
                {kCrosshairCursor, "crosshair-cursor", 16, 16, 48},
                {kRotateCursor, "rotate-cursor", 16, 16},
                {kMoveCursor, "move-cursor", 16, 16},
                {kSizeWestEastCursor, "size-we-cursor", 16, 16},
                {kSizeNorthSouthCursor, "size-ns-cursor", 16, 16},
                {kSizeNorthEastCursor, "size-nesw-cursor", 16, 16},
                {kSizeNorthWestCursor, "size-nwse-cursor", 16, 16}};

HCURSOR DrawCursor(int id) {
    for (const auto& cursor : kCursors) {
        if (cursor.id != id) continue;
        const int size = GetSystemMetrics(SM_CXCURSOR) * cursor.size / 32;
        ICONINFO info;
        info.fIcon = FALSE;
        info.xHotspot = static_cast<DWORD>(cursor.hotX * size / 32);
        info.yHotspot = static_cast<DWORD>(cursor.hotY * size / 32);
        info.hbmColor = DrawPicture(BuiltInPicture(cursor.picture), size, 0);
        const HCURSOR drawn = CreateIconIndirect(&info);
        if (info.hbmColor) DeleteObject(info.hbmColor);
        return drawn;
    }
    return nullptr;
}

HCURSOR AppCursor(int id) {
    static auto& cursors = *new std::map<int, HCURSOR>;  // for the whole run; null: tried in vain
    const auto [entry, isNew] = cursors.try_emplace(id, nullptr);
    if (isNew) entry->second = DrawCursor(id);
    return entry->second;
}

}  // namespace

HCURSOR LoadAppCursorOr(int id, int systemCursor) {
    const HCURSOR cursor = AppCursor(id);
    return cursor ? cursor : LoadCursorW(nullptr, systemCursor);
}

HCURSOR GrabbingHandCursor() {
    return AppCursor(kGrabCursor);
}

}  // namespace rireriredor
