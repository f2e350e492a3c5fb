/*
 * Turns a Cursor value into a system handle and sets it. MakeCursor picks the way: an arrow drawn
 * from text, a built-in picture with its hot spot, or one of the system's cursors, which also
 * steps in when drawing fails. CursorPicture does this once for each value and keeps the handle in
 * a map, so callers must not destroy it. Sizes are read from the desktop at that moment, and a
 * later change does not reach cursors already made. The map has no lock and expects calls from one
 * thread.
 */
#include "app/chrome/cursors.h"

#include <algorithm>
#include <map>
#include <string_view>

#include "app/chrome/pictures.h"
#include "platform/ui/window.h"

namespace rireriredor {
namespace {

// The first row also serves values that are not listed, so Arrow must stay there.
constexpr struct {
    Cursor cursor;
    int systemCursor;               // in its place where the desktop takes none of ours
    const char* picture = nullptr;  // null: the system's is meant
    int hotX = 0, hotY = 0;         // in 32nds of its size
    int size = 32;                  // in 32nds of the usual one
} kCursors[] = {{Cursor::Arrow, IDC_ARROW},
                {Cursor::Cross, IDC_CROSS},
                {Cursor::Wait, IDC_WAIT},
                {Cursor::WestEast, IDC_SIZEWE},
                {Cursor::NorthSouth, IDC_SIZENS},
                {Cursor::Hand, IDC_HAND, "hand-cursor", 16, 16},
                {Cursor::Text, IDC_IBEAM, "text-cursor", 16, 16},
                {Cursor::Link, IDC_HAND, "link-cursor", 13, 4},
                {Cursor::Grabbing, IDC_SIZEALL, "grab-cursor", 16, 16},
                {Cursor::Typewriter, IDC_IBEAM, "typewriter-cursor", 3, 17},
                {Cursor::Textbox, IDC_IBEAM, "textbox-cursor", 7, 16},
                {Cursor::Highlight, IDC_IBEAM, "highlight-cursor", 7, 16},
                {Cursor::Underline, IDC_IBEAM, "underline-cursor", 7, 16},
                {Cursor::Strikeout, IDC_IBEAM, "strikeout-cursor", 7, 16},
                {Cursor::Squiggly, IDC_IBEAM, "squiggly-cursor", 7, 16},
                {Cursor::ReplaceText, IDC_IBEAM, "replace-text-cursor", 7, 16},
                {Cursor::InsertText, IDC_IBEAM, "insert-text-cursor", 7, 16},
                {Cursor::Note, IDC_CROSS, "note-cursor", 3, 3},
                {Cursor::Attachment, IDC_CROSS, "attachment-cursor", 4, 3},
                {Cursor::Frame, IDC_CROSS, "frame-cursor", 10, 10},
                {Cursor::Pencil, IDC_CROSS, "pencil-cursor", 3, 29},
                {Cursor::Eraser, IDC_CROSS, "eraser-cursor", 8, 25},
                {Cursor::Crosshair, IDC_CROSS, "crosshair-cursor", 16, 16, 48},
                {Cursor::Rotate, IDC_HAND, "rotate-cursor", 16, 16},
                {Cursor::Move, IDC_SIZEALL, "move-cursor", 16, 16},
                {Cursor::SizeWestEast, IDC_SIZEWE, "size-we-cursor", 16, 16},
                {Cursor::SizeNorthSouth, IDC_SIZENS, "size-ns-cursor", 16, 16},
                {Cursor::SizeNorthEast, IDC_SIZENESW, "size-nesw-cursor", 16, 16},
                {Cursor::SizeNorthWest, IDC_SIZENWSE, "size-nwse-cursor", 16, 16}};

// clang-format off
constexpr std::string_view kObjectArrow[] = {
    "#",
    "##",
    "#*#",
    "#**#",
    "#***#",
    "#****#",
    "#*****#",
    "#******#",
    "#*******#",
    "#********#",
    "#*****#####",
    "#**#**#",
    "#*# #**#",
    "##  #**#",
    "#    #**#",
    "     #**#",
    "      #**#",
    "      #**#",
    "       ##",
};
// clang-format on

HCURSOR LoadSystemCursor(int cursor) {
    return LoadCursorW(nullptr, cursor);
}

// A black arrow; the usual one where the desktop's cursors are too small for it.
HCURSOR DrawObjectArrow() {
    // The top byte is the alpha: white and black are opaque, and clear pixels let the screen
    // through.
    constexpr uint32_t kWhite = 0xFFFFFFFF, kBlack = 0xFF000000, kClear = 0;
    const int width = GetSystemMetrics(SM_CXCURSOR), height = GetSystemMetrics(SM_CYCURSOR);
    // The drawing has 19 rows of at most 11 characters. This test also keeps the loop below from
    // writing beyond the bitmap.
    if (width < 16 || height < 20) return LoadSystemCursor(IDC_ARROW);
    BITMAPINFO format;
    format.bmiHeader.biWidth = width;
    // A negative height puts the top row first in memory, in the order in which the drawing is
    // written.
    format.bmiHeader.biHeight = -height;
    void* bits = nullptr;
    // The hot spot is not named and so stays at 0, 0, which is the tip of the arrow.
    const ICONINFO info{.fIcon = FALSE,
                        .hbmColor = CreateDIBSection(nullptr, &format, DIB_RGB_COLORS, &bits, nullptr, 0)};
    if (!info.hbmColor) return LoadSystemCursor(IDC_ARROW);
    auto* pixels = static_cast<uint32_t*>(bits);
    // The rows below fill only the top left corner, and the rest has to be clear.
    std::fill_n(pixels, width * height, kClear);
    for (const std::string_view row : kObjectArrow) {
        // "#" is the white outline and "*" the black inside; the outline keeps the arrow visible
        // on dark pages.
        std::ranges::transform(row, pixels, [](char sign) {
            return sign == '#' ? kWhite : sign == '*' ? kBlack : kClear;
        });
        // Steps on by a full line of the bitmap, however short the text was. Pixels of 32 bits
        // leave no padding between lines.
        pixels += width;
    }
    const HCURSOR cursor = CreateIconIndirect(&info);
    // CreateIconIndirect makes its own copy of the bitmap, so this one is released whether or not
    // that worked.
    DeleteObject(info.hbmColor);
    return cursor ? cursor : LoadSystemCursor(IDC_ARROW);
}

HCURSOR MakeCursor(Cursor wanted) {
    // ObjectEdit has no row in the table and would come out as the plain arrow if it were looked
    // up.
    if (wanted == Cursor::ObjectEdit) return DrawObjectArrow();
    const auto* found = std::ranges::find(kCursors, wanted, [](const auto& each) { return each.cursor; });
    const auto& row = found == std::end(kCursors) ? kCursors[0] : *found;
    if (!row.picture) return LoadSystemCursor(row.systemCursor);
    // The crosshair has size 48: where cursors are 32 pixels wide it is drawn at 32 * 48 / 32 = 48
    // pixels, and its hot spot of 16 lands at 16 * 48 / 32 = 24, the middle. Multiplying first
    // keeps the whole-number division from losing the fraction too early.
    const int size = GetSystemMetrics(SM_CXCURSOR) * row.size / 32;
    ICONINFO info;
    info.fIcon = FALSE;
    info.xHotspot = static_cast<DWORD>(row.hotX * size / 32);
    info.yHotspot = static_cast<DWORD>(row.hotY * size / 32);
    info.hbmColor = DrawPicture(BuiltInPicture(row.picture), size, 0);
    const HCURSOR drawn = CreateIconIndirect(&info);
    if (info.hbmColor) DeleteObject(info.hbmColor);
    // Each row names a system cursor of similar meaning, so a failed drawing still leaves the user
    // a fitting shape.
    return drawn ? drawn : LoadSystemCursor(row.systemCursor);
}

}  // namespace

HCURSOR CursorPicture(Cursor cursor) {
    // Allocated and never freed, so no destructor runs at exit while a window might still ask for
    // a cursor.
    static auto& cursors = *new std::map<Cursor, HCURSOR>;  // for the whole run
    // One lookup either finds the entry or adds an empty one, which is filled at once.
    const auto [entry, isNew] = cursors.try_emplace(cursor, nullptr);
    if (isNew) entry->second = MakeCursor(cursor);
    return entry->second;
}

// Sets a shape; unlike the system function of the same name, it does not count how often the
// cursor was shown or hidden.
void ShowCursor(Cursor cursor) {
    SetCursor(CursorPicture(cursor));
}

}  // namespace rireriredor
