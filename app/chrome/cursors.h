#pragma once

#include <cstdint>

struct IconObject;

namespace rireriredor {

enum class Cursor : uint8_t {
    // The desktop's.
    Arrow,
    Cross,
    Wait,
    WestEast,
    NorthSouth,
    // The program's own drawings.
    Hand,
    Grabbing,
    Link,
    Text,
    ObjectEdit,
    Typewriter,
    Textbox,
    Highlight,
    Underline,
    Strikeout,
    Squiggly,
    ReplaceText,
    InsertText,
    Note,
    Attachment,
    Frame,
    Pencil,
    Eraser,
    Crosshair,
    Rotate,
    Move,
    SizeWestEast,
    SizeNorthSouth,
    SizeNorthEast,
    SizeNorthWest,
};

IconObject* CursorPicture(Cursor cursor);  // never to be destroyed
void ShowCursor(Cursor cursor);            // until the pointer moves

}  // namespace rireriredor
