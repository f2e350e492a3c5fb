#pragma once

// What can be done in the dialog or menu that is open, for a driver that does not know which one will come.

#include <string>
#include <vector>

namespace desktop::testing {

struct OfferedControl {
    enum class Kind { Button, Tick, Text, Number, List };  // a row of a menu is a button
    Kind kind = Kind::Button;
    std::string label;  // by its place, "@3", as FindSetting and FindPress take it
    std::string caption = {};
    std::vector<std::string> rows = {};
};

struct Offer {
    enum class Kind { Nothing, Dialog, Menu, OldFile, NewFile, Folder, Colour, Print };
    Kind kind = Kind::Nothing;
    std::vector<OfferedControl> controls = {};  // those that are enabled
    std::vector<std::string> extensions = {};   // of a file dialog's types, each with its dot
};
Offer OfferOnScreen();  // of a modeless dialog too

}  // namespace desktop::testing
