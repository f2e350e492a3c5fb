#include "app/chrome/cursors.h"

#include <map>

#include "app/chrome/pictures.h"

namespace rireriredor {
namespace {

constexpr struct {
    int id;
    const char* picture;
    int hotX, hotY;  // in 32nds of its size
} kCursors[] = {{kHandCursor, "hand-cursor", 16, 16},
                {kTextCursor, "text-cursor", 16, 16},
                {kLinkCursor, "link-cursor", 13, 4},
                {kGrabCursor, "grab-cursor", 16, 16}};

HCURSOR DrawCursor(int id) {
    const int size = GetSystemMetrics(SM_CXCURSOR);
    for (const auto& cursor : kCursors) {
        if (cursor.id != id) continue;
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
