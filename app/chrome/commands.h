#pragma once

#include <cstdint>
#include <span>

#include "app/chrome/command_names.h"

namespace rireriredor {

// Every command of the reader.
struct CommandDef {
    const char* id;
    const char* label;
    int32_t number;
    // "Ctrl+Shift+S", nothing, or a note ("not available...", "needs...") why the command cannot run.
    const char* shortcut;
    const char* secondShortcut = "";

    bool HasNote() const;
};

std::span<const CommandDef> CommandTable();
int32_t CommandFromId(const char* id);  // 0 for no command
const CommandDef* CommandByNumber(int32_t number);

}  // namespace rireriredor
