#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "platform/base/geometry.h"

struct MenuHandle;
struct WindowHandle;

namespace rireriredor {

class Painter;

// A menu at the pointer. "&" before a letter marks a key; what stands behind "\t" is a shortcut at the right edge.
//
//     PopupMenu().Add(u"Reply", Reply).Line().Add(u"Delete", Delete, canEdit).Show(window, {x, y});
class PopupMenu {
  public:
    using FacePainter = std::function<void(const Painter&)>;

    PopupMenu& Add(std::u16string text, std::function<void()> run, bool enabled = true, bool checked = false);
    PopupMenu& Command(int32_t command);  // with its label and shortcut, greyed and ticked as it is now
    PopupMenu& Sub(std::u16string text, PopupMenu menu);
    PopupMenu& Line();
    PopupMenu& KeyOf(int32_t command);  // the row that was added last does the same as the command: shows its shortcut
    // The row that was added last shows a drawing in place of its text: what `paint` draws in black on a white bitmap.
    PopupMenu& Face(SIZE size, FacePainter paint);
    PopupMenu& ForDigits();  // the row that was added last asks for a number, which can be typed while the menu is open

    // Shows the menu at a point of the window's client area, or of the screen when the window is null. What was chosen
    // runs when the menu is gone; false when nothing was.
    bool Show(WindowHandle* window, POINT at) const;

  private:
    struct Row {
        std::u16string text;  // none: a line
        std::function<void()> run;
        bool enabled = true, checked = false;
        std::vector<Row> rows;
        SIZE faceSize = {};
        FacePainter paintFace = nullptr;
        bool isForDigits = false;
    };
    static MenuHandle* Build(const std::vector<Row>& rows, std::vector<const Row*>& numbered);

    std::vector<Row> rows_;
};

}  // namespace rireriredor
