#pragma once

// Where the commands stand in the ribbon and in its drop-downs, in the order in which they are shown. What they are
// called and what they are for is in their own table (commands.cpp).

#include <cstdint>
#include <span>

namespace rireriredor {

enum class RibbonButtonKind : uint8_t {
    Command,
    Menu,   // all of it opens the drop-down
    Split,  // the picture runs the command, the label opens the drop-down
};

struct RibbonButton {
    const char* tab;
    int32_t group;  // from 1 in each tab
    const char* icon;
    int32_t command;  // 0: only a drop-down
    bool isSmall;
    RibbonButtonKind kind = RibbonButtonKind::Command;
    const char* menuId = "";
    const char* ownLabel = "";  // in place of the command's
};
std::span<const RibbonButton> RibbonButtons();
const char* LabelOf(const RibbonButton& button);
const char* ExplanationOf(const RibbonButton& button);  // empty where the label says it all

// A row of a menu. Without a command it is a heading, and without a label too a separator.
struct RibbonMenuItem {
    const char* menuId;
    const char* icon = "";
    int32_t command = 0;
    int32_t argument = 0;
    const char* ownLabel = "";   // in place of the command's
    const char* subMenuId = "";  // another menu of this table

    bool IsSeparator() const { return !command && !*ownLabel; }
};
std::span<const RibbonMenuItem> RibbonMenuItems();
const char* LabelOf(const RibbonMenuItem& item);

// The tabs in their order.
std::span<const char* const> RibbonTabs();

// The commands that the caption can show as buttons.
struct QatItem {
    const char* id;
    int32_t command;
    const char* icon;
};
constexpr int32_t kQatItemCount = 9;
std::span<const QatItem, kQatItemCount> QatItems();
const char* QatItemId(int32_t item);  // empty for any other number

}  // namespace rireriredor
