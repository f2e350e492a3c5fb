#pragma once

#include <string_view>

namespace rireriredor {

struct Shortcut {
    int key = 0;  // virtual key
    bool control = false, shift = false, alt = false;
    friend bool operator==(const Shortcut&, const Shortcut&) = default;
};

// "Ctrl+Shift+S", "F3", "Ctrl++", "Page Up": the texts of the command table. False for anything else.
bool ParseShortcut(std::string_view text, Shortcut& shortcut);

}  // namespace rireriredor
