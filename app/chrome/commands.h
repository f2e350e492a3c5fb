#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "app/chrome/command_names.h"

namespace rireriredor {

// Every command of the reader, and all that is known of it but where it stands in the window (ribbon_tables.cpp) and
// what it does (the table of its package).
struct CommandDef {
    const char* id;
    int32_t number;
    const char* label;             // as the ribbon shows it, or the list of shortcuts
    const char* shortcut = "";     // "Ctrl+Shift+S"
    const char* explanation = "";  // one sentence on what it is for, where the label does not say it all
    const char* obstacle = "";     // why it cannot run, at all or without some program
    const char* secondShortcut = "";
};

std::span<const CommandDef> CommandTable();
int32_t CommandFromId(const char* id);  // 0 for no command
const CommandDef* CommandByNumber(int32_t number);
std::u16string CommandLabel(int32_t number);

}  // namespace rireriredor
