#pragma once

#include <functional>
#include <span>
#include <string>
#include <vector>

#include "app/chrome/host.h"
#include "app/chrome/icon_cache.h"
#include "app/chrome/ribbon_tables.h"
#include "platform/ui/menu.h"

namespace rireriredor {

// A drop-down of commands as they are now: greyed, ticked, with picture and shortcut.
class CommandMenu {
  public:
    CommandMenu(ui::Host& host, IconCache& icons, int dpi) : host_(host), icons_(icons), dpi_(dpi) {}

    HMENU Build(const char* menuId);
    HMENU Build(std::span<const RibbonButton* const> buttons);  // separators between their groups
    // Shows a menu below `under` (client area of `window`) and runs what is chosen.
    void Show(HMENU menu, HWND window, const RECT& under);

    // For ticks that the host does not know of.
    std::function<bool(const RibbonMenuItem&)> isChecked;

  private:
    struct Entry {
        int32_t command, argument;
    };
    void AppendCommand(HMENU menu, const char* icon, const char* label, int32_t command, int32_t argument,
                       bool isChecked);
    void Run(const Entry& entry);

    ui::Host& host_;
    IconCache& icons_;
    int dpi_;
    std::vector<Entry> entries_;  // id - 1
};

// Whether a button can do anything at the moment: its command, or one in its drop-down.
bool IsButtonEnabled(ui::Host& host, const RibbonButton& button);
// "Zoom In (Ctrl++)", or the label and below it why the command can't run.
std::u16string CommandTip(int32_t command);
std::u16string ButtonTip(const RibbonButton& button);
// A further line for the tip of a grey button: what it waits for. Empty where its label says that.
std::u16string WhatItWaitsFor(ui::Host& host, int32_t command);

}  // namespace rireriredor
