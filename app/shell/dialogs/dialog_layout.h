#pragma once

// Where the controls of a dialog stand. Private to the dialogs.

#include <deque>
#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "app/shell/dialogs/dialog.h"
#include "platform/ui/types.h"

namespace rireriredor {

struct DialogItem {
    // Decides a control's size.
    enum class Shape { Note, Line, Area, Tick, Button, Fixed };
    // Ties a control to a variable.
    struct Binding {
        std::function<void()> read, show, restore;
    };

    Shape shape = Shape::Line;
    std::u16string label, text, className;
    Dialog::Texts choices;
    DWORD style = 0;
    int id = 0, group = -1;
    int width = 0, height = 0, lines = 1;
    size_t limit = 0;  // in characters; 0: none
    std::optional<std::pair<size_t, size_t>> chosen;
    bool fills = true, beside = false, indented = false, labelAbove = false, monospace = false;
    bool inFooter = false, unchecked = false, focused = false;
    const int* radioGroup = nullptr;
    DialogItem* browse = nullptr;
    ListView* table = nullptr;
    Dialog::CanvasPainter paint;
    Dialog::CanvasMouse onMouse;
    std::vector<Binding> bindings;
    std::function<bool()> enabledIf;
    std::function<void()> onChange;
    std::function<std::u16string()> complaint;  // empty when the value will do
    HWND window = nullptr, labelWindow = nullptr;
};

struct DialogGroup {
    std::u16string title;
    HWND window = nullptr;
};

struct DialogMeasures {
    SIZE client;
    int footerTop = 0;
    int hidden = 0;  // how much of the controls' height finds no room above the footer
};

// Gives the windows their fonts and places. The client area is at least `leastWidth` wide; lists get lower where it
// would be higher than `mostHeight`, and where that is not enough the footer moves up over the controls.
DialogMeasures LayOutDialog(const std::deque<DialogItem>& items, const std::vector<DialogGroup>& groups,
                            const std::u16string& title, int dpi, int leastWidth, int mostHeight);

}  // namespace rireriredor
