/*
 * Turns the ribbon's tables into drop-down menus, shows them, runs the chosen command, and words
 * the tips of buttons. Building gives each command item an id that is its place in entries_ plus
 * one, and submenus share that list with their parents. Show must therefore be called on the
 * object that built the menu: it turns the id back into an entry and hands it to Run. Grey and
 * ticked states are read from the host during building, so a menu is a snapshot. The functions for
 * tips at the end keep no state; they combine the command table with what the host answers now.
 */
#include "app/chrome/command_menu.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "app/chrome/command_names.h"
#include "app/chrome/commands.h"
#include "app/chrome/theme.h"
#include "platform/base/text.h"
#include "platform/ui/window.h"

namespace rireriredor {
namespace {

constexpr int kMenuIcon = 16;

// Menus take "&" for the mark of a key.
std::u16string MenuText(const char* label, int32_t command) {
    // A single "&" would underline the next letter and vanish, so "Cut & Paste" goes in as "Cut &&
    // Paste".
    std::string text;
    for (const char* c = label; *c; ++c) text += *c == '&' ? "&&" : std::string(1, *c);
    const CommandDef* row = CommandByNumber(command);
    // Menus set what follows a tab in a column of its own at the right, which is where shortcuts
    // stand.
    if (row && *row->shortcut) text += std::string("\t") + row->shortcut;
    return base::DecodeUtf8(text);
}

std::u16string Tip(std::string label, int32_t command) {
    const CommandDef* row = CommandByNumber(command);
    // An obstacle takes the place of the shortcut, since a key for a command that cannot run is of
    // no use. Otherwise "Zoom In" with "Ctrl++" becomes "Zoom In (Ctrl++)".
    if (row && *row->obstacle) {
        label += std::string("\n") + row->obstacle;
    } else if (row && *row->shortcut) {
        label += " (" + std::string(row->shortcut) + ")";
    }
    return base::DecodeUtf8(label);
}

}  // namespace

void CommandMenu::AppendCommand(HMENU menu, const char* icon, const char* label, int32_t command, int32_t argument,
                                bool checked) {
    // The id is taken after the entry is added, so the first one is 1. It must not be 0, which is
    // what Show gets when the user chooses nothing.
    entries_.push_back({command, argument});
    const UINT id = static_cast<UINT>(entries_.size());
    const UINT flags = (host_.IsEnabled(command) ? 0 : MF_GRAYED) | (checked ? MF_CHECKED : 0);
    AppendMenuW(menu, MF_STRING | flags, id, MenuText(label, command).c_str());
    if (const HBITMAP picture = icons_.GetIcon(icon, ScaleToDpi(kMenuIcon, dpi_)))
        SetMenuItemPicture(menu, id, picture);
}

// Walks the whole table and takes the rows of this menu in their order there. A row that names a
// submenu builds it by recursion, so the table must not let a menu contain itself. An unknown
// menuId gives an empty menu.
HMENU CommandMenu::Build(const char* menuId) {
    const HMENU menu = CreatePopupMenu();
    for (const RibbonMenuItem& item : RibbonMenuItems()) {
        if (std::strcmp(item.menuId, menuId)) continue;
        if (item.IsSeparator()) {
            AppendMenuW(menu, MF_SEPARATOR, 0, nullptr);
        } else if (*item.subMenuId) {
            // The inner menu adds its entries before the later rows of this one do. Ids stay
            // unique because both append to entries_.
            AppendMenuW(menu, MF_POPUP, SubMenuId(Build(item.subMenuId)), MenuText(LabelOf(item), 0).c_str());
        } else if (!item.command) {
            AppendMenuW(menu, MF_STRING | MF_GRAYED, 0, MenuText(LabelOf(item), 0).c_str());
        } else {
            // When isChecked is set it replaces the host's answer for every command row, so it has
            // to know the ordinary ticks too.
            const bool checked = isChecked ? isChecked(item) : host_.IsCheckedFor(item.command, item.argument);
            AppendCommand(menu, item.icon, LabelOf(item), item.command, item.argument, checked);
        }
    }
    return menu;
}

HMENU CommandMenu::Build(std::span<const RibbonButton* const> buttons) {
    const HMENU menu = CreatePopupMenu();
    const RibbonButton* before = nullptr;
    for (const RibbonButton* button : buttons) {
        // A line is drawn only where two neighbours differ in group, so none stands first or last.
        // Buttons of one group have to come together, or the group is split.
        if (before && before->group != button->group) AppendMenuW(menu, MF_SEPARATOR, 0, nullptr);
        before = button;
        const char* label = LabelOf(*button);
        // A split button gives two items: "Highlight" runs its command, and "Highlight Options"
        // opens its menu. A button of the kind Menu gives only the submenu, under its plain label.
        if (button->kind != RibbonButtonKind::Menu) {
            AppendCommand(menu, button->icon, label, button->command, 0, host_.IsChecked(button->command));
        }
        if (*button->menuId) {
            const std::string text = std::string(label) + (button->kind == RibbonButtonKind::Split ? " Options" : "");
            const HMENU inner = Build(button->menuId);
            if (const HBITMAP picture = icons_.GetIcon(button->icon, ScaleToDpi(kMenuIcon, dpi_)))
                SetMenuPicture(inner, picture);
            AppendMenuW(menu, MF_POPUP, SubMenuId(inner), MenuText(text.c_str(), 0).c_str());
        }
    }
    return menu;
}

// Takes over the menu: it is destroyed here together with its submenus, and the handle is of no
// use to the caller afterwards.
void CommandMenu::Show(HMENU menu, HWND window, const RECT& under) {
    POINT at{under.left, under.bottom};
    ClientToScreen(window, &at);
    // With TPM_RETURNCMD the call waits until the menu closes and returns the id, instead of
    // sending the window a command message.
    const int chosen = TrackPopupMenuEx(menu, TPM_RETURNCMD, at.x, at.y, window, nullptr);
    DestroyMenu(menu);
    // Id 3 runs entries_[2]; 0 means that the menu was dismissed. The menu is already gone by now,
    // so the command may open windows of its own.
    if (chosen > 0 && static_cast<size_t>(chosen) <= entries_.size()) Run(entries_[static_cast<size_t>(chosen) - 1]);
}

void CommandMenu::Run(const Entry& entry) {
    // The argument is the zoom in percent and goes straight to the host. Other commands are asked
    // for once more, as their state may have changed since the menu was built.
    if (entry.command == cmd::kZoomTo) {
        host_.SetZoomPercent(entry.argument);
    } else if (host_.IsEnabled(entry.command)) {
        host_.Execute(entry.command, entry.argument);
    }
}

bool IsButtonEnabled(ui::Host& host, const RibbonButton& button) {
    if (button.command && host.IsEnabled(button.command)) return true;
    const auto items = RibbonMenuItems();
    // A button whose own command is grey or missing stays usable as long as one command in its
    // menu can run.
    return *button.menuId && std::ranges::any_of(items, [&](const RibbonMenuItem& item) {
        return !std::strcmp(item.menuId, button.menuId) && item.command && host.IsEnabled(item.command);
    });
}

std::u16string CommandTip(int32_t command) {
    const CommandDef* row = CommandByNumber(command);
    return Tip(row ? row->label : "", command);
}

std::u16string ButtonTip(const RibbonButton& button) {
    const CommandDef* row = CommandByNumber(button.command);
    // With an obstacle the explanation is left out, because Tip has already put the obstacle on
    // the second line.
    const std::string explanation = row && *row->obstacle ? "" : ExplanationOf(button);
    return Tip(LabelOf(button), button.command) + (explanation.empty() ? u"" : u"\n" + base::DecodeUtf8(explanation));
}

std::u16string WhatItWaitsFor(ui::Host& host, int32_t command) {
    constexpr std::pair<int32_t, const char16_t*> kConditions[] = {
        {cmd::kCopy, u"Select text, a picture or a comment first."},
        {cmd::kCut, u"Select a comment first."},
        {cmd::kPaste, u"Cut or copy a comment first."},
        {cmd::kSave, u"Nothing was changed since the last save."},
        {cmd::kRevert, u"Nothing was changed since the last save."},
        {cmd::kViewGuides, u"Show the rulers first."},
        {cmd::kViewSeparateCover, u"Choose Facing or Continuous Facing first."},
        {cmd::kViewPrevView, u"You have not moved to another place yet."},
        {cmd::kViewNextView, u"Go back with Previous View first."},
        {cmd::kReadPause, u"Start Read Aloud first."},
        {cmd::kReadStop, u"Start Read Aloud first."},
        {cmd::kPanelArticles, u"This document has no articles."},
        {cmd::kFormReset, u"This document has no form."},
        {cmd::kFormImport, u"This document has no form."},
        {cmd::kCommentsSummarize, u"This document has no comments."},
        {cmd::kCommentsExport, u"This document has no comments."},
        {cmd::kCommentsFdfEmail, u"This document has no comments."},
        {cmd::kPagesDelete, u"This document has only one page."},
        {cmd::kPagesMove, u"This document has only one page."},
        {cmd::kSignValidate, u"This document is not signed."},
        {cmd::kOcrRecognize, u"Install the package tesseract-ocr first."},
        {cmd::kEmailCurrentTab, u"No email program is set up on this computer."},
        {cmd::kEmailAllTabs, u"No email program is set up on this computer."}};
    const CommandDef* row = CommandByNumber(command);
    // Nothing is added for a command that can run, nor for one with an obstacle, which its tip
    // states already.
    if (host.IsEnabled(command) || (row && *row->obstacle)) return {};
    // This comes before the table, whose sentences speak of an open document: without one, a grey
    // Copy says "Open a document first."
    if (!host.GetState().hasDocument) return u"Open a document first.";
    const auto* found = std::ranges::find(kConditions, command, &std::pair<int32_t, const char16_t*>::first);
    // A grey command that is not listed gets no further line.
    return found == std::end(kConditions) ? u"" : found->second;
}

}  // namespace rireriredor
